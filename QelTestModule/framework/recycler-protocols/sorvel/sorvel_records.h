// What a Sorvel recycler and the toolkit say to each other.
#pragma once

#include <array>
#include <cstddef>

#include "QelTestModule/framework/recycler-protocols/recycler_blocks.h"

struct Sorvel_BULK_SEND_DATA_HEAD : RecyclerSendDataHead {};
struct Sorvel_BULK_RECV_DATA_HEAD : RecyclerRecvDataHead {};

template <std::size_t size>
using SorvelCommand = RecyclerFrame<TM_BULK_SEND_HEAD, Sorvel_BULK_SEND_DATA_HEAD, size>;
template <std::size_t size>
using SorvelAnswer = RecyclerFrame<TM_BULK_RECV_HEAD, Sorvel_BULK_RECV_DATA_HEAD, size>;

// Blocks and lists of commands and answers

using Sorvel_DENOM_INFO = Bytes<3>;
using Sorvel_DENOMS_INFO = DenomList;

struct Sorvel_Tibrant_SET : Bytes<64> {};
struct Sorvel_BC_LEVEL : Bytes<480> {};
struct Sorvel_INIT_SET_INFO : Structured<Sorvel_INIT_SET_INFO> {
  Bytes<176> options;
  Sorvel_Tibrant_SET checker;
  Sorvel_BC_LEVEL levels;
  Bytes<93> more;
  std::array<Sorvel_DENOMS_INFO, 13> denoms;
  void fields(Wire& wire) { wire(options, checker, levels, more, denoms); }
};

struct Sorvel_EEPROM_WRITE_DATA : Bytes<510> {};
struct Sorvel_EEPROM_LOG_INFO : Bytes<148> {};
struct Sorvel_EEPROM_READ_INFO {
  Bytes<1849> module;
  Sorvel_EEPROM_LOG_INFO log;
};
struct Sorvel_EEPROM_READ_DATA {
  std::array<Sorvel_EEPROM_READ_INFO, 17> modules;
};

struct Sorvel_REGIST_DATA : RegisteredNumber {};

struct Sorvel_3_PRINT_DATA : PrintText<50> {};
struct Sorvel_BC_RESULT : Bytes<12> {};
struct Sorvel_BC_RESULTS : CheckerResults<Sorvel_BC_RESULT> {};
struct Sorvel_MICR_DATA : ChequeLine<> {};
struct Sorvel_MICR_DATAS : ChequeLines<Sorvel_MICR_DATA> {};

using Sorvel_COMMON_RESPONSE_OPERATION_INFO = Bytes<2>;
using Sorvel_COMMON_RESPONSE_NOTE_INFO = Bytes<2>;
using Sorvel_COMMON_RESPONSE_ACTION_RESULT = Bytes<4>;
using Sorvel_COMMON_RESPONSE_REMAIN_STATUS = Bytes<2>;
using Sorvel_COMMON_RESPONSE_UNIT_ID_INFO = Bytes<2>;
using Sorvel_COMMON_RESPONSE_Sorvel_STATUS = Bytes<64>;
using Sorvel_COMMON_RESPONSE_ILLUST_DISP_INFO = Bytes<112>;
using Sorvel_COMMON_RESPONSE_SUB_ERROR_CODE = Bytes<70>;
using Sorvel_COMMON_RESPONSE_REJECT_COUNT = Bytes<32>;
using Sorvel_COMMON_RESPONSE_SENSOR_PASS_COUNT = Bytes<160>;
struct Sorvel_COMMON_RESPONSE_SENSOR : Bytes<64> {};
struct Sorvel_COMMON_RESPONSE_NOTE_BC_RESULT : Bytes<3600> {};
struct Sorvel_COMMON_RESPONSE_COUNT_INFO : Bytes<24108> {};
struct Sorvel_COMMON_RESPONSE_DENOM_INFO : std::array<Sorvel_DENOMS_INFO, 13> {};
struct Sorvel_COMMON_RESPONSE : RecyclerState<Sorvel_COMMON_RESPONSE_SENSOR, Sorvel_COMMON_RESPONSE_NOTE_BC_RESULT,
                                              Sorvel_COMMON_RESPONSE_COUNT_INFO, Sorvel_COMMON_RESPONSE_DENOM_INFO> {};

// Commands

