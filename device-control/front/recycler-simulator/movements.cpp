// The movements of the recycler without a device. Each holds the link while it lasts, and carries its notes from one
// place to another under the state lock.
#include <algorithm>

#include "device-control/front/recycler-simulator/marsk_simulator.h"
#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/xfs_codes.h"
#include "platform/text.h"

// Paying out.

int CMarskSimulator::give(PCUINFO& unit, std::size_t place, int wanted) {
  int given = std::min(wanted, static_cast<int>(unit.ulCount));
  if (const auto failing = failingCassettes_.find(static_cast<int>(place)); failing != failingCassettes_.end()) {
    given = std::min(given, failing->second);
    OutOfService::broken(unit);
    failing->second = 0;
  }
  unit.ulCount -= given;
  unit.ulDispensedCount += given;
  unit.noteNumbers[0].ulCount -= given;
  slot_[unit.noteNumbers[0].usNoteID] += given;
  notPresented_[place] += given;
  return given;
}

int CMarskSimulator::Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) {
  const Turn turn(*this, "dispensing");
  const Fault next = fault(Movement::Dispense);
  delivered = {.currency = Currency(SimulatedUnits::kCurrency)};
  laterBundle_.reset();
  if (!next.moves) return next.result;
  bool isShort = false;
  std::array<int, kCassettes> notes{};
  for (std::size_t i = 0; i < record_.cdmUnits.units.size(); ++i) {
    int left = static_cast<int>(requested[i]);
    for (const auto& physical : record_.cdmUnits.units[i].physicalUnits) {
      const auto place = unitAtPosition(record_.physicalUnits, physical.szPositionName);
      if (left == 0 || !place || *place >= kCassettes) continue;
      const int given = give(record_.physicalUnits[*place], *place, left);
      delivered.currency = record_.cdmUnits.units[i].szCurrencyID.view();
      left -= given, notes[*place] += given;
      delivered.counts[i] += static_cast<std::uint32_t>(given);
      delivered.amount += static_cast<std::uint64_t>(given * physical.ulValues);
    }
    isShort = isShort || left != 0;
  }
  const int result = next.result == 0 && isShort ? xfs::kCashUnitError : next.result;
  if (continuation) {
    laterBundle_ = delivered;
    isLaterBundleBooked_ = false;
  } else {
    record_.presented = {};
    bookPresented(delivered, 1);
  }
  units_.settle();
  Qel_SetRegStringValue(keys::kVorn, "LastDispNotes",
                        formatted("%d,%d,%d,%d,%d", notes[0], notes[1], notes[2], notes[3], notes[4]));
  return result;
}

void CMarskSimulator::bookLaterBundle(bool presented) {
  if (laterBundle_ && std::exchange(isLaterBundleBooked_, presented) != presented)
    bookPresented(*laterBundle_, presented ? 1 : -1);
}

void CMarskSimulator::bookPresented(const Delivered& delivered, int sign) {
  auto& presented = record_.presented;
  presented.currency = delivered.currency;
  presented.amount += sign * static_cast<std::int64_t>(delivered.amount);
  presented.counts.count = record_.cdmUnits.units.size();
  for (std::size_t i = 0; i < presented.counts.size(); ++i)
    presented.counts[i] += sign * std::int64_t{delivered.counts[i]};
}

int CMarskSimulator::Present() {
  const Turn turn(*this, "presenting");
  const Fault next = fault(Movement::Present);
  bookLaterBundle(next.moves);
  if (!next.moves) return next.result;
  laterBundle_.reset();
  shutterOpen_ = true;
  for (std::size_t i = 0; i < kCassettes; ++i)
    record_.physicalUnits[i].ulPresentedCount += std::exchange(notPresented_[i], 0);
  customerActs(&CMarskSimulator::takeNotes);
  return next.result;
}

// Taking back.

