// What dispensers, sorting and deposit modules do beyond the test over all units.
#include <gtest/gtest.h>

#include "QelTestModule/engine/stores/deposit_stores.h"
#include "QelTestModule/engine/testing/engine_client.h"
#include "QelTestModule/engine/testing/simulated_unit.h"
#include "QelTestModule/framework/base/helpers/crypto_helper.h"
#include "QelTestModule/framework/dispenser-protocols/testing/made_frames.h"
#include "secure-channel/testing/known_session.h"

namespace {

struct Bench {
  const SampleRoot root;
  std::optional<SimulatedUnit> unit;
};

class Dispensers : public testing::Test, protected Bench, protected EngineClient {
 protected:
  bool use(const char* word) {
    engine.Finalize();
    unit.emplace(root / "usb", word);
    return connect(0, word);
  }
  int download(std::span<const Byte> image, const char* board, const char* kind) {
    replaceFile(root / "image", textOf(image), 0600, Flush::No);
    return run([&] { return engine.DownloadBin(root / "image", board, kind); });
  }
  int readVersion(Byte number) {
    return run([&] { return engine.VersionRead(number); });
  }
  // In hex digits.
  std::string lastCommand() const {
    const auto all = unit->main.requests();
    return hexText(std::ranges::find(all.rbegin(), all.rend(), 'O', &UsbRequest::pipe)->bytes);
  }
  std::string note(int entry) {
    std::string text = "untouched";
    std::uint16_t count = 7;
    Byte flag = 7;
    const int found = engine.GetStatusDBonCDU(entry, text, count, flag);
    EXPECT_EQ(count + flag, 14);
    return found ? text : "none";
  }
};

TEST_F(Dispensers, GiveTheirNoteTableBack) {
  known::writeKeys(root.path());
  constexpr std::size_t kLast = 32 + 2499 * 24;
  const Frame plain = zeros(60'032, {{32, "EU"}, {36, 4, 5}, {kLast, "USDA"}, {kLast + 4, 4, 100}});
  const Frame table = CTmCryptoHelper().EncryptData(plain).value();
  EXPECT_EQ(note(2499), "");

  for (const auto& [word, downloaded, asked] : {std::tuple("Zendar", 0x30, 0x40), {"Wemble", 0x50, 0x60}}) {
    SCOPED_TRACE(word);
    ASSERT_TRUE(use(word));
    EXPECT_EQ(download(table, "MAIN", "EPDB"), kDownloadSent);
    EXPECT_EQ(engine.ParseNoteTableForCDU(static_cast<Byte>(downloaded)), 1);
    EXPECT_EQ(note(2499), "USDA100");
    EXPECT_EQ(engine.ParseNoteTableForCDU(0x10), 0);
    EXPECT_EQ(note(2499), "");

    EXPECT_EQ(run([&] { return engine.InquiryDatabase(kMainUnit); }), 1);
    EXPECT_TRUE(lastCommand().starts_with("4d")) << "the trace log follows";
    EXPECT_EQ(engine.ParseNoteTableForCDU(static_cast<Byte>(asked)), 1);
    EXPECT_EQ(note(0) + "|" + note(1) + "|" + note(2499) + "|" + note(2500) + "|" + note(-1), "EU||USDA100|none|none");
    EXPECT_EQ(engine.InquiryDatabase(kSubUnit), 0);

    for (const Frame& bad : {plain, CTmCryptoHelper().EncryptData(std::span(plain).first(60'031)).value()}) {
      EXPECT_EQ(download(bad, "MAIN", "EPDB"), kDownloadSent);
      EXPECT_EQ(engine.ParseNoteTableForCDU(static_cast<Byte>(downloaded)), 0);
      EXPECT_EQ(note(2499), "");
    }
  }

  ASSERT_TRUE(use("Melvic"));
  EXPECT_EQ(engine.InquiryDatabase(kMainUnit) + engine.ParseNoteTableForCDU(0), 0);
  EXPECT_TRUE(unit->main.requests().empty());
}

TEST_F(Dispensers, RefusedVersionReadOfAWembleIsSeen) {
  ASSERT_TRUE(use("Wemble"));
  unit->main.fault({.kind = FaultKind::Refuse, .mi = 'V', .text = "NUS3123"});
  readVersion(kMainUnit);
  EXPECT_EQ(engine.GetLastStatusCode(), 'N');
  EXPECT_EQ(engine.GetLastErrorCode(), "4US3123");
}

TEST_F(Dispensers, SortingModuleNamesTheDatabasesOfItsTolvar) {
  ASSERT_TRUE(use("Melvic"));
  EXPECT_EQ(readVersion(kSubUnit), 1);
  EXPECT_EQ(engine.GetVersionString("BC", "EPDB", "USD REAL"), "V01.02.03");
}

TEST_F(Dispensers, HarluneIsAskedForAllCurrencies) {
  ASSERT_TRUE(use("Harlune"));
  EXPECT_EQ(readVersion(kMainUnit), 1);
  EXPECT_TRUE(hexText(unit->main.requests().at(1).bytes).starts_with("4a4d0034000056"));
  EXPECT_EQ(lastCommand(), "4c0000000000");
  EXPECT_EQ(CQelHarlune_DataStore::GetInstance()->layout(), kMultiCurrency);
  EXPECT_EQ(engine.GetLastErrorCode(), "");
}

}  // namespace
