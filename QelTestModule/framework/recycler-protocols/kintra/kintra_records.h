// What a Kintra recycler and the toolkit say to each other.
//
// A device with the RC7 interface has two more cassettes: two more lists of denominations in its state, and more blocks
// in its operation log.
#pragma once

#include <array>
#include <cstddef>
#include <span>

#include "QelTestModule/framework/recycler-protocols/recycler_blocks.h"

struct Kintra_BULK_SEND_DATA_HEAD : RecyclerSendDataHead {};
struct Kintra_BULK_RECV_DATA_HEAD : RecyclerRecvDataHead {};

template <std::size_t size>
using KintraCommand = RecyclerFrame<TM_BULK_SEND_HEAD, Kintra_BULK_SEND_DATA_HEAD, size>;
template <std::size_t size>
using KintraAnswer = RecyclerFrame<TM_BULK_RECV_HEAD, Kintra_BULK_RECV_DATA_HEAD, size>;

constexpr int kWithoutRc7 = 0, kWithRc7 = 1;  // Wire::layout

// Blocks and lists of commands and answers

using Kintra_DENOM_INFO = Bytes<3>;
using Kintra_DENOMS_INFO = DenomList;
using Kintra_REGIST_DATA = RegisteredNumber;

struct KintraDenomLists : std::array<Kintra_DENOMS_INFO, 9> {
  void move(Wire& wire, bool all) {
    for (std::size_t i = 0; i < (all ? size() : 7); ++i) wire((*this)[i]);
  }
};

// Whether it has nine lists it tells itself, whatever the device is.
struct Kintra_INIT_SET_INFO : Structured<Kintra_INIT_SET_INFO> {
  Bytes<812> options;
  Byte hasNineLists;
  KintraDenomLists denoms;
  Bytes<32> more;
  void fields(Wire& wire) {
    wire(options, hasNineLists);
    denoms.move(wire, hasNineLists != 0);
    wire(more);
  }
};

struct Kintra_EEPROM_SEND_INFO : Bytes<30> {};
struct Kintra_EEPROM_WRITE_DATA : std::array<Kintra_EEPROM_SEND_INFO, 17> {};
struct Kintra_EEPROM_LOG_INFO : Bytes<148> {};
struct Kintra_EEPROM_READ_INFO {
  Bytes<1849> module;
  Kintra_EEPROM_LOG_INFO log;
};
struct Kintra_EEPROM_READ_DATA : std::array<Kintra_EEPROM_READ_INFO, 17> {};

struct Kintra_BC_RESULT : Bytes<12> {};
struct Kintra_BC_RESULTS : CheckerResults<Kintra_BC_RESULT> {};
struct Kintra_MICR_DATA : ChequeLine<> {};
struct Kintra_MICR_DATAS : ChequeLines<Kintra_MICR_DATA> {};

using Kintra_COMMON_RESPONSE_OPERATION_INFO = Bytes<2>;
using Kintra_COMMON_RESPONSE_NOTE_INFO = Bytes<2>;
using Kintra_COMMON_RESPONSE_ACTION_RESULT = Bytes<4>;
using Kintra_COMMON_RESPONSE_REMAIN_STATUS = Bytes<2>;
using Kintra_COMMON_RESPONSE_UNIT_ID_INFO = Bytes<2>;
using Kintra_COMMON_RESPONSE_Kintra_STATUS = Bytes<64>;
using Kintra_COMMON_RESPONSE_ILLUST_DISP_INFO = Bytes<112>;
using Kintra_COMMON_RESPONSE_SUB_ERROR_CODE = Bytes<70>;
using Kintra_COMMON_RESPONSE_REJECT_COUNT = Bytes<32>;
using Kintra_COMMON_RESPONSE_SENSOR_PASS_COUNT = Bytes<160>;
struct Kintra_COMMON_RESPONSE_SENSOR : Bytes<64> {
  constexpr Kintra_COMMON_RESPONSE_SENSOR() { (*this)[49] = 0x80; }  // until the device has told otherwise
};
struct Kintra_COMMON_RESPONSE_NOTE_BC_RESULT : Bytes<3600> {};
struct Kintra_COMMON_RESPONSE_COUNT_INFO : Bytes<24108> {};
struct Kintra_COMMON_RESPONSE_DENOM_INFO : KintraDenomLists {
  void fields(Wire& wire) { move(wire, wire.layout == kWithRc7); }
};
struct Kintra_COMMON_RESPONSE : RecyclerState<Kintra_COMMON_RESPONSE_SENSOR, Kintra_COMMON_RESPONSE_NOTE_BC_RESULT,
                                              Kintra_COMMON_RESPONSE_COUNT_INFO, Kintra_COMMON_RESPONSE_DENOM_INFO> {};

