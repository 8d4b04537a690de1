// Commands that take notes back: from the slot into the escrow, and from there into a unit. Each gives 0 or an XFS
// code.
#pragma once

#include "device-control/recycler/commands/control_commands.h"
#include "device-control/recycler/record/info_files.h"
#include "device-control/recycler/rules/note_pass.h"

class RetractCommands {
 public:
  RetractCommands(const Context& context, ControlCommands& control, const InfoFiles& files);

  // More may remain: ReplyWords::moreInSlot. `stopsAtUnknown`: in a retract or reset of the terminal a note without a
  // type is a failure, and stops the device.
  int retractFromSlot(bool firstAttempt, bool stopsAtUnknown);
  // The unit mode may send the notes to another area than the one that is meant. `toStacker`: they are rejects.
  int retract(std::uint32_t meant, bool toStacker);

 private:
  NotePass readNotes(const OperationReply& reply, std::string_view tag) const;
  bool stopAtUnknown(const NotePass& pass);
  void stackLevel2(std::uint32_t area, std::uint32_t position, std::uint32_t p6);
  bool expectsNotes(std::uint32_t area) const;

  const CQelVornProperty& options_;
  CommandRunner& runner_;
  CashUnits& units_;
  OperationState& state_;
  ControlCommands& control_;
  const InfoFiles& files_;
};
