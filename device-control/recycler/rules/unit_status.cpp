#include "device-control/recycler/rules/unit_status.h"

namespace {

constexpr std::int64_t kRoomWhenHigh = 50;  // notes that still fit when a unit counts as high

class Judge {
 public:
  Judge(const PhysicalUnits& units, const SensorRecord& sensors, const std::optional<UnitStatusBytes>& device,
        const UnitMaxima& maxima, const StatusOptions& options)
      : units_(units), sensors_(sensors), device_(device), maxima_(maxima), options_(options) {}

  // Nothing: the status stays.
  std::optional<UnitStatus> statusOf(std::size_t unit) const {
    const auto& roles = options_.roles;
    if (unit == kRejectUnit || (unit == kCassetteE && roles.holderOf(unit) == kRejectUnit))
      return options_.lacksRejectUnit || roles.mirrored() ? std::nullopt : reject();
    if (unit < kCassettes) return cassette(unit);
    if (unit == kForgeryUnit) return forgery();
    return mergesRetracts(roles.mode()) ? std::nullopt : retract();
  }

 private:
  std::optional<UnitStatus> marked(const PCUINFO& unit) const { return options_.outOfService.statusOf(unit); }
  bool dockOpen() const { return sensors_.housingOpen() && options_.outOfService.options().waits; }

  std::optional<UnitStatus> cassette(std::size_t place) const {
    const auto& unit = units_[place];
    if (sensors_.cassetteMissing(place)) return kUnitMissing;
    if (const auto mark = marked(unit)) return mark;
    if (options_.unidentified[place]) return kUnitInoperative;
    if (dockOpen()) return {};
    auto status =
        device_ && !OutOfService::wasOut(unit) ? statusOfCassette((*device_)[place]) : cassetteBySensors(place);
    if (unit.fwType == kTakesCashIn) return status;
    const auto notes = counted(unit.ulCount);
    if (options_.lowBelow != 0) {
      const bool low = options_.lowBelow >= notes;
      if (status == kUnitLow && !low) status = kUnitOk;
      if (status < kUnitLow && low) status = kUnitLow;
    }
    if (options_.emptyBelow != 0 && status < kUnitEmpty && options_.emptyBelow >= notes) status = kUnitEmpty;
    return status;
  }

  UnitStatus cassetteBySensors(std::size_t place) const {
    const auto level = 10 + 2 * place;
    if (!sensors_.notesInCassette(place)) return kUnitEmpty;
    if (sensors_.any(level, 0x10) && sensors_.any(level, 0x06)) return kUnitFull;
    if (sensors_.any(level, 0x01)) return kUnitHigh;
    return sensors_.any(level, 0x20) ? kUnitLow : kUnitOk;
  }

  std::optional<UnitStatus> reject() const {
    if (sensors_.any(8, 0x08)) return kUnitMissing;
    if (const auto mark = marked(units_[kRejectUnit])) return mark;
    if (!device_ && dockOpen()) return {};
    auto status = device_ ? statusOfOtherUnit((*device_)[kRejectUnit]) : rejectBySensors();
    const auto notes = sharesOf(kRejectUnit, units_, options_.roles).total();
    if (status == kUnitFull && (options_.rejectFullCount > notes || canOverflow())) status = kUnitHigh;
    return status;
  }
  // A full reject unit isn't the end while the cassette that takes its overflow has room.
  bool canOverflow() const {
    const auto cassette = options_.roles.overflow();
    return cassette && options_.roles.rejectsToCashIn() == RejectsToCashIn::WhenFull && device_ &&
           statusOfCassette((*device_)[*cassette]) != kUnitFull && units_[*cassette].usPStatus <= kUnitEmpty;
  }
  UnitStatus rejectBySensors() const {
    if (!sensors_.any(19, 0x03)) return kUnitEmpty;
    return sensors_.any(19, 0x04) && sensors_.any(19, 0x08) ? kUnitFull : kUnitOk;
  }

  // Retract and forgery unit share a box. Sensor byte 6 has a half for each: 0x07 notes, 0x08 full, and 0x70, 0x80.
  std::int64_t notesIn(std::size_t unit) const { return units_[unit].ulInterCashInCount; }
  std::int64_t inBoth() const { return notesIn(kRetractUnit) + notesIn(kForgeryUnit); }
  bool boxMissing() const { return sensors_.any(24, 0x08); }

