// The cash-information database: which notes passed through which transaction. cash_info.sql makes it.
//
// Commands write on one thread; searches may come from any other at the same time.
#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/database.h"
#include "platform/local_time.h"

struct CashInfoNote {
  std::string serialNo;
  std::string imageFileName;
  bool valid = false;
  std::uint16_t denomination = 0;  // note ID
};

// A time with year 0 is none. Without a day it means the whole month, without a month the whole year; with two times
// the coarser one counts for both.
struct CashInfoSnQuery {
  std::string acSerialNo;
  int iMatchLevelBegin = 0;  // characters of acSerialNo that count, 0 for all
  int iMatchLevelEnd = 0;    // unused
  LocalTime begin, end;
};
struct CashInfoTransQuery {
  std::string JournalNo, AccountNo;  // empty: any
  LocalTime begin, end;
};

struct CashInfoRow {
  LocalTime SNDate;
  int wDayOfWeek = 0;  // 0 is Sunday
  std::string JournalNo, AccountNo;
  int Validation = 0;  // 0 for a valid note
  int wDenomination = 0;
  std::string ImageFileName, SerialNo;
};

// Operations give 1 for success and 0 for failure, which leaves an error line and the database as it was.
class CDBControl {
 public:
  int OpenDB(bool use, const std::filesystem::path& file);
  int CloseDB();

  // One row for each note. `kind` is "IN", "END", "OUT" or "RETRACT".
  int InsertCashinfo(std::string_view kind, const LocalTime& time, std::string_view journalNo,
                     std::string_view accountNo, std::span<const CashInfoNote> notes);
  // 0, and `rows` as it was, when nothing is found.
  int ExecuteCashinfoSn(const CashInfoSnQuery& query, std::vector<CashInfoRow>& rows) const;
  int ExecuteCashinfoTransinfo(const CashInfoTransQuery& query, std::vector<CashInfoRow>& rows) const;
  // Removes the rows of the day that is `days` before today, and all older ones.
  int DeleteCashinfo(std::uint32_t days, const LocalTime& today = LocalTime::now());

 private:
  bool connect(const std::filesystem::path& file);

  std::filesystem::path file_;  // empty: not in use
  Database database_;           // closed also while the file is gone
};

void TraceSerialNumberRecord(std::string_view tag, std::string_view message, const CashInfoSnQuery& query);
void TraceRecordTime(std::string_view tag, std::string_view message, const CashInfoTransQuery& query);
