#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols/tazel/tazel_data.h"
#include "QelTestModule/framework/recycler-protocols/testing/answers.h"

namespace {

TEST(Tazel, TheLayoutIsAnArgumentOfOneCall) {
  CQelTazel_Data store;
  const struct {
    Byte selector;
    int full, shortened;
  } cases[] = {{0, 187, 155}, {1, 155, 155}, {2, 27, 27}};
  for (const auto& [selector, full, shortened] : cases) {
    store.m_pSendWithdrawal->body.selector = selector;
    CCountingSerializer inFull, ofDevice, single;
    EXPECT_TRUE(store.Parse_Send(&inFull, 'A', '7', 0, kTazelFull) && store.Parse_Send(&ofDevice, 'A', '7', 0) &&
                store.m_pSerializer->Serialize(&single, store.m_pSendWithdrawal, 5));
    EXPECT_EQ(inFull.GetSerializedBytes(), full);
    EXPECT_EQ(ofDevice.GetSerializedBytes(), shortened);
    EXPECT_EQ(single.GetSerializedBytes(), shortened);
  }
}

TEST(Tazel, TheShortLayoutLeavesOutTheFirstByteOfADenomination) {
  CQelTazel_Data store;
  const auto& settings = *store.m_pInitSetInfo;
  auto frame = frameOf(171, {{14, 'O'}, {73, 1}, {74, 9}, {75, 8}, {76, 7}, {138, 6}});
  EXPECT_EQ(taken(store, 'W', 0, {frame.begin(), frame.end() - 1}), -1);
  EXPECT_EQ(settings.count, 0) << "nothing is kept of a cut answer";
  ASSERT_EQ(taken(store, 'W', 0, frame), 171);
  EXPECT_EQ(hexText(settings.denoms[0].denom.code), "000908");
  EXPECT_EQ(settings.denoms[0].cassettes, 7);
  EXPECT_EQ(settings.more[0], 6);
  frame[14] = 'N', frame[73] = 0;
  ASSERT_EQ(taken(store, 'W', 0, frame), 171);
  EXPECT_EQ(settings.count, 1) << "nor of a refusal";

  Tazel_DENOM_INFO greater;
  greater.code[0] = 1;
  EXPECT_TRUE(settings.denoms[0].denom < greater && !(greater < settings.denoms[0].denom));
}

TEST(Tazel, ASystemAnswerKeepsSixDatabasesAndFindsItsFoot) {
  auto frame = frameOf(140, {{38, 'V'}, {139, 9}});
  for (Byte id = 1; id <= 9; ++id) {
    const auto block = frameOf(20 + 24, {{0, id}, {2, 16 + 24}});
    frame.insert(frame.end(), block.begin(), block.end());
  }
  frame.insert(frame.end(), {0x03, 0x5A});
  CQelTazel_Data store;
  ASSERT_EQ(taken(store, 'V', 0, frame), std::ssize(frame));
  const auto& answer = *store.m_pRecvSystemInquire;
  EXPECT_EQ(answer.databaseCount, 6);
  EXPECT_EQ(answer.databases.back().id, 6);
  EXPECT_EQ(answer.foot.check, 0x5A);
  const auto* row = store.findAnswer('A', 'V', 0);
  EXPECT_EQ(row->at(38), 0);
  EXPECT_EQ(row->at(45), 'V') << "in the record, behind the slot that no answer fills";
}

}  // namespace
