// What a Tolvar, the unit that recognises notes in a sorting module, and the toolkit say to each other.
#pragma once

#include <algorithm>

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"
#include "QelTestModule/framework/validation-protocols/gorvix_family.h"

using Tolvar_CTRL_SEND_HEAD = Gorvix_CTRL_SEND_HEAD;
using Tolvar_CTRL_RECV_HEAD = Gorvix_CTRL_RECV_HEAD;
using Tolvar_BULK_SEND_HEAD = Gorvix_BULK_SEND_HEAD;
using Tolvar_BULK_SEND_DATA_HEAD = Gorvix_BULK_SEND_DATA_HEAD;
using Tolvar_BULK_RECV_HEAD = Gorvix_BULK_RECV_HEAD;
struct Tolvar_BULK_RECV_DATA_HEAD {
  Bytes<2> kept;
  U16 note;  // one byte later than the Gorvix has it
};
struct TolvarAnswer {
  Tolvar_BULK_RECV_HEAD head;
  Tolvar_BULK_RECV_DATA_HEAD dataHead;
};

// Control requests

struct Tolvar_CTRL_SEND_BULK : Tolvar_CTRL_SEND_HEAD {};
struct Tolvar_CTRL_SEND_RETRY : Tolvar_CTRL_SEND_HEAD {};
struct Tolvar_CTRL_SEND_REBOOT : Tolvar_CTRL_SEND_HEAD {};
struct Tolvar_CTRL_SEND_SENSORPOLL : Tolvar_CTRL_SEND_HEAD {};
struct Tolvar_CTRL_RECV_BULK : Tolvar_CTRL_RECV_HEAD {};
struct Tolvar_CTRL_RECV_RETRY : Tolvar_CTRL_RECV_HEAD {};
struct Tolvar_CTRL_RECV_REBOOT : Tolvar_CTRL_RECV_HEAD {};
struct Tolvar_CTRL_RECV_SENSORPOLL : Tolvar_CTRL_RECV_HEAD {};

// Commands

struct Tolvar_BULK_SEND_VERSION_READ : GorvixLongCommand<40> {};
struct Tolvar_BULK_SEND_EPDOWNLOAD : GorvixDownload {};
struct Tolvar_BULK_SEND_LOG_UPLOAD : GorvixCommand {};
struct Tolvar_BULK_SEND_OPERATING_IMAGEUPLOAD : GorvixCommand {};
struct Tolvar_BULK_SEND_SERIAL_NUMBER : GorvixLongCommand<40> {};
struct Tolvar_BULK_SEND_USB_RECONNECT : GorvixCommand {};

// Answers

struct Tolvar_DB_INFO : Bytes<10> {};

struct Tolvar_BULK_RECV_VERSION_READ : FrameOfSize<TolvarAnswer, 512> {};
struct Tolvar_BULK_RECV_EPDOWNLOAD : FrameOfSize<TolvarAnswer, 512> {};
struct Tolvar_BULK_RECV_OPERATING_IMAGEUPLOAD0 : FrameOfSize<TolvarAnswer, 512> {};
struct Tolvar_BULK_RECV_SERIAL_NUMBER : FrameOfSize<TolvarAnswer, 48> {};
struct Tolvar_BULK_RECV_USB_RECONNECT : FrameOfSize<TolvarAnswer, 512> {};

struct Tolvar_BULK_RECV_LOG_UPLOAD : Structured<Tolvar_BULK_RECV_LOG_UPLOAD> {
  TolvarAnswer fixed;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.head.status == 'O');
    const std::int64_t length = fixed.head.length;  // one too small to cover the heads is that of the log alone
    wire.entries(data, actionLogSize(length < kGorvixHeads ? length : length - kGorvixHeads));
  }
};

// The picture of a note

using Tolvar_IMAGE_BC_STATUS = Gorvix_IMAGE_BC_STATUS;
struct Tolvar_IMAGE_INFO_UPLOAD {
  U16 mark;  // goes into the head of an .sbc file
  Bytes<4> kept;
  U32 size1, size2;
  U16 width, height;  // of a plane
  Bytes<4> more;
};
struct Tolvar_IMAGE_ROI_INFO : Bytes<32> {};
struct Tolvar_BULK_RECV_OPERATING_IMAGEUPLOAD1_HEADER : Bytes<32> {};
struct Tolvar_IMAGE_SINGLE_INFO : Bytes<14> {};
struct Tolvar_IMAGE_SINGLE_UPLOAD {
  std::vector<Byte> image1, image2;
};

struct TolvarImageHead : TolvarAnswer {
  Tolvar_IMAGE_BC_STATUS status;
  Tolvar_IMAGE_INFO_UPLOAD info;
  Bytes<32> values;
  Tolvar_IMAGE_SINGLE_INFO single;
  Bytes<418> rest;

  bool hasImage() const { return head.status == 'O' && status.image == 'Y'; }
  Upload upload(std::vector<std::span<const Byte>> parts) const {
    return {dataHead.note, std::move(parts), static_cast<char>(status.image)};
  }
};
struct Tolvar_BULK_RECV_OPERATING_IMAGEUPLOAD1 : TwoImages<TolvarImageHead> {};
