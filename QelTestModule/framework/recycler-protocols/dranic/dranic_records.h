// What a Dranic recycler and the toolkit say to each other: near to the Marsk, but always with 128 denominations, so
// that nearly every frame is one block.
#pragma once

#include <array>
#include <cstddef>

#include "QelTestModule/framework/recycler-protocols/marsk/marsk_records.h"

struct Dranic_BULK_SEND_HEAD : TM_BULK_SEND_HEAD {};
struct Dranic_BULK_RECV_HEAD : TM_BULK_RECV_HEAD {};
struct Dranic_BULK_SEND_DATA_HEAD : RecyclerSendDataHead {};
struct Dranic_BULK_RECV_DATA_HEAD : RecyclerRecvDataHead {};
struct Dranic_CTRL_SEND_HEAD : TM_CTRL_SEND_HEAD {};
struct Dranic_CTRL_RECV_HEAD : TM_CTRL_RECV_HEAD {};

template <std::size_t size>
using DranicCommand = RecyclerFrame<Dranic_BULK_SEND_HEAD, Dranic_BULK_SEND_DATA_HEAD, size>;
template <std::size_t size>
using DranicAnswer = RecyclerFrame<Dranic_BULK_RECV_HEAD, Dranic_BULK_RECV_DATA_HEAD, size>;

// Blocks of commands and answers

struct Dranic_BC_LEVEL : Bytes<48> {};
struct Dranic_DENOM_INFO : Bytes<3> {};
struct Dranic_DENOMS_INFO {
  Byte count;
  std::array<Dranic_DENOM_INFO, 128> denoms;
};
struct Dranic_INIT_SET_INFO {
  Bytes<61> options;
  std::array<Dranic_DENOMS_INFO, 6> denoms;
  Bytes<77> more;
  std::array<Dranic_BC_LEVEL, 10> levels;
  Bytes<32> rest;
};

struct Dranic_EEPROM_WRITE_INFO : Bytes<29> {};
struct Dranic_EEPROM_WRITE_DATA {
  std::array<Dranic_EEPROM_WRITE_INFO, 5> modules;
  Bytes<190> more;
};
struct Dranic_EEPROM_LOG_INFO : Bytes<148> {};
struct Dranic_EEPROM_READ_INFO {
  Bytes<29> module;
  std::array<Dranic_DENOM_INFO, 128> denoms;
  Bytes<1820> counts;
  Dranic_EEPROM_LOG_INFO log;
};
struct Dranic_EEPROM_READ_DATA {
  std::array<Dranic_EEPROM_READ_INFO, 11> modules;
};

struct Dranic_COMMON_RESPONSE_NOTE_INFO : Bytes<2> {};
struct Dranic_COMMON_RESPONSE_REMAIN_STATUS : Bytes<2> {};
struct Dranic_COMMON_RESPONSE_ACTION_RESULT : Bytes<4> {};
struct Dranic_COMMON_RESPONSE_OPERATION_INFO : Bytes<1> {};
struct Dranic_COMMON_RESPONSE_UNIT_ID_INFO : Bytes<2> {};
struct Dranic_COMMON_RESPONSE_Dranic_STATUS : Bytes<42> {};
struct Dranic_COMMON_RESPONSE_ILLUST_DISP_INFO : Bytes<64> {};
struct Dranic_COMMON_RESPONSE_SUB_ERROR_CODE : Bytes<70> {};
struct Dranic_COMMON_RESPONSE_REJECT_COUNT : Bytes<32> {};
struct Dranic_COMMON_RESPONSE_SENSOR : Bytes<64> {};
struct Dranic_COMMON_RESPONSE_SENSOR_PASS_COUNT : Bytes<48> {};
struct Dranic_COMMON_RESPONSE_NOTE_BC_RESULT : Bytes<2400> {};
struct Dranic_COMMON_RESPONSE_DENOM_INFO : std::array<Dranic_DENOMS_INFO, 6> {};
struct Dranic_COMMON_RESPONSE_COUNT_INFO : Bytes<29456> {};
struct Dranic_COMMON_RESPONSE {
  Dranic_COMMON_RESPONSE_NOTE_INFO notes;
  Dranic_COMMON_RESPONSE_REMAIN_STATUS remains;
  Dranic_COMMON_RESPONSE_ACTION_RESULT result;
  Dranic_COMMON_RESPONSE_OPERATION_INFO operation;
  Dranic_COMMON_RESPONSE_UNIT_ID_INFO unit;
  Dranic_COMMON_RESPONSE_Dranic_STATUS status;
  Dranic_COMMON_RESPONSE_ILLUST_DISP_INFO display;
  Dranic_COMMON_RESPONSE_SUB_ERROR_CODE errors;
  Dranic_COMMON_RESPONSE_REJECT_COUNT rejects;
  Dranic_COMMON_RESPONSE_SENSOR sensor;
  Dranic_COMMON_RESPONSE_SENSOR_PASS_COUNT passed;
  Dranic_COMMON_RESPONSE_NOTE_BC_RESULT checked;
  Dranic_COMMON_RESPONSE_DENOM_INFO denoms;
  Dranic_COMMON_RESPONSE_COUNT_INFO counts;
};

