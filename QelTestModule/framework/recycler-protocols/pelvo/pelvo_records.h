// What a Pelvo recycler and the toolkit say to each other.
#pragma once

#include <array>
#include <cstddef>

#include "QelTestModule/framework/recycler-protocols/recycler_blocks.h"

struct Pelvo_BULK_SEND_DATA_HEAD : RecyclerSendDataHead {};
struct Pelvo_BULK_RECV_DATA_HEAD : RecyclerRecvDataHead {};

template <std::size_t size>
using PelvoCommand = RecyclerFrame<TM_BULK_SEND_HEAD, Pelvo_BULK_SEND_DATA_HEAD, size>;
template <std::size_t size>
using PelvoAnswer = RecyclerFrame<TM_BULK_RECV_HEAD, Pelvo_BULK_RECV_DATA_HEAD, size>;

// Blocks and lists of commands and answers

using Pelvo_DENOM_INFO = Bytes<3>;
using Pelvo_DENOMS_INFO = DenomList;
using Pelvo_REGIST_DATA = RegisteredNumber;

struct Pelvo_INIT_SET_INFO : Structured<Pelvo_INIT_SET_INFO> {
  Bytes<221> options;
  std::array<Pelvo_DENOMS_INFO, 13> denoms;
  Bytes<32> more;
  void fields(Wire& wire) { wire(options, denoms, more); }
};

struct Pelvo_EEPROM_WRITE_INFO : Bytes<30> {};
struct Pelvo_EEPROM_WRITE_DATA : std::array<Pelvo_EEPROM_WRITE_INFO, 15> {};
struct Pelvo_EEPROM_LOG_INFO : Bytes<148> {};
struct Pelvo_EEPROM_READ_INFO {
  Bytes<758> module;
  Pelvo_EEPROM_LOG_INFO log;
};
struct Pelvo_EEPROM_READ_DATA : std::array<Pelvo_EEPROM_READ_INFO, 15> {};

using Pelvo_COMMON_RESPONSE_OPERATION_INFO = Bytes<2>;
using Pelvo_COMMON_RESPONSE_NOTE_INFO = Bytes<2>;
using Pelvo_COMMON_RESPONSE_ACTION_RESULT = Bytes<4>;
using Pelvo_COMMON_RESPONSE_REMAIN_STATUS = Bytes<2>;
using Pelvo_COMMON_RESPONSE_UNIT_ID_INFO = Bytes<2>;
using Pelvo_COMMON_RESPONSE_Pelvo_STATUS = Bytes<64>;
using Pelvo_COMMON_RESPONSE_ILLUST_DISP_INFO = Bytes<112>;
using Pelvo_COMMON_RESPONSE_SUB_ERROR_CODE = Bytes<70>;
using Pelvo_COMMON_RESPONSE_REJECT_COUNT = Bytes<32>;
using Pelvo_COMMON_RESPONSE_SENSOR_PASS_COUNT = Bytes<160>;
struct Pelvo_COMMON_RESPONSE_SENSOR : Bytes<64> {};
struct Pelvo_COMMON_RESPONSE_NOTE_BC_RESULT : Bytes<3000> {};
struct Pelvo_COMMON_RESPONSE_COUNT_INFO : Bytes<10540> {};
struct Pelvo_COMMON_RESPONSE_DENOM_INFO : std::array<Pelvo_DENOMS_INFO, 13> {};
struct Pelvo_COMMON_RESPONSE : RecyclerState<Pelvo_COMMON_RESPONSE_SENSOR, Pelvo_COMMON_RESPONSE_NOTE_BC_RESULT,
                                             Pelvo_COMMON_RESPONSE_COUNT_INFO, Pelvo_COMMON_RESPONSE_DENOM_INFO> {};

// Commands

struct Pelvo_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Pelvo_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};
struct Pelvo_CTRL_SEND_STOP : TM_CTRL_SEND_HEAD {};