// Commands

struct Kintra_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Kintra_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};
struct Kintra_CTRL_SEND_STOP : TM_CTRL_SEND_HEAD {};

struct Kintra_SEND_READY_STOP : KintraCommand<28> {};
struct Kintra_SEND_DEPOSIT_READY : KintraCommand<31> {};
struct Kintra_SEND_DEPOSIT_COUNT : KintraCommand<664> {};
struct Kintra_SEND_DEPOSIT_STACK : KintraCommand<87> {};
struct Kintra_SEND_CANCEL_RETURN : KintraCommand<78> {};
struct Kintra_SEND_WITHDRAWAL_CALC : KintraCommand<210> {};
struct Kintra_SEND_WITHDRAWAL_READY : KintraCommand<35> {};
struct Kintra_SEND_WITHDRAWAL : KintraCommand<213> {};
struct Kintra_SEND_CHECK_NUMBER_CONFIRM : KintraCommand<40> {};
struct Kintra_SEND_CUSTOMER_CHANGE : KintraCommand<57> {};
struct Kintra_SEND_RETRACT_CSM : KintraCommand<80> {};
struct Kintra_SEND_RETRACT_TSK : KintraCommand<86> {};
struct Kintra_SEND_SHUTTER_OPEN : KintraCommand<58> {};
struct Kintra_SEND_SHUTTER_CLOSE : KintraCommand<63> {};
struct Kintra_SEND_NOTE_NUM_READ : KintraCommand<28> {};
struct Kintra_SEND_INITIALIZE : KintraCommand<72> {};
struct Kintra_SEND_SENSOR_AUTO_DIMMING : KintraCommand<30> {};
struct Kintra_SEND_WITHDRAWAL_REJECT : KintraCommand<80> {};
struct Kintra_SEND_LOG_READ : KintraCommand<30> {};
struct Kintra_SEND_OPLOG_READ_CLEAR : KintraCommand<32> {};
struct Kintra_SEND_CST_NOTE_READ : KintraCommand<28> {};
struct Kintra_SEND_CST_NOTE_DEL : KintraCommand<36> {};
struct Kintra_SEND_DEPOSIT_CALC : KintraCommand<213> {};
struct Kintra_SEND_INIT_INQUIRE : KintraCommand<29> {};
struct Kintra_SEND_CST_NOTE_SET : KintraCommand<349> {};
struct Kintra_SEND_SYSTEM_INQUIRE : KintraCommand<36> {};
struct Kintra_SEND_SUPPLEMENT : KintraCommand<214> {};
struct Kintra_SEND_RETRACT : KintraCommand<212> {};
struct Kintra_SEND_MODULE_TEST : KintraCommand<34> {};
struct Kintra_SEND_POWER_SAVING : KintraCommand<29> {};

struct Kintra_SEND_DOWNLOAD_MAIN : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Kintra_SEND_DOWNLOAD_RBU : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Kintra_SEND_NOTE_NUM_REGISTER_INQUIRE : RegisterCommand<TM_BULK_SEND_HEAD, Kintra_BULK_SEND_DATA_HEAD> {};
struct Kintra_SEND_EEPROM_READ_WIRTE : EepromCommand<Kintra_BULK_SEND_DATA_HEAD, 7, Kintra_EEPROM_WRITE_DATA, 8> {};
struct Kintra_SEND_INIT_SET : InitSetCommand<Kintra_BULK_SEND_DATA_HEAD, Kintra_INIT_SET_INFO, LastBytes::Unsent> {};
struct Kintra_SEND_DENOM_NOTE_SET : DenomCountCommand<Kintra_BULK_SEND_DATA_HEAD, 6> {};

// Answers

struct Kintra_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Kintra_CTRL_RECV_STOP : TM_CTRL_RECV_HEAD {};
struct Kintra_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Kintra_COMMON_RESPONSE_SENSOR> {};

