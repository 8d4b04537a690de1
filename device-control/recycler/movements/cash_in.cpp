#include "device-control/recycler/movements/cash_in.h"

#include <utility>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/movements/retracted_deposit.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

Depositor::Depositor(const Context& context, CommandSet& commands, Recovery& recovery, UnitChecks& checks)
    : context_(context),
      host_(context.host),
      units_(context.units),
      state_(context.state),
      link_(commands.link),
      control_(commands.control),
      commands_(commands.cash),
      recovery_(recovery),
      checks_(checks),
      serials_(commands.serials),
      signatures_(commands.collector.signatures()) {}

int Depositor::CashInStart(bool useRecycleUnits) {
  state_.recovery &= ~(OperationState::kPathCleared | OperationState::kConfigured | OperationState::kUnitsMatch);
  state_.lastFailures = 0;
  // The device may still hold what was meant for one retract only: counterfeits would pass as good notes. Nor may any
  // go into a cassette that has gone out of service since.
  if (const int result = checks_.sendInhibitMask()) return result;
  if (const int result = inhibitDeposits(useRecycleUnits)) return result;

  const auto record = units_.record().access();
  const auto before = record->cashIn;
  record->cashIn.refused = 0;
  record->cashIn.notes = {};
  record->cashIn.status = kCashInUnknown;  // a kill before it is active must not leave the state of the one before
  if (!record.commit()) {
    record->cashIn = before;
    TraceError("CMarsk::CashInStart", "The record can't be written: no notes are taken");
    return xfs::kInternalError;
  }
  // Its notes must not make up for those of a payout that are missing.
  auto& waiting = state_.waiting;
  if (!waiting.isDoubted) waiting.tries.reset();
  if (waiting.tries) waiting.tries->inEscrow.reset();
  state_.cashInOpen = true;
  state_.cashIn.accepted = {};
  state_.cashIn.retracted.reset();
  state_.cashIn.hasUntold = state_.cashIn.toldByError = false;
  state_.cashIn.counted = false;
  state_.cashIn.readyMode = kFirstCount;
  state_.levels.beginTransaction();
  return 0;
}

// With dwUseCstAccounts cassette A takes no deposits as long as another one recycles.
int Depositor::inhibitDeposits(bool useRecycleUnits) {
  if (host_.options.IsUseRecycleUnitWhenCashIn())
    if (const int result = checks_.SetCashInInhibit(!useRecycleUnits)) return result;
  if (!host_.options.IsUseCstAccounts()) return 0;
  const auto units = units_.table();
  const bool anotherRecycles = std::any_of(&units[1], &units[kCassettes], [](const PCUINFO& unit) {
    return unit.fwType == kRecycles && isUsable(unit.usPStatus);
  });
  return checks_.SetCashInInhibit(anotherRecycles, 0);
}

// The customer would be credited with them, or be given them.
int Depositor::refuseOthersNotes(std::string_view tag) const {
  if (RetractedDeposit::escrowOwner(context_) != NoteOwner::Bank) return 0;
  TraceError(tag, "Notes lie in the escrow that this cash-in hasn't taken in: retract them first");
  return xfs::kHardwareError;
}

int Depositor::CashIn(NOTENUMBERLIST& newNotes, bool closeRequired) {
  auto& cashIn = state_.cashIn;
  newNotes = {};
  cashIn.awaitsRecovery = false;
  state_.levels.beginOperation();
  state_.items.clear();
  signatures_.beginCounting();
  serials_.ResetSerialInfoFile(SerialReset::Always);
  if (cashIn.counted) cashIn.readyMode = kFurtherCount;
  if (closeRequired) return 0;
  if (const int result = refuseOthersNotes("CMarsk::CashIn")) return result;
  if (!units_.record().access().commitBeforeMoving()) {
    TraceError("CMarsk::CashIn", "The record can't be written: no notes are taken");
    return xfs::kInternalError;
  }

  const auto before = cashIn.accepted;
  const int result = TraceFailure("CMarsk::CashIn", "Fail to _Count with return=%d",
                                  commands_.count(cashIn.readyMode, CountFor::Deposit).code);
  newNotes = notesLess(cashIn.accepted, before);
  if (result == 0) cashIn.counted = true;
  return result;
}

