#include "device-control/recycler/commands/unit_commands.h"

#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::SetCashUnitInformation";
constexpr Byte kAnyNote = 251;  // stands in a code for the notes that have none

}  // namespace

int UnitCommands::resetUnits(std::uint16_t units, std::uint16_t cashIn) {
  return runner_.run(commands::kResetUnits, {.units = units | 0xC0, .cashIn = cashIn}).code;
}

int UnitCommands::resetFor(const CountSetting& setting) {
  TraceAlways(kTag, "# wDelRC=0x%04X", setting.resets);
  if (setting.resets == 0) return 0;
  return TraceFailure(kTag, "Failed to _ResetCashUnitInfo with error=%d",
                      resetUnits(setting.resets, setting.cashInResets));
}

int UnitCommands::setCounts(const CountSetting& setting) {
  for (const auto& bin : setting.bins)
    if (const int result = TraceFailure(kTag, "Failed to SetRJRTCountbyNoteId with error=%d", setByNoteId(bin)))
      return result;
  for (const auto& boxes : setting.records)
    if (const int result = TraceFailure(kTag, "Failed to _SetCashUnitInfo with error=%d", setBoxes(boxes)))
      return result;
  return 0;
}

int UnitCommands::setByNoteId(const CountSetting::Bin& bin) {
  std::vector<Byte> list;
  for (const auto& [code, notes] : bin.counts) {
    CodeCount entry{code, notes};
    if (entry.code[2] == 0) entry.code[2] = kAnyNote;
    std::ranges::copy(bytesOf(entry), std::back_inserter(list));
  }
  list.resize(list.size() + sizeof(OperationReply::Counters));  // only cassettes have counters
  const SetByNoteIdBody body{.always32 = 0x20, .unit = static_cast<Byte>(1 << bin.unit), .codes = bin.counts.size()};
  return runner_.run(commands::kSetByNoteId, body, list).code;
}

int UnitCommands::setBoxes(const CountSetting::Boxes& boxes) {
  SetCountsBody body;
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    if (!boxes[i]) continue;
    const auto& [code, notes] = boxes[i]->count;
    body.boxes |= static_cast<Byte>(1 << i);
    body.counts[i] = {code == NoteCode() ? NoteCode({0, kAnyNote, 0}) : code, notes};
    if (i < kCassettes) body.counters[i] = boxes[i]->counters;
  }
  TraceAlways(kTag, "# bBoxSelect=0x%02X", body.boxes);
  return runner_.run(commands::kSetCounts, body).code;
}

int UnitCommands::traceCounts() {
  constexpr std::string_view kCountTag = "CMarsk::GetCashUnitCount";
  const auto answer = runner_.run(commands::kGetCounts, {});
  if (!answer.arrived) return answer.code;
  // It answers with the end of an operation reply.
  std::vector<Byte> bytes(OperationReply({}, answer.form).countsAt());
  std::ranges::copy(answer.from(12), std::back_inserter(bytes));
  const OperationReply reply(bytes, answer.form);
  const auto units = units_.table();
  for (auto place = kRejectUnit; place < units.size(); ++place) {
    if (units[place].usPStatus == kUnitMissing) continue;
    const auto content = reply.content(place);
    for (std::size_t list = 0; list <= kRejectUnit; ++list)
      TraceUShortArray(kCountTag, formatted("%d:", list + 1), content.row(list));
    TraceNormal(kCountTag, "%s: L3[%d] L2[%d] In[%d]", units[place].szPositionName.view(), content.level3(),
                content.level2(), content.unknown());
  }
  return answer.code;
}
