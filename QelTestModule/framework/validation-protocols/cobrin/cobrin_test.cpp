#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_data.h"
#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_module.h"
#include "platform/message_window.h"

namespace {

constexpr std::string_view kCodes = "ABCDEFGHIJKLMNPQRSTUVWXYZae";

struct Cobrin : testing::Test {
  std::unique_ptr<CQelCobrin_Data> store = std::make_unique<CQelCobrin_Data>();
};

struct CobrinUploads : Uploads<CQelCobrin_Log> {
  CobrinUploads() { startAs("Bazlet"); }
  void startAs(const char* word) {
    EXPECT_EQ(log.Initialize(word, "SN1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF), 0);
  }
};

const std::string kDay = "Bazlet/2024/03/05/SN1_";
const std::string kImages = kDay + "BCImage/060708/Cobrin_IM_20240305060708_";

Frame picture(std::size_t size, std::uint32_t image = 0, std::uint32_t block = 0, Byte status = 'O') {
  return pattern(size, {{2, 1, 7}, {12, 1, status}, {22, 4, image}, {26, 4, block}, {38, 2, 300}});
}
Frame following(std::size_t size, std::uint32_t length) { return pattern(size, {{6, 3, length}, {12, 1, 'O'}}); }
Frame unitLog() { return pattern(700, {{3, 3, 600}, {12, 1, 'O'}}); }

TEST_F(Cobrin, Records) {
  EXPECT_EQ(commandSizes(*store, {{kCodes}}).total, 317);
  EXPECT_EQ(answerSizes(*store, {{kCodes}}).total, 73'464);
  expectCommandsComeBack(*store);
  expectAnyFrame(*store, 12, {0, 1, 20, 511, 512, 513, 600, 50'000});
}

TEST_F(Cobrin, AnswersAreAsLongAsTheyTell) {
  const struct {
    Byte code, type;
    Frame frame;
    int size;
  } cases[] = {
      {'I', 0, following(100'000, 87'167), 61'968},
      {'I', 0, following(100'000, 87'168), 87'184},
      {'Z', 0, following(100, 8), 17},
      {'P', 0, pattern(200, {{17, 4, 2}}), 21 + 2 * 36},
      {'V', 0, pattern(200, {{12, 1, 'O'}, {17, 4, 2}, {21, 4, 5}}), 25 + 2 * 32},
      {'H', 1, pattern(2000, {{1, 2, 1}, {12, 1, 'O'}}), 1032},
      {'H', 1, pattern(2000, {{1, 2, 0x101}, {12, 1, 'O'}}), 512},
      {'O', 0, unitLog(), 600},
      {'O', 0, pattern(700, {{3, 3, 100}}), -1},
      {'F', 7, unitLog(), 0},
  };
  for (const auto& [code, type, frame, size] : cases) EXPECT_EQ(taken(*store, code, type, frame), size) << code;
}

TEST_F(Cobrin, GathersSensorChecks) {
  const auto first = pattern(50, {{1, 1, 0}, {12, 1, 'a'}}), last = pattern(50, {{1, 1, 3}, {12, 1, 'd'}});
  EXPECT_EQ(taken(*store, 'e', 0, first), 22);
  EXPECT_EQ(taken(*store, 'e', 0, last), 46);
  EXPECT_EQ(textOf(bytesOf(store->verifyResult())),
            std::string("a\0\0d", 4) + part(first, 16, 6) + std::string(24, '\0') + part(last, 16, 30));
}

TEST_F(Cobrin, TellsTheMainWindowOfANote) {
  std::vector<std::uint32_t> messages;
  const MessageWindow window([&](const Message& message) { return messages.push_back(message.number), 0; });
  taken(*store, 'F', 3, picture(600));
  taken(*store, 'F', 3, picture(600, 100));  // cut
  taken(*store, 'F', 4, picture(600));
  taken(*store, 'H', 3, picture(600));
  message_loop::handleWaiting();
  EXPECT_EQ(messages, std::vector{2055u});
}

TEST_F(Cobrin, SavesMeasurementsButNoUploads) {
  const auto frame = following(87'184, 87'168);
  ASSERT_GT(taken(*store, 'I', 0, frame), 0);
  ASSERT_GT(taken(*store, 'F', 3, picture(600, 50)), 0);
  Frame saved(frame.size());
  CSerializer to(saved.data(), static_cast<int>(saved.size()));
  for (const Byte code : {'D', 'F', 'H', 'L', 'O', 'I'}) EXPECT_TRUE(store->Parse_Recv(&to, 'A', code, 3)) << code;
  EXPECT_TRUE(saved == frame);
}

TEST_F(CobrinUploads, AnyFrame) { anyFrame(*this, "FHLZ1", 12); }

TEST_F(CobrinUploads, EachKindHasItsNameAndBytes) {
  const auto note = picture(512 + 100 + 2000, 100, 1000), shortBlocks = picture(512 + 100 + 600, 100, 300);
  const auto list = picture(512 + 41'216 + 30'000), cheques = picture(512 + 164'096 + 50);
  const std::string bcd = part(note, 512, 100 + 624) + part(note, 1612, 624);
  const std::string gbm = part(note, 512, 100 + 880) + part(note, 1612, 880);
  const std::string serials = kDay + "BCSerialNumberImage/060708/Cobrin_060708", logs = kDay + "BCLog/091011/Cobrin_";
  expectFiles({
      {'F', 4, list, serials + ".gbs", part(list, 512, 41'216)},
      {'F', 3, note, kImages + "007.bcd", bcd},
      {'F', 0x13, shortBlocks, kImages + "007.bcd", part(shortBlocks, 512, 100)},
      {'F', 5, note, kImages + "007.gbm", gbm},
      {'H', 3, note, kImages + "300.bcd", bcd},
      {'H', 5, note, kImages + "007.gbm", gbm},
      {'F', 6, list, serials + ".gbs", part(list, 512, 41'216)},
      {'F', 9, cheques, serials + ".cid", part(cheques, 512, 164'096)},
      {'H', 4, list, serials + ".gbs", part(list, 512, 41'216)},
      {'H', 6, list, serials + ".gbs", part(list, 512, 41'216)},
      {'H', 9, cheques, serials + ".cid", part(cheques, 512, 164'096)},
      {'L', 0, unitLog(), logs + "TR_20240305091011.log", part(unitLog(), 512, 88)},
      {'L', 1, unitLog(), logs + "SS_20240305091011.log", part(unitLog(), 512, 88)},
      {'L', 2, unitLog(), logs + "EC_20240305091011.log", part(unitLog(), 512, 88)},
  });
  EXPECT_TRUE(log.GetImageUploadPath().ends_with("_BCImage/060708")) << "that of 'F' 5";
  for (const auto& [code, size] : {std::pair('I', 512), {'O', 512}, {'J', 700}, {'F', 700}}) {
    receive(static_cast<Byte>(code), 1, unitLog());
    EXPECT_EQ(logged(), size) << code;
  }
}

TEST_F(CobrinUploads, RefusalLeavesTheFile) {
  receive('F', 3, picture(700, 100));
  receive('F', 3, picture(700, 100, 0, 'N'));
  EXPECT_EQ(content(kImages + "007.bcd").size(), 100u);
  EXPECT_TRUE(toolkitLog().ends_with("IMAGE UPLOAD: Image 개별 Upload: No data\r\n"));
}

TEST_F(CobrinUploads, CallersFolderHoldsUntilANewLogTime) {
  log.SetEachPath((root / "EP/mine").native());
  log.SetImageUploadTime(localTime(2024, 3, 5, 6, 7, 8));
  receive('F', 3, picture(700, 100));
  receive('L', 0, unitLog());
  log.SetLogUploadTime(1);
  receive('F', 3, picture(700, 100));
  EXPECT_EQ(files(), (std::vector<std::string>{kImages + "007.bcd", kDay + "BCLog/091011/Cobrin_TR_20240305091011.log",
                                               "mine/Cobrin_IM_20240305060708_007.bcd"}));
}

TEST_F(CobrinUploads, EmptyDumpTakesNoNumber) {
  log.SetMemoryDumpTime(localTime(2024, 3, 5, 6, 7, 8));
  receive('Z', 0, following(100, 7));
  const auto dump = following(100, 10);
  expectFiles({{'Z', 0, dump, kDay + "MemoryDump/060708/Cobrin_MD_20240305_060708_000.log", part(dump, 16, 3)}});
}

TEST_F(CobrinUploads, ModelWordStaysInside) {
  startAs("../x");
  receive('F', 3, picture(700, 100));
  EXPECT_EQ(files().size(), 1u);
}

}  // namespace
