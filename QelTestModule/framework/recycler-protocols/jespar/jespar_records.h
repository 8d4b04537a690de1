// What a Jespar recycler and the toolkit say to each other.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "QelTestModule/framework/recycler-protocols/recycler_blocks.h"

struct Jespar_BULK_SEND_DATA_HEAD : RecyclerSendDataHead {};
struct Jespar_BULK_RECV_DATA_HEAD : RecyclerRecvDataHead {};

template <std::size_t size>
using JesparCommand = RecyclerFrame<TM_BULK_SEND_HEAD, Jespar_BULK_SEND_DATA_HEAD, size>;
template <std::size_t size>
using JesparAnswer = RecyclerFrame<TM_BULK_RECV_HEAD, Jespar_BULK_RECV_DATA_HEAD, size>;

// Blocks and lists of commands and answers

using Jespar_DENOM_INFO = Bytes<3>;
using Jespar_DENOMS_INFO = DenomList;
using Jespar_REGIST_DATA = RegisteredNumber;
struct Jespar_PRINT_DATA : PrintText<64> {};

struct Jespar_INIT_SET_INFO : Structured<Jespar_INIT_SET_INFO> {
  Bytes<765> options;
  std::array<Jespar_DENOMS_INFO, 10> denoms;
  void fields(Wire& wire) { wire(options, denoms); }
};

struct Jespar_EEPROM_WRITE_INFO : Bytes<30> {};
struct Jespar_EEPROM_WRITE_DATA : std::array<Jespar_EEPROM_WRITE_INFO, 14> {};
struct Jespar_EEPROM_LOG_INFO : Bytes<148> {};
struct Jespar_EEPROM_READ_INFO {
  Bytes<1849> module;
  Jespar_EEPROM_LOG_INFO log;
};
struct Jespar_EEPROM_READ_DATA : std::array<Jespar_EEPROM_READ_INFO, 14> {};

struct Jespar_BC_RESULT : Bytes<12> {};
using JesparResults = CheckerResults<Jespar_BC_RESULT, 3000>;

using Jespar_COMMON_RESPONSE_OPERATION_INFO = Bytes<2>;
using Jespar_COMMON_RESPONSE_NOTE_INFO = Bytes<2>;
using Jespar_COMMON_RESPONSE_ACTION_RESULT = Bytes<4>;
using Jespar_COMMON_RESPONSE_REMAIN_STATUS = Bytes<2>;
using Jespar_COMMON_RESPONSE_UNIT_ID_INFO = Bytes<2>;
using Jespar_COMMON_RESPONSE_Jespar_STATUS = Bytes<64>;
using Jespar_COMMON_RESPONSE_ILLUST_DISP_INFO = Bytes<112>;
using Jespar_COMMON_RESPONSE_SUB_ERROR_CODE = Bytes<70>;
using Jespar_COMMON_RESPONSE_REJECT_COUNT = Bytes<32>;
using Jespar_COMMON_RESPONSE_SENSOR_PASS_COUNT = Bytes<160>;
struct Jespar_COMMON_RESPONSE_SENSOR : Bytes<64> {};
struct Jespar_COMMON_RESPONSE_NOTE_BC_RESULT : Bytes<3600> {};
struct Jespar_COMMON_RESPONSE_COUNT_INFO : Bytes<20928> {};
struct Jespar_COMMON_RESPONSE_DENOM_INFO : std::array<Jespar_DENOMS_INFO, 10> {};
struct Jespar_COMMON_RESPONSE : RecyclerState<Jespar_COMMON_RESPONSE_SENSOR, Jespar_COMMON_RESPONSE_NOTE_BC_RESULT,
                                              Jespar_COMMON_RESPONSE_COUNT_INFO, Jespar_COMMON_RESPONSE_DENOM_INFO> {};

// Commands

struct Jespar_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Jespar_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};
struct Jespar_CTRL_SEND_STOP : TM_CTRL_SEND_HEAD {};

