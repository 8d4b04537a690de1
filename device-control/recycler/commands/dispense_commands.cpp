#include "device-control/recycler/commands/dispense_commands.h"

#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_Dispense";

std::string_view tagOf(const DispenseOrder& order) { return order.toEscrow ? "CMarsk::_TestCash" : kTag; }

// Several currencies are three blanks.
void addCurrency(Currency& currency, const LCUINFO& unit) {
  const auto other = unit.szCurrencyID.view().substr(0, 3);
  if (currency == "")
    currency = other;
  else if (currency != other)
    currency = "   ";
}

// A test into the escrow counts only after a plain success, and never more than was asked for.
NoteCounts deliveredBy(const DispenseOrder& order, const Answer& answer) {
  NoteCounts notes{};
  const auto reply = answer.reply();
  for (std::size_t i = 0; i < kCassettes; ++i) {
    if (!order.toEscrow)
      notes[i] = reply.delivered().total(i);
    else if (answer.response.result == kResultSuccess)
      notes[i] = std::min<std::uint32_t>(reply.moved(7).total(i), order.notes[i]);
  }
  return notes;
}

}  // namespace

bool isSendable(const NoteCounts& notes, std::string_view tag) {
  const bool fits = std::all_of(notes.begin(), notes.begin() + kCassettes, [](auto count) { return count <= 0xFFFF; });
  if (fits)
    TraceAlways(tag, "### Req:A[%d] B[%d] C[%d] D[%d] E[%d]", notes[0], notes[1], notes[2], notes[3], notes[4]);
  else
    TraceError(tag, "Total count mismatch");
  return fits;
}

void tracePicked(const OperationReply& reply, std::string_view tag) {
  TraceAlways(tag, "#SeperateCount=A[%d] B[%d] C[%d] D[%d] E[%d]", reply.picked(0), reply.picked(1), reply.picked(2),
              reply.picked(3), reply.picked(4));
}

DispenseCommands::DispenseCommands(const Context& context, SerialNumbers& serials, Collector& collector,
                                   const InfoFiles& files)
    : host_(context.host),
      runner_(context.runner),
      units_(context.units),
      rotation_(context.rotation),
      serials_(serials),
      collector_(collector),
      files_(files) {}

int DispenseCommands::readyDispense() {
  const ReadyDispenseBody body{.motion = runner_.motion(),
                               .usesBmMotor = static_cast<Byte>(host_.options.GetSysConfigValue("UseBMmotor", 0))};
  return runner_.run(commands::kReadyDispense, body).code;
}

int DispenseCommands::present(Byte option) {
  TraceNormal("CMarsk::_Present", "call _Present");
  return runner_.run(commands::kPresent, {.recoveryMode = host_.options.IsRecoveryMode(), .option = option}).code;
}

DispenseOutcome DispenseCommands::dispense(const DispenseOrder& order) {
  TraceULongArray(tagOf(order), "--> ReqCount:", order.notes);
  DispenseOutcome outcome;
  const bool beginsPayout = !order.continuation && !order.isTest;
  // A later bundle that couldn't be written down would be missing in the present status after a new start.
  if (!(beginsPayout ? beginPresenting() : units_.record().access().commitBeforeMoving())) {
    outcome.code = xfs::kInternalError;
    return outcome;
  }
  if (!isSendable(order.notes, tagOf(order))) {
    outcome.code = xfs::kSoftwareError;
    return outcome;
  }

  const auto answer = send(order);
  outcome.code = answer.code;
  outcome.isTold = answer.arrived;
  if (!answer.arrived) return outcome;

  const auto reply = answer.reply();
  const bool leftNotes = runner_.hasLeftNotes();
  outcome.fromCassettes = deliveredBy(order, answer);
  book(reply, answer.code != 0, beginsPayout, outcome);
  const auto pass = readNotes(reply, tagOf(order));
  files_.addRejects(pass.seen(), reply.rejectStatistics());
  report(order, reply, outcome.fromCassettes);
  const int judged = answer.code == 0 && !order.isTest ? judgeAmount(order, outcome.fromCassettes) : 0;
  const bool fsnOnlyIfGood = host_.options.GetNotSaveFsnIfError() & 0x1;
  const auto amount = answer.code == 0 ? static_cast<std::int64_t>(outcome.delivered.amount) : pass.amount;
  serials_.step(serials_.passedNotes(Passage::Dispense, answer, amount),
                {.fsn = !fsnOnlyIfGood || (answer.code == 0 && judged == 0)});
  collector_.collect(order.toEscrow ? CommandRow(commands::kTestCash) : CommandRow(commands::kDispense), answer, &pass);
  if (answer.code != 0) {
    outcome.leftByError = leftNotes;
    return outcome;
  }

  rotate(order, reply);
  if (order.toEscrow) return outcome;  // rejected notes wait for the retract
  if (judged == xfs::kHardwareError) {
    outcome.code = judged;
    return outcome;
  }
  if (reply.words().notesRejected()) {
    TraceNormal("CMarsk::Dispense", "## Reject Note Event happened");
    outcome.code = dispenseReject();
    if (outcome.code != 0) {
      if (fsnOnlyIfGood) serials_.withdrawFsnFile();
      TraceError(kTag, "# Fail to _DispenseReject=[%d]", outcome.code);
      return outcome;
    }
  }
  outcome.isShort = judged != 0;
  outcome.code = judged;
  return outcome;
}

