#include "device-control/recycler/units/unit_builder.h"

#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/cassette_ids.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::CreateCashUnitInfo", kUpdateTag = "CMarsk::UpdateCashUnitInfo";
constexpr int kAllNations = 251;

struct OtherUnit {
  std::string_view position, id;
  PhysicalType type;
};

OtherUnit otherUnitAt(std::size_t place, UnitMode mode) {
  constexpr OtherUnit kReject{"RejectCassette", "RJCST", kTakesRejects},
      kRetract{"RetractCassette", "RTCST", kTakesRetracts};
  if (place == kForgeryUnit) return {"ForgeryCassette", "P6CST", kTakesCashIn};
  if (mode != UnitMode::RejectAsRetract) return place == kRejectUnit ? kReject : kRetract;
  return place == kRejectUnit ? kRetract : OtherUnit{"UTCCassette", "UTCST", kTakesRetracts};
}

UnitMode modeOf(const CQelVornProperty& options) { return UnitMapping(options.GetConvPCU2LCU()).mode; }
std::string positionOf(std::size_t cassette) { return formatted("Cassette%c", static_cast<char>('A' + cassette)); }

// The retract unit's limit covers the forgery unit, too, unless forgeries have a unit of their own. One that takes no
// notes has none.
UnitMaxima limitsOf(const CQelVornProperty& options, std::uint32_t (CQelVornProperty::*limit)(std::string_view) const) {
  const auto mode = modeOf(options);
  UnitMaxima limits;
  for (std::size_t i = 0; i < kUnits; ++i)
    limits[i] = i < kCassettes ? (options.*limit)(positionOf(i)) : (options.*limit)(otherUnitAt(i, mode).position);
  if (options.GetP6Control() == 0) limits[kRetractUnit] += limits[kForgeryUnit];
  if (mergesRetracts(mode) || mode == UnitMode::StandInRetract || mode == UnitMode::StandInBoth)
    limits[kRetractUnit] = 0;
  return limits;
}

void traceBlock(std::string_view tag, std::size_t place, const CassetteBlock& block) {
  TraceAlways(tag, "## NationCode:%d", block.nation);
  TraceAlways(tag, "## RC%d: DipSwInfo[0x%02X]", place + 1, block.dip);
  TraceAlways(tag, "## SerialNum:%s", printable(block.serialNumber));
  std::vector<Byte> codes;
  for (const auto& code : block.codes) codes.insert(codes.end(), code.begin(), code.end());
  TraceByteTriples(tag, "## NoteIDBySP:", codes);
  TraceUShortArray(tag, positionOf(place), block.counts);
}

void appendUnknownNotes(PCUINFO& unit) {
  if (unit.fwItemType & kAllNotes && !unit.noteNumbers.find(0)) unit.noteNumbers.append({});
}

bool sameCassette(const PCUINFO& left, const PCUINFO& right) {
  const auto holds = [](const NOTENUMBERLIST& notes, const NOTENUMBERLIST& others) {
    return std::all_of(others.begin(), others.end(), [&](const auto& note) { return notes.find(note.usNoteID); });
  };
  return left.fwType == right.fwType && left.serialNumber == right.serialNumber && left.CstType == right.CstType &&
         left.ulValues == right.ulValues && left.noteNumbers.size() == right.noteNumbers.size() &&
         holds(left.noteNumbers, right.noteNumbers);
}

}  // namespace

UnitBuilder::UnitBuilder(const CQelVornProperty& options, const DeviceFacts& device, const NoteTypes& types,
                         std::size_t currencies, const CassetteOptions& exchanged)
    : options_(options),
      device_(device),
      types_(types),
      currencies_(currencies),
      exchanged_(exchanged),
      extended_(hasExtendedInput(options, device)) {}

bool UnitBuilder::sharesCassetteE(const CQelVornProperty& options, const SystemReply& system) {
  return modeOf(options) == UnitMode::CassetteEForRejects && system.cassettesFitted() == kCassetteE;
}

UnitMaxima UnitBuilder::maxima(const CQelVornProperty& options) {
  return limitsOf(options, &CQelVornProperty::GetMaxValue);
}

