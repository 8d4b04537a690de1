// One whole day of a terminal with everything switched on.
#include <gtest/gtest.h>

#include <set>

#include "device-control/front/testing/bank_terminal.h"
#include "device-control/recycler/testing/firmware_images.h"
#include "platform/database.h"
#include "platform/ini_file.h"

namespace fs = std::filesystem;

namespace {

class Day : public testing::Test, protected BankTerminal {
 protected:
  // Names the transaction, lets `work` pass so many new notes through the checker, and looks at the books.
  template <class Work>
  void step(const std::string& name, int newNotes, Work work) {
    SCOPED_TRACE(name);
    beginTransaction(name);
    work();
    EXPECT_EQ(differences(), "");
    std::set<std::string> passed;
    for (int i = 0; i < newNotes; ++i) passed.insert(formatted("AB%08d", ++notesSeen_));
    EXPECT_EQ(numbersOf(name), passed);
  }

  // As the database has them. Each row names a picture that is there.
  std::set<std::string> numbersOf(const std::string& journal) {
    Database database(folder / "VornCashInfoDetails.mdb", Database::Access::kRead);
    auto rows = database.prepare("SELECT SerialNo, ImageFileName FROM CrmCashInfoDetails WHERE JournalNo = ?1");
    std::set<std::string> numbers;
    for (rows.bind(journal); rows.next();) {
      numbers.insert(rows.text(0));
      EXPECT_TRUE(fs::is_regular_file(rows.text(1))) << rows.text(0) << ": " << rows.text(1);
    }
    return numbers;
  }

  int filesEndingIn(std::string_view ending) const {
    int files = 0;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) files += entry.path().string().ends_with(ending);
    return files;
  }

  template <class Condition>
  static void await(Condition condition) {
    while (!condition()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }

  const fs::path folder = root / "Oscavel/Exe";

 private:
  int notesSeen_ = 0;  // the simulated recycler numbers them as they come
};

TEST_F(Day, EndsWithTrueBooks) {
  Qel_SetRegIntValue(keys::kSysConfig, "dwEPLog", -1);  // every log, every picture
  Qel_SetRegIntValue(keys::kCommon, "dwTraceLevel", 3);
  shortenDownloadWaits();
  start();
  step("start", 0, [] {});

  // The service is killed while the device takes its image, and the next start sends the rest.
  end(SIGTERM);
  dropImage(folder / "EPAP-Marsk-RBUBD-V010204.bin", "rbu=V010204", 100'000);
  dropImage(folder / "EPAP-Marsk-MAINBD-V011113.bin", "main=V011113", 100'000);
  dropImage(folder / "EPDB-Tibrant02-USD-REAL-V010204.dat", "USD=V010204");
  hands("slow 300 mi=d");
  launch();
  terminal.request({{"do", "open"}});
  await([&] { return bus.tell("runs d") != "0"; });
  end(SIGKILL);
  Qel_SetRegIntValue(keys::kSerialNumber, "dwSaveSerialNoteImage",
                     0x3E);  // from here on: each start reads 46 MB for it
  start();
  step("firmware", 0, [&] {
    const Json versions = terminal.ask(302)["lpszExtra"];
    EXPECT_EQ(versions["EP"], "V011113");
    EXPECT_EQ(versions["RBU"], "V010204");
    EXPECT_EQ(bus.tell("runs d"), "1");
  });

  step("refill", 0, [&] { refill(500); });
  step("payout", 6, [&] { payOut(380); });
  step("payout with a reject", 3, [&] { hands("reject-next 1"), payOut(200); });
  step("pay-in", 4, [&] { payIn("100 2 and 50 1 and 5 1"); });
  step("pay-in with a refused note", 3, [&] {
    takeIn("20 2 and 0 1");
    run(1306);
    EXPECT_EQ(bus.tell("take-notes"), "1");
    EXPECT_TRUE(terminal.hears("1307"));
    run(1307);
    run(1303);
  });
  step("pay-in given back", 2, [&] {
    takeIn("10 2");
    run(1304);
    run(1306);
    EXPECT_EQ(bus.tell("take-notes"), "2");
    EXPECT_TRUE(terminal.hears("1307"));
    run(1307);
  });
  step("jam", 5, [&] {
    hands("jam-after 4 123456");
    EXPECT_EQ(terminal.result(302, payout(1000)), -14);
  });
  step("reset", 0, [&] { run(321); });
  step("retract", 3, [&] { payOutAndRetract(170); });

  // Killed with a customer's notes in the escrow: they are still his when it is back.
  step("pay-in before the kill", 3, [&] { takeIn("50 3"); });
  end(SIGKILL);
  start();
  EXPECT_EQ(differences(), "");
  run(1305, {{"usRetractArea", 1}, {"usIndex", 1}});
  step("last payout", 5, [&] { payOut(185); });

  EXPECT_EQ(bus.tell("contents"),
            "A=489 B=498 C=499 D=498 E=500 reject=6 retract=3 forgery=3 escrow=0 path=0 slot=0 shutter=shut");
  EXPECT_EQ(bus.tell("Shutter", "contents"), "shutter=shut");
  EXPECT_EQ(terminal.ask(301)["fwDevice"], 0);
  EXPECT_EQ(terminal.close(), 0);
  end(SIGTERM);
  EXPECT_TRUE(fs::is_empty(root / "run"));

  const auto counters = IniFile::load(folder / "transInfo_Marsk.ini");
  EXPECT_EQ(counters.get("CDM", "100_remain", ""), "489");
  EXPECT_EQ(counters.get("CIM", "100_store", ""), "2");
  for (const auto ending : {".log", ".zip", ".gbc", ".gsn", "_Note.gsn", ".list"})
    EXPECT_GT(filesEndingIn(ending), 0) << ending;
}

}  // namespace
