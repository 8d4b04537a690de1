#include "device-control/recycler/booking/count_setting.h"

#include <limits>

#include "device-control/recycler/booking/stand_in_cassette.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::SetCashUnitInformation", kBinTag = "CMarsk::SetRJRTCountbyNoteId";
constexpr std::int64_t kMost = std::numeric_limits<std::int16_t>::max(), kLeast = -kMost - 1;

using Field = U32 PCUINFO::*;
constexpr Field kCounters[] = {&PCUINFO::ulRejectCount, &PCUINFO::ulRetractedCount, &PCUINFO::ulCashInCount,
                               &PCUINFO::ulDispensedCount, &PCUINFO::ulPresentedCount};
constexpr Field kLimits[] = {&PCUINFO::ulMaximum, &PCUINFO::ulMinimum, &PCUINFO::ulInitialCount};

bool sameCounts(const NOTENUMBERLIST& left, const NOTENUMBERLIST& right) {
  return std::all_of(left.begin(), left.end(),
                     [&](const NoteNumber& note) { return counted(note.ulCount) == right.countOf(note.usNoteID); });
}

// The unit's own kinds with the counts that the operator gives them. Nothing: they don't add up to `notes`.
std::optional<NOTENUMBERLIST> listAddingUpTo(std::int64_t notes, const PCUINFO& unit, const NOTENUMBERLIST& told) {
  auto list = unit.noteNumbers;
  for (auto& note : list) note.ulCount = told.countOf(note.usNoteID);
  const bool fit = std::all_of(list.begin(), list.end(), [](const NoteNumber& note) { return note.ulCount <= kMost; });
  return fit && list.total() == notes ? std::optional(list) : std::nullopt;
}

class Planner {
 public:
  Planner(const OPERATIONINFO& record, const SettingOptions& options)
      : before_(record.physicalUnits), types_(record.noteTypes), roles_(record), options_(options) {
    units_ = before_;
    for (std::size_t place = 0; place < kUnits; ++place) noteZeros(place, before_[place]);
  }

  CountSetting setting(const LogicalUnits& input) {
    for (const auto& logical : input.units)
      for (const auto& copy : logical.physicalUnits)
        if (const auto place = placeOf(copy, input); place && isThere(*place)) take(*place, copy, logical);
    return finish();
  }

  CountSetting reapply() {
    reapplies_ = true;
    for (std::size_t place = 0; place < before_.size(); ++place) {
      told_[place] = isThere(place) && (roles_.isCounted(place) || roles_.holderOf(place) != place);
      if (before_[place].noteNumbers.total() != 0) isZero_[place] = false;  // its count may be one of operations
    }
    finish();
    if (roles_.isCounted(kRejectUnit) && isThere(kRejectUnit))
      setting_.records[0][kRejectUnit] = {{NoteCode(), sharesOf(kRejectUnit, units_, roles_).countOf(0)}, {}};
    for (std::size_t place = 0; const auto& box : setting_.records[0]) {
      const auto position = before_[place++].szPositionName.view();
      if (!box) continue;
      const auto& [code, notes] = box->count;
      TraceAlways(kTag, "-->Move Item count:%s: (%d,%d,%d) count=%d", position, code[0], code[1], code[2], notes);
    }
    return setting_;
  }

 private:
  bool isThere(std::size_t place) const {
    return before_[place].usPStatus != kUnitMissing && before_[place].fwType != kNotFitted;
  }

  // A cassette with an ID of its own takes its counts along to another place. One with a new ID gets those that were
  // told for its place, and so does one whose ID is blank or repeated.
  UnitRoles::Place placeOf(const PCUINFO& copy, const LogicalUnits& input) const {
    const auto atPosition = unitAtPosition(before_, copy.szPositionName);
    if (!options_.matchesById || !atPosition || before_[*atPosition].szUnitID == copy.szUnitID) return atPosition;
    if (const auto withId = FindUnitByUnitID(before_, copy.szUnitID)) return withId;
    for (const auto& logical : input.units)
      if (FindUnitByUnitID(logical.physicalUnits, before_[*atPosition].szUnitID)) return {};
    return atPosition;
  }

