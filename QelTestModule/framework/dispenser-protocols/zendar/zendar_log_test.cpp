#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <sys/mman.h>

#include <future>

#include "QelTestModule/framework/dispenser-protocols/testing/log_bench.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_module.h"
#include "platform/local_socket.h"

namespace fs = std::filesystem;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct OpenLog : CQelZendar_Log {
  using CQelZendar_Log::viewer_;
  int table(const Frame& frame) { return MakeDispenseLogToCSV(frame.data(), static_cast<int>(frame.size())); }
  int show(const Frame& frame) { return SendDataToHallSensorViewer(frame.data(), static_cast<int>(frame.size())); }
};

struct ZendarLog : testing::Test, LogBench<OpenLog> {
  void readVersion(const Frame& answer, bool otherCommandBetween = false) {
    const Frame request = zeros(8), accepted = zeros(3);
    log.LogSendCtrl('A', 'V', nullptr, request.data(), 8);
    log.LogRecvCtrl('A', 'V', nullptr, accepted.data(), 3);
    log.LogSendCtrl('P', 0, nullptr, request.data(), 7);
    if (otherCommandBetween) send('1', zeros(16, {{0, "1"}}));
    send('V', zeros(30, {{0, "V"}}));
    EXPECT_EQ(receive('V', 0, answer), 0);
  }
};

TEST_F(ZendarLog, FollowsTheSerialNumberOfAWholePlainAnswer) {
  const Frame version = zeros(388, {{0, "V"}, {8, "O"}, {132, "AB12-CD34_"}});
  readVersion(version);
  log.SetUseSerialNumberChanged(1);
  readVersion(Frame(version.begin(), version.end() - 1));
  readVersion(marked(version, {{0, 1, 0xEE}}));
  readVersion(marked(version, {{8, "N"}}));
  readVersion(version, true);
  EXPECT_EQ(log.GetSerialNumber(), "SN1");

  readVersion(version);
  EXPECT_EQ(log.GetSerialNumber(), "AB120CD340");
  EXPECT_THAT(headings("_AB120CD340_Comm.log"), ElementsAre("COM CONTROL SEND 8 bytes", "COM CONTROL RECEIVE 3 bytes",
                                                            "COM BULK SEND 30 bytes", "COM BULK RECEIVE 388 bytes"));
  readVersion(version);
  EXPECT_EQ(headings("_AB120CD340_Comm.log").size(), 8u) << "the same number again repeats nothing";
}

TEST_F(ZendarLog, NamesDeviceLogsByTheLastAnswer) {
  receive('S', 0, zeros(100, {{0, "S"}, {9, "123456"}}));
  receive('M', 0x30, zeros(200, {{4, 3, 143}}));
  receive('M', 0x20, zeros(200, {{4, 3, 500}}));
  EXPECT_EQ(last("_DoubleSensor.log"), "DSEN BULK RECEIVE 150 bytes, head 100, S_D_123456");
  EXPECT_EQ(last("_Sensor.log"), "SEN BULK RECEIVE 200 bytes, head 100, S_123456");
  EXPECT_EQ(receive('M', 0x50, zeros(200)), -1);
}

// Three notes; the fourth has evaluation values only, and hides the fifth.
Frame payout() {
  return zeros(190'420, {{100, "\2"},
                         {100 + 7020, 2, 5},
                         {100 + 7022, 2, 0x10000 - 12},
                         {100 + 99'320 + 2 * 700 + 699, 1, 77},
                         {100 + 7540 + 3 * 4, 2, 9},
                         {100 + 4, "\1"}});
}

TEST_F(ZendarLog, WritesARowForEachNote) {
  EXPECT_EQ(receive('M', 0x10, payout()), 0);
  const Texts tables = files("TMLog/DispenseLog");
  ASSERT_THAT(tables, ElementsAre(testing::ContainsRegex("DispenseLog/[0-9]{8}/RAW_DATA_[0-9]{8}.csv")));
  auto lines = split(readFile(tables[0]).value(), "\r\n");
  lines.pop_back();
  ASSERT_EQ(lines.size(), 5u);
  std::vector<Texts> rows;
  for (const std::string& line : lines) {
    EXPECT_EQ(std::ranges::count(line, ','), 1437);
    rows.push_back(split(line, ","));
  }
  const auto column = [&](std::size_t field) {
    Texts cells;
    for (const Texts& row : rows) cells.push_back(row.at(field));
    return cells;
  };
  EXPECT_THAT(column(0), ElementsAre("null", "null", testing::MatchesRegex("....-..-.. ..:..:.."), "null", "null"));
  EXPECT_THAT(column(2), ElementsAre("카세트번호", "null", "2", "0", "0"));
  EXPECT_THAT(column(30), ElementsAre("SKEW", "null", "+5", "-12", "+0"));
  EXPECT_THAT(column(1436), ElementsAre("null", "Num 700", "0", "0", "77"));
}

