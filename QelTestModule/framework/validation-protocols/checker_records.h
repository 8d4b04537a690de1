// What bill checkers of both families send alike: pictures of serial numbers, shading tables, results of sensor checks
// and memory dumps.
//
// The answers are templates over the heads in front of them. Heads tell `status()`, `kind()`, and with `following()`
// how many bytes of the answer follow its ninth.
#pragma once

#include <algorithm>
#include <array>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/upload.h"

struct SensorPollAnswer {
  TM_CTRL_RECV_HEAD head;
  Bytes<4> sensors;
};

// Pictures

struct SerialImage : Bytes<41'216> {};  // of a note's serial number

template <std::size_t planeSize>
struct TwoPlanes {
  Bytes<256> head;
  Bytes<planeSize> plane1, plane2;
};
using ChequeCodeImage = TwoPlanes<81'920>;  // at 200 dpi

struct ImageAndBlocks {
  std::vector<Byte> image;
  std::vector<std::vector<Byte>> serials;  // blocks of the note's serial number

  // The image, then each block without its last bytes.
  std::vector<std::span<const Byte>> parts(std::size_t trailer = 0) const {
    std::vector<std::span<const Byte>> all{image};
    for (const auto& serial : serials)
      all.push_back(std::span(serial).first(serial.size() - std::min(serial.size(), trailer)));
    return all;
  }
};

// Measurements

struct CisControl : Bytes<4256> {};
struct ShadingTable {
  std::array<CisControl, 10> controls;
  Bytes<1024> more;
};
struct CisLedControl : Bytes<3328> {};
struct SmallShadingTable {
  std::array<CisLedControl, 9> controls;
  Bytes<1024> more;
};
// One pair of tables travels; the length tells which.
template <class Heads>
struct ShadingAnswer : Structured<ShadingAnswer<Heads>>, Heads {
  std::array<ShadingTable, 2> tables;
  std::array<SmallShadingTable, 2> smallTables;
  void fields(Wire& wire) {
    wire(static_cast<Heads&>(*this));
    if (this->following() >= std::int64_t{sizeof tables}) {
      wire(tables);
    } else {
      wire(smallTables);
    }
  }
};

struct NoteCheck : Bytes<36> {};
template <class Heads>
struct NoteCheckAnswer : Structured<NoteCheckAnswer<Heads>>, Heads {
  U32 count;
  std::vector<NoteCheck> notes;
  void fields(Wire& wire) {
    wire(static_cast<Heads&>(*this));
    wire.list(count, notes);
  }
};

using SensorChannel = std::vector<U32>;  // three values, then the samples
template <class Heads>
struct SensorChannelsAnswer : Structured<SensorChannelsAnswer<Heads>>, Heads {
  static constexpr int kValues = 3;

  U32 channelCount, sampleCount;
  std::vector<SensorChannel> channels;
  void fields(Wire& wire) {
    wire(static_cast<Heads&>(*this), channelCount, sampleCount);
    wire.gate(this->status() == 'O' && sampleCount > 0);
    wire.blocks(channels, channelCount, kValues + sampleCount);
  }
};

template <class Heads>
struct MemoryDumpAnswer : Structured<MemoryDumpAnswer<Heads>>, Heads {
  std::vector<Byte> dump;
  void fields(Wire& wire) {
    constexpr std::int64_t kCountedHeads = sizeof(Heads) - 9;
    wire(static_cast<Heads&>(*this));
    wire.gate(this->status() == 'O');
    wire.entries(dump, std::max<std::int64_t>(this->following() - kCountedHeads, 0));
  }
};

// The last results of the four kinds of sensor check.
struct VerifyResult {
  Bytes<4> status;
  Bytes<6> data0;
  Bytes<18> data1;
  Bytes<6> data2;
  Bytes<30> data3;

  std::span<Byte> data(int kind) {
    const std::span<Byte> all[] = {data0, data1, data2, data3};
    return kind < std::ssize(all) ? all[kind] : std::span<Byte>();
  }
};
template <class Heads>
struct VerifyAnswer : Structured<VerifyAnswer<Heads>>, Heads {
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(static_cast<Heads&>(*this));
    wire.entries(data, std::ssize(VerifyResult().data(this->kind())));
  }
  void gatherInto(VerifyResult& result) const {
    if (this->kind() < result.status.size()) result.status[this->kind()] = this->status();
    std::ranges::copy(data, result.data(this->kind()).begin());
  }
};
