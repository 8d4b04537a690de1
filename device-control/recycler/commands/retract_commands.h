// Commands that take notes back: from the slot into the escrow, and from there into a unit. Each gives 0 or an XFS
// code.
#pragma once

#include "device-control/recycler/booking/note_pass.h"
#include "device-control/recycler/commands/control_commands.h"
#include "device-control/recycler/record/info_files.h"
#include "device-control/recycler/serials/serial_numbers.h"

struct SlotRetract {
  bool firstAttempt = true;
  // In a retract or reset of the terminal a note without a type is a failure, and stops the device.
  bool stopsAtUnknown = false;
  bool booksLevels = false;
};

struct SlotOutcome {
  int code = 0;
  std::optional<NOTENUMBERLIST> escrow{};  // all that lies there now, when the device has told it
};

class RetractCommands {
 public:
  RetractCommands(const Context& context, ControlCommands& control, SerialNumbers& serials, Collector& collector,
                  const InfoFiles& files);

  SlotOutcome retractFromSlot(const SlotRetract& order);  // more may remain: ReplyWords::moreInSlot
  // `areRead`: the notes have just come from the slot, and count for no level a second time.
  int retract(std::uint32_t area, bool toStacker, bool areRead = false);

 private:
  NotePass readNotes(const OperationReply& reply, std::string_view tag) const;
  void noteLevels(const NotePass& pass, bool books);
  bool stopAtUnknown(const NotePass& pass);
  void stackLevel2(std::uint32_t area, std::uint32_t position, std::uint32_t p6);
  bool expectsNotes(std::uint32_t area) const;

  const CQelVornProperty& options_;
  CommandRunner& runner_;
  CashUnits& units_;
  OperationState& state_;
  ControlCommands& control_;
  SerialNumbers& serials_;
  Collector& collector_;
  const InfoFiles& files_;
};
