// What a Krellan sorting module and the toolkit say to each other.
#pragma once

#include <array>

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"

struct Krellan_SENSOR_INFO : Bytes<16> {};
struct Krellan_PASS_INFO : Bytes<8> {};
struct Krellan_BULK_RECV_SENDDATA {
  Krellan_SENSOR_INFO sensors;
  Krellan_PASS_INFO passes;
};
using KrellanAnswer = PlainAnswer<Krellan_BULK_RECV_SENDDATA>;

struct Krellan_UNIT_SERIAL_INFO : Bytes<18> {};
struct Krellan_ERROR_INFO : Bytes<32> {};

// Control requests

struct Krellan_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Krellan_CTRL_SEND_SENSORPOLLING : TM_CTRL_SEND_HEAD {};
struct Krellan_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Krellan_CTRL_RECV_SENSORPOLLING : FrameOfSize<TM_CTRL_RECV_HEAD, 28> {};

// Commands

struct Krellan_SEND_ENTRY_END : PlainCommand {};
struct Krellan_SEND_SCAN_START : PlainCommand {};
struct Krellan_SEND_DEPOSITOK : PlainCommand {};
struct Krellan_SEND_RETRACT : PlainCommand {};
struct Krellan_SEND_ACTIONLOG : PlainCommand {};
struct Krellan_SEND_ACCUMULATELOG : PlainCommand {};
struct Krellan_SEND_SENSORADJUST : PlainCommand {};
struct Krellan_SEND_TESTCOMMAND : PlainCommand {};
struct Krellan_SEND_UNKNOWN : PlainCommand {};
struct Krellan_SEND_SHUTTER : FrameOfSize<PlainCommand, 17> {};
struct Krellan_SEND_INITIALIZE : FrameOfSize<PlainCommand, 18> {};
struct Krellan_SEND_MODE_SET : FrameOfSize<PlainCommand, 18> {};
struct Krellan_SEND_ENTRY_START : FrameOfSize<PlainCommand, 18> {};
struct Krellan_SEND_EJECT : FrameOfSize<PlainCommand, 19> {};
struct Krellan_SEND_VERSIONREAD : FrameOfSize<PlainCommand, 43> {};
struct Krellan_SEND_SERIAL_NUMBER : FrameWith<PlainCommand, Krellan_UNIT_SERIAL_INFO> {};
struct Krellan_SEND_BINDOWNLOAD : UnsavedDownload {};

// Answers

struct Krellan_RECV_SHUTTER : KrellanAnswer {};
struct Krellan_RECV_ENTRY_START : KrellanAnswer {};
struct Krellan_RECV_MODE_SET : KrellanAnswer {};
struct Krellan_RECV_EJECT : KrellanAnswer {};
struct Krellan_RECV_DEPOSITOK : KrellanAnswer {};
struct Krellan_RECV_BINDOWNLOAD : KrellanAnswer {};
struct Krellan_RECV_ACCUMULATELOG_CLEAR : KrellanAnswer {};
struct Krellan_RECV_TESTCOMMAND : KrellanAnswer {};
struct Krellan_RECV_UNKNOWN : KrellanAnswer {};
struct Krellan_RECV_ENTRY_END : FrameOfSize<KrellanAnswer, 50> {};
struct Krellan_RECV_SCAN_START : FrameOfSize<KrellanAnswer, 50> {};
struct Krellan_RECV_RETRACT : FrameOfSize<KrellanAnswer, 50> {};
struct Krellan_RECV_INITIALIZE : FrameOfSize<KrellanAnswer, 51> {};
struct Krellan_RECV_VERSIONREAD : FrameOfSize<KrellanAnswer, 99> {};
struct Krellan_RECV_SENSORADJUST_DIMMING : FrameOfSize<KrellanAnswer, 128> {};
struct Krellan_RECV_SENSORADJUST_DAVALUE : FrameOfSize<KrellanAnswer, 82> {};
struct Krellan_RECV_SENSORADJUST_ADVALUE : FrameOfSize<KrellanAnswer, 320> {};
struct Krellan_RECV_SERIAL_NUMBER : FrameWith<KrellanAnswer, Krellan_UNIT_SERIAL_INFO> {};
struct Krellan_RECV_ACCUMULATELOG_READ_30_ERROR : FrameWith<KrellanAnswer, std::array<Krellan_ERROR_INFO, 30>> {};

struct Krellan_RECV_ACTIONLOG : Structured<Krellan_RECV_ACTIONLOG> {
  KrellanAnswer fixed;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(data, actionLogSize(fixed.head.following + 7 - int{sizeof fixed}));
  }
};
