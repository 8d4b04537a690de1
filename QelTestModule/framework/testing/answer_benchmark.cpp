// Reading a generic answer into its record against copying its bytes: at most 25 times as long. A guard against
// accidents in the description of records.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <memory>

#include "QelTestModule/framework/recycler-protocols-1/sorvel/sorvel_data.h"
#include "QelTestModule/framework/recycler-protocols-2/marsk/marsk_data.h"

namespace {

constexpr double kLimit = 25;

template <class Work>
double nanoseconds(Work work) {
  constexpr int kTimes = 1000;
  const auto begin = std::chrono::steady_clock::now();
  for (int i = 0; i < kTimes; ++i) work();
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - begin).count() / kTimes;
}

template <class Store>
bool measure(const char* model, int size) {
  const auto store = std::make_unique<Store>();
  const std::vector<Byte> frame(static_cast<std::size_t>(size));
  std::vector<Byte> copy(frame.size());
  double reading = 1e9, copying = 1e9;  // the best of several rounds, taken in turn
  for (int round = 0; round < 30; ++round) {
    reading = std::min(reading, nanoseconds([&] {
                         CDeSerializer from(frame.data(), size);
                         if (!store->Parse_Recv(&from, 'A', '1', 0)) std::abort();
                       }));
    copying = std::min(copying, nanoseconds([&] {
                         std::memcpy(copy.data(), frame.data(), frame.size());
                         asm volatile("" : : "r"(copy.data()) : "memory");
                       }));
  }
  std::printf("%s: reading %.0f ns, copying %.0f ns, ratio %.1f (at most %.0f)\n", model, reading, copying,
              reading / copying, kLimit);
  return reading / copying <= kLimit;
}

}  // namespace

int main() {
  const bool sorvel = measure<CQelSorvel_Data>("Sorvel", 28'271);
  return measure<CQelMarsk_Data>("Marsk", 34'501) && sorvel ? 0 : 1;
}