struct Jespar_SEND_READY_STOP : JesparCommand<28> {};
struct Jespar_SEND_DEPOSIT_READY : JesparCommand<31> {};
struct Jespar_SEND_DEPOSIT_COUNT : JesparCommand<605> {};
struct Jespar_SEND_CANCEL_RETURN : JesparCommand<31> {};
struct Jespar_SEND_DEPOSIT_CHECK : JesparCommand<29> {};
struct Jespar_SEND_WITHDRAWAL_READY : JesparCommand<35> {};
struct Jespar_SEND_WITHDRAWAL : JesparCommand<165> {};
struct Jespar_SEND_NOTE_OUT : JesparCommand<30> {};
struct Jespar_SEND_CUSTOMER_CHANGE : JesparCommand<32> {};
struct Jespar_SEND_LOST_RETRACT : JesparCommand<36> {};
struct Jespar_SEND_TE_RETRACT : JesparCommand<41> {};
struct Jespar_SEND_SHUTTER_OPEN : JesparCommand<31> {};
struct Jespar_SEND_SHUTTER_CLOSE : JesparCommand<34> {};
struct Jespar_SEND_NOTE_NUM_READ : JesparCommand<28> {};
struct Jespar_SEND_INITIALIZE : JesparCommand<47> {};
struct Jespar_SEND_SENSOR_AUTO_DIMMING : JesparCommand<30> {};
struct Jespar_SEND_WITHDRAWAL_REJECT : JesparCommand<30> {};
struct Jespar_SEND_LOG_READ : JesparCommand<30> {};
struct Jespar_SEND_OPLOG_READ_CLEAR : JesparCommand<32> {};
struct Jespar_SEND_CST_NOTE_READ : JesparCommand<28> {};
struct Jespar_SEND_CST_NOTE_DEL : JesparCommand<36> {};
struct Jespar_SEND_INIT_INQUIRE : JesparCommand<29> {};
struct Jespar_SEND_CST_NOTE_SET : JesparCommand<291> {};
struct Jespar_SEND_SYSTEM_INQUIRE : JesparCommand<36> {};
struct Jespar_SEND_SUPPLEMENT : JesparCommand<172> {};
struct Jespar_SEND_RETRACT : JesparCommand<164> {};
struct Jespar_SEND_MODULE_TEST : JesparCommand<34> {};
struct Jespar_SEND_POWER_SAVING : JesparCommand<29> {};

struct Jespar_SEND_DEPOSIT_STACK : PrintCommand<Jespar_BULK_SEND_DATA_HEAD, 21, Jespar_PRINT_DATA, 100, 8> {};
struct Jespar_SEND_DOWNLOAD_MAIN : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Jespar_SEND_DOWNLOAD_RBU : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Jespar_SEND_NOTE_NUM_REGISTER_INQUIRE : RegisterCommand<TM_BULK_SEND_HEAD, Jespar_BULK_SEND_DATA_HEAD> {};
struct Jespar_SEND_EEPROM_READ_WIRTE : EepromCommand<Jespar_BULK_SEND_DATA_HEAD, 5, Jespar_EEPROM_WRITE_DATA, 1> {};
struct Jespar_SEND_INIT_SET : InitSetCommand<Jespar_BULK_SEND_DATA_HEAD, Jespar_INIT_SET_INFO, LastBytes::Sent> {};

// Answers

struct Jespar_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Jespar_CTRL_RECV_STOP : TM_CTRL_RECV_HEAD {};
struct Jespar_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Jespar_COMMON_RESPONSE_SENSOR> {};