TEST_F(ZendarLog, PutsAFullTableAside) {
  ASSERT_EQ(log.table(payout()), 1);
  const std::string table = files("TMLog/DispenseLog").at(0);
  const auto first = fs::file_size(table);
  fs::resize_file(table, 10'485'760);
  EXPECT_EQ(log.table(payout()), 1);
  EXPECT_THAT(files("TMLog/DispenseLog"), ElementsAre(table));
  fs::resize_file(table, 10'485'761);
  EXPECT_EQ(log.table(payout()), 1);
  EXPECT_EQ(fs::file_size(files("TMLog/DispenseLog").at(1)), 10'485'761u);
  EXPECT_EQ(fs::file_size(table), first);

  fs::remove(table);
  fs::create_symlink("/dev/full", table);
  EXPECT_EQ(log.table(payout()), 0);
}

TEST(ZendarSingleFile, HasNoTable) {
  LogBench<OpenLog> bench(1);
  EXPECT_EQ(bench.log.table(payout()), 0);
  EXPECT_THAT(bench.files("TMLog"), IsEmpty());
}

struct HallFeed : testing::Test, LogBench<OpenLog> {
  static constexpr char kBlock[] = "/RE4DOZ_MEMSHARE";

  HallFeed() {
    ::flock(alone.get(), LOCK_EX);
    log.viewer_ = {.program = root / "exe/Tolmira", .startLimit = kLong, .answerLimit = kLong};
  }

  // Offsets 150 and 0, gains 30 and 65,535.
  static Frame samples() {
    return zeros(
        156,
        {{4, 3, 149}, {9, "ERROR!"}, {100, 2, 150}, {108, 2, 30}, {124, 2, 65'535}, {136, 2, 100}, {138, 2, 65'535}});
  }
  static Descriptor openBlock(int flags = 0) { return Descriptor(::shm_open(kBlock, O_RDWR | flags, 0600)); }
  void install() { replaceFile(root / "exe/Tolmira", "#!/bin/sh\n: > started\n", 0700); }

  // The viewer's side of one message: it gives the line and the block that it saw.
  struct Seen {
    std::string line = std::string(5, ' ');
    Frame block = Frame(1000);
  };
  static Seen serve(const LocalSocket& listener) {
    Seen seen;
    const LocalSocket feed = listener.accept();
    feed.read({reinterpret_cast<Byte*>(seen.line.data()), seen.line.size()}, kLong);
    seen.block.resize(
        static_cast<std::size_t>(std::max<ssize_t>(::read(openBlock().get(), seen.block.data(), 1000), 0)));
    feed.write(zeros(1));
    return seen;
  }
  Seen shown(const LocalSocket& listener) {
    auto result = std::async([&] {
      const int showed = log.show(samples());
      if (!showed) listener.shutDown();
      return showed;
    });
    const Seen seen = serve(listener);
    EXPECT_EQ(result.get(), 1);
    return seen;
  }

  static constexpr std::chrono::milliseconds kLong{20'000};
  // The block has one name for the whole machine, so these tests take turns.
  const Descriptor alone{
      ::open((fs::temp_directory_path() / "qel-hall-feed-tests").c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0644)};
};

TEST_F(HallFeed, RunningViewerGetsTheScaledSamples) {
  install();
  writeWhole(openBlock(O_CREAT).get(), std::string(300, 'x'));  // left by a killed process
  const Seen seen = shown(LocalSocket::listen(root / "Tolmira"));
  EXPECT_EQ(seen.line, "10 4\n");
  const std::uint32_t low = -4u;  // (0 - 150) * 30 / 1000
  EXPECT_EQ(seen.block, zeros(208, {{0, 4, 4},
                                    {4, 4, 4},
                                    {32, "ERROR!"},
                                    {52, 4, -1u},
                                    {56, 4, 4'294'836},
                                    {104, 4, low},
                                    {104 + 8, 4, 150},
                                    {104 + 24, 4, 30},
                                    {156, 4, low},
                                    {156 + 24, 4, 65'535}}));
  EXPECT_FALSE(fs::exists(root / "exe/started"));
  EXPECT_FALSE(openBlock());
}

TEST_F(HallFeed, BlockThatTheViewerHoldsIsNotWritten) {
  const Descriptor held = openBlock(O_CREAT | O_TRUNC);
  ::flock(held.get(), LOCK_SH);
  writeWhole(held.get(), "old");
  EXPECT_EQ(textOf(shown(LocalSocket::listen(root / "Tolmira")).block), "old");
  EXPECT_EQ(::shm_unlink(kBlock), 0) << "it was still there";
}

TEST_F(HallFeed, StartsAViewerThatIsInstalled) {
  EXPECT_EQ(log.show(samples()), 0);
  EXPECT_FALSE(openBlock());

  install();
  EXPECT_EQ(log.show(zeros(132)), 0) << "no samples";
  auto result = std::async([&] { return log.show(samples()); });
  while (!fs::exists(root / "exe/started"))
    ASSERT_EQ(result.wait_for(std::chrono::milliseconds(5)), std::future_status::timeout);
  EXPECT_EQ(serve(LocalSocket::listen(root / "Tolmira")).block.size(), 208u);
  EXPECT_EQ(result.get(), 1);
}

}  // namespace
