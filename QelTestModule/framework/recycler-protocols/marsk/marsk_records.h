// What a Marsk recycler and the toolkit say to each other.
//
// Devices up to firmware 01.06.00 know 40 denominations, later ones 128, and many blocks are longer or shorter with
// it. A record has room for the long form; of the short one the rest stays zero.
#pragma once

#include <array>
#include <cstddef>

#include "QelTestModule/framework/recycler-protocols/recycler_blocks.h"

constexpr int kDenoms128 = 0, kDenoms40 = 1;  // Wire::layout
inline int marskDenoms(const Wire& wire) { return wire.layout == kDenoms40 ? 40 : 128; }

struct Marsk_BULK_SEND_DATA_HEAD : RecyclerSendDataHead {};
struct Marsk_BULK_RECV_DATA_HEAD : RecyclerRecvDataHead {};
struct Marsk_CTRL_SEND_HEAD : TM_CTRL_SEND_HEAD {};
struct Marsk_CTRL_RECV_HEAD : TM_CTRL_RECV_HEAD {};

template <std::size_t size>
using MarskCommand = RecyclerFrame<TM_BULK_SEND_HEAD, Marsk_BULK_SEND_DATA_HEAD, size>;
template <std::size_t size>
using MarskAnswer = RecyclerFrame<TM_BULK_RECV_HEAD, Marsk_BULK_RECV_DATA_HEAD, size>;

// Blocks of commands and answers

struct Marsk_DENOM_INFO : Bytes<3> {};
struct Marsk_DENOMS_INFO : Structured<Marsk_DENOMS_INFO> {
  Byte count;
  std::array<Marsk_DENOM_INFO, 128> denoms;
  void fields(Wire& wire) {
    wire(count);
    wire.first(marskDenoms(wire), denoms);
  }
};
struct Marsk_INIT_SET_INFO : Structured<Marsk_INIT_SET_INFO> {
  Bytes<61> options;
  std::array<Marsk_DENOMS_INFO, 6> denoms;
  Bytes<109> more;
  void fields(Wire& wire) { wire(options, denoms, more); }
};

struct Marsk_EEPROM_WRITE_INFO : Bytes<29> {};
struct Marsk_EEPROM_WRITE_DATA {
  std::array<Marsk_EEPROM_WRITE_INFO, 5> modules;
  Bytes<190> more;
};
struct Marsk_EEPROM_LOG_INFO : Bytes<148> {};
struct Marsk_EEPROM_READ_INFO {
  Bytes<29> module;
  std::array<Marsk_DENOM_INFO, 40> denoms;
  Bytes<588> counts;
  Marsk_EEPROM_LOG_INFO log;
};
struct Marsk_EEPROM_READ_DATA {
  std::array<Marsk_EEPROM_READ_INFO, 11> modules;
};

struct Marsk_COMMON_RESPONSE_NOTE_INFO : Bytes<2> {};
struct Marsk_COMMON_RESPONSE_REMAIN_STATUS : Bytes<2> {};
struct Marsk_COMMON_RESPONSE_ACTION_RESULT : Bytes<4> {};
struct Marsk_COMMON_RESPONSE_OPERATION_INFO : Bytes<1> {};
struct Marsk_COMMON_RESPONSE_UNIT_ID_INFO : Bytes<2> {};
struct Marsk_COMMON_RESPONSE_Marsk_STATUS : Bytes<42> {};
struct Marsk_COMMON_RESPONSE_ILLUST_DISP_INFO : Bytes<64> {};
struct Marsk_COMMON_RESPONSE_SUB_ERROR_CODE : Bytes<70> {};
struct Marsk_COMMON_RESPONSE_REJECT_COUNT : Bytes<32> {};
struct Marsk_COMMON_RESPONSE_SENSOR : Bytes<32> {};
struct Marsk_COMMON_RESPONSE_SENSOR_PASS_COUNT : Bytes<48> {};
struct Marsk_COMMON_RESPONSE_NOTE_BC_RESULT : Bytes<2400> {};
struct Marsk_COMMON_RESPONSE_DENOM_INFO : std::array<Marsk_DENOMS_INFO, 6> {};

