// Named sets of notes. Operators make them, and they are the only table that is written back.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "platform/bytes.h"

struct NOTE_SET_INFO {
  Byte value1 = 0;
  Byte value2 = 0;
  Byte value3 = 0;

  bool operator==(const NOTE_SET_INFO&) const = default;
};

class CTmNoteSetInfo {
 public:
  using Notes = std::vector<NOTE_SET_INFO>;

  bool Load(const std::filesystem::path& file);  // false: it is there, but can't be read
  // Writes the sets and takes those that were deleted since Load out of the file. What others have added stays. False:
  // the disk refused, or Load could not read what is there.
  bool Save(const std::filesystem::path& file);

  std::vector<std::string> GetNoteName() const;
  // In place of the notes of that name, else behind the others. False: the file could not hold such a name beside the
  // others.
  bool SetNote(std::string_view name, const Notes& notes);
  Notes GetNote(std::string_view name) const;
  void DelNote(std::string_view name);

 private:
  struct Set {
    std::string name;
    Notes notes;
  };

  std::vector<Set> sets_;
  std::vector<std::string> deleted_;  // still in the file
  std::filesystem::path file_;        // that was loaded
  bool readable_ = true;
};
