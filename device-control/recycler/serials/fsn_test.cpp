// What the FSN library is handed, and where it is told to put it.
#include <gmock/gmock.h>

#include "device-control/recycler/testing/fsn_stand_in.h"
#include "device-control/recycler/testing/serials_rig.h"

namespace {

constexpr LocalTime kTime{2024, 3, 27, 10, 15, 2};

struct Fsn : testing::Test, FsnStandIn, SerialsRig {
  Fsn() : SerialsRig(40) {
    switchOn(1);
    set("dwSaveFsnFile", 1);
  }
  static void set(std::string_view name, int value) { Qel_SetRegIntValue(keys::kSerialNumber, name, value); }
  std::filesystem::path fsnFile() const { return bench.root / "GZH/CNYGZHM.FSN"; }
  void failPayoutAtItsReject() {
    bench.machine.rejectNext(1);
    bench.failNext('K');
    EXPECT_EQ(pay({1}), xfs::kHardwareError);
  }
};

// Words as hex digits; a text where `asText`.
std::string wordsAt(std::string_view file, std::size_t place, std::size_t count, bool asText = false) {
  std::string text;
  for (std::size_t i = 0; i < count; ++i) {
    const auto word = numberAt(bytesOf(file), place + 2 * i, 2);
    text += !asText ? formatted(i ? " %X" : "%X", word) : std::string(word != 0, static_cast<char>(word));
  }
  return text;
}

TEST_F(Fsn, ARecordTellsItsNote) {
  switchOn(2);
  startReady();
  Host host{*options, extraValues};
  DeviceFacts device;
  DeviceFacts::Facts facts;
  facts.checkerBoard = "00540001";
  device.set(facts);
  OperationState state(*options);
  PassedNotes passed{.passage = Passage::Dispense, .time = kTime};
  passed.notes = {{.record = {{{1, 2, 1}}, 4, 0, {}}, .noteId = 2, .serialNumber = "XY12345678", .fieldData = {7}},
                  {.record = {{{1, 4, 1}}, 8, 0xA6, {}}, .noteId = 4, .serialNumber = "ABCDEFGHIJKLMNOPQRSTU"},
                  {.record = {{{1, 1, 1}}, 2, 0xA6, {{2, 0, 0}}}, .noteId = 1, .errorWords = {{1, 0, 2, 0, 3, 1}}},
                  {.record = {{{1, 9, 9}}, 4, 0, {}}, .serialNumber = "no note type"}};
  SerialRecords(host, device, state).write(passed, record()->noteTypes, {});

  const auto file = readFile(fsnFile()).value_or("");
  constexpr std::size_t kFirst = 32, kSecond = kFirst + 1644, kThird = kSecond + 1644;
  ASSERT_EQ(file.size(), kThird + 1644);
  EXPECT_EQ(wordsAt(file, 0, 16), "14 A 7 1A 0 1 2E 53 4E 6F 3 0 0 1 2 3");
  EXPECT_EQ(wordsAt(file, kFirst, 13), "587B 51E1 1 0 0 0 55 53 44 0 2 32 A");
  EXPECT_EQ(wordsAt(file, kFirst + 26, 36, true), "XY1234567800024/0000/MARSK0000");
  EXPECT_EQ(wordsAt(file, kFirst + 98, 6), "1209 A 20 20 0 7");
  EXPECT_EQ(wordsAt(file, kSecond + 4, 11), "2 3 5 A 55 53 44 0 270F A C");
  EXPECT_EQ(wordsAt(file, kSecond + 26, 36, true), "ABCDEFGHIJKL00024/0000/MARSK0000");
  EXPECT_EQ(wordsAt(file, kSecond + 98, 6), "3209 C 20 20 0 0");
  EXPECT_EQ(wordsAt(file, kThird + 4, 4), "0 1 2 103");
  EXPECT_EQ(inIni("Dot-Matrix"), "07..00 00..00 00..00 ");

  EXPECT_EQ(GetFsnMachineSNo("ABCD00/MAKER/MODEL12345678", 4, 2031), "ABCD31/MAKER/MODEL123456");
  EXPECT_EQ(GetFsnMachineSNo("ABC00-MAKER/1", 3, 2031), "ABC31/MAKER/1");
  EXPECT_EQ(GetFsnMachineSNo("", 3, 2031), "31/");
}

TEST(FsnTarget, FollowsBankCodeAndPath) {
  const std::pair<FsnNaming, const char*> cases[] = {
      {{0, "/f", true, false}, "/f/CNYGZHM.FSN 0 "},
      {{0, "/f", false, false}, "/f/CNYGZHM.FSN 1 "},
      {{1, "/f/own.Fsn", false, false}, "/f/own.Fsn 1 "},
      {{2, "/f/%DATE%.fsn", false, false}, "/f/20240327.fsn 0 "},
      {{3, "/f", false, false}, "/f/20240327/CNYGZHM.FSN 0 "},
      {{4, "/f", false, false}, "/f/CNYGZHM.FSN 1 /f/CNY_20240327101502.FSN"},
      {{5, "/f", false, false}, "/f/20240327/CNYGZHM.FSN 0 /f/20240327/CNYGZHM240327101502.FSN"},
      {{6, "/f/%TIME%", false, false}, "/f/101502/CNYGZHM.FSN 0 "},
      {{7, "/f/x.fsn", false, false}, "/f/x.fsn 0 "},
      {{7, "/f/x.fsn", true, true}, "/f/x.fsn 1 "},
      {{8, "/f/%DATE%.fsn", true, false}, "/f/20240327.fsn 1 "},
      {{8, "/f/%DATE%/%DATE%%TIME%.fsn", false, false}, "/f/20240327/20240327101502.fsn 0 "},
  };
  for (const auto& [naming, expected] : cases) {
    const auto target = fsnTargetOf(naming, kTime);
    EXPECT_EQ(formatted("%s %d %s", target.file.string(), target.appends, target.backup.string()), expected);
  }
}

// Two counts, their store, a further pay-in, and a payout of two notes of which the bill checker refuses one.
TEST_F(Fsn, EachBankGetsItsPassages) {
  const std::pair<int, const char*> cases[] = {{0, "begin 1;begin 2;begin 3;begin 1;begin 1;begin 2;"},
                                               {4, "begin 3;begin 1;begin 1;"},
                                               {6, "begin 1;begin 2;begin 1;begin 2;"},
                                               {7, "begin 1;append 2;begin 3;begin 1;begin 1;begin 1;"}};
  constexpr std::size_t kFirstReason = 12 + 299 + 5;
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == '7') response.data[kFirstReason] = NoteRecord::kRefused;
  };
  for (const auto& [bank, calls] : cases) {
    SCOPED_TRACE(bank);
    setBank(bank);
    startReady();
    EXPECT_EQ(takeCalls(), "delete GZH 4294967295;");
    pay_in::begin(*this);
    count({{100, 1}});
    count({{100, 2}});
    store();
    pay_in::begin(*this);
    count({{100, 1}});
    store();
    ASSERT_EQ(pay({2}), 0);
    pay_in::takeOut(*this);
    EXPECT_EQ(takeCalls(), calls);
    EXPECT_EQ(ini().get("Cash_Info", "FSNDirectory"), bank == 7 ? options->GetFSNFileName() : fsnFile());
  }
  EXPECT_NE(contentOf(R"(GZH/CNY_\d{14}\.FSN)"), "") << "the backups of bank 4";
}

