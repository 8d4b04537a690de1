// What an Ostrel bill checker and the toolkit say to each other. No answer depends on its status.
#pragma once

#include <array>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/upload.h"

struct Ostrel_BULK_SEND_HEAD {
  Byte id;
  Byte type, option;  // of a download: its program, and 1
  U24 length;         // of what follows the head
};
struct Ostrel_BULK_RECV_HEAD {
  Bytes<6> kept;
  U24 length;  // of what follows the head
};
struct Ostrel_BULK_RECV_DATA_HEAD {  // only calibrations and the serial number have it
  Byte status;
  Bytes<6> error;
};

// `size` is that of the whole frame.
template <std::size_t size>
struct OstrelCommand {
  Ostrel_BULK_SEND_HEAD head;
  Bytes<size - sizeof(Ostrel_BULK_SEND_HEAD)> body;
};
template <std::size_t size>
struct OstrelAnswer {
  Ostrel_BULK_RECV_HEAD head;
  Bytes<size - sizeof(Ostrel_BULK_RECV_HEAD)> body;
};
template <std::size_t size>
struct OstrelAnswerWithStatus {
  Ostrel_BULK_RECV_HEAD head;
  Ostrel_BULK_RECV_DATA_HEAD dataHead;
  Bytes<size - sizeof(Ostrel_BULK_RECV_HEAD) - sizeof(Ostrel_BULK_RECV_DATA_HEAD)> body;
};

struct Ostrel_DENOM : Bytes<3> {};
struct Ostrel_AVAIL_DENOM : Bytes<4> {};
struct Ostrel_SENSOR : Bytes<16> {};
struct Ostrel_SHADING : Bytes<872> {};
struct Ostrel_DB_VER : Bytes<64> {};

// Control requests. Byte 1 of a good answer is 'P'.

struct Ostrel_CTRL_SEND_REBOOT : TM_CTRL_SEND_HEAD {};
struct Ostrel_CTRL_SEND_BUFFER_CLEAR : TM_CTRL_SEND_HEAD {};
struct Ostrel_CTRL_RECV_REBOOT : Bytes<15> {};
struct Ostrel_CTRL_RECV_BUFFER_CLEAR : Bytes<15> {};

// Commands

struct Ostrel_BULK_SEND_SHADING_CIS_SHADING : Ostrel_BULK_SEND_HEAD {};
struct Ostrel_BULK_SEND_SHADING_CIS_CALIBRATION : Ostrel_BULK_SEND_HEAD {};
struct Ostrel_BULK_SEND_SHADING_LED_ONTIME : OstrelCommand<512> {};
struct Ostrel_BULK_SEND_SHADING_BC_READY : Ostrel_BULK_SEND_HEAD {};
struct Ostrel_BULK_SEND_SHADING_DOUBLE_CALIBRATION : Ostrel_BULK_SEND_HEAD {};
struct Ostrel_BULK_SEND_SHADING_ENTRANCE_SENSOR : Ostrel_BULK_SEND_HEAD {};
struct Ostrel_BULK_SEND_SHADING_ENCODER_QC : Ostrel_BULK_SEND_HEAD {};
struct Ostrel_BULK_SEND_UPLOAD : Ostrel_BULK_SEND_HEAD {};
struct Ostrel_BULK_SEND_UNIT_SERIAL_NUMBER : OstrelCommand<30> {};
struct Ostrel_BULK_SEND_VERSION_READ : Ostrel_BULK_SEND_HEAD {};

struct Ostrel_BULK_SEND_DOWNLOAD : Structured<Ostrel_BULK_SEND_DOWNLOAD> {
  Ostrel_BULK_SEND_HEAD head;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head);
    wire.entries(data, Wire::savedLength(head.length));
  }
};

// Answers

