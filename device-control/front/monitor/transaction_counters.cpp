#include "device-control/front/monitor/transaction_counters.h"

#include <algorithm>

#include "device-control/config/unit_mapping.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/rules/unit_roles.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"
#include "platform/ini_file.h"

namespace {

constexpr auto kTag = "CQelVornDev::UpdateTranInfo";

using Counters = std::vector<ValueCounters>;
using Counter = std::int64_t ValueCounters::*;

constexpr struct {
  const char *section, *format;
  Counter counter;
} kKeys[] = {
    {"CDM", "%d_retract", &ValueCounters::cdmRetract},
    {"CDM", "%d_reject", &ValueCounters::cdmReject},
    {"CDM", "%d_initial", &ValueCounters::initial},
    {"CDM", "%d_dispense", &ValueCounters::dispense},
    {"CDM", "%d_remain", &ValueCounters::remain},
    {"CIM", "%d_retract", &ValueCounters::cimRetract},
    {"CIM", "%d_reject", &ValueCounters::cimReject},
    {"CIM", "%d_store", &ValueCounters::store},
    {"CIM", "%d_RCretractcount", &ValueCounters::cassetteRetract},
};

constexpr int kOfDispenser[] = {xfs::kCdmDispense, xfs::kCdmReject,        xfs::kCdmRetract, xfs::kCdmSetCashUnitInfo,
                                xfs::kCdmReset,    xfs::kCdmTestCashUnits, xfs::kCdmCount,   399};
constexpr int kOfCashIn[] = {xfs::kCimCashIn,          xfs::kCimCashInEnd, xfs::kCimRollBack,  xfs::kCimRetract,
                             xfs::kCimSetCashUnitInfo, xfs::kCimReset,     xfs::kCimReplenish, 1323};

bool SearchCashinCassette(const OPERATIONINFO& record, std::string_view positionName) {
  const bool found = std::ranges::any_of(record.cimUnits.units, [&](const LCUINFO& unit) {
    return unit.fwType == kCimCashIn && unitAtPosition(unit.physicalUnits, positionName);
  });
  TraceAlways("CQelVornDev::SearchCashinCassette", "End SearchCashinCassette [%d]", int{found});
  return found;
}

// What a unit counts as; kNotFitted when it doesn't count.
int countedType(const PhysicalUnits& units, std::size_t place, const OPERATIONINFO& record, std::uint32_t mapping) {
  const auto& unit = units[place];
  const int type = static_cast<int>(unit.fwType);
  // Then it is the second half of the retract unit, whose list may name its notes.
  if (const UnitRoles roles(record); place == kForgeryUnit && !roles.p6())
    return roles.takesForgeriesAlong() ? kNotFitted : kTakesRetracts;
  if (mapping & unit_mapping::kRejectOnCashInUnit) {
    if (place == kRejectUnit || type == kTakesRetracts) return kNotFitted;
    if (type == kTakesCashIn && (unit.fwItemType & kAllNotes)) return kTakesRejects;
  }
  if ((mapping & unit_mapping::kRejectMirrorsCashIn) && type == kTakesCashIn &&
      !SearchCashinCassette(record, unit.szPositionName))
    return kNotFitted;
  return type;
}

// By the change of a total. A fall that is larger than the counter isn't its own.
std::int64_t grown(std::int64_t counter, std::int64_t change) {
  return counter + change < 0 ? counter : counter + change;
}

Counters LoadTranInfo(const IniFile& file, const Counters& values) {
  Counters counters;
  for (const auto& each : values) {
    auto& row = counters.emplace_back(ValueCounters{each.value});
    for (const auto& key : kKeys)
      row.*key.counter = leadingNumber(file.get(key.section, formatted(key.format, row.value), "0"));
  }
  return counters;
}

std::string textOf(const Counters& counters) {
  std::string text;
  for (const std::string_view section : {"CDM", "CIM"}) {
    text += formatted("[%s]\n", section);
    for (const auto& row : counters)
      for (const auto& key : kKeys)
        if (key.section == section) text += formatted(key.format, row.value) + formatted("=%d\n", row.*key.counter);
  }
  return text;
}

void WriteTranLog(const Counters& next, const Counters& before, const Counters& now, const Counters& file) {
  constexpr auto kLogTag = "CQelVornDev::WriteTranLog";
  using C = ValueCounters;
  TraceNormal(kLogTag,
              "(res < pre, cur, ini)ulValue, ulCashInCount, ulDispensedCount, ulInitialCount, ulRemain, "
              "ulRejectedCount4CDM, ulRejectedCount4CIM, ulRetractedCount4CDM, ulRetractedCount4CIM ulRCretractcount");
  for (std::size_t i = 0; i < next.size(); ++i) {
    std::string line = formatted("[%d]", next[i].value);
    for (const Counter counter : {&C::store, &C::dispense, &C::initial, &C::remain, &C::cdmReject, &C::cimReject,
                                  &C::cdmRetract, &C::cimRetract, &C::cassetteRetract})
      line += formatted("(%d < %d,%d,%d)", next[i].*counter, before[i].*counter, now[i].*counter, file[i].*counter);
    TraceNormal(kLogTag, "%s", line);
  }
}

}  // namespace