using JesparGenericAnswer = RecyclerGenericAnswer<Jespar_BULK_RECV_DATA_HEAD, Jespar_COMMON_RESPONSE>;
struct Jespar_RECV_READY_STOP : JesparGenericAnswer {};
struct Jespar_RECV_DEPOSIT_READY : JesparGenericAnswer {};
struct Jespar_RECV_DEPOSIT_STACK : JesparGenericAnswer {};
struct Jespar_RECV_CANCEL_RETURN : JesparGenericAnswer {};
struct Jespar_RECV_WITHDRAWAL_READY : JesparGenericAnswer {};
struct Jespar_RECV_NOTE_OUT : JesparGenericAnswer {};
struct Jespar_RECV_LOST_RETRACT : JesparGenericAnswer {};
struct Jespar_RECV_TE_RETRACT : JesparGenericAnswer {};
struct Jespar_RECV_SHUTTER_OPEN : JesparGenericAnswer {};
struct Jespar_RECV_SHUTTER_CLOSE : JesparGenericAnswer {};
struct Jespar_RECV_WITHDRAWAL_REJECT : JesparGenericAnswer {};
struct Jespar_RECV_CST_NOTE_READ : JesparGenericAnswer {};
struct Jespar_RECV_CST_NOTE_DEL : JesparGenericAnswer {};
struct Jespar_RECV_CST_NOTE_SET : JesparGenericAnswer {};
struct Jespar_RECV_MODULE_TEST : JesparGenericAnswer {};
struct Jespar_RECV_POWER_SAVING : JesparGenericAnswer {};

template <std::size_t size>
using JesparCommonAnswer = RecyclerCommonAnswer<Jespar_BULK_RECV_DATA_HEAD, size, Jespar_COMMON_RESPONSE>;
struct Jespar_RECV_DEPOSIT_COUNT : JesparCommonAnswer<2> {};
struct Jespar_RECV_WITHDRAWAL : JesparCommonAnswer<16> {};
struct Jespar_RECV_CUSTOMER_CHANGE : JesparCommonAnswer<528> {};
struct Jespar_RECV_INITIALIZE : JesparCommonAnswer<512> {};
struct Jespar_RECV_SUPPLEMENT : WithResults<JesparGenericAnswer, JesparResults> {};
struct Jespar_RECV_RETRACT : WithResults<JesparCommonAnswer<16>, JesparResults> {};

struct Jespar_BC_RESULT_DATA : Bytes<1039> {};
struct Jespar_DEPOSIT_CHECK_DATA : Structured<Jespar_DEPOSIT_CHECK_DATA> {
  Bytes<11> summary;
  Jespar_COMMON_RESPONSE common;
  void fields(Wire& wire) { wire(summary, common); }
};
// A deposit check is answered in several transfers, and each adds to this record. Heads and kind are the last one's.
struct Jespar_RECV_DEPOSIT_CHECK : Structured<Jespar_RECV_DEPOSIT_CHECK> {
  static constexpr Byte kOneMore = 'C', kFinal = 'E';

  TM_BULK_RECV_HEAD head;
  Jespar_BULK_RECV_DATA_HEAD dataHead;
  Byte kind;
  std::vector<Jespar_BC_RESULT_DATA> results;
  Jespar_DEPOSIT_CHECK_DATA outcome;
  void fields(Wire& wire) {
    wire(head, dataHead, kind);
    if (kind == kFinal) wire(outcome);
    if (kind != kOneMore || !wire.reading()) return;
    Jespar_BC_RESULT_DATA result;
    wire(result);
    if (wire.ok()) results.push_back(result);
  }
};

struct Jespar_RECV_SENSOR_AUTO_DIMMING_DIMMING : JesparAnswer<1316> {};
struct Jespar_RECV_SENSOR_AUTO_DIMMING_DAVALUE : JesparAnswer<580> {};
struct Jespar_RECV_SENSOR_AUTO_DIMMING_ADVALUE : JesparAnswer<4388> {};

struct Jespar_RECV_DOWNLOAD_MAIN : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};
struct Jespar_RECV_DOWNLOAD_RBU : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};