void UnitBuilder::build(PhysicalUnits& units, const SystemReply& system) const {
  TraceAlways(kTag, "## USE Dip switch mode %d", extended_);
  TraceDump(kTag, "## DipSwitch:", system.dipSwitches);
  TraceDump(kTag, "## SystemResetInfo:", system.resetInformation);
  units.count = kUnits;
  const auto most = maxima(options_), least = limitsOf(options_, &CQelVornProperty::GetMinValue);
  for (std::size_t i = 0; i < kUnits; ++i) {
    auto& unit = units[i];
    unit.bNotConfiged = 0;
    if (i < kCassettes)
      buildCassette(unit, i, system);
    else
      buildOtherUnit(unit, i);
    if (unit.ulMaximum == 0) unit.ulMaximum = most[i];
    if (unit.ulMinimum == 0) unit.ulMinimum = least[i];
    unit.bHardwareSensors = 1;
    markLevel2Position(unit, i);
    TraceAlways(kTag, "szPhysicalPositionName: %s CstType:%s szUnitID: %s", unit.szPositionName.view(),
                printable(unit.CstType), unit.szUnitID.view());
  }
}

void UnitBuilder::buildOtherUnit(PCUINFO& unit, std::size_t place) const {
  const auto other = otherUnitAt(place, modeOf(options_));
  const auto p6 = options_.GetP6Control();
  unit.szPositionName = other.position;
  unit.szUnitID = other.id;
  unit.fwType = int{other.type};
  unit.fwItemType = place == kForgeryUnit && p6 & 0x01 ? kForgeries : kAllNotes;
  if (p6 & 0x02 && options_.GetP6Level2StackPosition() & areaOf(place))
    unit.fwItemType = unit.fwItemType | kLevel2Notes;
  unit.ulValues = 0;
  unit.serialNumber = "0000000000";
  unit.CstType = "00000";
  takeAllTypes(unit);
}

// It has no switches of its own: its notes lie in the reject unit.
void UnitBuilder::buildSharedCassette(PCUINFO& unit) const {
  unit.szUnitID = "CST_E";
  unit.fwType = kTakesCashIn;
  unit.fwItemType = kAllNotes;
  unit.ulValues = 0;
  unit.serialNumber = kSerialOfSharedE;
  unit.CstType = "00000";
  takeAllTypes(unit);
}

void UnitBuilder::takeAllTypes(PCUINFO& unit) const {
  std::vector<int> ids;
  for (const auto& type : types_) ids.push_back(type.usNoteID);  // with the last row, the unknown notes
  setNotes(unit, ids);
}

void UnitBuilder::buildCassette(PCUINFO& unit, std::size_t place, const SystemReply& system) const {
  const auto& block = system.cassettes[place];
  unit.szPositionName = positionOf(place);
  traceBlock(kTag, place, block);
  if (place == kCassetteE && sharesCassetteE(options_, system)) return buildSharedCassette(unit);
  if (place >= system.cassettesFitted()) {
    unit.fwType = kNotFitted;
    return;
  }
  auto notes = nationOf(block, place);
  if (system.sensors.cassetteMissing(place)) {
    setUpMissing(unit, place, notes);
  } else {
    identify(unit, place, block);
    if (extended_) {
      takeDefaults(unit, place);
      notes.ids = noteIdsOf(types_, unit.ulValues, notes.currency);
    } else {
      notes.ids = notesBySwitches(types_, unit.CstType, notes.currency);
      unit.fwType = typeBySwitch(block.dip & 0x10, commonValue(types_, notes.ids), notes.currency);
    }
  }
  takeNoteSet(unit, notes);
}

void UnitBuilder::identify(PCUINFO& unit, std::size_t place, const CassetteBlock& block) const {
  const bool ownId = IsCassetteIdFromDevice(options_, device_);
  unit.szUnitID = formatted("CST_%c", ownId ? block.idLetter : static_cast<char>('A' + place));
  if (ownId && !block.hasLetter()) unit.szUnitID = kBlankUnitId;
  unit.serialNumber = block.serialNumber;
  unit.CstType = block.type();
}

void UnitBuilder::takeDefaults(PCUINFO& unit, std::size_t place) const {
  unit.ulValues = options_.GetCassetteValue(unit.szPositionName, "ulValues", 0);
  unit.fwType = options_.GetCassetteValue(unit.szPositionName, "fwType", kTakesCashIn);
  unit.fwItemType = options_.GetCassetteValue(unit.szPositionName, "fwItemType", kAllNotes);
  TraceAlways("CMarsk::GetDefaultCSTInfo", "[%d] values %d fwtype %d fwitemtype %d", place, unit.ulValues, unit.fwType,
              unit.fwItemType);
}

