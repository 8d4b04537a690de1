// What a Trilsa or Wemble cash dispenser and the toolkit say to each other.
//
// Only the heads and a few places are known, and no device has confirmed them. What follows the heads is a list of
// bytes that a client fills or reads.
#pragma once

#include <array>

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_records.h"

// Layouts, which callers know as the CDU type. They differ in the records of 'V' and 'A'.
constexpr int kTrilsaRecords = 1, kWembleRecords = 2;

struct Trilsa_BULK_RECV_SENDDATA {
  Bytes<16> unit;
  std::array<Bytes<24>, 6> cassettes;
};
using TrilsaHeads = PlainAnswer<Trilsa_BULK_RECV_SENDDATA>;
using TrilsaCommand = OpenFrame<PlainCommand>;
using TrilsaAnswer = OpenFrame<TrilsaHeads>;

using Trilsa_NOTE_INFO_TABLE = Zendar_NOTE_INFO_TABLE;

// Answers to control requests

struct Trilsa_CTRL_RECV_SENSOR_POLLING : OpenFrame<TM_CTRL_RECV_HEAD> {};
struct Trilsa_CTRL_RECV_RETRY : OpenFrame<TM_CTRL_RECV_HEAD> {};

// Commands

struct Trilsa_SEND_INITIALIZE : TrilsaCommand {};
struct Trilsa_SEND_END_DISPENSE : TrilsaCommand {};
struct Trilsa_SEND_CASH_IN_OUT : TrilsaCommand {};
struct Trilsa_SEND_RETRACT_RESERVED : TrilsaCommand {};
struct Trilsa_SEND_SENSOR_ADJUST : TrilsaCommand {};
struct Trilsa_SEND_SHUTTEROPEN : TrilsaCommand {};
struct Trilsa_SEND_SHUTTERCLOSE : TrilsaCommand {};
struct Trilsa_SEND_SET_CDU_INFO_CST_TYPE : TrilsaCommand {};
struct Trilsa_SEND_SET_CDU_INFO_USER_OPTION : TrilsaCommand {};
struct Trilsa_SEND_DOUBLE_DETECTOR_SENSOR : TrilsaCommand {};
struct Trilsa_SEND_NOTE_INFO : TrilsaCommand {};
struct Trilsa_SEND_NOTE_INFO_TABLE_DOWNLOAD : TrilsaCommand {};
struct Trilsa_SEND_NOTE_INFO_READ_TABLE : TrilsaCommand {};
struct Trilsa_SEND_ERROR_HISTORY : TrilsaCommand {};
struct Trilsa_SEND_DELIVERY : TrilsaCommand {};
struct Trilsa_SEND_ACCUMULATE_LOG : TrilsaCommand {};
struct Trilsa_SEND_DISPENSE_LOG : TrilsaCommand {};
struct Trilsa_SEND_DISPENSE : TrilsaCommand {};
struct Trilsa_SEND_READ_SENSOR : TrilsaCommand {};
struct Trilsa_SEND_TEST_COMMAND : TrilsaCommand {};
struct Trilsa_SEND_BIN_DOWNLOAD : TrilsaCommand {};
struct Trilsa_SEND_READ_VERSION : FrameOfSize<PlainCommand, 30> {};
struct Wemble_SEND_SET_CDU_INFO_CST_TYPE : TrilsaCommand {};
struct Wemble_SEND_SET_CDU_INFO_USER_OPTION : TrilsaCommand {};
struct Wemble_SEND_READ_VERSION : FrameOfSize<PlainCommand, 30> {};

// Answers

struct Trilsa_RECV_SET_CDU_INFO_CST_TYPE : TrilsaAnswer {};
struct Trilsa_RECV_SET_CDU_INFO_USER_OPTION : TrilsaAnswer {};
struct Trilsa_RECV_TEST_COMMAND : TrilsaAnswer {};
struct Trilsa_RECV_TEST_COMMAND_EACH : TrilsaAnswer {};
struct Trilsa_RECV_TEST_COMMAND_CRG : TrilsaAnswer {};
struct Trilsa_RECV_READ_VERSION : OpenFrame<FrameOfSize<TrilsaHeads, 348>> {};
struct Wemble_RECV_SET_CDU_INFO_CST_TYPE : TrilsaAnswer {};
struct Wemble_RECV_SET_CDU_INFO_USER_OPTION : TrilsaAnswer {};
struct Wemble_RECV_READ_VERSION : OpenFrame<FrameOfSize<TrilsaHeads, 348>> {};
