// Tables in text files: rows of cells behind a separator. Between quotation marks a cell may hold the separator, line
// ends, and the mark itself twice. Blanks at both ends of a line don't count, nor do empty lines and those that begin
// with '#'.
//
// What was saved comes back cell for cell. A cell that does not exist reads as empty and 0.
#pragma once

#include <cstddef>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// Names for columns; the case of the letters doesn't matter. The first name of a column counts, and the first column of
// a name.
class cCsvAlias {
 public:
  void AddAlias(const std::string& name, std::size_t column);
  std::size_t operator[](std::string_view name) const;  // SIZE_MAX for an unknown one, which no row has
  std::string operator[](std::size_t column) const;     // empty when it has no name
  void Destroy();

 private:
  std::map<std::string, std::size_t> columns_;
  std::map<std::size_t, std::string> names_;
};

class cCsvRow : public std::vector<std::string> {
 public:
  const std::string& AsString(std::size_t column) const;
  int AsInt(std::size_t column) const;
  double AsDouble(std::size_t column) const;
};

class cCsvFile {
 public:
  bool Load(const std::filesystem::path& file, char separator, char quote);  // false: unreadable, and nothing changed
  bool Save(const std::filesystem::path& file, bool append, char separator, char quote) const;

  std::size_t GetRowCount() const { return rows_.size(); }
  const cCsvRow& operator[](std::size_t row) const { return rows_[row]; }
  void Destroy() { rows_.clear(); }

 private:
  std::vector<cCsvRow> rows_;
};

// A file read row by row: `while (table.Next()) table.AsInt("ROW")`. Add the aliases after loading.
class cCsvTable {
 public:
  bool Load(const std::filesystem::path& file, char separator, char quote);
  void AddAlias(const std::string& name, std::size_t column) { aliases_.AddAlias(name, column); }
  bool Next();

  std::size_t ColCount() const { return row().size(); }
  const std::string& AsString(std::size_t column) const { return row().AsString(column); }
  int AsInt(std::size_t column) const { return row().AsInt(column); }
  double AsDouble(std::size_t column) const { return row().AsDouble(column); }
  const std::string& AsString(std::string_view name) const { return AsString(aliases_[name]); }
  int AsInt(std::string_view name) const { return AsInt(aliases_[name]); }
  double AsDouble(std::string_view name) const { return AsDouble(aliases_[name]); }
  void Destroy();

 private:
  const cCsvRow& row() const;  // without cells before the first and behind the last one

  cCsvFile file_;
  cCsvAlias aliases_;
  std::size_t next_ = 0;
};
