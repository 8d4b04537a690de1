#include <gtest/gtest.h>

#include "QelTestModule/engine/stores/dispenser_stores.h"
#include "QelTestModule/engine/testing/engine_client.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/serial_frame.h"
#include "platform/testing/test_root.h"
#include "simulator/serial/serial_dispenser.h"
#include "simulator/serial/terminal_link.h"

namespace {

using Trouble = SerialLine::Trouble;

struct Port {
  Port() { CTmDataModel::ReleaseInstance(); }

  TestRoot root;
  SerialDispenser dispenser{SerialDispenser::Model::Ruskel};
  std::optional<TerminalLink> link{std::in_place, root / "usb", dispenser.line().path()};
};

struct SerialUnit : Port, EngineClient, testing::Test {
  static CQelFandor_DataStore& store() { return *CQelFandor_DataStore::GetInstance(); }

  bool ask(Byte command, std::vector<Byte> data = {}) {
    std::ranges::copy(serialFrame(command, data), store().findCommand('A', command, 0)->bytes().begin());
    return send({'A', command, data.empty() ? Byte{0} : data[0]});
  }
};

TEST_F(SerialUnit, ItsAnswersLieInTheStore) {
  ASSERT_TRUE(connect(0, "Ruskel")) << shown;
  EXPECT_TRUE(ask('V'));
  EXPECT_TRUE(until(WM_TM_MAIN_SEND) && until(WM_TM_MAIN_RECV));
  EXPECT_EQ(store().get<Fandor_RECV_READ_VERSION>().head.length, 19);
  EXPECT_TRUE(ask('T', {'D'}));
  EXPECT_EQ(store().get<Ruskel_RECV_TEST_MODE_DOUBLE_SENSOR1>().command, 'O');
  EXPECT_EQ(store().get<Fandor_RECV_TEST_MODE_DOUBLE_SENSOR1>().command, 0);
  EXPECT_TRUE(ask('T', {'L'}));
  EXPECT_EQ(store().get<Fandor_RECV_TEST_MODE_SENSOR_LOG>().data.at(12), 35) << "as the log has converted it";
  EXPECT_EQ(engine.GetLastStatusCode() + engine.GetLastErrorCode().size(), 0u);
  EXPECT_FALSE(send({'A', 'Z'}));

  EXPECT_EQ(store().SaveSendData(), 1);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root / "SaveData"), {}), 9);
  clear(store().get<Fandor_SEND_TEST_MODE>());
  EXPECT_EQ(store().LoadSendData(), 1);
  EXPECT_EQ(store().get<Fandor_SEND_TEST_MODE>().data[0], 'L');
}

// Their 'D' pays out.
TEST_F(SerialUnit, NoOperationSendsToIt) {
  replaceFile(root / "firmware", "FIRMWARE");
  for (const std::string model : {"Ruskel", "Fandor"}) {
    ASSERT_TRUE(connect(0, model));
    EXPECT_EQ(engine.VersionRead(1), 0);
    EXPECT_EQ(hexText(bytesOf(store().get<Fandor_SEND_READ_VERSION>())),
              model == "Fandor" ? "020100560354" : "000000000000");
    EXPECT_EQ(
        engine.GetVersionString(1, 0) + engine.GetVersionString("MAIN", "EPAP", "") + engine.GetDataFromEEPROM(3, 1),
        "");
    EXPECT_EQ(engine.DownloadBin(root / "firmware", "MAIN", "EPAP"), kDownloadRefused);
    engine.SetReadyForWriteEEPROM();
    EXPECT_EQ(engine.ReadEEPROM() + engine.WriteEEPROM() + engine.DeleteDBonBC(1) + engine.InquiryDatabase(1), 0);
    EXPECT_EQ(engine.Finalize(), 1);
  }
  EXPECT_EQ(hexText(dispenser.line().received()), "");
}

TEST_F(SerialUnit, ARefusalOrALateAnswerPassesForNone) {
  ASSERT_TRUE(connect(0, "Ruskel"));
  dispenser.line().trouble(Trouble::Nak);
  EXPECT_FALSE(ask('V'));
  EXPECT_TRUE(until(WM_TM_COMM_STATE));
  EXPECT_EQ(engine.failureOf(1), "error 11 of the serial line");

  // The first answer comes while the engine waits for the second, which is refused.
  dispenser.line().trouble(Trouble::Busy, SerialLine::kAlways);
  engine.waits.answer = milliseconds(100);
  EXPECT_FALSE(ask('I', {0}));
  EXPECT_TRUE(until(WM_TM_COMM_STATE) && becomes([&] { return dispenser.line().commands() == "I"; }));
  engine.waits = {};
  const std::jthread later([&] {
    std::this_thread::sleep_for(milliseconds(50));
    dispenser.line().trouble(Trouble::Nak);
  });
  EXPECT_FALSE(ask('V'));
  EXPECT_TRUE(until(WM_TM_MAIN_RECV) && until(WM_TM_COMM_STATE));
  EXPECT_EQ(count(WM_TM_MAIN_MESSAGE) + count(WM_TM_COMM_STATE), 0);
  EXPECT_TRUE(ask('V'));
}

TEST_F(SerialUnit, RoundsLeaveNothingBehindAndAMissingPortIsNoFailure) {
  const auto entries = [](const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), {});
  };
  ASSERT_TRUE(connect(0, "Ruskel") && engine.Finalize());
  const auto threads = entries("/proc/self/task"), descriptors = entries("/proc/self/fd");
  for (int i = 0; i < 100; ++i) ASSERT_TRUE(connect(0, "Ruskel") && engine.Finalize()) << i;
  EXPECT_TRUE(becomes([&] { return entries("/proc/self/task") <= threads; }));
  EXPECT_EQ(entries("/proc/self/fd"), descriptors);

  link.reset();
  EXPECT_TRUE(initialize(0, "Ruskel"));
  EXPECT_TRUE(becomes([&] { return engine.failureOf(1).starts_with("error 12"); }));
  EXPECT_EQ(engine.IsConnected(1), 0);
}

}  // namespace
