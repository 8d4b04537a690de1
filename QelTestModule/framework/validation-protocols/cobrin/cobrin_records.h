// What a Cobrin bill checker and the toolkit say to each other. Pictures, logs, channels and dumps follow only in a
// good answer.
#pragma once

#include "QelTestModule/framework/validation-protocols/ferow_family.h"

using Cobrin_BULK_SEND_HEAD = Ferow_BULK_SEND_HEAD;
using Cobrin_BULK_RECV_HEAD = Ferow_BULK_RECV_HEAD;
using Cobrin_BULK_RECV_DATA_HEAD = Ferow_BULK_RECV_DATA_HEAD;

// Control requests

struct Cobrin_CTRL_SEND_REBOOT : TM_CTRL_SEND_HEAD {};
struct Cobrin_CTRL_RECV_REBOOT : TM_CTRL_RECV_HEAD {};
struct Cobrin_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};
struct Cobrin_CTRL_RECV_SENSOR_POLLING : SensorPollAnswer {};

// Commands

struct Cobrin_BULK_SEND_AUTO_DIMMING : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_DD_SHADING : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_CIS_SHADING : FerowCommand<9> {};
struct Cobrin_BULK_SEND_EPDOWNLOAD : FerowDownload {};
struct Cobrin_BULK_SEND_DD_CALIBRATION : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_IMAGEUPLOAD : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_AFE_AGING_TEST : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_IMAGEUPLOAD_SUPPLY : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_CIS_SHADING_INFO : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_VERSION_READ : FerowCommand<33> {};
struct Cobrin_BULK_SEND_DATA_WRITE : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_LOG_UPLOAD : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_MODE_SET : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_TIMER_START : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_NOTE_CHECK : FerowCommand<9> {};
struct Cobrin_BULK_SEND_TIMER_STOP : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_BC_READY : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_BC_STOP : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_GET_TIME : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_UNIT_SERIAL_INFO : FerowCommand<32> {};
struct Cobrin_BULK_SEND_VERIFY_TEST : FerowCommand<9> {};
struct Cobrin_BULK_SEND_USB_RECONNECT : FerowCommand<9> {};
struct Cobrin_BULK_SEND_ENCODER_CHECK : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_FAN_MOTOR_CHECK : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_MEMORY_DUMP : FerowCommand<16> {};
struct Cobrin_BULK_SEND_CIS_LED_ON : Cobrin_BULK_SEND_HEAD {};
struct Cobrin_BULK_SEND_CIS_VERIFY : FerowCommand<48> {};
struct Cobrin_BULK_SEND_UNKNOWN_COMMAND : Cobrin_BULK_SEND_HEAD {};

// Answers of one size

struct Cobrin_BULK_RECV_AUTO_DIMMING : FerowAnswer<209> {};
struct Cobrin_BULK_RECV_DD_SHADING : FerowHeads {};
struct Cobrin_BULK_RECV_CIS_SHADING : FerowAnswer<17> {};
struct Cobrin_BULK_RECV_EPDOWNLOAD : FerowAnswer<512> {};
struct Cobrin_BULK_RECV_DD_CALIBRATION : FerowHeads {};
struct Cobrin_BULK_RECV_AFE_AGING_TEST : FerowAnswer<18> {};
struct Cobrin_BULK_RECV_VERSION_READ : FerowAnswer<170> {};
struct Cobrin_BULK_RECV_DATA_WRITE : FerowHeads {};
struct Cobrin_BULK_RECV_MODE_SET : FerowHeads {};
struct Cobrin_BULK_RECV_TIMER_START : FerowHeads {};
struct Cobrin_BULK_RECV_TIMER_STOP : FerowHeads {};
struct Cobrin_BULK_RECV_BC_READY : FerowHeads {};
struct Cobrin_BULK_RECV_BC_STOP : FerowHeads {};
struct Cobrin_BULK_RECV_GET_TIME : FerowAnswer<20> {};
struct Cobrin_BULK_RECV_UNIT_SERIAL_INFO : FerowAnswer<40> {};
struct Cobrin_BULK_RECV_USB_RECONNECT : FerowAnswer<504> {};
struct Cobrin_BULK_RECV_ENCODER_CHECK : FerowAnswer<8224> {};
struct Cobrin_BULK_RECV_FAN_MOTOR_CHECK : FerowAnswer<18> {};
struct Cobrin_BULK_RECV_CIS_LED_ON : FerowHeads {};

// Pictures

using Cobrin_IMAGE_INFO_UPLOAD = Ferow_IMAGE_INFO_UPLOAD;
using Cobrin_IMAGE_FULL_UPLOAD = TwoPlanes<20'480>;
using CobrinNote = FerowNote<Gate::Status, 376>;
using CobrinRecognitionImage = FerowNote<Gate::Status, 120>;
using CobrinSerials = FerowSerials<Gate::Status, Cobrin_IMAGE_FULL_UPLOAD>;
using CobrinChequeCodes = FerowSerials<Gate::Status, ChequeCodeImage>;

struct Cobrin_BULK_RECV_IMAGEUPLOAD0 : FerowImageHead {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD1 : CobrinNote {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD2 : CobrinSerials {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD3 : CobrinRecognitionImage {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD_MICR_ALL : CobrinSerials {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD_MICR_ALL_200DPI : CobrinChequeCodes {};

struct Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY0 : Structured<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY0> {
  FerowImageHead fixed;
  Bytes<520> more;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.status() == 'O' && fixed.head.kind == 1 && fixed.head.note == 0);
    wire(more);
  }
};
struct Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY1 : CobrinNote {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY2 : CobrinSerials {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY3 : CobrinRecognitionImage {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL : CobrinSerials {};
struct Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL_200DPI : CobrinChequeCodes {};

// Tables, logs and dumps

using Cobrin_CIS_SHADING_INFO = ShadingTable;
using CobrinM_CIS_SHADING_INFO = SmallShadingTable;
using Cobrin_NOTE_CHECK_INFO = NoteCheck;
using Cobrin_VERIFY_DATA = SensorChannel;
using Cobrin_CIS_VERIFY_RESULT = VerifyResult;

struct Cobrin_BULK_RECV_CIS_SHADING_INFO : ShadingAnswer<FerowHeads> {};
struct Cobrin_BULK_RECV_LOG_UPLOAD : FerowLog<Gate::Status, 1'053'696> {};
struct Cobrin_BULK_RECV_NOTE_CHECK : NoteCheckAnswer<FerowAnswer<17>> {};
struct Cobrin_BULK_RECV_VERIFY_TEST : SensorChannelsAnswer<FerowAnswer<17>> {};
struct Cobrin_BULK_RECV_MEMORY_DUMP : MemoryDumpAnswer<FerowHeads> {};
struct Cobrin_BULK_RECV_CIS_VERIFY : VerifyAnswer<FerowHeads> {};

struct Cobrin_BULK_RECV_NEW_COMMAND : Structured<Cobrin_BULK_RECV_NEW_COMMAND> {
  FerowAnswer<512> fixed;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(data, fixed.head.length - int{sizeof fixed});
  }
};
