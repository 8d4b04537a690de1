#include "device-control/front/mix/mix.h"

#include <gtest/gtest.h>

#include <random>

#include "device-control/support/xfs_codes.h"

namespace {

using Counts = std::vector<std::uint32_t>;
using Units = std::vector<MixRequest::Unit>;

struct Case {
  std::uint32_t amount, maximum;
  Units units;  // available, value
  int result;
  Counts notes{};
  std::uint16_t mix = 1;
  MixOptions options{};
};

void check(const Case& test) {
  SCOPED_TRACE("amount " + std::to_string(test.amount) + ", mix " + std::to_string(test.mix));
  MixRequest request{test.mix, test.amount, test.maximum, test.units};
  ASSERT_EQ(CSimpleMix(test.options).MixCalculate(request), test.result);
  Counts notes;
  for (const auto& unit : request.units) notes.push_back(unit.notes);
  if (test.result == 0) {
    EXPECT_EQ(notes, test.notes);
  }
}

TEST(Mix, Table) {
  const Units money{{1000, 100}, {1000, 50}, {1000, 20}, {1000, 10}, {1000, 5}, {0, 0}, {0, 0}};
  const Units four{{1000, 100}, {1000, 50}, {1000, 20}, {1000, 10}};
  const Units twins{{3, 100}, {30, 100}};
  const MixOptions spare{.spareSmallUnits = true};
  const std::uint32_t none = 99999999;
  for (const Case& test : std::vector<Case>{
           {380, 200, money, 0, {3, 1, 1, 1, 0, 0, 0}},
           {120, 40, {{10, 50}, {10, 10}}, 0, {2, 2}},
           {120, 40, {{10, 10}, {10, 50}}, 0, {2, 2}},
           {80, 200, {{10, 50}, {10, 40}, {10, 10}}, 0, {1, 0, 3}},
           {60, 10, {{10, 50}, {10, 20}, {10, 1}}, 0, {0, 3, 0}},  // 50 and ten ones are too many
           {44995, none, four, xfs::kNotDispensable},
           {300, 200, twins, 0, {3, 0}},
           {300, 200, twins, 0, {0, 3}, 1, spare},
           {70, 200, {{50, 20}, {50, 20}}, xfs::kNotDispensable},
           {1000, 5, money, xfs::kNotDispensable},
           {290, 3, money, xfs::kTooManyItems},
           {3, 200, money, xfs::kNotDispensable},
           {0, 200, money, xfs::kNotDispensable},
           {500, 200, {{0, 100}, {65535, 50}, {2, 200}}, xfs::kNotDispensable},  // 65,535 is a count below zero
           {3'000'000'000, none, {{30000, 4'000'000'000}, {30000, 100'000}}, 0, {0, 30000}},
           {4'000'000'001, none, {{9, 4'000'000'000}, {9, 1}}, xfs::kNotDispensable},  // no table of this size
           {3'000'000, 200, {{900, 500'000}, {0, 1}, {900, 100'000}}, 0, {6, 0, 0}},   // an empty unit of another
                                                                                       // currency
           {380, 200, money, xfs::kInvalidMixNumber, {}, 4},
           // Equal emptying spares the unit that holds less.
           {100, 200, {{5, 50}, {100, 10}}, 0, {0, 10}, 2},
           {320, 200, {{90, 100}, {90, 50}, {90, 10}}, 0, {2, 2, 2}, 2},
           {100, 200, {{5, 50}, {100, 20}}, 0, {0, 5}, 2, {.secondNote = true}},
           {100, 200, {{5, 50}, {100, 20}}, 0, {2, 0}, 2},
           {300, 200, {{90, 100}, {90, 50}}, 0, {2, 2}, 3},
           {300, 200, {{90, 100}, {90, 50}}, 0, {2, 2}, 1, {.defaultAlgorithm = 3}},
       })
    check(test);
}

TEST(Mix, Types) {
  EXPECT_EQ(CSimpleMix({}).mixTypes().size(), 3u);
  const CSimpleMix mix({.defaultAlgorithm = 2});
  ASSERT_EQ(mix.mixTypes().size(), 4u);
  EXPECT_EQ(mix.mixTypes()[0].name, "Equal Emptying");
  EXPECT_EQ(mix.mixTypes()[1].name, "Minimum Notes");
}

// Against all combinations: a mix is found when there is one, and it is the first in order of large notes.
TEST(Mix, FindsWhatThereIs) {
  std::mt19937 random(1);
  const auto upTo = [&](std::uint32_t most) { return std::uniform_int_distribution<std::uint32_t>(0, most)(random); };
  for (int round = 0; round < 3000; ++round) {
    MixRequest request{static_cast<std::uint16_t>(1 + upTo(2)), 1 + upTo(40), 1 + upTo(12), {}};
    for (std::uint32_t value : {9u, 6u, 4u, 1u + upTo(1)}) request.units.push_back({upTo(4), value});
    Counts best;
    bool any = false;
    Counts notes(4);
    for (std::uint32_t code = 0; code < 625; ++code) {
      std::uint32_t rest = code, amount = 0, count = 0;
      bool there = true;
      for (std::size_t i = 0; i < 4; ++i, rest /= 5) {
        notes[i] = rest % 5;
        there = there && notes[i] <= request.units[i].available;
        amount += notes[i] * request.units[i].value, count += notes[i];
      }
      if (!there || amount != request.amount) continue;
      any = true;
      if (count <= request.maximumNotes && notes > best) best = notes;
    }
    const int result = CSimpleMix({}).MixCalculate(request);
    ASSERT_EQ(result == 0, !best.empty());
    if (result == xfs::kTooManyItems) {
      ASSERT_TRUE(any);
    }
    if (result != 0) continue;
    Counts found;
    std::uint32_t amount = 0, count = 0;
    for (const auto& unit : request.units) {
      ASSERT_LE(unit.notes, unit.available);
      found.push_back(unit.notes), amount += unit.notes * unit.value, count += unit.notes;
    }
    ASSERT_EQ(amount, request.amount);
    ASSERT_LE(count, request.maximumNotes);
    if (request.mixNumber == 1) {
      ASSERT_EQ(found, best);
    }
  }
}

}  // namespace
