#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols/marsk/marsk_data.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_module.h"
#include "QelTestModule/framework/testing/model_checks.h"

namespace {

constexpr std::string_view kCodes = "012346789ABDEFGHIJKLMNPQRTUVWXZdt";

struct Marsk : testing::Test {
  std::unique_ptr<CQelMarsk_Data> store = std::make_unique<CQelMarsk_Data>();

  int receive(Byte code, const std::vector<Byte>& frame) {
    CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
    return store->Parse_Recv(&from, 'A', code, 0);
  }
  std::size_t placeOf(const void* part, Byte group, Byte code) {
    return static_cast<const Byte*>(part) - store->findAnswer(group, code, 0)->bytes().data();
  }
};

std::vector<Byte> systemAnswer(std::string_view version, std::size_t size) {
  std::vector<Byte> frame(size);
  frame[0] = 'V', frame[8] = 'O';
  std::ranges::copy(version, frame.begin() + 36);
  return frame;
}

TEST_F(Marsk, SizesOfAllFrames) {
  const auto commands = commandSizes(*store, {{kCodes}});
  EXPECT_EQ(commands.total, 4996) << commands.each;
  const auto answers = answerSizes(*store, {{"J", 2}, {"J", 3}, {kCodes}});
  EXPECT_EQ(answers.total, 802'751) << answers.each;
}

TEST_F(Marsk, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Marsk, AnyFrame) { expectAnyFrame(*store, 8, {0, 1, 20, 36, 511, 3800, 50'000}); }

TEST_F(Marsk, PartsOfAnswers) {
  const std::pair<Byte, std::size_t> sensors[] = {{'1', 255}, {'2', 263}, {'I', 511}, {'9', 527}, {'V', 11'203}};
  for (const auto& [code, place] : sensors) EXPECT_EQ(placeOf(store->GetSensorData('A', code, 0), 'A', code), place);
  EXPECT_EQ(placeOf(store->GetSensorData('P', 0, 0), 'P', 0), 3u);
  EXPECT_TRUE(store->GetBulkSendHead('A', 'D', 0));
  EXPECT_FALSE(store->GetBulkSendDataHead('A', 'D', 0));
  EXPECT_FALSE(store->GetBulkRecvDataHead('A', 'd', 0));
  EXPECT_TRUE(store->GetBulkRecvHead('A', 'X', 0));
  EXPECT_FALSE(store->GetBulkSendHead('A', 'X', 0));
  EXPECT_FALSE(store->GetBulkRecvDataCommon('A', 'X', 0));
  EXPECT_FALSE(store->GetBulkRecvHead('A', 'J', 4));
  EXPECT_FALSE(store->GetBulkRecvHead('P', 0, 0));
}

TEST_F(Marsk, StatusAndError) {
  std::vector<Byte> frame(34'501);
  frame[8] = 'N';
  std::ranges::copy(std::string_view("123456"), frame.begin() + 9);
  ASSERT_TRUE(receive('1', frame));
  EXPECT_EQ(store->GetStatusCode('A', '1', 0), 'N');
  EXPECT_EQ(store->GetErrorCode('A', '1', 0), "5123456");
  frame[8] = 'O';
  ASSERT_TRUE(receive('1', frame));
  EXPECT_EQ(store->GetErrorCode('A', '1', 0), "");
  frame[8] = 'N';
  frame.resize(12);
  EXPECT_FALSE(receive('1', frame));
  EXPECT_EQ(store->GetErrorCode('A', '1', 0), "5123");
}

TEST_F(Marsk, FirmwareDecidesTheLayout) {
  EXPECT_EQ(store->GetDenomCount(), 128u);
  EXPECT_FALSE(receive('1', std::vector<Byte>(14'437)));

  ASSERT_TRUE(receive('V', systemAnswer("V010600", 3785)));
  EXPECT_EQ(store->GetDenomCount(), 40u);
  EXPECT_EQ(commandSizes(*store, {{"W"}}).total, 925);
  for (const Byte code : {'0', '1'}) {  // with code lists for 128 and for 40
    EXPECT_TRUE(receive(code, std::vector<Byte>(14'437)));
    EXPECT_TRUE(receive(code, std::vector<Byte>(12'853)));
    EXPECT_FALSE(receive(code, std::vector<Byte>(12'852)));
  }

  auto enciphered = systemAnswer("V010601", 11'265);
  enciphered[0] = 0xEE;
  receive('V', enciphered);
  EXPECT_EQ(store->GetDenomCount(), 40u);
  EXPECT_FALSE(receive('V', systemAnswer("V010601", 5000)));
  auto refused = systemAnswer("V010601", 11'265);
  refused[8] = 'N';
  receive('V', refused);
  EXPECT_EQ(store->GetDenomCount(), 40u);

  CQelMarsk_Serializer writer;  // saved files don't follow the device
  CCountingSerializer counter;
  writer.Serialize(&counter, &store->get<Marsk_SEND_INIT_SET>());
  EXPECT_EQ(counter.GetSerializedBytes(), 2509);
  Marsk_INIT_SET_INFO settings;
  for (const auto& [type, size] : {std::pair(1, 896), {0, 2480}, {2, 2480}}) {
    CCountingSerializer blocks;
    writer.Serialize(&blocks, &settings, type);
    EXPECT_EQ(blocks.GetSerializedBytes(), size) << type;
  }

  ASSERT_TRUE(receive('V', systemAnswer("V010601", 11'265)));
  EXPECT_EQ(store->GetDenomCount(), 128u);
  ASSERT_TRUE(receive('V', systemAnswer({"\0\0\1\0\6\0\0", 7}, 3785))) << "plain values for digits";
  EXPECT_EQ(store->GetDenomCount(), 40u);
}

TEST_F(Marsk, KeepsTheInitialSettings) {
  std::vector<Byte> frame(2532);
  frame[8] = 'O', frame[36] = 7;
  ASSERT_TRUE(receive('R', frame));
  EXPECT_EQ(store->initialSettings().options[0], 7);
  frame[8] = 'N', frame[36] = 8;
  ASSERT_TRUE(receive('R', frame));
  EXPECT_EQ(store->initialSettings().options[0], 7) << "refused";
  frame[0] = 0xEE, frame[8] = 'O';
  receive('R', frame);
  EXPECT_EQ(store->initialSettings().options[0], 7) << "still enciphered";
}

TEST_F(Marsk, RefusedEepromReadEndsEarly) {
  std::vector<Byte> frame(36);
  EXPECT_FALSE(receive('U', frame));
  frame[26] = 'F';
  EXPECT_TRUE(receive('U', frame));
}

}  // namespace
