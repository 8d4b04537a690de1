// What a Drosk sorting module and the toolkit say to each other.
#pragma once

#include <algorithm>
#include <array>

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"

// Layouts: the resolution of the scanner, as the version answer tells it.
constexpr int kDrosk200Dpi = 0, kDrosk300Dpi = 1;

struct Drosk_BULK_RECV_SENDDATA : Bytes<20> {};
using DroskAnswer = PlainAnswer<Drosk_BULK_RECV_SENDDATA>;

// Blocks of commands and answers

struct Drosk_IMAGE_INFO_IR : Bytes<188> {};
struct Drosk_IMAGE_INFO_TOTAL : Bytes<12> {};
struct Drosk_NOTE_INFO : Bytes<3> {};
struct Drosk_SENSOR_INFO : Bytes<16> {};
struct Drosk_SENSOR_PASS : Bytes<4> {};
struct Drosk_RECV_ACCUMULATELOG_OPINFO : Bytes<1196> {};
struct Drosk_RECV_ACCUMULATELOG_OPINFO_ERROR : Bytes<16> {};
struct Drosk_RECV_ACCUMULATELOG_LIFE1 : Bytes<128> {};
struct Drosk_RECV_VERSIONREAD_NOTE : Bytes<12> {};

struct DroskIndex {
  struct Table {
    Bytes<3> head;
    std::array<Drosk_NOTE_INFO, 320> notes;
  };
  Bytes<12> parameters;
  std::array<Table, 2> tables;
  Bytes<3> more;
  Byte micrFont;           // 0 E13B; CMC7 of 0x80 Chile, 0x81 Brazil, 0x82 Italy
  Byte micrMagnification;  // 1 once, else four times
};

template <std::size_t line>
struct DroskSensorShading {
  Bytes<32> head;
  std::array<Bytes<line>, 5> lines;
};
struct Drosk_SHADING_DATA_CIS : DroskSensorShading<1728> {};
struct Drosk_SHADING_DATA_CIS_300_DPI : DroskSensorShading<2592> {};

template <class Sensor>
struct DroskShading {
  U32 value;
  std::array<Sensor, 2> sensors;
};
struct Drosk_SHADING_DATA : DroskShading<Drosk_SHADING_DATA_CIS> {};
struct Drosk_SHADING_DATA_300_DPI : DroskShading<Drosk_SHADING_DATA_CIS_300_DPI> {};

// Control requests

struct Drosk_CTRL_SEND_RESET : TM_CTRL_SEND_HEAD {};
struct Drosk_CTRL_SEND_SENSORPOLLING : TM_CTRL_SEND_HEAD {};
struct Drosk_CTRL_RECV_RESET : FrameOfSize<TM_CTRL_RECV_HEAD, 64> {};
struct Drosk_CTRL_RECV_SENSORPOLLING : FrameOfSize<TM_CTRL_RECV_HEAD, 64> {};

// Commands

struct Drosk_SEND_INITIALIZE : FrameOfSize<PlainCommand, 64> {};
struct Drosk_SEND_DEPOSITREJECT : FrameOfSize<PlainCommand, 64> {};
struct Drosk_SEND_RETRACT : FrameOfSize<PlainCommand, 64> {};
struct Drosk_SEND_ACTIONLOG : FrameOfSize<PlainCommand, 64> {};
struct Drosk_SEND_ACCUMULATELOG : FrameOfSize<PlainCommand, 64> {};
struct Drosk_SEND_SENSORADJUST : FrameOfSize<PlainCommand, 64> {};
struct Drosk_SEND_TESTCOMMAND : FrameOfSize<PlainCommand, 64> {};
struct Drosk_SEND_DEPOSITOK : FrameOfSize<PlainCommand, 157> {};
struct Drosk_SEND_SHUTTEROPEN : FrameOfSize<PlainCommand, 511> {};
struct Drosk_SEND_SHUTTERCLOSE : FrameOfSize<PlainCommand, 511> {};
struct Drosk_SEND_DEPOSITSTART : FrameOfSize<PlainCommand, 511> {};
struct Drosk_SEND_SCANSTART : FrameOfSize<PlainCommand, 511> {};
struct Drosk_SEND_IMAGEREAD : FrameOfSize<PlainCommand, 511> {};
struct Drosk_SEND_MODESET : FrameOfSize<PlainCommand, 511> {};
struct Drosk_SEND_VERSIONREAD : FrameOfSize<PlainCommand, 511> {};
struct Drosk_SEND_BINDOWNLOAD : OpenFrame<PlainCommand> {};
struct Drosk_SEND_INDEXSET : PlainCommand {
  DroskIndex index;
  Bytes<89> rest;
};
struct Drosk_SEND_SHADING : FrameOfSize<PlainCommand, 34> {
  std::array<Drosk_SHADING_DATA_CIS, 2> sensors;
};
struct Drosk_SEND_SHADING_300_DPI : FrameOfSize<PlainCommand, 34> {
  std::array<Drosk_SHADING_DATA_CIS_300_DPI, 2> sensors;
};

// Answers