// Counters for each denomination: in six places with three more, or in one with one more.
struct Marsk_COMMON_RESPONSE_COUNT_INFO : Structured<Marsk_COMMON_RESPONSE_COUNT_INFO> {
  template <std::size_t width>
  using Places = std::array<Bytes<width>, 6 * 128 + 3>;
  template <std::size_t width>
  using Single = std::array<Bytes<width>, 128 + 1>;

  Bytes<32> totals;
  Places<10> counts1;
  std::array<Places<2>, 5> more1;
  Places<10> counts2;
  std::array<Places<2>, 3> more2;
  Single<10> counts3;
  Single<2> more3;
  Bytes<120> rest;
  void fields(Wire& wire) {
    const int single = marskDenoms(wire) + 1, places = 6 * marskDenoms(wire) + 3;
    wire(totals);
    wire.first(places, counts1);
    for (auto& more : more1) wire.first(places, more);
    wire.first(places, counts2);
    for (auto& more : more2) wire.first(places, more);
    wire.first(single, counts3);
    wire.first(single, more3);
    wire(rest);
  }
};

struct Marsk_COMMON_RESPONSE : Structured<Marsk_COMMON_RESPONSE> {
  Marsk_COMMON_RESPONSE_NOTE_INFO notes;
  Marsk_COMMON_RESPONSE_REMAIN_STATUS remains;
  Marsk_COMMON_RESPONSE_ACTION_RESULT result;
  Marsk_COMMON_RESPONSE_OPERATION_INFO operation;
  Marsk_COMMON_RESPONSE_UNIT_ID_INFO unit;
  Marsk_COMMON_RESPONSE_Marsk_STATUS status;
  Marsk_COMMON_RESPONSE_ILLUST_DISP_INFO display;
  Marsk_COMMON_RESPONSE_SUB_ERROR_CODE errors;
  Marsk_COMMON_RESPONSE_REJECT_COUNT rejects;
  Marsk_COMMON_RESPONSE_SENSOR sensor;
  Marsk_COMMON_RESPONSE_SENSOR_PASS_COUNT passed;
  Marsk_COMMON_RESPONSE_NOTE_BC_RESULT checked;
  Marsk_COMMON_RESPONSE_DENOM_INFO denoms;
  Marsk_COMMON_RESPONSE_COUNT_INFO counts;
  void fields(Wire& wire) {
    wire(notes, remains, result, operation, unit, status, display, errors, rejects, sensor, passed, checked);
    // Devices with 40 denominations send six lists of 128 codes here, or of 40. Only what is left tells which.
    constexpr int kShortLists = 6 * (1 + 40 * 3), kShortCounts = 9392;
    const int layout = wire.layout;
    if (wire.left() != kShortLists + kShortCounts) wire.layout = kDenoms128;
    wire(denoms);
    wire.layout = layout;
    wire(counts);
  }
};

// Commands

struct Marsk_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Marsk_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};

struct Marsk_SEND_READY_STOP : MarskCommand<28> {};
struct Marsk_SEND_DEPOSIT_READY : MarskCommand<31> {};
struct Marsk_SEND_DEPOSIT_COUNT : MarskCommand<475> {};
struct Marsk_SEND_DEPOSIT_STACK : MarskCommand<518> {};
struct Marsk_SEND_CANCEL_RETURN : MarskCommand<31> {};
struct Marsk_SEND_WITHDRAWAL_READY : MarskCommand<35> {};
struct Marsk_SEND_WITHDRAWAL : MarskCommand<126> {};
struct Marsk_SEND_NOTE_OUT : MarskCommand<30> {};
struct Marsk_SEND_CUSTOMER_CHANGE : MarskCommand<33> {};
struct Marsk_SEND_LOST_RETRACT : MarskCommand<31> {};
struct Marsk_SEND_TE_RETRACT : MarskCommand<37> {};
struct Marsk_SEND_SHUTTER_OPEN : MarskCommand<31> {};
struct Marsk_SEND_SHUTTER_CLOSE : MarskCommand<34> {};
struct Marsk_SEND_NOTE_NUM_READ : MarskCommand<28> {};
struct Marsk_SEND_INITIALIZE : MarskCommand<46> {};
struct Marsk_SEND_SENSOR_AUTO_DIMMING : MarskCommand<30> {};
struct Marsk_SEND_WITHDRAWAL_REJECT : MarskCommand<30> {};
struct Marsk_SEND_LOG_READ : MarskCommand<30> {};
struct Marsk_SEND_OPLOG_READ_CLEAR : MarskCommand<32> {};
struct Marsk_SEND_CST_NOTE_READ : MarskCommand<28> {};
struct Marsk_SEND_CST_NOTE_DEL : MarskCommand<32> {};
struct Marsk_SEND_RETRACT_INTEGRATION : MarskCommand<36> {};
struct Marsk_SEND_INIT_INQUIRE : MarskCommand<29> {};
struct Marsk_SEND_CST_NOTE_SET : MarskCommand<172> {};
struct Marsk_SEND_SYSTEM_INQUIRE : MarskCommand<36> {};
struct Marsk_SEND_MODULE_TEST : MarskCommand<34> {};
struct Marsk_SEND_MOVE_RC2TE : MarskCommand<135> {};
struct Marsk_SEND_MOVE_TE2RC : MarskCommand<135> {};