struct Sorvel_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Sorvel_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};
struct Sorvel_CTRL_SEND_STOP : TM_CTRL_SEND_HEAD {};

struct Sorvel_SEND_READY_STOP : SorvelCommand<28> {};
struct Sorvel_SEND_DEPOSIT_READY : SorvelCommand<31> {};
struct Sorvel_SEND_DEPOSIT_COUNT : SorvelCommand<930> {};
struct Sorvel_SEND_CANCEL_RETURN : SorvelCommand<31> {};
struct Sorvel_SEND_COUNT : SorvelCommand<877> {};
struct Sorvel_SEND_WITHDRAWAL_READY : SorvelCommand<35> {};
struct Sorvel_SEND_WITHDRAWAL : SorvelCommand<590> {};
struct Sorvel_SEND_CHECK_NUMBER_CONFIRM : SorvelCommand<40> {};
struct Sorvel_SEND_CUSTOMER_CHANGE : SorvelCommand<31> {};
struct Sorvel_SEND_CHECK_SUPPLEMENT : SorvelCommand<260> {};
struct Sorvel_SEND_SUPPLEMENT : SorvelCommand<260> {};
struct Sorvel_SEND_RETRACT_TE : SorvelCommand<68> {};
struct Sorvel_SEND_SHUTTER_OPEN : SorvelCommand<31> {};
struct Sorvel_SEND_SHUTTER_CLOSE : SorvelCommand<34> {};
struct Sorvel_SEND_NOTE_NUM_READ : SorvelCommand<28> {};
struct Sorvel_SEND_INITIALIZE : SorvelCommand<47> {};
struct Sorvel_SEND_SENSOR_AUTO_DIMMING : SorvelCommand<30> {};
struct Sorvel_SEND_WITHDRAWAL_MULTI_CST : SorvelCommand<1373> {};
struct Sorvel_SEND_RETRACT_MULTI_CST : SorvelCommand<1373> {};
struct Sorvel_SEND_LOG_READ : SorvelCommand<30> {};
struct Sorvel_SEND_OPLOG_READ_CLEAR : SorvelCommand<32> {};
struct Sorvel_SEND_CST_NOTE_READ : SorvelCommand<28> {};
struct Sorvel_SEND_CSM_RETURN : SorvelCommand<29> {};
struct Sorvel_SEND_CST_NOTE_DEL : SorvelCommand<36> {};
struct Sorvel_SEND_INIT_INQUIRE : SorvelCommand<29> {};
struct Sorvel_SEND_CST_NOTE_SET : SorvelCommand<349> {};
struct Sorvel_SEND_SYSTEM_INQUIRE : SorvelCommand<36> {};
struct Sorvel_SEND_RETRACT : SorvelCommand<165> {};
struct Sorvel_SEND_RJC_RETRACT : SorvelCommand<165> {};
struct Sorvel_SEND_MODULE_TEST : SorvelCommand<35> {};
struct Sorvel_SEND_MULTI_CST_INQUIRE : SorvelCommand<64> {};
struct Sorvel_SEND_POWER_SAVING : SorvelCommand<29> {};
struct Sorvel_SEND_RJC_SUPPLEMENT : SorvelCommand<255> {};

struct Sorvel_SEND_DEPOSIT_STACK : PrintCommand<Sorvel_BULK_SEND_DATA_HEAD, 15, Sorvel_3_PRINT_DATA, kUncapped, 8> {};
struct Sorvel_SEND_DOWNLOAD_MAIN : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Sorvel_SEND_DOWNLOAD_RBU : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Sorvel_SEND_NOTE_NUM_REGISTER_INQUIRE : RegisterCommand<TM_BULK_SEND_HEAD, Sorvel_BULK_SEND_DATA_HEAD> {};
struct Sorvel_SEND_EEPROM_READ_WIRTE : EepromCommand<Sorvel_BULK_SEND_DATA_HEAD, 5, Sorvel_EEPROM_WRITE_DATA, 8> {};
struct Sorvel_SEND_INIT_SET : InitSetCommand<Sorvel_BULK_SEND_DATA_HEAD, Sorvel_INIT_SET_INFO, LastBytes::Unsent> {};

// Answers

struct Sorvel_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Sorvel_CTRL_RECV_STOP : TM_CTRL_RECV_HEAD {};
struct Sorvel_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Sorvel_COMMON_RESPONSE_SENSOR> {};

