#include "device-control/recycler/units/cash_units.h"

#include <memory>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/cassette_ids.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"

namespace {

// Where the cash-in cassette is shown as the reject unit, the retract unit must be made for the device's reject unit.
bool CheckLcuTableIntegrity(const OPERATIONINFO& record) {
  const auto& units = record.cdmUnits.units;
  const auto retract = std::ranges::find_if(units, [](const LCUINFO& unit) { return unit.fwType == kCdmRetract; });
  const bool fits = !UnitRoles(record).substitute() || retract == units.end() ||
                    retract->physicalUnits[0].szPositionName.view().starts_with("RejectCassette");
  if (!fits) TraceAlways("CMarsk::_GetSysInfo", "## Not match LCU info ##");
  return fits;
}

// Some modes don't count a unit of the device; the settings keep what lies there meanwhile.
UnitNotes lastKnownNotes(const PhysicalUnits& units, const UnitRoles& roles) {
  UnitNotes notes{};
  for (auto place = kRejectUnit; place < kUnits; ++place) {
    const auto name = formatted("Cassette%d", place);
    if (roles.isCounted(place)) {
      notes[place] = contentsOf(place, units, roles, {}).total();
      Qel_SetRegIntValue(keys::kSysConfig, name, static_cast<int>(notes[place]));
    } else {
      notes[place] = Qel_GetRegIntValue(keys::kSysConfig, name, 0, false);
    }
  }
  return notes;
}

}  // namespace

CashUnits::CashUnits(CQelVornProperty& options, OperationRecord& record, const DeviceFacts& device,
                     const InfoFiles& files)
    : options_(options),
      record_(record),
      device_(device),
      files_(files),
      inoperable_(options),
      locks_(options.IsUseAppLock()) {}

OperationRecord::Load CashUnits::load() {
  const auto loaded = record_.load();
  const auto record = record_.access();
  locks_.load(*record);
  booking_ = {.standIn = StandInCassette::loadedFrom(*record)};
  mapsAnew_ = options_.IsEnableChangeCashUnitInfo();
  return loaded;
}

void CashUnits::copyRecord(OPERATIONINFO& copy) {
  const auto record = record_.access();
  mapUnits(*record);
  copy = *record;
}

void CashUnits::takeIntoUse() {
  const auto record = record_.access();
  if (!record->isNew()) return;
  record->lastAccess = SystemTime::now();
  record.commit();
}

// Commands and their replies.

Movement CashUnits::movementTo(std::uint32_t area, Movement::Purpose purpose) const {
  const auto record = record_.access();
  const auto destination = UnitRoles(*record).destinationOf(area, isRejectUnitFull());
  return {purpose, destination.area, destination.stoodInFor};
}

Byte CashUnits::rejectControl() const {
  const auto configured = static_cast<Byte>(options_.GetSysConfigValue("RejectControl", 1));
  const auto record = record_.access();
  return UnitRoles(*record).rejectControl(configured, isRejectUnitFull());
}

void CashUnits::noteReport(const OperationReply& reply, CountKind kind, const Movement& movement) {
  constexpr Byte kInoperativeBit = 0x80;
  const auto record = record_.access();
  inoperable_.setRetractArea(movement.area);
  received_ = reply.unitStatus();
  auto accepted = received_;
  for (std::size_t i = 0; i < record->physicalUnits.size(); ++i) {
    const int status = i < kCassettes ? statusOfCassette(received_[i]) : statusOfOtherUnit(received_[i]);
    if (status != kUnitInoperative) continue;
    if (inoperable_.accept(*record, i, kind, accepted_[i] & kInoperativeBit)) {
      TraceAlways("CMarsk::UpdateCommonInfo", "Set INOP flag");
      OutOfService::broken(record->physicalUnits[i]);
    } else {
      accepted[i] &= static_cast<Byte>(~kInoperativeBit);
    }
  }
  accepted_ = accepted;
  told_ = true;
}

