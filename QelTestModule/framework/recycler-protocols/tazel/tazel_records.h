// What a Tazel recycler and the toolkit say to each other. Its frames have heads of their own, and a foot.
//
// A record has room for the full layout, which saved commands have. The device speaks the short one: lists of 16
// denominations in place of 32, and two bytes for each in place of three. What it leaves out stays zero.
#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

#include "QelTestModule/framework/recycler-protocols/recycler_blocks.h"

constexpr int kTazelFull = 0, kTazelShort = 1;  // Wire::layout; any other is short too

// The transport fills heads and foot of a command.
struct Tazel_BULK_SEND_HEAD {
  Byte code, sequence, one;
  U24 length;  // of what follows the head
};
struct Tazel_BULK_SEND_DATA_HEAD {
  Byte start;  // 0x02
  U16 length;  // of what follows it, without the foot
  Byte one, code;
  U16 bodyLength;
};
struct Tazel_BULK_SEND_DATA_FOOT {
  Byte end, check;
};
struct Tazel_BULK_RECV_HEAD {
  Bytes<6> kept;
  U24 length;  // of what follows the head
};
struct Tazel_BULK_RECV_DATA_HEAD {
  Bytes<5> kept;
  Byte status;
  Bytes<7> error;
  U16 length;  // of the data
};
struct Tazel_BULK_RECV_DATA_FOOT {
  Byte end, check;
};

// A frame around its body.
template <class Head, class DataHead, class Body, class Foot>
struct TazelFrame : Structured<TazelFrame<Head, DataHead, Body, Foot>> {
  Head head;
  DataHead dataHead;
  Body body;
  Foot foot;
  void fields(Wire& wire) { wire(head, dataHead, body, foot); }
};
template <class Body>
using TazelCommandOf = TazelFrame<Tazel_BULK_SEND_HEAD, Tazel_BULK_SEND_DATA_HEAD, Body, Tazel_BULK_SEND_DATA_FOOT>;
template <class Body>
using TazelAnswerOf = TazelFrame<Tazel_BULK_RECV_HEAD, Tazel_BULK_RECV_DATA_HEAD, Body, Tazel_BULK_RECV_DATA_FOOT>;
// `size` is that of the whole frame.
template <std::size_t size>
using TazelCommand = TazelCommandOf<Bytes<size - 15>>;
template <std::size_t size>
using TazelAnswer = TazelAnswerOf<Bytes<size - 26>>;

// Blocks and lists of commands and answers

struct Tazel_DENOM_INFO : Structured<Tazel_DENOM_INFO> {
  Bytes<3> code;
  bool operator==(const Tazel_DENOM_INFO& other) const { return code == other.code; }
  bool operator<(const Tazel_DENOM_INFO& other) const { return code < other.code; }
  void fields(Wire& wire) {
    const auto moved = std::span<Byte>(code).last(wire.layout == kTazelFull ? 3 : 2);
    wire.block(moved.data(), std::ssize(moved));
  }
};
struct Tazel_DENOM_COUNT_INFO : Structured<Tazel_DENOM_COUNT_INFO> {
  Tazel_DENOM_INFO denom;
  U16 count;
  void fields(Wire& wire) { wire(denom, count); }
};
struct Tazel_DENOM_CST_INFO : Structured<Tazel_DENOM_CST_INFO> {
  Tazel_DENOM_INFO denom;
  U16 cassettes;  // bit n selects cassette n, from 1 to 4; bits 10 and 11 select units 9 and 10
  void fields(Wire& wire) { wire(denom, cassettes); }
};
using TazelDenoms = std::array<Tazel_DENOM_INFO, 16>;
using TazelCounts = std::array<Tazel_DENOM_COUNT_INFO, 16>;

template <class Entry>
struct TazelLongList : std::array<Entry, 32> {
  void fields(Wire& wire) {
    for (Entry& entry : std::span<Entry>(*this).first(wire.layout == kTazelFull ? 32 : 16)) wire(entry);
  }
};

struct Tazel_INIT_SET_INFO : Structured<Tazel_INIT_SET_INFO> {
  Bytes<49> options;
  Bytes<7> ofFullLayout;
  Byte count;  // of the denominations that are set
  TazelLongList<Tazel_DENOM_CST_INFO> denoms;
  Bytes<31> more;
  void fields(Wire& wire) {
    wire(options);
    if (wire.layout == kTazelFull) wire(ofFullLayout);
    wire(count, denoms, more);
  }
};

