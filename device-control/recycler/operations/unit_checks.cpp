#include "device-control/recycler/operations/unit_checks.h"

#include <utility>

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::CheckCashUnitInop";

// One nation code for each currency.
void setNations(const NoteTypes& types, InitialInfo& info) {
  auto& nations = info.head.nations;
  nations = {};
  std::vector<Currency> seen;
  for (std::size_t i = 0; i + 1 < types.size() && seen.size() < nations.size(); ++i) {
    if (std::find(seen.begin(), seen.end(), types[i].currency) != seen.end()) continue;
    nations[seen.size()] = types[i].device.code[0];
    seen.push_back(types[i].currency);
  }
  info.head.currencies = static_cast<Byte>(seen.size());
}

// A vendor-mode library, if there is one, must be new enough for a cassette that stands in for the retract unit.
bool doesVendorModeAgree(CQelVornProperty& options) {
  const auto mode = UnitMapping(options.GetConvPCU2LCU()).mode;
  if (mergesRetracts(mode)) TraceAlways("CMarsk::CMarsk", ">> Not Available UTC Mode!! <<");
  if (options.GetP6Control() != 0 || (mode != UnitMode::StandInRetract && mode != UnitMode::StandInBoth)) return true;
  const auto check = options.GetSysConfigValue("CheckVdmFile", 1);
  std::string version;
  options.CheckDllFileVersion(&version);
  TraceAlways("CMarsk::CMarsk", ">> Not Available UTC1 Mode!!!! <<");
  return check == 0 || check == 2 || version.empty() || version >= "04.00.01.13";
}

void moveCount(PCUINFO& retract, PCUINFO& reject) {
  const std::int64_t count = retract.ulCount;
  TraceWarning(kTag, "## Move count: %d (%s)->(%s)", count, retract.szPositionName.view(),
               reject.szPositionName.view());
  retract.ulRejectCount += count;
  reject.noteNumbers.add(0, count);
  if (reject.ulCount == 0) reject.ulCount = count;
  reject.ulCashInCount += count;
  retract.ulCount = 0;
  retract.noteNumbers.clearCounts();
}

}  // namespace

UnitChecks::UnitChecks(const Context& context, ControlCommands& control)
    : host_(context.host),
      control_(control),
      commands_(context),
      units_(context.units),
      vendorModeAgrees_(doesVendorModeAgree(host_.options)) {}

void UnitChecks::configure(InitialInfo& info) const {
  const auto record = units_.record().access();
  const auto& units = record->physicalUnits;
  info.namesUnits = true;
  info.head.inhibited = inhibitMask(*record);
  info.head.p6Control = static_cast<Byte>(host_.options.GetP6Control());
  setNations(record->noteTypes, info);
  configureMode(UnitRoles(*record), info);
  if (testMode_) configureTestMode(info);

  for (std::size_t i = 0; i < info.accepted.size(); ++i) {
    auto& notes = info.accepted[i];
    notes.clear();
    if (units[i].usPStatus != kUnitMissing)
      for (const auto& note : units[i].noteNumbers)
        if (const auto code = noteCodeOf(record->noteTypes, note.usNoteID); code != NoteCode()) notes.push_back(code);
    if (i >= kCassettes) continue;
    const int type = static_cast<int>(units[i].fwType);
    const bool isMode = type == kNotFitted || type == kDispenses || type == kRecycles;
    info.tail.modes[i] = static_cast<Byte>(notes.empty() ? kNotFitted : isMode ? type : kTakesCashIn);
  }
}

// The device's own switches may have changed the mode since the start.
void UnitChecks::configureMode(const UnitRoles& roles, InitialInfo& info) const {
  constexpr std::string_view kSetTag = "CMarsk::_SetInitialInfo";
  const auto& options = host_.options;
  const bool merged = mergesRetracts(roles.mode());
  info.head.noRetractUnit = !roles.p6() && (merged || (roles.isStoodInFor(kRetractUnit) && vendorModeAgrees_));
  info.head.handlesRetractedNotes = !roles.p6() && !merged && options.GetHandleEpRetractNotes() != 0;
  if (info.head.noRetractUnit) TraceAlways(kSetTag, ">> Not Available UTC Mode <<");

  const auto cassette = roles.rejectCassette();
  const auto redirected = [&](std::uint32_t area) {
    return cassette && area == kAreaReject ? areaOf(*cassette) : area;
  };
  info.head.standInUnit = static_cast<Byte>(cassette ? areaOf(*cassette) : 0);
  info.tail.level2Position = redirected(options.GetP6Level2StackPosition());
  info.tail.abnormalSerialPosition = redirected(options.GetStackPos4AbnormalSerialNo());
  if (!cassette) return;
  TraceAlways(
      kSetTag,
      "## Set Fennick Mode: DPC Index[%d] \r\ndwP6Level2StackPosition[0x%x] \r\nStackPos4AbnormalSerialNo[0x%x] "
      "\r\nRjToCashInIfBinFull[%d] \r\nConvPCU2LCU[0x%x]",
      *cassette, info.tail.level2Position, info.tail.abnormalSerialPosition, options.GetRjToCashInIfBinFull(),
      options.GetConvPCU2LCU());
}

