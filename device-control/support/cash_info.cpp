#include "device-control/support/cash_info.h"

#include "device-control/support/vorn_trace.h"

namespace {

constexpr char kFullTime[] = "%04d%02d%02d%02d%02d%02d%03d";

constexpr std::string_view kInsert =
    "INSERT INTO CrmCashInfoDetails (SNDate, wDayOfWeek, JournalNo, AccountNo, Validation, wDenomination,"
    " ImageFileName, SerialNo, \"Transaction\") VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)";

// An empty ?1 to ?3 matches all. LIKE is no way to find a beginning: serial numbers may hold % and _.
constexpr std::string_view kSelect =
    "SELECT SNDate, wDayOfWeek, JournalNo, AccountNo, Validation, wDenomination, ImageFileName, SerialNo"
    " FROM CrmCashInfoDetails WHERE substr(SerialNo, 1, length(?1)) = ?1 COLLATE NOCASE"
    " AND (?2 = '' OR AccountNo = ?2) AND (?3 = '' OR JournalNo = ?3) AND SNDate BETWEEN ?4 AND ?5";

int failed(std::string_view tag, std::string_view what, const Database& database) {
  TraceError(tag, "%s failed: %s", what, database.error());
  return 0;
}

int dayOfWeek(const LocalTime& time) {
  return time.day == 0 ? 0 : static_cast<int>(std::chrono::weekday(time.date()).c_encoding());
}

int kindNumber(std::string_view kind) {
  return kind.starts_with("IN")    ? 1
         : kind.starts_with("EN")  ? 2
         : kind.starts_with("OUT") ? 3
         : kind.starts_with("RET") ? 4
                                   : 0;
}

enum Precision { kNone, kYear, kMonth, kExact };

Precision precisionOf(const LocalTime& time) {
  return time.year == 0 ? kNone : time.month == 0 ? kYear : time.day == 0 ? kMonth : kExact;
}

struct DateRange {
  std::string begin = "0", end = "9";  // around all dates
};

DateRange rangeFrom(const LocalTime& begin, const LocalTime& end) {
  auto first = precisionOf(begin), last = precisionOf(end);
  if (first != kNone && last != kNone) first = last = std::min(first, last);
  constexpr const char* kBegins[] = {"0", "%04d0101000000000", "%04d%02d01000000000", kFullTime};
  constexpr const char* kEnds[] = {"9", "%04d1231235959999", "%04d%02d31235959999", kFullTime};
  return {begin.text(kBegins[first]), end.text(kEnds[last])};
}

LocalTime timeFrom(std::string_view text) {
  const auto part = [&](std::size_t place, std::size_t size) {
    return place < text.size() ? leadingNumber(text.substr(place, size)) : 0;
  };
  return {part(0, 4), part(4, 2), part(6, 2), part(8, 2), part(10, 2), part(12, 2), part(14, 3)};
}

// On a connection of its own, so that no command waits for a long search.
int search(std::string_view tag, const std::filesystem::path& file, std::string_view serialNo,
           std::string_view accountNo, std::string_view journalNo, const DateRange& range,
           std::vector<CashInfoRow>& rows) {
  if (file.empty()) return 0;
  TraceAlways(tag, "SQL=[%s]", kSelect);
  Database database(file, Database::Access::kRead);
  auto found = database.prepare(kSelect);
  found.bind(serialNo, accountNo, journalNo, range.begin, range.end);
  std::vector<CashInfoRow> result;
  while (found.next())
    result.push_back({timeFrom(found.text(0)), static_cast<int>(found.number(1)), found.text(2), found.text(3),
                      static_cast<int>(found.number(4)), static_cast<int>(found.number(5)), found.text(6),
                      found.text(7)});
  if (found.failed()) return failed(tag, "The search", database);
  if (result.empty()) {
    TraceError("CMdbQuery::Execute", "Can not Search Data!!!");
    return 0;
  }
  rows = std::move(result);
  return 1;
}

std::string timeText(const LocalTime& time) {
  return time.text(
             "wYear[%d]\r\nwMonth[%d]\r\nwDay[%d]\r\nwHour[%d]\r\nwMinute[%d]\r\nwSecond[%d]\r\nwMilliseconds[%d]"
             "\r\n") +
         formatted("wDayOfWeek[%d]\r\n", dayOfWeek(time));
}

}  // namespace

