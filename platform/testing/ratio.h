// For benchmarks: two pieces of work measured in turn, in one run, so that the machine's mood falls on both.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

// Whether `work` takes at most `limit` times as long as `yardstick`. The best of the rounds counts; each round runs
// a piece of work `times` times.
template <class Work, class Yardstick>
bool ratioHolds(const char* what, double limit, int rounds, int times, Work work, Yardstick yardstick) {
  const auto microseconds = [times](auto& piece) {
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i) piece();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - begin).count() / times;
  };
  double mine = 1e12, other = 1e12;
  for (int round = 0; round < rounds; ++round) {
    mine = std::min(mine, microseconds(work));
    other = std::min(other, microseconds(yardstick));
  }
  std::printf("%s: %.2f us against %.2f us, ratio %.2f (at most %.1f)\n", what, mine, other, mine / other, limit);
  return mine / other <= limit;
}
