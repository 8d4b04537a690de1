// Reads the reference tables out of their databases. They keep the names and the extension of old.
#pragma once

#include <filesystem>
#include <functional>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "platform/database.h"

class CTmDatabase {
 public:
  bool Open(const std::filesystem::path& file);  // only to read; a missing file isn't made
  void Close() { connection_ = Database(); }

 private:
  friend class CTmRecordset;
  Database connection_;
};

// The rows of one statement. Lives no longer than its database.
class CTmRecordset {
 public:
  explicit CTmRecordset(CTmDatabase& database) : database_(database.connection_), rows_(database_.prepare("")) {}

  bool Open(std::string_view sql);
  bool MoveNext();  // onto the first row, too; false at the end and after a failure
  void Close() { Open(""); }

  // Any type as text; the case of the column's name doesn't matter. False: there is no such column.
  bool GetFieldValue(std::string_view column, std::string& text);

  bool failed() const { return rows_.failed() || !missingColumn_.empty(); }
  std::string errorText() const;  // "[14] = unable to open database file"

 private:
  Database& database_;
  Database::Statement rows_;
  std::string missingColumn_;
};

// Hands on the texts of these columns, row by row as they come. False, and `lastError` tells it behind the prefix: rows
// before a failure have been handed on.
bool LoadTable(const std::filesystem::path& file, std::string_view table,
               std::initializer_list<std::string_view> columns, std::string_view errorPrefix, std::string& lastError,
               const std::function<void(std::span<std::string>)>& onRow);
