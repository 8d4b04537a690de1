#include "device-control/recycler/booking/retract_plan.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::Retract";
using Way = RetractPlan::Way;

// The sensors of the box.
struct BoxSensors {
  explicit BoxSensors(const SensorRecord& sensors)
      : missing(sensors.any(24, 0x08)),
        retractHolds(sensors.any(6, 0x07)),
        retractFull(sensors.any(6, 0x08)),
        forgeryHolds(sensors.any(6, 0x70)),
        forgeryFull(sensors.any(6, 0x80)) {}
  const bool missing, retractHolds, retractFull, forgeryHolds, forgeryFull;
};

Way wayOf(std::uint16_t code, const RetractOptions& options) {
  const bool ofCashIn = options.command == xfs::kCimRetract || options.command == xfs::kCimReset;
  const bool ofDispenser = options.command == xfs::kCdmRetract || options.command == xfs::kCdmReset;
  if (code == kToEscrow && options.backToSlot && (ofCashIn || ofDispenser)) return Way::BackToSlot;
  if (code == kToEscrow && options.staysInEscrow && ofCashIn) return Way::StayInEscrow;
  return Way::ToArea;
}

std::uint32_t areaOfRetractUnit(const RetractBox& box, const RetractOptions& options) {
  if (mergesRetracts(options.mode)) {
    const auto area = options.mode == UnitMode::RejectOnCashInUnit ? kAreaRetract : kAreaReject;
    TraceAlways(kTag, ">> Not Available UTC Mode << [%x]", area);
    return area;
  }
  auto area = kAreaRetract;
  if (!options.p6) {
    area = MakeRetractArea(box, options.fillsEqually);
    TraceAlways(kTag, "MakeRetractArea : %X", area);
  }
  return options.rejectsIfFull && IsRetractFull(box, options.p6) ? kAreaReject : area;
}

}  // namespace

RetractPlan planReject(const RetractOptions& options) {
  return {.area = kAreaReject,
          .escrowArea = kAreaReject,
          .toStacker = true,
          .attempts = options.readsSerialNumbers ? 1 : 2};
}

RetractPlan planRetract(std::uint16_t code, const RetractBox& box, const RetractOptions& options) {
  if (code == kToRejectUnit) return planReject(options);
  const auto way = wayOf(code, options);
  if (way != Way::ToArea) return {.way = way, .attempts = 1};

  // What a customer could reach doesn't go back into circulation; what lies in the escrow does.
  const bool changed = code == kToCassette && options.command == xfs::kCimReset && options.resetSparesCassettes;
  if (changed) TraceAlways(kTag, "Change [%X] -> [%X]", kToCassette, kToRetractUnit);
  const auto area = code == kToCassette && !changed ? kAreaCassettes : areaOfRetractUnit(box, options);
  return {.area = area, .escrowArea = changed ? kAreaCassettes : area, .attempts = options.readsSerialNumbers ? 1 : 2};
}

std::uint32_t MakeRetractArea(const RetractBox& box, bool fillsEqually) {
  if (!box.sensors) return kAreaRetract;
  const BoxSensors sensors(*box.sensors);
  if (sensors.missing || !sensors.retractHolds) return kAreaRetract;
  const std::int64_t retracted = box.units[kRetractUnit].ulInterCashInCount;
  const bool secondHalf = fillsEqually
                              ? !sensors.forgeryHolds || retracted > box.units[kForgeryUnit].ulInterCashInCount
                              : sensors.retractFull || retracted > box.maxima[kRetractUnit] - box.maxima[kForgeryUnit];
  return secondHalf ? kAreaForgery : kAreaRetract;
}

bool IsRetractFull(const RetractBox& box, bool p6) {
  constexpr std::string_view kFullTag = "CMarsk::IsRetractFull";
  if (!box.sensors) return false;
  const BoxSensors sensors(*box.sensors);
  if (!sensors.retractHolds || (!p6 && !sensors.forgeryHolds)) return false;
  const auto& retract = box.units[kRetractUnit];
  const auto maximum = box.maxima[kRetractUnit];
  const bool bySensors = sensors.retractFull && (p6 || sensors.forgeryFull);
  if (!bySensors && (maximum == 0 || retract.ulCount < maximum)) return false;
  if (p6)
    TraceAlways(kFullTag, "##Count Info:%d Sensor(GSB04)UTC1:%d", retract.ulInterCashInCount, sensors.retractFull);
  else
    TraceAlways(kFullTag, "##Count Info:PCU6[%d] PCU7[%d] Sensor(GSB04)UTC1:%d Sensor(GSB08)UTC2:%d",
                retract.ulInterCashInCount, box.units[kForgeryUnit].ulInterCashInCount, sensors.retractFull,
                sensors.forgeryFull);
  return true;
}
