// The status of each physical unit: from what the device told last about its units, from its sensors, from the marks
// and counts in the table, and from the options.
#pragma once

#include <array>
#include <bitset>
#include <optional>

#include "device-control/recycler/data/records.h"
#include "device-control/recycler/data/reply_view.h"
#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/rules/unit_roles.h"

struct StatusOptions {
  bool p6 = false;  // dwP6Control: the forgery unit stands for itself
  OutOfService outOfService{};
  std::bitset<kUnits> unidentified{};         // out since the device last told its cassettes: others may have come
  bool emptyBySensors = false;                // dwEnableSensorStatus4UTC
  bool highInsteadOfFull = false;             // dwRtToRjcIfBinFull: a full retract unit isn't the end, rejects go on
  bool highIfSensorsDisagree = false;         // dwSetHighIfNotDetectFullSensor4RT
  std::int64_t rejectFullCount = 0;           // dwLogicalFullCount4RJC: below it a full reject unit is only high
  std::int64_t lowBelow = 0, emptyBelow = 0;  // dwPCUMinimum, dwPCUEmpty, of dispensing cassettes
  UnitRoles roles{};
  bool lacksRejectUnit = false;  // by the device's switches: its sensors tell nothing
};

using UnitStatusBytes = Bytes<kUnits>;                // as the device sends them
using UnitMaxima = std::array<std::int64_t, kUnits>;  // "dwMax..." of the settings; 0: no limit

UnitStatus statusOfCassette(Byte deviceStatus);
UnitStatus statusOfOtherUnit(Byte deviceStatus);

// `device`: nothing until the device has told its units.
void updateStatus(PhysicalUnits& units, const SensorRecord& sensors, const std::optional<UnitStatusBytes>& device,
                  const UnitMaxima& maxima, const StatusOptions& options);
