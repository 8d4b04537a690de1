// What a Gorvix bill checker and the toolkit say to each other.
#pragma once

#include <algorithm>

#include "QelTestModule/framework/validation-protocols/gorvix_family.h"

// Control requests

struct Gorvix_CTRL_SEND_BULK : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_SEND_RETRY : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_SEND_REBOOT : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_SEND_SENSOR_POLLING : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_RECV_BULK : Gorvix_CTRL_RECV_HEAD {};
struct Gorvix_CTRL_RECV_RETRY : Gorvix_CTRL_RECV_HEAD {};
struct Gorvix_CTRL_RECV_REBOOT : Gorvix_CTRL_RECV_HEAD {};
struct Gorvix_CTRL_RECV_SENSOR_POLLING : SensorPollAnswer {};

// Commands

struct Gorvix_BULK_SEND_AUTO_DIMMING : GorvixCommand {};
struct Gorvix_BULK_SEND_DD_SHADING : GorvixCommand {};
struct Gorvix_BULK_SEND_CIS_SHADING : GorvixCommand {};
struct Gorvix_BULK_SEND_DD_CALIBRATION : GorvixCommand {};
struct Gorvix_BULK_SEND_IMAGEUPLOAD : GorvixCommand {};
struct Gorvix_BULK_SEND_AFE_AGING_TEST : GorvixCommand {};
struct Gorvix_BULK_SEND_IMAGEUPLOAD_SUPPLY : GorvixCommand {};
struct Gorvix_BULK_SEND_CIS_SHADING_INFO : GorvixCommand {};
struct Gorvix_BULK_SEND_VERSION_READ : GorvixLongCommand<41> {};
struct Gorvix_BULK_SEND_DATA_WRITE : GorvixCommand {};
struct Gorvix_BULK_SEND_LOG_UPLOAD : GorvixCommand {};
struct Gorvix_BULK_SEND_MODE_SET : GorvixCommand {};
struct Gorvix_BULK_SEND_TIMER_START : GorvixCommand {};
struct Gorvix_BULK_SEND_OPERATING_IMAGEUPLOAD : GorvixCommand {};
struct Gorvix_BULK_SEND_NOTE_CHECK : GorvixCommand {};
struct Gorvix_BULK_SEND_TIMER_STOP : GorvixCommand {};
struct Gorvix_BULK_SEND_BC_READY : GorvixCommand {};
struct Gorvix_BULK_SEND_BC_STOP : GorvixCommand {};
struct Gorvix_BULK_SEND_GET_TIME : GorvixCommand {};
struct Gorvix_BULK_SEND_UNIT_SERIAL_INFO : GorvixLongCommand<40> {};
struct Gorvix_BULK_SEND_VERIFY_TEST : GorvixCommand {};
struct Gorvix_BULK_SEND_USB_RECONNECT : GorvixCommand {};
struct Gorvix_BULK_SEND_ENCODER_CHECK : GorvixCommand {};
struct Gorvix_BULK_SEND_FAN_MOTOR_CHECK : GorvixCommand {};
struct Gorvix_BULK_SEND_MEMORY_DUMP : GorvixLongCommand<24> {};
struct Gorvix_BULK_SEND_CIS_LED_ON : GorvixCommand {};
struct Gorvix_BULK_SEND_GET_MAX_IMAGE_SAVE : GorvixCommand {};
struct Gorvix_BULK_SEND_CIS_VERIFY : GorvixLongCommand<56> {};
struct Gorvix_BULK_SEND_EPDOWNLOAD : GorvixDownload {};
struct Gorvix_BULK_SEND_IMAGE_DOWNLOAD : GorvixDownload {};

// Answers of one size

struct Gorvix_BULK_RECV_AUTO_DIMMING : GorvixLongAnswer<217> {};
struct Gorvix_BULK_RECV_DD_SHADING : GorvixAnswer {};
struct Gorvix_BULK_RECV_CIS_SHADING : GorvixAnswer {};
struct Gorvix_BULK_RECV_EPDOWNLOAD : GorvixLongAnswer<512> {};
struct Gorvix_BULK_RECV_DD_CALIBRATION : GorvixAnswer {};
struct Gorvix_BULK_RECV_AFE_AGING_TEST : GorvixLongAnswer<26> {};
struct Gorvix_BULK_RECV_VERSION_READ : GorvixLongAnswer<186> {};
struct Gorvix_BULK_RECV_DATA_WRITE : GorvixAnswer {};
struct Gorvix_BULK_RECV_MODE_SET : GorvixAnswer {};
struct Gorvix_BULK_RECV_TIMER_START : GorvixAnswer {};
struct Gorvix_BULK_RECV_TIMER_STOP : GorvixAnswer {};
struct Gorvix_BULK_RECV_BC_READY : GorvixAnswer {};
struct Gorvix_BULK_RECV_BC_STOP : GorvixAnswer {};
struct Gorvix_BULK_RECV_GET_TIME : GorvixLongAnswer<28> {};
struct Gorvix_BULK_RECV_UNIT_SERIAL_INFO : GorvixLongAnswer<48> {};
struct Gorvix_BULK_RECV_USB_RECONNECT : GorvixLongAnswer<512> {};
struct Gorvix_BULK_RECV_ENCODER_CHECK : GorvixLongAnswer<8232> {};
struct Gorvix_BULK_RECV_FAN_MOTOR_CHECK : GorvixLongAnswer<26> {};
struct Gorvix_BULK_RECV_CIS_LED_ON : GorvixAnswer {};
struct Gorvix_BULK_RECV_GET_MAX_IMAGE_SAVE : GorvixLongAnswer<32> {};
struct Gorvix_BULK_RECV_IMAGE_DOWNLOAD : GorvixAnswer {};

