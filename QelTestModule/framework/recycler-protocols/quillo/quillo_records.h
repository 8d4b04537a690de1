// What a Quillo recycler and the toolkit say to each other.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "QelTestModule/framework/recycler-protocols/recycler_blocks.h"

struct Quillo_BULK_SEND_DATA_HEAD : RecyclerSendDataHead {};
struct Quillo_BULK_RECV_DATA_HEAD : RecyclerRecvDataHead {};

template <std::size_t size>
using QuilloCommand = RecyclerFrame<TM_BULK_SEND_HEAD, Quillo_BULK_SEND_DATA_HEAD, size>;
template <std::size_t size>
using QuilloAnswer = RecyclerFrame<TM_BULK_RECV_HEAD, Quillo_BULK_RECV_DATA_HEAD, size>;

// Blocks and lists of commands and answers

using Quillo_DENOM_INFO = Bytes<3>;
struct QuilloDenoms {
  Byte count;
  std::array<Quillo_DENOM_INFO, 40> denoms;
};
struct Quillo_INIT_SET_INFO {
  Bytes<61> options;
  std::array<QuilloDenoms, 7> denoms;
  Bytes<348> more;
};

struct Quillo_EEPROM_SEND_INFO : Bytes<30> {};
struct Quillo_EEPROM_WRITE_DATA : std::array<Quillo_EEPROM_SEND_INFO, 8> {
  Bytes<90> more;
};
struct Quillo_EEPROM_LOG_INFO : Bytes<148> {};
struct Quillo_EEPROM_READ_INFO {
  Bytes<338> module;
  Quillo_EEPROM_LOG_INFO log;
};
struct Quillo_EEPROM_READ_DATA : std::array<Quillo_EEPROM_READ_INFO, 11> {};

using Quillo_REGIST_DATA = RegisteredNumber;
struct Quillo_3_PRINT_DATA : PrintText<50> {};
struct Quillo_BC_RESULT : Bytes<10> {};
struct Quillo_MICR_DATA : ChequeLine<50> {};

struct Quillo_COMMON_RESPONSE_Quillo_STATUS : Bytes<44> {};
struct Quillo_COMMON_RESPONSE_ILLUST_DISP_INFO : Bytes<96> {};
struct Quillo_COMMON_RESPONSE_SUB_ERROR_CODE : Bytes<70> {};
struct Quillo_COMMON_RESPONSE_REJECT_COUNT : Bytes<32> {};
struct Quillo_COMMON_RESPONSE_SENSOR : Bytes<64> {};
struct Quillo_COMMON_RESPONSE_SENSOR_PASS_COUNT : Bytes<96> {};
struct Quillo_COMMON_RESPONSE_NOTE_BC_RESULT : Bytes<3000> {};
struct Quillo_COMMON_RESPONSE_COUNT_INFO : Bytes<9034> {};
struct Quillo_COMMON_RESPONSE_DENOM_INFO : std::array<QuilloDenoms, 8> {};
struct Quillo_COMMON_RESPONSE {
  Bytes<12> state;
  Quillo_COMMON_RESPONSE_Quillo_STATUS status;
  Quillo_COMMON_RESPONSE_ILLUST_DISP_INFO display;
  Quillo_COMMON_RESPONSE_SUB_ERROR_CODE errors;
  Quillo_COMMON_RESPONSE_REJECT_COUNT rejects;
  Quillo_COMMON_RESPONSE_SENSOR sensor;
  Quillo_COMMON_RESPONSE_SENSOR_PASS_COUNT passed;
  Quillo_COMMON_RESPONSE_NOTE_BC_RESULT checked;
  Quillo_COMMON_RESPONSE_DENOM_INFO denoms;
  Quillo_COMMON_RESPONSE_COUNT_INFO counts;
};

// Commands

struct Quillo_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Quillo_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};
struct Quillo_CTRL_SEND_STOP : TM_CTRL_SEND_HEAD {};