struct Ostrel_BULK_RECV_SHADING_CIS_SHADING {
  Ostrel_BULK_RECV_HEAD head;
  Ostrel_BULK_RECV_DATA_HEAD dataHead;
  Bytes<4> kept;
  std::array<Ostrel_SHADING, 2> tables;
  Bytes<284> more;
};
struct Ostrel_BULK_RECV_SHADING_CIS_CALIBRATION : OstrelAnswerWithStatus<512> {};
struct Ostrel_BULK_RECV_SHADING_LED_ONTIME : OstrelAnswerWithStatus<512> {};
struct Ostrel_BULK_RECV_SHADING_BC_READY : OstrelAnswerWithStatus<512> {};
struct Ostrel_BULK_RECV_SHADING_DOUBLE_CALIBRATION : OstrelAnswerWithStatus<512> {};
struct Ostrel_BULK_RECV_SHADING_ENTRANCE_SENSOR : OstrelAnswerWithStatus<512> {};
struct Ostrel_BULK_RECV_SHADING_ENCODER_QC : OstrelAnswerWithStatus<512> {};
struct Ostrel_BULK_RECV_UNIT_SERIAL_NUMBER : OstrelAnswerWithStatus<40> {};
struct Ostrel_BULK_RECV_UPLOAD_SAMPLING_RESULT : OstrelAnswer<73> {};
struct Ostrel_BULK_RECV_VERSION_READ_MULTI : OstrelAnswer<2032> {};

struct Ostrel_BULK_RECV_DOWNLOAD {
  Ostrel_BULK_RECV_HEAD head;
  Byte result;  // 'P': taken, 'Q': refused
};

// The entries lie in place, not in a list, so that they can be read by their places in the answer.
struct Ostrel_BULK_RECV_VERSION_READ_SINGLE : Structured<Ostrel_BULK_RECV_VERSION_READ_SINGLE> {
  OstrelAnswer<115> fixed;
  Byte count;
  std::array<Ostrel_DENOM, 255> denominations;
  Bytes<17> more;
  void fields(Wire& wire) {
    wire(fixed, count);
    wire.first(count, denominations);
    wire(more);
  }
};

struct Ostrel_BULK_RECV_UPLOAD_CALIBRATION_DATA : Structured<Ostrel_BULK_RECV_UPLOAD_CALIBRATION_DATA> {
  Ostrel_BULK_RECV_HEAD head;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head);
    wire.require(head.length <= wire.left());  // half a calibration is none
    wire.entries(data, head.length);
  }
  Upload upload() const { return {.parts = {data}}; }
};

// Of each picture in an answer. A file holds it as it came.
struct OstrelImageFormat {
  Bytes<2> widthBytes, heightBytes;  // big-endian
  Byte planes, bits;

  std::int64_t width() const { return widthBytes[0] << 8 | widthBytes[1]; }
  std::int64_t height() const { return heightBytes[0] << 8 | heightBytes[1]; }
  std::int64_t size() const { return width() * height() * planes * bits / 8; }
  std::int64_t sizeOnWire() const { return width() * (height() + 6); }
};
struct OstrelImageHead {
  Ostrel_BULK_RECV_HEAD head;
  Byte count;  // of pictures
  Bytes<8> kept;
  U32 firstPartsSize;  // of all pictures together
  Bytes<4> more;
  OstrelImageFormat format;
  Bytes<480> rest;
};
static_assert(sizeof(OstrelImageHead) == 512);

// Each list has an entry for each picture, or none at all.
struct Ostrel_BULK_RECV_UPLOAD_SAMPLING_DATA : Structured<Ostrel_BULK_RECV_UPLOAD_SAMPLING_DATA> {
  OstrelImageHead fixed;
  std::vector<std::vector<Byte>> firstParts, images;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.count > 0);
    wire.blocks(firstParts, fixed.count, fixed.firstPartsSize / std::max<int>(fixed.count, 1));
    const std::int64_t size = fixed.format.size();
    wire.require(size <= fixed.format.sizeOnWire());
    wire.blocks(images, fixed.count, size > 0 ? fixed.format.sizeOnWire() : 0);
    if (wire.reading())
      for (auto& image : images) image.resize(static_cast<std::size_t>(size));
  }
};
