// What a Lumeth recycler and the toolkit say to each other. It is a twin of the Kintra without the RC7
// interface: what is equal is the Kintra's record under a second name.
#pragma once

#include <array>
#include <cstddef>

#include "QelTestModule/framework/recycler-protocols/kintra/kintra_records.h"

using Lumeth_BULK_SEND_DATA_HEAD = Kintra_BULK_SEND_DATA_HEAD;
using Lumeth_BULK_RECV_DATA_HEAD = Kintra_BULK_RECV_DATA_HEAD;

// Blocks and lists of commands and answers

using Lumeth_DENOM_INFO = Kintra_DENOM_INFO;
using Lumeth_DENOMS_INFO = Kintra_DENOMS_INFO;
using Lumeth_REGIST_DATA = Kintra_REGIST_DATA;
using Lumeth_DENOM_COUNT_INFO = Bytes<5>;

struct Lumeth_INIT_SET_INFO : Structured<Lumeth_INIT_SET_INFO> {
  Bytes<813> options;
  std::array<Lumeth_DENOMS_INFO, 7> denoms;
  Bytes<32> more;
  void fields(Wire& wire) { wire(options, denoms, more); }
};

using Lumeth_EEPROM_SEND_INFO = Kintra_EEPROM_SEND_INFO;
using Lumeth_EEPROM_WRITE_DATA = Kintra_EEPROM_WRITE_DATA;
using Lumeth_EEPROM_LOG_INFO = Kintra_EEPROM_LOG_INFO;
using Lumeth_EEPROM_READ_INFO = Kintra_EEPROM_READ_INFO;
using Lumeth_EEPROM_READ_DATA = Kintra_EEPROM_READ_DATA;
using Lumeth_BC_RESULT = Kintra_BC_RESULT;
using Lumeth_BC_RESULTS = Kintra_BC_RESULTS;
using Lumeth_MICR_DATA = Kintra_MICR_DATA;
using Lumeth_MICR_DATAS = Kintra_MICR_DATAS;

using Lumeth_COMMON_RESPONSE_OPERATION_INFO = Kintra_COMMON_RESPONSE_OPERATION_INFO;
using Lumeth_COMMON_RESPONSE_NOTE_INFO = Kintra_COMMON_RESPONSE_NOTE_INFO;
using Lumeth_COMMON_RESPONSE_ACTION_RESULT = Kintra_COMMON_RESPONSE_ACTION_RESULT;
using Lumeth_COMMON_RESPONSE_REMAIN_STATUS = Kintra_COMMON_RESPONSE_REMAIN_STATUS;
using Lumeth_COMMON_RESPONSE_UNIT_ID_INFO = Kintra_COMMON_RESPONSE_UNIT_ID_INFO;
using Lumeth_COMMON_RESPONSE_ILLUST_DISP_INFO = Kintra_COMMON_RESPONSE_ILLUST_DISP_INFO;
using Lumeth_COMMON_RESPONSE_SUB_ERROR_CODE = Kintra_COMMON_RESPONSE_SUB_ERROR_CODE;
using Lumeth_COMMON_RESPONSE_REJECT_COUNT = Kintra_COMMON_RESPONSE_REJECT_COUNT;
using Lumeth_COMMON_RESPONSE_SENSOR_PASS_COUNT = Kintra_COMMON_RESPONSE_SENSOR_PASS_COUNT;
using Lumeth_COMMON_RESPONSE_NOTE_BC_RESULT = Kintra_COMMON_RESPONSE_NOTE_BC_RESULT;
using Lumeth_COMMON_RESPONSE_COUNT_INFO = Kintra_COMMON_RESPONSE_COUNT_INFO;
using Lumeth_COMMON_RESPONSE_Lumeth_STATUS = Kintra_COMMON_RESPONSE_Kintra_STATUS;
struct Lumeth_COMMON_RESPONSE_SENSOR : Bytes<64> {};
struct Lumeth_COMMON_RESPONSE_DENOM_INFO : std::array<Lumeth_DENOMS_INFO, 7> {};
struct Lumeth_COMMON_RESPONSE : RecyclerState<Lumeth_COMMON_RESPONSE_SENSOR, Lumeth_COMMON_RESPONSE_NOTE_BC_RESULT,
                                              Lumeth_COMMON_RESPONSE_COUNT_INFO, Lumeth_COMMON_RESPONSE_DENOM_INFO> {};