struct Pelvo_SEND_READY_STOP : PelvoCommand<28> {};
struct Pelvo_SEND_DEPOSIT_READY : PelvoCommand<31> {};
struct Pelvo_SEND_DEPOSIT_COUNT : PelvoCommand<475> {};
struct Pelvo_SEND_DEPOSIT_STACK : PelvoCommand<248> {};
struct Pelvo_SEND_CANCEL_RETURN : PelvoCommand<31> {};
struct Pelvo_SEND_SUPPLEMENT_WITHDRAWAL : PelvoCommand<168> {};
struct Pelvo_SEND_WITHDRAWAL_READY : PelvoCommand<35> {};
struct Pelvo_SEND_WITHDRAWAL : PelvoCommand<164> {};
struct Pelvo_SEND_NOTE_OUT : PelvoCommand<30> {};
struct Pelvo_SEND_CUSTOMER_CHANGE : PelvoCommand<31> {};
struct Pelvo_SEND_LOST_RETRACT : PelvoCommand<31> {};
struct Pelvo_SEND_TE_RETRACT : PelvoCommand<36> {};
struct Pelvo_SEND_SHUTTER_OPEN : PelvoCommand<31> {};
struct Pelvo_SEND_SHUTTER_CLOSE : PelvoCommand<34> {};
struct Pelvo_SEND_NOTE_NUM_READ : PelvoCommand<28> {};
struct Pelvo_SEND_INITIALIZE : PelvoCommand<46> {};
struct Pelvo_SEND_SENSOR_AUTO_DIMMING : PelvoCommand<30> {};
struct Pelvo_SEND_WITHDRAWAL_REJECT : PelvoCommand<34> {};
struct Pelvo_SEND_LOG_READ : PelvoCommand<30> {};
struct Pelvo_SEND_OPLOG_READ_CLEAR : PelvoCommand<32> {};
struct Pelvo_SEND_CST_NOTE_READ : PelvoCommand<28> {};
struct Pelvo_SEND_CST_NOTE_DEL : PelvoCommand<36> {};
struct Pelvo_SEND_SUPPLEMENT_DEPOSIT : PelvoCommand<164> {};
struct Pelvo_SEND_INIT_INQUIRE : PelvoCommand<29> {};
struct Pelvo_SEND_CST_NOTE_SET : PelvoCommand<349> {};
struct Pelvo_SEND_SYSTEM_INQUIRE : PelvoCommand<36> {};
struct Pelvo_SEND_SUPPLEMENT : PelvoCommand<22> {};
struct Pelvo_SEND_RETRACT : PelvoCommand<22> {};
struct Pelvo_SEND_MODULE_TEST : PelvoCommand<35> {};

struct Pelvo_SEND_DOWNLOAD_MAIN : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Pelvo_SEND_DOWNLOAD_RBU : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Pelvo_SEND_NOTE_NUM_REGISTER_INQUIRE : RegisterCommand<TM_BULK_SEND_HEAD, Pelvo_BULK_SEND_DATA_HEAD> {};
struct Pelvo_SEND_EEPROM_READ_WIRTE : EepromCommand<Pelvo_BULK_SEND_DATA_HEAD, 5, Pelvo_EEPROM_WRITE_DATA, 8> {};
struct Pelvo_SEND_INIT_SET : InitSetCommand<Pelvo_BULK_SEND_DATA_HEAD, Pelvo_INIT_SET_INFO, LastBytes::Sent> {};

// Answers

struct Pelvo_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Pelvo_CTRL_RECV_STOP : TM_CTRL_RECV_HEAD {};
struct Pelvo_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Pelvo_COMMON_RESPONSE_SENSOR> {};

using PelvoGenericAnswer = RecyclerGenericAnswer<Pelvo_BULK_RECV_DATA_HEAD, Pelvo_COMMON_RESPONSE>;
struct Pelvo_RECV_READY_STOP : PelvoGenericAnswer {};
struct Pelvo_RECV_DEPOSIT_READY : PelvoGenericAnswer {};
struct Pelvo_RECV_DEPOSIT_STACK : PelvoGenericAnswer {};
struct Pelvo_RECV_CANCEL_RETURN : PelvoGenericAnswer {};
struct Pelvo_RECV_SUPPLEMENT_WITHDRAWAL : PelvoGenericAnswer {};
struct Pelvo_RECV_WITHDRAWAL_READY : PelvoGenericAnswer {};
struct Pelvo_RECV_NOTE_OUT : PelvoGenericAnswer {};
struct Pelvo_RECV_LOST_RETRACT : PelvoGenericAnswer {};
struct Pelvo_RECV_TE_RETRACT : PelvoGenericAnswer {};
struct Pelvo_RECV_SHUTTER_OPEN : PelvoGenericAnswer {};
struct Pelvo_RECV_SHUTTER_CLOSE : PelvoGenericAnswer {};
struct Pelvo_RECV_WITHDRAWAL_REJECT : PelvoGenericAnswer {};
struct Pelvo_RECV_CST_NOTE_READ : PelvoGenericAnswer {};
struct Pelvo_RECV_CST_NOTE_DEL : PelvoGenericAnswer {};
struct Pelvo_RECV_SUPPLEMENT_DEPOSIT : PelvoGenericAnswer {};
struct Pelvo_RECV_CST_NOTE_SET : PelvoGenericAnswer {};
struct Pelvo_RECV_SUPPLEMENT : PelvoGenericAnswer {};
struct Pelvo_RECV_RETRACT : PelvoGenericAnswer {};
struct Pelvo_RECV_MODULE_TEST : PelvoGenericAnswer {};

template <std::size_t size>
using PelvoCommonAnswer = RecyclerCommonAnswer<Pelvo_BULK_RECV_DATA_HEAD, size, Pelvo_COMMON_RESPONSE>;
struct Pelvo_RECV_WITHDRAWAL : PelvoCommonAnswer<24> {};
struct Pelvo_RECV_CUSTOMER_CHANGE : PelvoCommonAnswer<528> {};
struct Pelvo_RECV_INITIALIZE : PelvoCommonAnswer<512> {};
struct Pelvo_RECV_DEPOSIT_COUNT : WithRest<PelvoCommonAnswer<8>, 2> {};

