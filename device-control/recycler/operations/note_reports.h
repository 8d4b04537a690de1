// What the recycler tells of single notes: levels, signatures and serial numbers of the last operation.
//
// The queries come on other threads while an operation runs. They don't take the gate, and answer from copies.
#pragma once

#include "device-control/recycler/commands/command_set.h"

class NoteReports {
 public:
  NoteReports(const Context& context, CommandSet& commands)
      : host_(context.host),
        state_(context.state),
        commands_(commands.cash),
        signatures_(commands.collector.signatures()) {}

  // These two give only levels that have notes.
  int GetP6Info(std::vector<LevelNotes>& levels) const;
  int GetItemInfoLevels(std::vector<LevelNotes>& levels) const;
  // Indices count from 0, in the order in which the notes of that level came. Beyond the last there is note ID 0.
  int GetP6Signature(int level, int index, P6Signature& signature) const;
  int GetItemInfo(const ItemRequest& request, std::uint16_t& noteId, std::string& serialNumber,
                  P6Signature& signature) const;

  // Behind the gate: counts what lies in the slot, reads its signature and gives it back, whatever its level.
  int CreateP6Signature(P6Signature& signature);

 private:
  Host& host_;
  OperationState& state_;
  CashCommands& commands_;
  Signatures& signatures_;
};
