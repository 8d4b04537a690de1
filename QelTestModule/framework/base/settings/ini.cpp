#include "QelTestModule/framework/base/settings/ini.h"

#include "platform/ini_file.h"

std::string CIniFile::ReadString(std::string_view section, std::string_view key, std::string_view otherwise) const {
  return IniFile::load(file_).get(section, key, otherwise);
}

bool CIniFile::WriteString(std::string_view section, std::string_view key, std::string_view value) const {
  return !IniFile::write(file_, section, key, value);
}

bool CIniFile::ReadSections(std::vector<std::string>& names) const {
  names = IniFile::load(file_).sections();
  return !names.empty();
}

bool CIniFile::ReadSection(std::string_view section, std::vector<std::string>& keys) const {
  keys.clear();
  for (auto& [key, value] : IniFile::load(file_).entries(section)) keys.push_back(std::move(key));
  return !keys.empty();
}
