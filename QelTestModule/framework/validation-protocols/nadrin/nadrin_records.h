// What a Nadrin bill checker and the toolkit say to each other. No answer depends on its status, and pictures have
// fixed sizes.
#pragma once

#include "QelTestModule/framework/validation-protocols/ferow_family.h"

using Nadrin_BULK_SEND_HEAD = Ferow_BULK_SEND_HEAD;
using Nadrin_BULK_RECV_HEAD = Ferow_BULK_RECV_HEAD;
using Nadrin_BULK_RECV_DATA_HEAD = Ferow_BULK_RECV_DATA_HEAD;

// Commands

struct Nadrin_BULK_SEND_EPDOWNLOAD : FerowDownload {};
struct Nadrin_BULK_SEND_IMAGEUPLOAD : Nadrin_BULK_SEND_HEAD {};
struct Nadrin_BULK_SEND_IMAGEUPLOAD_SUPPLY : Nadrin_BULK_SEND_HEAD {};
struct Nadrin_BULK_SEND_VERSION_READ : FerowCommand<32> {};
struct Nadrin_BULK_SEND_LOG_UPLOAD : Nadrin_BULK_SEND_HEAD {};

// Answers

using Nadrin_IMAGE_INFO_UPLOAD = Ferow_IMAGE_INFO_UPLOAD;
using Nadrin_IMAGE_100_DPI_UPLOAD = Ferow_IMAGE_100_DPI_UPLOAD;
struct Nadrin_IMAGE_SINGLE_UPLOAD {
  Bytes<136'072> image;
  std::vector<Bytes<88'704>> serials;  // blocks of the note's serial number
};

struct NadrinNote : Structured<NadrinNote> {
  FerowImageHead fixed;
  Nadrin_IMAGE_SINGLE_UPLOAD note;
  void fields(Wire& wire) {
    wire(fixed, note.image);
    wire.entries(note.serials, Wire::kToEnd);
  }
  Upload upload() const { return {fixed.head.note, {note.image, bytesOf(note.serials)}}; }
  Upload uploadSupplied() const { return {fixed.supplyNote, upload().parts}; }
};

struct Nadrin_BULK_RECV_EPDOWNLOAD : FerowAnswer<520> {};
struct Nadrin_BULK_RECV_VERSION_READ : FerowAnswer<512> {};
struct Nadrin_BULK_RECV_IMAGEUPLOAD0 : FerowImageHead {};
struct Nadrin_BULK_RECV_IMAGEUPLOAD1 : NadrinNote {};
struct Nadrin_BULK_RECV_IMAGEUPLOAD2 : FerowSerials<Gate::None> {};
struct Nadrin_BULK_RECV_IMAGEUPLOAD3 : FerowRecognitionImage {};
struct Nadrin_BULK_RECV_IMAGEUPLOAD_SUPPLY0 {
  FerowImageHead fixed;
  Bytes<520> more;
};
struct Nadrin_BULK_RECV_IMAGEUPLOAD_SUPPLY1 : NadrinNote {};
struct Nadrin_BULK_RECV_LOG_UPLOAD : FerowLog<Gate::None> {};
