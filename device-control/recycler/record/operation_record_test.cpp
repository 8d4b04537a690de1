#include "device-control/recycler/record/operation_record.h"

#include <gtest/gtest.h>

#include "platform/testing/test_root.h"

namespace {

using Load = OperationRecord::Load;

struct RecordFile {
  TestRoot root;
  std::filesystem::path path = root / "VornOPERATIONINFO.dat";

  Load load(const std::function<void(OPERATIONINFO&)>& use = {}) {
    OperationRecord record(root.path());
    const auto result = record.load();
    const auto access = record.access();
    if (use) use(*access);
    access.commit();
    return result;
  }
  // The service ends before any program has opened it.
  void startUnused() const { OperationRecord record(root.path()); }
};

TEST(OperationRecord, BeginsEmptyAndKeepsWhatWasCommitted) {
  RecordFile file;
  EXPECT_EQ(file.load([](OPERATIONINFO& record) {
    EXPECT_EQ(record.presentState, kPresentUnknown);
    EXPECT_EQ(record.cashIn.status, kCashInUnknown);
    record.created.year = 2001;
    record.lastAccess.year = 2001;
    record.cashIn.status = kCashInActive;
    record.physicalUnits.count = 200;
  }),
            Load::kNew);
  const auto bytes = readFile(file.path).value();
  EXPECT_EQ(bytes.size(), 348607u);
  EXPECT_EQ(bytes.substr(0, 10), std::string("\xBF\x51\x05\x00GMarsk", 10));

  EXPECT_EQ(file.load([](OPERATIONINFO& record) {
    EXPECT_EQ(record.cashIn.status, kCashInUnknown);
    EXPECT_EQ(record.created.year, 2001);
    EXPECT_GT(record.lastAccess.year, 2001);
    EXPECT_EQ(record.physicalUnits.count, 8);
  }),
            Load::kKept);
}

TEST(OperationRecord, IsNewUntilItsUnitsCount) {
  RecordFile file;
  for (int start = 0; start < 2; ++start) {
    file.startUnused();
    EXPECT_EQ(file.load(), Load::kNew);
  }
  file.load([](OPERATIONINFO& record) { record.lastAccess = SystemTime::now(); });
  EXPECT_EQ(file.load(), Load::kKept);
}

// While a record is open its file holds the last content that was written, and one beside it may hold that before.
TEST(OperationRecord, IsNewAlsoAfterAKillInItsFirstStart) {
  RecordFile file;
  const OperationRecord first(file.root.path());
  for (const auto& entry : std::filesystem::directory_iterator(file.root.path())) {
    if (!entry.is_regular_file() || entry.path().extension() == ".lock") continue;
    RecordFile afterKill;
    std::filesystem::copy_file(entry, afterKill.path);
    EXPECT_EQ(afterKill.load(), Load::kNew) << entry;
  }
}

TEST(OperationRecord, ADamagedFileIsReportedAndBegunAnew) {
  RecordFile file;
  file.load();
  const auto whole = readFile(file.path).value();
  for (const std::size_t length : {0u, 3u, 10u, 26u, 95206u, 95207u, 348606u})
    for (const bool startsBefore : {false, true}) {
      ASSERT_FALSE(replaceFile(file.path, whole.substr(0, length)));
      if (startsBefore) file.startUnused();
      EXPECT_EQ(file.load(), Load::kDamaged) << length;
      EXPECT_EQ(file.load(), Load::kKept) << length;
    }
  auto foreign = whole;
  foreign[5] = 'X';
  ASSERT_FALSE(replaceFile(file.path, foreign));
  EXPECT_EQ(file.load(), Load::kDamaged);

  OperationRecord first(file.root.path()), second(file.root.path());
  EXPECT_EQ(first.load(), Load::kKept);
  EXPECT_EQ(second.load(), Load::kUnavailable);
}

TEST(OperationRecord, TheOldFormMovesOverWithItsCounts) {
  RecordFile file;
  std::vector<Byte> old(95207);
  const auto put = [&](std::size_t place, std::string_view text) { std::copy(text.begin(), text.end(), &old[place]); };
  putNumber(old, 0, 4, 95207);
  put(4, "GMarsk");
  putNumber(old, 58, 4, 3);  // currencies
  put(82, "CNY");
  putNumber(old, 823, 2, 8);
  const std::size_t unit = 825 + 608;  // the second one
  put(unit, "CassetteB");
  putNumber(old, unit + 42, 2, -2);
  putNumber(old, unit + 76, 4, 100);
  putNumber(old, unit + 80, 2, 1);
  putNumber(old, unit + 82, 2, 7);
  put(unit + 592, "0123456789");
  putNumber(old, unit + 604, 4, 11);
  putNumber(old, 92865, 2, 2);
  putNumber(old, 92867, 2, 7);
  ASSERT_FALSE(replaceFile(file.path, textOf(old)));

  for (int start = 0; start < 2; ++start)
    EXPECT_EQ(file.load([](const OPERATIONINFO& record) {
      const auto& second = record.physicalUnits[1];
      EXPECT_EQ(record.currencies, 3);
      EXPECT_EQ(record.presented.currency, "CNY");
      EXPECT_EQ(record.physicalUnits.size(), 8u);
      EXPECT_EQ(second.szPositionName, "CassetteB");
      EXPECT_EQ(counted(second.ulCount), -2);
      EXPECT_EQ(second.ulValues, 100);
      EXPECT_EQ(second.noteNumbers[0].usNoteID, 7);
      EXPECT_EQ(second.serialNumber, "0123456789");
      EXPECT_EQ(second.ulInterCashInCount, 11);
      EXPECT_EQ(record.noteTypes.size(), 2u);
    }),
              Load::kKept);
  EXPECT_EQ(std::filesystem::file_size(file.path), 348607u);
}

}  // namespace
