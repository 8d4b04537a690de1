#include "QelTestModule/framework/base/tables/csv.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "platform/files.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

// Takes rows off the front of a text.
class Reader {
 public:
  Reader(std::string_view text, char separator, char quote) : text_(text), separator_(separator), quote_(quote) {}

  bool next(cCsvRow& row) {
    skipToRow();
    if (text_.empty()) return false;
    row.clear();
    while (cell(row.emplace_back())) continue;
    return true;
  }

 private:
  // The separator counts even when it is a blank itself.
  bool isBlank(char c) const { return c != separator_ && (c == ' ' || c == '\t' || c == '\r' || c == '\n'); }

  void skipToRow() {
    while (!text_.empty() && (isBlank(text_.front()) || text_.front() == '#'))
      text_.remove_prefix(text_.front() == '#' ? std::min(text_.find('\n'), text_.size()) : 1);
  }

  // False: it was the last one of its row.
  bool cell(std::string& cell) {
    std::size_t kept = 0;  // what stood between quotation marks keeps its blanks
    while (!text_.empty()) {
      const char c = text_.front();
      text_.remove_prefix(1);
      if (c == separator_) return true;
      if (c == '\n') break;
      if (c != quote_) {
        cell += c;
        continue;
      }
      quoted(cell);
      kept = cell.size();
    }
    while (cell.size() > kept && isBlank(cell.back())) cell.pop_back();
    return false;
  }

  void quoted(std::string& cell) {
    while (!text_.empty()) {
      const char c = text_.front();
      text_.remove_prefix(1);
      if (c == quote_) {
        if (!text_.starts_with(quote_)) return;
        text_.remove_prefix(1);
      }
      cell += c;
    }
  }

  std::string_view text_;
  const char separator_, quote_;
};

// A line loses the blanks at its ends, and one that is empty or begins with '#' isn't read at all.
bool isLostAtEdge(const cCsvRow& row, std::size_t column) {
  const std::string& cell = row[column];
  if (cell.empty()) return row.size() == 1;
  return (column == 0 && (cell.front() == '#' || trimmed(cell).data() != cell.data())) ||
         (column + 1 == row.size() && trimmed(cell).end() != std::string_view(cell).end());
}

std::string written(const cCsvRow& row, char separator, char quote) {
  const std::string special{separator, quote, '\r', '\n'};
  std::string line;
  for (std::size_t i = 0; i < row.size(); ++i) {
    if (i > 0) line += separator;
    if (row[i].find_first_of(special) == std::string::npos && !isLostAtEdge(row, i)) {
      line += row[i];
      continue;
    }
    line += quote;
    for (const char c : row[i]) line.append(c == quote ? 2 : 1, c);
    line += quote;
  }
  return line += "\r\n";
}

}  // namespace

void cCsvAlias::AddAlias(const std::string& name, std::size_t column) {
  columns_.try_emplace(lowerCase(name), column);
  names_.try_emplace(column, name);
}

std::size_t cCsvAlias::operator[](std::string_view name) const {
  const auto column = columns_.find(lowerCase(name));
  return column == columns_.end() ? SIZE_MAX : column->second;
}

std::string cCsvAlias::operator[](std::size_t column) const {
  const auto name = names_.find(column);
  return name == names_.end() ? "" : name->second;
}

void cCsvAlias::Destroy() {
  columns_.clear();
  names_.clear();
}

const std::string& cCsvRow::AsString(std::size_t column) const {
  static const std::string kNone;
  return column < size() ? (*this)[column] : kNone;
}

int cCsvRow::AsInt(std::size_t column) const { return leadingNumber(AsString(column)); }
double cCsvRow::AsDouble(std::size_t column) const { return leadingReal(AsString(column)); }

bool cCsvFile::Load(const std::filesystem::path& file, char separator, char quote) {
  const auto content = readFile(file);
  if (!content) return false;
  const std::string text = textOfOldFile(*content, file.stem().native());
  Reader reader(std::string_view(text).substr(text.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0), separator, quote);
  rows_.clear();
  for (cCsvRow row; reader.next(row);) rows_.push_back(std::move(row));
  return true;
}

bool cCsvFile::Save(const std::filesystem::path& file, bool append, char separator, char quote) const {
  std::string text;
  for (const cCsvRow& row : rows_) text += written(row, separator, quote);
  return append ? appendToFile(file, text) : !replaceFile(file, text);
}

bool cCsvTable::Load(const std::filesystem::path& file, char separator, char quote) {
  Destroy();
  return file_.Load(file, separator, quote);
}

bool cCsvTable::Next() {
  if (next_ <= file_.GetRowCount()) ++next_;
  return next_ <= file_.GetRowCount();
}

void cCsvTable::Destroy() {
  file_.Destroy();
  aliases_.Destroy();
  next_ = 0;
}

const cCsvRow& cCsvTable::row() const {
  static const cCsvRow kNone;
  return next_ > 0 && next_ <= file_.GetRowCount() ? file_[next_ - 1] : kNone;
}