struct Pelvo_RECV_SENSOR_AUTO_DIMMING_DIMMING : PelvoAnswer<1316> {};
struct Pelvo_RECV_SENSOR_AUTO_DIMMING_DAVALUE : PelvoAnswer<580> {};
struct Pelvo_RECV_SENSOR_AUTO_DIMMING_ADVALUE : PelvoAnswer<4388> {};

struct Pelvo_RECV_DOWNLOAD_MAIN : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};
struct Pelvo_RECV_DOWNLOAD_RBU : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};

using Pelvo_RECV_G_NOTE_NUM = NoteNumber;
struct Pelvo_RECV_NOTE_NUM_READ : NoteNumberAnswer<TM_BULK_RECV_HEAD, Pelvo_BULK_RECV_DATA_HEAD, 300> {};
struct Pelvo_RECV_NOTE_NUM_REGISTER_INQUIRE : RegisterAnswer<TM_BULK_RECV_HEAD, Pelvo_BULK_RECV_DATA_HEAD> {};

struct Pelvo_RECV_LOG_READ : RecyclerLogAnswer<Pelvo_BULK_RECV_DATA_HEAD> {};
struct Pelvo_RECV_INIT_INQUIRE : WithRest<InitSetAnswer<Pelvo_BULK_RECV_DATA_HEAD, Pelvo_INIT_SET_INFO>, 16> {};
struct Pelvo_RECV_INIT_SET : InitSetAnswer<Pelvo_BULK_RECV_DATA_HEAD, Pelvo_INIT_SET_INFO> {};
struct Pelvo_RECV_EEPROM_READ_WIRTE : EepromAnswer<Pelvo_BULK_RECV_DATA_HEAD, 6, Pelvo_EEPROM_READ_DATA> {};

struct Pelvo_RECV_OPLOG_DEVICE_LIFE : Bytes<84> {};
struct Pelvo_RECV_OPLOG_PART_CHANGING : Bytes<304> {};
struct Pelvo_RECV_OPLOG_DEVICE_INSPECTION : Bytes<1728> {};
struct Pelvo_RECV_OPLOG_SENSOR_CLEANING : Bytes<14304> {};
struct Pelvo_RECV_OPLOG_MECHA_RUNNING : Bytes<768> {};
struct Pelvo_RECV_OPLOG_OPERATION_HISTORY : Bytes<6040> {};
struct Pelvo_RECV_OPLOG_ERROR_HISTORY : Bytes<4084> {};
struct Pelvo_RECV_OPLOG_RUNNING_HISTORY : Bytes<3844> {};
struct Pelvo_RECV_OPLOG_BC_HISTORY : Bytes<28> {};
using PelvoOperationLog =
    OperationLogAnswer<Pelvo_BULK_RECV_DATA_HEAD, Pelvo_RECV_OPLOG_DEVICE_LIFE, Pelvo_RECV_OPLOG_PART_CHANGING,
                       Pelvo_RECV_OPLOG_DEVICE_INSPECTION, Pelvo_RECV_OPLOG_SENSOR_CLEANING,
                       Pelvo_RECV_OPLOG_MECHA_RUNNING, Pelvo_RECV_OPLOG_OPERATION_HISTORY,
                       Pelvo_RECV_OPLOG_ERROR_HISTORY, Pelvo_RECV_OPLOG_RUNNING_HISTORY>;
struct Pelvo_RECV_OPLOG_READ_CLEAR : WithCheckerHistory<PelvoOperationLog, Pelvo_RECV_OPLOG_BC_HISTORY> {};

struct Pelvo_RECV_SYSTEM_INQUIRE_CST : Bytes<758> {};
using Pelvo_V_BCINFO_NOTEINFO = Bytes<24>;
struct Pelvo_V_BCINFO : CheckerTable<16> {};
struct Pelvo_RECV_SYSTEM_INQUIRE
    : SystemAnswer<Pelvo_BULK_RECV_DATA_HEAD, std::array<Pelvo_RECV_SYSTEM_INQUIRE_CST, 12>,
                   Pelvo_COMMON_RESPONSE_SENSOR, Pelvo_V_BCINFO, 29> {};

// Names that clients know and no frame needs

struct Pelvo_BC_RESULT : Bytes<10> {};
struct Pelvo_CST_SET : Bytes<4> {};
struct Pelvo_DENOM_COUNT_INFO : Bytes<5> {};
struct Pelvo_EEPROM_MODULE_SELECT : Bytes<4> {};
struct Pelvo_EEPROM_WRITE_OPTION : Bytes<1> {};
struct Pelvo_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT : Bytes<320> {};
struct Pelvo_SYSTEM_INFO : Bytes<16> {};
