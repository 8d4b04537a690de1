#include "device-control/config/vdm_version.h"

#include "device-control/config/unit_mapping.h"
#include "platform/text.h"

std::string libraryVersion(const std::filesystem::path& library) {
  std::error_code missing;
  const std::string file = std::filesystem::canonical(library, missing).filename();
  const auto end = file.find(".so.");
  if (missing || end == file.npos) return "";
  std::string version;
  const auto numbers = split(std::string_view(file).substr(end + 4), ".");
  for (const std::string& number : numbers) {
    const auto value = numberFrom(number);
    if (!value || numbers.size() != 4) return "";
    version += formatted(version.empty() ? "%02d" : ".%02d", *value);
  }
  return version;
}

VdmVerdict judgeVdmVersion(std::string_view version, std::uint32_t mapping, std::uint32_t check) {
  using namespace unit_mapping;
  // Versions are compared as text, character by character.
  const bool knowsAll = version >= "04.00.01.14";
  const bool knowsMapping = knowsAll || ((mapping & kAnyStandIn) == kStandInRetract && version >= "04.00.01.13");
  if (check == 2) return {knowsMapping, mapping};
  if (check != 0 && !version.empty()) {
    if (!knowsMapping) mapping &= ~kAnyStandIn;
    if (!knowsAll) mapping &= ~(kStandInBoth | kStandInReject);
  }
  return {true, mapping};
}