// Commands

using Lumeth_CTRL_SEND_RETRY = Kintra_CTRL_SEND_RETRY;
using Lumeth_CTRL_SEND_SENSOR_POLLING = Kintra_CTRL_SEND_SENSOR_POLLING;
using Lumeth_CTRL_SEND_STOP = Kintra_CTRL_SEND_STOP;

using Lumeth_SEND_READY_STOP = Kintra_SEND_READY_STOP;
using Lumeth_SEND_DEPOSIT_READY = Kintra_SEND_DEPOSIT_READY;
using Lumeth_SEND_DEPOSIT_COUNT = Kintra_SEND_DEPOSIT_COUNT;
using Lumeth_SEND_DEPOSIT_STACK = Kintra_SEND_DEPOSIT_STACK;
using Lumeth_SEND_CANCEL_RETURN = Kintra_SEND_CANCEL_RETURN;
using Lumeth_SEND_WITHDRAWAL_READY = Kintra_SEND_WITHDRAWAL_READY;
using Lumeth_SEND_WITHDRAWAL = Kintra_SEND_WITHDRAWAL;
using Lumeth_SEND_CHECK_NUMBER_CONFIRM = Kintra_SEND_CHECK_NUMBER_CONFIRM;
using Lumeth_SEND_CUSTOMER_CHANGE = Kintra_SEND_CUSTOMER_CHANGE;
using Lumeth_SEND_RETRACT_CSM = Kintra_SEND_RETRACT_CSM;
using Lumeth_SEND_RETRACT_TSK = Kintra_SEND_RETRACT_TSK;
using Lumeth_SEND_SHUTTER_OPEN = Kintra_SEND_SHUTTER_OPEN;
using Lumeth_SEND_NOTE_NUM_READ = Kintra_SEND_NOTE_NUM_READ;
using Lumeth_SEND_SENSOR_AUTO_DIMMING = Kintra_SEND_SENSOR_AUTO_DIMMING;
using Lumeth_SEND_WITHDRAWAL_REJECT = Kintra_SEND_WITHDRAWAL_REJECT;
using Lumeth_SEND_LOG_READ = Kintra_SEND_LOG_READ;
using Lumeth_SEND_OPLOG_READ_CLEAR = Kintra_SEND_OPLOG_READ_CLEAR;
using Lumeth_SEND_CST_NOTE_READ = Kintra_SEND_CST_NOTE_READ;
using Lumeth_SEND_CST_NOTE_DEL = Kintra_SEND_CST_NOTE_DEL;
using Lumeth_SEND_INIT_INQUIRE = Kintra_SEND_INIT_INQUIRE;
using Lumeth_SEND_CST_NOTE_SET = Kintra_SEND_CST_NOTE_SET;
using Lumeth_SEND_SYSTEM_INQUIRE = Kintra_SEND_SYSTEM_INQUIRE;
using Lumeth_SEND_SUPPLEMENT = Kintra_SEND_SUPPLEMENT;
using Lumeth_SEND_RETRACT = Kintra_SEND_RETRACT;
using Lumeth_SEND_MODULE_TEST = Kintra_SEND_MODULE_TEST;
using Lumeth_SEND_POWER_SAVING = Kintra_SEND_POWER_SAVING;
using Lumeth_SEND_DOWNLOAD_MAIN = Kintra_SEND_DOWNLOAD_MAIN;
using Lumeth_SEND_DOWNLOAD_RBU = Kintra_SEND_DOWNLOAD_RBU;
using Lumeth_SEND_NOTE_NUM_REGISTER_INQUIRE = Kintra_SEND_NOTE_NUM_REGISTER_INQUIRE;
using Lumeth_SEND_EEPROM_READ_WIRTE = Kintra_SEND_EEPROM_READ_WIRTE;
using Lumeth_SEND_DENOM_NOTE_SET = Kintra_SEND_DENOM_NOTE_SET;

