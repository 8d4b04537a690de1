// What a Ventic coin dispenser and the toolkit say to each other.
#pragma once

#include <algorithm>
#include <array>

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"

struct VenticHeads {
  TM_BULK_RECV_HEAD head;
  Bytes<4> more;
};
struct VenticAnswer : VenticHeads {
  Byte foot;
};

struct Ventic_ERROR_HISTORY : Bytes<32> {};
struct Ventic_SENSOR_INFO : Bytes<12> {};

// Control requests

struct Ventic_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Ventic_CTRL_SEND_DATA_FLUSH : TM_CTRL_SEND_HEAD {};
struct Ventic_CTRL_SEND_DISABLE_RESET : TM_CTRL_SEND_HEAD {};
struct Ventic_CTRL_SEND_ENABLE_RESET : TM_CTRL_SEND_HEAD {};
struct Ventic_CTRL_SEND_SENSORPOLLING : TM_CTRL_SEND_HEAD {};
struct Ventic_CTRL_RECV_RETRY : FrameOfSize<TM_CTRL_RECV_HEAD, 15> {};
struct Ventic_CTRL_RECV_DATA_FLUSH : FrameOfSize<TM_CTRL_RECV_HEAD, 15> {};
struct Ventic_CTRL_RECV_DISABLE_RESET : FrameOfSize<TM_CTRL_RECV_HEAD, 15> {};
struct Ventic_CTRL_RECV_ENABLE_RESET : FrameOfSize<TM_CTRL_RECV_HEAD, 15> {};
struct Ventic_CTRL_RECV_SENSOR_POLLING : FrameOfSize<TM_CTRL_RECV_HEAD, 15> {};

// Commands

struct Ventic_SEND_COIN_DISPENSE : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_ERROR_INFO : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_HALF_SENSOR : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_LOAD_LIFETIME_INFO : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_CLEAR_LIFETIME_INFO : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_LOG_READ : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_CST_POSTION_MOVE : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_CST_PICKUP_INFO : FrameOfSize<PlainCommand, 17> {};
struct Ventic_SEND_INITIALIZE : FrameOfSize<PlainCommand, 18> {};
struct Ventic_SEND_CST_COIN_PICKUP : FrameOfSize<PlainCommand, 26> {};
struct Ventic_SEND_SET_CST_NUMBER : FrameOfSize<PlainCommand, 26> {};
struct Ventic_SEND_SET_INITIAL_INFO : FrameOfSize<PlainCommand, 26> {};
struct Ventic_SEND_VERSION_READ : FrameOfSize<PlainCommand, 30> {};
struct Ventic_SEND_EP_DOWNLOAD : MeasuredDownload {};

// Answers

struct Ventic_RECV_INITIALIZE : VenticAnswer {};
struct Ventic_RECV_COIN_DISPENSE : VenticAnswer {};
struct Ventic_RECV_HALF_SENSOR : VenticAnswer {};
struct Ventic_RECV_CLEAR_LIFETIME_INFO : VenticAnswer {};
struct Ventic_RECV_CST_POSTION_MOVE : VenticAnswer {};
struct Ventic_RECV_EP_DOWNLOAD : VenticAnswer {};
struct Ventic_RECV_VERSION_READ : FrameOfSize<VenticHeads, 34> {};
struct Ventic_RECV_CST_PICKUP_INFO : FrameOfSize<VenticHeads, 35> {};
struct Ventic_RECV_SET_CST_NUMBER : FrameOfSize<VenticHeads, 35> {};
struct Ventic_RECV_SET_INITIAL_INFO : FrameOfSize<VenticHeads, 35> {};
struct Ventic_RECV_LOAD_LIFETIME_INFO : FrameOfSize<VenticHeads, 46> {};
struct Ventic_RECV_CST_COIN_PICKUP : FrameOfSize<VenticHeads, 55> {};
struct Ventic_RECV_ERROR_INFO : VenticHeads {
  U32 value;
  std::array<Ventic_ERROR_HISTORY, 30> errors;
};

struct Ventic_RECV_LOG_READ : Structured<Ventic_RECV_LOG_READ> {
  VenticHeads fixed;
  std::vector<Byte> data;
  Byte foot;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(data, std::max(fixed.head.following + 7 - int{sizeof fixed + sizeof foot}, 0));
    wire(foot);
  }
};
