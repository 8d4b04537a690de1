// Whole commands and answers that have one shape on the recyclers with the common heads. The models differ in sizes and
// caps, which are the arguments here.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "QelTestModule/framework/recycler-protocols/recycler_entries.h"

constexpr std::int64_t kUncapped = Wire::kToEnd;

// Lists

struct DenomList : Structured<DenomList> {
  Byte count;
  std::vector<Bytes<3>> denoms;
  void fields(Wire& wire) { wire.list(count, denoms); }
};

// What the bill checker made of each note.
template <class Result, std::int64_t most = kUncapped>
struct CheckerResults : Structured<CheckerResults<Result, most>> {
  U16 count;
  std::vector<Result> results;
  void fields(Wire& wire) { wire.list(count, results, most); }
};

// The code line of a cheque.
template <std::int64_t longest = kUncapped>
struct ChequeLine : Structured<ChequeLine<longest>> {
  U16 number;
  U32 value;
  Byte length;
  std::vector<Byte> text;
  void fields(Wire& wire) {
    wire(number, value);
    wire.list(length, text, longest);
  }
};
template <class Cheque, std::int64_t most = kUncapped>
struct ChequeLines : Structured<ChequeLines<Cheque, most>> {
  U16 count;
  std::vector<Cheque> cheques;
  void fields(Wire& wire) { wire.list(count, cheques, most); }
};

// A text to print on what is stacked.
template <int longest>
struct PrintText : Structured<PrintText<longest>> {
  Bytes<6> place;
  Byte length;
  std::vector<Byte> text;
  void fields(Wire& wire) {
    wire(place);
    wire.list(length, text, longest);
  }
};

// Commands

template <class DataHead, std::size_t before, class Print, std::int64_t most, std::size_t after>
struct PrintCommand : Structured<PrintCommand<DataHead, before, Print, most, after>> {
  TM_BULK_SEND_HEAD head;
  DataHead dataHead;
  Bytes<before> options;
  U16 count;
  std::vector<Print> prints;
  Bytes<after> rest;
  void fields(Wire& wire) {
    wire(head, dataHead, options);
    wire.list(count, prints, most);
    wire(rest);
  }
};

template <class DataHead, std::size_t selectionSize, class Data, std::size_t after>
struct EepromCommand {
  TM_BULK_SEND_HEAD head;
  DataHead dataHead;
  Byte mode;  // 'R' or 'W'
  Bytes<selectionSize> selection;
  Data data;
  Bytes<after> rest;
};

// Sets how many notes of each denomination there are.
template <class DataHead, std::size_t before>
struct DenomCountCommand : Structured<DenomCountCommand<DataHead, before>> {
  TM_BULK_SEND_HEAD head;
  DataHead dataHead;
  Bytes<before> options;
  U16 count;
  std::vector<Bytes<5>> notes;
  Bytes<28> rest;
  void fields(Wire& wire) {
    wire(head, dataHead, options);
    wire.list(count, notes);
    wire(rest);
  }
};

enum class LastBytes { Sent, Unsent };  // some devices do without them

template <class DataHead, class InitSet, LastBytes last>
struct InitSetCommand : Structured<InitSetCommand<DataHead, InitSet, last>> {
  TM_BULK_SEND_HEAD head;
  DataHead dataHead;
  Byte option;
  InitSet initSet;
  Bytes<8> rest;
  void fields(Wire& wire) {
    wire(head, dataHead, option, initSet);
    last == LastBytes::Sent ? wire(rest) : wire.ifPresent(rest);
  }
};

// Answers

// The state of the whole device.
template <class Sensor, class Checked, class Counts, class Denoms>
struct RecyclerState : Structured<RecyclerState<Sensor, Checked, Counts, Denoms>> {
  Bytes<2> operation, notes;
  Bytes<4> result;
  Bytes<2> remains, unit;
  Bytes<64> status;
  Bytes<112> display;
  Bytes<70> errors;
  Bytes<32> rejects;
  Sensor sensor;
  Bytes<160> passed;
  Checked checked;
  Counts counts;
  Denoms denoms;
  void fields(Wire& wire) {
    wire(operation, notes, result, remains, unit, status, display, errors, rejects, sensor, passed, checked, counts);
    wire(denoms);
  }
};

