#include "device-control/recycler/commands/account_commands.h"

#include <numeric>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

AccountCommands::AccountCommands(const Context& context, DispenseCommands& dispense, RetractCommands& retract,
                                 Collector& collector)
    : runner_(context.runner), dispense_(dispense), retract_(retract), collector_(collector) {}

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
  const auto answer = runner_.run(commands::kTakeUp, body);
  outcome.code = answer.code;
  if (!answer.arrived) return outcome;

  const auto reply = answer.reply();
  const auto words = runner_.lastWords();
  const auto pass = dispense_.readNotes(reply, kTag);
  tracePicked(reply, kTag);
  collector_.collect(commands::kTakeUp, answer, &pass);
  outcome.leftByError = answer.code != 0 && words.notesLeftByError();
  if (answer.code != 0) return outcome;
  for (const auto& note : pass.notes)
    if (note.noteId != 0 && note.record.rejectCode == 0) notes.notes.add(note.noteId, 1);
  notes.rejected += static_cast<std::uint32_t>(pass.rejected.size());
  for (std::size_t i = 0; i < kCassettes; ++i) outcome.fromCassettes[i] = reply.delivered().total(i);
  if (words.notesRejected()) {
    TraceNormal(kTag, "## Reject Note Event happened");
    outcome.code = TraceFailure(kTag, "# Fail to _Takeup=[%d]", dispense_.dispenseReject());
  }
  return outcome;
}

AccountOutcome AccountCommands::account(const AccountOrder& order) {
  constexpr std::string_view kTag = "CMarsk::_Account";
  const auto& notes = order.notes;
  if (!dispense_.beginPresenting()) return {.code = xfs::kInternalError};
  TraceAlways(
      kTag,
      order.stores ? "###Store    Req:A[%d] B[%d] C[%d] D[%d] E[%d]" : "###Dispense Req:A[%d] B[%d] C[%d] D[%d] E[%d]",
      notes[0], notes[1], notes[2], notes[3], notes[4]);
  if (!isSendable(notes, kTag)) return {.code = xfs::kSoftwareError};
  const AccountBody body{.motion = runner_.motion(),
                         .requested = RequestedNotes::of(notes),
                         .option = order.option,
                         .amount = order.stores ? 0 : order.amount};
  const auto& row = order.stores ? commands::kAccountStore : commands::kAccountDispense;
  const auto answer = runner_.run(row, body);
  if (!answer.arrived) return {.code = answer.code};

  const auto reply = answer.reply();
  if (answer.code != 0 || !order.stores) tracePicked(reply, kTag);
  const auto pass = dispense_.readNotes(reply, kTag);
  collector_.collect(row, answer, &pass);
  if (answer.code != 0) {
    if (runner_.lastWords().notesLeftByError()) retract_.retract(kAreaReject, true);
    return {.code = answer.code};
  }
  const auto wanted = std::accumulate(notes.begin(), notes.begin() + kCassettes, 0u);
  const auto slot = reply.delivered();
  AccountOutcome outcome{.inSlot = slot.totalOfLists() + slot.unknown() + 2 * slot.level2()};
  if (order.stores) {
    const auto first = static_cast<std::size_t>(std::ranges::find_if(notes, std::identity()) - notes.begin());
    outcome.arrived = first < kCassettes ? reply.moved(first).totalOfLists() : 0;
    outcome.rejected = std::max(reply.pickedFromEscrow() - outcome.arrived, 0);
    TraceAlways(kTag, "#SeperateCount=TE[%d] CSM[%d]", reply.pickedFromEscrow(), reply.pickedFromSlot());
  } else {
    outcome.arrived = reply.moved(7).totalOfLists();
    outcome.rejected = reply.rejectStatistics()[0];
  }
  TraceAlways(kTag,
              order.stores ? "# Success to Store:   [Req=%d] TE -> RC[%d], CSM[%d] (Reject[%d])"
                           : "# Success to Dispense:[Req=%d] RC -> TE[%d], CSM[%d] (Reject[%d])",
              wanted, outcome.arrived, outcome.inSlot, outcome.rejected);
  if (outcome.rejected > 0) collector_.collectOddAccount(row, answer);
  return outcome;
}
