// Old logs and pictures go by themselves, each tree after its own days, and nothing else does.
#include "device-control/recycler/checker/retention.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <map>

#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/files.h"
#include "platform/testing/small_disk.h"
#include "platform/testing/test_root.h"

namespace fs = std::filesystem;

namespace {

struct CleanUp : testing::Test {
  const TestRoot root;
  const std::string today = LocalTime::now().text("%04d%02d%02d");
  const std::map<std::string, fs::path> files{{"bank", "SPSerialNo/Image/20240327/101502001.jpg"},
                                              {"checker-log", "Oscavel/Exe/Tibrant/LOG/2024/03/27/Ferow_B0.zip"},
                                              {"daily", "SPSerialNo/Data/2024/20240327.txt"},
                                              {"note", "Oscavel/Exe/Tibrant/IMG/2024/03/27/Ferow_IM.gbc"},
                                              {"serial", "Oscavel/Exe/Tibrant/SERIALNUMBERS/2024/03/27/OUT/Ferow.gsn"},
                                              {"signature", "Oscavel/Exe/Tibrant/P6/2024/03/27/Ferow.gbc"},
                                              {"suspect", "Oscavel/Exe/P6Image/" + today + "/AB1.jpg"},
                                              {"unit-log", "Oscavel/Exe/Vorn/LOG/2024/03/27/Marsk_B0.log"},
                                              {"unknown", "Oscavel/Exe/UKImage/" + today + "/001.jpg"}};

  CleanUp() {
    Qel_SetRegIntValue(keys::kBcConfig, "dwSaveUKNoteImage", 1);
    Qel_SetRegIntValue(keys::kSerialNumber, "dwSaveP6NoteSerialImage", 1);
    for (const auto& [name, file] : files) make(file);
  }
  fs::path make(const fs::path& file) const {
    EXPECT_FALSE(replaceFile(root / file, "content", 0640, Flush::No));
    return root / file;
  }
  // The files that are still in their places.
  std::string leftAfter(int days) const {
    CleanUpLogFolders(CQelVornProperty(), SystemClock::now() + std::chrono::days(days));
    std::string names;
    for (const auto& [name, file] : files)
      if (fs::exists(root / file)) names += name + ' ';
    return names;
  }
  static void setAllDays(std::uint32_t days) {
    for (const auto* name : {"dwDaysToLeft", "dwBCDaysToLeft", "dwSerialNumberDaysToLeft", "dwP6DaysToLeft"})
      Qel_SetRegIntValue(keys::kCommon, name, static_cast<int>(days));
  }

