#include "device-control/recycler/units/unit_table.h"

#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/cassette_ids.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"

namespace {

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
char letterOf(std::size_t cassette) { return static_cast<char>('A' + cassette); }
std::string positionOf(std::size_t cassette) { return formatted("Cassette%c", letterOf(cassette)); }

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

class Follower {
 public:
  Follower(const OPERATIONINFO& record, const UnitNews& news, const CQelVornProperty& options,
           const DeviceFacts& device, const CassetteOptions& exchanged)
      : record_(record),
        before_(record.physicalUnits),
        news_(news),
        told_(news.told),
        options_(options),
        exchanged_(exchanged),
        tag_(news.traceTag()),
        notes_(options, device, record.noteTypes, news.types, news.currencies, tag_),
        ownIds_(IsCassetteIdFromDevice(options, device)),
        brings_(options_.IsEnableChangeCashUnitInfo()),
        outOfService_(outOfService(options)) {}

  UnitTable follow() {
    TraceAlways(tag_, "## USE Dip switch mode %d", !notes_.followSwitches());
    TraceDump(tag_, "## DipSwitch:", told_.dipSwitches);
    TraceDump(tag_, "## SystemResetInfo:", told_.resetInformation);
    findOrigins();
    table_.units = before_;
    table_.units.count = kUnits;
    for (std::size_t place = 0; place < kUnits; ++place) {
      auto& unit = table_.units[place];
      if (place < kCassettes)
        followCassette(unit, place);
      else
        describeOther(unit, place);
      unit.bHardwareSensors = 1;
      unit.fwItemType = (unit.fwItemType & ~kLevel2Notes) | (takesLevel2(unit, place) ? kLevel2Notes : 0);
      TraceAlways(tag_, "szPhysicalPositionName: %s CstType:%s szUnitID: %s", unit.szPositionName.view(),
                  printable(unit.CstType), unit.szUnitID.view());
    }
    return {table_.units, brings_ ? table_.origins : UnitTable().origins};
  }

 private:
  // Only a place without a cassette has no switches.
  bool isKnown(std::size_t place) const {
    return !before_.empty() && !before_[place].CstType.view().empty() &&
           before_[place].serialNumber != kSerialOfSharedE;
  }
  // A housing that is open tells nothing of its cassettes.
  bool isOut(std::size_t place) const {
    return told_.sensors.cassetteMissing(place) || (isKnown(place) && told_.sensors.housingOpen());
  }
  std::optional<std::size_t> placeBefore(const Text<10>& serialNumber) const {
    for (std::size_t place = 0; place < kCassettes; ++place)
      if (isKnown(place) && before_[place].serialNumber == serialNumber) return place;
    return {};
  }

  // What a cassette that has moved finds at its new place goes to the one that it has left.
  void findOrigins() {
    auto& origins = table_.origins;
    auto movedTo = origins;
    for (std::size_t place = 0; place < told_.cassettesFitted(); ++place) {
      const auto& serial = told_.cassettes[place].serialNumber;
      if (isOut(place) || (isKnown(place) && before_[place].serialNumber == serial)) continue;
      if (const auto from = placeBefore(serial)) origins[place] = *from, movedTo[*from] = place;
    }
    for (std::size_t place = 0; place < kCassettes; ++place) {
      if (origins[place] != place) continue;
      while (movedTo[origins[place]] != origins[place]) origins[place] = movedTo[origins[place]];
    }
  }

