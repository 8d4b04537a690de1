#include "QelTestModule/framework/base/helpers/last_errors.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/helpers/error_media.h"
#include "platform/text.h"

void CLastErrorMgr::AddToList(std::string device, std::string code, int option) {
  records_.push_back({std::move(device), std::move(code), option});
}

void CLastErrorMgr::SetErrorCode(std::string_view device, std::string code) {
  const auto record = std::ranges::find(records_, device, &CLastError::device);
  if (record != records_.end()) record->code = std::move(code);
}

std::string CLastErrorMgr::GetErrorCode(std::string_view device) const {
  const auto record = std::ranges::find(records_, device, &CLastError::device);
  return record != records_.end() ? record->code : "";
}

int CLastErrorMgr::GetErrInfoOption(std::string_view device) const {
  const auto record = std::ranges::find(records_, device, &CLastError::device);
  return record != records_.end() ? record->option : 0;
}

bool CLastErrorMgr::IsErrorCodeNormal(std::string_view code) {
  const auto digits = trimmed(code);
  return code.empty() || (digits.size() >= 5 && digits.find_first_not_of('0') == digits.npos);
}

std::string CLastErrorMgr::GetErrorCodeFromReg(std::string_view device) {
  std::string code;
  ReadRegistryString(R"(SOFTWARE\ATM\ErrorCode)", device, code);
  return code;
}

std::string CLastErrorMgr::GetLastErrorCodeText(std::string_view device, std::string_view code) {
  return formatted("[%s] Last Error Code : %s", device, code);
}