struct Tazel_COMMON_RESPONSE_NOTE_INFO : Bytes<2> {};
struct Tazel_COMMON_RESPONSE_REMAIN_STATUS : Bytes<2> {};
struct Tazel_COMMON_RESPONSE_ACTION_RESULT : Bytes<4> {};
struct Tazel_COMMON_RESPONSE_NOTE_OPER_INFO : Bytes<1> {};
struct Tazel_COMMON_RESPONSE_UNIT_ID_INFO : Bytes<2> {};
struct Tazel_COMMON_RESPONSE_SUB_ERROR_CODE : Bytes<70> {};
struct Tazel_COMMON_RESPONSE_REJECT_COUNT : Bytes<16> {};
struct Tazel_COMMON_RESPONSE_SENSOR_MAIN_DA : Bytes<64> {};
struct Tazel_COMMON_RESPONSE_SENSOR_RBU_DA : Bytes<64> {};
struct Tazel_COMMON_RESPONSE_SENSOR : Bytes<32> {};
struct Tazel_COMMON_RESPONSE_SENSOR_PASS_COUNT : Bytes<70> {};
struct Tazel_COMMON_RESPONSE_DENOM_INFO : TazelDenoms {};
struct Tazel_COMMON_RESPONSE_Tazel_STATUS : Structured<Tazel_COMMON_RESPONSE_Tazel_STATUS> {
  std::array<Tazel_DENOM_INFO, 5> first;
  Bytes<10> state;
  TazelDenoms denoms;
  Bytes<6> more;
  void fields(Wire& wire) { wire(first, state, denoms, more); }
};
struct Tazel_COMMON_RESPONSE_ILLUST_DISP_INFO : Structured<Tazel_COMMON_RESPONSE_ILLUST_DISP_INFO> {
  Bytes<4> state;
  std::array<Tazel_DENOM_INFO, 4> first;
  Bytes<37> more;
  TazelDenoms denoms;
  void fields(Wire& wire) { wire(state, first, more, denoms); }
};
struct Tazel_COMMON_RESPONSE_COUNT_INFO : Structured<Tazel_COMMON_RESPONSE_COUNT_INFO> {
  Bytes<32> totals;
  std::array<std::array<Tazel_DENOM_COUNT_INFO, 17>, 22> groups;
  void fields(Wire& wire) { wire(totals, groups); }
};
struct Tazel_COMMON_RESPONSE : Structured<Tazel_COMMON_RESPONSE> {
  Tazel_COMMON_RESPONSE_NOTE_INFO notes;
  Tazel_COMMON_RESPONSE_REMAIN_STATUS remains;
  Tazel_COMMON_RESPONSE_ACTION_RESULT result;
  Tazel_COMMON_RESPONSE_NOTE_OPER_INFO operation;
  Tazel_COMMON_RESPONSE_UNIT_ID_INFO unit;
  Tazel_COMMON_RESPONSE_Tazel_STATUS status;
  Tazel_COMMON_RESPONSE_ILLUST_DISP_INFO display;
  Tazel_COMMON_RESPONSE_DENOM_INFO denoms;
  Tazel_COMMON_RESPONSE_SUB_ERROR_CODE errors;
  Tazel_COMMON_RESPONSE_COUNT_INFO counts;
  Tazel_COMMON_RESPONSE_REJECT_COUNT rejects;
  Tazel_COMMON_RESPONSE_SENSOR_MAIN_DA mainLevels;
  Tazel_COMMON_RESPONSE_SENSOR_RBU_DA rbuLevels;
  Tazel_COMMON_RESPONSE_SENSOR sensor;
  Tazel_COMMON_RESPONSE_SENSOR_PASS_COUNT passed;
  void fields(Wire& wire) {
    wire(notes, remains, result, operation, unit, status, display, denoms, errors, counts, rejects);
    wire(mainLevels, rbuLevels, sensor, passed);
  }
};

// Commands

struct Tazel_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Tazel_CTRL_SEND_SENSOR_POLLING : TM_CTRL_SEND_HEAD {};
struct Tazel_CTRL_SEND_STOP : TM_CTRL_SEND_HEAD {};

