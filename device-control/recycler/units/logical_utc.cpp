#include "device-control/recycler/units/logical_utc.h"

#include "device-control/recycler/rules/unit_mode.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::CheckNotAvailAbleUTCMode";
constexpr std::uint32_t kNeverCounted = 0xFFFFFFFF;

std::uint32_t notesInBox(const OperationReply& reply) {
  int notes = 0;
  for (const auto unit : {kRetractUnit, kForgeryUnit}) {
    const auto content = reply.content(unit);
    notes += content.totalOfLists() + content.unknown();
  }
  return static_cast<std::uint32_t>(notes);
}

}  // namespace

bool LogicalUtc::isWatched() const {
  const auto& options = host_.options;
  return options.GetUseLogicalUTCError() == 1 && options.GetP6Control() == 0 &&
         UnitMapping(options.GetConvPCU2LCU()).mode == UnitMode::RejectAsRetract;
}

// While the box is pulled there is no error, but it comes back with a box that still holds notes.
bool LogicalUtc::isCleared(const SensorRecord& sensors) {
  if (isEmpty(sensors) && host_.options.IsLogicalUTCError()) host_.options.SetLogicalUTCError(0);
  return isEmpty(sensors) || isPulled(sensors);
}

LogicalUtc::Verdict LogicalUtc::judge(const OperationReply& reply, CountKind kind) {
  if (!isWatched()) return {};
  auto& options = host_.options;
  const auto known = options.GetTotalUTCCntWhenDisableUTC(), now = notesInBox(reply);
  Verdict verdict;
  if (isCleared(reply.sensors())) {
    verdict = false;
  } else if (options.IsLogicalUTCError() || (known != kNeverCounted && now > known)) {
    TraceError(kTag, "dwTotalUTCCount : (%d)(%d)", known, now);
    if (kind != CountKind::None && kind != CountKind::Dispense) {
      TraceError(kTag, "Logical UTC Error!");
      if (!options.IsLogicalUTCError()) options.SetLogicalUTCError(1);
      host_.errors.report(xfs::kCimStatus, kLogicalUtcError);
      verdict = true;
    }
  }
  if (now != known) options.SetTotalUTCCntWhenDisableUTC(now);
  return verdict;
}

LogicalUtc::Verdict LogicalUtc::judge(const SensorRecord& sensors, bool isReported) {
  if (!isWatched() || !host_.options.IsLogicalUTCError()) return {};
  if (isCleared(sensors)) return false;
  if (!isReported) {
    TraceError("CMarsk::_Sensor", "UTC Not empty!!");
    host_.errors.report(xfs::kCimStatus, kLogicalUtcError);
  }
  return true;
}