// Pictures

struct Gorvix_IMAGE_BC_RESULT {
  Bytes<5> kept;
  Byte flag;
  Bytes<26> more;
};
using GorvixOperatingHead = OperatingHead<Gorvix_IMAGE_BC_RESULT>;

using Gorvix_IMAGE_FULL_UPLOAD = std::vector<SerialImage>;
using Gorvix_IMAGE_SINGLE_UPLOAD = ChequeCodeImage;
using Gorvix_IMAGE_100_DPI_UPLOAD = ChequeCodeImage;
using Gorvix_IMAGE_FULL_UPLOAD2 = std::vector<ChequeCodeImage>;

struct Gorvix_BULK_RECV_IMAGEUPLOAD0 : GorvixImageHead {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY0 : Structured<Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY0> {
  GorvixImageHead fixed;
  Bytes<520> more;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.head.status == 'O' && fixed.dataHead.kind == 1 && (fixed.dataHead.note & 0xFF) == 0);
    wire(more);
  }
};

struct Gorvix_BULK_RECV_IMAGEUPLOAD1 : TwoImages<GorvixImageHead> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD3 : TwoImages<GorvixImageHead> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY1 : TwoImages<GorvixImageHead> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY3 : TwoImages<GorvixImageHead> {};

struct Gorvix_BULK_RECV_IMAGEUPLOAD2 : ImageList<GorvixImageHead> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_MICR_ALL : ImageList<GorvixImageHead> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY2 : ImageList<GorvixImageHead> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL : ImageList<GorvixImageHead> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_MICR_ALL_200DPI : ImageList<GorvixImageHead, ChequeCodeImage> {};

struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD0 : GorvixOperatingHead {};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD1 : TwoImages<GorvixOperatingHead> {};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD3 : TwoImages<GorvixOperatingHead> {};

struct GorvixOperatingSerial : Structured<GorvixOperatingSerial> {
  GorvixOperatingHead fixed;
  Gorvix_IMAGE_FULL_UPLOAD serial;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(serial, 1);
  }
  Upload upload() const { return fixed.upload({bytesOf(serial)}); }
};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD2 : GorvixOperatingSerial {};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_MICR_ALL : GorvixOperatingSerial {};

struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL
    : Structured<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL> {
  GorvixOperatingHead fixed;
  std::vector<Byte> image1, image2;
  Gorvix_IMAGE_FULL_UPLOAD serial;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(image1, fixed.info.size1);
    // The second size counts the picture of the serial number too.
    wire.entries(image2, std::max<std::int64_t>(fixed.info.size2 - std::int64_t{sizeof(SerialImage)}, 0));
    wire.entries(serial, 1);
  }
  Upload upload() const { return fixed.upload({image1, image2}); }
  Upload uploadSerial() const { return fixed.upload({bytesOf(serial)}); }
};

// Tables, logs and dumps

using Gorvix_CIS_CONTROL_INFO = CisControl;
using Gorvix_CIS_SHADING_INFO = ShadingTable;
using GorvixM_CIS_LED_CONTROL = CisLedControl;
using GorvixM_CIS_SHADING_INFO = SmallShadingTable;
using Gorvix_NOTE_CHECK_INFO = NoteCheck;
using Gorvix_VERIFY_DATA = SensorChannel;
using Gorvix_CIS_VERIFY_RESULT = VerifyResult;

struct Gorvix_BULK_RECV_CIS_SHADING_INFO : ShadingAnswer<GorvixAnswer> {};
struct Gorvix_BULK_RECV_NOTE_CHECK : NoteCheckAnswer<GorvixAnswer> {};
struct Gorvix_BULK_RECV_VERIFY_TEST : SensorChannelsAnswer<GorvixAnswer> {};
struct Gorvix_BULK_RECV_MEMORY_DUMP : MemoryDumpAnswer<GorvixAnswer> {};
struct Gorvix_BULK_RECV_CIS_VERIFY : VerifyAnswer<GorvixAnswer> {};

struct Gorvix_BULK_RECV_LOG_UPLOAD : Structured<Gorvix_BULK_RECV_LOG_UPLOAD> {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.gate(head.status == 'O');
    const std::int64_t length = head.length;
    wire.entries(log, std::min<std::int64_t>(length < kGorvixHeads ? length : length - kGorvixHeads, 0x180000));
  }
};