using SorvelGenericAnswer = RecyclerGenericAnswer<Sorvel_BULK_RECV_DATA_HEAD, Sorvel_COMMON_RESPONSE>;
struct Sorvel_RECV_READY_STOP : SorvelGenericAnswer {};
struct Sorvel_RECV_DEPOSIT_READY : SorvelGenericAnswer {};
struct Sorvel_RECV_CANCEL_RETURN : SorvelGenericAnswer {};
struct Sorvel_RECV_WITHDRAWAL_READY : SorvelGenericAnswer {};
struct Sorvel_RECV_SHUTTER_OPEN : SorvelGenericAnswer {};
struct Sorvel_RECV_SHUTTER_CLOSE : SorvelGenericAnswer {};
struct Sorvel_RECV_CST_NOTE_READ : SorvelGenericAnswer {};
struct Sorvel_RECV_CSM_RETURN : SorvelGenericAnswer {};
struct Sorvel_RECV_CST_NOTE_DEL : SorvelGenericAnswer {};
struct Sorvel_RECV_CST_NOTE_SET : SorvelGenericAnswer {};
struct Sorvel_RECV_MODULE_TEST : SorvelGenericAnswer {};
struct Sorvel_RECV_POWER_SAVING : SorvelGenericAnswer {};

template <std::size_t size>
using SorvelCommonAnswer = RecyclerCommonAnswer<Sorvel_BULK_RECV_DATA_HEAD, size, Sorvel_COMMON_RESPONSE>;
struct Sorvel_RECV_COUNT : SorvelCommonAnswer<8> {};
struct Sorvel_RECV_CUSTOMER_CHANGE : SorvelCommonAnswer<528> {};
struct Sorvel_RECV_INITIALIZE : SorvelCommonAnswer<512> {};

template <class Answer>
using SorvelWithResults = WithResults<Answer, Sorvel_BC_RESULTS>;
template <class Answer>
using SorvelWithCheques = WithCheques<Answer, Sorvel_MICR_DATAS>;

struct SorvelCountsAnswer : Structured<SorvelCountsAnswer> {
  TM_BULK_RECV_HEAD head;
  Sorvel_BULK_RECV_DATA_HEAD dataHead;
  std::array<U16, 12> counts;
  Sorvel_COMMON_RESPONSE common;
  void fields(Wire& wire) { wire(head, dataHead, counts, common); }
};

struct Sorvel_RECV_DEPOSIT_COUNT : SorvelWithCheques<SorvelWithResults<SorvelCommonAnswer<14>>> {};
struct Sorvel_RECV_DEPOSIT_STACK : SorvelWithCheques<SorvelGenericAnswer> {};
struct Sorvel_RECV_WITHDRAWAL : SorvelWithCheques<SorvelCountsAnswer> {};
struct Sorvel_RECV_CHECK_NUMBER_CONFIRM
    : ChequeAnswer<Sorvel_BULK_RECV_DATA_HEAD, Sorvel_MICR_DATA, Sorvel_COMMON_RESPONSE> {};

using SorvelSupplementAnswer = SorvelWithCheques<SorvelWithResults<SorvelGenericAnswer>>;
struct Sorvel_RECV_CHECK_SUPPLEMENT : SorvelSupplementAnswer {};
struct Sorvel_RECV_SUPPLEMENT : SorvelSupplementAnswer {};
struct Sorvel_RECV_RJC_SUPPLEMENT : SorvelSupplementAnswer {};

struct Sorvel_RECV_RETRACT_TE : SorvelWithResults<SorvelGenericAnswer> {};
struct Sorvel_RECV_RETRACT : SorvelWithResults<SorvelCountsAnswer> {};
struct Sorvel_RECV_RJC_RETRACT : SorvelWithResults<SorvelCountsAnswer> {};

struct SorvelMultiCassetteAnswer : SorvelCountsAnswer {
  U16 count;
  std::vector<Bytes<4>> denoms;
  void fields(Wire& wire) {
    SorvelCountsAnswer::fields(wire);
    wire.list(count, denoms);
  }
};
struct Sorvel_RECV_WITHDRAWAL_MULTI_CST : SorvelMultiCassetteAnswer {};
struct Sorvel_RECV_RETRACT_MULTI_CST : SorvelMultiCassetteAnswer {};