struct Tazel_SEND_READY_STOP : TazelCommand<23> {};
struct Tazel_SEND_DEPOSIT_READY : TazelCommand<26> {};
struct Tazel_SEND_DEPOSIT_RETURN : TazelCommand<25> {};
struct Tazel_SEND_WITHDRAWAL_STACK : TazelCommand<27> {};
struct Tazel_SEND_WITHDRAWAL_READY : TazelCommand<27> {};
struct Tazel_SEND_NOTE_OUT : TazelCommand<24> {};
struct Tazel_SEND_CUSTOMER_CHANGE : TazelCommand<25> {};
struct Tazel_SEND_LOST_RETRACT : TazelCommand<29> {};
struct Tazel_SEND_TSK_RETRACT : TazelCommand<29> {};
struct Tazel_SEND_NOTE_MOVE : TazelCommand<35> {};
struct Tazel_SEND_CLEANING : TazelCommand<25> {};
struct Tazel_SEND_PATH_CHECK : TazelCommand<25> {};
struct Tazel_SEND_INITIALIZE : TazelCommand<40> {};
struct Tazel_SEND_SENSOR_AUTO_DIMMING : TazelCommand<24> {};
struct Tazel_SEND_COUNTER_READ : TazelCommand<23> {};
struct Tazel_SEND_COUNTER_DEL : TazelCommand<24> {};
struct Tazel_SEND_INIT_INQUIRE : TazelCommand<24> {};
struct Tazel_SEND_SENSOR_CHECK : TazelCommand<23> {};
struct Tazel_SEND_EEPROM_READ_WIRTE : TazelCommand<57> {};
struct Tazel_SEND_MODULE_TEST : TazelCommand<28> {};

struct Tazel_SEND_SYSTEM_INQUIRE_UNIT : Bytes<16> {};
struct Tazel_SEND_SYSTEM_INQUIRE : TazelCommandOf<Tazel_SEND_SYSTEM_INQUIRE_UNIT> {};

struct TazelBareCommand {
  Tazel_BULK_SEND_HEAD head;
  Tazel_BULK_SEND_DATA_HEAD dataHead;
  Tazel_BULK_SEND_DATA_FOOT foot;
};
struct Tazel_SEND_SENSOR_LOG : TazelBareCommand {};
struct Tazel_SEND_TRACE_LOG : TazelBareCommand {};

// A body with denominations in its middle.
template <std::size_t before, class Denoms, std::size_t after>
struct TazelDenomBody : Structured<TazelDenomBody<before, Denoms, after>> {
  Bytes<before> options;
  Denoms denoms;
  Bytes<after> rest;
  void fields(Wire& wire) { wire(options, denoms, rest); }
};
struct Tazel_SEND_DEPOSIT_COUNT : TazelCommandOf<TazelDenomBody<3, TazelLongList<Tazel_DENOM_INFO>, 14>> {};
struct Tazel_SEND_DEPOSIT_STACK : TazelCommandOf<TazelDenomBody<2, TazelCounts, 8>> {};
struct Tazel_SEND_COUNTER_SET : TazelCommandOf<TazelDenomBody<4, std::array<Tazel_DENOM_COUNT_INFO, 5>, 8>> {};

// Notes are asked for by denomination or by cassette. With any other selector neither goes out.
template <class Denoms, class Cassettes, std::size_t after>
struct TazelOrder : Structured<TazelOrder<Denoms, Cassettes, after>> {
  static constexpr Byte kByDenomination = 0, kByCassette = 1;

  Bytes<3> options;
  Byte selector;
  Denoms denoms;
  Cassettes cassettes;
  Bytes<after> rest;
  void fields(Wire& wire) {
    wire(options, selector);
    if (selector == kByDenomination) wire(denoms);
    if (selector == kByCassette) wire(cassettes);
    wire(rest);
  }
};
struct Tazel_SEND_WITHDRAWAL_DENOM : std::array<TazelCounts, 2> {};
struct Tazel_SEND_WITHDRAWAL_CASSETTE : Bytes<128> {};
struct Tazel_SEND_WITHDRAWAL
    : TazelCommandOf<TazelOrder<Tazel_SEND_WITHDRAWAL_DENOM, Tazel_SEND_WITHDRAWAL_CASSETTE, 8>> {};
struct Tazel_SEND_SUPPLEMENT_DENOM : TazelCounts {};
struct Tazel_SEND_SUPPLEMENT_CASSETTE : Bytes<64> {};
struct Tazel_SEND_SUPPLEMENT
    : TazelCommandOf<TazelOrder<Tazel_SEND_SUPPLEMENT_DENOM, Tazel_SEND_SUPPLEMENT_CASSETTE, 9>> {};
struct Tazel_SEND_RETRACT_DENOM : TazelCounts {};
struct Tazel_SEND_RETRACT_CASSETTE : Bytes<64> {};
struct Tazel_SEND_RETRACT : TazelCommandOf<TazelOrder<Tazel_SEND_RETRACT_DENOM, Tazel_SEND_RETRACT_CASSETTE, 9>> {};

