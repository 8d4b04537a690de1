// For benchmarks: two pieces of work measured in turn, in one run, so that the machine's mood falls on both.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <utility>
#include <vector>

// Whether the work that was measured has really happened; a benchmark of nothing would hold any limit.
inline bool wasDone(const char* what, bool done) {
  if (!done) std::printf("%s: the work was not done\n", what);
  return done;
}

// Whether the median of `mines` is at most `limit` times that of `others`, both in microseconds.
inline bool ratioHolds(const char* what, double limit, std::vector<double> mines, std::vector<double> others) {
  const auto median = [](std::vector<double>& values) {
    std::ranges::nth_element(values, values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2));
    return values[values.size() / 2];
  };
  const double mine = median(mines), other = median(others);
  std::printf("%s: %.2f us against %.2f us, ratio %.2f (at most %.2f)\n", what, mine, other, mine / other, limit);
  return mine / other <= limit;
}

// Whether `work` takes at most `limit` times as long as `yardstick`. The median of the rounds counts; each round
// runs a piece of work `times` times.
template <class Work, class Yardstick>
bool ratioHolds(const char* what, double limit, int rounds, int times, Work work, Yardstick yardstick) {
  const auto microseconds = [times](auto& piece) {
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i) piece();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - begin).count() / times;
  };
  std::vector<double> mines, others;
  for (int round = 0; round < rounds; ++round) {
    mines.push_back(microseconds(work));
    others.push_back(microseconds(yardstick));
  }
  return ratioHolds(what, limit, std::move(mines), std::move(others));
}
