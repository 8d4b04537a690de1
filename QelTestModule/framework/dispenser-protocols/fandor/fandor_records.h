// The records of the serial dispensers Fandor and Ruskel. Each is a whole frame: the client fills head and tail, and
// the transport writes it as it is.
#pragma once

#include <vector>

#include "QelTestModule/framework/base/protocol/wire.h"

enum FandorLayout : int { kFandorRecords = 1, kRuskelRecords = 2 };

struct Fandor_COMM_HEADER {
  Byte start;
  U16 length;  // of command and data
};
struct Fandor_COMM_TAIL {
  Byte end, check;
};

template <class Data>
struct FandorFrameOf {
  Fandor_COMM_HEADER head;
  Byte command;
  Data data;
  Fandor_COMM_TAIL tail;
};
template <std::size_t size>
using FandorFrame = FandorFrameOf<Bytes<size - 6>>;
struct FandorBareFrame {
  Fandor_COMM_HEADER head;
  Byte command;
  Fandor_COMM_TAIL tail;
};

// As many entries as the data holds whole.
template <class Entry>
struct FandorListFrame : Structured<FandorListFrame<Entry>> {
  Fandor_COMM_HEADER head;
  Byte command;
  std::vector<Entry> data;
  Fandor_COMM_TAIL tail;

  void fields(Wire& wire) {
    constexpr int kSize = sizeof(Entry);
    wire(head);
    wire.require(head.length > 1);
    wire(command);
    wire.entries(data, (head.length - 1) / kSize);
    wire.drop((head.length - 1) % kSize);
    wire(tail);
  }
};

struct Fandor_SEND_READ_VERSION : FandorBareFrame {};
struct Fandor_SEND_READ_SENSOR : FandorBareFrame {};
struct Fandor_SEND_WIPE_CS13 : FandorBareFrame {};
struct Fandor_SEND_INITIALIZE : FandorFrame<7> {};
struct Fandor_SEND_LIFE_TEST : FandorFrame<7> {};
struct Fandor_SEND_TEST_MODE : FandorFrame<7> {};
struct Fandor_SEND_DISPENSE : FandorFrame<10> {};
struct Fandor_SEND_TEST_DISPENSE : FandorFrame<10> {};
struct Fandor_SEND_SET_CDU_INFORMATION : FandorFrame<10> {};
struct Fandor_SEND_SET_NOTE_INDEX : FandorFrame<10> {};
struct Fandor_SEND_SET_CDU_TYPE : FandorFrame<10> {};
struct Fandor_SEND_BIN_DOWNLOAD_START : FandorFrame<10> {};
struct Fandor_SEND_BIN_DOWNLOAD_DATA : FandorFrame<1034> {};
struct Fandor_SEND_BIN_DOWNLOAD_END : FandorFrame<12> {};
struct Ruskel_SEND_COMMON_DATA : FandorListFrame<Byte> {};

struct Fandor_SENSOR_INFO : Bytes<13> {};
struct Ruskel_SENSOR_INFO : Bytes<13> {};
struct Fandor_DISPENSE_CST_INFO : Bytes<13> {};
struct Fandor_TEST_MODE_DISPENSE_INFO : Bytes<2000> {};
struct Ruskel_TEST_MODE_DISPENSE_INFO : Bytes<2000> {};
struct Fandor_DISPENSE_SENSOR_INFO {
  U32 first, second;
  U16 third;
};

struct Fandor_RECV_INITIALIZE : FandorFrame<11> {};
struct Fandor_RECV_SET_CDU_INFORMATION : FandorFrame<11> {};
struct Fandor_RECV_SET_NOTE_INDEX : FandorFrame<11> {};
struct Fandor_RECV_SET_CDU_TYPE : FandorFrame<11> {};
struct Fandor_RECV_LIFE_TEST : FandorFrame<13> {};
struct Fandor_RECV_BIN_DOWNLOAD : FandorFrame<13> {};
struct Fandor_RECV_READ_SENSOR : FandorFrameOf<Fandor_SENSOR_INFO> {};
struct Ruskel_RECV_READ_SENSOR : FandorFrameOf<Ruskel_SENSOR_INFO> {};
struct Fandor_RECV_READ_VERSION : FandorFrame<24> {};
struct Fandor_RECV_DISPENSE : FandorFrame<63> {};
struct Fandor_RECV_TEST_MODE_DOUBLE_SENSOR1 : FandorFrame<86> {};
struct Fandor_RECV_TEST_MODE_DOUBLE_SENSOR2 : FandorFrame<86> {};
struct Ruskel_RECV_TEST_MODE_DOUBLE_SENSOR1 : FandorFrame<121> {};
struct Ruskel_RECV_TEST_MODE_DOUBLE_SENSOR2 : FandorFrame<121> {};
struct Fandor_RECV_TEST_MODE_DISPENSE_INFO : FandorFrameOf<Fandor_TEST_MODE_DISPENSE_INFO> {};
struct Ruskel_RECV_TEST_MODE_DISPENSE_INFO : FandorFrameOf<Ruskel_TEST_MODE_DISPENSE_INFO> {};
struct Fandor_RECV_TEST_MODE_DISPENSE_SENSOR_INFO : FandorListFrame<Fandor_DISPENSE_SENSOR_INFO> {};
struct Ruskel_RECV_TEST_MODE_DISPENSE_SENSOR_INFO : FandorFrame<16> {};
struct Fandor_RECV_TEST_MODE_SENSOR_LOG : FandorListFrame<Byte> {};
struct Ruskel_RECV_COMMON_DATA : FandorListFrame<Byte> {};

// A device may answer with three data bytes only. The tail then lies in `frame.data`, behind them.
struct Fandor_RECV_WIPE_CS13 : Structured<Fandor_RECV_WIPE_CS13> {
  static constexpr int kWhole = 63, kShort = 9;
  FandorFrame<kWhole> frame;

  void fields(Wire& wire) { wire.block(&frame, wire.reading() && wire.left() < kWhole ? kShort : kWhole); }
};
