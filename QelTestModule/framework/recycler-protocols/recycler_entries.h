// Frames, lists and entries that the records of several recyclers share. Each model gives them its own names.
#pragma once

#include <algorithm>
#include <vector>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/wire.h"

struct RecyclerSendDataHead {
  Bytes<4> kept;
  Byte one;  // always 1
  Byte code;
  U16 length;  // of what follows the heads
};
struct RecyclerRecvDataHead {
  Bytes<14> kept;
  U16 length;  // of what follows the heads
};

// False for an answer that is a refusal, or that the secure channel has not opened yet: it tells no version.
inline bool tellsOfDevice(const TM_BULK_RECV_HEAD& head) { return head.id != 0xEE && head.status == 'O'; }

// A command or answer without lists. `size` is that of the whole frame.
template <class Head, class DataHead, std::size_t size>
struct RecyclerFrame {
  Head head;
  DataHead dataHead;
  Bytes<size - sizeof(Head) - sizeof(DataHead)> body;
};

// Downloads have no data head.
template <class Head>
struct RecyclerDownload : Structured<RecyclerDownload<Head>> {
  Head head;  // its length counts from `program` on
  Byte program;
  Bytes<3> mark;  // begins with 'T'
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(head, program, mark);
    wire.entries(data, std::max(head.length - 4, 0));
  }
};
template <class Head>
struct RecyclerDownloadAnswer {
  Head head;
  Bytes<4> rest;
};

// Most answers tell the state of the whole device, some behind `size` bytes of their own.
template <class DataHead, class Common>
struct RecyclerGenericAnswer : Structured<RecyclerGenericAnswer<DataHead, Common>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  Common common;
  void fields(Wire& wire) { wire(head, dataHead, common); }
};
template <class DataHead, std::size_t size, class Common>
struct RecyclerCommonAnswer : Structured<RecyclerCommonAnswer<DataHead, size, Common>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  Bytes<size> body;
  Common common;
  void fields(Wire& wire) { wire(head, dataHead, body, common); }
};

// A part of the log that the device writes for itself.
template <class DataHead>
struct RecyclerLogAnswer : Structured<RecyclerLogAnswer<DataHead>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.entries(log, dataHead.length);
  }
};

// The blocks of an operation log: type byte 1 asks for all of them, 2 for the first, 3 for the second and so on.
template <class... Block>
void operationLog(Wire& wire, Block&... block) {
  int type = 1;
  ((++type == wire.type || wire.type == 1 ? wire(block) : void()), ...);
}

// A registered note number.
struct RegisteredNumber : Structured<RegisteredNumber> {
  Byte length;  // of what follows it
  Bytes<2> kind;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(length, kind);
    wire.entries(data, std::max(length - 2, 0));
  }
};
template <class Head, class DataHead>
struct RegisterCommand : Structured<RegisterCommand<Head, DataHead>> {
  Head head;
  DataHead dataHead;
  Byte mode;
  U16 count;
  std::vector<RegisteredNumber> numbers;
  Bytes<10> rest;
  void fields(Wire& wire) {
    wire(head, dataHead, mode);
    wire.list(count, numbers);
    wire(rest);
  }
};
template <class Head, class DataHead>
struct RegisterAnswer : Structured<RegisterAnswer<Head, DataHead>> {
  Head head;
  DataHead dataHead;
  U16 count;
  std::vector<RegisteredNumber> numbers;
  U16 rest;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.list(count, numbers);
    wire(rest);
  }
};

// The numbers of the notes that the device has seen.
struct NoteNumber : Structured<NoteNumber> {
  U16 note;
  Byte length1;
  std::vector<Byte> text1;
  Byte length2;
  std::vector<Byte> text2;
  void fields(Wire& wire) {
    wire(note);
    wire.list(length1, text1, 20);
    wire.list(length2, text2, 20);
  }
};
template <class Head, class DataHead, int most>
struct NoteNumberAnswer : Structured<NoteNumberAnswer<Head, DataHead, most>> {
  Head head;
  DataHead dataHead;
  U16 count;
  std::vector<NoteNumber> numbers;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.list(count, numbers, most);
  }
};

// What the bill checker inside the recycler tells about one of its note tables.
template <int size>
struct CheckerTable : Structured<CheckerTable<size>> {
  U16 id;
  U16 length;  // of what follows it: `size` bytes, then the notes
  Bytes<size> version;
  std::vector<Bytes<24>> notes;
  void fields(Wire& wire) {
    wire(id, length, version);
    wire.entries(notes, std::clamp((length - size) / 24, 0, 256));
    wire.drop(std::max(length - size - 24 * static_cast<int>(notes.size()), 0));
  }
};
