#include "platform/record_log.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>

#include "platform/files.h"
#include "platform/testing/small_disk.h"
#include "platform/testing/test_root.h"
#include "platform/testing/traces.h"
#include "platform/text.h"
#include "platform/trace.h"

namespace fs = std::filesystem;

namespace {

const RecordLog::Type kFrames{'C', "A0", "COM", "LOG"};
constexpr LocalTime kMorning{2026, 3, 14, 8, 15, 2, 123};

std::string outputOf(const std::string& command) {
  std::string output;
  FILE* pipe = ::popen(command.c_str(), "r");
  for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
  ::pclose(pipe);
  return output;
}

std::size_t filesBelow(const fs::path& folder) {
  std::size_t count = 0;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) count += entry.is_regular_file();
  return count;
}

TEST(RecordLog, ARecordIsAHeadingAndHexRows) {
  TestRoot root;
  RecordLog log({.set = "Marsk", .folder = root / "log"}, [] { return kMorning; });
  const std::vector<Byte> frame(17, 0x0A);
  EXPECT_FALSE(log.write({.type = 'C', .bytes = frame})) << "not defined yet";
  log.define(kFrames);
  log.define({'S', "A0", "SEN", "LOG"});
  EXPECT_TRUE(log.write({'C', "BULK", "SEND", frame}));
  EXPECT_TRUE(log.write({'S', "BULK", "RECEIVE", std::span(frame).first(1), 36, "O_5A/1234"}));
  const auto file = root / "log/20260314/Marsk_A0.LOG";
  EXPECT_EQ(readFile(file),
            "[2026/03/14 08:15:02.123] COM BULK SEND 17 bytes\r\n"
            "0000h: 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A \r\n"
            "0010h: 0A \r\n"
            "[2026/03/14 08:15:02.123] SEN BULK RECEIVE 1 bytes, head 36, O_5A_1234\r\n"
            "0000h: 0A \r\n");
  EXPECT_EQ(fs::status(file).permissions(), fs::perms(0640));
}

TEST(RecordLog, PicturesGetAFileEach) {
  TestRoot root;
  RecordLog log({.set = "Yandro", .folder = root / "log"}, [] { return kMorning; });
  log.define({'J', "../JPG", "JPG", "JPG"});
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(log.write({'J', "BULK", "RECV", bytesOf("headpicture"), 4, "001WhiteFront"}));
  const auto folder = root / "log/20260314";
  EXPECT_EQ(readFile(folder / "Yandro____JPG_20260314_081502123_001WhiteFront.JPG"), "picture");
  EXPECT_EQ(readFile(folder / "Yandro____JPG_20260314_081502123_001WhiteFront.1.JPG"), "picture");
}

TEST(RecordLog, OldFilesOfTheSetGo) {
  TestRoot root;
  const auto put = [&](const char* file) { ASSERT_FALSE(replaceFile(root / file, "x")); };
  for (const char* file : {"log/20260306/Marsk_A0.LOG", "log/20260306/Marsk_1_Comm.log", "log/20260306/foreign.log",
                           "log/20260307/Marsk_A0.LOG", "log/20250101/Marsk_A0.LOG", "log/notes/Marsk_A0.LOG",
                           "log/20261399/Marsk_A0.LOG", "old/20260310/Marsk_A0.LOG", "old/20250102/Marsk_A0.LOG"})
    put(file);
  const auto beginDay = [&](int backupDays) {
    RecordLog log(
        {.set = "Marsk", .folder = root / "log", .daysKept = 7, .backupFolder = root / "old", .backupDays = backupDays},
        [] { return kMorning; });
    log.define(kFrames);
    EXPECT_TRUE(log.write({}));
  };
  beginDay(30);
  put("log/20260305/Marsk_late.LOG");
  beginDay(0);
  for (const auto& [file, there] :
       std::initializer_list<std::pair<const char*, bool>>{{"log/20260306/Marsk_A0.LOG", false},
                                                           {"old/20260306/Marsk_A0.LOG", true},
                                                           {"old/20260306/Marsk_1_Comm.log", true},
                                                           {"log/20260306/foreign.log", true},
                                                           {"log/20260307/Marsk_A0.LOG", true},
                                                           {"log/20250101", false},
                                                           {"old/20250101", false},
                                                           {"log/notes/Marsk_A0.LOG", true},
                                                           {"log/20261399/Marsk_A0.LOG", true},
                                                           {"old/20260310/Marsk_A0.LOG", true},
                                                           {"old/20250102", false},
                                                           {"log/20260305", false},
                                                           {"old/20260305", false}})
    EXPECT_EQ(fs::exists(root / file), there) << file;
}

TEST(RecordLog, AClockThatIsAheadForAMomentCostsNoLogs) {
  TestRoot root;
  LocalTime now = kMorning;
  {
    RecordLog log({.set = "Marsk", .folder = root / "log", .daysKept = 7}, [&] { return now; });
    log.define(kFrames);
    EXPECT_TRUE(log.write({}));
    now.year = 2036;
    EXPECT_TRUE(log.write({}));
    ASSERT_FALSE(replaceFile(root / "log/20260301/Marsk_A0.LOG", "x"));
    now = kMorning, ++now.day;
    EXPECT_TRUE(log.write({}));
  }
  EXPECT_TRUE(fs::exists(root / "log/20260314"));
  EXPECT_FALSE(fs::exists(root / "log/20260301")) << "the right day cleans up again";
}