struct Marsk_SEND_EEPROM_READ_WIRTE : EepromCommand<Marsk_BULK_SEND_DATA_HEAD, 3, Marsk_EEPROM_WRITE_DATA, 8> {};

struct Marsk_SEND_DOWNLOAD_MAIN : RecyclerDownload<TM_BULK_SEND_HEAD> {};
struct Marsk_SEND_DOWNLOAD_RBU : RecyclerDownload<TM_BULK_SEND_HEAD> {};

struct Marsk_REGIST_DATA : RegisteredNumber {};
struct Marsk_SEND_NOTE_NUM_REGISTER_INQUIRE : RegisterCommand<TM_BULK_SEND_HEAD, Marsk_BULK_SEND_DATA_HEAD> {};

struct Marsk_SEND_DENOM_NOTE_SET : DenomCountCommand<Marsk_BULK_SEND_DATA_HEAD, 2> {};
struct Marsk_SEND_INIT_SET : InitSetCommand<Marsk_BULK_SEND_DATA_HEAD, Marsk_INIT_SET_INFO, LastBytes::Sent> {};

// Answers

struct Marsk_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Marsk_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Marsk_COMMON_RESPONSE_SENSOR> {};

using MarskGenericAnswer = RecyclerGenericAnswer<Marsk_BULK_RECV_DATA_HEAD, Marsk_COMMON_RESPONSE>;
struct Marsk_RECV_READY_STOP : MarskGenericAnswer {};
struct Marsk_RECV_DEPOSIT_READY : MarskGenericAnswer {};
struct Marsk_RECV_DEPOSIT_STACK : MarskGenericAnswer {};
struct Marsk_RECV_CANCEL_RETURN : MarskGenericAnswer {};
struct Marsk_RECV_WITHDRAWAL_READY : MarskGenericAnswer {};
struct Marsk_RECV_WITHDRAWAL : MarskGenericAnswer {};
struct Marsk_RECV_NOTE_OUT : MarskGenericAnswer {};
struct Marsk_RECV_LOST_RETRACT : MarskGenericAnswer {};
struct Marsk_RECV_TE_RETRACT : MarskGenericAnswer {};
struct Marsk_RECV_SHUTTER_OPEN : MarskGenericAnswer {};
struct Marsk_RECV_SHUTTER_CLOSE : MarskGenericAnswer {};
struct Marsk_RECV_WITHDRAWAL_REJECT : MarskGenericAnswer {};
struct Marsk_RECV_RETRACT_INTEGRATION : MarskGenericAnswer {};
struct Marsk_RECV_MODULE_TEST : MarskGenericAnswer {};

struct MarskMoveAnswer : Structured<MarskMoveAnswer> {
  static constexpr bool kHidesCommon = true;  // a move tells nothing of the whole device
  TM_BULK_RECV_HEAD head;
  Marsk_BULK_RECV_DATA_HEAD dataHead;
  Marsk_COMMON_RESPONSE common;
  void fields(Wire& wire) { wire(head, dataHead, common); }
};
struct Marsk_RECV_MOVE_RC2TE : MarskMoveAnswer {};
struct Marsk_RECV_MOVE_TE2RC : MarskMoveAnswer {};

template <std::size_t size>
using MarskCommonAnswer = RecyclerCommonAnswer<Marsk_BULK_RECV_DATA_HEAD, size, Marsk_COMMON_RESPONSE>;
struct Marsk_RECV_DEPOSIT_COUNT : MarskCommonAnswer<8> {};
struct Marsk_RECV_CUSTOMER_CHANGE : MarskCommonAnswer<272> {};
struct Marsk_RECV_INITIALIZE : MarskCommonAnswer<256> {};

