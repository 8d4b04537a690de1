#include <gtest/gtest.h>

#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_data.h"
#include "QelTestModule/framework/testing/model_checks.h"

namespace {

struct Zendar : testing::Test {
  std::unique_ptr<CQelZendar_Data> store = std::make_unique<CQelZendar_Data>();

  int sent(Byte group, Byte code, Byte subCode) {
    CCountingSerializer counter;
    EXPECT_TRUE(store->Parse_Send(&counter, group, code, subCode, 0));
    return counter.GetSerializedBytes();
  }
  int receive(Byte code, Byte subCode, std::vector<Byte> frame, int following = 0) {
    if (frame.size() >= 7) putNumber(frame, 4, 3, static_cast<std::uint32_t>(following));
    CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
    return store->Parse_Recv(&from, 'A', code, subCode);
  }
};

TEST_F(Zendar, KeysAndSizes) {
  int total = 0, records = 0;
  for (const auto& row : store->commands()) {
    if (row.group != 'A') continue;
    total += sent('A', static_cast<Byte>(row.code), row.types.empty() ? 0 : row.types[0]);
    ++records;
  }
  EXPECT_EQ(records, 33);
  EXPECT_EQ(total, 1311);

  const struct {
    Byte group, code, subCode;
    int sent, taken;
  } cases[] = {
      {'A', 'L', 0x40, 30, 354}, {'A', 'L', 0x10, 16, 354}, {'A', '9', 0x30, 0, 0},
      {'A', 'Z', 0, 16, 100},    {'A', 0xC1, 0, 76, 100},   {'F', '9', 0, 8, 120},
      {'B', 0, 0, 0, 3},         {'P', 0, 0, 0, 80},        {'Q', 0, 0, 8, 3},
  };
  for (const auto& row : cases) {
    EXPECT_EQ(sent(row.group, row.code, row.subCode), row.sent) << row.group << row.code;
    EXPECT_EQ(taken(*store, row.code, row.subCode, std::vector<Byte>(200'000), row.group), row.taken)
        << row.group << row.code;
  }
}

TEST_F(Zendar, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Zendar, AnyFrame) { expectAnyFrame(*store, 8, {0, 1, 20, 511, 512, 513, 600, 50'000}); }

TEST_F(Zendar, ShortAnswersTellTheirStatus) {
  std::vector<Byte> frame(20);
  frame[8] = 'E', frame[9] = '7';
  EXPECT_FALSE(receive('1', 0, frame));
  const auto* answer = store->findAnswer('A', '1', 0);
  EXPECT_EQ(answer->at(8), 'E');
  EXPECT_EQ(answer->at(9), '7');
  EXPECT_EQ(answer->at(20), 0);
}

TEST_F(Zendar, DataEndsWithTheLength) {
  EXPECT_TRUE(receive('M', 0x30, std::vector<Byte>(132 + 3 * 8), 132 + 5 * 8 - 7));
  EXPECT_EQ(store->get<Zendar_RECV_DISPENSE_LOG_HALL>().samples.size(), 3u) << "as many as came";
  EXPECT_TRUE(receive('M', 0x40, std::vector<Byte>(1200), 1093));
  EXPECT_EQ(store->get<Zendar_RECV_DISPENSE_LOG_TRACELOG>().data.size(), 1000u);
  EXPECT_FALSE(receive('M', 0x40, std::vector<Byte>(1000), 1093));
}

}  // namespace
