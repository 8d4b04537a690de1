// What a Gorvix bill checker and the toolkit say to each other.
#pragma once

#include <algorithm>
#include <array>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/upload.h"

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

// Control requests

struct Gorvix_CTRL_SEND_BULK : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_SEND_RETRY : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_SEND_REBOOT : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_SEND_SENSOR_POLLING : Gorvix_CTRL_SEND_HEAD {};
struct Gorvix_CTRL_RECV_BULK : Gorvix_CTRL_RECV_HEAD {};
struct Gorvix_CTRL_RECV_RETRY : Gorvix_CTRL_RECV_HEAD {};
struct Gorvix_CTRL_RECV_REBOOT : Gorvix_CTRL_RECV_HEAD {};
struct Gorvix_CTRL_RECV_SENSOR_POLLING {
  TM_CTRL_RECV_HEAD head;
  Bytes<4> sensors;
};

// Commands

struct Gorvix_BULK_SEND_AUTO_DIMMING : GorvixCommand {};
struct Gorvix_BULK_SEND_DD_SHADING : GorvixCommand {};
struct Gorvix_BULK_SEND_CIS_SHADING : GorvixCommand {};
struct Gorvix_BULK_SEND_DD_CALIBRATION : GorvixCommand {};
struct Gorvix_BULK_SEND_IMAGEUPLOAD : GorvixCommand {};
struct Gorvix_BULK_SEND_AFE_AGING_TEST : GorvixCommand {};
struct Gorvix_BULK_SEND_IMAGEUPLOAD_SUPPLY : GorvixCommand {};
struct Gorvix_BULK_SEND_CIS_SHADING_INFO : GorvixCommand {};
struct Gorvix_BULK_SEND_VERSION_READ : GorvixLongCommand<41> {};
struct Gorvix_BULK_SEND_DATA_WRITE : GorvixCommand {};
struct Gorvix_BULK_SEND_LOG_UPLOAD : GorvixCommand {};
struct Gorvix_BULK_SEND_MODE_SET : GorvixCommand {};
struct Gorvix_BULK_SEND_TIMER_START : GorvixCommand {};
struct Gorvix_BULK_SEND_OPERATING_IMAGEUPLOAD : GorvixCommand {};
struct Gorvix_BULK_SEND_NOTE_CHECK : GorvixCommand {};
struct Gorvix_BULK_SEND_TIMER_STOP : GorvixCommand {};
struct Gorvix_BULK_SEND_BC_READY : GorvixCommand {};
struct Gorvix_BULK_SEND_BC_STOP : GorvixCommand {};
struct Gorvix_BULK_SEND_GET_TIME : GorvixCommand {};
struct Gorvix_BULK_SEND_UNIT_SERIAL_INFO : GorvixLongCommand<40> {};
struct Gorvix_BULK_SEND_VERIFY_TEST : GorvixCommand {};
struct Gorvix_BULK_SEND_USB_RECONNECT : GorvixCommand {};
struct Gorvix_BULK_SEND_ENCODER_CHECK : GorvixCommand {};
struct Gorvix_BULK_SEND_FAN_MOTOR_CHECK : GorvixCommand {};
struct Gorvix_BULK_SEND_MEMORY_DUMP : GorvixLongCommand<24> {};
struct Gorvix_BULK_SEND_CIS_LED_ON : GorvixCommand {};
struct Gorvix_BULK_SEND_GET_MAX_IMAGE_SAVE : GorvixCommand {};
struct Gorvix_BULK_SEND_CIS_VERIFY : GorvixLongCommand<56> {};

struct GorvixDownload : Structured<GorvixDownload> {
  Gorvix_BULK_SEND_HEAD head;
  Gorvix_BULK_SEND_DATA_HEAD dataHead;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.entries(data, Wire::savedLength(head.length));
  }
};
struct Gorvix_BULK_SEND_EPDOWNLOAD : GorvixDownload {};
struct Gorvix_BULK_SEND_IMAGE_DOWNLOAD : GorvixDownload {};

// Answers of one size

