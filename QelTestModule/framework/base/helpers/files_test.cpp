#include "QelTestModule/framework/base/helpers/files.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "QelTestModule/framework/base/helpers/crypto_helper.h"
#include "QelTestModule/framework/base/helpers/functions.h"
#include "host-identity/testing/made_up_host.h"
#include "platform/testing/test_root.h"
#include "secure-channel/testing/known_session.h"

namespace fs = std::filesystem;

namespace {

void put(const fs::path& file, const std::string& content = "x") { ASSERT_FALSE(replaceFile(file, content)); }

TEST(CxFile, MakesEveryFolder) {
  TestRoot root;
  const std::string base = root.path();
  EXPECT_TRUE(CxFile::MakeDirectory(base + "\\a\\\\null\\b\\"));
  EXPECT_TRUE(CxFile::IsDirectoryExist(root / "a/null/b"));
  EXPECT_TRUE(CxFile::MakeDirectory(root / "a/null/b")) << "it exists";
  put(root / "file");
  EXPECT_FALSE(CxFile::MakeDirectory(root / "file/b"));
  EXPECT_FALSE(CxFile::MakeDirectory(""));
  EXPECT_FALSE(CxFile::IsDirectoryExist(root / "file"));
  EXPECT_TRUE(CxFile::IsFileExist(root / "file"));
  EXPECT_FALSE(CxFile::IsFileExist(root / "a"));
  EXPECT_EQ(CxFile::GetFileSize(root / "file"), 1u);
}

TEST(CxFile, DeletesOnlyWhatItWasGiven) {
  TestRoot root;
  put(root / "kept/file");
  put(root / "tree/a/b/file");
  fs::create_directories(root / "tree/a/empty");
  fs::create_directory_symlink(root / "kept", root / "tree/link");
  fs::create_directory_symlink(root / "kept", root / "link");
  for (const char* path : {"", "/", ".", "..", "/tmp/..", "./", "a/.."}) {
    EXPECT_FALSE(CxFile::DeleteDirectory(path)) << path;
    EXPECT_FALSE(CxFile::MoveDirectory(path, root / "elsewhere")) << path;
  }
  EXPECT_TRUE(CxFile::DeleteEmptyDirectory(root / "tree"));
  EXPECT_TRUE(CxFile::DeleteEmptyDirectory(root / "link/"));
  EXPECT_TRUE(fs::is_symlink(root / "link"));
  EXPECT_TRUE(fs::exists(root / "tree/a/b/file"));
  EXPECT_FALSE(fs::exists(root / "tree/a/empty"));
  EXPECT_FALSE(CxFile::DeleteDirectory(root / "kept/file")) << "not a folder";
  EXPECT_TRUE(CxFile::DeleteDirectory(root / "tree/"));
  EXPECT_TRUE(CxFile::DeleteDirectory(root / "link/"));
  EXPECT_FALSE(fs::exists(root / "tree") || fs::is_symlink(root / "link"));
  EXPECT_TRUE(fs::exists(root / "kept/file"));
}

TEST(CxFile, CopiesAndMovesTrees) {
  TestRoot root;
  put(root / "from/a/file", "new");
  put(root / "from/free");
  put(root / "to/a/file", "old");
  EXPECT_FALSE(CxFile::CopyDirectory(root / "from", root / "from/a/below"));
  EXPECT_FALSE(fs::exists(root / "from/a/below"));
  const fs::path here = fs::current_path();
  fs::current_path(root / "from");
  EXPECT_FALSE(CxFile::CopyDirectory(".", "below"));
  EXPECT_FALSE(CxFile::CopyDirectory(root / "from", "below"));
  fs::current_path(here);
  EXPECT_FALSE(fs::exists(root / "from/below"));
  EXPECT_FALSE(CxFile::CopyDirectory(root / "from/free", root / "to")) << "no folder";
  EXPECT_FALSE(CxFile::MoveDirectory(root / "from/free", root / "to")) << "no folder";
  EXPECT_FALSE(CxFile::MoveDirectory(root / "from", root / "to")) << "one file is there already";
  EXPECT_EQ(readFile(root / "to/a/file"), "old");
  EXPECT_EQ(readFile(root / "from/a/file"), "new");
  EXPECT_TRUE(fs::exists(root / "to/free") && !fs::exists(root / "from/free"));
  EXPECT_TRUE(CxFile::CopyDirectory(root / "from", root / "to"));
  EXPECT_EQ(readFile(root / "to/a/file"), "new");
  EXPECT_TRUE(CxFile::MoveDirectory(root / "from", root / "third"));
  EXPECT_TRUE(fs::is_empty(root / "from"));
}

TEST(CxFile, ACopyTouchesNoFileOfAnotherName) {
  TestRoot root;
  put(root / "from/file");
  fs::copy_file(root / "from/file", root / "from" / std::string(255, 'n'));
  put(root / "to/file.part/other");
  EXPECT_TRUE(CxFile::CopyDirectory(root / "from", root / "to"));
  EXPECT_TRUE(CxFile::IsFile(root / "to/file") && CxFile::IsFile(root / "to/file.part/other"));
}

TEST(CxFile, AFullDiskLeavesTheEarlierCopy) {
  TestRoot root;
  put(root / "from/file", std::string(200, 'x'));
  put(root / "to/file", "old");
  const pid_t child = fork();
  if (child == 0) {
    ::signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{100, 100};
    ::setrlimit(RLIMIT_FSIZE, &limit);
    ::_exit(CxFile::CopyDirectory(root / "from", root / "to") ? 1 : 0);
  }
  int status = 0;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(readFile(root / "to/file"), "old");
  EXPECT_EQ(std::distance(fs::directory_iterator(root / "to"), {}), 1);
}

TEST(CxFile, ListsAndNames) {
  TestRoot root;
  for (const char* name : {"b.txt", "a.TXT", "plain", "c[1].log"}) put(root / "list" / name);
  fs::create_directory(root / "list/sub");
  CxFile::Names names{"old"};
  EXPECT_TRUE(CxFile::GetFileList(root / "list", names));
  EXPECT_EQ(names, (CxFile::Names{"a.TXT", "b.txt", "c[1].log", "plain"}));
  EXPECT_TRUE(CxFile::GetDirectoryList(root / "list", names));
  EXPECT_FALSE(CxFile::GetDirectoryList(root / "none", names));
  EXPECT_TRUE(names.empty());
  EXPECT_EQ(CxFile::FindFile(root / "list/*.*").size(), 4u);
  EXPECT_EQ(CxFile::FindFile(root / "list/*.txt").size(), 2u);
  EXPECT_EQ(CxFile::FindFile(root / "list/c[1].*"), CxFile::Paths{root / "list/c[1].log"});
  EXPECT_EQ(CxFile::FindDirectory(root.path().native() + "\\list\\s?b"), CxFile::Paths{root / "list/sub"});
  EXPECT_EQ(CxFile::GetDirectoryList(CxFile::Paths{root / "none", root / "list"}), CxFile::Paths{root / "list/sub"});

  const std::string path = "/data.old\\report.tar.csv";
  EXPECT_EQ(CxFile::GetDirectoryName(path), "/data.old");
  EXPECT_EQ(CxFile::GetFileName(path), "report.tar.csv");
  EXPECT_EQ(CxFile::GetFileNameWithoutExt(path), "report.tar");
  EXPECT_EQ(CxFile::GetExtName(path), "csv");
  EXPECT_EQ(CxFile::GetExtName("/data.old/report"), "");
}

TEST(CxFile, PasswordFilesOpenAgain) {
  TestRoot root;
  put(root / "report.csv", "report\r\n");
  EXPECT_EQ(CxFile::EncryptFileW(root / "report.csv", "", "Secret07"), root / "report_enc.csv");
  EXPECT_EQ(hexText(bytesOf(*readFile(root / "report_enc.csv"))), "fd46c9ab284ff08d");
  EXPECT_EQ(CxFile::DecryptFileW(root / "report_enc.csv", root / "plain", "Secret07"), root / "plain");
  EXPECT_EQ(readFile(root / "plain"), "report\r\n");
  EXPECT_EQ(CxFile::DecryptFileW(root / "plain", "", "Secret07"), root / "plain_dec");
  EXPECT_EQ(CxFile::EncryptFileW(root / "missing", "", "Secret07"), "");
  EXPECT_EQ(CxFile::EncryptFileW(root / "plain", root / "plain/below", "Secret07"), "");
}

TEST(CTmCryptoHelper, EveryLengthFromManyThreads) {
  TestRoot root;
  const CTmCryptoHelper helper;
  EXPECT_FALSE(helper.EncryptData(bytesOf("no key yet")));
  known::writeKeys(root.path());
  EXPECT_EQ(hexText(*helper.EncryptData(bytesOf("0123456789ABCDEF"))),
            "aed577f9cdd54922384b4b749fdc4a1b2edbc42bdb6fc32523bba6d08292943b");
  std::vector<std::jthread> threads;
  for (int thread = 0; thread < 8; ++thread)
    threads.emplace_back([&] {
      for (std::size_t size = 0; size <= 33; ++size) {
        const std::vector<Byte> plain(size, 0x80);
        const auto encrypted = helper.EncryptData(plain);
        ASSERT_EQ(encrypted->size(), 16 * (size / 16 + 1));
        ASSERT_EQ(helper.DecryptData(*encrypted), plain);
      }
    });
  threads.clear();
  auto damaged = *helper.EncryptData(bytesOf("0123456789ABCDEF"));
  damaged.back() ^= 1;
  EXPECT_FALSE(helper.DecryptData(damaged));
  for (const std::size_t size : {0, 15}) EXPECT_FALSE(helper.DecryptData(std::vector<Byte>(size)));
}

TEST(CxFunc, IdentityOfTheHost) {
  TestRoot root;
  MadeUpHost host(root.path());
  EXPECT_FALSE(CxFunc::GetHddSerialNumberOnSP(0, 1));
  host.setDiskSerial("WD-12345");
  host.addAdapter("02:00:00:00:00:01");
  const auto serial = [](int type) { return hexText(*CxFunc::GetHddSerialNumberOnSP(0, type)); };
  const std::string plain = hexText(bytesOf("WD-12345")), swapped = hexText(bytesOf("DW1-3254"));
  const std::string zeros(24, '0'), blanks = hexText(bytesOf(std::string(12, ' ')));
  EXPECT_EQ(serial(0), swapped + zeros);
  EXPECT_EQ(serial(1), plain + zeros);
  EXPECT_EQ(serial(2), swapped + blanks);
  EXPECT_EQ(serial(3), plain + blanks);
  EXPECT_FALSE(CxFunc::GetHddSerialNumberOnSP(1, 1));
  EXPECT_EQ(hexText(*CxFunc::GetMacAddress(0)), "020000000001");
  EXPECT_FALSE(CxFunc::GetMacAddress(1));
}

TEST(CxFunc, Processes) {
  TestRoot root;
  const auto program = root / "a-name-longer-than-15-characters";
  fs::copy_file("/bin/sleep", program);
  const pid_t child = fork();
  if (child == 0) {
    ::execl(program.c_str(), program.c_str(), "60", nullptr);
    ::_exit(1);
  }
  const std::string name = program.filename();
  for (int i = 0; i < 500 && CxFunc::GetProcessHandle(name) < 0; ++i) ::usleep(10'000);
  fs::remove(program);  // as an update does
  EXPECT_EQ(CxFunc::GetProcessHandle("A-name-longer-than-15-CHARACTERS"), child);
  EXPECT_TRUE(CxFunc::ProcessAllKill("A-name-longer-than-15-CHARACTERS"));
  EXPECT_EQ(CxFunc::GetProcessHandle(name), child) << "case counts when processes are ended";
  if (::getuid() == 0) {
    const pid_t nobody = fork();
    if (nobody == 0) ::_exit(::setuid(65534) == 0 && !CxFunc::ProcessAllKill(name) ? 0 : 1);
    int told = -1;
    ::waitpid(nobody, &told, 0);
    EXPECT_EQ(told, 0) << "who may not end another's process must not take it for ended";
  }
  EXPECT_TRUE(CxFunc::ProcessAllKill(name));
  int status = 0;
  ::waitpid(child, &status, 0);
  EXPECT_TRUE(WIFSIGNALED(status));
  EXPECT_EQ(CxFunc::GetProcessHandle(name), -1);
  EXPECT_EQ(CxFunc::GetProcessHandle(""), -1);
}

TEST(CxFunc, TextsNumbersAndTimes) {
  const Byte bytes[] = {0x0A, 0xFF};
  EXPECT_EQ(CxFunc::GetHex(bytes), "0A FF ");
  EXPECT_EQ(CxFunc::HexaStringToInteger("0X1F") + CxFunc::HexaStringToInteger("1f") + CxFunc::HexaStringToInteger("x"),
            62);
  EXPECT_TRUE(CxFunc::IsHexaString("0x1f") && CxFunc::IsHexaString("") && !CxFunc::IsHexaString("12G4"));
  EXPECT_TRUE(CxFunc::IsDecimalString("") && !CxFunc::IsDecimalString("-1"));
  EXPECT_EQ(CxFunc::ConvertUnicodeToMultibyte("\xEB\xAA\xA8\xEB\x93\x88"), "\xB8\xF0\xB5\xE2");
  EXPECT_EQ(CxFunc::ConvertMultibyteToUnicode("\xB8\xF0\xB5\xE2"), "\xEB\xAA\xA8\xEB\x93\x88");

  const std::uint32_t values[] = {5, 3, 7};
  EXPECT_EQ(CxFunc::GetAverage(values), 5);
  EXPECT_NEAR(CxFunc::GetStandardDeviation(values), 1.632993, 1e-6);
  EXPECT_EQ(CxFunc::GetMaximumDeviation(values), 2u);
  EXPECT_EQ(CxFunc::GetAverage({}) + CxFunc::GetStandardDeviation({}) + CxFunc::GetMaximumDeviation({}), 0);
  EXPECT_EQ(CxFunc::DiffTime({2026, 3, 1, 0, 0, 1, 500}, {2026, 2, 28, 23, 59, 59, 0}), 2500);
  EXPECT_EQ(CxFunc::GetCurrentModulePath(false), CxFunc::GetCurrentModulePath(true)) << "they lie side by side";
}

}  // namespace