void UnitBuilder::setUpMissing(PCUINFO& unit, std::size_t place, NoteSet& notes) const {
  if (!IsCassetteIdFromDevice(options_, device_)) unit.szUnitID = formatted("CST_%c", static_cast<char>('A' + place));
  unit.serialNumber = "FFFFFFFFFF";
  std::string type = "10000";
  Qel_GetRegStringValueEx(keys::kSysConfig, unit.szPositionName, type);
  unit.CstType = type;
  const bool keepsSetting = options_.GetCuMANIPIfPCUMiss() != 0;
  if (const auto& option = exchanged_[place]; option && !extended_ && unit.fwType != kNotFitted) {
    unit.fwType = option->type;
    if (option->type == kTakesCashIn && option->value == 0) notes.nation = kAllNations;
    notes.ids = noteIdsOf(types_, option->value, option->currency);
  } else if (!extended_) {
    notes.ids = notesBySwitches(types_, unit.CstType, notes.currency);
    unit.fwType = typeBySwitch(type.starts_with('1'), commonValue(types_, notes.ids), notes.currency);
  } else {
    if (!keepsSetting || unit.fwType == kNotFitted) takeDefaults(unit, place);
    notes.ids = noteIdsOf(types_, unit.ulValues, notes.currency);
  }
  if (keepsSetting || !extended_) unit.bNotConfiged = 1;
}

void UnitBuilder::takeNoteSet(PCUINFO& unit, const NoteSet& notes) const {
  const bool allNotes = notes.nation == kAllNations;
  if (allNotes) unit.fwType = kTakesCashIn;
  unit.fwItemType = unit.fwType == kDispenses ? kNoNotes : kOwnNotes;
  if (allNotes || notes.ids.empty()) {
    unit.ulValues = 0;
    if (unit.fwType != kTakesCashIn) {
      unit.bNotConfiged = 1;
      return;
    }
    unit.fwItemType = kAllNotes;
    takeAllNotes(unit, notes.nation);
    return;
  }
  setNotes(unit, notes.ids);
  unit.ulValues = commonValue(types_, notes.ids);
  if (unit.ulValues == 0 && unit.fwType != kTakesCashIn) unit.bNotConfiged = 1;
}

void UnitBuilder::takeAllNotes(PCUINFO& unit, int nation) const {
  std::vector<int> ids;
  for (std::size_t i = 0; i + 1 < types_.size(); ++i)
    if (nation == kAllNations || types_[i].device.code[0] == nation) ids.push_back(types_[i].usNoteID);
  ids.push_back(0);
  setNotes(unit, ids);
}

// One cassette may be the place for suspect notes.
void UnitBuilder::markLevel2Position(PCUINFO& unit, std::size_t place) const {
  if (options_.GetP6Control() & 0x02 && unit.fwType & kTakesCashIn &&
      options_.GetP6Level2StackPosition() == areaOf(place))
    unit.fwItemType = unit.fwItemType | kLevel2Notes;
}

UnitBuilder::NoteSet UnitBuilder::nationOf(const CassetteBlock& block, std::size_t place) const {
  const int first = firstNation(types_);
  int nation = block.nation == 0 ? first : block.nation;
  if (extended_ && nation != first && currencies_ == 1) {
    TraceError(kTag, "[RC%d] NationCode is invalid. [%d]->[%d]", place + 1, nation, first);
    nation = first;
  }
  const auto currency = currencyOfNation(types_, nation);
  TraceAlways(kTag, "Currency:%s", printable(currency));
  return {nation, currency, {}};
}

// "1/0/3,1/0/4": nation, series and index of each note type, stored under currency and note-set digits.
std::vector<int> notesBySwitches(const NoteTypes& types, const Text<6>& type, const Currency& currency) {
  const auto key = std::string(keys::kCassette) + "\\DIPSWITCH\\" + std::string(currency.view());
  std::string text;
  Qel_GetRegStringValueEx(key, type.view().substr(std::min<std::size_t>(1, type.view().size())), text);
  std::vector<int> ids;
  for (const auto& triple : split(text, ",")) {
    const auto numbers = split(triple, "/");
    if (numbers.size() != 3) continue;
    const auto byte = [&](int place) { return static_cast<Byte>(leadingNumber(numbers[place])); };
    const int id = noteIdOf(types, NoteCode({byte(0), byte(1), byte(2)}));
    if (id != 0 && std::find(ids.begin(), ids.end(), id) == ids.end()) ids.push_back(id);
  }
  return ids;
}

PhysicalType UnitBuilder::typeBySwitch(bool recycling, std::int64_t value, const Currency& currency) const {
  if (!recycling) return kTakesCashIn;
  const auto& values = options_.noteValues();  // of cassettes that only dispense
  const bool dispensesOnly = value != 0 && std::any_of(values.begin(), values.end(), [&](const NoteValue& each) {
                               return each.value == value && each.currency == currency.view();
                             });
  return dispensesOnly ? kDispenses : typeOfRecyclingCassette(options_);
}

