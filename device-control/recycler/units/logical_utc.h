// Where the reject unit is shown as the retract unit, no service sees the retract and the forgery unit of the device
// (its "UTC"). With dwUseLogicalUTCError, notes that arrive there all the same are an error until somebody has taken
// them out. The settings keep it across a restart.
#pragma once

#include <optional>

#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/data/host.h"
#include "device-control/recycler/data/reply_view.h"

constexpr std::string_view kLogicalUtcError = "9591200";

class LogicalUtc {
 public:
  explicit LogicalUtc(Host& host) : host_(host) {}

  // Whether the error holds now; nothing: as before. An error is reported.
  using Verdict = std::optional<bool>;
  Verdict judge(const OperationReply& reply, CountKind kind);
  Verdict judge(const SensorRecord& sensors, bool isReported);

  static bool isEmpty(const SensorRecord& sensors) { return !isPulled(sensors) && !sensors.any(6, 0x77); }

 private:
  static bool isPulled(const SensorRecord& sensors) { return sensors.any(24, 0x08); }
  bool isWatched() const;
  bool isCleared(const SensorRecord& sensors);

  Host& host_;
};
