#include "device-control/recycler/units/rule_options.h"

#include "device-control/support/xfs_codes.h"

bool hasExtendedInput(const CQelVornProperty& options, const DeviceFacts& device, bool anyFirmware) {
  return !options.IsCreateCSTFromEP() && (anyFirmware || device.isAtLeast("010711"));
}

OutOfService outOfService(const CQelVornProperty& options) {
  const bool waits = options.GetCuMANIPIfPCUMiss() != 0;
  return OutOfService({.waits = waits,
                       .follows = OutOfService::Follows{options.GetEnableChangeCashUnitInfo()},
                       .noValueIsInoperative = !waits || options.IsNovalueToInop()});
}

PhysicalType typeOfRecyclingCassette(const CQelVornProperty& options) {
  if (options.GetRecycleMode()) return kRecycles;
  return options.GetNonRecycleType() ? kTakesCashIn : kDispenses;
}

MappingOptions mappingOptions(const CQelVornProperty& options, const DeviceFacts& device, const OPERATIONINFO& record) {
  const auto roles = RoleOptions::of(record);
  const auto command = options.GetCurrentCommand();
  const bool resets = xfs::isReset(command);
  return {.mapping = roles.mapping,
          .p6 = roles.p6,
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
          .currencyOfValuedNotes = options.GetSetDPCCurrency() != 0,
          .rejectsToCashIn = roles.rejectsToCashIn};
}

StatusOptions statusOptions(const CQelVornProperty& options, const DeviceFacts& device, const OPERATIONINFO& record) {
  return {.p6 = options.GetP6Control() != 0,
          .outOfService = outOfService(options),
          .emptyBySensors = options.GetEnableSensorStatus4UTC() != 0,
          .highInsteadOfFull = options.GetRtToRjcIfBinFull() != 0,
          .highIfSensorsDisagree = options.GetSetHighIfNotDetectFullSensor4RT() != 0,
          .rejectFullCount = options.GetLogicalFullCount4RJC(),
          .lowBelow = options.GetPCUMinimum(),
          .emptyBelow = options.GetPCUEmpty(),
          .roles = UnitRoles(record),
          .lacksRejectUnit = device.get().lacksRejectUnit};
}

CountOptions countOptions(const CQelVornProperty& options) {
  return {.countsOperations = options.GetNumberOfRetractOperations() != 0,
          .rejectCountOfUnits = options.GetulRejectCount4RJCU() != 0,
          .outOfService = outOfService(options)};
}

PresentState unclearPresent(const CQelVornProperty& options) {
  return options.GetDisablePresentUnknownStatus() ? kPresented : kPresentUnknown;
}