struct MarskCountAnswer : Structured<MarskCountAnswer> {
  TM_BULK_RECV_HEAD head;
  Marsk_BULK_RECV_DATA_HEAD dataHead;
  Marsk_COMMON_RESPONSE_COUNT_INFO counts;
  void fields(Wire& wire) { wire(head, dataHead, counts); }
};
struct Marsk_RECV_CST_NOTE_READ : MarskCountAnswer {};
struct Marsk_RECV_CST_NOTE_DEL : MarskCountAnswer {};
struct Marsk_RECV_CST_NOTE_SET : MarskCountAnswer {};
struct Marsk_RECV_DENOM_NOTE_SET : MarskCountAnswer {};

struct Marsk_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT : Bytes<320> {};
struct Marsk_RECV_SENSOR_AUTO_DIMMING_DIMMING : MarskAnswer<676> {};
struct Marsk_RECV_SENSOR_AUTO_DIMMING_DAVALUE : MarskAnswer<308> {};
struct Marsk_RECV_SENSOR_AUTO_DIMMING_ADVALUE : MarskAnswer<2212> {};

struct Marsk_RECV_DOWNLOAD_MAIN : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};
struct Marsk_RECV_DOWNLOAD_RBU : RecyclerDownloadAnswer<TM_BULK_RECV_HEAD> {};

struct Marsk_RECV_G_NOTE_NUM : NoteNumber {};
struct Marsk_RECV_NOTE_NUM_READ : NoteNumberAnswer<TM_BULK_RECV_HEAD, Marsk_BULK_RECV_DATA_HEAD, 300> {};
struct Marsk_RECV_NOTE_NUM_REGISTER_INQUIRE : RegisterAnswer<TM_BULK_RECV_HEAD, Marsk_BULK_RECV_DATA_HEAD> {};

struct Marsk_RECV_LOG_READ : RecyclerLogAnswer<Marsk_BULK_RECV_DATA_HEAD> {};

struct Marsk_RECV_INIT_INQUIRE : WithRest<InitSetAnswer<Marsk_BULK_RECV_DATA_HEAD, Marsk_INIT_SET_INFO>, 16> {};
struct Marsk_RECV_INIT_SET : InitSetAnswer<Marsk_BULK_RECV_DATA_HEAD, Marsk_INIT_SET_INFO> {};

struct Marsk_RECV_EEPROM_READ_WIRTE : Structured<Marsk_RECV_EEPROM_READ_WIRTE> {
  TM_BULK_RECV_HEAD head;
  Marsk_BULK_RECV_DATA_HEAD dataHead;
  Bytes<3> options;
  Marsk_EEPROM_READ_DATA data;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.gate(dataHead.kept[6] != 'F');  // failed: nothing follows
    wire(options, data);
  }
};

struct Marsk_RECV_OPLOG_DEVICE_LIFE : Bytes<84> {};
struct Marsk_RECV_OPLOG_PART_CHANGING : Bytes<304> {};
struct Marsk_RECV_OPLOG_DEVICE_INSPECTION : Bytes<1728> {};
struct Marsk_RECV_OPLOG_SENSOR_CLEANING : Bytes<14304> {};
struct Marsk_RECV_OPLOG_MECHA_RUNNING : Bytes<768> {};
struct Marsk_RECV_OPLOG_OPERATION_HISTORY : Bytes<6040> {};
struct Marsk_RECV_OPLOG_ERROR_HISTORY : Bytes<4084> {};
struct Marsk_RECV_OPLOG_RUNNING_HISTORY : Bytes<3844> {};
struct Marsk_RECV_OPLOG_BC_HISTORY : Bytes<28> {};
template <class Head, class DataHead>
struct MarskOperationLog : Structured<MarskOperationLog<Head, DataHead>> {
  Head head;
  DataHead dataHead;
  Marsk_RECV_OPLOG_DEVICE_LIFE life;
  Marsk_RECV_OPLOG_PART_CHANGING parts;
  Marsk_RECV_OPLOG_DEVICE_INSPECTION inspections;
  Marsk_RECV_OPLOG_SENSOR_CLEANING cleanings;
  Marsk_RECV_OPLOG_MECHA_RUNNING mechanics;
  Marsk_RECV_OPLOG_OPERATION_HISTORY operations;
  Marsk_RECV_OPLOG_ERROR_HISTORY errors;
  Marsk_RECV_OPLOG_RUNNING_HISTORY runs;
  Marsk_RECV_OPLOG_BC_HISTORY checks;
  Bytes<2564> rest;
  void fields(Wire& wire) {
    wire(head, dataHead);
    operationLog(wire, life, parts, inspections, cleanings, mechanics, operations, errors, runs, checks);
    if (wire.type == 1) wire(rest);
  }
};
struct Marsk_RECV_OPLOG_READ_CLEAR : MarskOperationLog<TM_BULK_RECV_HEAD, Marsk_BULK_RECV_DATA_HEAD> {};