int CDBControl::OpenDB(bool use, const std::filesystem::path& file) {
  if (!use) return 0;
  CloseDB();
  if (!connect(file)) return 0;
  file_ = file;
  return 1;
}

bool CDBControl::connect(const std::filesystem::path& file) {
  database_ = Database();  // first: two connections of a process would take each other's locks
  Database database(file, Database::Access::kWrite);
  // SQLite opens any file: only a look at the table tells whether it is the right one.
  if (!database.run("SELECT SNDate FROM CrmCashInfoDetails LIMIT 1")) {
    TraceError("CDBControl::OpenDB", "%s is no cash-information database: %s. To make one: sqlite3 %s < cash_info.sql",
               file.string(), database.error(), file.string());
    return false;
  }
  database.keepLog();  // else a search would keep the commands from writing
  database_ = std::move(database);
  return true;
}

int CDBControl::CloseDB() {
  database_ = Database();
  file_.clear();
  return 1;
}

int CDBControl::InsertCashinfo(std::string_view kind, const LocalTime& time, std::string_view journalNo,
                               std::string_view accountNo, std::span<const CashInfoNote> notes) {
  constexpr char kTag[] = "CDBControl::InsertCashinfo";
  const bool isConnected = database_ && !database_.hasLostItsFile();
  if (file_.empty() || (!isConnected && !connect(file_))) return 0;
  Transaction transaction(database_);
  if (!transaction) return failed(kTag, "The begin", database_);
  auto insert = database_.prepare(kInsert);
  const std::string date = time.text(kFullTime);
  for (const CashInfoNote& note : notes) {
    insert.bind(date, dayOfWeek(time), journalNo, accountNo, note.valid ? 0 : 1, note.denomination, note.imageFileName,
                note.serialNo, kindNumber(kind));
    insert.next();
    if (insert.failed()) return failed(kTag, "The insert", database_);
  }
  return transaction.commit() ? 1 : failed(kTag, "The commit", database_);
}

int CDBControl::ExecuteCashinfoSn(const CashInfoSnQuery& query, std::vector<CashInfoRow>& rows) const {
  const auto length = query.iMatchLevelBegin > 0 ? static_cast<std::size_t>(query.iMatchLevelBegin) : std::string::npos;
  return search("CDBControl::ExecuteCashinfoSn", file_, query.acSerialNo.substr(0, length), "", "",
                rangeFrom(query.begin, query.end), rows);
}

int CDBControl::ExecuteCashinfoTransinfo(const CashInfoTransQuery& query, std::vector<CashInfoRow>& rows) const {
  return search("CDBControl::ExecuteCashinfoTransinfo", file_, "", query.AccountNo, query.JournalNo,
                rangeFrom(query.begin, query.end), rows);
}

int CDBControl::DeleteCashinfo(std::uint32_t days, const LocalTime& today) {
  constexpr char kTag[] = "CDBControl::DeleteCashinfo";
  TraceAlways(kTag, "DeleteLogCycle=[%d]", days);
  if (!database_) {
    TraceAlways(kTag, "Not mdb Open!!");
    return 0;
  }
  const auto last = today.date() - std::chrono::days(days);
  if (last < std::chrono::sys_days(std::chrono::year(1) / 1 / 1)) return 1;  // 0xFFFFFFFF days: keep all
  const std::chrono::year_month_day day(last);
  const auto limit = formatted("%04d%02d%02d235959999", static_cast<int>(day.year()),
                               static_cast<unsigned>(day.month()), static_cast<unsigned>(day.day()));
  if (!database_.run("DELETE FROM CrmCashInfoDetails WHERE SNDate <= ?1", limit))
    return failed(kTag, "The deletion", database_);
  return 1;
}

void TraceSerialNumberRecord(std::string_view tag, std::string_view message, const CashInfoSnQuery& query) {
  TraceNormal(tag, "%s acSerialNo[%s]\r\niMatchLevelBegin[%d]\r\niMatchLevelEnd[%d]\r\n%s%s", message, query.acSerialNo,
              query.iMatchLevelBegin, query.iMatchLevelEnd, timeText(query.begin), timeText(query.end));
}

void TraceRecordTime(std::string_view tag, std::string_view message, const CashInfoTransQuery& query) {
  TraceNormal(tag, "%s %s%s", message, timeText(query.begin), timeText(query.end));
}