using Jespar_RECV_G_NOTE_NUM = NoteNumber;
struct Jespar_RECV_NOTE_NUM_READ : NoteNumberAnswer<TM_BULK_RECV_HEAD, Jespar_BULK_RECV_DATA_HEAD, 3000> {};
struct Jespar_RECV_NOTE_NUM_REGISTER_INQUIRE : RegisterAnswer<TM_BULK_RECV_HEAD, Jespar_BULK_RECV_DATA_HEAD> {};

struct Jespar_RECV_LOG_READ : LongLogAnswer<Jespar_BULK_RECV_DATA_HEAD> {};
struct Jespar_RECV_INIT_INQUIRE : InitInquiryAnswer<Jespar_BULK_RECV_DATA_HEAD, Jespar_INIT_SET_INFO> {};
struct Jespar_RECV_INIT_SET : InitSetAnswer<Jespar_BULK_RECV_DATA_HEAD, Jespar_INIT_SET_INFO> {};
struct Jespar_RECV_EEPROM_READ_WIRTE : EepromAnswer<Jespar_BULK_RECV_DATA_HEAD, 6, Jespar_EEPROM_READ_DATA> {};

struct Jespar_RECV_OPLOG_DEVICE_LIFE : Bytes<148> {};
struct Jespar_RECV_OPLOG_PART_CHANGING : Bytes<264> {};
struct Jespar_RECV_OPLOG_DEVICE_INSPECTION : Bytes<968> {};
struct Jespar_RECV_OPLOG_SENSOR_CLEANING : Bytes<6364> {};
struct Jespar_RECV_OPLOG_MECHA_RUNNING : Bytes<1152> {};
struct Jespar_RECV_OPLOG_OPERATION_HISTORY : Bytes<9664> {};
struct Jespar_RECV_OPLOG_ERROR_HISTORY : Bytes<7672> {};
struct Jespar_RECV_OPLOG_RUNNING_HISTORY : Bytes<3820> {};
struct Jespar_RECV_OPLOG_READ_CLEAR
    : OperationLogAnswer<Jespar_BULK_RECV_DATA_HEAD, Jespar_RECV_OPLOG_DEVICE_LIFE, Jespar_RECV_OPLOG_PART_CHANGING,
                         Jespar_RECV_OPLOG_DEVICE_INSPECTION, Jespar_RECV_OPLOG_SENSOR_CLEANING,
                         Jespar_RECV_OPLOG_MECHA_RUNNING, Jespar_RECV_OPLOG_OPERATION_HISTORY,
                         Jespar_RECV_OPLOG_ERROR_HISTORY, Jespar_RECV_OPLOG_RUNNING_HISTORY> {};

struct Jespar_RECV_SYSTEM_INQUIRE_CST : Bytes<1849> {};
struct JesparCassettes : std::array<Jespar_RECV_SYSTEM_INQUIRE_CST, 8> {
  Bytes<3698> more;
};
using Jespar_V_BCINFO_NOTEINFO = Bytes<24>;
struct Jespar_V_BCINFO : CheckerTable<18> {};
struct Jespar_RECV_SYSTEM_INQUIRE
    : SystemAnswer<Jespar_BULK_RECV_DATA_HEAD, JesparCassettes, Jespar_COMMON_RESPONSE_SENSOR, Jespar_V_BCINFO, 39> {};

// Names that clients know and no frame needs

struct Jespar_AUTO_DEPOSIT_CHECK : Bytes<7> {};
struct Jespar_BC_LEVEL : Bytes<480> {};
struct Jespar_CST_SET : Bytes<4> {};
struct Jespar_DENOM_COUNT_INFO : Bytes<5> {};
struct Jespar_EEPROM_MODULE_SELECT : Bytes<4> {};
struct Jespar_EEPROM_WRITE_OPTION : Bytes<1> {};
struct Jespar_EEPROM_WRITE_OPTION2 : Bytes<1> {};
struct Jespar_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT : Bytes<320> {};
struct Jespar_SYSTEM_INFO : Bytes<16> {};
