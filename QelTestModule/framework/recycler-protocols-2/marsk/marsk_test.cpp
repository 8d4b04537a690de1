#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols-2/marsk/marsk_data.h"
#include "QelTestModule/framework/testing/store_checks.h"

namespace {

constexpr std::string_view kCodes =
    "0123467"
    "89ABDEFGHIJKLMNPQRTUXWZdtV";

struct Marsk : testing::Test {
  std::unique_ptr<CQelMarsk_Data> store = std::make_unique<CQelMarsk_Data>();

  int receive(Byte code, const std::vector<Byte>& frame, Byte type = 0) {
    CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
    return store->Parse_Recv(&from, 'A', code, type);
  }
};

TEST_F(Marsk, SizesOfAllFrames) {
  const auto commands = commandSizes(*store, {{kCodes}});
  EXPECT_EQ(commands.total, 4996) << commands.each;
  const auto answers = answerSizes(*store, {{"J", 2}, {"J", 3}, {kCodes}});
  EXPECT_EQ(answers.total, 795'271) << answers.each;
}

TEST_F(Marsk, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Marsk, AnyFrame) { expectAnyFrame(*store, 8, {0, 1, 20, 36, 511, 3800, 50'000}); }

}  // namespace