struct Drosk_RECV_INITIALIZE : FrameOfSize<DroskAnswer, 512> {};
struct Drosk_RECV_SHUTTEROPEN : FrameOfSize<DroskAnswer, 512> {};
struct Drosk_RECV_SHUTTERCLOSE : FrameOfSize<DroskAnswer, 512> {};
struct Drosk_RECV_DEPOSITREJECT : FrameOfSize<DroskAnswer, 512> {};
struct Drosk_RECV_DEPOSITOK : FrameOfSize<DroskAnswer, 512> {};
struct Drosk_RECV_RETRACT : FrameOfSize<DroskAnswer, 512> {};
struct Drosk_RECV_TESTCOMMAND : FrameOfSize<DroskAnswer, 512> {};
struct Drosk_RECV_MODESET : FrameOfSize<DroskAnswer, 110> {};
struct Drosk_RECV_SENSORADJUST_DIMMING : FrameWith<DroskAnswer, std::array<Bytes<64>, 5>> {};
struct Drosk_RECV_SENSORADJUST_DAVALUE : FrameOfSize<DroskAnswer, 180> {};
struct Drosk_RECV_SENSORADJUST_ADVALUE : FrameOfSize<DroskAnswer, 1132> {};
struct Drosk_RECV_BINDOWNLOAD : TM_BULK_RECV_HEAD {};
struct Drosk_RECV_INDEXSET : DroskAnswer {
  DroskIndex index;
  Bytes<106> rest;
};
struct Drosk_RECV_SHADING : DroskAnswer {
  Drosk_SHADING_DATA shading;
  Bytes<16> rest;
};
struct Drosk_RECV_SHADING_300_DPI : DroskAnswer {
  Drosk_SHADING_DATA_300_DPI shading;
  Bytes<16> rest;
};
struct Drosk_RECV_ACCUMULATELOG : DroskAnswer {
  U32 value;
  Drosk_RECV_ACCUMULATELOG_OPINFO operation;
  Drosk_RECV_ACCUMULATELOG_LIFE1 life;
  Bytes<656> rest;
};

constexpr std::int64_t kDroskLongest = 0xA00000;  // of a log, and of each part of an answer with pictures

struct Drosk_RECV_ACTIONLOG : Structured<Drosk_RECV_ACTIONLOG> {
  DroskAnswer fixed;
  U32 length;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed);
    wire.list(length, data, kDroskLongest);
  }
};

struct Drosk_RECV_VERSIONREAD : Structured<Drosk_RECV_VERSIONREAD> {
  DroskAnswer fixed;
  Bytes<41> versions;
  Bytes<10> logicVersion;
  Bytes<142> moreVersions;
  Byte count;
  Bytes<10> counted;
  U16 noteCount;
  Bytes<16> more;
  std::vector<Drosk_RECV_VERSIONREAD_NOTE> notes;
  int resolution() const { return textOf(logicVersion).starts_with("05") ? kDrosk300Dpi : kDrosk200Dpi; }
  void fields(Wire& wire) {
    wire(fixed, versions, logicVersion, moreVersions, count, counted, noteCount, more);
    if (wire.reading()) {
      count = std::min<Byte>(count, 10);
      noteCount = std::min<int>(noteCount, 600);
      if (fixed.head.status == 'O') wire.layout = resolution();
    }
    wire.entries(notes, noteCount);
  }
};

// Answers with the pictures of a note

// One of the two sizes in which the scanner makes planes, and how many a note has then.
struct DroskScan {
  int dpi, width, height, planes;
};

struct Drosk_IMAGE_INFO {
  Bytes<60> text;
  U32 value;
  U16 note_number;
  Bytes<15> more;
  U32 image_header_size;  // 0: the device sends none
  Bytes<8> beforePlanes;
  U32 image_width_200, image_height_200;  // of each plane, also at 300 dpi
  Bytes<2> beforeSmall;
  U16 image_width_50, image_height_50, image_count_50;
  Bytes<181> behindSmall;
  Byte result;  // all that a deposit start without a picture tells of this block
  Bytes<18> rest;
  Byte note_direction;  // 'A' to 'D'

  const DroskScan* scan() const;   // null for other sides
  std::int64_t planeSize() const;  // of sides that no answer can fill, just some size above kDroskLongest
  std::int64_t smallSize() const { return std::int64_t{image_width_50} * image_height_50 * image_count_50; }
};
static_assert(sizeof(Drosk_IMAGE_INFO) == 310);

struct DroskPictures {
  std::vector<Byte> image_header;    // in front of the 50-dpi data in their file; made up when none came
  std::vector<Byte> image_data_200;  // the planes, one after another
  std::vector<Byte> image_data_50;

  enum class Planes { Four, OfScan };  // four of whatever sides; or those of a DroskScan, else none
  void move(Wire& wire, const DroskAnswer& heads, const Drosk_IMAGE_INFO& info, Planes planes);
};

struct Drosk_RECV_DEPOSITSTART : Structured<Drosk_RECV_DEPOSITSTART> {
  DroskAnswer fixed;
  Bytes<11> more;
  Drosk_IMAGE_INFO info;
  Bytes<148> rest;
  DroskPictures pictures;
  bool hasImage() const { return fixed.more[3] == 2; }
  void fields(Wire& wire) {
    wire(fixed, more);
    if (!hasImage()) return wire(info.result);
    wire(info, rest);
    pictures.move(wire, fixed, info, DroskPictures::Planes::Four);
  }
};

struct Drosk_RECV_SCANSTART : Structured<Drosk_RECV_SCANSTART> {
  DroskAnswer fixed;
  Bytes<9> more;
  Drosk_IMAGE_INFO info;
  Bytes<148> rest;
  DroskPictures pictures;
  bool hasImage() const { return fixed.more[1] == 1; }
  void fields(Wire& wire) {
    wire(fixed, more);
    if (!hasImage()) return;
    wire(info, rest);
    pictures.move(wire, fixed, info, DroskPictures::Planes::OfScan);
  }
};

struct Drosk_RECV_IMAGEREAD : Structured<Drosk_RECV_IMAGEREAD> {
  DroskAnswer fixed;
  Drosk_IMAGE_INFO info;
  Bytes<157> rest;
  DroskPictures pictures;
  bool hasImage() const { return true; }
  void fields(Wire& wire) {
    wire(fixed, info, rest);
    pictures.move(wire, fixed, info, DroskPictures::Planes::Four);
  }
};
