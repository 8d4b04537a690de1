// The option log: which settings the process has started with. It shows what the rules made of them.

#include "device-control/config/option_rows.h"
#include "device-control/config/qel_vorn_property.h"
#include "device-control/support/vorn_trace.h"

namespace {

// The values that are read anew on each call, with the defaults of their callers.
struct CallRow {
  const char* name;
  std::uint32_t otherwise;
};
constexpr CallRow kSysConfigCalls[] = {{"AutoAdjustSensor", 1},
                                       {"OutterShutter", 1},
                                       {"AutoCheckStatus", 0},
                                       {"Downgrade", 7},
                                       {"InopStatus", 0},
                                       {"NegativeCountUse", 0},
                                       {"CounterStatus", 55},
                                       {"CleaningStatus", 1},
                                       {"DispenseStatus", 8},
                                       {"CsmStatus", 0},
                                       {"InvalidNoteArea", 0},
                                       {"UseBMmotor", 0},
                                       {"RetractStoreType", 0},
                                       {"StoreType", 0},
                                       {"RejectControl", 1},
                                       {"ErrorRCMode", 3},
                                       {"LimitAmountOfBills", 0xFFFFFFFF},
                                       {"CountSpeed", 1},
                                       {"ECBTEST", 0},
                                       {"MaxRejectCount", 40},
                                       {"EPLog", 0},
                                       {"BillChecker", 1}};
constexpr CallRow kBcConfigCalls[] = {{"BCMode", 1},          {"Level", 1},           {"SetBCInfo", 0},
                                      {"ImageSaveMode", 0},   {"CashInBCLevel", 1},   {"CashEndBCLevel", 4},
                                      {"RollBackBCLevel", 2}, {"DispenseBCLevel", 3}, {"DispenseRejectBCLevel", 2},
                                      {"CSM2TEBCLevel", 3},   {"TE2BoxBCLevel", 3},   {"AccountBCLevel", 2},
                                      {"USBReset", 1},        {"USBResetTimeout", 6}, {"USBResetInterval", 1}};
constexpr const char* kCassettes[] = {"CassetteA", "CassetteB",      "CassetteC",       "CassetteD",
                                      "CassetteE", "RejectCassette", "RetractCassette", "ForgeryCassette"};

std::string entry(std::string_view name, std::uint32_t value) {
  const bool hexadecimal = name == "dwConvPCU2LCU" || name == "EPLog" || name == "DaysToBackUp";
  const char* format = hexadecimal ? "%s(0x%x)\r\n" : name == "dwServiceVersion" ? "%s(%02x)\r\n" : "%s(%d)\r\n";
  return formatted(format, name, static_cast<int>(value));
}

}  // namespace

void CQelVornProperty::traceOptions() const {
  std::string options, calls, folders, recovery;
  for (std::size_t i = 0; i < kOptionRows.size(); ++i) {
    const OptionRow& row = kOptionRows[i];
    const auto number = used(static_cast<Option>(i));
    if (row.kind != OptionKind::kNumber) {
      if (row.name != "KeyManagement") folders += formatted("%s(%s)\r\n", row.name, values_[i].text);
    } else if (row.key == keys::kAutoRecovery || row.key == keys::kSysConfig) {
      recovery += entry(row.name, number);
    } else if (row.name == "dwShutterControl4CIM") {
      options += formatted(
          "ShutterControl4CIM(CashIn[%d], RollBack[%d], dwUpdateUnknownNoteToRefused[%d], dwPCUMinimum[%d])\r\n",
          (number & 0x1000) != 0, (number & 0x100) != 0, IsUpdateUnknownNoteToRefused(), GetPCUMinimum());
    } else {
      (row.key == keys::kTxtLog ? folders : options) += entry(row.name, number);
    }
  }
  for (const auto& [name, otherwise] : kSysConfigCalls) calls += entry(name, GetSysConfigValue(name, otherwise));
  for (const auto& [name, otherwise] : kBcConfigCalls) calls += entry(name, GetBCConfigValue(name, otherwise));
  for (const char* cassette : kCassettes)
    calls += formatted("%s(min[%d], max[%d])\r\n", cassette, GetMinValue(cassette), GetMaxValue(cassette));

  TraceAlways("CQelVornProperty::CQelVornProperty", "### Show Option[1] ### %s", options);
  TraceAlways("CQelVornProperty::CQelVornProperty", "### Show Option[2] ### %s", calls);
  TraceAlways("CQelVornProperty::CQelVornProperty", "### Directory ### %s", folders);
  TraceAlways("CQelVornProperty::CQelVornProperty", "### AUTORECOVERY & SYSCONFIG ### %s", recovery);
}
