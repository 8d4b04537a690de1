#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols-2/dranic/dranic_data.h"
#include "QelTestModule/framework/testing/store_checks.h"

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

}  // namespace
