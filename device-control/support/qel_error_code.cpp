#include "device-control/support/qel_error_code.h"

#include <algorithm>
#include <cstdlib>

#include "device-control/support/error_codes.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_files.h"
#include "device-control/support/qel_registry.h"

namespace {

// The place of a class decides its character in the code: never reorder.
constexpr std::string_view kClasses[] = {"PTR", "IDC", "CDM", "PIN", "CHK", "DEP", "TTU", "SIU", "VDM",
                                         "CAM", "ALM", "CEU", "CIM", "CRD", "BCR", "IPM", "BIO"};
constexpr std::string_view kClassCharacters = "123456ABCDEFGHJKLMNPQRSTUVWXYZ";
static_assert(std::size(kClasses) <= kClassCharacters.size());

char classCharacter(std::string_view deviceClass) {
  const auto found = std::ranges::find_if(kClasses, [&](auto name) { return sameText(name, deviceClass); });
  return found == std::end(kClasses) ? '0' : kClassCharacters[static_cast<std::size_t>(found - kClasses)];
}

bool isError(std::string_view code) { return !code.empty() && code[0] != '0'; }

}  // namespace

void Qel_SetErrorCode(std::string_view deviceClass, std::string_view code, const ErrorCodePublisher& publish,
                      std::source_location caller) {
  std::string stored(kNoError), description = "System OK!";
  if (isError(code)) {
    const char* folder = std::getenv("OSCAVEL");
    stored = code.substr(0, kNoError.size());
    description = Qel_GetProfileString(deviceClass, stored, "Hardware Error! Call your attendant",
                                       Qel_MakePath(folder ? folder : "", "ErrorCode", "ini"));
  }
  Qel_SetRegStringValue(keys::kErrorCode, deviceClass, stored, caller);
  if (!publish) return;
  publish(1, "ErrCode", stored);
  publish(1, "ErrMsg", description);
}

void Qel_MakeErrorCode(std::string_view deviceClass, std::string_view code, int command, int result,
                       const ErrorCodePublisher& publish, std::source_location caller) {
  const unsigned number = result < 0 ? 0u - static_cast<unsigned>(result) : static_cast<unsigned>(result);
  std::string made(kNoError);
  if (result != 0)
    made = isError(code) ? std::string(code)
                         : formatted("9%c%02d%c%02d", classCharacter(deviceClass), command % 100,
                                     "0123456789ABCDEFI"[number / 100 % 17], number % 100);
  Qel_SetErrorCode(deviceClass, made, publish, caller);
}
