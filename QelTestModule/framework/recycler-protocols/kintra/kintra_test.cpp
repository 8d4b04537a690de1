#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols/kintra/kintra_data.h"
#include "QelTestModule/framework/recycler-protocols/lumeth/lumeth_data.h"
#include "QelTestModule/framework/recycler-protocols/testing/answers.h"
#include "QelTestModule/framework/testing/model_checks.h"

namespace {

constexpr int kPlain = 28'265, kWithRc7Lists = 28'267, kSystem = 26'170;

struct Kintra : testing::Test {
  int generic() { return taken(store, '0', 0, frameOf(30'000)); }

  CQelKintra_Data store;
};

TEST_F(Kintra, OnlyAGoodSystemAnswerTellsOfTheRc7Interface) {
  EXPECT_EQ(generic(), kPlain);
  EXPECT_EQ(taken(store, 'V', 0, frameOf(kSystem - 1, {{8, 'O'}, {168, 0x02}})), -1);
  EXPECT_EQ(taken(store, 'V', 0, frameOf(kSystem, {{0, 0xEE}, {8, 'O'}, {168, 0x02}})), kSystem);
  EXPECT_EQ(generic(), kPlain);
  taken(store, 'V', 0, frameOf(kSystem, {{8, 'O'}, {168, 0x02}}));
  taken(store, 'V', 0, frameOf(kSystem, {{8, 'N'}}));
  EXPECT_EQ(generic(), kWithRc7Lists);
  taken(store, 'V', 0, frameOf(kSystem, {{8, 'O'}, {168, 0xFD}}));
  EXPECT_EQ(generic(), kPlain);
}

TEST_F(Kintra, ASelectorHoldsAlsoWhenTheReadFails) {
  CDeSerializer nothing;
  EXPECT_EQ(store.Parse_Recv(&nothing, 'A', '0', 0, 2), 0);
  EXPECT_EQ(store.Parse_Recv(&nothing, 'A', '0', 0, 3), 0);
  EXPECT_EQ(generic(), kWithRc7Lists);
  EXPECT_EQ(store.Parse_Send(&nothing, 'A', '0', 0, 1), 0);
  EXPECT_EQ(generic(), kPlain);
}

TEST_F(Kintra, TheOperationLogHasMoreBlocksWithTheRc7Interface) {
  const struct {
    Byte type;
    int plain, more;
  } cases[] = {{1, 32'156, 304}, {2, 144, 0},   {3, 396, 36}, {4, 3020, 68}, {5, 9540, 0}, {6, 920, 80},
               {7, 6644, 100},   {8, 7756, 16}, {9, 3708, 4}, {10, 28, 0},   {11, 0, 0}};
  for (const auto& [type, plain, more] : cases) {
    store.setLayout(kWithoutRc7);
    EXPECT_EQ(taken(store, 'M', type, frameOf(40'000)), 36 + plain) << int{type};
    store.setLayout(kWithRc7);
    EXPECT_EQ(taken(store, 'M', type, frameOf(40'000)), 36 + plain + more) << int{type};
  }
}

TEST_F(Kintra, TheSettingsTellThemselvesHowManyListsTheyHave) {
  store.setLayout(kWithRc7);
  EXPECT_EQ(commandSizes(store, {{"W"}}).total, 873);
  store.get<Kintra_SEND_INIT_SET>().initSet.hasNineLists = 1;
  EXPECT_EQ(commandSizes(store, {{"W"}}).total, 875);
  EXPECT_EQ(taken(store, 'W', 0, frameOf(1000, {{36 + 812, 1}})), 36 + 854);
  CQelLumeth_Data lumeth;
  EXPECT_EQ(taken(lumeth, 'W', 0, frameOf(1000, {{36 + 812, 1}})), 36 + 852);
}

TEST_F(Kintra, ALogIsAsLongAsTheHeadTells) {
  const std::pair<std::uint32_t, int> cases[] = {{20, 0}, {29, 0}, {30, 1}, {0x1F0000, 1'572'864}};
  for (const auto& [told, size] : cases) {
    auto frame = frameOf(0x200000);
    putNumber(frame, 4, 3, told);
    EXPECT_EQ(taken(store, 'L', 0, frame), 36 + size) << told;
  }
}

TEST_F(Kintra, AClearedSensorBlockIsNotAllZero) {
  EXPECT_EQ(taken(store, '0', 0, frameOf(36)), -1);
  EXPECT_EQ((*store.GetSensorData('A', '0', 0))[49], 0x80);
  EXPECT_EQ((*store.GetSensorData('P', 0, 0))[49], 0);
}

}  // namespace
