#include "device-control/recycler/operations/unit_checks.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/vorn_trace.h"

namespace {

// One nation code for each currency.
void setNations(const NoteTypes& types, InitialInfo& info) {
  auto& nations = info.head.nations;
  std::vector<Currency> seen;
  nations = {};
  for (std::size_t i = 0; i + 1 < types.size() && seen.size() < nations.size(); ++i) {
    if (std::find(seen.begin(), seen.end(), types[i].currency) != seen.end()) continue;
    nations[seen.size()] = types[i].device.code[0];
    seen.push_back(types[i].currency);
  }
  info.head.currencies = static_cast<Byte>(seen.size());
}

}  // namespace

void UnitChecks::configure(InitialInfo& info) const {
  const auto record = units_.record().access();
  const auto& units = record->physicalUnits;
  const bool manipulatedToo = host_.options.GetCuMANIPIfPCUMiss() != 0;
  int inhibited = 0;
  for (std::size_t i = 0; i < units.size(); ++i)
    if (units[i].bINOP || units[i].bNotConfiged || (units[i].bManipulated && manipulatedToo))
      inhibited |= inhibitBits(i);
  info.namesUnits = true;
  info.head.inhibited = inhibited;
  info.head.p6Control = static_cast<Byte>(host_.options.GetP6Control());
  setNations(record->noteTypes, info);

  for (std::size_t i = 0; i < info.accepted.size(); ++i) {
    auto& notes = info.accepted[i];
    notes.clear();
    if (units[i].usPStatus != kUnitMissing)
      for (const auto& note : units[i].noteNumbers)
        if (const auto code = noteCodeOf(record->noteTypes, note.usNoteID); code != NoteCode()) notes.push_back(code);
    if (i >= kCassettes) continue;
    const int type = static_cast<int>(units[i].fwType);
    const bool known = type == kNotFitted || type == kDispenses || type == kRecycles;
    info.tail.modes[i] = static_cast<Byte>(notes.empty() ? kNotFitted : known ? type : kTakesCashIn);
  }
}

int UnitChecks::CheckCashUnitInop() {
  constexpr std::string_view kTag = "CMarsk::CheckCashUnitInop";
  SensorRecord sensors;
  if (control_.readSensors(sensors) == 0) units_.updateStatus(sensors);

  auto info = control_.initialInfo();
  const int before = info.head.inhibited;
  {
    const auto record = units_.record().access();
    TraceCdmCashUnitInfo(kTag, "## Check PCUInfo", record->physicalUnits);
    judgeRetractUnit(*record);
    for (std::size_t i = 0; i < kCassettes; ++i)
      if (record->physicalUnits[i].bINOP) info.head.inhibited = info.head.inhibited | inhibitBits(i);
  }
  if (!info.namesUnits) return 0;  // the first configuration will lock them
  if (info.head.inhibited == before && control_.hasTakenInitialInfo()) return 0;
  return TraceFailure(kTag, "Failed to _SetInitialInfo with return=%d", control_.setInitialInfo(info));
}

// Counted notes, but none that the sensors see: somebody has emptied it.
void UnitChecks::judgeRetractUnit(OPERATIONINFO& record) const {
  auto& units = record.physicalUnits;
  const bool recycles =
      std::any_of(units.begin(), units.end(), [](const PCUINFO& unit) { return unit.fwType == kRecycles; });
  const auto place = unitAtPosition(units, "RetractCassette");
  if (!recycles || !place) return;
  auto& retract = units[*place];
  if (retract.ulCount == 0 || retract.usPStatus != kUnitEmpty || host_.options.GetCuMove2RJIfCuEmpty() != 0) return;
  retract.bINOP = 1;
  retract.usInopMark = 1;
  TraceAlways("CMarsk::CheckCashUnitInop", "## Set Inop Flag=%s", retract.szPositionName.view());
}

bool UnitChecks::haveCassettesChanged() const {
  constexpr std::string_view kTag = "CMarsk::IsHWErrorIfCSTChange";
  const auto& options = host_.options;
  const auto record = units_.record().access();
  for (std::size_t i = 0; i < kCassettes && i < record->physicalUnits.size(); ++i) {
    const auto& unit = record->physicalUnits[i];
    const auto set = [&](std::string_view name, int otherwise) {
      return options.GetCassetteValue(unit.szPositionName, name, otherwise);
    };
    if (unit.fwItemType == set("fwItemType", kNoNotes) && unit.fwType == set("fwType", kTakesCashIn) &&
        unit.ulValues == set("ulValues", 1))
      continue;
    TraceError(kTag,
               "Device status changed to HWERROR due to [%s] Changed! \r\n fwItemType = [%d], fwType = [%d], ulValues "
               "= [%d]",
               unit.szPositionName.view(), unit.fwItemType, unit.fwType, unit.ulValues);
    return true;
  }
  TraceAlways(kTag, "ERR_ACT_LOGICAL_RC_ERROR is cleared!");
  return false;
}

int UnitChecks::followChangedUnits() const {
  const auto& options = host_.options;
  if (options.IsEnableChangeCashUnitInfo() || !hasExtendedInput(options, device_)) return 0;
  return static_cast<int>(options.GetCuMANIPIfPCUMiss());
}