struct Quillo_SEND_READY_STOP : QuilloCommand<28> {};
struct Quillo_SEND_DEPOSIT_READY : QuilloCommand<31> {};
struct Quillo_SEND_DEPOSIT_COUNT : QuilloCommand<348> {};
struct Quillo_SEND_CANCEL_RETURN : QuilloCommand<32> {};
struct Quillo_SEND_WITHDRAWAL_READY : QuilloCommand<35> {};
struct Quillo_SEND_WITHDRAWAL : QuilloCommand<399> {};
struct Quillo_SEND_NOTE_OUT : QuilloCommand<30> {};
struct Quillo_SEND_CUSTOMER_CHANGE : QuilloCommand<31> {};
struct Quillo_SEND_LOST_RETRACT : QuilloCommand<29> {};
struct Quillo_SEND_TSK_RETRACT : QuilloCommand<38> {};
struct Quillo_SEND_SUPPLEMENT : QuilloCommand<260> {};
struct Quillo_SEND_RETRACT : QuilloCommand<164> {};
struct Quillo_SEND_NOTE_NUM_READ : QuilloCommand<28> {};
struct Quillo_SEND_INITIALIZE : QuilloCommand<47> {};
struct Quillo_SEND_SENSOR_AUTO_DIMMING : QuilloCommand<30> {};
struct Quillo_SEND_LOG_READ : QuilloCommand<30> {};
struct Quillo_SEND_OPLOG_READ_CLEAR : QuilloCommand<32> {};
struct Quillo_SEND_CST_NOTE_READ : QuilloCommand<28> {};
struct Quillo_SEND_CST_NOTE_DEL : QuilloCommand<32> {};
struct Quillo_SEND_INIT_INQUIRE : QuilloCommand<29> {};
struct Quillo_SEND_CST_NOTE_SET : QuilloCommand<157> {};
struct Quillo_SEND_SYSTEM_INQUIRE : QuilloCommand<36> {};
struct Quillo_SEND_MODULE_TEST : QuilloCommand<35> {};
struct Quillo_SEND_POWER_SAVING : QuilloCommand<29> {};

struct Quillo_SEND_DEPOSIT_STACK : PrintCommand<Quillo_BULK_SEND_DATA_HEAD, 5, Quillo_3_PRINT_DATA, 100, 10> {};
struct Quillo_SEND_DOWNLOAD_MAIN : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Quillo_SEND_DOWNLOAD_RBU : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Quillo_SEND_NOTE_NUM_REGISTER_INQUIRE : RegisterCommand<TM_BULK_SEND_HEAD, Quillo_BULK_SEND_DATA_HEAD> {};
struct Quillo_SEND_EEPROM_READ_WIRTE : EepromCommand<Quillo_BULK_SEND_DATA_HEAD, 3, Quillo_EEPROM_WRITE_DATA, 8> {};
struct Quillo_SEND_INIT_SET : InitSetCommand<Quillo_BULK_SEND_DATA_HEAD, Quillo_INIT_SET_INFO, LastBytes::Sent> {};

// Answers

struct Quillo_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Quillo_CTRL_RECV_STOP : TM_CTRL_RECV_HEAD {};
struct Quillo_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Quillo_COMMON_RESPONSE_SENSOR> {};

using QuilloGenericAnswer = RecyclerGenericAnswer<Quillo_BULK_RECV_DATA_HEAD, Quillo_COMMON_RESPONSE>;
struct Quillo_RECV_READY_STOP : QuilloGenericAnswer {};
struct Quillo_RECV_DEPOSIT_READY : QuilloGenericAnswer {};
struct Quillo_RECV_DEPOSIT_STACK : QuilloGenericAnswer {};
struct Quillo_RECV_CANCEL_RETURN : QuilloGenericAnswer {};
struct Quillo_RECV_WITHDRAWAL_READY : QuilloGenericAnswer {};
struct Quillo_RECV_NOTE_OUT : QuilloGenericAnswer {};
struct Quillo_RECV_TSK_RETRACT : QuilloGenericAnswer {};
struct Quillo_RECV_MODULE_TEST : QuilloGenericAnswer {};
struct Quillo_RECV_POWER_SAVING : QuilloGenericAnswer {};

template <std::size_t size>
using QuilloCommonAnswer = RecyclerCommonAnswer<Quillo_BULK_RECV_DATA_HEAD, size, Quillo_COMMON_RESPONSE>;
struct Quillo_RECV_CUSTOMER_CHANGE : QuilloCommonAnswer<400> {};
struct Quillo_RECV_INITIALIZE : QuilloCommonAnswer<384> {};

