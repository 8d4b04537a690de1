// What a Plonix cash dispenser and the toolkit say to each other. Most of its commands are control requests, and an
// error code of "40000" means that all is well.
//
// Only the heads and a few places are known, and no device has confirmed them. What follows the heads is a list of
// bytes that a client fills or reads.
#pragma once

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"

struct Plonix_CTRL_SEND_HEAD : TM_CTRL_SEND_HEAD {};
struct Plonix_CTRL_RECV_HEAD : TM_CTRL_RECV_HEAD {
  Bytes<5> error;
};
struct Plonix_BULK_RECV_HEAD {
  Bytes<9> kept;
  Bytes<5> error;
};

struct PlonixBulkCommand : Structured<PlonixBulkCommand> {
  std::vector<Byte> data;
  void fields(Wire& wire) { wire.entries(data, Wire::kToEnd); }
};
using PlonixBulkAnswer = OpenFrame<Plonix_BULK_RECV_HEAD>;

// Most control answers have a second error code; those that tell versions and the like have none.
struct PlonixControlAnswer : Structured<PlonixControlAnswer> {
  Plonix_CTRL_RECV_HEAD fixed;
  Bytes<26> more;
  Bytes<5> secondError;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.ifPresent(more, secondError);
    wire.entries(data, Wire::kToEnd);
  }
};
using PlonixOneErrorAnswer = OpenFrame<Plonix_CTRL_RECV_HEAD>;

struct Plonix_CTRL_RECV_DISPENSE_COMMAND : PlonixControlAnswer {};
struct Plonix_CTRL_RECV_CDU_COMMAND_UNIT_SERIAL : PlonixControlAnswer {};
struct Plonix_CTRL_RECV_TEST_COMMAND_AUTO_DIMMING : PlonixControlAnswer {};
struct Plonix_CTRL_RECV_TEST_COMMAND_AUTO_SENSOR : PlonixControlAnswer {};
struct Plonix_CTRL_RECV_TEST_COMMAND_AUTO_CALIBRATION : PlonixControlAnswer {};
struct Plonix_CTRL_RECV_COMMON_NOERR : PlonixOneErrorAnswer {};
struct Plonix_BULK_RECV_DISPENSE_COMMAND : PlonixBulkAnswer {};