Counters sumByValue(const PhysicalUnits& units, const OPERATIONINFO& record, const CounterOptions& options) {
  Counters sums;
  for (const auto& type : record.noteTypes)
    if (std::ranges::count(sums, std::int64_t{type.ulValues}, &ValueCounters::value) == 0)
      sums.push_back({type.ulValues});
  const auto add = [&](std::int64_t value, Counter counter, const U32& notes) {
    if (const auto sum = std::ranges::find(sums, value, &ValueCounters::value); sum != sums.end())
      (*sum).*counter += counted(notes);
  };
  for (std::size_t place = 0; place < units.size(); ++place) {
    const auto& unit = units[place];
    const auto addNotes = [&](Counter counter) {
      for (const auto& note : unit.noteNumbers)
        add(noteValueOf(record.noteTypes, note.usNoteID), counter, note.ulCount);
    };
    const int type = countedType(units, place, record, options.mapping);
    if (type == kTakesRetracts) addNotes(&ValueCounters::cdmRetract);
    if (type == kTakesRejects) addNotes(&ValueCounters::cdmReject);
    if (type != kTakesCashIn && type != kDispenses && type != kRecycles) continue;
    if (unit.fwItemType & kAllNotes) {
      addNotes(&ValueCounters::remain);
      addNotes(&ValueCounters::store);
      if (options.resetsIntoCassettes) addNotes(&ValueCounters::cassetteRetract);
      continue;
    }
    add(unit.ulValues, &ValueCounters::remain, unit.ulCount);
    add(unit.ulValues, &ValueCounters::initial, unit.ulInitialCount);
    add(unit.ulValues, &ValueCounters::store, unit.ulCashInCount);
    add(unit.ulValues, &ValueCounters::dispense, unit.ulDispensedCount);
    if (options.resetsIntoCassettes) add(unit.ulValues, &ValueCounters::cassetteRetract, unit.ulCount);
  }
  return sums;
}

ValueCounters nextCounters(Service service, const ValueCounters& before, const ValueCounters& now,
                           const ValueCounters& file) {
  ValueCounters next = file;
  next.remain = now.remain;
  next.dispense = now.dispense;
  next.store = now.store;
  next.cassetteRetract += std::max<std::int64_t>(0, now.cassetteRetract - before.cassetteRetract);
  for (const auto& [cdm, cim] : {std::pair(&ValueCounters::cdmReject, &ValueCounters::cimReject),
                                 std::pair(&ValueCounters::cdmRetract, &ValueCounters::cimRetract)}) {
    auto& own = next.*(service == Service::Cdm ? cdm : cim);
    own = grown(own, now.*cdm - before.*cdm);
    if (next.*cdm + next.*cim == now.*cdm) continue;
    next.*cdm = now.*cdm;  // nobody knows any more who has put them there
    next.*cim = 0;
  }
  return next;
}

void UpdateTranInfo(const std::filesystem::path& folder, int command, const OPERATIONINFO& before,
                    const OPERATIONINFO& now, const CounterOptions& options) {
  const bool endsExchange = command == xfs::kCdmEndExchange || command == xfs::kCimEndExchange;
  const bool ofDispenser = std::ranges::count(kOfDispenser, command) != 0;
  if (!endsExchange && !ofDispenser && std::ranges::count(kOfCashIn, command) == 0) return;

  const auto path = folder / "transInfo_Marsk.ini";
  const auto old = readFile(path);
  const auto sums = sumByValue(now.physicalUnits, now, options);
  const auto file = LoadTranInfo(IniFile(old.value_or("")), sums);
  auto next = sums;
  if (endsExchange) {
    if (!old) TraceWarning(kTag, "Not find transInfo file!");
    for (std::size_t i = 0; i < next.size(); ++i) next[i].cassetteRetract = file[i].cassetteRetract;
  } else {
    const auto sumsBefore = sumByValue(before.physicalUnits, now, options);
    for (std::size_t i = 0; i < next.size(); ++i)
      next[i] = nextCounters(ofDispenser ? Service::Cdm : Service::Cim, sumsBefore[i], sums[i], file[i]);
    WriteTranLog(next, sumsBefore, sums, file);
  }
  const auto text = textOf(next);
  if (next.empty() || text == old) return;  // without note types nothing is known that could replace it
  if (const auto error = replaceFile(path, text))
    TraceError(kTag, "Failed to write %s: %s", path.string(), error.message());
}
