#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols-1/sorvel/sorvel_data.h"
#include "QelTestModule/framework/testing/store_checks.h"

namespace {

constexpr std::string_view kCodes = "0123456789ABDEFGHIJKLMNOPQRTUVWXYZdgjxy";

struct Sorvel : testing::Test {
  std::unique_ptr<CQelSorvel_Data> store = std::make_unique<CQelSorvel_Data>();
};

TEST_F(Sorvel, SizesOfAllFrames) {
  const auto commands = commandSizes(*store, {{kCodes}});
  EXPECT_EQ(commands.total, 8880) << commands.each;
  const auto answers = answerSizes(*store, {{kCodes}, {"J", 2}, {"J", 3}});
  EXPECT_EQ(answers.total, 866'066) << answers.each;
}

TEST_F(Sorvel, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Sorvel, AnyFrame) { expectAnyFrame(*store, 8, {0, 1, 20, 36, 511, 3800, 50'000}); }

}  // namespace
