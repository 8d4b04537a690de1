// The frames that Cobrin, Ferow, Hestle, Gorvix and Tolvar exchange over a serial line. Headers and footers travel as
// the caller has filled them: nothing here knows their marks, lengths or check values.
//
// serial_models.h gives each record its model's name.
#pragma once

#include <algorithm>
#include <numeric>

#include "QelTestModule/framework/base/protocol/wire.h"

namespace serial_frames {

struct Header : Bytes<3> {};
struct CommandHeader : Bytes<1> {};
struct ReplyHeader : Bytes<5> {};
struct Footer : Bytes<2> {};

struct CommandHeads {
  Header header;
  CommandHeader dataHeader;
};
struct ReplyHeads {
  Header header;
  ReplyHeader dataHeader;
};

// `size` is that of the whole frame.
template <class Heads, std::size_t size>
struct Frame : Heads {
  Bytes<size - sizeof(Heads) - sizeof(Footer)> body;
  Footer footer;
};
template <std::size_t size>
using Command = Frame<CommandHeads, size>;
template <std::size_t size>
using Reply = Frame<ReplyHeads, size>;

struct AnyCommand {
  Header header;
  std::vector<Byte> data;
  Footer footer;
};

enum class Form { Short, Long };

// The reply at the end of a run of notes

struct NoteResult : Bytes<34> {};
struct NoteResults : Structured<NoteResults> {
  U16 kept;
  U16 length;  // of the list, in bytes
  std::vector<NoteResult> notes;
  void fields(Wire& wire) {
    wire(kept, length);
    wire.entries(notes, length / int{sizeof(NoteResult)});
  }
};
struct CalibrationStatus : Bytes<1> {};

template <Form form>
struct StopReply : Structured<StopReply<form>>, ReplyHeads {
  Byte value;
  std::array<U16, 3> values;
  NoteResults results;
  CalibrationStatus calibration;
  Bytes<3> more;  // in the long form only
  Footer footer;
  void fields(Wire& wire) {
    wire(header, dataHeader, value, values, results, calibration);
    if (form == Form::Long) wire(more);
    wire(footer);
  }
};

// Versions

struct Currency : Bytes<24> {};
template <Form form>
struct Database : Structured<Database<form>> {
  static constexpr int kCounted = 16;  // what the length counts before the list, in both forms

  U16 kept;
  U16 length;
  Bytes<form == Form::Long ? 18 : 16> about;
  std::vector<Currency> currencies;
  void fields(Wire& wire) {
    wire(kept, length, about);
    wire.require(length >= kCounted);
    wire.entries(currencies, (length - kCounted) / int{sizeof(Currency)});
  }
};
template <Form form>
struct VersionReply : Structured<VersionReply<form>>, ReplyHeads {
  Bytes<form == Form::Long ? 21 : 15> versions;
  Byte count;
  std::vector<Database<form>> databases;
  Bytes<form == Form::Long ? 49 : 29> more;
  Footer footer;
  void fields(Wire& wire) {
    wire(header, dataHeader, versions);
    wire.list(count, databases);
    wire(more, footer);
  }
};

// Serial numbers of forged notes, and numbers of cheques. The length of an element counts what follows it, and decides
// how much is read; written is all that the element holds.

struct ForgedNumber : Structured<ForgedNumber> {
  Byte length;
  Bytes<2> values;
  std::vector<Byte> number;
  void fields(Wire& wire) {
    wire(length);
    wire.first(wire.reading() ? length : std::ssize(values), values);
    wire.entries(number, std::max(length - int{sizeof values}, 0));
  }
};
struct ChequeNumber : Structured<ChequeNumber> {
  Byte length;
  Bytes<4> values;
  std::vector<Byte> number;
  U16 trailer;
  void fields(Wire& wire) {
    const auto numberSize = [this] { return length - int{sizeof values + sizeof trailer}; };
    wire(length);
    wire.first(wire.reading() ? length : std::ssize(values), values);
    if (wire.reading() && numberSize() < 0) return;
    wire.entries(number, numberSize());
    wire(trailer);
  }
};

template <class Number, int cap>
struct Numbers : Structured<Numbers<Number, cap>> {
  U16 count;
  std::vector<Number> numbers;
  Bytes<2> trailer;
  void fields(Wire& wire) {
    wire.list(count, numbers, cap);
    wire(trailer);
  }
};
using ForgedNumbers = Numbers<ForgedNumber, 200>;
using ChequeNumbers = Numbers<ChequeNumber, 4>;

// A command has its numbers in mode 0 only, a reply always.
struct ForgedNumbersCommand : Structured<ForgedNumbersCommand>, CommandHeads {
  Byte mode;
  ForgedNumbers block;
  Bytes<4> more;
  Footer footer;
  void fields(Wire& wire) {
    wire(header, dataHeader, mode);
    if (mode == 0) wire(block);
    wire(more, footer);
  }
};
struct ChequeNumbersCommand : Structured<ChequeNumbersCommand>, CommandHeads {
  Byte mode;
  ChequeNumbers block;
  Byte behindBlock;
  Bytes<3> more;
  Footer footer;
  void fields(Wire& wire) {
    wire(header, dataHeader, mode);
    if (mode == 0) wire(block, behindBlock);
    wire(more, footer);
  }
};
template <class Block>
struct NumbersReply : Structured<NumbersReply<Block>>, ReplyHeads {
  Byte mode;
  Block block;
  Bytes<4> more;
  Footer footer;
  void fields(Wire& wire) { wire(header, dataHeader, mode, block, more, footer); }
};

// The denominations of a payout

struct Denomination : Bytes<3> {};
// Unlike in other lists, the count decides how many are written.
struct Denominations : Structured<Denominations> {
  U16 count;
  std::vector<Denomination> entries;

  std::span<Byte> counted() {
    return {reinterpret_cast<Byte*>(entries.data()),
            std::min<std::size_t>(count, entries.size()) * sizeof(Denomination)};
  }
  void fields(Wire& wire) {
    if (wire.reading()) return wire.list(count, entries);
    wire(count);
    wire.block(counted().data(), std::ssize(counted()));
  }
};
struct DenominationTable : Structured<DenominationTable> {
  Denominations first, second;
  U16 sum;  // of all bytes before it
  void fields(Wire& wire) { wire(first, second, sum); }

  // Sets the sum. False: a count is above its list.
  bool addUp() {
    sum = 0;
    for (Denominations* list : {&first, &second}) {
      if (list->count > std::ssize(list->entries)) return false;
      for (const auto bytes : {bytesOf(list->count), std::span<const Byte>(list->counted())})
        sum += std::accumulate(bytes.begin(), bytes.end(), 0);
    }
    return true;
  }
};
struct MultiNoteCommand : Structured<MultiNoteCommand>, CommandHeads {
  Byte mode;
  DenominationTable table;
  Bytes<8> more;
  Footer footer;
  void fields(Wire& wire) { wire(header, dataHeader, mode, table, more, footer); }
};

}  // namespace serial_frames
