#include "device-control/recycler/commands/dispense_commands.h"

#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_Dispense";

// Several currencies are three blanks.
void addCurrency(Currency& currency, const LCUINFO& unit) {
  const auto other = unit.szCurrencyID.view().substr(0, 3);
  if (currency == "")
    currency = other;
  else if (currency != other)
    currency = "   ";
}

}  // namespace

DispenseCommands::DispenseCommands(const Context& context, const InfoFiles& files)
    : host_(context.host), runner_(context.runner), units_(context.units), files_(files) {}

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
  TraceULongArray(kTag, "--> ReqCount:", order.notes);
  DispenseOutcome outcome;
  if (!order.continuation && !beginPresenting()) {
    outcome.code = xfs::kInternalError;
    return outcome;
  }
  if (!fits(order)) {
    TraceError(kTag, "Total count mismatch");
    outcome.code = xfs::kSoftwareError;
    return outcome;
  }

  const auto& notes = order.notes;
  TraceAlways(kTag, "### Req:A[%d] B[%d] C[%d] D[%d] E[%d]", notes[0], notes[1], notes[2], notes[3], notes[4]);

  DispenseBody body{.motion = runner_.motion()};
  body.invalidNoteArea = static_cast<Byte>(host_.options.GetSysConfigValue("InvalidNoteArea", 0));
  body.byUnit = order.byUnit;
  std::copy_n(notes.begin(), kCassettes, body.notes.begin());
  body.notesAgain = body.notes;
  body.makesReady = !(host_.options.GetSeperateDispenseReady() && order.prepared);
  body.continuation = order.continuation ? DispenseBody::kNextBundle : 0;
  const auto answer = runner_.run(commands::kDispense, body);
  outcome.code = answer.code;
  if (!answer.arrived) return outcome;

  const auto reply = answer.reply();
  const auto words = runner_.lastWords();
  book(reply, answer.code != 0, outcome);
  files_.addRejects(readNotes(reply, kTag).seen(), reply.rejectStatistics());
  report(order, reply, outcome.fromCassettes);
  if (answer.code != 0) {
    outcome.leftByError = words.notesLeftByError();
    return outcome;
  }

  const int judged = order.checksAmount ? judgeAmount(order, outcome.fromCassettes) : 0;
  if (judged == xfs::kHardwareError) {
    outcome.code = judged;
    return outcome;
  }
  if (words.notesRejected()) {
    TraceNormal("CMarsk::Dispense", "## Reject Note Event happened");
    outcome.code = dispenseReject();
    if (outcome.code != 0) {
      TraceError(kTag, "# Fail to _DispenseReject=[%d]", outcome.code);
      return outcome;
    }
  }
  outcome.isShort = judged != 0;
  outcome.code = judged;
  return outcome;
}

// The request has 16 bits for each cassette.
bool DispenseCommands::fits(const DispenseOrder& order) const {
  return std::all_of(order.notes.begin(), order.notes.begin() + kCassettes,
                     [](std::uint32_t notes) { return notes <= 0xFFFF; });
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

void DispenseCommands::withdrawPresented(const DispenseOrder& order, const Delivered& delivered) {
  if (!order.continuation) return void(beginPresenting());
  const auto record = units_.record().access();
  record->presented.amount -= delivered.amount;
  for (std::size_t i = 0; i < delivered.counts.size(); ++i) record->presented.counts[i] -= delivered.counts[i];
  record.commit();
}

void DispenseCommands::book(const OperationReply& reply, bool error, DispenseOutcome& outcome) {
  const auto delivered = reply.delivered();
  for (std::size_t i = 0; i < kCassettes; ++i) outcome.fromCassettes[i] = delivered.total(i);
  units_.book(reply, [&](OPERATIONINFO& record) {
    addPresented(record, outcome.fromCassettes, error, outcome.delivered);
    if (error && host_.options.IsCUInopIfDispensedMaxRJ()) takeOutOfService(record, reply, outcome.fromCassettes);
  });
}

// After an error the notes don't count as presented cash: they go to the reject unit.
void DispenseCommands::addPresented(OPERATIONINFO& record, const InfoFiles::Counts& notes, bool error,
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
      if (error) continue;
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
    record.physicalUnits[i].bINOP = 1;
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
  Qel_SetRegStringValues(keys::kVorn, values);
  TraceAlways(kTag, "#SeperateCount=A[%d] B[%d] C[%d] D[%d] E[%d]", picked[0], picked[1], picked[2], picked[3],
              picked[4]);
  for (std::size_t list = 0; list < 6; ++list) {
    std::vector<std::uint16_t> row;
    for (std::size_t i = 0; i < reply.codes(); ++i)
      row.push_back(static_cast<std::uint16_t>(reply.delivered().count(list, i)));
    TraceUShortArray(kTag, formatted("%d: #UserCount:", list + 1), row);
  }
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

// To the device's own reject unit.
int DispenseCommands::dispenseReject() {
  units_.setRetractArea(0);
  const auto answer = runner_.run(commands::kDispenseReject, {.motion = runner_.motion()});
  if (answer.arrived) readNotes(answer.reply(), "CMarsk::_DispenseReject");
  return answer.code;
}