  void noteZeros(std::size_t place, const PCUINFO& shown) {
    isZero_[place] = shown.ulCount == 0;
    isCashInZero_[place] = shown.ulCashInCount == 0;
  }

  void take(std::size_t place, const PCUINFO& copy, const LCUINFO& logical) {
    told_[place] = true;
    hasOtherSwitches_[place] = copy.CstType != before_[place].CstType;
    noteZeros(place, copy);
    if (options_.service == Service::Cim && logical.physicalUnits.size() == 1) lists_[place] = &logical.noteNumbers;
    if (roles_.isStoodInFor(place)) return;  // its share can only be emptied, with the others

    auto& unit = units_[place];
    unit.ulCount = copy.ulCount;
    for (const auto field : kCounters) unit.*field = copy.*field;
    for (const auto field : kLimits) unit.*field = copy.*field;
    if (place != kRejectUnit) return;
    TraceAlways(kTag, "## Reject ulCashInCount(%d) ulCount(%d)", copy.ulCashInCount, copy.ulCount);
    if (const auto cassette = roles_.mirrored()) passOn(copy, *cassette);
    if (const auto cassette = roles_.overflow()) {
      takeShareOff(before_[*cassette]);
      if (copy.ulCount != 0 || !isThere(*cassette)) return;
      passOn(copy, *cassette);
      if (roles_.rejectsToCashIn() == RejectsToCashIn::WhenFull) units_[*cassette].ulCashInCount -= unit.ulCashInCount;
    }
  }

  // To the hidden cassette that the reject unit shows.
  void passOn(const PCUINFO& copy, std::size_t cassette) {
    told_[cassette] = true;
    noteZeros(cassette, copy);
    units_[cassette].ulCount = copy.ulCount;
    units_[cassette].ulCashInCount = copy.ulCashInCount;
  }

  // The services see the sums of the reject unit and the cassette.
  void takeShareOff(const PCUINFO& cassette) {
    auto& reject = units_[kRejectUnit];
    const auto takeOff = [&](Field field) { reject.*field -= std::min<std::int64_t>(reject.*field, cassette.*field); };
    takeOff(&PCUINFO::ulCount);
    for (const auto field : kCounters) takeOff(field);
    for (const auto field : kLimits) takeOff(field);
    // They aren't shown its own, so a 0 that the cassette has anyway is no word about it.
    const bool isCleared = isCashInZero_[kRejectUnit] && cassette.ulCashInCount != 0;
    if (roles_.rejectsToCashIn() == RejectsToCashIn::Always && !isCleared)
      reject.ulCashInCount = before_[kRejectUnit].ulCashInCount;
  }

  CountSetting finish() {
    if (const auto standIn = roles_.standIn()) judgeStandIn(*standIn);
    for (std::size_t place = 0; place < before_.size(); ++place) {
      if (!knowsContents(roles_, place)) continue;
      if (beginsAtZero(place, isZero_)) empty(place);
      if (beginsAtZero(place, isCashInZero_)) setting_.cashInResets |= areasOf(place);
    }
    const bool rejectsGone = emptied_[roles_.substitute().value_or(roles_.holderOf(kRejectUnit))];
    for (std::size_t place = 0; place < before_.size(); ++place) {
      if (!isThere(place) || !roles_.isCounted(place)) continue;
      if (place < kCassettes)
        setCassette(place, rejectsGone && options_.clearsRejectCounts);
      else if (told_[place] && !emptied_[place] && isSetByNoteId(place))
        setBin(place);
    }
    setting_.changed |= told_;
    return setting_;
  }

