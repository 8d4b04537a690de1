// What a Zendar cash dispenser and the toolkit say to each other.
#pragma once

#include <algorithm>
#include <array>

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"

struct Zendar_CST_INFO : Bytes<12> {};
struct Zendar_BULK_RECV_SENDDATA {
  Bytes<16> unit;
  std::array<Zendar_CST_INFO, 5> cassettes;
};

using ZendarCommand = PlainCommand;
using ZendarAnswer = PlainAnswer<Zendar_BULK_RECV_SENDDATA>;
template <std::size_t size>
using ZendarLongCommand = FrameOfSize<ZendarCommand, size>;
template <std::size_t size>
using ZendarLongAnswer = FrameOfSize<ZendarAnswer, size>;

// Blocks of commands and answers

struct Zendar_DENOM_INFO : Bytes<8> {};
struct Zendar_COUNT_INFO : Bytes<6> {};
struct Zendar_COLTROL_CST_INFO : Bytes<8> {};
struct Zendar_CST_INFO_DATA : Zendar_CST_INFO {};
struct Zendar_COUNT_INFO_F : Bytes<8> {};
struct Zendar_ONTIME_INFO : Bytes<8> {};
struct Zendar_RESET_DATE : Bytes<14> {};
struct Zendar_UNIT_OPTION : Bytes<16> {};
struct Zendar_USER_OPTION : Bytes<16> {};
struct Zendar_SERIAL_INFORMATION : Bytes<24> {};
struct Zendar_SET_CST_INFO : Bytes<44> {};
struct Zendar_DISPENSE_CST_INFO : Bytes<40> {};
struct Zendar_DISPENSE_INFO : Bytes<48> {};
struct Zendar_ERROR_HISTORY : Bytes<32> {};
struct Zendar_HALL_SENSOR_HEADER : std::array<U16, 8> {
  int offset() const { return (*this)[0]; }
  int gain() const { return (*this)[4]; }
};
struct Zendar_HALL_SENSOR_DATA : std::array<U16, 4> {
  int reading(std::size_t channel) const { return (*this)[2 + channel]; }  // 0: A, 1: B
};
struct Zendar_DOUBLE_SENSOR : Bytes<20> {};
struct Zendar_DOUBLE_SENSOR_READ_10TIMES : Bytes<20> {};
struct Zendar_VERSION_INDEX_INFO : Bytes<12> {};
struct Zendar_VERSION_SLOT_INFO : Bytes<16> {};
struct Zendar_SUPPORTED_FUNC : Bytes<16> {};
struct Zendar_SENSOR_INFO : Bytes<16> {};

// What the sensors saw of each note of a payout. Both skews are signed.
struct Zendar_DISPENSE_RAW_DATA {
  static constexpr std::size_t kNotes = 130, kSensors = 13, kSlits = 700;
  template <class Value>
  using PerNote = std::array<Value, kNotes>;

