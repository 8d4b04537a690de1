#include "device-control/recycler/booking/stand_in_cassette.h"

#include <vector>

#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::UpdateDPCUnitCount", kTotalTag = "CMarsk::SetTotalDPCCount";

// The units that the cassette stands in for.
std::vector<PCUINFO*> guestsOf(PhysicalUnits& units, const UnitRoles& roles) {
  std::vector<PCUINFO*> guests;
  for (const auto place : {kRejectUnit, kRetractUnit})
    if (roles.isStoodInFor(place)) guests.push_back(&units[place]);
  return guests;
}

// The cassette itself comes first.
std::vector<PCUINFO*> sharersOf(PhysicalUnits& units, const UnitRoles& roles) {
  auto sharers = guestsOf(units, roles);
  sharers.insert(sharers.begin(), &units[*roles.standIn()]);
  return sharers;
}

// The device gives what lies on top, whoever's it is. As far as that reaches it comes off the cassette's own share.
void takeOffGiven(PhysicalUnits& units, const UnitRoles& roles, const NOTENUMBERLIST& content) {
  for (const auto& note : sharesOf(*roles.standIn(), units, roles)) {
    auto given = counted(note.ulCount) - content.countOf(note.usNoteID);
    for (auto* unit : sharersOf(units, roles)) {
      const auto share = std::max<std::int64_t>(std::min(given, unit->noteNumbers.countOf(note.usNoteID)), 0);
      unit->noteNumbers.add(note.usNoteID, -share);
      given -= share;
    }
  }
}

void addMoved(OPERATIONINFO& record, const UnitRoles& roles, const StandInCassette::Report& report, bool operations) {
  auto& units = record.physicalUnits;
  const auto place = report.stoodInFor == kAreaReject    ? kRejectUnit
                     : report.stoodInFor == kAreaRetract ? kRetractUnit
                                                         : *roles.standIn();
  auto &destination = units[place], &retract = units[kRetractUnit];
  destination.noteNumbers.merge(report.moved);
  destination.ulCashInCount += report.moved.total();
  destination.ulDispensedCount = destination.ulPresentedCount = 0;

  std::int64_t retracted = 0;
  for (auto* unit : sharersOf(units, roles)) {
    if (!operations || unit != &retract) unit->ulCount = unit->noteNumbers.total();
    if (report.counters.retracted == 0) unit->ulRetractedCount = 0;
    retracted += unit->ulRetractedCount;
  }
  TraceNormal(kTag, "EP RetractedCount[%d]", report.counters.retracted);
  if (report.counters.retracted > retracted) destination.ulRetractedCount += report.counters.retracted - retracted;
  if (operations && place == kRetractUnit && report.moved.total() != 0) ++retract.ulCount;
}

void lendLimits(PhysicalUnits& units, const UnitRoles& roles) {
  auto& cassette = units[*roles.standIn()];
  for (auto* guest : guestsOf(units, roles)) {
    guest->ulInterCashInCount = 0;
    guest->ulMaximum = cassette.ulMaximum;
    guest->ulMinimum = cassette.ulMinimum;
    guest->bHardwareSensors = cassette.bHardwareSensors;
  }
  if (roles.isStoodInFor(kRetractUnit)) cassette.ulRejectCount = units[kRetractUnit].ulRejectCount = 0;
  if (roles.isStoodInFor(kRejectUnit)) units[kRejectUnit].ulRejectCount = rejectsOfDispensingUnits(units);
}

}  // namespace

StandInCassette StandInCassette::loadedFrom(const OPERATIONINFO& record) {
  StandInCassette loaded;
  if (const auto place = UnitRoles(record).standIn()) {
    loaded.backup = record.physicalUnits[*place];
    loaded.inoperative = loaded.backup->usPStatus == kUnitManipulated || loaded.backup->usPStatus == kUnitInoperative;
  }
  return loaded;
}

void StandInCassette::renameNotes(const NoteTypes& before, const NoteTypes& now) {
  if (backup) ::renameNotes(backup->noteNumbers, before, now, "Stand-in");
  ::renameNotes(reference, before, now, "Stand-in");
}

bool StandInCassette::book(OPERATIONINFO& record, const UnitRoles& roles, const Report& report,
                           const CountOptions& options) {
  auto& units = record.physicalUnits;
  auto& cassette = units[*roles.standIn()];
  const bool wasSameOut = noticeOutage(cassette);
  if (inoperative) TraceAlways(kTag, "NotAvailableModeINOP TRUE!");

  if (report.gaveNotes) takeOffGiven(units, roles, report.content);
  addMoved(record, roles, report, options.countsOperations);
  reference = report.content;
  cassette.ulInterCashInCount = reference.total();
  const bool isShared = hasShares(units, roles);
  lendLimits(units, roles);
  clearEmptied(units, roles, report.counters);
  if (roles.isStoodInFor(kRetractUnit))
    record.retractOperations = options.countsOperations ? units[kRetractUnit].noteNumbers.total() : 0;
  if (roles.isStoodInFor(kRejectUnit) && options.countsOperations) record.rejectOperations = 0;
  judgeReturn(cassette, wasSameOut, options.outOfService.options().follows);
  return isShared;
}

// From here on its counts are those of before. True: it was out of service, and is still the same cassette.
bool StandInCassette::noticeOutage(PCUINFO& cassette) {
  const bool isOut = backup && (cassette.usPStatus == kUnitManipulated || OutOfService::isInoperative(cassette) ||
                                cassette.szPositionName != backup->szPositionName);
  if (!isOut || inoperative) return false;
  copyCounts(*backup, cassette);
  inoperative = true;
  TraceError(kTag, "Change CahinCast info!");
  TraceError(kTag, "Change Status [%d] PositionName [%s] -> [%s]", cassette.usPStatus, backup->szPositionName.view(),
             cassette.szPositionName.view());
  return cassette.serialNumber == backup->serialNumber;
}