struct Sorvel_RECV_MULTI_CST_INQUIRE : Structured<Sorvel_RECV_MULTI_CST_INQUIRE> {
  TM_BULK_RECV_HEAD head;
  Sorvel_BULK_RECV_DATA_HEAD dataHead;
  U16 count;
  std::vector<Bytes<4>> denoms;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.list(count, denoms);
  }
};

struct Sorvel_RECV_SENSOR_AUTO_DIMMING_DIMMING : SorvelAnswer<1316> {};
struct Sorvel_RECV_SENSOR_AUTO_DIMMING_DAVALUE : SorvelAnswer<580> {};
struct Sorvel_RECV_SENSOR_AUTO_DIMMING_ADVALUE : SorvelAnswer<4388> {};

struct Sorvel_RECV_DOWNLOAD_MAIN : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};
struct Sorvel_RECV_DOWNLOAD_RBU : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};

struct Sorvel_RECV_G_NOTE_NUM : NoteNumber {};
struct Sorvel_RECV_NOTE_NUM_READ : NoteNumberAnswer<TM_BULK_RECV_HEAD, Sorvel_BULK_RECV_DATA_HEAD, 300> {};
struct Sorvel_RECV_NOTE_NUM_REGISTER_INQUIRE : RegisterAnswer<TM_BULK_RECV_HEAD, Sorvel_BULK_RECV_DATA_HEAD> {};

struct Sorvel_RECV_LOG_READ : RecyclerLogAnswer<Sorvel_BULK_RECV_DATA_HEAD> {};

struct Sorvel_RECV_INIT_INQUIRE : InitInquiryAnswer<Sorvel_BULK_RECV_DATA_HEAD, Sorvel_INIT_SET_INFO> {};
struct Sorvel_RECV_INIT_SET : InitSetAnswer<Sorvel_BULK_RECV_DATA_HEAD, Sorvel_INIT_SET_INFO> {};
struct Sorvel_RECV_EEPROM_READ_WIRTE : EepromAnswer<Sorvel_BULK_RECV_DATA_HEAD, 6, Sorvel_EEPROM_READ_DATA> {};

struct Sorvel_RECV_OPLOG_DEVICE_LIFE : Bytes<148> {};
struct Sorvel_RECV_OPLOG_PART_CHANGING : Bytes<420> {};
struct Sorvel_RECV_OPLOG_DEVICE_INSPECTION : Bytes<1244> {};
struct Sorvel_RECV_OPLOG_SENSOR_CLEANING : Bytes<6364> {};
struct Sorvel_RECV_OPLOG_MECHA_RUNNING : Bytes<1784> {};
struct Sorvel_RECV_OPLOG_OPERATION_HISTORY : Bytes<11476> {};
struct Sorvel_RECV_OPLOG_ERROR_HISTORY : Bytes<7880> {};
struct Sorvel_RECV_OPLOG_RUNNING_HISTORY : Bytes<3736> {};
struct Sorvel_RECV_OPLOG_READ_CLEAR
    : OperationLogAnswer<Sorvel_BULK_RECV_DATA_HEAD, Sorvel_RECV_OPLOG_DEVICE_LIFE, Sorvel_RECV_OPLOG_PART_CHANGING,
                         Sorvel_RECV_OPLOG_DEVICE_INSPECTION, Sorvel_RECV_OPLOG_SENSOR_CLEANING,
                         Sorvel_RECV_OPLOG_MECHA_RUNNING, Sorvel_RECV_OPLOG_OPERATION_HISTORY,
                         Sorvel_RECV_OPLOG_ERROR_HISTORY, Sorvel_RECV_OPLOG_RUNNING_HISTORY> {};

struct Sorvel_V_CASSETTE_INFO : Bytes<1849> {};
struct Sorvel_V_BCINFO_NOTEINFO : Bytes<24> {};
struct Sorvel_V_BCINFO : CheckerTable<18> {};
struct Sorvel_RECV_SYSTEM_INQUIRE : SystemAnswer<Sorvel_BULK_RECV_DATA_HEAD, std::array<Sorvel_V_CASSETTE_INFO, 14>,
                                                 Sorvel_COMMON_RESPONSE_SENSOR, Sorvel_V_BCINFO, 39> {};

// Places that clients of the toolkit read by their number.
static_assert(offsetof(Sorvel_COMMON_RESPONSE, sensor) == 290);
static_assert(offsetof(Sorvel_RECV_SYSTEM_INQUIRE, sensor) == 26066);