template <class Answer, int most>
using QuilloWithCheques = WithCheques<Answer, ChequeLines<Quillo_MICR_DATA, most>>;
using QuilloResultsAnswer = WithResults<QuilloGenericAnswer, CheckerResults<Quillo_BC_RESULT, 3000>>;
struct Quillo_RECV_DEPOSIT_COUNT : QuilloWithCheques<QuilloCommonAnswer<14>, 100> {};
struct Quillo_RECV_WITHDRAWAL : QuilloWithCheques<QuilloGenericAnswer, 300> {};
struct Quillo_RECV_LOST_RETRACT : QuilloWithCheques<QuilloGenericAnswer, 300> {};
struct Quillo_RECV_SUPPLEMENT : QuilloWithCheques<QuilloResultsAnswer, 1500> {};
struct Quillo_RECV_RETRACT : QuilloWithCheques<QuilloResultsAnswer, 1500> {};

struct QuilloCountAnswer {
  TM_BULK_RECV_HEAD head;
  Quillo_BULK_RECV_DATA_HEAD dataHead;
  Quillo_COMMON_RESPONSE_COUNT_INFO counts;
};
struct Quillo_RECV_CST_NOTE_READ : QuilloCountAnswer {};
struct Quillo_RECV_CST_NOTE_DEL : QuilloCountAnswer {};
struct Quillo_RECV_CST_NOTE_SET : QuilloCountAnswer {};

struct Quillo_RECV_SENSOR_AUTO_DIMMING_DIMMING : QuilloAnswer<996> {};
struct Quillo_RECV_SENSOR_AUTO_DIMMING_DAVALUE : QuilloAnswer<444> {};
struct Quillo_RECV_SENSOR_AUTO_DIMMING_ADVALUE : QuilloAnswer<3300> {};

struct Quillo_RECV_DOWNLOAD_MAIN : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};
struct Quillo_RECV_DOWNLOAD_RBU : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};

using Quillo_RECV_G_NOTE_NUM = NoteNumber;
struct Quillo_RECV_NOTE_NUM_READ : NoteNumberAnswer<TM_BULK_RECV_HEAD, Quillo_BULK_RECV_DATA_HEAD, 300> {};
struct Quillo_RECV_NOTE_NUM_REGISTER_INQUIRE : RegisterAnswer<TM_BULK_RECV_HEAD, Quillo_BULK_RECV_DATA_HEAD> {};

struct Quillo_RECV_LOG_READ : RecyclerLogAnswer<Quillo_BULK_RECV_DATA_HEAD> {};
struct Quillo_RECV_EEPROM_READ_WIRTE : EepromAnswer<Quillo_BULK_RECV_DATA_HEAD, 3, Quillo_EEPROM_READ_DATA> {};

struct Quillo_RECV_INIT_SET {
  static constexpr bool kHidesInitSet = true;  // the store keeps no copy of the settings
  TM_BULK_RECV_HEAD head;
  Quillo_BULK_RECV_DATA_HEAD dataHead;
  Quillo_INIT_SET_INFO initSet;
};
struct Quillo_RECV_INIT_INQUIRE : Quillo_RECV_INIT_SET {
  Bytes<16> rest;
};

