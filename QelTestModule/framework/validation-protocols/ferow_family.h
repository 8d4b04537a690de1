// The frames that Ferow, Cobrin and Nadrin have in common: a command head of 8 bytes, answer heads of 12 and 4, and
// pictures and logs behind 512 bytes that describe them.
#pragma once

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/validation-protocols/checker_records.h"

struct Ferow_BULK_SEND_HEAD {
  Byte id;
  Byte program, database;  // of a download
  U24 length;              // of what follows the head
  U16 kept;
};
struct Ferow_BULK_RECV_HEAD {
  Byte id;
  Byte kind;
  Byte note;
  U24 length;     // of the whole answer
  U24 following;  // of what follows it
  Bytes<3> more;
};
struct Ferow_BULK_RECV_DATA_HEAD {
  Byte status;  // 'O': done
  Bytes<3> error;
};

struct FerowHeads {
  Ferow_BULK_RECV_HEAD head;
  Ferow_BULK_RECV_DATA_HEAD dataHead;

  Byte status() const { return dataHead.status; }
  Byte kind() const { return head.kind; }
  std::int64_t following() const { return head.following; }
};
// With a body; `size` is that of the whole frame.
template <std::size_t size>
struct FerowCommand {
  Ferow_BULK_SEND_HEAD head;
  Bytes<size - sizeof(Ferow_BULK_SEND_HEAD)> body;
};
template <std::size_t size>
struct FerowAnswer : FerowHeads {
  Bytes<size - sizeof(FerowHeads)> body;
};

struct FerowDownload : Structured<FerowDownload> {
  Ferow_BULK_SEND_HEAD head;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head);
    wire.entries(data, Wire::savedLength(head.length));
  }
};

// Pictures and logs

// Whether they follow only in a good answer.
enum class Gate { None, Status };
constexpr bool passes(Gate gate, Byte status) { return gate == Gate::None || status == 'O'; }

struct Ferow_IMAGE_INFO_UPLOAD {
  Bytes<6> kept;
  U32 imageSize, blockSize;
  Bytes<8> more;
};
struct FerowImageHead : FerowHeads {
  Ferow_IMAGE_INFO_UPLOAD info;
  U16 supplyNote;  // of a note that was moved to fill or empty a cassette
  Bytes<472> rest;
};

// The last `trailer` bytes of each block are no part of the picture.
template <Gate gate, std::size_t trailer>
struct FerowNote : Structured<FerowNote<gate, trailer>> {
  FerowImageHead fixed;
  ImageAndBlocks note;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(passes(gate, fixed.status()));
    wire.entries(note.image, fixed.info.imageSize);
    wire.blocks(note.serials, Wire::kToEnd, fixed.info.blockSize);
  }
  Upload upload() const { return {fixed.head.note, note.parts(trailer)}; }
  Upload uploadSupplied() const { return {fixed.supplyNote, note.parts(trailer)}; }
};

template <Gate gate, class Image = SerialImage>
struct FerowSerials : Structured<FerowSerials<gate, Image>> {
  FerowImageHead fixed;
  std::vector<Image> serials;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(passes(gate, fixed.status()));
    wire.entries(serials, Wire::kToEnd);
  }
  Upload upload() const { return {.parts = {bytesOf(serials)}}; }
};

struct Ferow_IMAGE_100_DPI_UPLOAD : Bytes<845'704> {};
struct FerowRecognitionImage {
  FerowImageHead fixed;
  Ferow_IMAGE_100_DPI_UPLOAD image;
  Upload upload() const { return {fixed.head.note, {image}}; }
};

template <Gate gate, int cap = 0x100000>
struct FerowLog : Structured<FerowLog<gate, cap>> {
  FerowAnswer<512> fixed;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(passes(gate, fixed.status()));
    wire.entries(log, std::min(fixed.head.length - int{sizeof fixed}, cap));
  }
  // A good answer without a log tells that the unit's is empty, a refusal tells nothing.
  Upload upload() const { return fixed.status() == 'O' || !log.empty() ? Upload{.parts = {log}} : Upload{}; }
};
