// The frames of dispensers, sorting and deposit modules: the common heads, four more bytes, and in answers a block
// that tells the state of the unit.
#pragma once

#include <cstddef>
#include <vector>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/wire.h"

struct PlainCommand {
  TM_BULK_SEND_HEAD head;
  Byte code;
  Bytes<3> more;
};

template <class SendData>
struct PlainAnswer {
  TM_BULK_RECV_HEAD head;
  Bytes<4> more;
  SendData sendData;
};

// Heads and what follows them. It is one block where both are.
template <class Heads, class Body>
struct FrameWith : Heads {
  Body body;
  void fields(Wire& wire) { wire(static_cast<Heads&>(*this), body); }
};
// `size` is that of the whole record.
template <class Heads, std::size_t size>
using FrameOfSize = FrameWith<Heads, Bytes<size - sizeof(Heads)>>;

// Heads, and bytes to the end.
template <class Heads>
struct OpenFrame : Structured<OpenFrame<Heads>> {
  Heads fixed;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(data, Wire::kToEnd);
  }
};

// A download whose head tells how much of it is read back.
struct MeasuredDownload : Structured<MeasuredDownload> {
  PlainCommand fixed;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(data, Wire::savedLength(fixed.head.length, 8));
  }
};

// A download that nobody saves: it is read back without its image.
struct UnsavedDownload : Structured<UnsavedDownload> {
  PlainCommand fixed;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(data, 0);
  }
};

// How much of an action log is read. A length that is less than the heads it should cover asks for the most, so that
// such an answer fails.
constexpr std::int64_t actionLogSize(std::int64_t told) {
  constexpr std::int64_t kLongest = 0x180000;
  return told < 0 || told > kLongest ? kLongest : told;
}
