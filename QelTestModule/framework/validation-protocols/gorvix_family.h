// The frames that Gorvix, Hestle and Tolvar have in common: the common command head, an answer head of 20 bytes, and
// pictures behind 512 bytes that describe them.
#pragma once

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/validation-protocols/checker_records.h"

struct Gorvix_BULK_SEND_HEAD : TM_BULK_SEND_HEAD {};
struct Gorvix_BULK_SEND_DATA_HEAD {
  Byte option;
  U16 value;
  Byte more;
};
struct Gorvix_BULK_RECV_HEAD {
  Bytes<5> kept;
  U32 length;  // of what follows it
  Byte more;
  Byte status;  // 'O': done
  Bytes<6> error;
  Bytes<3> rest;
};
struct Gorvix_BULK_RECV_DATA_HEAD {
  Byte kind;
  U16 note;
  Byte more;
};
struct Gorvix_CTRL_SEND_HEAD : TM_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_RECV_HEAD {
  TM_CTRL_RECV_HEAD head;
  Bytes<61> data;
};
constexpr int kGorvixHeads = 15;  // what a length counts before the data

struct GorvixCommand {
  Gorvix_BULK_SEND_HEAD head;
  Gorvix_BULK_SEND_DATA_HEAD dataHead;
};
struct GorvixAnswer {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;

  Byte status() const { return head.status; }
  Byte kind() const { return dataHead.kind; }
  std::int64_t following() const { return head.length; }
};
// With a body; `size` is that of the whole frame.
template <std::size_t size>
struct GorvixLongCommand : GorvixCommand {
  Bytes<size - sizeof(GorvixCommand)> body;
};
template <std::size_t size>
struct GorvixLongAnswer : GorvixAnswer {
  Bytes<size - sizeof(GorvixAnswer)> body;
};

struct GorvixDownload : Structured<GorvixDownload> {
  Gorvix_BULK_SEND_HEAD head;
  Gorvix_BULK_SEND_DATA_HEAD dataHead;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.entries(data, Wire::savedLength(head.length));
  }
};

// Pictures. The first 512 bytes have two forms: one for stored pictures, one for those of the running operation.

struct Gorvix_IMAGE_INFO_UPLOAD {
  Bytes<6> kept;
  U32 size1, size2;
  Bytes<8> more;
};
struct Gorvix_IMAGE_BC_STATUS {
  Byte kept;
  Byte image;  // 'Y': there is one, 'N': none, 'O': overwritten
};

struct GorvixImageHead {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  Gorvix_IMAGE_INFO_UPLOAD info;
  U16 supplyNote;  // of a note that was moved to fill or empty a cassette
  Bytes<464> rest;

  bool hasImage() const { return head.status == 'O'; }
  Upload upload(std::vector<std::span<const Byte>> parts) const { return {dataHead.note, std::move(parts)}; }
};

// `Result` is what the checker found; its `flag` is not 0 when the note is to be kept.
template <class Result>
struct OperatingHead {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  Gorvix_IMAGE_BC_STATUS status;
  Gorvix_IMAGE_INFO_UPLOAD info;
  Result result;
  Bytes<464 - sizeof(Result)> rest;

  bool hasImage() const { return head.status == 'O' && status.image == 'Y'; }
  Upload upload(std::vector<std::span<const Byte>> parts) const {
    return {dataHead.note, std::move(parts), static_cast<char>(status.image), result.flag != 0};
  }
};

template <class Head>
struct TwoImages : Structured<TwoImages<Head>> {
  Head fixed;
  std::vector<Byte> image1, image2;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(image1, fixed.info.size1);
    wire.entries(image2, fixed.info.size2);
  }
  Upload upload() const { return fixed.upload({image1, image2}); }
};

// All pictures of one kind, as many as came. They are of no single note.
template <class Head, class Image = SerialImage>
struct ImageList : Structured<ImageList<Head, Image>> {
  Head fixed;
  std::vector<Image> images;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(images, Wire::kToEnd);
  }
  Upload upload() const {
    Upload all = fixed.upload({bytesOf(images)});
    all.note = -1;
    return all;
  }
};