int CMarskSimulator::Reject() {
  const Turn turn(*this, "rejecting");
  const Fault next = fault(Movement::Reject);
  if (!next.moves) return next.result;
  units_.store(kRejectUnit, std::exchange(slot_, {}));
  notPresented_ = {};
  laterBundle_.reset();
  units_.settle();
  return next.result;
}

int CMarskSimulator::Retract(const RetractRequest& request) {
  const Turn turn(*this, "retracting");
  const Fault next = fault(Movement::Retract);
  if (!next.moves) return next.result;
  takeBack(request.area);
  return next.result;
}

void CMarskSimulator::takeBack(std::uint16_t area) {
  pour(slot_, escrow_);
  notPresented_ = {};
  laterBundle_.reset();
  if (area == kToCassette)
    units_.storeInRecyclers(std::exchange(escrow_, {}));
  else if (area != kToEscrow)
    units_.store(area == kToRejectUnit ? kRejectUnit : kRetractUnit, std::exchange(escrow_, {}));
  else if (host_.options.IsRetractToCSM())
    pour(escrow_, slot_);  // the escrow is only their way back
  units_.settle();
}

int CMarskSimulator::Reset(std::uint8_t, std::uint16_t targetUnit, const RetractRequest& request) {
  const Turn turn(*this, "initializing");
  const Fault next = fault(Movement::Reset);
  if (!next.moves) return next.result;
  shutterOpen_ = false;
  if (targetUnit != 0)
    takeBack(request.area);
  else
    pour(escrow_, slot_);
  if (next.result != 0) return next.result;
  statusFlags_ = 0;
  host_.errors.report(xfs::kCdmStatus, kNoError, "System OK!");
  return 0;
}

int CMarskSimulator::ExecuteAutoRecovery4CashIn() { return Reset(0, 0, {}); }

int CMarskSimulator::Initialize(bool, bool toStacker) {
  const Turn turn(*this, "initializing");
  shutterOpen_ = false;
  if (toStacker) return 0;
  for (Notes* place : {&slot_, &escrow_}) units_.store(kRejectUnit, std::exchange(*place, {}));
  notPresented_ = {};
  return 0;
}

// The shutter.

int CMarskSimulator::OpenShutter(std::uint16_t position, bool) {
  const Turn turn(*this, "opening shutter");
  const Fault next = fault(Movement::OpenShutter);
  if (!next.moves) return next.result;
  shutterOpen_ = true;
  const bool forInsertion = (position & 0xFF) != 0;
  customerActs(forInsertion ? &CMarskSimulator::insertUsualNotes : &CMarskSimulator::takeNotes);
  return next.result;
}

int CMarskSimulator::CloseShutter(std::uint16_t, bool, bool) {
  const Turn turn(*this, "closing shutter");
  const Fault next = fault(Movement::CloseShutter);
  if (std::exchange(snatches_, false) && shutterOpen_) pour(slot_, customer_);
  if (next.moves) shutterOpen_ = false;
  if (std::exchange(dropsNote_, false) && !customer_.empty())
    --customer_.begin()->second, ++slot_[customer_.begin()->first];
  return next.result;
}

// Paying in.

int CMarskSimulator::CashInStart(bool) {
  const std::lock_guard lock(state_);
  record_.cashIn.refused = 0;
  record_.cashIn.notes = {};
  return 0;
}

int CMarskSimulator::CashIn(NOTENUMBERLIST& newNotes, bool closeRequired) {
  const Turn turn(*this, "counting");
  newNotes = {};
  if (closeRequired) return 0;  // the close has counted
  const Fault next = fault(Movement::CashIn);
  if (!next.moves) return next.result;
  int room = static_cast<int>(host_.options.GetMaxAcceptCount()) - totalOf(escrow_);
  for (auto& [id, count] : slot_) {
    const auto refused = refused_.find(id);
    const bool isOn = std::ranges::any_of(
        record_.noteTypes, [id = id](const auto& type) { return type.usNoteID == id && type.configured; });
    const int good = id == 0 || !isOn ? 0 : std::max(0, count - (refused == refused_.end() ? 0 : refused->second));
    const int accepted = std::min(good, room);
    room -= accepted, count -= accepted;
    record_.cashIn.refused += count;
    if (accepted == 0) continue;
    escrow_[id] += accepted;
    newNotes.add(id, accepted, kGenuine);
    record_.cashIn.notes.add(id, accepted, kGenuine);
  }
  std::erase_if(slot_, [](const auto& entry) { return entry.second == 0; });
  refused_.clear();
  return next.result;
}

