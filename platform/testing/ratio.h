// For benchmarks: work against its bare counterpart, both measured in one run.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

// Prints the best of several rounds, taken in turn, so that other load strikes both sides alike. False: above the
// limit.
template <class Work, class Bare>
bool ratioAtMost(double limit, const char* title, Work work, Bare bare, int rounds = 40) {
  const auto seconds = [](auto& side) {
    const auto begin = std::chrono::steady_clock::now();
    side();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
  };
  double worked = 1e9, alone = 1e9;
  for (int round = 0; round < rounds; ++round) {
    worked = std::min(worked, seconds(work));
    alone = std::min(alone, seconds(bare));
  }
  std::printf("%s: %.3f ms, bare %.3f ms, ratio %.2f (at most %.1f)\n", title, worked * 1e3, alone * 1e3,
              worked / alone, limit);
  return worked / alone <= limit;
}