  // Whether a unit of the device does, when the units of the table that `zero` names are 0 afterwards.
  bool beginsAtZero(std::size_t holder, const std::bitset<kUnits>& zero) const {
    auto sharers = sharersOf(holder);
    // The reject unit only shows a mirrored cassette again, and the retract unit speaks for its second half.
    if (holder == roles_.mirrored() || holder == kRetractUnit) sharers.reset().set(holder);
    const auto toldZero = told_ & zero & sharers;
    const bool all = toldZero.any() && (sharers & ~zero).none();
    if (reapplies_) return all;
    if (holder == roles_.standIn()) return all || (options_.exchange && options_.standInNamed && toldZero[holder]);
    if (holder != kRejectUnit) return all;
    const bool shared = roles_.mode() == UnitMode::SharedRetract;
    if (shared && options_.sharedNeedsBoth) return all && options_.service == Service::Cdm;
    const auto speaksForBoth = [&](std::size_t place) { return toldZero[place] && mayBeEmptied(place); };
    return all || speaksForBoth(kRejectUnit) || (shared && speaksForBoth(kRetractUnit));
  }

  // A 0 that a unit had anyway is no word of the operator, unless its holder has been out of the device.
  bool mayBeEmptied(std::size_t place) const {
    return before_[place].ulCount != 0 || OutOfService::wasOut(before_[roles_.holderOf(place)]);
  }

  // Nobody knows whose notes are in a cassette that is out of service, so no count can be told for it but 0. Outside
  // an exchange a 0 that it had anyway is no word of the operator.
  void judgeStandIn(std::size_t place) {
    const bool inService = !options_.standInInoperative && before_[place].usPStatus <= kUnitEmpty;
    setting_.emptiesStandIn =
        beginsAtZero(place, isZero_) && (inService || options_.exchange || before_[place].ulCount != 0);
    if (setting_.emptiesStandIn) {
      isCashInZero_ |= sharersOf(place);
    } else if (!inService) {
      if (told_[place]) TraceWarning("CMarsk::ClearNotAvailableModeCount", "must clear ulCount!");
      told_ &= ~sharersOf(place);
      units_[place] = before_[place];
    }
  }

  std::bitset<kUnits> sharersOf(std::size_t holder) const {
    std::bitset<kUnits> sharers;
    for (std::size_t place = 0; place < kUnits; ++place) sharers[place] = roles_.holderOf(place) == holder;
    if (holder == kRetractUnit && roles_.takesForgeriesAlong()) sharers.set(kForgeryUnit);
    return sharers;
  }

  std::uint16_t areasOf(std::size_t holder) const {
    const bool withForgeries = holder == kRetractUnit && roles_.takesForgeriesAlong();
    return static_cast<std::uint16_t>(areaOf(holder) | (withForgeries ? kAreaForgery : 0));
  }

  void forgetNotes(std::size_t holder) {
    setting_.resets |= areasOf(holder);
    const auto sharers = sharersOf(holder);
    setting_.changed |= sharers;
    for (std::size_t place = 0; place < kUnits; ++place) {
      if (!sharers[place]) continue;
      units_[place].noteNumbers.clearCounts();
      units_[place].ulInterCashInCount = 0;
      if (place != holder) units_[place].ulCount = 0;
    }
  }

  void empty(std::size_t holder) {
    forgetNotes(holder);
    units_[holder].ulCount = 0;
    const auto sharers = sharersOf(holder);
    emptied_ |= sharers;
    for (std::size_t place = 0; place < kUnits; ++place) {
      if (!sharers[place]) continue;
      if (holder == roles_.standIn()) units_[place].ulCashInCount = 0;
      for (const auto field : kCounters)
        if (options_.clearsCounters) units_[place].*field = 0;
    }
  }

