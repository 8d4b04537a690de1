// Commands that move notes on their way out: dispense, and dispense reject. Each gives 0 or an XFS code.
#pragma once

#include "device-control/recycler/booking/note_pass.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/link/context.h"
#include "device-control/recycler/record/info_files.h"
#include "device-control/recycler/serials/serial_numbers.h"

struct DispenseOrder {
  NoteCounts notes{};         // for each physical unit; only cassettes give notes
  bool byUnit = true;         // false: an empty cassette is helped out by another one with the same notes
  bool isTest = false;        // of the cassettes: the customer gets nothing, and the last payout stays on record
  bool continuation = false;  // the presented cash adds up
  bool prepared = false;      // the device has been made ready before
  bool toEscrow = false;      // a test whose notes don't go on to the slot
};
struct DispenseOutcome {
  int code = 0;
  Delivered delivered;
  InfoFiles::Counts fromCassettes{};  // delivered notes
  bool leftByError = false;           // notes wait in the device for a reject
  bool isShort = false;               // all went well, but too few notes lie in the stacker
  bool isTold = true;                 // false: it may have run, and no answer tells what it has moved
};

// A request has 16 bits for each cassette. One that needs more is traced.
bool isSendable(const NoteCounts& notes, std::string_view tag);
void tracePicked(const OperationReply& reply, std::string_view tag);

class DispenseCommands {
 public:
  DispenseCommands(const Context& context, SerialNumbers& serials, Collector& collector, const InfoFiles& files);

  int readyDispense();
  DispenseOutcome dispense(const DispenseOrder& order);
  int dispenseReject();
  void notePresented(const InfoFiles::Counts& fromCassettes) const;
  void bookBundle(const Delivered& bundle, bool presented);  // adds it to the presented cash, or takes it off again
  int present(Byte option);

  // For the other commands that take notes out of the cassettes.
  DispenseBody bodyOf(const DispenseOrder& order) const;
  bool beginPresenting();  // false: the record can't be written
  NotePass readNotes(const OperationReply& reply, std::string_view tag) const;

 private:
  Answer send(const DispenseOrder& order);
  void book(const OperationReply& reply, bool error, bool beginsPayout, DispenseOutcome& outcome);
  void addPresented(OPERATIONINFO& record, const InfoFiles::Counts& notes, bool counts, Delivered& delivered) const;
  void takeOutOfService(OPERATIONINFO& record, const OperationReply& reply, const InfoFiles::Counts& delivered) const;
  void report(const DispenseOrder& order, const OperationReply& reply, const InfoFiles::Counts& delivered) const;
  void rotate(const DispenseOrder& order, const OperationReply& reply);
  int judgeAmount(const DispenseOrder& order, const InfoFiles::Counts& delivered);

  Host& host_;
  CommandRunner& runner_;
  CashUnits& units_;
  Rotation& rotation_;
  SerialNumbers& serials_;
  Collector& collector_;
  const InfoFiles& files_;
};
