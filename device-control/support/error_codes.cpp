#include "device-control/support/error_codes.h"

#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/text.h"

void ErrorCodes::report(int category, std::string_view code, std::string_view description) const {
  publish(category, code, description);
  store(code);
}

void ErrorCodes::publish(int category, std::string_view code, std::string_view description) const {
  extraValues_.publish(category, "ErrorCode", code);
  if (!description.empty()) extraValues_.publish(category, "Description", description);
}

void ErrorCodes::store(std::string_view code) const {
  std::vector<RegValue> values{RegValue(cdmName_, code)};
  if (!sameText(cimName_, cdmName_)) values.emplace_back(cimName_, code);
  Qel_SetRegStringValues(keys::kErrorCode, values, Flush::Yes);
}

std::string ErrorCodes::stored() const {
  std::string code;
  Qel_GetRegStringValueEx(keys::kErrorCode, cdmName_, code);
  return code;
}
