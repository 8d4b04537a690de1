#include "QelTestModule/framework/base/settings/usb_settings.h"

#include "platform/ini_file.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kNoGuid = "{00000000-0000-0000-0000-000000000000}";

bool isGuid(std::string_view text) {
  if (text.size() != kNoGuid.size()) return false;
  for (std::size_t i = 0; i < text.size(); ++i)
    if (kNoGuid[i] == '0' ? std::string_view("0123456789ABCDEF").find(text[i]) == text.npos : text[i] != kNoGuid[i])
      return false;
  return true;
}

}  // namespace

bool CUsbSetupData::LoadIni(const std::filesystem::path& file) {
  file_ = file;
  return true;
}

std::string CUsbSetupData::GetGUID(Name device) const {
  const std::string guid = upperCase(text(device, kGuid));
  return isGuid(guid) ? guid : std::string(kNoGuid);
}

bool CUsbSetupData::SetGUID(Name device, std::string_view id) const {
  const std::string guid = upperCase(id);
  return isGuid(guid) && write(device, kGuid, guid);
}

int CUsbSetupData::number(Name device, const Key& key) const {
  const auto value = IniFile::load(file_).get(device, key.name);
  return value ? leadingNumber(*value) : key.otherwise;
}

std::string CUsbSetupData::text(Name device, const Key& key) const {
  return IniFile::load(file_).get(device, key.name, "");
}

bool CUsbSetupData::write(Name device, const Key& key, int value) const {
  return write(device, key, std::to_string(value));
}

bool CUsbSetupData::write(Name device, const Key& key, std::string_view value) const {
  return !IniFile::write(file_, device, key.name, value);
}