int CMarskSimulator::CashInEnd() {
  const Turn turn(*this, "storing");
  if (totalOf(escrow_) == 0) return xfs::kCimNoItems;
  const Fault next = fault(Movement::CashInEnd);
  if (!next.moves) return next.result;
  units_.storeInRecyclers(std::exchange(escrow_, {}));
  units_.settle();
  return next.result;
}

int CMarskSimulator::CashInRollBack() {
  const Turn turn(*this, "rollback");
  if (totalOf(escrow_) == 0) return xfs::kCimNoItems;
  const Fault next = fault(Movement::RollBack);
  if (next.moves) pour(escrow_, slot_);
  return next.result;
}

// The note comes back into the slot. Notes of one kind have one signature.
int CMarskSimulator::CreateP6Signature(P6Signature& signature) {
  constexpr std::size_t kBytes = 121'700;
  const Turn turn(*this, "counting");
  signature = {};
  if (slot_.empty() || slot_.begin()->first == 0) return 0;
  signature = {static_cast<std::uint16_t>(slot_.begin()->first), 1, std::vector<Byte>(kBytes)};
  for (std::size_t i = 0; i < kBytes; ++i) signature.data[i] = static_cast<Byte>(i * signature.noteId);
  return totalOf(slot_) == 1 ? 0 : xfs::kCimTooManyItems;
}

// Upkeep.

int CMarskSimulator::TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed) {
  const Turn turn(*this, "testing");
  const Fault next = fault(Movement::Test);
  if (!next.moves) return next.result;
  auto flag = tested.begin();
  for (const auto& logical : record_.cdmUnits.units) {
    for (const auto& copy : logical.physicalUnits) {
      if (flag == tested.end()) break;
      bool& done = *flag++;
      const auto place = *unitAtPosition(record_.physicalUnits, copy.szPositionName);
      auto& unit = record_.physicalUnits[place];
      if (done || !(unit.fwType & kDispenses)) continue;
      const bool tries = !logical.bAppLock && unit.usPStatus < kUnitEmpty;
      completed = completed || tries;
      done = !tries || give(unit, place, 1) == 0;
    }
  }
  if (!completed) return xfs::kNotDispensable;
  takeBack(request.area);
  return next.result;
}

int CMarskSimulator::Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool) {
  const Turn turn(*this, "taking up");
  const Fault next = fault(Movement::TakeUp);
  if (!next.moves) return next.result;
  const auto before = taken;
  for (std::size_t i = 0; i < record_.cimUnits.units.size(); ++i) {
    for (const auto place : cassettesOf(record_.cimUnits.units[i], record_.physicalUnits)) {
      auto& cassette = record_.physicalUnits[place];
      if (cassette.usPStatus > kUnitEmpty) continue;
      for (auto& kind : cassette.noteNumbers) {
        const auto given = std::min(requested[i], static_cast<std::uint32_t>(kind.ulCount));
        if (given == 0) continue;
        kind.ulCount -= given;
        cassette.ulCount -= given;
        requested[i] -= given;
        taken[i] += given;
        slot_[kind.usNoteID] += static_cast<int>(given);
        notes.notes.add(kind.usNoteID, given);
      }
    }
  }
  units_.settle();
  return taken == before ? xfs::kNotDispensable : next.result;
}
