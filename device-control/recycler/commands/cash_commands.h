// The commands of a pay-in: ready, count into the escrow, and from there store or roll back. Each gives 0 or an XFS
// code.
#pragma once

#include "device-control/recycler/booking/note_pass.h"
#include "device-control/recycler/commands/control_commands.h"
#include "device-control/recycler/commands/system_info.h"
#include "device-control/recycler/record/info_files.h"
#include "device-control/recycler/serials/serial_numbers.h"

// Whose notes are counted: a customer's, or one whose signature is to be read and which then goes back.
enum class CountFor { Deposit, Signature };

struct CountOutcome {
  int code = 0;
  NOTENUMBERLIST escrow;  // all that lies there; empty when the answer can't be believed
  int firstPosition = 0;  // of the first note that was kept; 0: none
};

class CashCommands {
 public:
  CashCommands(const Context& context, const ControlCommands& control, const SystemInfo& system, SerialNumbers& serials,
               Collector& collector, const InfoFiles& files);

  int readyCashIn(Byte mode);
  // The notes of an active pay-in are on the disk when it returns, also when the device has reported an error.
  CountOutcome count(Byte mode, CountFor purpose);
  // With 0 the escrow is empty, and the notes of the pay-in have come out of it.
  int store();
  int rollBack(CountFor purpose);
  // For a command that was to empty the escrow: its `code`, or an error when that is 0 and it hasn't done so.
  int judgeEnd(int code, bool cameOut, std::string_view tag) const;

 private:
  CountBody countRequest(Byte mode) const;
  bool mayRecover(Byte mode, CountFor purpose) const;
  int bookLevels(const NotePass& pass);
  bool isAbnormal(const Answer& answer);
  bool hasUnseenNotes(const OperationReply& reply, const NotePass& pass);
  void bookEscrow(const NOTENUMBERLIST& escrow, int refused);
  void recordCounted(const Answer& answer, const NotePass& pass, std::int64_t amount);
  std::int64_t amountOf(const NOTENUMBERLIST& notes) const;
  bool isListBelieved(const NOTENUMBERLIST& stored, bool isWhole) const;
  StoreBody storeRequest();
  bool tracksRolledBackNotes() const;
  NotePass readNotes(const OperationReply& reply, std::string_view tag) const;

  Host& host_;
  const DeviceFacts& device_;
  CommandRunner& runner_;
  CashUnits& units_;
  OperationState& state_;
  Rotation& rotation_;
  const ControlCommands& control_;
  const SystemInfo& system_;
  SerialNumbers& serials_;
  Collector& collector_;
  const InfoFiles& files_;
};