struct Gorvix_BULK_RECV_AUTO_DIMMING : GorvixLongAnswer<217> {};
struct Gorvix_BULK_RECV_DD_SHADING : GorvixAnswer {};
struct Gorvix_BULK_RECV_CIS_SHADING : GorvixAnswer {};
struct Gorvix_BULK_RECV_EPDOWNLOAD : GorvixLongAnswer<512> {};
struct Gorvix_BULK_RECV_DD_CALIBRATION : GorvixAnswer {};
struct Gorvix_BULK_RECV_AFE_AGING_TEST : GorvixLongAnswer<26> {};
struct Gorvix_BULK_RECV_VERSION_READ : GorvixLongAnswer<186> {};
struct Gorvix_BULK_RECV_DATA_WRITE : GorvixAnswer {};
struct Gorvix_BULK_RECV_MODE_SET : GorvixAnswer {};
struct Gorvix_BULK_RECV_TIMER_START : GorvixAnswer {};
struct Gorvix_BULK_RECV_TIMER_STOP : GorvixAnswer {};
struct Gorvix_BULK_RECV_BC_READY : GorvixAnswer {};
struct Gorvix_BULK_RECV_BC_STOP : GorvixAnswer {};
struct Gorvix_BULK_RECV_GET_TIME : GorvixLongAnswer<28> {};
struct Gorvix_BULK_RECV_UNIT_SERIAL_INFO : GorvixLongAnswer<48> {};
struct Gorvix_BULK_RECV_USB_RECONNECT : GorvixLongAnswer<512> {};
struct Gorvix_BULK_RECV_ENCODER_CHECK : GorvixLongAnswer<8232> {};
struct Gorvix_BULK_RECV_FAN_MOTOR_CHECK : GorvixLongAnswer<26> {};
struct Gorvix_BULK_RECV_CIS_LED_ON : GorvixAnswer {};
struct Gorvix_BULK_RECV_GET_MAX_IMAGE_SAVE : GorvixLongAnswer<32> {};
struct Gorvix_BULK_RECV_IMAGE_DOWNLOAD : GorvixAnswer {};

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
struct Gorvix_IMAGE_BC_RESULT {
  Bytes<5> kept;
  Byte flag;  // not 0: the note is to be kept
  Bytes<26> more;
};
struct GorvixImageHead {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  Gorvix_IMAGE_INFO_UPLOAD info;
  Bytes<466> rest;
};
struct GorvixOperatingHead {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  Gorvix_IMAGE_BC_STATUS status;
  Gorvix_IMAGE_INFO_UPLOAD info;
  Gorvix_IMAGE_BC_RESULT result;
  Bytes<432> rest;

  bool hasImage() const { return head.status == 'O' && status.image == 'Y'; }
  Upload upload(std::vector<std::span<const Byte>> parts) const {
    return {dataHead.note, std::move(parts), static_cast<char>(status.image), result.flag != 0};
  }
};

struct GorvixSerialImage : Bytes<41'216> {};  // of a note's serial number
using Gorvix_IMAGE_FULL_UPLOAD = std::vector<GorvixSerialImage>;
struct Gorvix_IMAGE_SINGLE_UPLOAD {  // a cheque's code at 200 dpi
  Bytes<256> head;
  Bytes<81'920> plane1, plane2;
};
using Gorvix_IMAGE_100_DPI_UPLOAD = Gorvix_IMAGE_SINGLE_UPLOAD;
using Gorvix_IMAGE_FULL_UPLOAD2 = std::vector<Gorvix_IMAGE_SINGLE_UPLOAD>;

struct Gorvix_BULK_RECV_IMAGEUPLOAD0 : GorvixImageHead {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY0 : Structured<Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY0> {
  GorvixImageHead fixed;
  Bytes<520> more;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.head.status == 'O' && fixed.dataHead.kind == 1 && (fixed.dataHead.note & 0xFF) == 0);
    wire(more);
  }
};

struct GorvixImages : Structured<GorvixImages> {
  GorvixImageHead fixed;
  std::vector<Byte> image1, image2;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.head.status == 'O');
    wire.entries(image1, fixed.info.size1);
    wire.entries(image2, fixed.info.size2);
  }
  Upload upload() const { return {fixed.dataHead.note, {image1, image2}}; }
};
struct Gorvix_BULK_RECV_IMAGEUPLOAD1 : GorvixImages {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD3 : GorvixImages {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY1 : GorvixImages {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY3 : GorvixImages {};

// All pictures of one kind, as many as came.
template <class Image>
struct GorvixImageList : Structured<GorvixImageList<Image>> {
  GorvixImageHead fixed;
  std::vector<Image> images;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.head.status == 'O');
    wire.entries(images, Wire::kToEnd);
  }
  Upload upload() const { return {.parts = {bytesOf(images)}}; }
};
struct Gorvix_BULK_RECV_IMAGEUPLOAD2 : GorvixImageList<GorvixSerialImage> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_MICR_ALL : GorvixImageList<GorvixSerialImage> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY2 : GorvixImageList<GorvixSerialImage> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL : GorvixImageList<GorvixSerialImage> {};
struct Gorvix_BULK_RECV_IMAGEUPLOAD_MICR_ALL_200DPI : GorvixImageList<Gorvix_IMAGE_SINGLE_UPLOAD> {};

struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD0 : GorvixOperatingHead {};

struct GorvixOperatingImages : Structured<GorvixOperatingImages> {
  GorvixOperatingHead fixed;
  std::vector<Byte> image1, image2;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(image1, fixed.info.size1);
    wire.entries(image2, fixed.info.size2);
  }
  Upload upload() const { return fixed.upload({image1, image2}); }
};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD1 : GorvixOperatingImages {};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD3 : GorvixOperatingImages {};

