// What an Obrix deposit module and the toolkit say to each other. Frames whose interface byte is '3' are those of a
// module with three cassettes, and carry more.
#pragma once

#include "QelTestModule/framework/dispenser-protocols/deposit_family.h"

using Obrix_BULK_SEND_HEAD = TM_BULK_SEND_HEAD;
using Obrix_BULK_RECV_HEAD = TM_BULK_RECV_HEAD;

// Byte 6 of a command, byte 16 of an answer.
inline Byte interfaceOf(const Obrix_BULK_SEND_HEAD& head) { return head.kept[1]; }
inline Byte interfaceOf(const Obrix_BULK_RECV_HEAD& head) { return head.kept[1]; }

struct Obrix_BULK_RECV_SENDDATA : Bytes<40> {};
struct Obrix_BULK_RECV_SENDDATA2 : Bytes<64> {};

// In memory the body of an answer begins at 128, whether the second block came or not.
struct ObrixAnswer : Structured<ObrixAnswer> {
  Obrix_BULK_RECV_HEAD head;
  Bytes<4> more;
  Obrix_BULK_RECV_SENDDATA sendData;
  Obrix_BULK_RECV_SENDDATA2 sendData2;
  void fields(Wire& wire) {
    wire(head, more, sendData);
    if (interfaceOf(head) == kThreeCassettes)
      wire(sendData2);
    else
      wire.absent(sendData2);
  }
};

// Blocks of commands and answers

using Obrix_SEND_DEPOSITOK_RPTDATA = DepositReport;
using Obrix_RECV_DEPOSITOK_RPTDATA = DepositReportResult;
using Obrix_INDEXSET_CSTSET = DepositIndexEntry;
using Obrix_RECV_VERSIONREAD_CASHKIND = DepositCashKind;
using Obrix_ACC_LOG_RECV_OPERATION = DepositAccumulatedLog::Operation;
using Obrix_ACC_LOG_RECV_LIFE1 = DepositAccumulatedLog::Life1;
using Obrix_ACC_LOG_RECV_LIFE2 = DepositAccumulatedLog::Life2;
using Obrix_ACC_LOG_RECV_LIFE3 = DepositAccumulatedLog::Life3;
using Obrix_ACC_LOG_RECV_MRR = DepositAccumulatedLog::Mrr;
using Obrix_ACC_LOG_RECV_MICR = DepositAccumulatedLog::Micr;
using Obrix_ACC_LOG_RECV_REJECT = DepositAccumulatedLog::Reject;
using Obrix_ACC_LOG_RECV_Obrix = DepositAccumulatedLog::Unit;
struct Obrix_RECV_VERSIONREAD_ALGO : Bytes<10> {};
struct Obrix_RECV_VERSIONREAD_DBVER : Bytes<10> {};
struct Obrix_ACC_LOG_RECV_OPERATION_ERROR : Bytes<13> {};
using Obrix_RECV_DEPOSIT_CHECK_TYPE_E_END = DepositCheckTotals<3>;
using Obrix_RECV_DEPOSIT_CHECK_TYPE_E_LOOP = DepositCheckedNote;
struct Obrix_SERIAL_INFORMATION : Bytes<24> {};
struct Obrix_RECV_IMAGEREAD_HEAD : Bytes<96> {};
struct Obrix_SENSOR_INFO : Bytes<23> {};
struct Obrix_BULKCMD_PASS_COUNTER : Bytes<17> {};
struct Obrix_BULKCMD_PASS_COUNTER2 : Bytes<64> {};
struct Obrix_SENSOR_PASS_INFO : Bytes<10> {};
struct Obrix_SENSOR_PASS_INFO2 : Bytes<10> {};

// Which notes go to which cassette.
struct ObrixIndex {
  Bytes<30> settings;
  std::array<DepositIndexTable, 3> tables;
  Bytes<4> options;
  Bytes<11> more;
  void move(Wire& wire, Byte interface) {
    const int missing = interface == kThreeCassettes ? 0 : 1;
    wire(settings);
    wire.first(std::ssize(tables) - missing, tables);
    wire.first(std::ssize(options) - missing, options);
    wire(more);
  }
};

// Control requests

struct Obrix_CTRL_SEND_SENSORPOLLING : TM_CTRL_SEND_HEAD {};
struct Obrix_CTRL_RECV_SENSORPOLLING : FrameOfSize<TM_CTRL_RECV_HEAD, 64> {};

// Commands

struct Obrix_SEND_SHUTTEROPEN : DepositCommand {};
struct Obrix_SEND_SHUTTERCLOSE : DepositCommand {};
struct Obrix_SEND_ENTRYIN : DepositCommand {};
struct Obrix_SEND_DEPOSITCOUNT : DepositCommand {};
struct Obrix_SEND_DEPOSITCHECK : DepositCommand {};
struct Obrix_SEND_DEPOSITREJECT : DepositCommand {};
struct Obrix_SEND_DEPOSITCANCEL : DepositCommand {};
struct Obrix_SEND_DEPOSITEND : DepositCommand {};
struct Obrix_SEND_DEPOSITINITIALIZE : DepositCommand {};
struct Obrix_SEND_DEPOSITRETRACT : DepositCommand {};
struct Obrix_SEND_ACTIONLOG : DepositCommand {};
struct Obrix_SEND_SENSORADJUST : DepositCommand {};
struct Obrix_SEND_TESTCOMMAND : DepositCommand {};
struct Obrix_SEND_VERSIONREAD : DepositCommand {};
struct Obrix_ACC_LOG_SEND : DepositCommand {};
struct Obrix_SEND_ENTRYOUT : PlainCommand {};
struct Obrix_SEND_IMAGEREAD : PlainCommand {};
struct Obrix_SEND_FIXEDSET : FrameOfSize<PlainCommand, 23> {};
struct Obrix_SEND_ONESHOTSET : FrameOfSize<PlainCommand, 33> {};
struct Obrix_SEND_SERIAL_INFO_READ_WRITE : FrameWith<PlainCommand, Obrix_SERIAL_INFORMATION> {};
struct Obrix_SEND_DEPOSITOK : DepositOkCommand {};
struct Obrix_SEND_BINDOWNLOAD : UnsavedDownload {};
struct Obrix_SEND_INDEXSET : Structured<Obrix_SEND_INDEXSET> {
  PlainCommand fixed;
  ObrixIndex index;
  Bytes<126> rest;  // never sent
  void fields(Wire& wire) {
    wire(fixed);
    index.move(wire, interfaceOf(fixed.head));
  }
};

