#include "QelTestModule/framework/testing/joiner_stand_in.h"
#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/framework/validation-protocols/yandro/yandro_data.h"
#include "QelTestModule/framework/validation-protocols/yandro/yandro_module.h"

namespace {

const std::string kFolder = "Yandro/2024/03/05/SN1_BCImage/060708/";
const std::string kFine = kFolder + "200dpi/Yandro_IM_20240305060708_";

// By the order of their sizes.
enum Plane { WhiteFront, WhiteBack, IRFront, IRBack, RedFront, RedBack, GreenFront, GreenBack, BlueFront, BlueBack };

// Note 7 and those behind it, each with a first block of 4 bytes. Planes have 3 bytes, or the size that is told.
Frame planes(std::size_t size, std::initializer_list<std::pair<Plane, std::uint32_t>> told = {}, Byte notes = 1) {
  Frame frame = pattern(size, {{21, 1, 7}, {24, 1, notes}, {37, 4, 4}});
  for (std::size_t i = 0; i < 16; ++i) putNumber(frame, 95 + 4 * i, 4, 3);
  for (const auto& [plane, bytes] : told) putNumber(frame, 95 + 4 * std::size_t(plane), 4, bytes);
  return frame;
}

struct YandroUploads : Uploads<CQelYandro_Log> {
  std::string joined(const std::string& side) {
    std::string line = "init\njoin";
    for (const auto* plane : {"Red_", "Green_", "Blue_", "Color_"})
      line += " " + (root / "EP" / kFine).native() + "7_" + plane + side + ".jpg";
    return line + "\nclose\n";
  }
};

TEST(Yandro, Records) {
  CQelYandro_Data store;
  EXPECT_EQ(commandSizes(store, {{"DFUVWX"}}).total, 1578);
  EXPECT_EQ(answerSizes(store, {{"DFUVWX", 0x21}}).total, 8791);
  EXPECT_EQ(taken(store, 'F', 0x22, Frame(600)), 512);
  EXPECT_EQ(taken(store, 'F', 0x22, pattern(600, {{24, 1, 1}, {37, 4, 3}, {41, 4, 0}})), -1) << "a note of no bytes";
  EXPECT_EQ(taken(store, 'F', 0x30, Frame(2'100'000)), 2'097'664);
  expectCommandsComeBack(store);
  expectAnyFrame(store, 10, {0, 1, 20, 511, 512, 513, 600, 50'000});
}

TEST_F(YandroUploads, AnyFrame) { anyFrame(*this, "FX1", 10, {0x21, 0x22, 0x23, 0x25, 0x26, 0x30, 0x31}); }

TEST_F(YandroUploads, NotesAt50Dpi) {
  const auto frame = pattern(522, {{21, 1, 12}, {24, 1, 2}, {37, 4, 3}, {41, 4, 2}});
  const std::string name = kFolder + "50dpi/Yandro_IM_20240305060708_";
  expectFiles({{'F', 0x23, frame, name + "12.cbc", part(frame, 512, 3) + part(frame, 518, 2)}});
  receive('F', 0x23, pattern(522, {{21, 1, 12}, {24, 1, 0}}));
  receive('F', 0x22, frame);
  EXPECT_EQ(content(name + "12.cbc").size(), 5u) << "an answer without a picture leaves it";
  EXPECT_EQ(content(name + "1.cbc"), part(frame, 512, 3) + part(frame, 518, 2));
  EXPECT_EQ(content(name + "2.cbc"), part(frame, 515, 3) + part(frame, 520, 2));
  EXPECT_EQ(log.GetSaveImageFile_50DPI().size(), 3u);
  EXPECT_EQ(log.GetSaveImagePath_50DPI(), root / "EP" / kFolder / "50dpi");
  EXPECT_EQ(log.GetSaveImagePath_200DPI(), "");
}

TEST_F(YandroUploads, EachPlaneOfEachNoteHasItsFile) {
  const auto frame = planes(512 + 8 + 2 * 48, {}, 2);
  receive('F', 0x26, frame);
  std::size_t place = 520;
  for (const auto* note : {"7_", "8_"}) {
    for (const auto& name :
         split("White_Front White_Back Red_Front Green_Front Blue_Front IR_Front Red_Back Green_Back "
               "Blue_Back IR_Back Yellow_Front Yellow_Back IRT_Front IRT_Back UV_Front UV_Back",
               " ")) {
      EXPECT_EQ(content(kFine + note + name + ".jpg"), part(frame, place, 3)) << note << name;
      place += 3;
    }
  }
  EXPECT_EQ(log.GetSaveImageFile_200DPI().size(), 32u);
  EXPECT_TRUE(log.GetSaveImageFile_50DPI().empty());
}

TEST_F(YandroUploads, PlaneThatIsNotSentShiftsNoName) {
  for (const std::uint32_t size : {0, 1'677'722}) {
    const auto frame = planes(600, {{IRFront, size}, {RedBack, 5}});
    receive('F', 0x25, frame);
    EXPECT_EQ(content(kFine + "7_IR_Front.jpg"), "missing");
    EXPECT_EQ(content(kFine + "7_Red_Back.jpg"), part(frame, 516 + 5 * 3, 5));
  }
}

TEST_F(YandroUploads, JoinsOnlyPlanesOfThisAnswer) {
  const JoinerStandIn joiner;
  receive('F', 0x25, planes(516 + 4 * 3 + 2));  // cut in the blue plane of the front
  EXPECT_EQ(files().size(), 4u);
  EXPECT_EQ(joiner.calls(), "");
  receive('F', 0x25, planes(600));
  receive('F', 0x25, planes(600, {{RedFront, 0}}));
  EXPECT_EQ(joiner.calls(), joined("Front") + joined("Back") + joined("Back"));
}

TEST_F(YandroUploads, EncoderTableIsOfThePresentTime) {
  Frame frame(4096);
  frame[10] = 'O';
  putNumber(frame, 24, 2, 7);
  putNumber(frame, 4022, 2, 0xFFFF);
  receive('X', 0, frame);
  EXPECT_EQ(logged(), 4096);
  ASSERT_EQ(files().size(), 1u);
  EXPECT_FALSE(files()[0].starts_with("Yandro/2024/"));
  EXPECT_EQ(std::filesystem::path(files()[0]).parent_path().filename(), "SN1_EncoderVerify");
  const auto table = content(files()[0]);
  EXPECT_EQ(table.size(), 2 * (1999 * 2 + 7u));
  EXPECT_EQ(hexText(bytesOf(table.substr(0, 4) + table.substr(table.size() - 6))), "37002c0035002c000a00");

  std::filesystem::remove_all(root / "EP");
  frame[10] = 'N';
  receive('X', 0, frame);
  EXPECT_TRUE(files().empty()) << "refused";
}

TEST_F(YandroUploads, FramesInASingleFile) {
  ASSERT_EQ(log.Initialize("SN2", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF, 1), 0);
  const Frame frame(600);
  EXPECT_EQ(log.LogSendBulk('B', 0, nullptr, frame.data(), 600), -1);
  EXPECT_EQ(log.LogRecvBulk('B', 0, nullptr, frame.data(), 600), -1);
  log.LogSendCtrl('P', 0, nullptr, frame.data(), 8);
  log.LogSendBulk('A', 'D', nullptr, frame.data(), 600);
  for (const Byte type : {0x30, 0x31, 0x24}) receive('F', type, frame);

  const std::filesystem::directory_iterator day(root / "log");
  const auto text = readFile(day->path() / "Yandro_SN2.log").value_or("");
  EXPECT_EQ(text, frameLog());
  for (const auto* line :
       {"A0 CONTROL SEND 8 bytes, head 64", "A0 BULK SEND 600 bytes, head 44", "B0 BULK RECEIVE 600 bytes, head 512",
        "D0 BULK RECEIVE 600 bytes, head 512", "A0 BULK RECEIVE 600 bytes, head 44", "0010h: 00 00"})
    EXPECT_NE(text.find(line), text.npos) << line;
}

}  // namespace
