#include "QelTestModule/engine/databases.h"

#include <gtest/gtest.h>

#include <future>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/engine/testing/simulated_unit.h"
#include "platform/text.h"

namespace {

// "number version kind country", nothing for an empty row.
std::string told(std::string_view checker, std::span<const Byte> answer, int row) {
  const auto found = databaseAt(unitRowOf(checker)->databases, answer, row);
  if (!found) return "";
  return formatted("%d %s %s %d", found->number, found->version, found->real ? "real" : "test", int(found->country));
}

TEST(NoteDatabases, StandInEachCheckersVersionAnswer) {
  const std::string row =
      "\x07\x80"
      "010203"
      "\x01\x02";
  const struct {
    const char* checker;
    std::size_t place;
    std::string bytes;
    int row;
    const char* found;
  } cases[] = {
      {"Gorvix", 42, row, 0, "7 01.02.03 real 2"},
      {"Kintra_Ferow", 132, row, 9, "7 01.02.03 real 2"},
      {"Hestle", 132, row, 9, "7 01.02.03 real 2"},
      {"Tolvar", 42, row, 0, "7 01.02.03 real 2"},
      {"Ferow", 122, row, 9, "7 01.02.03 real 2"},
      {"Nadrin", 32, row, 0, "7 01.02.03 real 2"},
      {"Bazlet", 32,
       "\x07\x81"
       "010203"
       "\x01\x02",
       0, ""},
      {"Ferow", 132, row, 10, ""},
      {"Yandro", 144 + 114 * 5, "010203" + std::string(16, 'x') + "\x02", 5, "6 01.02.03 test 2"},
      {"Yandro", 144, "010203", 0, ""},
      {"Ostrel", 97,
       "010203" + std::string(12, 'x') +
           "\x02"
           "..."
           "\x05",
       1, "2 01.02.03 real 5"},
      {"Ostrel", 97, "010203" + std::string(12, 'x') + "\x02", 2, ""},
  };
  for (const auto& [checker, place, bytes, index, found] : cases) {
    std::vector<Byte> answer(1000);
    std::ranges::copy(bytes, answer.begin() + static_cast<std::ptrdiff_t>(place));
    EXPECT_EQ(told(checker, answer, index), found) << checker;
    EXPECT_EQ(told(checker, answer, -1), "");
  }
}

// A recycler and its checker behind an engine that waits for answers.
class Memories : public testing::Test {
 protected:
  Memories() {
    engine.Initialize("Marsk", "0000000000", 0, 1, 9600);
    message_loop::runUntil([&] { return engine.IsConnected(1) && engine.IsConnected(2); }, std::chrono::seconds(5));
  }
  ~Memories() override { engine.Finalize(); }

  // Answers come through this thread's messages.
  int run(const std::function<int()>& operation) {
    auto result = std::async(std::launch::async, operation);
    while (result.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) message_loop::handleWaiting();
    return result.get();
  }

  const SampleRoot root;
  SimulatedUnit unit{root / "usb"};
  CQelTestModule_BL engine;
};

TEST_F(Memories, ADatabaseIsListedNamedAndDeleted) {
  int number = 0;
  std::string nation, version, type, currency;
  const auto status = [&](int row) { return engine.GetStatusDBonBC(row, number, nation, version, type, currency); };
  EXPECT_EQ(status(2), 0) << "no version was read";
  unit.ferow.with([](auto& state) { state.databases[4] = {true, "040506", false, 99}; });
  ASSERT_EQ(run([&] { return engine.VersionRead(2); }), 1);
  ASSERT_EQ(status(2), 1);
  EXPECT_EQ(formatted("%d %s %s %s %s", number, nation, version, type, currency), "3 United States 01.02.03 REAL USD");
  ASSERT_EQ(status(4), 1);
  EXPECT_EQ(nation + type + currency, "Unknown (99)TEST");

  const auto named = [&](const char* name) { return engine.GetVersionString("BC", "EPDB", name); };
  EXPECT_EQ(named("Ombrel_USD_REAL.dat"), "V01.02.03");
  EXPECT_EQ(named("USD TEST") + named("KRW REAL") + named("EUR REAL") + named(""), "");

  EXPECT_EQ(run([&] { return engine.DeleteDBonBC(11); }), 0);
  ASSERT_EQ(run([&] { return engine.DeleteDBonBC(3); }), 1);
  ASSERT_EQ(run([&] { return engine.VersionRead(2); }), 1);
  EXPECT_EQ(status(2), 0);
  EXPECT_EQ(named("USD REAL"), "");
}

TEST_F(Memories, AModuleRemembersWhatWasWritten) {
  engine.SetReadyForWriteEEPROM();
  engine.SetDataForWriteEEPROM(kEepromCountry, 1, "Multi Country");
  engine.SetDataForWriteEEPROM(kEepromCountry, 6, "United States");
  engine.SetDataForWriteEEPROM(kEepromCountry, 7, "Nowhere");
  engine.SetDataForWriteEEPROM(kEepromProduced, 6, "26/03/14");
  ASSERT_EQ(run([&] { return engine.WriteEEPROM(); }), 1);
  EXPECT_EQ(engine.CheckBulkMI(1, kEepromWritten, 'U', 0, 0), 1);
  ASSERT_EQ(run([&] { return engine.ReadEEPROM(); }), 1);
  EXPECT_EQ(engine.CheckBulkMI(1, kEepromRead, 'U', 0, 0), 1);
  EXPECT_EQ(engine.CheckReadEEPROM(), 1);
  EXPECT_EQ(engine.GetDataFromEEPROM(kEepromCountry, 1), "Multi Country");
  EXPECT_EQ(engine.GetDataFromEEPROM(kEepromCountry, 6), "United States");
  EXPECT_EQ(engine.GetDataFromEEPROM(kEepromProduced, 6), "26/03/14");
  EXPECT_EQ(engine.GetDataFromEEPROM(kEepromCountry, 7) + engine.GetDataFromEEPROM(1, 1), "");
}

}  // namespace