// Commands

struct Dranic_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Dranic_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};

struct Dranic_SEND_READY_STOP : DranicCommand<28> {};
struct Dranic_SEND_DEPOSIT_READY : DranicCommand<31> {};
struct Dranic_SEND_DEPOSIT_COUNT : DranicCommand<475> {};
struct Dranic_SEND_DEPOSIT_STACK : DranicCommand<518> {};
struct Dranic_SEND_CANCEL_RETURN : DranicCommand<31> {};
struct Dranic_SEND_WITHDRAWAL_READY : DranicCommand<35> {};
struct Dranic_SEND_WITHDRAWAL : DranicCommand<126> {};
struct Dranic_SEND_NOTE_OUT : DranicCommand<30> {};
struct Dranic_SEND_CUSTOMER_CHANGE : DranicCommand<31> {};
struct Dranic_SEND_LOST_RETRACT : DranicCommand<31> {};
struct Dranic_SEND_TE_RETRACT : DranicCommand<37> {};
struct Dranic_SEND_SHUTTER_OPEN : DranicCommand<31> {};
struct Dranic_SEND_SHUTTER_CLOSE : DranicCommand<35> {};
struct Dranic_SEND_NOTE_NUM_READ : DranicCommand<28> {};
struct Dranic_SEND_INITIALIZE : DranicCommand<46> {};
struct Dranic_SEND_SENSOR_AUTO_DIMMING : DranicCommand<30> {};
struct Dranic_SEND_WITHDRAWAL_REJECT : DranicCommand<30> {};
struct Dranic_SEND_LOG_READ : DranicCommand<30> {};
struct Dranic_SEND_OPLOG_READ_CLEAR : DranicCommand<32> {};
struct Dranic_SEND_CST_NOTE_READ : DranicCommand<28> {};
struct Dranic_SEND_CST_NOTE_DEL : DranicCommand<32> {};
struct Dranic_SEND_RETRACT_INTEGRATION : DranicCommand<36> {};
struct Dranic_SEND_INIT_INQUIRE : DranicCommand<29> {};
struct Dranic_SEND_CST_NOTE_SET : DranicCommand<172> {};
struct Dranic_SEND_SYSTEM_INQUIRE : DranicCommand<36> {};
struct Dranic_SEND_MODULE_TEST : DranicCommand<34> {};

struct Dranic_SEND_EEPROM_READ_WIRTE {
  Dranic_BULK_SEND_HEAD head;
  Dranic_BULK_SEND_DATA_HEAD dataHead;
  Byte mode;  // 'R' or 'W'
  Bytes<3> selection;
  Dranic_EEPROM_WRITE_DATA data;
  Bytes<8> rest;
};
struct Dranic_SEND_INIT_SET {
  Dranic_BULK_SEND_HEAD head;
  Dranic_BULK_SEND_DATA_HEAD dataHead;
  Byte option;
  Dranic_INIT_SET_INFO initSet;
  Bytes<8> rest;
};

struct Dranic_SEND_DOWNLOAD_MAIN : RecyclerDownload<Dranic_BULK_SEND_HEAD> {};
struct Dranic_SEND_DOWNLOAD_RBU : RecyclerDownload<Dranic_BULK_SEND_HEAD> {};