std::vector<std::size_t> UnitBuilder::refresh(PhysicalUnits& units, const SystemReply& system,
                                              bool changedUnits) const {
  TraceDump(kUpdateTag, "## DipSwitch:", system.dipSwitches);
  TraceDump(kUpdateTag, "## SystemResetInfo:", system.resetInformation);
  const auto before = units;
  const int mode = static_cast<int>(options_.GetEnableChangeCashUnitInfo());
  const bool staysManipulated = options_.GetCuMANIPIfPCUMiss() != 0;
  std::vector<std::size_t> changed;
  for (std::size_t i = 0; i < system.cassettesFitted(); ++i) {
    if (system.sensors.cassetteMissing(i) || system.sensors.any(8, 0x30)) continue;
    auto& unit = units[i];
    refreshCassette(unit, i, system.cassettes[i], changedUnits);
    if (sameCassette(unit, before[i])) continue;
    TraceWarning(kUpdateTag, "PCU[%d] info changed", i);
    changed.push_back(i);
    unit.bManipulated = 1;
    if (mode != 2 || staysManipulated) continue;
    const bool known = std::any_of(before.begin(), before.begin() + kCassettes,
                                   [&](const PCUINFO& each) { return each.serialNumber == unit.serialNumber; });
    if (!known) unit.bINOP = 1;
    unit.bManipulated = 0;
    TraceAlways(kUpdateTag, "## index[%d] bINOP[%s]", i, unit.bINOP ? "INOP" : "NOT INOP");
  }
  return changed;
}

void UnitBuilder::refreshCassette(PCUINFO& unit, std::size_t place, const CassetteBlock& block,
                                  bool changedUnits) const {
  const auto before = unit;
  traceBlock(kUpdateTag, place, block);
  identify(unit, place, block);
  TraceAlways(kUpdateTag, "## CstType:%s", printable(unit.CstType));
  TraceAlways(kUpdateTag, "## UntiID:%s SerialNumber:%10.10s", unit.szUnitID.view(), printable(unit.serialNumber));

  auto notes = nationOf(block, place);
  const bool isSame = unit.CstType == before.CstType && unit.serialNumber == before.serialNumber;
  // The device tells the notes that it was last given for this place. When a configuration has failed, those may be
  // the ones of the cassette before: a marked cassette keeps its own.
  if (isSame && (unit.bManipulated || unit.bINOP)) {
    for (const auto& note : unit.noteNumbers)
      if (note.usNoteID != 0) notes.ids.push_back(note.usNoteID);
  } else {
    for (const auto& code : block.codes) {
      const int id = noteIdOf(types_, code);
      if (id == 0) break;
      notes.ids.push_back(id);
    }
  }
  if (!notes.ids.empty()) {
    auto ids = notes.ids;
    if (takesAllNotes(unit)) ids.push_back(0);
    setNotes(unit, ids);
    unit.ulValues = takesAllNotes(unit) ? 0 : commonValue(types_, notes.ids);
  }
  if (!extended_) unit.fwType = typeBySwitch(block.dip & 0x10, unit.ulValues, notes.currency);
  if (notes.nation == kAllNations) unit.fwType = kTakesCashIn;

  const bool anotherTry = changedUnits && unit.bNotConfiged;
  if (anotherTry && extended_ && unit.ulValues == 0) takeDefaults(unit, place);
  const bool sameSetting = isSame && !notes.ids.empty() && !anotherTry;
  if (sameSetting) {
    if (unit.bNotConfiged) unit.ulValues = 0;
  } else {
    if (anotherTry || !options_.GetCuMANIPIfPCUMiss()) unit.bNotConfiged = 0;
    notes.ids = extended_ ? noteIdsOf(types_, unit.ulValues, notes.currency)
                          : notesBySwitches(types_, unit.CstType, notes.currency);
    takeNoteSet(unit, notes);
    if (notes.ids.empty() && unit.bNotConfiged && !options_.GetCuMANIPIfPCUMiss()) unit.bINOP = 1;
  }
  if (unit.ulValues == 0 && unit.fwType != kTakesCashIn) unit.bNotConfiged = 1;
  if (unit.fwType == kTakesCashIn) {
    appendUnknownNotes(unit);
  } else if (options_.IsEnableChangeCashUnitInfo() && unit.fwItemType != kOwnNotes) {
    TraceAlways(kUpdateTag, "## index[%d]fwType[%X]fwItemType[%X]", place, unit.fwType, unit.fwItemType);
    unit.fwItemType = kOwnNotes;
  }
  unit.fwItemType = unit.fwItemType & ~kLevel2Notes;
  markLevel2Position(unit, place);
}
