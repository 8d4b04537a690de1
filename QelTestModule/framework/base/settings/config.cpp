#include "QelTestModule/framework/base/settings/config.h"

#include <string>

#include "platform/ini_file.h"
#include "platform/text.h"

namespace {

constexpr auto kSection = "CONFIG", kSerialNumberInput = "SERIAL_NUMBER_INPUT", kLanguage = "LANGUAGE";

}  // namespace

bool CTmConfig::LoadIni(const std::filesystem::path& file) {
  const IniFile ini = IniFile::load(file);
  serialNumberInput = static_cast<std::uint8_t>(leadingNumber(ini.get(kSection, kSerialNumberInput, "")));
  language = static_cast<std::uint8_t>(leadingNumber(ini.get(kSection, kLanguage, "")));
  return true;
}

bool CTmConfig::SaveIni(const std::filesystem::path& file) const {
  return !IniFile::update(file, [this](IniFile& ini) {
    return ini.set(kSection, kSerialNumberInput, std::to_string(serialNumberInput)) &&
           ini.set(kSection, kLanguage, std::to_string(language));
  });
}
