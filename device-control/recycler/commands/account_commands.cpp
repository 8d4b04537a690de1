#include "device-control/recycler/commands/account_commands.h"

#include <numeric>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

AccountCommands::AccountCommands(const Context& context, DispenseCommands& dispense, RetractCommands& retract,
                                 Collector& collector)
    : device_(context.facts), runner_(context.runner), dispense_(dispense), retract_(retract), collector_(collector) {}

DispenseOutcome AccountCommands::takeUp(const DispenseOrder& order, TakenNotes& notes) {
  constexpr std::string_view kTag = "CMarsk::_Takeup";
  TraceULongArray(kTag, "--> ReqCount:", order.notes);
  DispenseOutcome outcome;
  if (!isSendable(order.notes, kTag)) {
    outcome.code = xfs::kSoftwareError;
    return outcome;
  }
  auto body = dispense_.bodyOf(order);
  body.takesUp = body.takesUpAgain = 1;
  const std::string_view name = hasLongLists() ? "_TakeupEx" : "_Takeup";
  const auto tag = std::string("CMarsk::").append(name);
  auto row = commands::kTakeUp;
  row.wording = {name, "_TakeupEx", name};
  const auto answer = runner_.run(row, body);
  outcome.code = answer.code;
  if (!answer.arrived) return outcome;

  const auto reply = answer.reply();
  const bool leftNotes = runner_.hasLeftNotes();
  const auto pass = dispense_.readNotes(reply, kTag);
  tracePicked(reply, kTag);
  collector_.collect(row, answer, &pass);
  outcome.leftByError = answer.code != 0 && leftNotes;
  if (answer.code != 0) return outcome;
  for (const auto& note : pass.notes)
    if (note.noteId != 0 && note.record.rejectCode == 0) notes.notes.add(note.noteId, 1);
  notes.rejected += static_cast<std::uint32_t>(pass.rejected.size());
  for (std::size_t i = 0; i < kCassettes; ++i) outcome.fromCassettes[i] = reply.delivered().total(i);
  if (reply.words().notesRejected()) {
    TraceNormal(tag, "## Reject Note Event happened");
    outcome.code = dispense_.dispenseReject();
    if (outcome.code != 0) TraceError(tag, "# Fail to %s=[%d]", name, outcome.code);
  }
  return outcome;
}

AccountOutcome AccountCommands::account(const AccountOrder& order) {
  const std::string_view name = hasLongLists() ? "_AccountEx" : "_Account";
  const auto tag = std::string("CMarsk::").append(name);
  const auto& notes = order.notes;
  if (!dispense_.beginPresenting()) return {.code = xfs::kInternalError};
  TraceAlways(
      tag,
      order.stores ? "###Store    Req:A[%d] B[%d] C[%d] D[%d] E[%d]" : "###Dispense Req:A[%d] B[%d] C[%d] D[%d] E[%d]",
      notes[0], notes[1], notes[2], notes[3], notes[4]);
  if (!isSendable(notes, tag)) return {.code = xfs::kSoftwareError};
  const AccountBody body{.motion = runner_.motion(),
                         .requested = RequestedNotes::of(notes),
                         .option = order.option,
                         .amount = order.stores ? 0 : order.amount};
  auto row = order.stores ? commands::kAccountStore : commands::kAccountDispense;
  row.wording = {name, "Dispense", name};
  const auto answer = runner_.run(row, body);
  if (!answer.arrived) return {.code = answer.code};

  const auto reply = answer.reply();
  if (answer.code != 0 || !order.stores) tracePicked(reply, tag);
  const auto pass = dispense_.readNotes(reply, tag);
  collector_.collect(row, answer, &pass);
  if (answer.code != 0) {
    if (runner_.hasLeftNotes()) retract_.retract(kAreaReject, true);
    return {.code = answer.code};
  }
  const auto wanted = std::accumulate(notes.begin(), notes.begin() + kCassettes, 0u);
  const auto slot = reply.delivered();
  AccountOutcome outcome{.inSlot = slot.totalOfLists() + slot.unknown() + 2 * slot.level2()};
  if (order.stores) {
    const auto first = static_cast<std::size_t>(std::ranges::find_if(notes, std::identity()) - notes.begin());
    outcome.arrived = first < kCassettes ? reply.moved(first).totalOfLists() : 0;
    outcome.rejected = std::max(reply.pickedFromEscrow() - outcome.arrived, 0);
    TraceAlways(tag, "#SeperateCount=TE[%d] CSM[%d]", reply.pickedFromEscrow(), reply.pickedFromSlot());
  } else {
    outcome.arrived = reply.moved(7).totalOfLists();
    outcome.rejected = reply.rejectStatistics()[0];
  }
  TraceAlways(tag,
              order.stores ? "# Success to Store:   [Req=%d] TE -> RC[%d], CSM[%d] (Reject[%d])"
                           : "# Success to Dispense:[Req=%d] RC -> TE[%d], CSM[%d] (Reject[%d])",
              wanted, outcome.arrived, outcome.inSlot, outcome.rejected);
  if (outcome.rejected > 0) collector_.collectOddAccount(row, answer);
  return outcome;
}