DispenseBody DispenseCommands::bodyOf(const DispenseOrder& order) const {
  return {.motion = runner_.motion(),
          .invalidNoteArea = static_cast<Byte>(host_.options.GetSysConfigValue("InvalidNoteArea", 0)),
          .byUnit = order.byUnit,
          .requested = RequestedNotes::of(order.notes),
          .makesReady = !(host_.options.GetSeperateDispenseReady() && order.prepared),
          .continuation = order.continuation ? DispenseBody::kNextBundle : Byte{0}};
}

Answer DispenseCommands::send(const DispenseOrder& order) {
  if (!order.toEscrow) return runner_.run(commands::kDispense, bodyOf(order));
  auto row = commands::kTestCash;
  row.wording = {row.name, "Dispense", "Dispense"};
  return runner_.run(row, {.motion = runner_.motion(),
                           .requested = RequestedNotes::of(order.notes),
                           .option = AccountBody::kTest,
                           .secondOption = AccountBody::kTest});
}

void DispenseCommands::rotate(const DispenseOrder& order, const OperationReply& reply) {
  if (!rotation_.isForDispenses()) return;
  auto priorities = rotation_.priorities();
  followDispense(units_.table(), order.notes, reply, priorities);
  rotation_.UpdateCstPriority(priorities);
}

bool DispenseCommands::beginPresenting() {
  const auto record = units_.record().access();
  // As a rule the front has just committed that nothing is presented; the currency alone isn't worth two flushes.
  const bool cleared = record->presentState == kNotPresented && record->presented.amount == 0;
  record->presented = {};
  record->presented.counts.count = record->cdmUnits.units.size();
  record->presentState = kNotPresented;
  return cleared || record.commit();
}

void DispenseCommands::bookBundle(const Delivered& bundle, bool presented) {
  const std::int64_t sign = presented ? 1 : -1;
  const auto record = units_.record().access();
  record->presented.amount += sign * static_cast<std::int64_t>(bundle.amount);
  for (std::size_t i = 0; i < bundle.counts.size(); ++i) record->presented.counts[i] += sign * bundle.counts[i];
  // Until the outcome is known: after a kill nobody can tell whether the shutter has opened over this bundle.
  record->presentState = presented ? unclearPresent(host_.options) : kPresented;  // as those before it were
  record.commit();
}

void DispenseCommands::book(const OperationReply& reply, bool error, bool beginsPayout, DispenseOutcome& outcome) {
  units_.book(reply, {}, [&](OPERATIONINFO& record) {
    addPresented(record, outcome.fromCassettes, !error && beginsPayout, outcome.delivered);
    if (error && host_.options.IsCUInopIfDispensedMaxRJ()) takeOutOfService(record, reply, outcome.fromCassettes);
  });
}

// After an error the notes don't count as presented cash: they go to the reject unit. Nor does a later bundle yet: the
// present state says "presented" already, and after a kill it would be told as paid while it lies behind the shutter.
void DispenseCommands::addPresented(OPERATIONINFO& record, const InfoFiles::Counts& notes, bool counts,
                                    Delivered& delivered) const {
  const auto& units = record.cdmUnits.units;
  for (std::size_t i = 0; i < units.size(); ++i) {
    if (units[i].fwType == kCdmReject || units[i].fwType == kCdmRetract) continue;
    for (const auto& physical : units[i].physicalUnits) {
      const auto place = unitAtPosition(record.physicalUnits, physical.szPositionName);
      if (!place || *place >= kCassettes || notes[*place] == 0) continue;
      const std::int64_t amount = physical.ulValues * notes[*place];
      addCurrency(delivered.currency, units[i]);
      delivered.amount += amount;
      delivered.counts[i] += notes[*place];
      if (!counts) continue;
      addCurrency(record.presented.currency, units[i]);
      record.presented.amount += amount;
      record.presented.counts[i] += notes[*place];
    }
  }
}