TEST(RecordLog, FullFilesArePutAside) {
  TestRoot root;
  RecordLog log({.set = "Marsk", .folder = root / "log", .fullSize = 1, .fullFiles = 2}, [] { return kMorning; });
  log.define(kFrames);
  const std::vector<Byte> large(400'000);  // more than 1 MiB as text
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(log.write({'C', "BULK", "SEND", large, 0, std::to_string(i)}));
  for (const auto& [file, number] : std::initializer_list<std::pair<const char*, const char*>>{
           {"Marsk_A0.LOG", "4"}, {"Marsk_A0.1.LOG", "3"}, {"Marsk_A0.2.LOG", "2"}}) {
    const auto text = readFile(root / "log/20260314" / file).value_or("");
    EXPECT_EQ(text.substr(0, text.find('\r')).back(), *number) << file;
  }
  EXPECT_EQ(filesBelow(root / "log"), 3u);
}

TEST(RecordLog, ASealedLogOpensWithTheDocumentedCommand) {
  TestRoot root;
  const auto write = [&](const fs::path& folder) {
    RecordLog log({.set = "Marsk", .folder = folder, .sealed = true}, [] { return kMorning; });
    log.define(kFrames);
    log.define({'J', "JPG", "JPG", "JPG"});
    EXPECT_TRUE(log.write({'C', "BULK", "SEND", bytesOf("secret of a note")}));
    return log.write({'J', "BULK", "SEND", bytesOf("secret picture")});
  };
  EXPECT_FALSE(write(root / "keyless"));
  EXPECT_EQ(readFile(root / "keyless/20260314/Marsk_A0.LOG"), "[2026/03/14 08:15:02.123] COM BULK SEND 16 bytes\r\n");
  EXPECT_EQ(filesBelow(root / "keyless"), 1u);

  ASSERT_FALSE(replaceFile(root / "keys/record-log.key", "0123456789abcdef0123456789ABCDEF", 0600));
  EXPECT_TRUE(write(root / "log"));
  for (const auto& entry : fs::directory_iterator(root / "log/20260314"))
    EXPECT_EQ(readFile(entry)->find("secret"), std::string::npos);
  const std::string open =
      "awk '$1 == \"sealed\" { print $2, $3 }' \"$QEL_ROOT/log/20260314/Marsk_A0.LOG\" | tr -d '\\r' |\n"
      "while read -r iv data; do\n"
      "  echo \"$data\" | openssl enc -d -aes-256-cbc -base64 -A -iv \"$iv\" \\\n"
      "    -K \"$(od -An -v -tx1 \"$QEL_ROOT/keys/record-log.key\" | tr -d ' \\n')\"\n"
      "done\n";
  EXPECT_EQ(outputOf(open), "secret of a note");
}

TEST(RecordLog, ProcessesShareAFileWithoutTornRecords) {
  TestRoot root;
  for (int child = 0; child < 2; ++child)
    if (fork() == 0) {
      RecordLog log({.set = "Marsk", .folder = root / "log", .fullSize = 1});
      log.define(kFrames);
      const std::vector<Byte> frame(160);
      for (int i = 0; i < 1000; ++i) log.write({'C', "BULK", "SEND", frame});
      ::_exit(0);
    }
  while (::wait(nullptr) > 0) continue;
  std::string all;
  for (const auto& entry : fs::recursive_directory_iterator(root / "log"))
    if (entry.is_regular_file()) all += *readFile(entry);
  const auto record = all.substr(26, all.find('[', 1) - 26);
  std::size_t records = 0;
  for (std::size_t at = 26; at < all.size(); at += record.size() + 26, ++records)
    ASSERT_EQ(all.compare(at, record.size(), record), 0) << records;
  EXPECT_EQ(records, 2000u);
}

TEST(RecordLog, ADiskThatRefusesIsTold) {
  TestRoot root;
  ASSERT_FALSE(replaceFile(root / "log", "a file in the folder's place"));
  RecordLog log({.set = "Marsk", .folder = root / "log"});
  log.define(kFrames);
  EXPECT_FALSE(log.write({}));

  const pid_t child = fork();
  if (child == 0) {
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{100, 100};
    ::setrlimit(RLIMIT_FSIZE, &limit);
    RecordLog pictures({.set = "Yandro", .folder = root / "pictures"});
    pictures.define({'J', "JPG", "JPG", "JPG"});
    ::_exit(pictures.write({'J', "BULK", "RECV", bytesOf(std::string(200, 'x'))}) ? 1 : 0);
  }
  int status = 0;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(filesBelow(root / "pictures"), 0u) << "half a picture";
}

TEST(RecordLog, LogAndTraceLeaveTheLastPartOfADisk) {
  TestRoot root;
  const SmallDisk disk(root / "Oscavel/Trace", 15'000);
  if (!disk) GTEST_SKIP() << "needs the right to mount";
  RecordLog log({.set = "Marsk", .folder = root / "Oscavel/Trace"});
  log.define(kFrames);
  EXPECT_FALSE(log.write({}));
  for (const char* text : {"first", "second"}) traceLine("COMMON", "SP", "NORMAL", "Tag", text);
  EXPECT_EQ(timesTraced(root, "\n"), 1);
  EXPECT_EQ(timesTraced(root, "The disk is nearly full"), 1);
}

}  // namespace
