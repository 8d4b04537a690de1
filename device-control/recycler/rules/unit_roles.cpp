#include "device-control/recycler/rules/unit_roles.h"

#include "device-control/recycler/rules/unit_lookup.h"

RoleOptions RoleOptions::of(const OPERATIONINFO& record) {
  const auto toCashIn = record.deviceType & kAlwaysRejectsToCashIn     ? RejectsToCashIn::Always
                        : record.deviceType & kRejectsToCashInWhenFull ? RejectsToCashIn::WhenFull
                                                                       : RejectsToCashIn::Never;
  return {UnitMapping(static_cast<std::uint32_t>(record.unitMapping)), record.p6Control != 0, toCashIn};
}

UnitRoles::UnitRoles(const PhysicalUnits& units, const NoteTypes& types, const RoleOptions& options)
    : mode_(options.mapping.mode),
      p6_(options.p6),
      rejectsToCashIn_(options.rejectsToCashIn),
      hasUsableCashIn_(HasUsableCashInUnit(units)) {
  if (mode_ == UnitMode::CassetteEForRejects) {
    if (units[kCassetteE].serialNumber == kSerialOfSharedE) return;  // no cassette can take anybody's place
    mode_ = UnitMode::Plain;
  }
  const auto cashIn = cashInUnit(units), forAllNotes = FindAllNotesCashInUnit(units, types, Search::FromTop);
  const bool mirrors = options.mapping.rejectMirrorsCashIn;
  if (isStoodInFor(kRejectUnit) || isStoodInFor(kRetractUnit)) {
    standIn_ = forAllNotes;
  } else if (mode_ == UnitMode::RejectOnCashInUnit) {
    substitute_ = cashIn;
  } else if (mirrors && forAllNotes) {
    mirrored_ = forAllNotes;
    firstForAllNotes_ = FindAllNotesCashInUnit(units, types, Search::FromBottom);
  } else if (rejectsToCashIn_ != RejectsToCashIn::Never) {
    overflow_ = cashIn;
  }
  if (mirrors || isStoodInFor(kRejectUnit)) rejectCassette_ = forAllNotes.value_or(cashIn.value_or(kCassetteE));
}

bool UnitRoles::keepsSharesOf(const UnitRoles& before) const {
  return mode_ == before.mode_ && mirrored_ == before.mirrored_ && (!standIn_ || standIn_ == before.standIn_);
}

bool UnitRoles::isStoodInFor(std::size_t unit) const {
  if (unit == kRejectUnit) return mode_ == UnitMode::StandInBoth || mode_ == UnitMode::StandInReject;
  return unit == kRetractUnit && (mode_ == UnitMode::StandInBoth || mode_ == UnitMode::StandInRetract);
}

bool UnitRoles::isCounted(std::size_t unit) const {
  if (isStoodInFor(unit) || holderOf(unit) != unit) return false;
  return !mergesRetracts(mode_) || unit <= kRejectUnit || (unit == kForgeryUnit && p6_);
}

bool UnitRoles::takesForgeriesAlong() const { return !p6_ && isCounted(kRetractUnit); }

std::size_t UnitRoles::holderOf(std::size_t unit) const {
  if (isStoodInFor(unit)) return standIn_.value_or(unit);
  const bool sharesRejectUnit = (mode_ == UnitMode::CassetteEForRejects && unit == kCassetteE) ||
                                (mode_ == UnitMode::SharedRetract && unit == kRetractUnit);
  return unit == kRejectUnit || sharesRejectUnit ? mirrored_.value_or(kRejectUnit) : unit;
}

UnitRoles::Place UnitRoles::unitAt(const PhysicalUnits& units, std::string_view positionName) const {
  const auto place = unitAtPosition(units, positionName);
  return place == kRetractUnit && mode_ == UnitMode::SharedRetract ? kRejectUnit : place;
}

bool UnitRoles::overflows(bool rejectUnitFull) const {
  return overflow_ && (rejectsToCashIn_ == RejectsToCashIn::Always || rejectUnitFull);
}

UnitRoles::Destination UnitRoles::destinationOf(std::uint32_t area, bool rejectUnitFull) const {
  if (area == kAreaReject) {
    if (standIn_ && isStoodInFor(kRejectUnit)) return {areaOf(*standIn_), kAreaReject};
    if (mirrored_) return {areaOf(*mirrored_)};
    if (substitute_) return {areaOf(*substitute_)};
    if (overflows(rejectUnitFull)) return {areaOf(*overflow_)};
  } else if (area == kAreaRetract || (area == kAreaForgery && !p6_)) {
    if (standIn_ && isStoodInFor(kRetractUnit)) return {areaOf(*standIn_), kAreaRetract};
    if (mode_ == UnitMode::RejectOnCashInUnit && area == kAreaRetract) return {kAreaReject};
  }
  return {area};
}

Byte UnitRoles::rejectControl(Byte configured, bool rejectUnitFull) const {
  constexpr Byte kToRejectUnit = 0, kToCashInCassette = 1;
  if (!hasUsableCashIn_ || mode_ == UnitMode::CassetteEForRejects) return kToRejectUnit;
  if (firstForAllNotes_) return static_cast<Byte>(areaOf(*firstForAllNotes_));
  const bool noRejectUnit = overflows(rejectUnitFull) || (standIn_ && isStoodInFor(kRejectUnit));
  return configured == kToRejectUnit && noRejectUnit ? kToCashInCassette : configured;
}

NOTENUMBERLIST sharesOf(std::size_t holder, const PhysicalUnits& units, const UnitRoles& roles) {
  auto notes = units[holder].noteNumbers;
  if (holder == roles.mirrored()) return notes;  // the reject unit only shows them again
  for (std::size_t place = 0; place < units.size(); ++place)
    if (place != holder && roles.holderOf(place) == holder) notes.merge(units[place].noteNumbers);
  return notes;
}