  void followCassette(PCUINFO& unit, std::size_t place) {
    const auto& block = told_.cassettes[place];
    traceBlock(tag_, place, block);
    if (place == kCassetteE && sharesCassetteE(options_, told_)) {
      if (unit.serialNumber != kSerialOfSharedE) unit = unseen(place);
      return describe(unit, {"CassetteE", "CST_E", kTakesCashIn}, kSerialOfSharedE);
    }
    const bool isFitted = place < told_.cassettesFitted(), isKnown = isFitted && this->isKnown(place);
    if (!isKnown) unit = unseen(place);
    if (!isFitted) return;

    const auto before = unit;
    const bool out = isOut(place);
    if (!out) identify(unit, place, block);
    bring(unit, place, out);
    const bool isSame = isKnown && (out ? table_.origins[place] == place : isSameCassette(before, unit));
    if (isKnown) renewLimits(unit, place);
    const auto& option = exchanged_[place];
    if (out && isKnown && option && option->value != unit.ulValues && notes_.followSwitches()) {
      notes_.take(unit, *option);
      unit.serialNumber = kSerialOfUnseen;  // not the one that was there
    } else {
      findNotes(unit, place, isSame, out);
      if (isSame && isForOthers(place, unit))
        OutOfService::uncounted(unit);
      else if (isKnown && !isSame && !out)
        demandCount(unit, place);
    }
    if (brings_ && unit.fwItemType == kNoNotes) {
      TraceAlways(tag_, "## index[%d]fwType[%X]fwItemType[%X]", place, unit.fwType, unit.fwItemType);
      unit.fwItemType = kOwnNotes;
    }
    if (out && unit.serialNumber == kSerialOfUnseen && (outOfService_.options().waits || notes_.followSwitches()))
      OutOfService::valued(unit, false);
  }

  void findNotes(PCUINFO& unit, std::size_t place, bool isSame, bool out) const {
    const int nation = told_.cassettes[place].nation;
    if (!isSame) return notes_.find(unit, place, nation, news_.mapsAnew);
    // One that is out, or that tells no nation, has that of its notes.
    if (news_.mapsAnew && !(out && unit.fwType == kTakesCashIn))
      return notes_.followSettings(unit, place, out || nation == 0 ? nationOfNotes(unit) : nation);
    if (!notes_.keep(unit, place, nation)) notes_.find(unit, place, nation, news_.mapsAnew);
  }
  int nationOfNotes(const PCUINFO& unit) const {
    const auto* type = typeOfNotes(unit);
    return type ? type->device.code[0] : 0;
  }
  const NOTETYPEINFO* typeOfNotes(const PCUINFO& unit) const {
    for (const auto& type : news_.types)
      if (type.usNoteID != 0 && unit.noteNumbers.find(type.usNoteID)) return &type;
    return nullptr;
  }

  // What the device counts in there are notes of another value.
  bool isForOthers(std::size_t place, const PCUINFO& unit) const {
    const auto& before = before_[place];
    if (OutOfService::hasNoValue(unit) || takesAllNotes(unit)) return false;
    if (OutOfService::hasNoValue(before)) {
      const auto* last = lastCounted(record_, place);
      // What was counted without a value, the device keeps under no kind of note.
      return before.noteNumbers.countOf(0) != 0 || (last && last->ulValues != unit.ulValues);
    }
    if (before.ulValues == 0 && before.ulCount == 0) return false;
    const auto *typeBefore = typeOfNotes(before), *type = typeOfNotes(unit);
    return before.ulValues != unit.ulValues || !typeBefore || !type || typeBefore->currency != type->currency;
  }

  // Nobody has seen a cassette in this place yet.
  PCUINFO unseen(std::size_t place) const {
    PCUINFO unit;
    unit.szPositionName = positionOf(place);
    takeLimits(unit, place);
    if (place >= told_.cassettesFitted()) return unit;
    std::string type = "10000";
    Qel_GetRegStringValueEx(keys::kSysConfig, unit.szPositionName, type);
    unit.CstType = type;
    unit.serialNumber = kSerialOfUnseen;
    if (!ownIds_) unit.szUnitID = formatted("CST_%c", letterOf(place));
    return unit;
  }
  void takeLimits(PCUINFO& unit, std::size_t place) const {
    unit.ulMaximum = maximaOf(options_)[place];
    unit.ulMinimum = limitsOf(options_, &CQelVornProperty::GetMinValue)[place];
  }

  // Where the settings name none, an operator's stays.
  void renewLimits(PCUINFO& unit, std::size_t place) const {
    if (!news_.mapsAnew) return;
    auto named = unit;
    takeLimits(named, place);
    for (const auto limit : {&PCUINFO::ulMaximum, &PCUINFO::ulMinimum})
      if (named.*limit != 0 && (news_.takesLimits || unit.*limit == 0)) unit.*limit = named.*limit;
  }