  PerNote<Byte> cassette, judgement;
  PerNote<std::array<U16, kSensors>> lengths, gaps;
  PerNote<U16> skew, hole;
  PerNote<std::array<U16, 2>> doubleEvaluation;
  PerNote<U16> doubleSkew;
  PerNote<Bytes<kSlits>> slitsA, slitsB;
};
static_assert(sizeof(Zendar_DISPENSE_RAW_DATA) == 190'320);

// The dispenser's table of notes, as its files hold it
struct Zendar_TABLE_DBNOTE_INFO : Bytes<16> {};
struct TABLE_DBNOTE_INFO {
  Bytes<4> name;  // characters: "USDA"
  U32 value;
  Bytes<16> more;
};
struct TABLE_DBNOTE_INFO_FILE : TABLE_DBNOTE_INFO {};
struct Zendar_NOTE_INFO_TABLE {
  static constexpr std::size_t kNotes = 2500;
  Bytes<32> head;
  std::array<TABLE_DBNOTE_INFO, kNotes> notes;
};
struct Zendar_SAVE_NOTE_INFO_TABLE {
  Zendar_NOTE_INFO_TABLE table;
  U32 more;
};
struct Zendar_DBNOTE_INFO : Bytes<48> {};

// Control requests

struct Zendar_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Zendar_CTRL_SEND_SENSORPOLLING : TM_CTRL_SEND_HEAD {};
struct Zendar_CTRL_SEND_F_RESPONSE : TM_CTRL_SEND_HEAD {};
struct Zendar_CTRL_SEND_UNKNOWN : TM_CTRL_SEND_HEAD {};
struct Zendar_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Zendar_CTRL_RECV_SENSOR_POLLING {
  Bytes<20> sensors;
  std::array<Zendar_CST_INFO, 5> cassettes;
};
struct Zendar_CTRL_RECV_F_RESPONSE : Bytes<120> {};
struct Zendar_CTRL_RECV_UNKNOWN : TM_CTRL_RECV_HEAD {};

// Commands

struct Zendar_SEND_INITIALIZE : ZendarCommand {};
struct Zendar_SEND_END_DISPENSE : ZendarCommand {};
struct Zendar_SEND_CASH_IN_OUT : ZendarCommand {};
struct Zendar_SEND_RETRACT : ZendarCommand {};
struct Zendar_SEND_SENSOR_ADJUST : ZendarCommand {};
struct Zendar_SEND_SHUTTEROPEN : ZendarCommand {};
struct Zendar_SEND_SHUTTERCLOSE : ZendarCommand {};
struct Zendar_SEND_CST_INFO_GET_OPERATION_INFO : ZendarCommand {};
struct Zendar_SEND_DOUBLE_DETECTOR_SENSOR : ZendarCommand {};
struct Zendar_SEND_NOTE_INFO : ZendarCommand {};
struct Zendar_SEND_DELIVERY : ZendarCommand {};
struct Zendar_SEND_INDICATOR_CONTROL : ZendarCommand {};
struct Zendar_SEND_ACCUMULATE_LOG : ZendarCommand {};
struct Zendar_SEND_ERROR_HISTORY : ZendarCommand {};
struct Zendar_SEND_DISPENSE_LOG : ZendarCommand {};
struct Zendar_SEND_READ_SENSOR : ZendarCommand {};
struct Zendar_SEND_TEST_COMMAND : ZendarCommand {};
struct Zendar_SEND_USB_RETRY_END : ZendarCommand {};
struct Zendar_SEND_UNKNOWN : ZendarCommand {};
struct Zendar_SEND_DISPENSE : ZendarLongCommand<22> {};
struct Zendar_SEND_SET_CDU_INFO_UNIT_OPTION : ZendarCommand {
  Zendar_UNIT_OPTION option;
};
struct Zendar_SEND_SET_CDU_INFO_USER_OPTION : ZendarCommand {
  Zendar_USER_OPTION option;
};
struct Zendar_SEND_SET_CDU_INFO_SERIAL_INFORMATION : ZendarCommand {
  Zendar_SERIAL_INFORMATION serial;
};
struct Zendar_SEND_CST_INFO_SET_OPERATION_INFO : ZendarCommand {
  std::array<Zendar_SET_CST_INFO, 5> cassettes;
};
struct Zendar_SEND_CST_INFO_SET_DENOM : Zendar_SEND_CST_INFO_SET_OPERATION_INFO {};
struct Zendar_SEND_SET_CST_INFO_INDEX : ZendarLongCommand<88> {};
struct Zendar_SEND_READ_VERSION : ZendarLongCommand<30> {};
struct Zendar_SEND_ACCUMULATE_LOG_RESET : ZendarLongCommand<30> {};
struct Zendar_SEND_USB_RETRY_START : ZendarLongCommand<24> {};
struct Zendar_SEND_OPEN_SECURITY_SESSION : ZendarLongCommand<76> {};
struct Zendar_SEND_SECURITY_SESSION_AUTHENTICATION : ZendarLongCommand<69> {};
struct Zendar_SEND_COMMAND_ENCRYPTION : ZendarLongCommand<76> {};

struct Zendar_SEND_BIN_DOWNLOAD : MeasuredDownload {};
struct Zendar_SEND_NOTE_INFO_TABLE_DOWNLOAD : MeasuredDownload {};

// Answers

struct Zendar_RECV_END_DISPENSE : ZendarAnswer {};
struct Zendar_RECV_CASH_IN_OUT : ZendarAnswer {};
struct Zendar_RECV_SHUTTEROPEN : ZendarAnswer {};
struct Zendar_RECV_SHUTTERCLOSE : ZendarAnswer {};
struct Zendar_RECV_DELIVERY : ZendarAnswer {};
struct Zendar_RECV_INDICATOR_CONTROL : ZendarAnswer {};
struct Zendar_RECV_TEST_COMMAND : ZendarAnswer {};
struct Zendar_RECV_BINDOWNLOAD : ZendarAnswer {};
struct Zendar_RECV_USB_RETRY_START : ZendarAnswer {};
struct Zendar_RECV_USB_RETRY_END : ZendarAnswer {};
struct Zendar_RECV_UNKNOWN : ZendarAnswer {};
struct Zendar_RECV_INITIALIZE : ZendarLongAnswer<109> {};
struct Zendar_RECV_RETRACT : ZendarLongAnswer<108> {};
struct Zendar_RECV_DISPENSE : ZendarAnswer {
  Bytes<16> result;
  std::array<Zendar_DISPENSE_CST_INFO, 5> cassettes;
};
struct Zendar_RECV_SET_CDU_INFO_UNIT_OPTION : ZendarAnswer {
  Zendar_UNIT_OPTION option;
};
struct Zendar_RECV_SET_CDU_INFO_USER_OPTION : ZendarAnswer {
  Zendar_USER_OPTION option;
};
struct Zendar_RECV_SET_CDU_INFO_SERIAL_INFORMATION : ZendarAnswer {
  Zendar_SERIAL_INFORMATION serial;
};
struct ZendarCassetteAnswer : ZendarAnswer {
  std::array<Bytes<12>, 6> index;
  std::array<Zendar_SET_CST_INFO, 5> cassettes;
};
struct Zendar_RECV_CST_INFO_SET_OPERATION_INFO : ZendarCassetteAnswer {};
struct Zendar_RECV_CST_INFO_SET_DENOM : ZendarCassetteAnswer {};
struct Zendar_RECV_CST_INFO_GET_OPERATION_INFO : ZendarCassetteAnswer {};
struct Zendar_RECV_SET_CST_INFO_INDEX : ZendarCassetteAnswer {};
struct Zendar_RECV_READ_SENSOR : ZendarLongAnswer<160> {};
struct Zendar_RECV_SENSOR_ADJUST_DIMMING : ZendarLongAnswer<612> {};
struct Zendar_RECV_SENSOR_ADJUST_DAVALUE : ZendarLongAnswer<236> {};
struct Zendar_RECV_SENSOR_ADJUST_ADVALUE : ZendarLongAnswer<1188> {};
struct Zendar_RECV_SENSOR_ADJUST_DEFAULT_LEVEL : ZendarLongAnswer<228> {};
struct Zendar_RECV_DOUBLE_SENSOR_CALIBRATION : ZendarLongAnswer<180> {};
struct Zendar_RECV_DOUBLE_SENSOR_READ_SETINFO : ZendarLongAnswer<180> {};
struct Zendar_RECV_TEST_COMMAND_EACHRUN : ZendarLongAnswer<180> {};
struct Zendar_RECV_DOUBLE_SENSOR_READ_10TIMES : ZendarLongAnswer<300> {};
struct Zendar_RECV_READ_VERSION : ZendarAnswer {
  Bytes<32> versions;
  Bytes<10> serialNumber;  // characters
  Bytes<94> more;
  std::array<Zendar_VERSION_INDEX_INFO, 6> index;
  std::array<Zendar_VERSION_SLOT_INFO, 5> slotInfo;
};
struct Zendar_RECV_ACCUMULATE_NOTE : ZendarLongAnswer<354> {};
struct Zendar_RECV_DISPENSE_RESET_INFO : ZendarLongAnswer<354> {};
struct Zendar_RECV_DISPENSE_ACCUMULATE_ERROR : ZendarAnswer {
  std::array<U32, 256> counts;
};
struct Zendar_RECV_ERROR_HISTORY : ZendarAnswer {
  std::array<Zendar_ERROR_HISTORY, 30> errors;
};
struct Zendar_RECV_DISPENSE_LOG_RAWDATA : ZendarAnswer {
  Zendar_DISPENSE_RAW_DATA data;
};
struct Zendar_RECV_OPEN_SECURITY_SESSION : ZendarLongAnswer<173> {};
struct Zendar_RECV_COMMAND_ENCRYPTION : ZendarLongAnswer<173> {};
struct Zendar_RECV_SECURITY_SESSION_AUTHENTICATION : ZendarLongAnswer<160> {};

// Samples of the hall sensors, as many as came.
struct Zendar_HALL_SENSOR : Structured<Zendar_HALL_SENSOR> {
  std::array<Zendar_HALL_SENSOR_HEADER, 2> channels;
  std::vector<Zendar_HALL_SENSOR_DATA> samples;
  void fields(Wire& wire) {
    wire(channels);
    wire.entries(samples, Wire::kToEnd);
  }
};
struct Zendar_RECV_DISPENSE_LOG_HALL : Structured<Zendar_RECV_DISPENSE_LOG_HALL> {
  ZendarAnswer fixed;
  std::array<Zendar_HALL_SENSOR_HEADER, 2> channels;
  std::vector<Zendar_HALL_SENSOR_DATA> samples;
  void fields(Wire& wire) {
    constexpr int kSize = sizeof(Zendar_HALL_SENSOR_DATA);
    wire(fixed, channels);
    const int announced = (fixed.head.following + 7 - int{sizeof fixed + sizeof channels}) / kSize;
    wire.entries(samples, std::clamp<std::int64_t>(announced, 0, wire.left() / kSize));
  }
};

struct ZendarDataAnswer : Structured<ZendarDataAnswer> {
  ZendarAnswer fixed;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(data, std::max(fixed.head.following + 7 - int{sizeof fixed}, 0));
  }
};
struct Zendar_RECV_DISPENSE_LOG_LOGCHANGE : ZendarDataAnswer {};
struct Zendar_RECV_DISPENSE_LOG_TRACELOG : ZendarDataAnswer {};
struct Zendar_RECV_NOTE_INFO_TABLE_DOWNLOAD : ZendarDataAnswer {};