  // The device sets one code at a time. Notes under another one would count on top, so they are forgotten first.
  void setCassette(std::size_t place, bool clearsRejects) {
    auto& unit = units_[place];
    const auto& before = before_[place];
    if (clearsRejects) unit.ulRejectCount = 0;
    const auto firstKind = before.noteNumbers.empty() ? NoteNumber() : before.noteNumbers[0];
    // The device still counts the notes of the cassette that was there before, which were of another kind.
    const auto known = before.noteNumbers.total();
    const bool isReplaced = options_.exchange && !OutOfService::hasNoValue(before) &&
                            ((known == 0 && (before.ulCount != 0 || hasOtherSwitches_[place])) ||
                             (before.ulValues != 0 && known < counted(before.ulCount)));
    const bool hasOneCode = before.ulValues != 0 && firstKind.ulCount == before.ulCount && !isReplaced;
    const bool countersChange = std::ranges::any_of(kCounters, [&](Field each) { return unit.*each != before.*each; });

    const auto told = toldListOf(place);
    if (emptied_[place]) {
      addBox(place, 0, {firstKind.usNoteID, 0, 0});
    } else if (told_[place] && (told || isReplaced || unit.ulCount != before.ulCount)) {
      if (told || !hasOneCode) setting_.resets |= areasOf(place);
      unit.noteNumbers.clearCounts();
      unit.noteNumbers.add(firstKind.usNoteID, counted(unit.ulCount));
      if (told) unit.noteNumbers = *told;
      addBoxes(place, sharesOf(place, units_, roles_));
    } else if ((told_[place] && hasOneCode) || (countersChange && place != roles_.standIn())) {
      addBox(place, 0, firstKind);
    }
  }

  // A list for a cash-in cassette that differs from the one it has.
  std::optional<NOTENUMBERLIST> toldListOf(std::size_t place) const {
    const auto& unit = units_[place];
    if (!options_.cashInByNoteId || !lists_[place] || unit.fwType != kTakesCashIn || unit.ulCount == 0) return {};
    if (roles_.isHidden(place)) return {};
    const auto list = listAddingUpTo(unit.ulCount, unit, *lists_[place]);
    if (!list) TraceError(kTag, "NoteTypeList[%d] and ulCount[%d] are not same.", lists_[place]->total(), unit.ulCount);
    return list && !sameCounts(*list, unit.noteNumbers) ? list : std::nullopt;
  }

  void addBoxes(std::size_t place, const NOTENUMBERLIST& notes) {
    std::size_t record = 0;
    for (const auto& note : notes)
      if (note.ulCount != 0) addBox(place, record++, note);
    if (place == roles_.standIn()) units_[place].ulInterCashInCount = notes.total();
  }

  void addBox(std::size_t place, std::size_t record, const NoteNumber& note) {
    const auto& unit = units_[place];
    CountSetting::Box box{
        {noteCodeOf(types_, note.usNoteID), counted(note.ulCount)},
        {unit.ulRejectCount, unit.ulRetractedCount, unit.ulCashInCount, unit.ulDispensedCount, unit.ulPresentedCount}};
    for (const auto guest : {kRejectUnit, kRetractUnit}) {
      if (place != roles_.standIn() || !roles_.isStoodInFor(guest)) continue;
      box.counters.cashIn += units_[guest].ulCashInCount;
      box.counters.retracted += units_[guest].ulRetractedCount;
    }
    const auto& code = box.count.code;
    TraceAlways(kTag, "%s: Extra: [%d][%d][%d][%d][%d]", unit.szPositionName.view(), box.counters.cashIn,
                box.counters.dispensed, box.counters.presented, box.counters.rejected, box.counters.retracted);
    TraceAlways(kTag, "%s: (%d,%d,%d) count=%d", unit.szPositionName.view(), code[0], code[1], code[2],
                box.count.notes);
    if (setting_.records.size() <= record) setting_.records.emplace_back();
    setting_.records[record][place] = box;
    setting_.changed.set(place);
  }

