#include "device-control/support/qel_files.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "device-control/support/qel_error_code.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/qel_versions.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

using std::chrono::days;
using std::chrono::hours;

bool there(const std::filesystem::path& file) { return std::filesystem::exists(std::filesystem::symlink_status(file)); }

TEST(QelFiles, PathsAndDatedFiles) {
  TestRoot root;
  EXPECT_EQ(Qel_MakePath("/Logs/Trace", "x", ".txt"), "/Logs/Trace/x.txt");
  EXPECT_EQ(Qel_MakePath("Logs", "x", "txt"), root / "Logs/x.txt");
  EXPECT_EQ(Qel_GetPathPart("/Logs/x.txt", 0) + Qel_GetPathPart("/Logs/x.txt", 1) + Qel_GetPathPart("/Logs/x.txt", 2),
            "txt/Logsx");
  EXPECT_EQ(Qel_MakeDirectories(root / "A/B"), 1);
  EXPECT_EQ(Qel_MakeDirectories(root / "A/B"), 1);
  EXPECT_EQ(Qel_MakeDirectories("A/B"), 0);
  EXPECT_EQ(Qel_GetModuleBaseName(), "device-control-support-tests");
  EXPECT_EQ(Qel_SaveDatedFile("Logs", "Op", "bin", bytesOf("data"), {2026, 3, 14, 8, 15, 7}), 1);
  EXPECT_EQ(readFile(root / "Logs/2026/03/14/Op_20260314_081507.bin"), "data");
  EXPECT_EQ(Qel_SaveToFile(root / "A/B", bytesOf("a folder is there")), 0);
}

TEST(QelFiles, DeletesWhatIsOldAndNothingElse) {
  TestRoot root;
  const auto logs = root / "logs";
  for (const char* file : {"a.log", "b.txt", "2026/c.log", "2026.log/d.log"}) replaceFile(logs / file, "x");
  replaceFile(root / "elsewhere/kept", "x");
  std::filesystem::create_directory_symlink(root / "elsewhere", logs / "link.log");

  const auto now = SystemClock::now();
  EXPECT_EQ(Qel_DeleteOldFiles(logs, "*.log", 7, now + days(7) + hours(1)), 1);
  EXPECT_TRUE(there(logs / "a.log"));
  EXPECT_EQ(Qel_DeleteOldFiles(logs, "*.LOG", 7, now + days(8) + hours(1)), 1);
  for (const char* gone : {"a.log", "2026.log", "link.log"}) EXPECT_FALSE(there(logs / gone)) << gone;
  for (const char* kept : {"b.txt", "2026/c.log", "../elsewhere/kept"}) EXPECT_TRUE(there(logs / kept)) << kept;

  for (const char* refused : {"", "logs", "/", "/tmp/.."}) EXPECT_EQ(Qel_DeleteAllFiles(refused), 0) << refused;
  EXPECT_EQ(Qel_DeleteAllFiles(logs), 1);
  EXPECT_TRUE(std::filesystem::is_empty(logs));
  EXPECT_EQ(Qel_DeleteAllFiles(logs), 0) << "nothing matches";
}

TEST(QelFiles, OneLockedFileKeepsNoOther) {
  namespace fs = std::filesystem;
  TestRoot root;
  const auto logs = root / "logs";
  for (const char* file : {"a", "b", "locked/c", "d", "e"}) replaceFile(logs / file, "x");
  fs::permissions(root.path(), fs::perms::all);
  fs::permissions(logs, fs::perms::all);
  fs::permissions(logs / "locked", fs::perms(0555));
  const pid_t child = fork();
  if (child == 0) {
    if (::geteuid() == 0 && ::setuid(65534) != 0) ::_exit(2);
    ::_exit(Qel_DeleteAllFiles(logs));
  }
  int status = -1;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0) << "a failure is no success";
  EXPECT_TRUE(there(logs / "locked/c"));
  EXPECT_EQ(std::distance(fs::directory_iterator(logs), {}), 1);
}

TEST(QelFiles, Profiles) {
  TestRoot root;
  const auto file = root / "x.ini";
  EXPECT_EQ(Qel_WriteProfileInt("A", "number", 42, file), 1);
  EXPECT_EQ(Qel_WriteProfileFormat("A", "text", file, "%02d-%s", 7, "x"), 1);
  EXPECT_EQ(Qel_GetProfileInt("A", "number", 0, file), 42);
  EXPECT_EQ(Qel_GetProfileString("A", "text", "", file), "07-x");
  EXPECT_EQ(Qel_GetProfileInt("A", "none", 5, file), 5);
}

TEST(QelVersions, StandInFileNames) {
  TestRoot root;
  EXPECT_TRUE(Qel_IsVersionFileName("FW_V030009.bin"));
  EXPECT_FALSE(Qel_IsVersionFileName("FW_X030009.bin"));
  EXPECT_TRUE(Qel_IsVersionFileName("FW_X0300091.bin", true));
  EXPECT_FALSE(Qel_IsVersionFileName("V1.bin"));
  EXPECT_TRUE(Qel_IsNewerVersion("FW_V030009.bin", "V030008"));
  EXPECT_FALSE(Qel_IsNewerVersion("FW_V030009.bin", "V030009"));
  EXPECT_TRUE(Qel_IsSameVersion("FW_V030009.bin", "V030009"));
  EXPECT_EQ(Qel_FormatVersion("V030009"), "V 03.00.09");

  for (const char* name : {"V030008.bin", "V030009.bin", "V020010.bin", "other.bin"})
    replaceFile(root / "fw" / name, "x");
  EXPECT_EQ(Qel_FindNewestVersionFile(root / "fw", "*", "bin", true), root / "fw/V030009.bin");
  EXPECT_FALSE(there(root / "fw/V030008.bin"));
  EXPECT_EQ(Qel_DeleteVersionFiles(root / "fw", "*", "bin"), 1);
  EXPECT_EQ(Qel_FindNewestVersionFile(root / "fw", "*", "bin", false), "");
  EXPECT_TRUE(there(root / "fw/other.bin"));
}

TEST(QelErrorCode, StoredAndPublished) {
  TestRoot root;
  ::unsetenv("OSCAVEL");
  replaceFile(root / "ErrorCode.ini", "[CHK]\n9505C34=Paper jam\n");
  std::string published;
  const auto publish = [&](int, std::string_view name, std::string_view text) {
    (((published += name) += '=') += text) += ';';
  };
  Qel_MakeErrorCode("chk", "", 5, -1234, publish);
  EXPECT_EQ(Qel_GetRegStringValue("SOFTWARE\\ATM\\ErrorCode", "CHK", "", false), "9505C34");
  Qel_SetErrorCode("CHK", "0", publish);
  Qel_MakeErrorCode("CIM", "5123456789", 5, -14, publish);
  EXPECT_EQ(published,
            "ErrCode=9505C34;ErrMsg=Paper jam;ErrCode=0000000;ErrMsg=System OK!;"
            "ErrCode=5123456;ErrMsg=Hardware Error! Call your attendant;");
}

}  // namespace
