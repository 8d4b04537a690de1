#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols/quillo/quillo_data.h"
#include "QelTestModule/framework/recycler-protocols/testing/answers.h"

namespace {

TEST(Quillo, TheLengthOfTheDataChoosesTheBlockOfTheOperationLog) {
  const struct {
    std::uint32_t length;
    int taken;
    const char* filled;  // of life, inspections, errors and the rest
  } cases[] = {{316, 316, "0100"}, {4116, 4112, "0010"}, {0, 32'784, "1111"}, {4112, 32'784, "1111"}};
  CQelQuillo_Data store;
  const auto& log = store.get<Quillo_RECV_OPLOG_READ_CLEAR>();
  for (const auto& [length, bytes, filled] : cases) {
    std::vector<Byte> frame(40'000, '1');
    putNumber(frame, 34, 2, length);
    EXPECT_EQ(taken(store, 'M', 2, frame), 36 + bytes) << length;
    std::string found;
    for (const Byte last : {log.life.back(), log.inspections.back(), log.errors.times.back().back(), log.rest.back()})
      found += last ? '1' : '0';
    EXPECT_EQ(found, filled) << length;
  }
}

TEST(Quillo, ChequesAreFoundBehindTooManyResults) {
  constexpr std::size_t kCount = 13'452, kCheques = kCount + 2 + 3001 * 10;
  auto frame = frameOf(kCheques + 2 + 7, {{kCheques, 1}, {kCheques + 2, 42}});
  putNumber(frame, kCount, 2, 3001);
  CQelQuillo_Data store;
  ASSERT_EQ(taken(store, 'E', 0, frame), std::ssize(frame));
  const auto& answer = store.get<Quillo_RECV_SUPPLEMENT>();
  EXPECT_EQ(answer.results.results.size(), 3000u);
  EXPECT_EQ(answer.cheques.cheques.at(0).number, 42);
}

}  // namespace