using KintraGenericAnswer = RecyclerGenericAnswer<Kintra_BULK_RECV_DATA_HEAD, Kintra_COMMON_RESPONSE>;
struct Kintra_RECV_READY_STOP : KintraGenericAnswer {};
struct Kintra_RECV_DEPOSIT_READY : KintraGenericAnswer {};
struct Kintra_RECV_DEPOSIT_STACK : KintraGenericAnswer {};
struct Kintra_RECV_CANCEL_RETURN : KintraGenericAnswer {};
struct Kintra_RECV_WITHDRAWAL_READY : KintraGenericAnswer {};
struct Kintra_RECV_SHUTTER_OPEN : KintraGenericAnswer {};
struct Kintra_RECV_SHUTTER_CLOSE : KintraGenericAnswer {};
struct Kintra_RECV_WITHDRAWAL_REJECT : KintraGenericAnswer {};
struct Kintra_RECV_CST_NOTE_READ : KintraGenericAnswer {};
struct Kintra_RECV_CST_NOTE_DEL : KintraGenericAnswer {};
struct Kintra_RECV_CST_NOTE_SET : KintraGenericAnswer {};
struct Kintra_RECV_MODULE_TEST : KintraGenericAnswer {};
struct Kintra_RECV_POWER_SAVING : KintraGenericAnswer {};
struct Kintra_RECV_DENOM_NOTE_SET : KintraGenericAnswer {};

template <std::size_t size>
using KintraCommonAnswer = RecyclerCommonAnswer<Kintra_BULK_RECV_DATA_HEAD, size, Kintra_COMMON_RESPONSE>;
struct Kintra_RECV_CUSTOMER_CHANGE : KintraCommonAnswer<400> {};
struct Kintra_RECV_INITIALIZE : KintraCommonAnswer<384> {};
struct Kintra_RECV_DEPOSIT_COUNT : WithResults<KintraCommonAnswer<10>, Kintra_BC_RESULTS> {};
struct Kintra_RECV_WITHDRAWAL : WithResults<KintraCommonAnswer<24>, Kintra_BC_RESULTS> {};
struct Kintra_RECV_RETRACT : WithResults<KintraCommonAnswer<24>, Kintra_BC_RESULTS> {};
struct Kintra_RECV_WITHDRAWAL_CALC : WithResults<KintraCommonAnswer<24>, Kintra_BC_RESULTS> {};
struct Kintra_RECV_DEPOSIT_CALC : WithResults<KintraGenericAnswer, Kintra_BC_RESULTS> {};
struct Kintra_RECV_RETRACT_CSM : WithResults<KintraGenericAnswer, Kintra_BC_RESULTS> {};
struct Kintra_RECV_RETRACT_TSK : WithResults<KintraGenericAnswer, Kintra_BC_RESULTS> {};
struct Kintra_RECV_SUPPLEMENT : WithResults<KintraGenericAnswer, Kintra_BC_RESULTS> {};
struct Kintra_RECV_CHECK_NUMBER_CONFIRM
    : ChequeAnswer<Kintra_BULK_RECV_DATA_HEAD, Kintra_MICR_DATA, Kintra_COMMON_RESPONSE> {};

struct Kintra_RECV_SENSOR_AUTO_DIMMING_DIMMING : KintraAnswer<996> {};
struct Kintra_RECV_SENSOR_AUTO_DIMMING_DAVALUE : KintraAnswer<444> {};
struct Kintra_RECV_SENSOR_AUTO_DIMMING_ADVALUE : KintraAnswer<3300> {};

struct Kintra_RECV_DOWNLOAD_MAIN : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};
struct Kintra_RECV_DOWNLOAD_RBU : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};

using Kintra_RECV_G_NOTE_NUM = NoteNumber;
struct Kintra_RECV_NOTE_NUM_READ : NoteNumberAnswer<TM_BULK_RECV_HEAD, Kintra_BULK_RECV_DATA_HEAD, 3500> {};
struct Kintra_RECV_NOTE_NUM_REGISTER_INQUIRE : RegisterAnswer<TM_BULK_RECV_HEAD, Kintra_BULK_RECV_DATA_HEAD> {};

struct Kintra_RECV_LOG_READ : LongLogAnswer<Kintra_BULK_RECV_DATA_HEAD, 0x180000> {};
struct Kintra_RECV_INIT_INQUIRE : InitInquiryAnswer<Kintra_BULK_RECV_DATA_HEAD, Kintra_INIT_SET_INFO> {};
struct Kintra_RECV_INIT_SET : InitSetAnswer<Kintra_BULK_RECV_DATA_HEAD, Kintra_INIT_SET_INFO> {};
struct Kintra_RECV_EEPROM_READ_WIRTE : EepromAnswer<Kintra_BULK_RECV_DATA_HEAD, 8, Kintra_EEPROM_READ_DATA> {};