struct Tazel_SEND_INIT_SET : Structured<Tazel_SEND_INIT_SET> {
  Tazel_BULK_SEND_HEAD head;
  Tazel_BULK_SEND_DATA_HEAD dataHead;
  Byte option;
  Tazel_INIT_SET_INFO initSet;
  Bytes<8> rest;
  Tazel_BULK_SEND_DATA_FOOT foot;
  void fields(Wire& wire) { wire(head, dataHead, option, initSet, rest, foot); }
};

// Downloads have neither head.
struct TazelDownload : Structured<TazelDownload> {
  Byte code;
  U24 length;
  std::vector<Byte> data;
  Tazel_BULK_SEND_DATA_FOOT foot;
  void fields(Wire& wire) {
    wire(code);
    wire.list(length, data);
    wire(foot);
  }
};
struct Tazel_SEND_DOWNLOAD_MAIN : TazelDownload {};
struct Tazel_SEND_DOWNLOAD_RBU : TazelDownload {};

// Answers

struct Tazel_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Tazel_CTRL_RECV_STOP : TM_CTRL_RECV_HEAD {};
struct Tazel_CTRL_RECV_SENSOR_POLLING : RecyclerPollAnswer<Tazel_COMMON_RESPONSE_SENSOR> {};

struct TazelGenericAnswer : Structured<TazelGenericAnswer> {
  Tazel_BULK_RECV_HEAD head;
  Tazel_BULK_RECV_DATA_HEAD dataHead;
  Tazel_COMMON_RESPONSE common;
  Tazel_BULK_RECV_DATA_FOOT foot;
  void fields(Wire& wire) { wire(head, dataHead, common, foot); }
};
struct Tazel_RECV_READY_STOP : TazelGenericAnswer {};
struct Tazel_RECV_DEPOSIT_READY : TazelGenericAnswer {};
struct Tazel_RECV_DEPOSIT_STACK : TazelGenericAnswer {};
struct Tazel_RECV_DEPOSIT_RETURN : TazelGenericAnswer {};
struct Tazel_RECV_WITHDRAWAL_STACK : TazelGenericAnswer {};
struct Tazel_RECV_WITHDRAWAL_READY : TazelGenericAnswer {};
struct Tazel_RECV_NOTE_OUT : TazelGenericAnswer {};
struct Tazel_RECV_CUSTOMER_CHANGE : TazelGenericAnswer {};
struct Tazel_RECV_LOST_RETRACT : TazelGenericAnswer {};
struct Tazel_RECV_TSK_RETRACT : TazelGenericAnswer {};
struct Tazel_RECV_NOTE_MOVE : TazelGenericAnswer {};
struct Tazel_RECV_SUPPLEMENT : TazelGenericAnswer {};
struct Tazel_RECV_RETRACT : TazelGenericAnswer {};
struct Tazel_RECV_CLEANING : TazelGenericAnswer {};
struct Tazel_RECV_PATH_CHECK : TazelGenericAnswer {};
struct Tazel_RECV_INITIALIZE : TazelGenericAnswer {};
struct Tazel_RECV_MODULE_TEST : TazelGenericAnswer {};

template <std::size_t after>
struct TazelCommonAnswer : Structured<TazelCommonAnswer<after>> {
  Tazel_BULK_RECV_HEAD head;
  Tazel_BULK_RECV_DATA_HEAD dataHead;
  Tazel_COMMON_RESPONSE common;
  Bytes<after> rest;
  Tazel_BULK_RECV_DATA_FOOT foot;
  void fields(Wire& wire) { wire(head, dataHead, common, rest, foot); }
};
struct Tazel_RECV_DEPOSIT_COUNT : TazelCommonAnswer<6> {};
struct Tazel_RECV_WITHDRAWAL : TazelCommonAnswer<8> {};

struct Tazel_RECV_COUNTER_READ : TazelAnswerOf<Tazel_COMMON_RESPONSE_COUNT_INFO> {};
struct Tazel_RECV_COUNTER_DEL : TazelAnswerOf<Tazel_COMMON_RESPONSE_COUNT_INFO> {};
struct Tazel_RECV_COUNTER_SET : TazelAnswerOf<Tazel_COMMON_RESPONSE_COUNT_INFO> {};

