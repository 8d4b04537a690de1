// What a Yandro bill checker and the toolkit say to each other. No answer depends on its status.
#pragma once

#include <array>
#include <string_view>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/wire.h"

struct Yandro_BULK_SEND_HEAD : TM_BULK_SEND_HEAD {};
struct Yandro_BULK_RECV_HEAD {
  Bytes<10> kept;
  Byte status;     // 'O': done
  Bytes<4> error;  // "0000": none
  Bytes<6> more;
};
struct Yandro_CTRL_SEND_REBOOT : TM_CTRL_SEND_HEAD {};
struct Yandro_CTRL_RECV_REBOOT : TM_CTRL_RECV_HEAD {};

// `size` is that of the whole frame.
template <std::size_t size>
struct YandroCommand {
  Yandro_BULK_SEND_HEAD head;
  Bytes<size - sizeof(Yandro_BULK_SEND_HEAD)> body;
};
template <std::size_t size>
struct YandroAnswer {
  Yandro_BULK_RECV_HEAD head;
  Bytes<size - sizeof(Yandro_BULK_RECV_HEAD)> body;
};

// Commands

struct Yandro_SEND_UPLOAD : YandroCommand<512> {};
struct Yandro_SEND_SERIAL_NUMBER : YandroCommand<506> {};
struct Yandro_SEND_VERSIONREAD : YandroCommand<512> {};
struct Yandro_SEND_INITSET : YandroCommand<16> {};
struct Yandro_SEND_ENCODER_VERIFY : YandroCommand<16> {};

struct Yandro_SEND_DOWNLOAD : Structured<Yandro_SEND_DOWNLOAD> {
  Yandro_BULK_SEND_HEAD head;
  Byte program;
  Bytes<3> more;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head, program, more);
    wire.entries(data, Wire::kToEnd);
  }
};

// Answers of one size

struct Yandro_RECV_DOWNLOAD : Yandro_BULK_RECV_HEAD {};
struct Yandro_RECV_UPLOAD_RESULT : YandroAnswer<512> {};
struct Yandro_RECV_SERIAL_NUMBER : YandroAnswer<42> {};
struct Yandro_RECV_INITSET : YandroAnswer<24> {};

struct Yandro_RECV_VERSIONREAD : YandroAnswer<4096> {};
// Parts of its body.
struct Yandro_RECV_VERSIONREAD_DBINFO : Bytes<114> {};
struct Yandro_RECV_VERSIONREAD_DENOM_INFO : Bytes<480> {};
struct Yandro_RECV_VERSIONREAD_COUNTRY_INFO : Bytes<3> {};
struct Yandro_RECV_VERSIONREAD_NOTEINFO : Bytes<8> {};

struct Yandro_RECV_ENCODER_VERIFY {
  Yandro_BULK_RECV_HEAD head;
  Bytes<3> kept;
  std::array<U16, 2000> samples;
  Bytes<72> more;
};
struct Yandro_RECV_UPLOAD_TRANS_LOG {
  YandroAnswer<512> fixed;
  Bytes<0x200000> log;
};

// Pictures

// The planes of a note at 200 dpi, in the order in which they come. Their sizes stand in another.
struct YandroPlane {
  std::size_t sizePlace;
  std::string_view name;
};
inline constexpr auto kYandroPlanes = std::to_array<YandroPlane>({
    {0, "White_Front"},
    {1, "White_Back"},
    {4, "Red_Front"},
    {6, "Green_Front"},
    {8, "Blue_Front"},
    {2, "IR_Front"},
    {5, "Red_Back"},
    {7, "Green_Back"},
    {9, "Blue_Back"},
    {3, "IR_Back"},
    {10, "Yellow_Front"},
    {11, "Yellow_Back"},
    {12, "IRT_Front"},
    {13, "IRT_Back"},
    {14, "UV_Front"},
    {15, "UV_Back"},
});

struct YandroImageHead {
  Yandro_BULK_RECV_HEAD head;
  Byte note;
  Bytes<2> kept;
  Byte count;  // of notes
  Bytes<12> more;
  U32 size1, size2;  // of each note's first and second block
  Bytes<50> beforePlanes;
  std::array<U32, kYandroPlanes.size()> planeSizes;
  Bytes<353> rest;

  // One block for each note. Notes with empty blocks are a fault of the answer.
  void blocks(Wire& wire, std::vector<std::vector<Byte>>& list, std::int64_t size) const {
    wire.require(size > 0 || count == 0);
    wire.blocks(list, count, size);
  }
};
static_assert(sizeof(YandroImageHead) == 512);

struct Yandro_RECV_UPLOAD_50 : Structured<Yandro_RECV_UPLOAD_50> {
  YandroImageHead fixed;
  std::vector<std::vector<Byte>> blocks1, blocks2;
  void fields(Wire& wire) {
    wire(fixed);
    fixed.blocks(wire, blocks1, fixed.size1);
    fixed.blocks(wire, blocks2, fixed.size2);
  }
};

struct Yandro_RECV_UPLOAD_EACHNOTE : Structured<Yandro_RECV_UPLOAD_EACHNOTE> {
  static constexpr int kLargestPlane = 1'677'721;  // a larger one is taken as not sent
  using Planes = std::array<std::vector<Byte>, kYandroPlanes.size()>;

  YandroImageHead fixed;
  std::vector<std::vector<Byte>> blocks1;
  std::vector<Planes> notes;  // also in a cut answer a plane is whole, or empty

  void fields(Wire& wire) {
    wire(fixed);
    fixed.blocks(wire, blocks1, fixed.size1);
    if (wire.reading()) notes.resize(blocks1.size());
    for (Planes& planes : notes) {
      for (std::size_t i = 0; i < planes.size(); ++i) {
        const std::int64_t size = fixed.planeSizes[kYandroPlanes[i].sizePlace];
        if (size > kLargestPlane) continue;
        wire.require(size <= wire.left());
        wire.entries(planes[i], size);
      }
    }
  }
};