struct Lumeth_SEND_SHUTTER_CLOSE : KintraCommand<64> {};
struct Lumeth_SEND_INITIALIZE : KintraCommand<75> {};
struct Lumeth_SEND_INIT_SET : InitSetCommand<Lumeth_BULK_SEND_DATA_HEAD, Lumeth_INIT_SET_INFO, LastBytes::Unsent> {};

// Answers

struct Lumeth_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Lumeth_CTRL_RECV_STOP : TM_CTRL_RECV_HEAD {};
struct Lumeth_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Lumeth_COMMON_RESPONSE_SENSOR> {};

using LumethGenericAnswer = RecyclerGenericAnswer<Lumeth_BULK_RECV_DATA_HEAD, Lumeth_COMMON_RESPONSE>;
struct Lumeth_RECV_READY_STOP : LumethGenericAnswer {};
struct Lumeth_RECV_DEPOSIT_READY : LumethGenericAnswer {};
struct Lumeth_RECV_DEPOSIT_STACK : LumethGenericAnswer {};
struct Lumeth_RECV_CANCEL_RETURN : LumethGenericAnswer {};
struct Lumeth_RECV_WITHDRAWAL_READY : LumethGenericAnswer {};
struct Lumeth_RECV_SHUTTER_OPEN : LumethGenericAnswer {};
struct Lumeth_RECV_SHUTTER_CLOSE : LumethGenericAnswer {};
struct Lumeth_RECV_WITHDRAWAL_REJECT : LumethGenericAnswer {};
struct Lumeth_RECV_CST_NOTE_READ : LumethGenericAnswer {};
struct Lumeth_RECV_CST_NOTE_DEL : LumethGenericAnswer {};
struct Lumeth_RECV_CST_NOTE_SET : LumethGenericAnswer {};
struct Lumeth_RECV_MODULE_TEST : LumethGenericAnswer {};
struct Lumeth_RECV_POWER_SAVING : LumethGenericAnswer {};
struct Lumeth_RECV_DENOM_NOTE_SET : LumethGenericAnswer {};

template <std::size_t size>
using LumethCommonAnswer = RecyclerCommonAnswer<Lumeth_BULK_RECV_DATA_HEAD, size, Lumeth_COMMON_RESPONSE>;
struct Lumeth_RECV_CUSTOMER_CHANGE : LumethCommonAnswer<400> {};
struct Lumeth_RECV_INITIALIZE : LumethCommonAnswer<384> {};
struct Lumeth_RECV_DEPOSIT_COUNT : WithResults<LumethCommonAnswer<10>, Lumeth_BC_RESULTS> {};
struct Lumeth_RECV_WITHDRAWAL : WithResults<LumethCommonAnswer<24>, Lumeth_BC_RESULTS> {};
struct Lumeth_RECV_RETRACT : WithResults<LumethCommonAnswer<24>, Lumeth_BC_RESULTS> {};
struct Lumeth_RECV_RETRACT_CSM : WithResults<LumethGenericAnswer, Lumeth_BC_RESULTS> {};
struct Lumeth_RECV_RETRACT_TSK : WithResults<LumethGenericAnswer, Lumeth_BC_RESULTS> {};
struct Lumeth_RECV_SUPPLEMENT : WithResults<LumethGenericAnswer, Lumeth_BC_RESULTS> {};
struct Lumeth_RECV_CHECK_NUMBER_CONFIRM
    : ChequeAnswer<Lumeth_BULK_RECV_DATA_HEAD, Lumeth_MICR_DATA, Lumeth_COMMON_RESPONSE> {};

using Lumeth_RECV_SENSOR_AUTO_DIMMING_DIMMING = Kintra_RECV_SENSOR_AUTO_DIMMING_DIMMING;
using Lumeth_RECV_SENSOR_AUTO_DIMMING_DAVALUE = Kintra_RECV_SENSOR_AUTO_DIMMING_DAVALUE;
using Lumeth_RECV_SENSOR_AUTO_DIMMING_ADVALUE = Kintra_RECV_SENSOR_AUTO_DIMMING_ADVALUE;
using Lumeth_RECV_DOWNLOAD_MAIN = Kintra_RECV_DOWNLOAD_MAIN;
using Lumeth_RECV_DOWNLOAD_RBU = Kintra_RECV_DOWNLOAD_RBU;
using Lumeth_RECV_G_NOTE_NUM = Kintra_RECV_G_NOTE_NUM;
using Lumeth_RECV_NOTE_NUM_READ = Kintra_RECV_NOTE_NUM_READ;
using Lumeth_RECV_NOTE_NUM_REGISTER_INQUIRE = Kintra_RECV_NOTE_NUM_REGISTER_INQUIRE;
using Lumeth_RECV_LOG_READ = Kintra_RECV_LOG_READ;
using Lumeth_RECV_EEPROM_READ_WIRTE = Kintra_RECV_EEPROM_READ_WIRTE;