template <class Sensor>
struct RecyclerPollAnswer {
  TM_CTRL_RECV_HEAD head;
  Sensor sensor;
};

// An answer with a list behind it.
template <class Answer, class Results>
struct WithResults : Answer {
  Results results;
  void fields(Wire& wire) {
    Answer::fields(wire);
    wire(results);
  }
};
template <class Answer, class Cheques>
struct WithCheques : Answer {
  Cheques cheques;
  void fields(Wire& wire) {
    Answer::fields(wire);
    wire(cheques);
  }
};

// And with a fixed number of bytes.
template <class Answer, std::size_t size>
struct WithRest : Answer {
  Bytes<size> rest;
  void fields(Wire& wire) {
    Answer::fields(wire);
    wire(rest);
  }
};

// One cheque, whatever the count says, in an area of 62 bytes.
template <class DataHead, class Cheque, class Common>
struct ChequeAnswer : Structured<ChequeAnswer<DataHead, Cheque, Common>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  U16 count;
  Cheque cheque;
  Common common;
  void fields(Wire& wire) {
    wire(head, dataHead, count, cheque);
    wire.require(cheque.length <= 50);
    wire.drop(55 - cheque.length);
    wire(common);
  }
};

template <class DataHead, class InitSet>
struct InitSetAnswer : Structured<InitSetAnswer<DataHead, InitSet>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  InitSet initSet;
  void fields(Wire& wire) { wire(head, dataHead, initSet); }
};
template <class DataHead, class InitSet>
struct InitInquiryAnswer : Structured<InitInquiryAnswer<DataHead, InitSet>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  Bytes<16> body;
  InitSet initSet;
  void fields(Wire& wire) { wire(head, dataHead, body, initSet); }
};

template <class DataHead, std::size_t before, class Data>
struct EepromAnswer {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  Bytes<before> options;
  Data data;
};

// A part of the device's own log that may be longer than the data head can tell: the bulk head does.
template <class DataHead, int longest = 0xFFFFFF>
struct LongLogAnswer : Structured<LongLogAnswer<DataHead, longest>> {
  static constexpr int kHeadsCounted = 29;

  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  std::vector<Byte> log;
  void fields(Wire& wire) {
    wire(head, dataHead);
    wire.entries(log, std::clamp(head.following - kHeadsCounted, 0, longest));
  }
};

template <class DataHead, class Life, class Parts, class Inspections, class Cleanings, class Mechanics,
          class Operations, class Errors, class Runs>
struct OperationLogAnswer
    : Structured<
          OperationLogAnswer<DataHead, Life, Parts, Inspections, Cleanings, Mechanics, Operations, Errors, Runs>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  Life life;
  Parts parts;
  Inspections inspections;
  Cleanings cleanings;
  Mechanics mechanics;
  Operations operations;
  Errors errors;
  Runs runs;
  void fields(Wire& wire) {
    wire(head, dataHead);
    operationLog(wire, life, parts, inspections, cleanings, mechanics, operations, errors, runs);
  }
};
// With a ninth block.
template <class Log, class Checks>
struct WithCheckerHistory : Log {
  Checks checks;
  void fields(Wire& wire) {
    Log::fields(wire);
    if (wire.type == 1 || wire.type == 10) wire(checks);
  }
};

template <class DataHead, class Cassettes, class Sensor, class Table, std::size_t after>
struct SystemAnswer : Structured<SystemAnswer<DataHead, Cassettes, Sensor, Table, after>> {
  TM_BULK_RECV_HEAD head;
  DataHead dataHead;
  Bytes<130> versions;
  Bytes<6> abilities;
  Cassettes cassettes;
  Bytes<8> flags;
  Sensor sensor;
  Byte checkerCount;
  std::vector<Table> checkers;
  Bytes<after> rest;
  void fields(Wire& wire) {
    wire(head, dataHead, versions, abilities, cassettes, flags, sensor);
    wire.list(checkerCount, checkers, 10);
    wire(rest);
  }
};
