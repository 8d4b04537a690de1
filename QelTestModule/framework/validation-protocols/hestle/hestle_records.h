// What a Hestle bill checker and the toolkit say to each other.
#pragma once

#include <algorithm>
#include <array>

#include "QelTestModule/framework/validation-protocols/gorvix_family.h"

using Hestle_BULK_SEND_HEAD = Gorvix_BULK_SEND_HEAD;
using Hestle_BULK_SEND_DATA_HEAD = Gorvix_BULK_SEND_DATA_HEAD;
using Hestle_BULK_RECV_HEAD = Gorvix_BULK_RECV_HEAD;
using Hestle_BULK_RECV_DATA_HEAD = Gorvix_BULK_RECV_DATA_HEAD;
struct Hestle_BULK_OP_SEND_DATA_HEAD : Bytes<5> {};

struct Hestle_CTRL_SEND_REBOOT : TM_CTRL_SEND_HEAD {};
struct Hestle_CTRL_RECV_REBOOT : TM_CTRL_RECV_HEAD {};

// Commands

struct Hestle_BULK_SEND_EPDOWNLOAD : GorvixDownload {};
struct Hestle_BULK_SEND_IMAGEUPLOAD : GorvixCommand {};
struct Hestle_BULK_SEND_IMAGEUPLOAD_SUPPLY : GorvixCommand {};
struct Hestle_BULK_SEND_VERSION_READ : GorvixLongCommand<40> {};
struct Hestle_BULK_SEND_LOG_UPLOAD : GorvixCommand {};
struct Hestle_BULK_SEND_OPERATING_IMAGEUPLOAD {
  Hestle_BULK_SEND_HEAD head;
  Hestle_BULK_OP_SEND_DATA_HEAD dataHead;
};

// Answers

struct Hestle_DB_INFO : Bytes<10> {};
struct Hestle_BULK_RECV_EPDOWNLOAD : GorvixLongAnswer<512> {};
struct Hestle_BULK_RECV_VERSION_READ : GorvixLongAnswer<510> {};

struct Hestle_BULK_RECV_LOG_UPLOAD : Structured<Hestle_BULK_RECV_LOG_UPLOAD> {
  Hestle_BULK_RECV_HEAD head;
  Hestle_BULK_RECV_DATA_HEAD dataHead;
  U32 size;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(head, dataHead, size);
    wire.gate(head.status == 'O');
    wire.entries(log, std::min<std::int64_t>(size, 0x200000));
  }
  Upload upload() const { return head.status == 'O' ? Upload{.parts = {log}} : Upload{}; }
};

// Stored pictures

using Hestle_IMAGE_INFO_UPLOAD = Gorvix_IMAGE_INFO_UPLOAD;
using Hestle_IMAGE_FULL_UPLOAD = SerialImage;
using Hestle_IMAGE_100_DPI_UPLOAD = ImageAndBlocks;

// Of the note's number only the low byte counts.
struct HestleImageHead : GorvixImageHead {
  Upload upload(std::vector<std::span<const Byte>> parts) const { return {dataHead.note & 0xFF, std::move(parts)}; }
};
struct HestleSupplyHead : GorvixImageHead {
  Upload upload(std::vector<std::span<const Byte>> parts) const { return {supplyNote, std::move(parts)}; }
};

// A note as the unit reads its serial number.
template <class Head>
struct HestleRecognitionImage : Structured<HestleRecognitionImage<Head>> {
  Head fixed;
  Hestle_IMAGE_100_DPI_UPLOAD note;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(note.image, fixed.info.size1);
    wire.blocks(note.serials, Wire::kToEnd, fixed.info.size2);
  }
  Upload upload() const { return fixed.upload(note.parts()); }
};

struct Hestle_BULK_RECV_IMAGEUPLOAD0 : HestleImageHead {};
struct Hestle_BULK_RECV_IMAGEUPLOAD1 : TwoImages<HestleImageHead> {};
struct Hestle_BULK_RECV_IMAGEUPLOAD2 : ImageList<HestleImageHead> {};
struct Hestle_BULK_RECV_IMAGEUPLOAD3 : HestleRecognitionImage<HestleImageHead> {};
struct Hestle_BULK_RECV_IMAGEUPLOAD_MICR_ALL : ImageList<HestleImageHead> {};

