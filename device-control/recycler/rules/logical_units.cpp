#include "device-control/recycler/rules/logical_units.h"

#include <vector>

#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kSeveralCurrencies = "   ";
constexpr int kNotShown = kCdmNone;  // the type of a unit that a service doesn't see, on both sides

constexpr std::pair<U32 LCUINFO::*, U32 PCUINFO::*> kSums[] = {{&LCUINFO::ulCashInCount, &PCUINFO::ulCashInCount},
                                                               {&LCUINFO::ulCount, &PCUINFO::ulCount},
                                                               {&LCUINFO::ulMaximum, &PCUINFO::ulMaximum},
                                                               {&LCUINFO::ulInitialCount, &PCUINFO::ulInitialCount},
                                                               {&LCUINFO::ulDispensedCount, &PCUINFO::ulDispensedCount},
                                                               {&LCUINFO::ulPresentedCount, &PCUINFO::ulPresentedCount},
                                                               {&LCUINFO::ulRetractedCount, &PCUINFO::ulRetractedCount},
                                                               {&LCUINFO::ulRejectCount, &PCUINFO::ulRejectCount},
                                                               {&LCUINFO::ulMinimum, &PCUINFO::ulMinimum}};

bool isCounted(const PCUINFO& unit) { return !OutOfService::isUncounted(unit) && !OutOfService::hasNoValue(unit); }

int logicalType(Service service, int physicalType) {
  constexpr struct {
    PhysicalType physical;
    CdmUnitType cdm;
    CimUnitType cim;
  } kTypes[] = {{kTakesCashIn, kCdmNone, kCimCashIn},      {kDispenses, kCdmCassette, kCimNone},
                {kRecycles, kCdmRecycling, kCimRecycling}, {kTakesRetracts, kCdmRetract, kCimRetract},
                {kTakesRejects, kCdmReject, kCimReject},   {kReplenishes, kCdmReplenishment, kCimNone},
                {kHoldsCoupons, kCdmCoupons, kCimNone},    {kHoldsDocuments, kCdmDocuments, kCimNone}};
  for (const auto& each : kTypes)
    if (each.physical == physicalType) return service == Service::Cdm ? int{each.cdm} : int{each.cim};
  return kNotShown;
}

// The reject unit together with the cassette that takes its notes, always or when it is full.
PCUINFO combined(PCUINFO reject, const PCUINFO& cassette, RejectsToCashIn when) {
  const bool always = when == RejectsToCashIn::Always;
  if (always) reject.ulCashInCount = 0;
  for (const auto& [total, part] : kSums) reject.*part += cassette.*part;
  reject.ulInterCashInCount += cassette.ulInterCashInCount;
  reject.noteNumbers.merge(cassette.noteNumbers);
  if (always || (cassette.usPStatus > kUnitEmpty && reject.usPStatus <= kUnitEmpty))
    reject.usPStatus = cassette.usPStatus;
  return reject;
}

// What a service is shown, in its order.
std::vector<PCUINFO> offeredUnits(Service service, const PhysicalUnits& physical, const UnitRoles& roles,
                                  const MappingOptions& options) {
  auto reject = physical[kRejectUnit], retract = physical[kRetractUnit];
  if (roles.overflow()) reject = combined(reject, physical[*roles.overflow()], roles.rejectsToCashIn());
  if (roles.substitute()) {
    retract = reject;
    reject = physical[*roles.substitute()];
    retract.fwType = int{kTakesRetracts};
    reject.fwType = int{kTakesRejects};
  }
  const bool oneUnit = roles.mode() == UnitMode::RejectAsRetract;
  if (oneUnit) retract = reject;
  const bool showsReject = !oneUnit && (service == Service::Cdm || options.serviceVersion >= 16);

  std::vector<PCUINFO> offered;
  offered.reserve(kUnits);
  const auto& mapping = options.mapping;
  const auto offerRejectAndRetract = [&](bool front) {
    if (mapping.retractInFront == front && mapping.retractBeforeReject) offered.push_back(retract);
    if (mapping.rejectInFront == front && showsReject) offered.push_back(reject);
    if (mapping.retractInFront == front && !mapping.retractBeforeReject) offered.push_back(retract);
  };
  offerRejectAndRetract(true);
  for (std::size_t i = 0; i < kCassettes; ++i)
    if (!roles.isHidden(i)) offered.push_back(physical[i]);
  if (service == Service::Cim && options.p6) offered.push_back(physical[kForgeryUnit]);
  offerRejectAndRetract(false);
  return offered;
}

class Mapper {
 public:
  Mapper(Service service, const NoteTypes& types, const MappingOptions& options, LogicalUnits& logical)
      : service_(service), types_(types), options_(options), units_(logical.units), mayAdd_(units_.empty()) {}