struct GorvixOperatingSerial : Structured<GorvixOperatingSerial> {
  GorvixOperatingHead fixed;
  Gorvix_IMAGE_FULL_UPLOAD serial;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(serial, 1);
  }
  Upload upload() const { return fixed.upload({bytesOf(serial)}); }
};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD2 : GorvixOperatingSerial {};
struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_MICR_ALL : GorvixOperatingSerial {};

struct Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL
    : Structured<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL> {
  GorvixOperatingHead fixed;
  std::vector<Byte> image1, image2;
  Gorvix_IMAGE_FULL_UPLOAD serial;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(fixed.hasImage());
    wire.entries(image1, fixed.info.size1);
    // The second size counts the picture of the serial number too.
    wire.entries(image2, std::max<std::int64_t>(fixed.info.size2 - std::int64_t{sizeof(GorvixSerialImage)}, 0));
    wire.entries(serial, 1);
  }
  Upload upload() const { return fixed.upload({image1, image2}); }
  Upload uploadSerial() const { return fixed.upload({bytesOf(serial)}); }
};

// Tables, logs and dumps

struct Gorvix_CIS_CONTROL_INFO : Bytes<4256> {};
struct Gorvix_CIS_SHADING_INFO {
  std::array<Gorvix_CIS_CONTROL_INFO, 10> controls;
  Bytes<1024> more;
};
struct GorvixM_CIS_LED_CONTROL : Bytes<3328> {};
struct GorvixM_CIS_SHADING_INFO {
  std::array<GorvixM_CIS_LED_CONTROL, 9> controls;
  Bytes<1024> more;
};
// One pair of tables travels; the length tells which.
struct Gorvix_BULK_RECV_CIS_SHADING_INFO : Structured<Gorvix_BULK_RECV_CIS_SHADING_INFO> {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  std::array<Gorvix_CIS_SHADING_INFO, 2> tables;
  std::array<GorvixM_CIS_SHADING_INFO, 2> smallTables;
  void fields(Wire& wire) {
    wire(head, dataHead);
    if (head.length >= static_cast<int>(sizeof tables)) {
      wire(tables);
    } else {
      wire(smallTables);
    }
  }
};

struct Gorvix_NOTE_CHECK_INFO : Bytes<36> {};
struct Gorvix_BULK_RECV_NOTE_CHECK : Structured<Gorvix_BULK_RECV_NOTE_CHECK> {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  U32 count;
  std::vector<Gorvix_NOTE_CHECK_INFO> notes;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.list(count, notes);
  }
};

using Gorvix_VERIFY_DATA = std::vector<U32>;  // three values, then the samples of a channel
struct Gorvix_BULK_RECV_VERIFY_TEST : Structured<Gorvix_BULK_RECV_VERIFY_TEST> {
  static constexpr int kValues = 3;

  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  U32 channelCount, sampleCount;
  std::vector<Gorvix_VERIFY_DATA> channels;
  void fields(Wire& wire) {
    wire(head, dataHead, channelCount, sampleCount);
    wire.gate(head.status == 'O' && sampleCount > 0);
    wire.blocks(channels, channelCount, kValues + sampleCount);
  }
};

struct Gorvix_BULK_RECV_LOG_UPLOAD : Structured<Gorvix_BULK_RECV_LOG_UPLOAD> {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.gate(head.status == 'O');
    const std::int64_t length = head.length;
    wire.entries(log, std::min<std::int64_t>(length < kGorvixHeads ? length : length - kGorvixHeads, 0x180000));
  }
};
struct Gorvix_BULK_RECV_MEMORY_DUMP : Structured<Gorvix_BULK_RECV_MEMORY_DUMP> {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  std::vector<Byte> dump;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.gate(head.status == 'O');
    wire.entries(dump, std::max<std::int64_t>(head.length - kGorvixHeads, 0));
  }
};

// The last results of the four kinds of sensor check.
struct Gorvix_CIS_VERIFY_RESULT {
  Bytes<4> status;
  Bytes<6> data0;
  Bytes<18> data1;
  Bytes<6> data2;
  Bytes<30> data3;

  std::span<Byte> data(int kind) {
    const std::span<Byte> all[] = {data0, data1, data2, data3};
    return kind < 4 ? all[kind] : std::span<Byte>();
  }
};
struct Gorvix_BULK_RECV_CIS_VERIFY : Structured<Gorvix_BULK_RECV_CIS_VERIFY> {
  Gorvix_BULK_RECV_HEAD head;
  Gorvix_BULK_RECV_DATA_HEAD dataHead;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head, dataHead);
    Gorvix_CIS_VERIFY_RESULT result{};
    wire.entries(data, std::ssize(result.data(dataHead.kind)));
  }
};
