#include "device-control/recycler/units/rule_options.h"

#include "device-control/support/xfs_codes.h"

bool hasExtendedInput(const CQelVornProperty& options, const DeviceFacts& device, bool anyFirmware) {
  return !options.IsCreateCSTFromEP() && (anyFirmware || device.isAtLeast("010711"));
}

std::string unavailableSetting(const CQelVornProperty& options) {
  const UnitMapping mapping(options.GetConvPCU2LCU());
  if (mapping.mode != UnitMode::Plain || mapping.rejectMirrorsCashIn) return "dwConvPCU2LCU";
  return options.GetRjToCashInIfBinFull() != 0 ? "dwRjToCashInIfBinFull" : "";
}

MappingOptions mappingOptions(const CQelVornProperty& options, const DeviceFacts& device) {
  const auto command = options.GetCurrentCommand();
  const bool resets = xfs::isReset(command);
  return {.mapping = UnitMapping(options.GetConvPCU2LCU()),
          .p6 = options.GetP6Control() != 0,
          .serviceVersion = static_cast<int>(options.GetServiceVersion() & 0xFF),
          .joinAnyCassetteType = hasExtendedInput(options, device, true),
          .followNewCassettes = resets && !options.GetCuMANIPIfPCUMiss() && hasExtendedInput(options, device),
          .recycling = options.GetRecycleMode() != 0,
          .emptyByCount = options.GetEmptyByCountIfSetMinimum() != 0,
          .lowIfDispensableLow = options.GetCuLowIfDispensableLow() != 0,
          .fullAndHighAreOk = options.GetReportFullHighToOK() != 0,
          .physicalFollowsLogical = options.GetMakePCUStatusFromLCU() != 0,
          .cdmFullAndHighAreOk = options.GetFullHigh2OkIfBinFullHigh() != 0,
          .cimLowIsOk = options.GetLow2OkIfBinLow() != 0,
          .currencyOfValuedNotes = options.GetSetDPCCurrency() != 0};
}

StatusOptions statusOptions(const CQelVornProperty& options) {
  return {.p6 = options.GetP6Control() != 0,
          .manipulatedIfMissing = options.GetCuMANIPIfPCUMiss() != 0,
          .emptyBySensors = options.GetEnableSensorStatus4UTC() != 0,
          .highInsteadOfFull = options.GetRtToRjcIfBinFull() != 0,
          .highIfSensorsDisagree = options.GetSetHighIfNotDetectFullSensor4RT() != 0,
          .rejectFullCount = options.GetLogicalFullCount4RJC(),
          .lowBelow = options.GetPCUMinimum(),
          .emptyBelow = options.GetPCUEmpty()};
}

CountOptions countOptions(const CQelVornProperty& options) {
  return {.p6 = options.GetP6Control() != 0,
          .countsOperations = options.GetNumberOfRetractOperations() != 0,
          .rejectCountOfUnits = options.GetulRejectCount4RJCU() != 0};
}