  std::optional<UnitStatus> retract() const {
    if (boxMissing()) return kUnitMissing;
    const auto &retract = units_[kRetractUnit], &forgery = units_[kForgeryUnit];
    const auto maximum = maxima_[kRetractUnit];
    if (options_.p6) {
      if (const auto mark = marked(retract)) return mark;
      const bool byCount = maximum != 0 && notesIn(kRetractUnit) >= maximum;
      const bool bySensor = sensors_.any(6, 0x08);
      return boxStatus(0x07, bySensor || byCount, !bySensor && byCount,
                       maximum != 0 && notesIn(kRetractUnit) >= maximum - kRoomWhenHigh);
    }
    const auto mark = marked(retract), other = marked(forgery);
    if (mark == kUnitManipulated || other == kUnitManipulated) return kUnitManipulated;
    if (mark && mark == other) return mark;
    const bool bySensors = sensors_.any(6, 0x08) && sensors_.any(6, 0x80);
    return boxStatus(0x77, bySensors || (maximum != 0 && inBoth() >= maximum), sensorsDisagree(),
                     maximum != 0 && maxima_[kForgeryUnit] != 0 && inBoth() >= maximum - kRoomWhenHigh);
  }

  std::optional<UnitStatus> forgery() const {
    if (boxMissing()) return kUnitMissing;
    if (const auto mark = marked(units_[kForgeryUnit])) return mark;
    const auto maximum = maxima_[kForgeryUnit];
    return boxStatus(0x70, sensors_.any(6, 0x80) || (maximum != 0 && notesIn(kForgeryUnit) >= maximum),
                     sensorsDisagree(), maximum != 0 && notesIn(kForgeryUnit) >= maximum - kRoomWhenHigh);
  }

  bool sensorsDisagree() const {
    return !(sensors_.any(6, 0x07) && sensors_.any(6, 0x70)) && inBoth() >= maxima_[kRetractUnit];
  }
  UnitStatus boxStatus(int notes, bool full, bool disagree, bool nearlyFull) const {
    const bool empty = !sensors_.any(6, notes);
    if (options_.emptyBySensors && empty) return kUnitEmpty;
    if (full) return options_.highInsteadOfFull || (options_.highIfSensorsDisagree && disagree) ? kUnitHigh : kUnitFull;
    if (nearlyFull) return kUnitHigh;
    return empty ? kUnitEmpty : kUnitOk;
  }

  const PhysicalUnits& units_;
  const SensorRecord& sensors_;
  const std::optional<UnitStatusBytes>& device_;
  const UnitMaxima& maxima_;
  const StatusOptions& options_;
};

}  // namespace

UnitStatus statusOfCassette(Byte deviceStatus) {
  constexpr std::pair<int, UnitStatus> kBits[] = {{0x40, kUnitMissing}, {0x80, kUnitInoperative}, {0x01, kUnitEmpty},
                                                  {0x10, kUnitFull},    {0x08, kUnitHigh},        {0x02, kUnitLow}};
  for (const auto& [bit, status] : kBits)
    if (deviceStatus & bit) return status;
  return kUnitOk;
}

UnitStatus statusOfOtherUnit(Byte deviceStatus) {
  if (deviceStatus & 0x08) return kUnitMissing;
  if (deviceStatus & 0x80) return kUnitInoperative;
  if (!(deviceStatus & 0x01)) return kUnitEmpty;
  if (deviceStatus & 0x04) return kUnitFull;
  return deviceStatus & 0x02 ? kUnitHigh : kUnitOk;
}

void updateStatus(PhysicalUnits& units, const SensorRecord& sensors, const std::optional<UnitStatusBytes>& device,
                  const UnitMaxima& maxima, const StatusOptions& options) {
  const Judge judge(units, sensors, device, maxima, options);
  for (std::size_t i = 0; i < units.size(); ++i) {
    const auto status = judge.statusOf(i);
    if (!status) continue;
    units[i].usPStatus = *status;
    if (*status == kUnitMissing) OutOfService::pulled(units[i]);
  }
  const auto& roles = options.roles;
  if (roles.mirrored()) units[kRejectUnit].usPStatus = units[*roles.mirrored()].usPStatus;
  if (mergesRetracts(roles.mode())) units[kRetractUnit].usPStatus = units[kRejectUnit].usPStatus;
}
