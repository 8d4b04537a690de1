#include "QelTestModule/framework/base/tables/note_sets.h"

#include <algorithm>
#include <system_error>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/ini_file.h"
#include "platform/text.h"

namespace {

bool write(IniFile& ini, const std::string& name, const CTmNoteSetInfo::Notes& notes) {
  for (const auto& [key, value] : ini.entries(name)) ini.remove(name, key);
  for (std::size_t i = 0; i < notes.size(); ++i)
    if (!ini.set(name, std::to_string(i + 1), formatted("%u,%u,%u", notes[i].value1, notes[i].value2, notes[i].value3)))
      return false;
  return true;
}

}  // namespace

bool CTmNoteSetInfo::Load(const std::filesystem::path& file) {
  std::error_code error;
  const IniFile ini = IniFile::load(file, &error);
  readable_ = !error || error == std::errc::no_such_file_or_directory;
  file_ = file;
  sets_.clear();
  deleted_.clear();
  for (const auto& name : ini.sections()) {
    Set& set = sets_.emplace_back(Set{name, {}});
    for (const auto& [key, line] : ini.entries(name)) {
      Fields fields(line);
      const auto byte = [&] { return static_cast<Byte>(fields.number()); };
      set.notes.push_back({byte(), byte(), byte()});
    }
  }
  return readable_;
}

bool CTmNoteSetInfo::Save(const std::filesystem::path& file) {
  if (!readable_) return false;
  const auto error = IniFile::update(file, [&](IniFile& ini) {
    if (file == file_)
      for (const auto& name : deleted_)
        while (ini.removeSection(name)) continue;  // it may stand there twice
    return std::ranges::all_of(sets_, [&](const Set& set) { return write(ini, set.name, set.notes); });
  });
  if (!error && file == file_) deleted_.clear();
  return !error;
}

std::vector<std::string> CTmNoteSetInfo::GetNoteName() const {
  std::vector<std::string> names;
  for (const Set& set : sets_) names.push_back(set.name);
  return names;
}

bool CTmNoteSetInfo::SetNote(std::string_view name, const Notes& notes) {
  const auto set = std::ranges::find(sets_, name, &Set::name);
  if (set != sets_.end()) {
    set->notes = notes;
    return true;
  }
  // Sections are told apart without regard to case, and lose blanks at their ends.
  const bool isTaken = std::ranges::any_of(sets_, [&](const Set& other) { return sameText(other.name, name); });
  if (isTaken || name.empty() || trimmed(name) != name || !IniFile().set(name, "1", "")) return false;
  sets_.push_back({std::string(name), notes});
  return true;
}

CTmNoteSetInfo::Notes CTmNoteSetInfo::GetNote(std::string_view name) const {
  return firstWith(sets_, [&](const Set& set) { return set.name == name; }).notes;
}

void CTmNoteSetInfo::DelNote(std::string_view name) {
  if (std::erase_if(sets_, [&](const Set& set) { return set.name == name; }) > 0) deleted_.emplace_back(name);
}
