// Command records in files, so that what a client has set up outlives the process.
//
// A file holds one record as it goes on the wire and nothing else. It is always in layout 0, the fullest, whatever
// device the store has spoken to: a fresh store must be able to load it.
#pragma once

#include <filesystem>
#include <span>
#include <string_view>
#include <typeinfo>

#include "QelTestModule/framework/base/protocol/command_store.h"

struct SavedRecord {
  std::string_view file;  // between prefix and ".dat": "0", "gg", "A_1"
  CommandKey key;
  std::string_view text;                   // behind the prefix of the log line: "'0' : 준비 정지"
  std::string_view loadText = {};          // where loading says something else
  const std::type_info* record = nullptr;  // where no key tells the record
  bool blank = true;                       // false: the log line has no blank behind the colon of its prefix
};

// A command of class 'A' whose text begins with its code. Its file bears that code too, unless `file` names another.
constexpr SavedRecord savedCommand(std::string_view text, std::string_view file = {}) {
  return {.file = file.empty() ? text.substr(1, 1) : file, .key = {'A', static_cast<Byte>(text[1])}, .text = text};
}

struct SavedSet {
  std::string_view prefix;  // of the files: "Marsk" for Marsk_0.dat
  std::span<const SavedRecord> records;
  bool stopsSilently = false;  // at the first failure; else each one is a line of the toolkit log, and the rest follow
};

// `type` is that of the record's key. A missing or empty file leaves the record alone, a short one partly filled.
bool saveRecord(StoredRecord& record, Byte type, const std::filesystem::path& file);
bool loadRecord(StoredRecord& record, Byte type, const std::filesystem::path& file);

// True when no record failed. Saving makes the folder, and keeps the earlier file of a record that fails; loading
// without the folder fails at once, and logs nothing.
bool saveRecords(CommandStore& store, const SavedSet& set, const std::filesystem::path& folder);
bool loadRecords(CommandStore& store, const SavedSet& set, const std::filesystem::path& folder);

std::filesystem::path saveFolder();  // SaveData in the application folder