  void map(const std::vector<PCUINFO>& offered) {
    for (const auto& physical : offered) offer(physical);
    for (auto& unit : units_) {
      sum(unit);
      adjustStatus(unit);
    }
  }

 private:
  std::string_view tag() const { return service_ == Service::Cim ? "CMarsk::CIM_PCU2LCU" : "CMarsk::CDM_PCU2LCU"; }

  void offer(const PCUINFO& physical) {
    for (auto& unit : units_)
      for (auto& held : unit.physicalUnits)
        if (held.szPositionName == physical.szPositionName) return follow(unit, held, physical);
    const auto type = logicalType(service_, static_cast<int>(physical.fwType));
    if (!mayAdd_ || type == kNotShown) return;
    auto* unit = unitToJoin(physical);
    if (!unit) return add(physical, type);
    if (service_ == Service::Cim) TraceNormal(tag(), "Add New PCU");
    unit->physicalUnits.append(physical);
  }

  void follow(LCUINFO& unit, PCUINFO& held, const PCUINFO& physical) {
    const auto takeOver = [&](auto& before, const auto& now, std::string_view what) {
      if (before != now)
        TraceAlways(tag(), "Change! [%s] %s : [%s] -> [%s]", physical.szPositionName.view(), what, printable(before),
                    printable(now));
      before = now;
    };
    // Nobody has counted what is there now: the copy remembers what was counted last.
    const bool remembers = !isCounted(physical) && isCounted(held);
    if (options_.followNewCassettes && !remembers) {
      takeOver(held.serialNumber, physical.serialNumber, "SerialNum");
      takeOver(held.CstType, physical.CstType, "CstType");
    }
    const bool areSameNotes = held.noteNumbers.size() == physical.noteNumbers.size() &&
                              std::ranges::all_of(held.noteNumbers, [&](const auto& note) {
                                return physical.noteNumbers.find(note.usNoteID);
                              });
    if (isSameCassette(held, physical) && haveSameUse(held, physical) && areSameNotes && !remembers) {
      unit.szCurrencyID = currencyOf(physical.noteNumbers, unit);
      held = physical;
      return;
    }
    // The device may have taken an operator's counts for another cassette in an exchange that has failed.
    if (remembers && held.ulCount != physical.ulCount) OutOfService::uncounted(held);
    const auto notes = areSameNotes ? physical.noteNumbers : held.noteNumbers;
    copyCounts(physical, held);
    held.noteNumbers = notes;
    if (remembers || physical.usPStatus == kUnitMissing || held.usPStatus == kUnitMissing ||
        held.usPStatus <= kUnitEmpty)
      held.usPStatus = physical.usPStatus;
  }

  LCUINFO* unitToJoin(const PCUINFO& physical) {
    if (!options_.mapping.joinEqual) return nullptr;
    for (auto& unit : units_)
      for (const auto& held : unit.physicalUnits)
        if (haveSameUse(held, physical) && (held.CstType == physical.CstType || options_.joinAnyCassetteType))
          return &unit;
    return nullptr;
  }

  void add(const PCUINFO& physical, int type) {
    LCUINFO unit;
    unit.usNumber = units_.size() + 1;
    unit.fwType = type;
    unit.fwItemType = physical.fwItemType;
    unit.szUnitID = formatted("LCU%02d", units_.size());
    unit.szCurrencyID = currencyOf(physical.noteNumbers, unit);
    unit.ulValues = physical.ulValues;
    unit.physicalUnits.append(physical);
    units_.append(unit);
  }

  // Its one currency, or three blanks.
  std::string_view currencyOf(const NOTENUMBERLIST& notes, const LCUINFO& unit) const {
    const bool valuedOnly = options_.currencyOfValuedNotes && service_ == Service::Cdm && unit.fwType == kCdmReject &&
                            unit.fwItemType == kAllNotes;
    std::string_view currency = kSeveralCurrencies;
    for (const auto& note : notes) {
      const auto type = std::ranges::find_if(types_, [&](const auto& each) { return each.usNoteID == note.usNoteID; });
      if (type == types_.end() || (valuedOnly && type->ulValues == 0)) continue;
      if (currency == kSeveralCurrencies)
        currency = type->currency;
      else if (currency != type->currency.view())
        return kSeveralCurrencies;
    }
    return currency;
  }

  static void sum(LCUINFO& unit) {
    for (const auto& [total, part] : kSums) {
      unit.*total = 0;
      for (const auto& physical : unit.physicalUnits) unit.*total += physical.*part;
    }
    unit.noteNumbers = {};
    unit.usStatus = unit.physicalUnits[0].usPStatus;
    for (const auto& physical : unit.physicalUnits) {
      unit.noteNumbers.merge(physical.noteNumbers);
      if (&physical != unit.physicalUnits.begin()) unit.usStatus = combinedStatus(unit.usStatus, physical.usPStatus);
    }
  }

