#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols/dranic/dranic_data.h"
#include "QelTestModule/framework/testing/model_checks.h"

namespace {

constexpr std::string_view kCodes = "012346789ABDEFGHIJKLMNPQRTUVWZd";

struct Dranic : testing::Test {
  std::unique_ptr<CQelDranic_Data> store = std::make_unique<CQelDranic_Data>();
};

TEST_F(Dranic, SizesOfAllFrames) {
  const auto commands = commandSizes(*store, {{kCodes}});
  EXPECT_EQ(commands.total, 5423) << commands.each;
  const auto answers = answerSizes(*store, {{kCodes}, {"J", 2}, {"J", 3}});
  EXPECT_EQ(answers.total, 758'656) << answers.each;
}

TEST_F(Dranic, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Dranic, AnyFrame) { expectAnyFrame(*store, 8, {0, 1, 20, 36, 511, 3800, 50'000}); }

TEST_F(Dranic, PartsOfAnswers) {
  const struct {
    Byte code;
    std::ptrdiff_t common, sensor;
  } places[] = {{'0', 36, 255}, {'2', 44, 263}, {'I', 420, 639}, {'9', 436, 655}};
  for (const auto& [code, common, sensor] : places) {
    const auto* start = reinterpret_cast<Byte*>(store->GetBulkRecvHead('A', code, 0));
    EXPECT_EQ(reinterpret_cast<Byte*>(store->GetBulkRecvDataCommon('A', code, 0)) - start, common);
    EXPECT_EQ(reinterpret_cast<Byte*>(store->GetSensorData('A', code, 0)) - start, sensor);
  }
  EXPECT_FALSE(store->GetBulkRecvDataCommon('A', 'V', 0));
}

TEST_F(Dranic, SystemAnswerNeedsItsEnd) {
  std::vector<Byte> frame(11'401);
  CDeSerializer whole(frame.data(), 11'401), cut(frame.data(), 11'400);
  EXPECT_TRUE(store->Parse_Recv(&whole, 'A', 'V', 0));
  EXPECT_FALSE(store->Parse_Recv(&cut, 'A', 'V', 0));
}

}  // namespace
