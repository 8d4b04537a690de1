#include "device-control/front/monitor/error_reports.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/ini_file.h"
#include "platform/text.h"

std::string errorDescription(const std::filesystem::path& file, std::string_view code) {
  if (!isError(code)) return "System Ok!";
  const auto key = code.starts_with('9') ? code : code.substr(0, 5);
  const auto text = IniFile::load(file).get("Vorn", key, "Hardware Error! Call your attendant");
  return formatted("%7.7s:%s", std::string(code), text);
}

std::string commandErrorCode(int command, int result) {
  return formatted("95%X%04d", command / 100, std::abs(result)).substr(0, 9);
}

std::string ErrorReports::describe(std::string_view code) const {
  return errorDescription(host_.options.GetConfigDir() / "ErrorCode.ini", code);
}

void ErrorReports::commandFailed(int command, int result) {
  constexpr std::array kKeptForCashIn{"9590800", "9590900", "9591000"};
  std::string code = recycler_.GetErrorCode().substr(0, 7);
  if (command == xfs::kCimCashIn)
    if (const auto kept = stored(); std::ranges::find(kKeptForCashIn, kept) != kKeptForCashIn.end()) code = kept;
  if (!isError(code)) {
    code = commandErrorCode(command, result);
    const std::lock_guard lock(mutex_);
    ofLastCommand_ = code;
  }
  report(code, describe(code));
  TraceAlways("CQelVornDev::MakeErrorCode4Qel",
              "##iCheckLog Start SP_ERROR_CODE Unit: Marsk, Message:%s iCheckLog End##", code);
}

void ErrorReports::forgetLastCommand() {
  const std::lock_guard lock(mutex_);
  ofLastCommand_ = kNoError;
}

void ErrorReports::raiseSystemError(SystemAction action) {
  const auto code = stored();
  const auto description = describe(code);
  const bool dispenser = host_.options.GetCurrentCommand() / 100 == 3;
  TraceErrorLog(dispenser ? "CDM" : "CIM", xfs::kHardwareError, code, description);
  if (!IsSpComLoaded()) TraceError("CQelVornDev::FireSystemErrorEvent", "Failed! IsValidEventDescription!");
  events_.attachSystem(kSystemHardwareError, action, formatted("ErrorCode=%s,Description=%s", code, description));
}

void ErrorReports::publish(const std::string& code) const { publish(code, describe(code)); }

void ErrorReports::publish(std::string_view code, std::string_view description) const {
  host_.errors.publish(xfs::kCdmStatus, code, description);
}

void ErrorReports::report(std::string_view code, std::string_view description) const {
  host_.errors.report(xfs::kCdmStatus, code, description);
}

std::string ErrorReports::ofLastCommand() const {
  const std::lock_guard lock(mutex_);
  return ofLastCommand_;
}
