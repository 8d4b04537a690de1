// The records that Melvic and Obrix have in common. `Heads` is what an answer of the model begins with.
#pragma once

#include <array>

#include "QelTestModule/framework/dispenser-protocols/plain_frames.h"

constexpr Byte kThreeCassettes = '3';  // as the interface byte of an Obrix

struct DepositCommand : FrameOfSize<PlainCommand, 64> {};

struct DepositIndexEntry : Bytes<3> {};
struct DepositIndexTable {
  Bytes<3> head;
  std::array<DepositIndexEntry, 320> entries;
};

// Stacking: a report for each note goes out, a result for each comes back.

constexpr std::size_t kMostDepositReports = 132;
struct DepositReport : Bytes<140> {};
struct DepositReportResult : Bytes<5> {};

struct DepositOkCommand : PlainCommand {
  Byte count;
  std::array<DepositReport, kMostDepositReports> reports;  // all are sent, whatever the count is
};

template <class Heads>
struct DepositOkAnswer : Structured<DepositOkAnswer<Heads>> {
  Heads fixed;
  Byte count;
  std::vector<DepositReportResult> results;
  void fields(Wire& wire) {
    wire(fixed);
    wire.list(count, results, kMostDepositReports);
  }
};

// Checking: an answer for each note or cheque, then one that ends the check. Each is two records, one behind the other.

template <class Heads>
struct DepositCheckAnswer : Structured<DepositCheckAnswer<Heads>> {
  Heads fixed;
  Byte kind;
  bool ends() const { return kind == 'E'; }
  void fields(Wire& wire) { wire(fixed, kind); }
};

struct DepositChecking : Structured<DepositChecking> {
  Byte number;
  Byte more;
  Byte side;  // 1 to 4
  Bytes<64> rest;
  U16 length;
  std::vector<Byte> micr;  // the code line of a cheque, as it was read
  void fields(Wire& wire) {
    wire(number, more, side, rest);
    wire.list(length, micr);
  }
};

// A third block in each half is on the wire only where `wire.type` is kThreeCassettes.
template <std::size_t blocksAtMost>
struct DepositCheckTotals : Structured<DepositCheckTotals<blocksAtMost>> {
  struct Half {
    Bytes<10> counts;
    std::array<Bytes<320>, blocksAtMost> blocks;
  };
  std::array<Half, 2> halves;
  int notes() const { return halves[1].counts[0]; }
  void fields(Wire& wire) {
    for (Half& half : halves) {
      wire(half.counts);
      wire.first(wire.type == kThreeCassettes ? 3 : 2, half.blocks);
    }
  }
};

struct DepositCheckedNote : Bytes<10> {};

template <class Totals>
struct DepositCheckEnd : Structured<DepositCheckEnd<Totals>> {
  Totals totals;
  std::vector<DepositCheckedNote> notes;
  void fields(Wire& wire) {
    wire(totals);
    wire.entries(notes, totals.notes());
  }
};

// The second record of such an answer. It is cleared also when nothing is left to read.
template <class Record>
bool readBehindCheck(IDeSerializer& rest, Record& record, Byte interface = 0) {
  clear(record);
  Wire wire(rest, interface);
  wire(record);
  return wire.ok();
}

// Logs

// The length counts `covered` bytes besides those of the log.
template <class Heads, int covered>
struct DepositActionLog : Structured<DepositActionLog<Heads, covered>> {
  Heads fixed;
  U32 length;
  std::vector<Byte> data;
  void fields(Wire& wire) {
    wire(fixed, length);
    wire.entries(data, actionLogSize(length - covered));
  }
};

struct DepositAccumulatedLog {
  struct Operation : Bytes<1648> {};
  struct Life1 : Bytes<40> {};
  struct Life2 : Bytes<24> {};
  struct Life3 : Bytes<76> {};
  struct Mrr : Bytes<12> {};
  struct Micr : Bytes<8> {};
  struct Reject : Bytes<76> {};
  struct Unit : Bytes<20> {};

  U32 value;
  Operation operation;
  Life1 life1;
  Life2 life2;
  Life3 life3;
  Mrr mrr;
  Micr micr;
  Reject reject;
  std::array<U32, 2> values;
  Unit unit;
};

// Versions

struct DepositCashKind : Bytes<12> {};

// On the wire each list follows its count. Texts are read by their places in the record, which count 16 bytes for each
// list whatever it holds; so the lists stand last here.
template <class Heads, std::size_t versionsSize, std::size_t restSize>
struct DepositVersionAnswer : Structured<DepositVersionAnswer<Heads, versionsSize, restSize>> {
  Heads fixed;
  Bytes<versionsSize> versions;
  Byte algorithmCount;
  Bytes<16> placeOfAlgorithms;
  U16 cashKindCount;
  Bytes<16> placeOfCashKinds;
  Bytes<16> more;
  Byte fastMicr;  // 'Y': the reader of code lines runs at four times the speed
  Bytes<restSize> rest;
  std::vector<Byte> algorithms;
  std::vector<DepositCashKind> cashKinds;
  void fields(Wire& wire) {
    wire(fixed, versions);
    wire.list(algorithmCount, algorithms, 10);
    wire.absent(placeOfAlgorithms);
    wire.list(cashKindCount, cashKinds, 600);
    wire.absent(placeOfCashKinds);
    wire(more, fastMicr, rest);
  }
};