// Answers

struct Obrix_RECV_SHUTTEROPEN : ObrixAnswer {};
struct Obrix_RECV_SHUTTERCLOSE : ObrixAnswer {};
struct Obrix_RECV_ENTRYIN : ObrixAnswer {};
struct Obrix_RECV_ENTRYOUT : ObrixAnswer {};
struct Obrix_RECV_DEPOSITCOUNT : ObrixAnswer {};
struct Obrix_RECV_DEPOSITREJECT : ObrixAnswer {};
struct Obrix_RECV_DEPOSITCANCEL : ObrixAnswer {};
struct Obrix_RECV_DEPOSITEND : ObrixAnswer {};
struct Obrix_RECV_TESTCOMMAND : ObrixAnswer {};
struct Obrix_RECV_BINDOWNLOAD : Obrix_BULK_RECV_HEAD {};
struct Obrix_RECV_SERIAL_INFO_READ_WRITE : FrameWith<ObrixAnswer, Obrix_SERIAL_INFORMATION> {};
struct Obrix_RECV_FIXEDSET : FrameOfSize<ObrixAnswer, 135> {};
struct Obrix_RECV_ONESHOTSET : FrameOfSize<ObrixAnswer, 145> {};
struct Obrix_RECV_SENSORADJUST_DIMMING : FrameWith<ObrixAnswer, std::array<Bytes<128>, 5>> {};
struct Obrix_RECV_SENSORADJUST_DAVALUE : FrameWith<ObrixAnswer, Bytes<272>> {};
struct Obrix_RECV_SENSORADJUST_ADVALUE : FrameWith<ObrixAnswer, Bytes<2176>> {};
struct Obrix_ACC_LOG_RECV : FrameWith<ObrixAnswer, DepositAccumulatedLog> {};
struct Obrix_RECV_DEPOSITOK : DepositOkAnswer<ObrixAnswer> {};
struct Obrix_RECV_ACTIONLOG : DepositActionLog<ObrixAnswer, 4> {};
struct Obrix_RECV_VERSIONREAD : DepositVersionAnswer<ObrixAnswer, 281, 30> {};
struct Obrix_RECV_IMAGEREAD : Structured<Obrix_RECV_IMAGEREAD> {
  ObrixAnswer fixed;
  Bytes<10> more;
  Obrix_RECV_IMAGEREAD_HEAD image;
  Byte last;
  void fields(Wire& wire) { wire(fixed, more, image, last); }
};
struct Obrix_RECV_INDEXSET : Structured<Obrix_RECV_INDEXSET> {
  ObrixAnswer fixed;
  ObrixIndex index;
  Bytes<142> rest;
  void fields(Wire& wire) {
    wire(fixed);
    index.move(wire, interfaceOf(fixed.head));
    wire(rest);
  }
};

// The answer to a deposit check is the first of these, then one of the others. The end of a check has no head: its
// reader takes the interface byte as the type.
struct Obrix_RECV_DEPOSIT_CHECK : DepositCheckAnswer<ObrixAnswer> {};
struct Obrix_RECV_DEPOSIT_CHECKING : DepositChecking {};
struct Obrix_RECV_DEPOSIT_CHECKEND : DepositCheckEnd<Obrix_RECV_DEPOSIT_CHECK_TYPE_E_END> {};
using Obrix_RECV_DEPOSIT_CHECK_TYPE_C = Obrix_RECV_DEPOSIT_CHECKING;
using Obrix_RECV_DEPOSIT_CHECK_TYPE_N = Obrix_RECV_DEPOSIT_CHECKING;
using Obrix_RECV_DEPOSIT_CHECK_TYPE_R = Obrix_RECV_DEPOSIT_CHECKING;
using Obrix_RECV_DEPOSIT_CHECK_TYPE_E = Obrix_RECV_DEPOSIT_CHECKEND;

// Tells of the notes that the module has moved, as the end of a check does: always, or when byte 20 is 'T'.
template <bool always>
struct ObrixMovedNotes : Structured<ObrixMovedNotes<always>> {
  ObrixAnswer fixed;
  Obrix_RECV_DEPOSIT_CHECKEND moved;
  void fields(Wire& wire) {
    wire(fixed);
    wire.gate(always || fixed.more[0] == 'T');
    wire.type = interfaceOf(fixed.head);
    wire(moved);
  }
};
struct Obrix_RECV_DEPOSITINITIALIZE : ObrixMovedNotes<false> {};
struct Obrix_RECV_DEPOSITRETRACT : ObrixMovedNotes<true> {};