struct Lumeth_RECV_INIT_INQUIRE : InitInquiryAnswer<Lumeth_BULK_RECV_DATA_HEAD, Lumeth_INIT_SET_INFO> {};
struct Lumeth_RECV_INIT_SET : InitSetAnswer<Lumeth_BULK_RECV_DATA_HEAD, Lumeth_INIT_SET_INFO> {};

using Lumeth_RECV_OPLOG_PART_CHANGING = Kintra_RECV_OPLOG_PART_CHANGING;
using Lumeth_RECV_OPLOG_SENSOR_CLEANING = Kintra_RECV_OPLOG_SENSOR_CLEANING;
using Lumeth_RECV_OPLOG_MECHA_RUNNING = Kintra_RECV_OPLOG_MECHA_RUNNING;
using Lumeth_RECV_OPLOG_OPERATION_HISTORY = Kintra_RECV_OPLOG_OPERATION_HISTORY;
using Lumeth_RECV_OPLOG_BC_HISTORY = Kintra_RECV_OPLOG_BC_HISTORY;
struct Lumeth_RECV_OPLOG_DEVICE_LIFE : Bytes<136> {};
struct Lumeth_RECV_OPLOG_DEVICE_INSPECTION : Bytes<2304> {};
struct Lumeth_RECV_OPLOG_ERROR_HISTORY : Bytes<7752> {};
struct Lumeth_RECV_OPLOG_RUNNING_HISTORY : Bytes<2508> {};
using LumethOperationLog =
    OperationLogAnswer<Lumeth_BULK_RECV_DATA_HEAD, Lumeth_RECV_OPLOG_DEVICE_LIFE, Lumeth_RECV_OPLOG_PART_CHANGING,
                       Lumeth_RECV_OPLOG_DEVICE_INSPECTION, Lumeth_RECV_OPLOG_SENSOR_CLEANING,
                       Lumeth_RECV_OPLOG_MECHA_RUNNING, Lumeth_RECV_OPLOG_OPERATION_HISTORY,
                       Lumeth_RECV_OPLOG_ERROR_HISTORY, Lumeth_RECV_OPLOG_RUNNING_HISTORY>;
struct Lumeth_RECV_OPLOG_READ_CLEAR : WithCheckerHistory<LumethOperationLog, Lumeth_RECV_OPLOG_BC_HISTORY> {};

using Lumeth_V_CASSETTE_INFO = Kintra_V_CASSETTE_INFO;
using Lumeth_V_BCINFO_NOTEINFO = Kintra_V_BCINFO_NOTEINFO;
using Lumeth_V_BCINFO = Kintra_V_BCINFO;
struct Lumeth_RECV_SYSTEM_INQUIRE : KintraSystemAnswer<Lumeth_COMMON_RESPONSE_SENSOR> {};

// Names that clients know and no frame needs

struct Lumeth_BC_LEVEL : Bytes<480> {};
struct Lumeth_BC_LEVEL_OP : Bytes<21> {};
struct Lumeth_CST_SET : Bytes<4> {};
struct Lumeth_CST_SET_DEP : Bytes<1> {};
struct Lumeth_CST_SET_EEPROM : Bytes<4> {};
struct Lumeth_CST_SET_RJ : Bytes<2> {};
struct Lumeth_EEPROM_WRITE_OPTION : Bytes<2> {};
struct Lumeth_NOTE_DIRECTION : Bytes<1> {};
struct Lumeth_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT : Bytes<320> {};
struct Lumeth_SYSTEM_INFO : Bytes<16> {};