void CashUnits::book(const OperationReply& reply, const Movement& movement, const Change& more) {
  const auto record = record_.access();
  auto& units = record->physicalUnits;
  std::array<std::int64_t, kUnits> before;
  for (std::size_t i = 0; i < kUnits; ++i) before[i] = units[i].ulCount;
  const auto notesBefore = notesInUnits(*record);
  bookCounts(*record, reply, movement, countOptions(options_), booking_);
  takenIn_ += notesInUnits(*record) - notesBefore;
  inoperable_.clearWorking(units, before, received_);
  if (more) more(*record);
  mapUnits(*record);
  TraceCdmCashUnitInfo("CMarsk::UpdateCashUnitCount", "## PCUInfo", units);
  record.commit();
}

void CashUnits::updateStatus(const OperationRecord::Access& record, const SensorRecord& sensors) {
  const auto before = record->physicalUnits;
  judgeStatus(*record, sensors);
  if (!std::ranges::equal(before, record->physicalUnits, {}, &PCUINFO::usPStatus, &PCUINFO::usPStatus)) record.commit();
}

void CashUnits::judgeStatus(OPERATIONINFO& record, const SensorRecord& sensors) {
  auto options = statusOptions(options_, device_, record);
  options.unidentified = unidentified_;
  auto& units = record.physicalUnits;
  ::updateStatus(units, sensors, told_ ? std::optional(accepted_) : std::nullopt, maxima_, options);
  std::bitset<kUnits> missing;
  for (std::size_t place = 0; place < units.size(); ++place)  // no matter which reject or retract unit it is
    missing[place] = units[place].usPStatus == kUnitMissing && place != kRejectUnit && place != kRetractUnit;
  unidentified_ |= missing;
  hasUnidentified_ = (unidentified_ & ~missing).any();
  booking_.standIn.lendStatus(units, options.roles);
}

void CashUnits::releaseManipulated() {
  const auto record = record_.access();
  auto& units = record->physicalUnits;
  for (std::size_t i = 0; i < units.size(); ++i) {
    if (units[i].usPStatus > kUnitEmpty || !OutOfService::wasOut(units[i])) continue;
    TraceInformation("CMarsk::_Ready", "## m_PCUInfo.PCU[%d].bManipulated [1] -> [0]", i);
    OutOfService::works(units[i]);
  }
}

// The tables.

void CashUnits::follow(OPERATIONINFO& record, const UnitNews& news) {
  const UnitRoles rolesBefore(record);
  for (auto& unit : record.physicalUnits)
    renameNotes(unit.noteNumbers, record.noteTypes, news.types, unit.szPositionName);
  renameNotes(record.cashIn.notes, record.noteTypes, news.types, "Cash-in");
  booking_.standIn.renameNotes(record.noteTypes, news.types);
  const auto before = std::make_unique<OPERATIONINFO>(record);

  const auto table = followUnits(*before, news, options_, device_, cassetteOptions_);
  record.physicalUnits = table.units;
  record.noteTypes = news.types;
  record.deviceType = news.deviceType;
  record.recycleMode = options_.GetRecycleMode();
  record.unitMapping = options_.GetConvPCU2LCU();
  record.p6Control = options_.GetP6Control();
  record.currencies = news.currencies;
  record.serviceVersion = options_.GetServiceVersion() & 0xFF;
  const auto& units = before->physicalUnits;
  if (const UnitRoles roles(record); !units.empty()) {
    const bool keepsShares = roles.keepsSharesOf(rolesBefore);
    if (!keepsShares || roles.p6() != rolesBefore.p6())
      carryOverCounts(record, units, rolesBefore, lastKnownNotes(units, rolesBefore));
    if (!keepsShares) booking_ = {};
  }
  if (table.origins != UnitTable().origins) files_.rearrange(table.origins);

  if (!news.told.sensors.housingOpen()) unidentified_.reset();
  // Another cassette shows after the exchange, but the services must see what the same one is used for now.
  const bool showsAsBefore = std::ranges::equal(units, record.physicalUnits, [](const auto& old, const auto& unit) {
    if (isSameCassette(old, unit)) return haveSameUse(old, unit);
    return !OutOfService::hasNoValue(old) || OutOfService::hasNoValue(unit);
  });
  const bool mapsAnew = news.mapsAnew || mapsAnew_ || !showsAsBefore || !CheckLcuTableIntegrity(record);
  if (mapsAnew) record.cimUnits = record.cdmUnits = {};
  mapsAnew_ = false;
  maxima_ = maximaOf(options_);
  judgeStatus(record, news.told.sensors);
  if (!news.isTest) booking_.standIn.checkSerialNumber(record.physicalUnits, UnitRoles(record), outOfService(options_));
  mapUnits(record);
  if (mapsAnew) keepLastCounted(*before, record);
  TraceCdmCashUnitInfo(news.traceTag(), "## PCUInfo", record.physicalUnits);
  TraceCimCashInfo(news.traceTag(), "## CIM CUInfo:", record.cimUnits);
  TraceCimCashInfo(news.traceTag(), "## CDM CUInfo:", record.cdmUnits);
  const bool otherUnits = record.recycleMode != before->recycleMode || record.unitMapping != before->unitMapping;
  const bool otherUse = !std::ranges::equal(units, record.physicalUnits, haveSameUse);
  if (otherUnits || (news.changedUnits && otherUse && options_.IsAllCheck4AppLock())) locks_.clear(record);
}

