#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_data.h"
#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_module.h"

namespace {

using NadrinUploads = Uploads<CQelNadrin_Log>;

TEST(Nadrin, Records) {
  CQelNadrin_Data store;
  EXPECT_EQ(commandSizes(store, {{"DFHJL"}}).total, 64);
  EXPECT_EQ(answerSizes(store, {{"DFHJ"}}).total, 2576);
  EXPECT_EQ(taken(store, 'H', 1, Frame(512)), -1);
  EXPECT_EQ(taken(store, 'F', 0x13, Frame(600)), 0);
  expectCommandsComeBack(store);
  expectAnyFrame(store, 12, {0, 1, 20, 511, 512, 513, 600, 50'000});
}

TEST_F(NadrinUploads, AnyFrame) { anyFrame(*this, "FHL1", 12); }

TEST_F(NadrinUploads, EachKindHasItsNameAndBytesWhateverTheStatus) {
  const auto refused = [](std::size_t size) {
    return pattern(size, {{2, 1, 7}, {3, 3, 600}, {12, 1, 'N'}, {38, 2, 300}});
  };
  const auto note = refused(512 + 313'480 + 50), list = refused(512 + 41'216), full = refused(846'216);
  const std::string day = "Nadrin/2024/03/05/SN1_", images = day + "BCImage/060708/Nadrin_IM_20240305060708_";
  expectFiles({
      {'F', 3, note, images + "007.gbc", part(note, 512, 313'480)},
      {'F', 4, list, day + "BCSerialNumberImage/060708/Nadrin_060708.gbs", part(list, 512, 41'216)},
      {'F', 5, full, images + "007.gbm", part(full, 512, 845'704)},
      {'H', 3, note, images + "300.gbc", part(note, 512, 313'480)},
      {'L', 0, list, day + "BCLog/091011/Nadrin_TR_20240305091011.log", part(list, 512, 88)},
      {'L', 1, list, day + "BCLog/091011/Nadrin_SS_20240305091011.log", part(list, 512, 88)},
      {'L', 2, list, day + "BCLog/091011/Nadrin_EC_20240305091011.log", part(list, 512, 88)},
  });
  receive('H', 4, list);
  EXPECT_EQ(logged(), 512);
  EXPECT_EQ(files().size(), 1u);
  EXPECT_EQ(toolkitLog(), "");
}

}  // namespace
