// The seven-character error codes of the recycler, "9513300", as the terminal sees them: the settings keep the last
// one under the names of both services, and the information answers carry it as extra values.
#pragma once

#include <string>
#include <string_view>

#include "platform/extra_values.h"

constexpr std::string_view kNoError = "0000000";

class ErrorCodes {
 public:
  // The names are GetCDM and GetCIM of the settings; the extra values outlive this.
  ErrorCodes(std::string cdmName, std::string cimName, ExtraValues& extraValues)
      : cdmName_(std::move(cdmName)), cimName_(std::move(cimName)), extraValues_(extraValues) {}

  // `category` is one of the information categories in xfs_codes.h. Without a description the last one stays.
  void report(int category, std::string_view code, std::string_view description = "") const;

  void publish(int category, std::string_view code, std::string_view description = "") const;
  void store(std::string_view code) const;
  std::string stored() const;  // what the settings say now; empty when there is none

 private:
  const std::string cdmName_, cimName_;
  ExtraValues& extraValues_;
};