  void adjustStatus(LCUINFO& unit) const {
    const bool cdm = service_ == Service::Cdm;
    const bool rejectOrRetract = cdm ? unit.fwType == kCdmReject || unit.fwType == kCdmRetract
                                     : unit.fwType == kCimReject || unit.fwType == kCimRetract;
    if (rejectOrRetract || unit.usStatus > kUnitEmpty) return;
    if ((cdm || options_.recycling) && unit.ulMinimum != 0 && unit.usStatus != kUnitEmpty) {
      unit.usStatus = statusByMinimum(unit);
      for (auto& physical : unit.physicalUnits)
        if (options_.physicalFollowsLogical && physical.usPStatus <= kUnitEmpty) physical.usPStatus = unit.usStatus;
    }
    const auto soften = [&](U16& status) {
      const bool toOk = cdm ? options_.cdmFullAndHighAreOk && (status == kUnitFull || status == kUnitHigh)
                            : options_.cimLowIsOk && status == kUnitLow;
      if (toOk) status = kUnitOk;
    };
    soften(unit.usStatus);
    for (auto& physical : unit.physicalUnits) soften(physical.usPStatus);
  }

  int statusByMinimum(const LCUINFO& unit) const {
    std::int64_t dispensable = 0;
    for (const auto& physical : unit.physicalUnits)
      if (physical.usPStatus <= kUnitEmpty) dispensable += counted(physical.ulCount);
    if (counted(unit.ulCount) <= 0 && options_.emptyByCount) return kUnitEmpty;
    if (unit.ulMinimum > counted(unit.ulCount)) return kUnitLow;
    if (options_.lowIfDispensableLow && unit.ulMinimum > dispensable) return kUnitLow;
    if (options_.lowIfDispensableLow && unit.usStatus == kUnitLow) return kUnitOk;
    return options_.fullAndHighAreOk ? kUnitOk : static_cast<int>(unit.usStatus);
  }

  const Service service_;
  const NoteTypes& types_;
  const MappingOptions& options_;
  Table<LCUINFO, kUnits>& units_;
  const bool mayAdd_;
};

}  // namespace

int combinedStatus(int current, int next) {
  switch (current) {
    case kUnitOk: return kUnitOk;
    case kUnitFull:
      if (next == kUnitOk || next == kUnitLow || next == kUnitEmpty) return kUnitOk;
      return next == kUnitHigh ? next : current;
    case kUnitHigh: return next == kUnitOk ? next : current;
    case kUnitLow:
    case kUnitEmpty:
      if (next == kUnitFull || next == kUnitHigh) return kUnitOk;
      return next == kUnitOk || next == kUnitLow ? next : current;
    case kUnitInoperative: return next <= kUnitEmpty ? next : current;
    default: return next == kUnitMissing ? current : next;
  }
}

const PCUINFO* lastCounted(const OPERATIONINFO& record, std::size_t cassette) {
  const auto& unit = record.physicalUnits[cassette];
  for (const auto* table : {&record.cdmUnits, &record.cimUnits})
    for (const auto& logical : table->units)
      for (const auto& held : logical.physicalUnits)
        if (held.szPositionName == unit.szPositionName && held.ulCount == unit.ulCount && isCounted(held)) return &held;
  return nullptr;
}

void keepLastCounted(const OPERATIONINFO& before, OPERATIONINFO& record) {
  for (auto* table : {&record.cdmUnits, &record.cimUnits})
    for (auto& logical : table->units)
      for (auto& held : logical.physicalUnits) {
        const auto& units = record.physicalUnits;
        const auto place = unitAtPosition(units, held.szPositionName);
        const auto* last = place && *place < kCassettes ? lastCounted(before, *place) : nullptr;
        if (!last) continue;
        const bool isCountedElsewhere = std::ranges::any_of(units, [&](const PCUINFO& unit) {
          return &unit != &units[*place] && unit.serialNumber == last->serialNumber && isCounted(unit);
        });
        if (isCountedElsewhere) OutOfService::uncounted(held);
        if (isCountedElsewhere || isCounted(units[*place])) continue;
        const auto now = held;
        held = *last;
        copyCounts(now, held);
        held.szUnitID = now.szUnitID;
        held.usPStatus = now.usPStatus;
      }
}

void mapUnits(Service service, const PhysicalUnits& physical, const NoteTypes& types, const MappingOptions& options,
              LogicalUnits& logical) {
  const UnitRoles roles(physical, types, {options.mapping, options.p6, options.rejectsToCashIn});
  Mapper(service, types, options, logical).map(offeredUnits(service, physical, roles, options));
}