// While it is out of service the units keep theirs, whatever the device counts.
bool StandInCassette::hasShares(const PhysicalUnits& units, const UnitRoles& roles) const {
  const auto place = *roles.standIn();
  const auto real = reference.total(), logical = sharesOf(place, units, roles).total();
  const bool isShared = real == 0 || logical != 0 || inoperative;
  TraceNormal(kTotalTag, "Position[%d] Real Total Count[%d] Logical TotalCount [%d] Return [%d]", place, real, logical,
              isShared);
  return isShared;
}

// What the device counts as 0 is 0 for all that share it. One that is out of service waits for the exchange to say so.
void StandInCassette::clearEmptied(PhysicalUnits& units, const UnitRoles& roles,
                                   const OperationReply::Counters& counters) const {
  const auto place = *roles.standIn();
  const auto isCleared = [&](std::int64_t count) { return (count == 0 && !inoperative) || clearRequested; };
  const bool isEmptied = isCleared(reference.total()), hasNoCashIn = isCleared(counters.cashIn);
  if (isEmptied) TraceNormal(kTotalTag, "index[%d] Real Count [%d] ", place, reference.total());
  if (hasNoCashIn)
    TraceNormal(kTotalTag, "index[%d] Logical CashinCount [%d] Real CashinCount [%d] ", place,
                units[place].ulCashInCount, counters.cashIn);
  for (auto* unit : sharersOf(units, roles)) {
    if (hasNoCashIn) unit->ulCashInCount = 0;
    if (!isEmptied) continue;
    unit->ulCount = unit->ulDispensedCount = unit->ulPresentedCount = unit->ulRejectCount = 0;
    unit->noteNumbers.clearCounts();
  }
}

void StandInCassette::judgeReturn(const PCUINFO& cassette, bool wasSameOut, OutOfService::Follows follows) {
  if (follows == OutOfService::Follows::Any && inoperative && (cassette.usPStatus <= kUnitEmpty || wasSameOut)) {
    TraceAlways(kTag, wasSameOut ? "Not Change Serial!" : "NotAvailableModeINOP FALSE!");
    inoperative = false;
  }
  if (follows == OutOfService::Follows::None) inoperative = false;  // what its record says is enough from here on
}

void StandInCassette::lendStatus(PhysicalUnits& units, const UnitRoles& roles) const {
  if (!backup) return;
  const auto status = roles.standIn() ? units[*roles.standIn()].usPStatus : U16(int{kUnitMissing});
  for (auto* guest : guestsOf(units, roles)) {
    guest->usPStatus = status;
    if (status <= kUnitEmpty) OutOfService::released(*guest);
  }
}

void StandInCassette::checkSerialNumber(PhysicalUnits& units, const UnitRoles& roles,
                                        const OutOfService& outOfService) {
  if (!backup || !roles.standIn()) return;
  auto& cassette = units[*roles.standIn()];
  if (cassette.usPStatus >= kUnitInoperative && !inoperative) return;
  if (outOfService.options().follows == OutOfService::Follows::Any &&
      (inoperative || cassette.serialNumber != backup->serialNumber)) {
    TraceError("CMarsk::CheckNotAvailableModeCSTSerialNum", "Change CST SerialNum");
    outOfService.options().waits ? OutOfService::pulled(cassette) : outOfService.unaccountable(cassette);
    cassette.usPStatus = int{*outOfService.statusOf(cassette)};
    inoperative = true;
  }
  keepOut(cassette);
}

void StandInCassette::takeSetting(PhysicalUnits& units, const UnitRoles& roles, bool emptied, bool exchange) {
  auto& cassette = units[*roles.standIn()];
  if (emptied) inoperative = false;
  if (emptied && exchange) {
    TraceAlways("CMarsk::ClearNotAvailableModeCount", "PCU_NOT_AVAILABLE_UTC_MODE Clear Inop");
    clearRequested = true;
    OutOfService::released(cassette);
    cassette.usPStatus = int{kUnitEmpty};
    lendStatus(units, roles);
  }
  if (!inoperative) backup = cassette;
}

void StandInCassette::keepOut(PCUINFO& cassette) const {
  if (!inoperative) return;
  if (cassette.usPStatus == kUnitManipulated) OutOfService::pulled(cassette);
  if (cassette.usPStatus == kUnitInoperative) OutOfService::broken(cassette);
}

void StandInCassette::checkShares(PhysicalUnits& units, const UnitRoles& roles, const OutOfService& outOfService) {
  constexpr std::string_view kCheckTag = "CMarsk::CheckCashUnitInop";
  if (!roles.standIn()) return;
  auto& cassette = units[*roles.standIn()];
  const auto shares = sharesOf(*roles.standIn(), units, roles);
  const auto differing = std::find_if(reference.begin(), reference.end(), [&](const NoteNumber& note) {
    return shares.countOf(note.usNoteID) != counted(note.ulCount);
  });
  if (differing != reference.end())
    TraceError(kCheckTag, "### Not Match NoteCount ID [%d] SP[%d] EP[%d]###", differing->usNoteID,
               shares.countOf(differing->usNoteID), differing->ulCount);
  else if (shares.total() == cassette.ulInterCashInCount)
    return;

  TraceError(kCheckTag, "### Set Inop Flag Logical Total Count[%d] Real Count[%d] ###", shares.total(),
             cassette.ulInterCashInCount);
  for (auto* guest : guestsOf(units, roles)) OutOfService::broken(*guest);
  outOfService.unaccountable(cassette);
  inoperative = true;
}