struct Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY0 : Structured<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY0> {
  HestleImageHead fixed;
  Bytes<520> more;  // never read
  void fields(Wire& wire) { wire(fixed); }
};
struct Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY1 : TwoImages<HestleSupplyHead> {};
struct Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY2 : ImageList<HestleImageHead> {};
struct Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY3 : HestleRecognitionImage<HestleImageHead> {};
struct Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL : ImageList<HestleImageHead> {};

// Pictures of the running operation

// The JPEG pictures of a note, in the order of their sizes.
struct HestlePlane {
  enum Place {
    WhiteTop,
    WhiteBottom,
    IRTop,
    IRBottom,
    ColorTop,
    ColorBottom,
    RedTop,
    RedBottom,
    GreenTop,
    GreenBottom
  };
  static constexpr std::size_t kCount = GreenBottom + 1;
};

using Hestle_IMAGE_BC_STATUS = Gorvix_IMAGE_BC_STATUS;
struct Hestle_IMAGE_JPEG_INFO {
  std::array<U32, HestlePlane::kCount> sizes;
  std::array<U32, 10> more;
};
struct Hestle_IMAGE_ROL_INFO {
  std::array<std::array<U16, 8>, 2> regions;  // of interest
};
struct Hestle_IMAGE_BC_RESULT {
  Hestle_IMAGE_BC_STATUS status;
  Bytes<3> kept;
  Byte flag;
  Bytes<10> more;
  Hestle_IMAGE_JPEG_INFO jpeg;
  Hestle_IMAGE_ROL_INFO rol;
  Bytes<220> rest;
};
using HestleOperatingHead = OperatingHead<Hestle_IMAGE_BC_RESULT>;

struct Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD0 : HestleOperatingHead {};
struct Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD1 : TwoImages<HestleOperatingHead> {};
struct Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD2 : ImageList<HestleOperatingHead> {};
struct Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD3 : HestleRecognitionImage<HestleOperatingHead> {};
struct Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_MICR_ALL : ImageList<HestleOperatingHead> {};

struct Hestle_IMAGE_SINGLE_UPLOAD {
  std::vector<Byte> image1, image2;
};
struct Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL
    : Structured<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL> {
  HestleOperatingHead fixed;
  Hestle_IMAGE_SINGLE_UPLOAD note;
  std::vector<Hestle_IMAGE_FULL_UPLOAD> serials;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(note.image1, fixed.info.size1);
    wire.entries(note.image2, 1'372'800);  // whatever its size says
    wire.entries(serials, Wire::kToEnd);
  }
  Upload upload() const { return fixed.upload({note.image1, note.image2}); }
  Upload uploadSerials() const { return fixed.upload({bytesOf(serials)}); }
};

struct Hestle_IMAGE_JPEG_UPLOAD {
  std::vector<Byte> image;
  std::array<std::vector<Byte>, HestlePlane::kCount> planes;
};
// The unit has three sets of planes, each with an order of its own on the wire. Which sizes are 0 tells the set.
struct Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_JPEG : Structured<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_JPEG> {
  HestleOperatingHead fixed;
  Hestle_IMAGE_JPEG_UPLOAD note;
  void fields(Wire& wire) {
    using enum HestlePlane::Place;
    const auto& sizes = fixed.result.jpeg.sizes;
    const auto absent = [&](auto... plane) { return wire.reading() && ((sizes[plane] == 0) && ...); };
    const auto planes = [&](auto... plane) { (wire.entries(note.planes[plane], sizes[plane]), ...); };

    wire(fixed);
    wire.gate(fixed.hasImage());
    if (absent(WhiteTop, WhiteBottom, ColorTop, ColorBottom, RedTop, RedBottom)) {
      wire.entries(note.image, fixed.info.size1);
      planes(GreenTop, GreenBottom, IRTop, IRBottom);
    } else if (absent(WhiteTop, WhiteBottom, RedTop, RedBottom, GreenTop, GreenBottom)) {
      planes(ColorTop, ColorBottom, IRTop, IRBottom);
    } else {
      wire.entries(note.image, fixed.info.size1);
      planes(WhiteTop, WhiteBottom, IRTop, IRBottom, ColorTop, ColorBottom, RedTop, RedBottom, GreenTop, GreenBottom);
    }
  }
};