bool CashUnits::checkCassetteIds() {
  const auto record = record_.access();
  cassetteIdError_ = IsCassetteIdFromDevice(options_, device_) && !CheckCassetteIds(record->physicalUnits);
  if (cassetteIdError_) record.commit();
  return !cassetteIdError_;
}

void CashUnits::mapUnits(OPERATIONINFO& record) {
  if (record.physicalUnits.size() != kUnits) return;
  const bool areNew = record.cimUnits.units.empty() || record.cdmUnits.units.empty();
  const auto options = mappingOptions(options_, device_, record);
  ::mapUnits(Service::Cim, record.physicalUnits, record.noteTypes, options, record.cimUnits);
  ::mapUnits(Service::Cdm, record.physicalUnits, record.noteTypes, options, record.cdmUnits);
  if (areNew) locks_.restore(record);
}

void CashUnits::mapAnew(OPERATIONINFO& record, bool dispenserToo) {
  const auto before = std::make_unique<OPERATIONINFO>(record);
  record.cimUnits = {};
  if (dispenserToo) record.cdmUnits = {};
  mapUnits(record);
  keepLastCounted(*before, record);
}

// An operator's counts and locks.

CountSetting CashUnits::planSetting(const LogicalUnits& input, SettingOptions options) {
  const auto record = record_.access();
  options.standInInoperative = booking_.standIn.inoperative;
  if (const auto place = UnitRoles(*record).standIn()) booking_.standIn.keepOut(record->physicalUnits[*place]);
  return ::planSetting(input, *record, options);
}

CountSetting CashUnits::planReapply() const {
  const auto record = record_.access();
  return ::planReapply(*record, booking_.standIn.inoperative);
}

bool CashUnits::apply(const CountSetting& setting, bool exchange) {
  const auto record = record_.access();
  ApplyLCUToPCU(setting, *record);
  const UnitRoles roles(*record);
  if (roles.standIn()) booking_.standIn.takeSetting(record->physicalUnits, roles, setting.emptiesStandIn, exchange);
  mapUnits(*record);
  return record.commit();
}

void CashUnits::endExchange() {
  const auto record = record_.access();
  booking_.standIn.clearRequested = false;
}

void CashUnits::checkStandInShares(OPERATIONINFO& record) {
  booking_.standIn.checkShares(record.physicalUnits, UnitRoles(record), outOfService(options_));
}

void CashUnits::clearInoperableCounts(std::bitset<kUnits> exchanged) {
  const auto record = record_.access();
  for (std::size_t place = 0; place < record->physicalUnits.size(); ++place) {
    const auto& unit = record->physicalUnits[place];
    if (exchanged[place] && !OutOfService::wasOut(unit) && isUsable(unit.usPStatus))
      inoperable_.clearAfterExchange(place);
  }
}