// Most of it stays when the mode is released, until the process ends.
void UnitChecks::configureTestMode(InitialInfo& info) const {
  info.head.testMode = *testMode_;
  if (*testMode_) info.head.p6Control = 0;
  info.head.noRetractUnit = 1;
  info.head.handlesRetractedNotes = 0;
  if (info.head.standInUnit == 0) info.head.standInUnit = 0xFF;
  auto& tail = info.tail;
  tail.checksInitialCount = 1;
  tail.serialNumbers = {};
  tail.abnormalSerialPosition = 0;
  tail.abnormalSerialOnRollBack = tail.unreadSerial = tail.unreadSerialCharacter = 0;
}

int UnitChecks::inhibitMask() const { return inhibitMask(*units_.record().access()); }

int UnitChecks::inhibitMask(const OPERATIONINFO& record) const {
  if (testMode_ == true) return 0;
  const auto rule = outOfService(host_.options);
  int mask = lockedBits(record) | cashInInhibit_;
  for (std::size_t place = 0; place < record.physicalUnits.size(); ++place) {
    const auto& unit = record.physicalUnits[place];
    const bool mayBeAnother = units_.isUnidentified(place) && unit.usPStatus != kUnitMissing;
    if (mayBeAnother || rule.statusOf(unit)) mask |= inhibitBits(place);
  }
  return mask;
}

int UnitChecks::sendInhibitMask() {
  auto info = control_.initialInfo();
  if (!info.namesUnits) return 0;  // the first configuration will bring it
  const int taken = std::exchange(info.head.inhibited, inhibitMask());
  if (!std::exchange(isSendRequested_, false) && info.head.inhibited == taken && control_.hasTakenInitialInfo())
    return 0;
  return TraceFailure(kTag, "Failed to _SetInitialInfo with return=%d", control_.setInitialInfo(info));
}

int UnitChecks::SetCashInInhibit(bool inhibit, std::optional<std::size_t> cassette) {
  const auto units = units_.table();
  for (std::size_t i = 0; i < kCassettes; ++i) {
    if (cassette.value_or(i) != i) continue;
    cashInInhibit_ &= ~depositBit(i);
    if (inhibit && units[i].fwType & kDispenses) cashInInhibit_ |= depositBit(i);
  }
  isSendRequested_ = true;
  return sendInhibitMask();
}

int UnitChecks::CheckCashUnitInop(bool mayMove) {
  SensorRecord sensors;
  const bool seen = control_.readSensors(sensors) == 0;
  bool moved = false;
  {  // in one go, since a late status poll may bring sensors from before the last movement
    const auto record = units_.record().access();
    if (seen) units_.updateStatus(record, sensors);
    TraceCdmCashUnitInfo(kTag, "## Check PCUInfo", record->physicalUnits);
    moved = seen && judgeRetractUnit(*record, mayMove);
    units_.checkStandInShares(*record);
    if (seen) units_.updateStatus(record, sensors);  // by the new marks
  }
  const int reapplied =
      moved ? TraceFailure(kTag, "Failed to SetCashUnitInformation with return=%d", ReapplyCashUnitInfo()) : 0;
  const int sent = sendInhibitMask();
  return sent != 0 ? sent : reapplied;
}

// Counted notes, but none that the sensors see: somebody has emptied it. True: its count has moved.
bool UnitChecks::judgeRetractUnit(OPERATIONINFO& record, bool mayMove) const {
  constexpr std::uint32_t kTakeOutOfService = 0, kMoveCount = 1;  // values of dwCuMove2RJIfCuEmpty
  auto& units = record.physicalUnits;
  const UnitRoles roles(record);
  const auto place = roles.unitAt(units, "RetractCassette");
  if (!place || std::ranges::none_of(units, [](const auto& unit) { return unit.fwType == kRecycles; })) return false;
  auto& retract = units[*place];
  if (retract.ulCount == 0 || retract.usPStatus != kUnitEmpty) return false;
  // A shared unit goes by the cassettes' reject counters, which also count notes that are still on their way.
  if (roles.mode() == UnitMode::SharedRetract && sharesOf(*place, units, roles).total() == 0) return false;

  const auto choice = host_.options.GetCuMove2RJIfCuEmpty();
  if (choice == kTakeOutOfService) {
    OutOfService::broken(retract);
    TraceAlways(kTag, "## Set Inop Flag=%s", retract.szPositionName.view());
  }
  const bool bothCount = *place != kRejectUnit && roles.isCounted(*place) && roles.isCounted(kRejectUnit);
  if (choice != kMoveCount || !mayMove || !bothCount) return false;
  moveCount(retract, units[kRejectUnit]);
  return true;
}