struct Dranic_REGIST_DATA : RegisteredNumber {};
struct Dranic_SEND_NOTE_NUM_REGISTER_INQUIRE : RegisterCommand<Dranic_BULK_SEND_HEAD, Dranic_BULK_SEND_DATA_HEAD> {};

// Answers

struct Dranic_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Dranic_CTRL_RECV_SENSOR_POLLING {
  TM_CTRL_RECV_HEAD head;
  Dranic_COMMON_RESPONSE_SENSOR sensor;
};

struct DranicGenericAnswer {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Dranic_COMMON_RESPONSE common;
};
struct Dranic_RECV_READY_STOP : DranicGenericAnswer {};
struct Dranic_RECV_DEPOSIT_READY : DranicGenericAnswer {};
struct Dranic_RECV_DEPOSIT_STACK : DranicGenericAnswer {};
struct Dranic_RECV_CANCEL_RETURN : DranicGenericAnswer {};
struct Dranic_RECV_WITHDRAWAL_READY : DranicGenericAnswer {};
struct Dranic_RECV_WITHDRAWAL : DranicGenericAnswer {};
struct Dranic_RECV_NOTE_OUT : DranicGenericAnswer {};
struct Dranic_RECV_LOST_RETRACT : DranicGenericAnswer {};
struct Dranic_RECV_TE_RETRACT : DranicGenericAnswer {};
struct Dranic_RECV_SHUTTER_OPEN : DranicGenericAnswer {};
struct Dranic_RECV_SHUTTER_CLOSE : DranicGenericAnswer {};
struct Dranic_RECV_WITHDRAWAL_REJECT : DranicGenericAnswer {};
struct Dranic_RECV_RETRACT_INTEGRATION : DranicGenericAnswer {};
struct Dranic_RECV_MODULE_TEST : DranicGenericAnswer {};

// A common block behind the answer's own `size` bytes.
template <std::size_t size>
struct DranicCommonAnswer {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Bytes<size> body;
  Dranic_COMMON_RESPONSE common;
};
struct Dranic_RECV_DEPOSIT_COUNT : DranicCommonAnswer<8> {};
struct Dranic_RECV_CUSTOMER_CHANGE : DranicCommonAnswer<400> {};
struct Dranic_RECV_INITIALIZE : DranicCommonAnswer<384> {};

struct DranicCountAnswer {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Dranic_COMMON_RESPONSE_COUNT_INFO counts;
};
struct Dranic_RECV_CST_NOTE_READ : DranicCountAnswer {};
struct Dranic_RECV_CST_NOTE_DEL : DranicCountAnswer {};
struct Dranic_RECV_CST_NOTE_SET : DranicCountAnswer {};

struct Dranic_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT : Bytes<320> {};
struct Dranic_RECV_SENSOR_AUTO_DIMMING_DIMMING : DranicAnswer<996> {};
struct Dranic_RECV_SENSOR_AUTO_DIMMING_DAVALUE : DranicAnswer<444> {};
struct Dranic_RECV_SENSOR_AUTO_DIMMING_ADVALUE : DranicAnswer<3300> {};

struct Dranic_RECV_DOWNLOAD_MAIN : RecyclerDownloadAnswer<Dranic_BULK_RECV_HEAD> {};
struct Dranic_RECV_DOWNLOAD_RBU : RecyclerDownloadAnswer<Dranic_BULK_RECV_HEAD> {};

struct Dranic_RECV_G_NOTE_NUM : NoteNumber {};
struct Dranic_RECV_NOTE_NUM_READ : NoteNumberAnswer<Dranic_BULK_RECV_HEAD, Dranic_BULK_RECV_DATA_HEAD, 300> {};
struct Dranic_RECV_NOTE_NUM_REGISTER_INQUIRE : RegisterAnswer<Dranic_BULK_RECV_HEAD, Dranic_BULK_RECV_DATA_HEAD> {};

struct Dranic_RECV_LOG_READ : Structured<Dranic_RECV_LOG_READ> {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Bytes<2> kind;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(head, dataHead, kind);
    wire.entries(log, std::max(dataHead.length - 2, 0));
  }
};

