// What a Ferow bill checker and the toolkit say to each other.
#pragma once

#include <algorithm>
#include <array>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/upload.h"

struct Ferow_BULK_SEND_HEAD {
  Byte id;
  Byte program, database;  // of a download
  U24 length;              // of what follows the head
  U16 kept;
};
struct Ferow_BULK_RECV_HEAD {
  Byte id;
  Byte kept;
  Byte note;
  U24 length;  // of the whole answer
  Bytes<6> more;
};
struct Ferow_BULK_RECV_DATA_HEAD {
  Byte status;
  Bytes<3> error;
};
struct Ferow_CTRL_SEND_HEAD : TM_CTRL_SEND_HEAD {};
struct Ferow_CTRL_RECV_HEAD : Bytes<15> {};

template <std::size_t size>
struct FerowCommand {
  Ferow_BULK_SEND_HEAD head;
  Bytes<size - sizeof(Ferow_BULK_SEND_HEAD)> body;
};
template <std::size_t size>
struct FerowAnswer {
  Ferow_BULK_RECV_HEAD head;
  Ferow_BULK_RECV_DATA_HEAD dataHead;
  Bytes<size - sizeof(Ferow_BULK_RECV_HEAD) - sizeof(Ferow_BULK_RECV_DATA_HEAD)> body;
};

// Commands

struct Ferow_BULK_SEND_IMAGEUPLOAD : Ferow_BULK_SEND_HEAD {};
struct Ferow_BULK_SEND_LOG_UPLOAD : Ferow_BULK_SEND_HEAD {};
struct Ferow_BULK_SEND_VERSION_READ : FerowCommand<32> {};
struct Ferow_BULK_SEND_USB_RECONNECT : FerowCommand<512> {};

struct Ferow_BULK_SEND_EPDOWNLOAD : Structured<Ferow_BULK_SEND_EPDOWNLOAD> {
  Ferow_BULK_SEND_HEAD head;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head);
    wire.entries(data, Wire::savedLength(head.length));
  }
};

// Answers

struct Ferow_DB_INFO : Bytes<10> {};
struct Ferow_BULK_RECV_EPDOWNLOAD : FerowAnswer<512> {};
struct Ferow_BULK_RECV_VERSION_READ : FerowAnswer<512> {};
struct Ferow_BULK_RECV_USB_RECONNECT : FerowAnswer<504> {};

struct Ferow_IMAGE_INFO_UPLOAD {
  Bytes<6> kept;
  U32 imageSize, blockSize;
  Bytes<8> more;
};
struct FerowImageHead {
  Ferow_BULK_RECV_HEAD head;
  Ferow_BULK_RECV_DATA_HEAD dataHead;
  Ferow_IMAGE_INFO_UPLOAD info;
  Bytes<474> rest;
};
struct Ferow_BULK_RECV_IMAGEUPLOAD0 : FerowImageHead {};

struct Ferow_IMAGE_SINGLE_UPLOAD {
  std::vector<Byte> image;
  std::vector<std::vector<Byte>> serials;  // of the note's serial number
};
struct Ferow_BULK_RECV_IMAGEUPLOAD1 : Structured<Ferow_BULK_RECV_IMAGEUPLOAD1> {
  FerowImageHead fixed;
  Ferow_IMAGE_SINGLE_UPLOAD note;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(note.image, fixed.info.imageSize);
    wire.blocks(note.serials, Wire::kToEnd, fixed.info.blockSize);
  }
  // The blocks without their trailer.
  Upload upload() const {
    constexpr std::size_t kTrailer = 376;
    Upload all{fixed.head.note, {note.image}};
    for (const auto& serial : note.serials)
      all.parts.push_back(std::span(serial).first(serial.size() - std::min(serial.size(), kTrailer)));
    return all;
  }
};

using Ferow_IMAGE_FULL_UPLOAD = std::vector<Bytes<41'216>>;
struct Ferow_BULK_RECV_IMAGEUPLOAD2 : Structured<Ferow_BULK_RECV_IMAGEUPLOAD2> {
  FerowImageHead fixed;
  Ferow_IMAGE_FULL_UPLOAD serials;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(serials, Wire::kToEnd);
  }
  Upload upload() const { return {.parts = {bytesOf(serials)}}; }
};

struct Ferow_IMAGE_100_DPI_UPLOAD : Bytes<845'704> {};
struct Ferow_BULK_RECV_IMAGEUPLOAD3 {
  FerowImageHead fixed;
  Ferow_IMAGE_100_DPI_UPLOAD image;
  Upload upload() const { return {fixed.head.note, {image}}; }
};

struct Ferow_BULK_RECV_LOG_UPLOAD : Structured<Ferow_BULK_RECV_LOG_UPLOAD> {
  FerowAnswer<512> fixed;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(fixed);
    wire.entries(log, std::min(fixed.head.length - int{sizeof fixed}, 0x100000));
  }
  Upload upload() const { return {.parts = {log}}; }
};