int UnitChecks::ReapplyCashUnitInfo() {
  const auto setting = units_.planReapply();
  if (const int result = commands_.resetFor(setting)) return result;
  if (const int result = commands_.setCounts(setting)) return result;
  const bool stored = units_.apply(setting, false);
  const int closed = TraceFailure("CMarsk::SetCashUnitInformation", "Failed to _CloseShutter with error=%d",
                                  control_.closeShutter(0, 0, true));
  return closed == 0 && !stored ? xfs::kInternalError : closed;
}

void UnitChecks::CheckChangedCashUnit() {
  const auto rule = outOfService(host_.options);
  if (rule.options().waits) return;
  const auto record = units_.record().access();
  const auto standIn = UnitRoles(*record).standIn();  // nobody knows whose notes it holds
  for (std::size_t place = 0; place < record->physicalUnits.size(); ++place) {
    auto& unit = record->physicalUnits[place];
    const auto* known = place < kCassettes && place != standIn ? lastCounted(*record, place) : nullptr;
    if (OutOfService::isUncounted(unit) && known && isSameCassette(*known, unit) && known->ulValues == unit.ulValues)
      OutOfService::counted(unit);
    if (!rule.seenAgain(unit)) continue;
    units_.clearInoperableCountsInReset(place);
    isSendRequested_ = true;
  }
  traceKnownCassettes(Service::Cdm, *record, false);
  traceKnownCassettes(Service::Cim, *record, false);
  record.commit();
}

bool UnitChecks::haveCassettesChanged() const {
  constexpr std::string_view kChangeTag = "CMarsk::IsHWErrorIfCSTChange";
  const auto record = units_.record().access();
  for (std::size_t i = 0; i < kCassettes && i < record->physicalUnits.size(); ++i) {
    const auto& unit = record->physicalUnits[i];
    const auto set = [&](std::string_view name, int otherwise) {
      return host_.options.GetCassetteValue(unit.szPositionName, name, otherwise);
    };
    if (unit.fwItemType == set("fwItemType", kNoNotes) && unit.fwType == set("fwType", kTakesCashIn) &&
        unit.ulValues == set("ulValues", 1))
      continue;
    TraceError(kChangeTag,
               "Device status changed to HWERROR due to [%s] Changed! \r\n fwItemType = [%d], fwType = [%d], ulValues "
               "= [%d]",
               unit.szPositionName.view(), unit.fwItemType, unit.fwType, unit.ulValues);
    return true;
  }
  TraceAlways(kChangeTag, "ERR_ACT_LOGICAL_RC_ERROR is cleared!");
  return false;
}

bool UnitChecks::IsCassetteSensorClear(std::size_t place) {
  SensorRecord sensors;
  return place < kCassettes && control_.readSensors(sensors) == 0 && !sensors.cassetteMissing(place) &&
         !sensors.notesInCassette(place);
}

std::optional<std::size_t> UnitChecks::usableCashInCassette() {
  SensorRecord sensors;
  if (control_.readSensors(sensors) != 0) return {};
  units_.updateStatus(sensors);
  const auto units = units_.table();
  for (auto place = std::min(units.size(), kCassettes); place-- > 0;)
    if (takesAllNotes(units[place]) && isUsable(units[place].usPStatus)) return place;
  return {};
}

void traceKnownCassettes(Service service, const OPERATIONINFO& record, bool exchanged) {
  for (const auto& logical : tableOf(service, record).units) {
    for (const auto& known : logical.physicalUnits) {
      const auto place = unitAtPosition(record.physicalUnits, known.szPositionName);
      if (!place) continue;
      const auto& unit = record.physicalUnits[*place];
      const auto* state = OutOfService::isInoperative(unit) ? "Enable INOP" : "Disable INOP";
      TraceAlways("CMarsk::CheckChangedCashUnit",
                  exchanged ? "(%s)%s(%s):LCU Serial:%s PCU Serial:%s"
                            : "(%s)%s(%s):LCU Serial:%s PCU Serial:%s \r\nLCU CstType:%s PCU CstType:%s \r\n",
                  service == Service::Cdm ? "CDM" : "CIM", exchanged ? " Exchange " : state, unit.szPositionName.view(),
                  printable(known.serialNumber), printable(unit.serialNumber), printable(known.CstType),
                  printable(unit.CstType));
    }
  }
}