void DispenseCommands::takeOutOfService(OPERATIONINFO& record, const OperationReply& reply,
                                        const InfoFiles::Counts& delivered) const {
  const auto most = static_cast<std::int64_t>(host_.options.GetSysConfigValue("MaxRejectCount", 40));
  for (std::size_t i = 0; i < kCassettes; ++i) {
    if (reply.picked(i) - static_cast<std::int64_t>(delivered[i]) <= most) continue;
    TraceError(kTag, "CST %d Reject max over", i);
    OutOfService::broken(record.physicalUnits[i]);
  }
}

void DispenseCommands::report(const DispenseOrder& order, const OperationReply& reply,
                              const InfoFiles::Counts& delivered) const {
  InfoFiles::Counts picked{};
  std::string last;
  std::vector<RegValue> values;
  for (std::size_t i = 0; i < kCassettes; ++i) {
    picked[i] = reply.picked(i);
    last += formatted(i == 0 ? "%d" : ",%d", delivered[i]);
    values.emplace_back(formatted("DispCST%d", i + 1),
                        formatted("%2d %2d %2d %2d %2d %2d %2d %2d %2d", picked[i], order.notes[i], delivered[i], 0, 0,
                                  0, 0, 0, static_cast<std::int64_t>(picked[i]) - delivered[i]));
  }
  values.emplace_back("LastDispNotes", last);
  Qel_SetRegStringValues(keys::kVorn, values, Flush::Content);
  tracePicked(reply, tagOf(order));
  const auto block = order.toEscrow ? reply.moved(7) : reply.delivered();
  for (std::size_t list = 0; list <= kRejectUnit; ++list)
    TraceUShortArray(tagOf(order), formatted("%d: #UserCount:", list + 1), block.row(list));
  files_.addPicked(units_.table(), picked);
}

void DispenseCommands::notePresented(const InfoFiles::Counts& fromCassettes) const {
  files_.addPresented(units_.table(), fromCassettes);
}

// 0, kCashUnitError when too little came out, or kHardwareError when it was more than a payout may have.
int DispenseCommands::judgeAmount(const DispenseOrder& order, const InfoFiles::Counts& delivered) {
  std::int64_t wanted = 0, given = 0, notes = 0;
  {
    const auto record = units_.record().access();
    for (std::size_t i = 0; i < kCassettes; ++i) {
      const std::int64_t value = record->physicalUnits[i].ulValues;
      wanted += value * order.notes[i];
      given += value * delivered[i];
      notes += delivered[i];
    }
  }
  if (wanted == given) {
    TraceAlways(kTag, "# Success to Dispense:[Req=%d], [User=%d]", wanted, given);
    return 0;
  }
  TraceError(kTag, "# Dispense:[Req=%d], [User=%d]", wanted, given);
  if (notes <= host_.options.GetMaxDispenseCount()) return xfs::kCashUnitError;
  TraceError(kTag, "# Dispense:[ulTotalUsrCount=%d]", notes);
  runner_.addStatusFlags(kCommandFailed);
  host_.errors.report(xfs::kCimStatus, "9591100");
  return xfs::kHardwareError;
}

NotePass DispenseCommands::readNotes(const OperationReply& reply, std::string_view tag) const {
  return passNotes(reply, units_.record().access()->noteTypes, tag);
}

int DispenseCommands::dispenseReject() {
  auto row = commands::kDispenseReject;
  row.movement = units_.movementTo(kAreaReject, Movement::Purpose::Reject);
  if (row.movement.area == kAreaReject) row.movement.area = 0;  // the device's own reject unit needs no name
  const auto answer = runner_.run(row, {.motion = runner_.motion(), .area = row.movement.area});
  if (!answer.arrived) return answer.code;
  const auto pass = readNotes(answer.reply(), "CMarsk::_DispenseReject");
  collector_.collect(row, answer, &pass);
  return answer.code;
}