struct Dranic_RECV_INIT_INQUIRE {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Dranic_INIT_SET_INFO initSet;
  Bytes<16> rest;
};
struct Dranic_RECV_INIT_SET {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Dranic_INIT_SET_INFO initSet;
};
struct Dranic_RECV_EEPROM_READ_WIRTE {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Bytes<3> options;
  Dranic_EEPROM_READ_DATA data;
};

struct Dranic_RECV_OPLOG_DEVICE_LIFE : Marsk_RECV_OPLOG_DEVICE_LIFE {};
struct Dranic_RECV_OPLOG_PART_CHANGING : Marsk_RECV_OPLOG_PART_CHANGING {};
struct Dranic_RECV_OPLOG_DEVICE_INSPECTION : Marsk_RECV_OPLOG_DEVICE_INSPECTION {};
struct Dranic_RECV_OPLOG_SENSOR_CLEANING : Marsk_RECV_OPLOG_SENSOR_CLEANING {};
struct Dranic_RECV_OPLOG_MECHA_RUNNING : Marsk_RECV_OPLOG_MECHA_RUNNING {};
struct Dranic_RECV_OPLOG_OPERATION_HISTORY : Marsk_RECV_OPLOG_OPERATION_HISTORY {};
struct Dranic_RECV_OPLOG_ERROR_HISTORY : Marsk_RECV_OPLOG_ERROR_HISTORY {};
struct Dranic_RECV_OPLOG_RUNNING_HISTORY : Marsk_RECV_OPLOG_RUNNING_HISTORY {};
struct Dranic_RECV_OPLOG_BC_HISTORY : Marsk_RECV_OPLOG_BC_HISTORY {};
struct Dranic_RECV_OPLOG_READ_CLEAR : MarskOperationLog<Dranic_BULK_RECV_HEAD, Dranic_BULK_RECV_DATA_HEAD> {};

struct Dranic_V_BCINFO_NOTEINFO : Bytes<24> {};
struct Dranic_V_BCINFO : CheckerTable<16> {};
struct Dranic_RECV_SYSTEM_INQUIRE_CST : Bytes<2233> {};

// Clients know the parts by their places here. On the wire they come in another order, and the gaps not at all.
struct Dranic_RECV_SYSTEM_INQUIRE : Structured<Dranic_RECV_SYSTEM_INQUIRE> {
  Dranic_BULK_RECV_HEAD head;
  Dranic_BULK_RECV_DATA_HEAD dataHead;
  Bytes<45> versions;
  Bytes<18> gap1;
  Bytes<27> boards;
  Bytes<24> programs;
  Bytes<16> gap2;
  Bytes<2> states;
  Bytes<4> gap3;
  std::array<Dranic_RECV_SYSTEM_INQUIRE_CST, 5> cassettes;
  Bytes<4> flags;
  Byte gap4;
  Bytes<4> moreFlags;
  Dranic_COMMON_RESPONSE_SENSOR sensor;
  Byte checkerCount;
  std::vector<Dranic_V_BCINFO> checkers;
  Bytes<29> rest;
  void fields(Wire& wire) {
    wire(head, dataHead, versions, programs, states, boards, cassettes, flags, moreFlags, sensor);
    wire.list(checkerCount, checkers, 10);
    wire(rest);
  }
};

// Places that clients of the toolkit read by their number.
static_assert(offsetof(Dranic_COMMON_RESPONSE, sensor) == 219);
static_assert(offsetof(Dranic_RECV_SYSTEM_INQUIRE, sensor) == 11346);

// Names that clients know and no frame needs

struct Dranic_BC_RESULT : Bytes<8> {};
struct Dranic_CST_SET : Bytes<2> {};
struct Dranic_CST_SET_2 : Bytes<2> {};
struct Dranic_DENOM_COUNT_INFO : Bytes<5> {};
struct Dranic_EEPROM_MODULE_SELECT : Bytes<2> {};
struct Dranic_EEPROM_WRITE_OPTION : Bytes<1> {};
struct Dranic_SYSTEM_INFO : Bytes<16> {};