TEST_F(Fsn, TheFileOfAnotherTransactionIsNeitherNamedNorContinued) {
  setBank(7);
  startReady();
  ASSERT_EQ(pay({3}), 0);
  pay_in::takeOut(*this);
  takeCalls();
  pay_in::begin(*this);
  failNextFile();
  count({{100, 1}});
  EXPECT_EQ(inIni("LEVEL4_COUNT") + inIni("FSNDirectory"), "1 ");
  count({{100, 2}});
  EXPECT_EQ(takeCalls(), "begin 1;begin 2;");
  ASSERT_EQ(store(), 0);

  setBank(5);  // its counts leave no file
  startReady();
  ASSERT_EQ(pay({1}), 0);
  pay_in::takeOut(*this);
  pay_in::begin(*this);
  count({{100, 1}});
  EXPECT_EQ(ini().get("Cash_Info", "FSNDirectory"), options->GetFsnFilePath());
}

TEST_F(Fsn, AFailedPayoutTakesOnlyItsOwnFileAlong) {
  set("dwNotSaveFsnIfError", 1);
  startReady();
  ASSERT_EQ(pay({1}), 0);
  takeCalls();
  bench.machine.jamAfter(1);
  EXPECT_EQ(pay({2}), xfs::kCashUnitError);
  EXPECT_EQ(takeCalls(), "");
  EXPECT_EQ(inIni("LEVEL4_COUNT") + inIni("FSNDirectory"), "1 ");
  failPayoutAtItsReject();
  EXPECT_FALSE(std::filesystem::exists(fsnFile()));

  set("dwFSNDaysToLeft", 30);
  startReady();
  ASSERT_EQ(pay({1}), 0);
  failPayoutAtItsReject();
  EXPECT_TRUE(std::filesystem::exists(fsnFile())) << "it was appended to";
}

}  // namespace
