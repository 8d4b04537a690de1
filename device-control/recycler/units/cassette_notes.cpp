#include "device-control/recycler/units/cassette_notes.h"

#include <set>

#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr int kAllNations = 251;
const Currency kAnyCurrency("***");

std::vector<int> allNotesOf(const NoteTypes& types, const Currency& currency) {
  std::vector<int> ids;
  for (std::size_t i = 0; i + 1 < types.size(); ++i)
    if (currency == kAnyCurrency || types[i].currency == currency) ids.push_back(types[i].usNoteID);
  return ids;
}

}  // namespace

CassetteNotes::CassetteNotes(const CQelVornProperty& options, const DeviceFacts& device, const NoteTypes& typesBefore,
                             const NoteTypes& types, std::size_t currencies, std::string_view traceTag)
    : options_(options),
      typesBefore_(typesBefore),
      types_(types),
      currencies_(currencies),
      tag_(traceTag),
      bySwitches_(!hasExtendedInput(options, device)) {}

CassetteNotes::NoteIds CassetteNotes::usual(const PCUINFO& unit, const NoteTypes& types,
                                            const Currency& currency) const {
  if (takesAllNotes(unit)) return allNotesOf(types, currency);
  return bySwitches_ ? notesBySwitches(types, unit.CstType, currency) : noteIdsOf(types, unit.ulValues, currency);
}

int CassetteNotes::nationOf(std::size_t place, int told) const {
  const int first = firstNation(types_);
  if (told == 0 || told == first) return first;
  if (bySwitches_ || currencies_ != 1) return told;
  TraceError(tag_, "[RC%d] NationCode is invalid. [%d]->[%d]", place + 1, told, first);
  return first;
}

bool CassetteNotes::keep(PCUINFO& unit, std::size_t place, int nationTold) const {
  NoteIds ids;
  for (const auto& note : unit.noteNumbers)
    if (note.usNoteID != 0) ids.push_back(note.usNoteID);
  if (ids.empty()) return false;
  const auto type = std::ranges::find_if(types_, [&](const auto& each) { return each.usNoteID == ids.front(); });
  const bool isForAllNations = nationOf(place, nationTold) == kAllNations;
  if (isForAllNations && unit.fwType & kDispenses) return false;
  const auto& currency = isForAllNations ? kAnyCurrency : type->currency;
  std::set<int> usualBefore;
  for (const int id : usual(unit, typesBefore_, currency)) usualBefore.insert(noteIdNow(id, typesBefore_, types_));
  usualBefore.erase(0);
  if (std::set(ids.begin(), ids.end()) == usualBefore) {
    ids = usual(unit, types_, currency);
    judgeType(unit, ids, currency);
  } else if (takesAllNotes(unit)) {
    ids = allNotesOf(types_, kAnyCurrency);
  }
  set(unit, ids);
  return true;
}

void CassetteNotes::find(PCUINFO& unit, std::size_t place, int nationTold, bool anew) const {
  const int nation = nationOf(place, nationTold);
  const auto currency = nation == kAllNations ? kAnyCurrency : currencyOfNation(types_, nation);
  TraceAlways(tag_, "Currency:%s", printable(currency));

  if (!bySwitches_ && (anew || (unit.ulValues == 0 && unit.fwType != kTakesCashIn))) {
    unit.ulValues = options_.GetCassetteValue(unit.szPositionName, "ulValues", 0);
    unit.fwType = options_.GetCassetteValue(unit.szPositionName, "fwType", kTakesCashIn);
    TraceAlways("CMarsk::GetDefaultCSTInfo", "[%d] values %d fwtype %d", place, unit.ulValues, unit.fwType);
  }
  unit.fwItemType = kOwnNotes;
  auto ids = usual(unit, types_, currency);
  judgeType(unit, ids, currency);
  if (nation == kAllNations) unit.fwType = kTakesCashIn;
  if (nation == kAllNations || (ids.empty() && unit.fwType == kTakesCashIn)) {
    unit.fwItemType = kAllNotes;
    ids = usual(unit, types_, currency);
  }
  set(unit, ids);
  if (OutOfService::hasNoValue(unit))
    TraceWarning(tag_, "%s has no value: its nation is %d, and no note type of currency \"%s\" fits its settings",
                 unit.szPositionName.view(), nation, printable(currency));
}

void CassetteNotes::followSettings(PCUINFO& unit, std::size_t place, int nationTold) const {
  auto found = unit;
  find(found, place, nationTold, true);
  if (unit.fwType != kTakesCashIn || found.fwType != kTakesCashIn || !keep(unit, place, nationTold)) unit = found;
}

void CassetteNotes::take(PCUINFO& unit, const CassetteOption& option) const {
  unit.fwType = int{option.type};
  unit.fwItemType = option.type == kTakesCashIn && option.value == 0 ? kAllNotes : kOwnNotes;
  set(unit, takesAllNotes(unit) ? allNotesOf(types_, kAnyCurrency) : noteIdsOf(types_, option.value, option.currency));
}

void CassetteNotes::takeAll(PCUINFO& unit) const {
  auto ids = allNotesOf(types_, kAnyCurrency);
  if (!types_.empty()) ids.push_back(0);
  setNotes(unit, ids);
}

void CassetteNotes::judgeType(PCUINFO& unit, const NoteIds& ids, const Currency& currency) const {
  if (!bySwitches_ || takesAllNotes(unit)) return;
  const auto value = commonValue(types_, ids);
  const auto& values = options_.noteValues();  // of cassettes that only dispense
  const bool dispensesOnly = value != 0 && std::ranges::any_of(values, [&](const NoteValue& each) {
                               return each.value == value && each.currency == currency.view();
                             });
  const bool recycling = unit.CstType.view().starts_with('1');
  unit.fwType = !recycling ? kTakesCashIn : dispensesOnly ? kDispenses : typeOfRecyclingCassette(options_);
}

void CassetteNotes::set(PCUINFO& unit, NoteIds ids) const {
  const bool all = takesAllNotes(unit);
  unit.ulValues = all ? 0 : commonValue(types_, ids);
  if (all) ids.push_back(0);
  if (!all) unit.fwItemType = unit.fwType == kDispenses ? kNoNotes : kOwnNotes;
  setNotes(unit, ids);
  OutOfService::valued(unit, unit.ulValues != 0 || unit.fwType == kTakesCashIn);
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
