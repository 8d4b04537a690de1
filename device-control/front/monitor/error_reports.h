// Tells technicians and programs what went wrong: seven-character codes with their texts, in the settings, in the
// extra values and in system events.
#pragma once

#include <filesystem>
#include <mutex>
#include <string>
#include <string_view>

#include "device-control/front/monitor/events.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/host.h"

// "9513300:Offline", from the file ErrorCode.ini.
std::string errorDescription(const std::filesystem::path& file, std::string_view code);

// The code of a command that failed without an error of the device: "95", the hundreds of the command as one
// hexadecimal digit, and the result. 302 with -307 is "9530307".
std::string commandErrorCode(int command, int result);

constexpr bool isError(std::string_view code) { return !code.empty() && !code.starts_with('0'); }

class ErrorReports {
 public:
  ErrorReports(IBillRecycler& recycler, Host& host, EventQueue& events)
      : recycler_(recycler), host_(host), events_(events) {}

  void commandFailed(int command, int result);
  void forgetLastCommand();
  void raiseSystemError(SystemAction action);  // a hardware error

  // Extra values of the status; `report` also keeps the code in the settings.
  void publish(const std::string& code) const;
  void publish(std::string_view code, std::string_view description) const;
  void report(std::string_view code, std::string_view description) const;
  std::string stored() const { return host_.errors.stored(); }
  std::string ofLastCommand() const;

 private:
  std::string describe(std::string_view code) const;

  IBillRecycler& recycler_;
  Host& host_;
  EventQueue& events_;
  mutable std::mutex mutex_;
  std::string ofLastCommand_{kNoError};
};
