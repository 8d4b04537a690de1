#include "QelTestModule/framework/dispenser-protocols/fandor/fandor_data.h"
#include "QelTestModule/framework/dispenser-protocols/fandor/fandor_module.h"
#include "QelTestModule/framework/dispenser-protocols/testing/log_bench.h"
#include "platform/serial_frame.h"

namespace {

int read(CQelFandor_Data& store, const Frame& frame, Byte command, Byte subCommand = 0) {
  CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
  return store.Parse_Recv(&from, command, subCommand, kFandorRecords);
}

TEST(Fandor, RecordsHaveTheirSizes) {
  CQelFandor_Data store;
  EXPECT_EQ(commandSizes(store, {{"BCDIMPRSVWTU"}, {"U", 2}, {"U", 4}}).total, 1145);
  EXPECT_EQ(answerSizes(store, {{"BCDIMPRSVWU"}, {"T", 'D'}, {"T", 'E'}, {"T", 'R'}}).total, 2532);
  store.setLayout(kRuskelRecords);
  EXPECT_EQ(answerSizes(store, {{"BCDIMPRSVWU"}, {"T", 'B'}, {"T", 'D'}, {"T", 'E'}, {"T", 'R'}}).total, 2618);
  expectAnyFrame(store, 3, {0, 2, 6, 9, 63, 300, 70'000});
}

TEST(Fandor, AKeyWithoutARecordFailsForClientAndEngine) {
  CQelFandor_Data store;
  CCountingSerializer counter;
  EXPECT_EQ(store.Parse_Send(&counter, 'U', 3) + store.Parse_Send(&counter, 'Z', 0), 0);
  EXPECT_EQ(store.CommandStore::Parse_Send(&counter, 'A', 'Z', 0), 0);
  EXPECT_EQ(read(store, Frame(100), 'T', 'X') + read(store, Frame(100), 'Z'), 0);

  const Frame payout = serialFrame('D', Frame{1, 0, 0, 0});
  CDeSerializer saved(payout.data(), 10), sealed(payout.data(), 10);
  EXPECT_EQ(store.Parse_Send(&sealed, 0xEE, 0), 0);
  EXPECT_EQ(store.Parse_Send(&saved, 'D', 0) + store.Parse_Send(&counter, 'C', 0), 2);
  EXPECT_EQ(hexText(bytesOf(store.get<Fandor_SEND_DISPENSE>())), "02050044010000000343");
}

TEST(Fandor, AnswersOfChangingLength) {
  CQelFandor_Data store;
  EXPECT_EQ(read(store, Frame(63, 7), 'W'), 1);
  EXPECT_EQ(read(store, Frame(9, 7), 'W'), 1);
  EXPECT_EQ(store.get<Fandor_RECV_WIPE_CS13>().frame.data[20], 0) << "no notes of the answer before";
  EXPECT_EQ(read(store, Frame(8), 'W'), 0);
  EXPECT_EQ(read(store, serialFrame('O', {}), 0xEE), 0);

  const Frame information = serialFrame('O', Frame(24, 7));
  EXPECT_EQ(read(store, information, 'T', 'B'), 1);
  const auto& record = store.get<Fandor_RECV_TEST_MODE_DISPENSE_SENSOR_INFO>();
  EXPECT_EQ(record.data.size(), 2u);
  EXPECT_EQ(hexText(bytesOf(record.tail)), hexText(std::span(information).last(2)));
}

TEST(Fandor, ASensorLogIsConvertedAndNamedAfterTheLastAnswer) {
  LogBench<CQelFandor_Log> bench;
  const auto receive = [&](Byte command, Byte subCommand, Frame frame) {
    const Byte head[3] = {subCommand};
    EXPECT_EQ(bench.log.LogRecv(command, head, frame.data(), static_cast<int>(frame.size())), 0);
    return frame;
  };
  receive('I', 0, serialFrame('E', bytesOf(std::string_view("12345"))));
  receive('T', 'D', serialFrame('O', Frame(80)));
  for (const auto& [sent, given] : {std::pair(10, 35), {-3, -7}, {INT32_MIN, 0x4000'0000}}) {
    Frame log = serialFrame('O', Frame(40));
    putNumber(log, 16, 4, static_cast<std::uint32_t>(sent));
    EXPECT_EQ(static_cast<std::int32_t>(numberAt(receive('T', 'L', log), 16, 4)), given);
  }
  EXPECT_EQ(bench.last("_Sensor.log"), "SEN BULK RECEIVE 100 bytes, I_12345");

  Frame boasting = serialFrame('O', Frame(24));
  putNumber(boasting, 1, 2, 0xFFFF);
  receive('T', 'L', boasting);
  EXPECT_EQ(bench.last("_Sensor.log"), "SEN BULK RECEIVE 44 bytes, I_12345");
  receive('T', 'L', serialFrame('O', Frame(5)));
  EXPECT_EQ(bench.last("_Comm.log"), "COM BULK RECEIVE 11 bytes");
}

TEST(Fandor, SettingsHaveDefaultsAndTwoAreOnlyRead) {
  CQelFandor_Config settings;
  expectSettingsComeBack(settings, 12);
  const TestRoot root;
  replaceFile(root / "a.ini", "[CONFIG]\nPORT_NUMBER=4\nDOWNLOAD_DELAY_TIME=9\nDOWNLOAD_DIALOG_CLOSE=0\n");
  const auto loaded = [&](const char* file) {
    settings.LoadIni(root / file);
    return std::tuple<int, int, int>(settings.PORT_NUMBER, settings.DOWNLOAD_DELAY_TIME,
                                     settings.DOWNLOAD_DIALOG_CLOSE);
  };
  EXPECT_EQ(loaded("a.ini"), std::tuple(4, 9, 0));
  EXPECT_EQ(loaded("none.ini"), std::tuple(1, 5, 1));
}

}  // namespace
