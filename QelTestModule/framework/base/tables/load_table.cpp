#include "QelTestModule/framework/base/tables/load_table.h"

#include <vector>

#include "platform/text.h"

bool CTmDatabase::Open(const std::filesystem::path& file) {
  connection_ = Database(file, Database::Access::kRead);
  return static_cast<bool>(connection_);
}

bool CTmRecordset::Open(std::string_view sql) {
  missingColumn_.clear();
  rows_ = database_.prepare(sql);
  return !rows_.failed();
}

bool CTmRecordset::MoveNext() { return !failed() && rows_.next(); }

// By name and never within a statement: there an unknown name in quotes would count as a text.
bool CTmRecordset::GetFieldValue(std::string_view column, std::string& text) {
  for (int i = 0; i < rows_.columns(); ++i)
    if (sameText(rows_.name(i), column)) {
      text = rows_.text(i);
      return true;
    }
  missingColumn_ = column;
  return false;
}

std::string CTmRecordset::errorText() const {
  if (!missingColumn_.empty()) return "[1] = no such column: " + missingColumn_;
  return formatted("[%d] = %s", database_.errorCode(), database_.error());
}

bool LoadTable(const std::filesystem::path& file, std::string_view table,
               std::initializer_list<std::string_view> columns, std::string_view errorPrefix, std::string& lastError,
               const std::function<void(std::span<std::string>)>& onRow) {
  CTmDatabase database;
  database.Open(file);
  CTmRecordset rows(database);
  rows.Open("select * from " + std::string(table));
  std::vector<std::string> texts(columns.size());
  while (rows.MoveNext()) {
    auto text = texts.begin();
    for (const auto column : columns) rows.GetFieldValue(column, *text++);
    if (!rows.failed()) onRow(texts);
  }
  lastError = rows.failed() ? std::string(errorPrefix) + " ERROR" + rows.errorText() : "";
  return lastError.empty();
}