struct Quillo_OPLOG_LIFE_INFO : Bytes<124> {};
struct Quillo_OPLOG_EXCHANGE_INFO : Bytes<276> {};
struct Quillo_OPLOG_CHECKING_INFO : Bytes<316> {};
struct Quillo_OPLOG_CLEAR_SENSOR_INFO_MODULE : Bytes<1588> {};
struct Quillo_OPLOG_CLEAR_SENSOR_INFO {
  std::array<std::array<Quillo_OPLOG_CLEAR_SENSOR_INFO_MODULE, 3>, 3> modules;
  Bytes<12> more;
};
struct Quillo_OPLOG_MECHA_OP_COUNT_INFO_TYPE : Bytes<368> {};
struct Quillo_OPLOG_MECHA_OP_COUNT_INFO : std::array<Quillo_OPLOG_MECHA_OP_COUNT_INFO_TYPE, 2> {};
struct Quillo_OPLOG_OPERATION_HISTORY_DETAIL : Bytes<12> {};
struct Quillo_OPLOG_OPERATION_HISTORY {
  std::array<std::array<Quillo_OPLOG_OPERATION_HISTORY_DETAIL, 50>, 16> details;
  Bytes<64> more;
};
struct Quillo_OPLOG_ERROR_HISTORY_PROCESS : Bytes<188> {};
struct Quillo_OPLOG_ERROR_HISTORY_TIME : Bytes<28> {};
struct Quillo_OPLOG_ERROR_HISTORY {
  std::array<Quillo_OPLOG_ERROR_HISTORY_PROCESS, 4> processes;
  std::array<Quillo_OPLOG_ERROR_HISTORY_TIME, 120> times;
};
struct Quillo_OPLOG_RUNNING_HISTORY : Bytes<164> {};

// Not the type byte tells which block has come, but the length of the data. With any other length all of them have.
struct Quillo_RECV_OPLOG_READ_CLEAR : Structured<Quillo_RECV_OPLOG_READ_CLEAR> {
  TM_BULK_RECV_HEAD head;
  Quillo_BULK_RECV_DATA_HEAD dataHead;
  Quillo_OPLOG_LIFE_INFO life;
  Quillo_OPLOG_EXCHANGE_INFO parts;
  Quillo_OPLOG_CHECKING_INFO inspections;
  Quillo_OPLOG_CLEAR_SENSOR_INFO cleanings;
  Quillo_OPLOG_MECHA_OP_COUNT_INFO mechanics;
  Quillo_OPLOG_OPERATION_HISTORY operations;
  Quillo_OPLOG_ERROR_HISTORY errors;
  Quillo_OPLOG_RUNNING_HISTORY runs;
  Bytes<3088> rest;
  void fields(Wire& wire) {
    wire(head, dataHead);
    switch (dataHead.length) {
      case sizeof life: return wire(life);
      case sizeof parts: return wire(parts);
      case sizeof inspections: return wire(inspections);
      case sizeof cleanings: return wire(cleanings);
      case sizeof mechanics: return wire(mechanics);
      case sizeof operations: return wire(operations);
      case sizeof errors + 4: return wire(errors);  // the device announces more than the block has
      case sizeof runs: return wire(runs);
      default: return wire(life, parts, inspections, cleanings, mechanics, operations, errors, runs, rest);
    }
  }
};

struct Quillo_V_CASSETTE_INFO : Bytes<338> {};
using Quillo_V_BCINFO_NOTEINFO = Bytes<24>;
struct Quillo_V_BCINFO : CheckerTable<16> {};
struct Quillo_RECV_SYSTEM_INQUIRE : Structured<Quillo_RECV_SYSTEM_INQUIRE> {
  TM_BULK_RECV_HEAD head;
  Quillo_BULK_RECV_DATA_HEAD dataHead;
  Bytes<184> versions;
  std::array<Quillo_V_CASSETTE_INFO, 4> cassettes;
  Bytes<418> more;
  Byte checkerCount;
  std::vector<Quillo_V_BCINFO> checkers;
  Bytes<29> rest;
  void fields(Wire& wire) {
    wire(head, dataHead, versions, cassettes, more);
    wire.list(checkerCount, checkers, 10);
    wire(rest);
  }
};

// Names that clients know and no frame needs

struct Quillo_COMMON_RESPONSE_ACTION_RESULT : Bytes<4> {};
struct Quillo_COMMON_RESPONSE_NOTE_INFO : Bytes<2> {};
struct Quillo_COMMON_RESPONSE_REMAIN_STATUS : Bytes<2> {};
struct Quillo_COMMON_RESPONSE_UNIT_ID_INFO : Bytes<2> {};
struct Quillo_EEPROM_MODULE_SELECT : Bytes<2> {};
struct Quillo_EEPROM_WRITE_OPTION : Bytes<1> {};
struct Quillo_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT : Bytes<320> {};
struct Quillo_SEND_SUPPLEMENT_CHECK : Bytes<18> {};
struct Quillo_SYSTEM_INFO : Bytes<16> {};