  static constexpr std::string_view kAll = "bank checker-log daily note serial signature suspect unit-log unknown ";
};

TEST_F(CleanUp, EachTreeHasItsDays) {
  EXPECT_EQ(leftAfter(10), kAll);
  EXPECT_EQ(leftAfter(11), "bank daily serial signature unit-log ");
  EXPECT_TRUE(fs::is_empty(root / "Oscavel/Exe/Tibrant/IMG") && fs::is_empty(root / "Oscavel/Exe/UKImage"));
  EXPECT_EQ(leftAfter(30), "bank daily serial signature unit-log ");
  EXPECT_EQ(leftAfter(31), "");
}

TEST_F(CleanUp, NoDaysKeepTodayAndTheMostKeepAll) {
  setAllDays(0xFFFFFFFF);
  EXPECT_EQ(leftAfter(20'000), kAll);
  setAllDays(0);
  EXPECT_EQ(leftAfter(-5), kAll) << "the clock was set back";
  EXPECT_EQ(leftAfter(0), kAll);
  EXPECT_EQ(leftAfter(2), "");
}

TEST_F(CleanUp, LeavesWhatIsNotItsOwn) {
  const fs::path spared[] = {make("SPSerialNo/Data/read-only.txt"),
                             make("SPSerialNo/Data/.hidden"),
                             make("SPSerialNo/Config/SPSerialNoCfg.ini"),
                             make("Oscavel/Exe/VornOPERATIONINFO.dat"),
                             make("Oscavel/Exe/UKImage/beside.jpg"),
                             make("Oscavel/Exe/UKImage/claims/001.jpg"),
                             make("Oscavel/Exe/UKImage/99990101/001.jpg"),
                             make("Oscavel/Exe/P6Image/" + today + "/remark.txt"),
                             make("elsewhere/linked.log")};
  fs::permissions(spared[0], fs::perms::owner_read);
  fs::create_directory_symlink(root / "elsewhere", root / "Oscavel/Exe/Vorn/LOG/link");
  EXPECT_EQ(leftAfter(31), "");
  for (const auto& file : spared) EXPECT_TRUE(fs::exists(file)) << file;
}

// In a process of its own, which isn't root: root can delete everything.
TEST_F(CleanUp, AFileThatStaysHoldsNoOtherBack) {
  const auto locked = make("Oscavel/Exe/Vorn/LOG/2024/03/26/locked.log");
  const auto clean = [&] {
    constexpr uid_t kNobody = 65534;
    if (::geteuid() == 0) {
      for (const auto& entry : fs::recursive_directory_iterator(root.path()))
        if (::lchown(entry.path().c_str(), kNobody, kNobody) != 0) ::_exit(2);
      if (::chown(root.path().c_str(), kNobody, kNobody) != 0 || ::setuid(kNobody) != 0) ::_exit(2);
    }
    fs::permissions(locked.parent_path(), fs::perms::owner_write, fs::perm_options::remove);
    ::_exit(leftAfter(31).empty() ? 0 : 1);
  };
  EXPECT_EXIT(clean(), testing::ExitedWithCode(0), "");
  EXPECT_TRUE(fs::exists(locked));
  fs::permissions(locked.parent_path(), fs::perms::owner_all);
}

TEST_F(CleanUp, TheBackupKeepsAFileForTheRestOfItsDays) {
  Qel_SetRegIntValue(keys::kTxtLog, "DaysToBackUp", 3);
  const auto moved = root / "Oscavel/BACKUPQLV/Tibrant/IMG/2024/03/27/Ferow_IM.gbc";
  EXPECT_EQ(leftAfter(3), kAll);
  EXPECT_EQ(leftAfter(4), "bank daily suspect unit-log unknown ");
  leftAfter(10);
  EXPECT_EQ(readFile(moved), "content");
  leftAfter(11);
  EXPECT_FALSE(fs::exists(moved));
  EXPECT_TRUE(fs::exists(root / "Oscavel/BACKUPQLV/Tibrant/SERIALNUMBERS/2024/03/27/OUT/Ferow.gsn"));
}

TEST_F(CleanUp, APartOnAnotherDiskKeepsItsLink) {
  Qel_SetRegIntValue(keys::kTxtLog, "DaysToBackUp", 3);
  const auto link = root / "Oscavel/Exe/Tibrant/IMG";
  fs::rename(link, root / "elsewhere");
  fs::create_directory_symlink(root / "elsewhere", link);
  EXPECT_EQ(leftAfter(4), "bank daily note suspect unit-log unknown ");
  leftAfter(11);
  EXPECT_TRUE(fs::is_symlink(link) && fs::is_empty(root / "elsewhere"));
}

TEST_F(CleanUp, AFullBackupDiskGetsNoHalfFile) {
  const SmallDisk disk(root / "Oscavel/BACKUPQLV", 64);
  if (!disk) GTEST_SKIP() << "needs the right to mount";
  Qel_SetRegIntValue(keys::kTxtLog, "DaysToBackUp", 3);
  replaceFile(root / files.at("note"), std::string(100'000, 'x'));
  EXPECT_EQ(leftAfter(4), "bank daily note suspect unit-log unknown ");
  EXPECT_TRUE(fs::is_empty(root / "Oscavel/BACKUPQLV/Tibrant/IMG/2024/03/27"));
  EXPECT_EQ(readFile(root / "Oscavel/BACKUPQLV/Tibrant/P6/2024/03/27/Ferow.gbc"), "content");
}

}  // namespace