struct TazelSettingsAnswer : Structured<TazelSettingsAnswer> {
  Tazel_BULK_RECV_HEAD head;
  Tazel_BULK_RECV_DATA_HEAD dataHead;
  Tazel_INIT_SET_INFO initSet;
  Tazel_BULK_RECV_DATA_FOOT foot;
  void fields(Wire& wire) { wire(head, dataHead, initSet, foot); }
};
struct Tazel_RECV_INIT_INQUIRE : TazelSettingsAnswer {};
struct Tazel_RECV_INIT_SET : TazelSettingsAnswer {};

struct Tazel_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT : Bytes<320> {};
struct Tazel_RECV_SENSOR_AUTO_DIMMING_DIMMING
    : TazelAnswerOf<std::array<Tazel_RECV_SENSOR_AUTO_DIMMING_DIMMING_RESULT, 2>> {};
struct Tazel_RECV_SENSOR_AUTO_DIMMING_DAVALUE : TazelAnswer<298> {};
struct Tazel_RECV_SENSOR_AUTO_DIMMING_ADVALUE : TazelAnswer<2202> {};
struct Tazel_RECV_SENSOR_CHECK : TazelAnswer<58> {};

struct Tazel_RECV_EEPROM_READ_WIRTE_DATA : Bytes<63> {};
struct TazelEepromBody {
  Bytes<5> options;
  Tazel_RECV_EEPROM_READ_WIRTE_DATA data;
};
struct Tazel_RECV_EEPROM_READ_WIRTE : TazelAnswerOf<TazelEepromBody> {};

struct Tazel_RECV_SYSTEM_INQUIRE_CST_INFO : Bytes<11> {};
using Tazel_RECV_SYSTEM_INQUIRE_DB_DENOM_INFO = Bytes<24>;
struct Tazel_RECV_SYSTEM_INQUIRE_DB_INFO : CheckerTable<16> {};
struct Tazel_RECV_SYSTEM_INQUIRE : Structured<Tazel_RECV_SYSTEM_INQUIRE> {
  Tazel_BULK_RECV_HEAD head;
  Tazel_BULK_RECV_DATA_HEAD dataHead;
  Bytes<7> mainVersion, rbuVersion;
  Bytes<7> checkerVersion;  // clients read this place, but no answer fills it
  std::array<Bytes<7>, 2> otherVersions;
  std::array<Bytes<8>, 3> boards;  // of the main unit, the recycling unit and the checker
  Bytes<8> flags;
  std::array<Tazel_RECV_SYSTEM_INQUIRE_CST_INFO, 5> cassettes;
  Byte databaseCount;
  std::vector<Tazel_RECV_SYSTEM_INQUIRE_DB_INFO> databases;
  Tazel_BULK_RECV_DATA_FOOT foot;
  void fields(Wire& wire) {
    wire(head, dataHead, mainVersion, rbuVersion);
    wire.absent(checkerVersion);
    wire(otherVersions, boards, flags, cassettes);
    wire.list(databaseCount, databases, 6);
    wire(foot);
  }
};

// Neither data head nor foot, and so no status.
struct TazelLogAnswer : Structured<TazelLogAnswer> {
  Tazel_BULK_RECV_HEAD head;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(head);
    wire.entries(log, head.length);
  }
};
struct Tazel_RECV_SENSOR_LOG : TazelLogAnswer {};
struct Tazel_RECV_TRACE_LOG : TazelLogAnswer {};

struct TazelDownloadAnswer : Structured<TazelDownloadAnswer> {
  Tazel_BULK_RECV_HEAD head;
  Tazel_BULK_RECV_DATA_HEAD dataHead;
  std::vector<Byte> data;
  Tazel_BULK_RECV_DATA_FOOT foot;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.entries(data, dataHead.length);
    wire(foot);
  }
};
struct Tazel_RECV_DOWNLOAD_MAIN : TazelDownloadAnswer {};
struct Tazel_RECV_DOWNLOAD_RBU : TazelDownloadAnswer {};

// Places that clients of the toolkit read by their number.
static_assert(offsetof(Tazel_COMMON_RESPONSE, sensor) == 2355 && offsetof(Tazel_INIT_SET_INFO, denoms) == 57);
static_assert(sizeof(Tazel_INIT_SET_INFO) == 248 && sizeof(Tazel_SEND_WITHDRAWAL) == 315);

// Names that clients know and no frame needs

struct Tazel_CST_SELECT_INFO : Bytes<4> {};
struct Tazel_SEND_EEPROM_READ_WIRTE_DATA : Bytes<27> {};
struct Tazel_SEND_EEPROM_READ_WIRTE_OPTION : Bytes<1> {};
