#include "device-control/support/cash_info.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>
#include <thread>

#include "platform/files.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

using Serials = std::multiset<std::string>;

class CashInfo : public ::testing::Test {
 protected:
  CashInfo() {
    makeFile();
    EXPECT_EQ(control.OpenDB(true, file), 1);
  }
  void makeFile() const {
    const auto sql = std::filesystem::canonical("/proc/self/exe").parent_path() / "cash_info.sql";
    const auto command = formatted("sqlite3 \"%s\" < \"%s\" > /dev/null", file.string(), sql.string());
    EXPECT_EQ(std::system(command.c_str()), 0);
  }
  int insert(const char* serial, const LocalTime& time = {2024, 5, 17, 8}, const char* journal = "J1") {
    const CashInfoNote note{serial, "image.bmp", true, 5};
    return control.InsertCashinfo("OUT", time, journal, "4711-0815", {&note, 1});
  }
  Serials bySerial(const char* begin, int length = 0) { return serials({begin, length, 0, {}, {}}); }
  Serials serials(const CashInfoSnQuery& query) {
    std::vector<CashInfoRow> rows;
    const int found = control.ExecuteCashinfoSn(query, rows);
    EXPECT_EQ(found, !rows.empty());
    return serials(rows);
  }
  static Serials serials(const std::vector<CashInfoRow>& rows) {
    Serials found;
    for (const auto& row : rows) found.insert(row.SerialNo);
    return found;
  }

  TestRoot root;
  const std::filesystem::path file = root / "it's.mdb";
  CDBControl control;
};

TEST_F(CashInfo, FindsWhatWasStoredAndNothingElse) {
  const LocalTime time{2024, 5, 19, 8, 15, 30, 123};  // a Sunday
  insert("AB12", time, "O'Neil%_");
  insert("abc%", time, "O'NeilXY");
  std::vector<CashInfoRow> rows;
  ASSERT_EQ(control.ExecuteCashinfoTransinfo({"O'Neil%_", "", {}, {}}, rows), 1);
  ASSERT_EQ(rows.size(), 1u);
  EXPECT_EQ(rows[0].SNDate, time);
  EXPECT_EQ(rows[0].wDayOfWeek, 0);
  EXPECT_EQ(rows[0].AccountNo, "4711-0815");
  EXPECT_EQ(rows[0].Validation, 0);
  EXPECT_EQ(rows[0].wDenomination, 5);
  EXPECT_EQ(rows[0].ImageFileName, "image.bmp");
  EXPECT_EQ(control.ExecuteCashinfoTransinfo({"O'Neil%_", "other", {}, {}}, rows), 0);
  EXPECT_EQ(rows.size(), 1u) << "nothing found leaves the rows";

  EXPECT_EQ(bySerial("ab"), (Serials{"AB12", "abc%"}));
  EXPECT_EQ(bySerial("a%"), Serials{});
  EXPECT_EQ(bySerial("AB99", 2), (Serials{"AB12", "abc%"}));
  EXPECT_EQ(bySerial("ABC%", 99), Serials{"abc%"});

  const auto log = *readFile(std::filesystem::directory_iterator(root / "Oscavel/Trace")->path());
  EXPECT_EQ(log.find("4711"), log.npos);
}

TEST_F(CashInfo, TheCoarserDateCounts) {
  insert("april", {2024, 4, 30, 23, 59, 59, 999});
  insert("may1", {2024, 5, 1});
  insert("may17", {2024, 5, 17, 12});
  insert("june30", {2024, 6, 30, 23});
  insert("next", {2025, 1, 1});
  struct Case {
    LocalTime begin, end;
    Serials found;
  };
  for (const auto& [begin, end, found] :
       std::initializer_list<Case>{{{2024, 5, 17}, {2024, 6, 30}, {"may17"}},  // an end at 0:00 leaves its day out
                                   {{2024, 5, 17}, {2024, 6, 0}, {"may1", "may17", "june30"}},
                                   {{2024, 5, 0}, {2024, 0, 0}, {"april", "may1", "may17", "june30"}},
                                   {{2024, 5, 0}, {}, {"may1", "may17", "june30", "next"}},
                                   {{}, {2024, 4, 0}, {"april"}},
                                   {{}, {2024, 5, 17, 12}, {"april", "may1", "may17"}},
                                   {{}, {}, {"april", "may1", "may17", "june30", "next"}}})
    EXPECT_EQ(serials({"", 0, 0, begin, end}), found) << begin.text(" %d-%d-%d") << end.text(" %d-%d-%d");
}

