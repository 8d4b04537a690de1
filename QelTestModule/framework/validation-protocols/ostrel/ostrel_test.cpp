#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_data.h"
#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_module.h"

namespace {

using namespace std::literals;
using OstrelUploads = Uploads<CQelOstrel_Log>;

const std::string kImages = "Ostrel/2024/03/05/SN1_BCImage/060708/Ostrel_IM_20240305060708_";
const std::string kHead = "QL\0\4\0\2\1\x8\0\0\0\0"s;

// Two pictures of 4 x 2 pixels, each with 24 bytes behind it.
Frame pictures(std::uint32_t firstParts, Byte planes = 1) {
  return pattern(512 + firstParts + 2 * 32,
                 {{9, 1, 2}, {18, 4, firstParts}, {26, 2, 0x0400}, {28, 2, 0x0200}, {30, 1, planes}, {31, 1, 8}});
}

TEST(Ostrel, Records) {
  CQelOstrel_Data store;
  int commands = commandSizes(store, {{"DFUV"}}).total, answers = 0;
  for (const Byte type : {0x81, 0x82, 0x83, 0x84, 0x85, 0x88, 0x89, 0x8A}) {
    commands += commandSizes(store, {{"C", type}}).total;
    answers += answerSizes(store, {{"C", type}}).total;
  }
  EXPECT_EQ(commands, 596);
  EXPECT_EQ(answers, 5120);
  EXPECT_EQ(taken(store, 'V', 0, Frame(3000)), 133);
  EXPECT_EQ(taken(store, 'V', 0, pattern(3000, {{115, 1, 255}})), 133 + 3 * 255);
  EXPECT_EQ(taken(store, 'V', 0x10, Frame(3000)), 2032);
  EXPECT_EQ(taken(store, 'F', 0x22, pattern(600, {{9, 1, 0}})), 512);
  EXPECT_EQ(taken(store, 'F', 0x22, pictures(6, 255)), -1);
  expectCommandsComeBack(store);
  expectAnyFrame(store, 9, {0, 1, 20, 511, 512, 513, 600, 50'000});
}

TEST_F(OstrelUploads, AnyFrame) { anyFrame(*this, "F1", 9, {0x21, 0x22, 0x23, 0x24, 0x25}); }

TEST_F(OstrelUploads, EachPictureHasItsFile) {
  const auto frame = pictures(6), bare = pictures(0);
  receive('F', 0x22, pictures(6, 255));
  receive('F', 0x23, pictures(0, 0), 7);  // neither part
  EXPECT_TRUE(files().empty());
  receive('F', 0x22, frame);
  receive('F', 0x23, bare, 7);
  EXPECT_EQ(logged(), 512);
  EXPECT_EQ(files(), (std::vector{kImages + "001.sjd", kImages + "002.sjd", kImages + "007.sjd"}));
  EXPECT_EQ(content(kImages + "001.sjd"), part(frame, 512, 3) + kHead + part(frame, 518, 8));
  EXPECT_EQ(content(kImages + "002.sjd"), part(frame, 515, 3) + kHead + part(frame, 550, 8));
  EXPECT_EQ(content(kImages + "007.sjd"), kHead + part(bare, 512, 8));
  EXPECT_EQ(log.GetSaveImageFile().size(), 3u);
  EXPECT_EQ(log.GetSaveImagePath(), (root / "EP" / kImages).parent_path());
}

TEST_F(OstrelUploads, BackupIsKeptApart) {
  log.SetBackupUploadTime(localTime(2025, 1, 2, 3, 4, 5));
  const std::string file = "Ostrel/2025/01/02/SN1_BackupData/Ostrel_BD_20250102030405.backup";
  const auto frame = pattern(700, {{6, 3, 600}});
  receive('F', 0x25, Frame(9));
  EXPECT_EQ(log.GetBackupDataFile(), "") << "nothing came";
  expectFiles({{'F', 0x25, frame, file, part(frame, 9, 600)}});
  receive('F', 0x25, Frame(9));
  receive('F', 0x25, pattern(100, {{6, 3, 600}}));
  EXPECT_EQ(content(file).size(), 600u) << "an empty or cut answer leaves it";
  EXPECT_EQ(log.GetBackupDataFile(), root / "EP" / file);
  EXPECT_TRUE(log.GetSaveImageFile().empty());
  EXPECT_EQ(log.GetSaveImagePath(), "");
  EXPECT_EQ(log.LogRecvBulk('C', 0, nullptr, frame.data(), 15), -1);
}

}  // namespace