int Depositor::CashInEnd() {
  constexpr std::string_view kTag = "CMarsk::CashInEnd";
  constexpr std::uint32_t kReadyByTicker = 0x1;  // of dwThread4Ready
  state_.cashInOpen = state_.cashIn.counted = false;
  serials_.ResetSerialInfoFile(SerialReset::BeforeStore);
  if (const int result = refuseOthersNotes(kTag)) return releaseDeposits(result);
  int result = checks_.sendInhibitMask();  // another cassette may have come since the start
  if (result == 0)
    result = TraceFailure(kTag, "Fail to _Store with return=%d",
                          state_.cashIn.limit.isOneNote()
                              ? recovery_.Retract({.area = kToEscrow}, RecoveryOptions::of(host_.options))
                              : commands_.store());
  if (result == 0 && !(host_.options.GetThread4Ready() & kReadyByTicker))
    result = TraceFailure(kTag, "Fail to _Ready with return=%d", control_.ready(0));
  if (result != 0) state_.lastFailures |= OperationState::kStoreFailed;
  return releaseDeposits(result);
}

int Depositor::CashInRollBack() {
  state_.items.clear();
  if (const int result = refuseOthersNotes("CMarsk::CashInRollBack")) return releaseDeposits(result);
  // Notes aren't given back on top of a payout. So one that no answer has told isn't in the slot: it has never come
  // out, or somebody has taken it.
  if (!state_.waiting.hasNotes()) state_.waiting = {};
  const int result =
      TraceFailure("CMarsk::CashInRollBack", "Fail to _Rollback with return=%d", commands_.rollBack(CountFor::Deposit));
  state_.cashInOpen = state_.cashIn.counted = false;
  if (result != 0) state_.lastFailures |= OperationState::kRollBackFailed;
  return releaseDeposits(result);
}

// Its own failure goes before `result`.
int Depositor::releaseDeposits(int result) {
  const int released = host_.options.IsUseRecycleUnitWhenCashIn() ? checks_.SetCashInInhibit(false) : 0;
  return released != 0 ? released : result;
}

int Depositor::ExecuteAutoRecovery4CashIn() {
  constexpr std::string_view kTag = "CMarsk::ExecuteAutoRecovery4CashIn";
  const auto code = link_.GetErrorCode();
  const int result = commands_.judgeEnd(control_.initialise(ControlCommands::InitialiseKind::Full, false), true, kTag);
  if (result == 0) state_.cashIn.hasUntold = false;
  host_.errors.report(xfs::kCimStatus, code);
  link_.SetErrorCode(code);
  return TraceFailure(kTag, "Fail to _Initialize with return=%d", result);
}

bool Depositor::SetCashInStatus(CashInState status, int command) {
  serials_.SetContinuation(status == kCashInActive);
  const auto record = units_.record().access();
  const int before = record->cashIn.status;
  const bool begins = status == kCashInActive && before != kCashInActive;
  if (setsCashInStatus(before, status, command, host_.options.GetIgnoreCashInActive())) record->cashIn.status = status;
  const bool stored = record.commit();
  // A pay-in that no record knows doesn't begin. One that has ended is over, whatever the disk says.
  if (begins && !stored) record->cashIn.status = before;
  if (begins) state_.cashIn.limit = {};
  if (record->cashIn.status != kCashInActive) state_.cashInOpen = false;
  return stored;
}

void Depositor::SetOperationState(std::uint16_t refusedNotes) {
  const auto record = units_.record().access();
  record->cashIn.refused = refusedNotes;
  record.commit();
}

bool Depositor::SetCashInLimit(int type, const Currency& currency, std::uint32_t value) {
  auto& limit = state_.cashIn.limit;
  limit = limitOf(type, currency, value, units_.record().access()->noteTypes);
  return limit.mode != CashInLimit::kNone;
}