TEST_F(CashInfo, DeletionCountsWholeDays) {
  const LocalTime today{2024, 3, 31, 12};
  insert("29 days", {2024, 3, 2, 0});
  insert("30 days", {2024, 3, 1, 23, 59});
  EXPECT_EQ(control.DeleteCashinfo(0xFFFFFFFF, today), 1);
  EXPECT_EQ(bySerial("").size(), 2u);
  EXPECT_EQ(control.DeleteCashinfo(30, today), 1);
  EXPECT_EQ(bySerial(""), Serials{"29 days"});
}

TEST_F(CashInfo, ACallStoresAllNotesOrNone) {
  {
    Database other(file, Database::Access::kWrite);
    const Transaction holdsTheLock(other);
    EXPECT_EQ(insert("locked"), 0);
  }
  control.CloseDB();
  EXPECT_EQ(insert("closed"), 0);
  const pid_t child = fork();
  if (child == 0) {
    ::signal(SIGXFSZ, SIG_IGN);
    const rlimit full{60'000, 60'000};
    ::setrlimit(RLIMIT_FSIZE, &full);
    CDBControl onFullDisk;
    const std::vector<CashInfoNote> notes(3000, {"full", std::string(100, 'x'), true, 1});
    ::_exit(onFullDisk.OpenDB(true, file) == 1 && onFullDisk.InsertCashinfo("IN", {2024, 1, 1}, "", "", notes) == 0
                ? 0
                : 1);
  }
  int status = -1;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(control.OpenDB(true, file), 1);
  EXPECT_EQ(bySerial(""), Serials{});
}

TEST_F(CashInfo, RowsGoWhereTheFileIs) {
  EXPECT_EQ(insert("deleted"), 1);
  std::filesystem::remove(file);
  EXPECT_EQ(insert("nowhere"), 0);
  makeFile();
  EXPECT_EQ(insert("new"), 1);
  EXPECT_EQ(bySerial(""), Serials{"new"});
}

// As a member of the group is, who may write neither the file nor into its folder.
TEST_F(CashInfo, AReaderNeedsNoRightToWrite) {
  namespace fs = std::filesystem;
  const auto command =
      formatted("sqlite3 -readonly \"%s\" 'SELECT SerialNo FROM CrmCashInfoDetails' | grep -qx first", file.string());
  const auto canRead = [&] {
    fs::permissions(root.path(), fs::perms(0555));
    const pid_t child = fork();
    if (child == 0) {
      constexpr uid_t kNobody = 65534;
      ::_exit((::geteuid() == 0 && ::setuid(kNobody) != 0) || std::system(command.c_str()) != 0);
    }
    int status = -1;
    ::waitpid(child, &status, 0);
    fs::permissions(root.path(), fs::perms(0755));
    return status == 0;
  };
  fs::copy_file(file, root / "new.mdb");
  insert("first");
  EXPECT_TRUE(canRead());
  control.CloseDB();
  EXPECT_TRUE(canRead());

  // Another database takes its place, beside what is left of the old one.
  fs::rename(root / "new.mdb", file);
  EXPECT_EQ(control.OpenDB(true, file), 1);
  EXPECT_EQ(bySerial(""), Serials{});
}

TEST_F(CashInfo, ASearchKeepsNobodyFromWriting) {
  for (int i = 0; i < 100; ++i) insert("before");
  Database reader(file, Database::Access::kRead);
  auto rows = reader.prepare("SELECT SerialNo FROM CrmCashInfoDetails");
  for (int i = 0; i < 50; ++i) ASSERT_TRUE(rows.next());
  const std::vector<CashInfoNote> notes(200, {"during", "", true, 1});
  std::jthread([&] { EXPECT_EQ(control.InsertCashinfo("IN", {2024, 1, 1}, "", "", notes), 1); }).join();
  int rest = 0;
  while (rows.next()) ++rest;
  EXPECT_EQ(rest, 50) << "the search sees the state of its begin";
}

TEST_F(CashInfo, OpensNothingElse) {
  CDBControl other;
  EXPECT_EQ(other.OpenDB(false, file), 0);
  EXPECT_EQ(other.OpenDB(true, root / "none.mdb"), 0);
  EXPECT_FALSE(std::filesystem::exists(root / "none.mdb"));
  replaceFile(root / "old.mdb", std::string("\0\1\0\0Standard Jet DB", 19) + std::string(5000, '\0'));
  EXPECT_EQ(other.OpenDB(true, root / "old.mdb"), 0);
  std::vector<CashInfoRow> rows;
  EXPECT_EQ(other.ExecuteCashinfoSn({}, rows), 0);
}

}  // namespace
