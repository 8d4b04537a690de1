#include "device-control/recycler/operations/capabilities.h"

#include "device-control/support/xfs_codes.h"
#include "platform/text.h"

DEVICECAPS capabilitiesBy(const CQelVornProperty& options, std::uint32_t deviceType) {
  const auto version = options.GetServiceVersion() & 0xFF;
  const auto retractToSlot = options.IsRetractToCSM();
  DEVICECAPS capabilities;
  capabilities.maxCashInItems = capabilities.cimIntermediateStacker = options.GetMaxAcceptCount();
  capabilities.maxDispenseItems = options.GetMaxDispenseCount();
  capabilities.cimShutterControl = options.GetShutterControl4CIM() & 1;
  capabilities.cdmShutterControl = options.IsShutterControl4CDM();
  capabilities.cimRetractAreas =
      9 | (retractToSlot || options.IsRetractToCSMMode2() ? 4 : 0) | (version >= 16 ? 32 : 0);
  capabilities.cdmRetractAreas = 9 | (retractToSlot ? 4 : 0) | (version >= 16 ? 32 : 0);
  capabilities.itemInfoTypes = options.GetP6Control() != 0 || options.GetNonXFSP6Capability() == 0;
  capabilities.cashInLimit = deviceType & kHasCashInLimit ? 1 : 0;
  return capabilities;
}

DEVICECAPS Capabilities::read() const {
  if (host_.options.GetReportExtraInfo() >= 2) publishSettings();
  return capabilitiesBy(host_.options, static_cast<std::uint32_t>(units_.record().access()->deviceType));
}

void Capabilities::publishSettings() const {
  const auto& options = host_.options;
  const auto publish = [&](std::string_view name, std::uint32_t value) {
    host_.extraValues.publish(xfs::kCimCapabilities, name, std::to_string(value));
  };
  publish("TraceLevel", options.GetTraceLevel());
  publish("BCLevel", options.GetBCConfigValue("Level", 1));
  publish("BCMode", options.GetBCConfigValue("BCMode", 1) == 2 ? 2 : 1);
  publish("MaxRjcount", options.GetSysConfigValue("MaxRejectCount", 40));
  publish("ResetControl", options.GetResetControl());
  publish("MisfeedRetry", options.GetMisfeedRetry());
  publish("ConvPCU2LCU", options.GetConvPCU2LCU());
  publish("AutoReject", options.GetAutoReject());
  host_.extraValues.publish(xfs::kCimCapabilities, "ServiceVersion", formatted("%X", options.GetServiceVersion()));
  publish("StatusPollingTime", options.GetStatusPollingTime());
  publish("CheckInvalidPosition", options.GetCheckInvalidPosition());
  publish("CheckInvalidShutterStatus", options.GetCheckInvalidShutterStatus());
  publish("CheckInvalidCashUnit", options.GetCheckInvalideCashUnit());
  publish("RecycleMode", options.GetRecycleMode());
  publish("NumberOfRetractOperations", options.GetNumberOfRetractOperations());
}