  bool isSetByNoteId(std::size_t place) const {
    const bool showsItself =
        roles_.mode() == UnitMode::Plain && !roles_.mirrored() && !(place == kRejectUnit && roles_.overflow());
    return options_.binsByNoteId && lists_[place] && showsItself;
  }

  // Where ulCount is one of operations, ulCashInCount tells the notes.
  void setBin(std::size_t place) {
    const Field field = place != kRejectUnit && options_.countsOperations ? &PCUINFO::ulCashInCount : &PCUINFO::ulCount;
    auto& unit = units_[place];
    const std::int64_t notes = unit.*field;
    if (place == kRejectUnit) TraceAlways(kTag, "## SetbyNoteID(%d)", notes);
    if (notes == 0) {
      TraceAlways(kBinTag, "Clear noteID Count [%d], PCU Index : %d", notes, place);
      return forgetNotes(place);
    }
    const auto list = listAddingUpTo(notes, unit, *lists_[place]);
    if (!list) {
      TraceError(kBinTag, "NoteTypeList[%d] and ulCount[%d] are not same. PCU Index : %d", lists_[place]->total(),
                 notes, place);
      if (place != kRejectUnit) unit.*field = before_[place].*field;
      return;
    }
    TraceAlways(kBinTag, "PCU Index : %d", place);
    if (sameCounts(*list, unit.noteNumbers)) return TraceWarning(kBinTag, "Did Not Change ulCount!!");
    if (place != kRejectUnit) forgetNotes(place);
    unit.noteNumbers = *list;
    unit.ulInterCashInCount = notes;
    auto& bin = setting_.bins.emplace_back(CountSetting::Bin{place, {}});
    for (const auto& note : *list) bin.counts.push_back({noteCodeOf(types_, note.usNoteID), note.ulCount});
  }

  const PhysicalUnits& before_;
  const NoteTypes& types_;
  const UnitRoles roles_;
  const SettingOptions options_;
  bool reapplies_ = false;

  CountSetting setting_;
  PhysicalUnits& units_ = setting_.table;
  std::bitset<kUnits> told_, emptied_, hasOtherSwitches_;
  std::bitset<kUnits> isZero_, isCashInZero_;          // as told, or else as they are
  std::array<const NOTENUMBERLIST*, kUnits> lists_{};  // as told
};

}  // namespace

bool countsFit(const LogicalUnits& input, bool negativeCounts) {
  for (const auto& logical : input.units) {
    for (const auto& copy : logical.physicalUnits) {
      const auto notes = counted(copy.ulCount);
      if (notes <= kMost && notes >= (negativeCounts ? kLeast : 0)) continue;
      TraceError(kTag, negativeCounts ? "Input min/max over=%d" : "Input max over=%d", notes);
      return false;
    }
  }
  return true;
}

CountSetting planSetting(const LogicalUnits& input, const OPERATIONINFO& record, const SettingOptions& options) {
  return Planner(record, options).setting(input);
}

CountSetting planReapply(const OPERATIONINFO& record, bool standInInoperative) {
  const SettingOptions options{
      .standInInoperative = standInInoperative, .clearsCounters = false, .clearsRejectCounts = false};
  return Planner(record, options).reapply();
}

void ApplyLCUToPCU(const CountSetting& setting, OPERATIONINFO& record) {
  const UnitRoles roles(record);
  const bool shared = roles.mode() == UnitMode::SharedRetract;
  for (std::size_t place = 0; place < kUnits; ++place) {
    if (!setting.changed[place]) continue;
    auto& unit = record.physicalUnits[place];
    copyCounts(setting.table[place], unit);
    if (roles.isStoodInFor(place)) continue;
    if (place == (shared ? kRetractUnit : kRejectUnit))
      record.rejectOperations = unit.ulCount;
    else if (place == kRetractUnit)
      record.retractOperations = unit.ulCount;
    else if (place == kForgeryUnit)
      record.forgeryOperations = unit.ulCount;
  }
}