struct Kintra_RECV_OPLOG_DEVICE_LIFE : Bytes<144> {};
struct Kintra_RECV_OPLOG_PART_CHANGING : Bytes<396> {};
struct Kintra_RECV_OPLOG_DEVICE_INSPECTION : Bytes<3020> {};
struct Kintra_RECV_OPLOG_SENSOR_CLEANING : Bytes<9540> {};
struct Kintra_RECV_OPLOG_MECHA_RUNNING : Bytes<920> {};
struct Kintra_RECV_OPLOG_OPERATION_HISTORY : Bytes<6644> {};
struct Kintra_RECV_OPLOG_ERROR_HISTORY : Bytes<7756> {};
struct Kintra_RECV_OPLOG_RUNNING_HISTORY : Bytes<3708> {};
struct Kintra_RECV_OPLOG_BC_HISTORY : Bytes<28> {};
struct Kintra_RECV_OPLOG_PART_CHANGING_RC7 : Bytes<36> {};
struct Kintra_RECV_OPLOG_DEVICE_INSPECTION_RC7 : Bytes<68> {};
struct Kintra_RECV_OPLOG_MECHA_RUNNING_RC7 : Bytes<80> {};
struct Kintra_RECV_OPLOG_OPERATION_HISTORY_RC7 : Bytes<100> {};
struct Kintra_RECV_OPLOG_ERROR_HISTORY_RC7 : Bytes<16> {};
struct Kintra_RECV_OPLOG_RUNNING_HISTORY_RC7 : Bytes<4> {};
struct Kintra_RECV_OPLOG_RC7 {
  Kintra_RECV_OPLOG_PART_CHANGING_RC7 parts;
  Kintra_RECV_OPLOG_DEVICE_INSPECTION_RC7 inspections;
  Kintra_RECV_OPLOG_MECHA_RUNNING_RC7 mechanics;
  Kintra_RECV_OPLOG_OPERATION_HISTORY_RC7 operations;
  Kintra_RECV_OPLOG_ERROR_HISTORY_RC7 errors;
  Kintra_RECV_OPLOG_RUNNING_HISTORY_RC7 runs;
};
using KintraOperationLog =
    OperationLogAnswer<Kintra_BULK_RECV_DATA_HEAD, Kintra_RECV_OPLOG_DEVICE_LIFE, Kintra_RECV_OPLOG_PART_CHANGING,
                       Kintra_RECV_OPLOG_DEVICE_INSPECTION, Kintra_RECV_OPLOG_SENSOR_CLEANING,
                       Kintra_RECV_OPLOG_MECHA_RUNNING, Kintra_RECV_OPLOG_OPERATION_HISTORY,
                       Kintra_RECV_OPLOG_ERROR_HISTORY, Kintra_RECV_OPLOG_RUNNING_HISTORY>;
struct Kintra_RECV_OPLOG_READ_CLEAR : WithCheckerHistory<KintraOperationLog, Kintra_RECV_OPLOG_BC_HISTORY> {
  Kintra_RECV_OPLOG_RC7 rc7;
  void fields(Wire& wire) {
    WithCheckerHistory::fields(wire);
    if (wire.layout != kWithRc7) return;
    std::span<Byte> none;  // life and cleanings have no such part
    operationLog(wire, none, rc7.parts, rc7.inspections, none, rc7.mechanics, rc7.operations, rc7.errors, rc7.runs);
  }
};

struct Kintra_V_CASSETTE_INFO : Bytes<1849> {};
using Kintra_V_BCINFO_NOTEINFO = Bytes<24>;
struct Kintra_V_BCINFO : CheckerTable<18> {};
template <class Sensor>
using KintraSystemAnswer =
    SystemAnswer<Kintra_BULK_RECV_DATA_HEAD, std::array<Kintra_V_CASSETTE_INFO, 14>, Sensor, Kintra_V_BCINFO, 39>;
struct Kintra_RECV_SYSTEM_INQUIRE : KintraSystemAnswer<Kintra_COMMON_RESPONSE_SENSOR> {
  bool hasRc7() const { return abilities[2] & 0x02; }
  void fields(Wire& wire) {
    SystemAnswer::fields(wire);
    // The layout of a cut answer is not kept.
    if (wire.reading() && tellsOfDevice(head)) wire.layout = hasRc7() ? kWithRc7 : kWithoutRc7;
  }
};
