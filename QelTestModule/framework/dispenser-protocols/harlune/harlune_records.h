// What a Harlune bill acceptor and the toolkit say to each other.
//
// Only the heads and a few places are known, and no device has confirmed them. What follows the heads is a list of
// bytes that a client fills or reads.
#pragma once

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"

// Layouts: byte 1 of the version answer.
constexpr int kSingleCurrency = 0, kMultiCurrency = 'M';

struct Harlune_BULK_SEND_HEAD {
  Byte id;
  U16 subCode;
  U24 length;  // of what follows the head
};
struct Harlune_BULK_RECV_HEAD {
  Byte id;
  Byte subCode;
  Bytes<7> kept;
  Byte status;  // 'O': done
  Bytes<4> more;
  Bytes<4> error;  // "0000": none
  Bytes<36> rest;
};
static_assert(sizeof(Harlune_BULK_RECV_HEAD) == 54);

using HarluneCommand = OpenFrame<Harlune_BULK_SEND_HEAD>;
using HarluneAnswer = OpenFrame<Harlune_BULK_RECV_HEAD>;
using HarluneControlAnswer = OpenFrame<TM_CTRL_RECV_HEAD>;

// Commands

struct Harlune_SEND_SHUTTERCONTROL : HarluneCommand {};
struct Harlune_SEND_DEPOSIT_COUNT : HarluneCommand {};
struct Harlune_SEND_INFORMATION : HarluneCommand {};
struct Harlune_SEND_INDEX_SINGLE : HarluneCommand {};
struct Harlune_SEND_DEPOSIT_CANCEL : HarluneCommand {};
struct Harlune_SEND_DEPOSIT_REJECT : HarluneCommand {};
struct Harlune_SEND_INITIALIZE : HarluneCommand {};
struct Harlune_SEND_EJECTCHECK : HarluneCommand {};
struct Harlune_SEND_LOG : HarluneCommand {};
struct Harlune_SEND_DEPOSITOK : HarluneCommand {};
struct Harlune_SEND_RETRACT : HarluneCommand {};
struct Harlune_SEND_INDEX_MULTI : HarluneCommand {};
struct Harlune_SEND_ENTRY_CHECK : HarluneCommand {};
struct Harlune_SEND_ATICLE6_INFO : HarluneCommand {};
struct Harlune_SEND_MODE : HarluneCommand {};
struct Harlune_SEND_DEPOSIT_READY : HarluneCommand {};
struct Harlune_SEND_ENTRY_OUT : HarluneCommand {};
struct Harlune_SEND_ENTRY_IN : HarluneCommand {};
struct Harlune_SEND_FORCE_IN : HarluneCommand {};
struct Harlune_SEND_DEPOSIT_COUNT_WITH_A6 : HarluneCommand {};
struct Harlune_SEND_DEPOSIT_COUNT_ONLY_A6 : HarluneCommand {};
struct Harlune_SEND_CST_ACTIVE : HarluneCommand {};
struct Harlune_SEND_SENSOR_AUTO_DIMMING : HarluneCommand {};
struct Harlune_SEND_TEST : HarluneCommand {};
struct Harlune_SEND_ACTUATOR_DRIVING_TEST : HarluneCommand {};
struct Harlune_SEND_ERROR_INFO_SEND : HarluneCommand {};
struct Harlune_SEND_LIFE_INFO_LOG : HarluneCommand {};
struct Harlune_SEND_UNIT_SERIAL_INFO : HarluneCommand {};
struct Harlune_SEND_VERSIONREAD : FrameOfSize<Harlune_BULK_SEND_HEAD, 58> {};

struct HarluneDownloadHead {
  Byte id;
  U24 length;  // of the whole frame
};
struct Harlune_SEND_DOWNLOAD : OpenFrame<HarluneDownloadHead> {};

// Answers

struct HarluneSingleCurrencyDeposit : HarluneAnswer {};
struct HarluneMultiCurrencyDeposit : HarluneAnswer {};

struct HarluneVersionAnswer : Structured<HarluneVersionAnswer> {
  Harlune_BULK_RECV_HEAD fixed;
  Bytes<1477 - sizeof fixed> versions;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.ifPresent(versions);
    wire.entries(data, Wire::kToEnd);
    if (fixed.status == 'O') wire.layout = fixed.subCode;
  }
};
