#include "device-control/recycler/operations/note_reports.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

int NoteReports::GetP6Info(std::vector<LevelNotes>& levels) const {
  levels = state_.levels.copy().lastOperation.summed({kCounterfeit, kSuspect});
  return host_.options.GetP6Control() != 0 ? 0 : xfs::kUnsupportedCommand;
}

int NoteReports::GetItemInfoLevels(std::vector<LevelNotes>& levels) const {
  const auto items = state_.items.copy();
  levels = items.summed({kCounterfeit, kSuspect, kGenuine});
  if (host_.options.GetReportExtraInfo() == 0) return 0;
  std::string text;
  for (const int level : {kCounterfeit, kSuspect, kGenuine})
    text += formatted("LEVEL_%d=%d\r\n", level, items.of(level).size());
  host_.extraValues.publish(xfs::kCimStatus, "ItemInfo", text + "\r\n");
  return 0;
}

int NoteReports::GetP6Signature(int level, int index, P6Signature& signature) const {
  const auto notes = state_.levels.copy().lastOperation;
  const auto* note = notes.at(level, static_cast<std::size_t>(index));
  signature = note ? signatures_.signatureOf(level, note->position) : P6Signature();
  if (note) signature.noteId = static_cast<std::uint16_t>(note->noteId);
  return 0;
}

int NoteReports::GetItemInfo(const ItemRequest& request, std::uint16_t& noteId, std::string& serialNumber,
                             P6Signature& signature) const {
  constexpr std::uint32_t kSerialNumber = 1;
  noteId = 0;
  serialNumber.clear();
  signature = {};
  if (request.level < kCounterfeit || request.level > kGenuine || request.kind != kSerialNumber) return 0;
  const auto items = state_.items.copy();
  if (const auto* item = items.at(request.level, request.index)) {
    noteId = static_cast<std::uint16_t>(item->noteId);
    serialNumber = item->serialNumber;
  }
  return 0;
}

int NoteReports::CreateP6Signature(P6Signature& signature) {
  const auto failure = [](std::string_view command, int result) {
    if (result != 0)
      TraceError("CMarsk::CreateP6Signature", "Fail to CreateP6Signature %s with return=%d", command, result);
    return result;
  };
  signature = {};
  if (const int result = failure("_ReadyCashIn", commands_.readyCashIn(kFirstCount))) return result;
  state_.levels.beginOperation();
  signatures_.beginCounting();
  const auto counted = commands_.count(kFirstCount, CountFor::Signature);
  if (failure("_Count", counted.code) != 0 || counted.escrow.empty()) return counted.code;
  signature = signatures_.ReadP6Signature(counted.firstPosition);
  signature.noteId = static_cast<std::uint16_t>(counted.escrow[0].usNoteID);
  if (const int result = failure("_Rollback", commands_.rollBack(CountFor::Signature))) return result;
  return counted.escrow.total() == 1 ? 0 : xfs::kCimTooManyItems;
}