  void describeOther(PCUINFO& unit, std::size_t place) const {
    const auto p6 = options_.GetP6Control();
    const bool sharesAnew = record_.unitMapping != options_.GetConvPCU2LCU() || (record_.p6Control == 0) != (p6 == 0);
    before_.empty() || sharesAnew ? takeLimits(unit, place) : renewLimits(unit, place);
    describe(unit, otherUnitAt(place, modeOf(options_)), "0000000000");
    if (place == kForgeryUnit && p6 & 0x01) unit.fwItemType = kForgeries;
  }

  void describe(PCUINFO& unit, const OtherUnit& other, std::string_view serialNumber) const {
    unit.szPositionName = other.position;
    unit.szUnitID = other.id;
    unit.fwType = int{other.type};
    unit.fwItemType = kAllNotes;
    unit.serialNumber = serialNumber;
    unit.CstType = "00000";
    OutOfService::valued(unit, true);
    notes_.takeAll(unit);
  }

  void identify(PCUINFO& unit, std::size_t place, const CassetteBlock& block) const {
    unit.szUnitID = formatted("CST_%c", ownIds_ ? block.idLetter : letterOf(place));
    if (ownIds_ && !block.hasLetter()) unit.szUnitID = kBlankUnitId;
    unit.serialNumber = block.serialNumber;
    unit.CstType = block.type();
    TraceAlways(tag_, "## UntiID:%s SerialNumber:%10.10s", unit.szUnitID.view(), printable(unit.serialNumber));
  }

  // What belongs to the cassette that has come. For one that is out and stands elsewhere, the place waits for the one
  // that was there.
  void bring(PCUINFO& unit, std::size_t place, bool out) const {
    const auto origin = table_.origins[place];
    if (origin == place) return;
    if (out) unit.serialNumber = kSerialOfUnseen;
    if (!brings_ || !isKnown(origin)) return;
    const auto& known = before_[origin];
    for (const auto limit : {&PCUINFO::ulMaximum, &PCUINFO::ulMinimum, &PCUINFO::ulInitialCount})
      unit.*limit = known.*limit;
    if (!out) return;
    unit.serialNumber = known.serialNumber;
    unit.CstType = known.CstType;
    outOfService_.replaced(unit, &known);
  }

  void demandCount(PCUINFO& unit, std::size_t place) const {
    TraceWarning(tag_, "PCU[%d] info changed", place);
    const auto from = placeBefore(unit.serialNumber);
    outOfService_.replaced(unit, from && *from != place ? &before_[*from] : nullptr);
    TraceAlways(tag_, "## index[%d] bINOP[%s]", place, OutOfService::isInoperative(unit) ? "INOP" : "NOT INOP");
  }

  // One cassette may be the place for suspect notes, or several of the other units.
  bool takesLevel2(const PCUINFO& unit, std::size_t place) const {
    const auto positions = options_.GetP6Control() & 0x02 ? options_.GetP6Level2StackPosition() : 0;
    return place < kCassettes ? unit.fwType & kTakesCashIn && positions == areaOf(place) : positions & areaOf(place);
  }

  const OPERATIONINFO& record_;
  const PhysicalUnits& before_;
  const UnitNews& news_;
  const SystemReply& told_;
  const CQelVornProperty& options_;
  const CassetteOptions& exchanged_;
  const std::string_view tag_;
  const CassetteNotes notes_;
  const bool ownIds_;  // cassettes tell their own unit IDs
  const bool brings_;  // a cassette brings along what belongs to it
  const OutOfService outOfService_;
  UnitTable table_;
};

}  // namespace

UnitTable followUnits(const OPERATIONINFO& record, const UnitNews& news, const CQelVornProperty& options,
                      const DeviceFacts& device, const CassetteOptions& exchanged) {
  return Follower(record, news, options, device, exchanged).follow();
}

bool sharesCassetteE(const CQelVornProperty& options, const SystemReply& told) {
  return modeOf(options) == UnitMode::CassetteEForRejects && told.cassettesFitted() == kCassetteE;
}

UnitMaxima maximaOf(const CQelVornProperty& options) { return limitsOf(options, &CQelVornProperty::GetMaxValue); }