struct Marsk_V_BCINFO_NOTEINFO : Bytes<24> {};
struct Marsk_V_BCINFO : CheckerTable<16> {};
struct Marsk_RECV_SYSTEM_INQUIRE_CST : Structured<Marsk_RECV_SYSTEM_INQUIRE_CST> {
  Bytes<15> cassette;
  std::array<Marsk_DENOM_INFO, 128> denoms;
  std::array<U16, 6 * 128 + 3> counts;
  std::array<U16, 128 + 1> more;
  std::array<U32, 5> totals;
  void fields(Wire& wire) {
    const int known = marskDenoms(wire);
    wire(cassette);
    wire.first(known, denoms);
    wire.first(6 * known + 3, counts);
    wire.first(known + 1, more);
    wire(totals);
  }
};
struct Marsk_RECV_SYSTEM_INQUIRE : Structured<Marsk_RECV_SYSTEM_INQUIRE> {
  TM_BULK_RECV_HEAD head;
  Marsk_BULK_RECV_DATA_HEAD dataHead;
  Bytes<7> mainVersion, rbuVersion, checkerVersion;  // "V010601"
  Bytes<43> boards;
  std::array<Marsk_RECV_SYSTEM_INQUIRE_CST, 5> cassettes;
  Bytes<8> flags;
  Marsk_COMMON_RESPONSE_SENSOR sensor;
  Byte checkerCount;
  std::vector<Marsk_V_BCINFO> checkers;
  Bytes<7> bootVersion, algorithmVersion;
  Bytes<15> rest;

  // The six digits behind the first byte: 10601. Devices send characters or plain values.
  int firmware() const {
    int number = 0;
    for (std::size_t i = 1; i < mainVersion.size(); ++i) number = 10 * number + (mainVersion[i] & 0x0F);
    return number;
  }
  void fields(Wire& wire) {
    wire(head, dataHead, mainVersion, rbuVersion, checkerVersion, boards);
    if (wire.reading() && tellsOfDevice(head)) wire.layout = firmware() <= 10600 ? kDenoms40 : kDenoms128;
    wire(cassettes, flags, sensor);
    wire.list(checkerCount, checkers, 10);
    wire.ifPresent(bootVersion, algorithmVersion, rest);
  }
};

// Places that clients of the toolkit read by their number.
static_assert(offsetof(Marsk_COMMON_RESPONSE, sensor) == 219);
static_assert(offsetof(Marsk_RECV_SYSTEM_INQUIRE, sensor) == 11203);

// Names that clients know and no frame needs

struct Marsk_BC_RESULT : Bytes<8> {};
struct Marsk_CST_SET : Bytes<2> {};
struct Marsk_CST_SET_2 : Bytes<2> {};
struct Marsk_DELETE_COUNT1 : Bytes<2> {};
struct Marsk_DELETE_COUNT2 : Bytes<2> {};
struct Marsk_DENOM_COUNT_INFO : Bytes<5> {};
struct Marsk_DENOM_COUNT_INFO2 : Bytes<4> {};
struct Marsk_EEPROM_MODULE_SELECT : Bytes<2> {};
struct Marsk_EEPROM_WRITE_OPTION : Bytes<1> {};
struct Marsk_EEPROM_WRITE_OPTION2 : Bytes<1> {};
struct Marsk_SYSTEM_INFO : Bytes<16> {};
struct Marsk_V_SUPPORT_FUNC_INFO : Bytes<1> {};
