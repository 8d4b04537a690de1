// A status request must not feel that notes are moving, and the hardest amount must not keep a customer waiting.
#include <fmt/core.h>

#include <algorithm>
#include <chrono>
#include <vector>

#include "device-control/front/testing/hosted_recycler.h"
#include "device-control/front/testing/terminal.h"
#include "platform/testing/ratio.h"

using Clock = std::chrono::steady_clock;
using Json = ServiceClient::Json;

namespace {

template <class Work>
double median(int times, const Work& work) {  // µs
  std::vector<double> took;
  for (int i = 0; i < times; ++i) {
    const auto begun = Clock::now();
    work();
    took.push_back(std::chrono::duration<double, std::micro>(Clock::now() - begun).count());
  }
  std::ranges::nth_element(took, took.begin() + times / 2);
  return took[static_cast<std::size_t>(times / 2)];
}

bool status() {
  HostedRecycler service({}, {.movement = std::chrono::milliseconds(2000)});
  Terminal terminal, other;
  terminal.open(), other.open();
  const auto ask = [&] { other.info(301); };
  const double atRest = median(500, ask);
  const Json money{{"cCurrencyID", "CNY"}, {"ulAmount", 380}};
  const auto payout =
      terminal.request({{"do", "execute"}, {"command", 302}, {"in", {{"usMixNumber", 1}, {"lpDenomination", money}}}});
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  const double moving = median(500, ask);
  const bool stillMoving = other.info(303)["out"]["lppList"][0]["ulCount"] == 1000;
  fmt::print("info 301 during a dispense: {:.1f} µs against {:.1f} µs at rest, ratio {:.2f} (at most 2.00)\n", moving,
             atRest, moving / atRest);
  return terminal.answer(payout)["result"] == 0 && stillMoving && moving <= 2 * atRest;
}

bool mixes() {
  const CSimpleMix mix({});
  const auto take = [&](std::uint32_t amount) {
    MixRequest request{1, amount, 99'999'999, {{1000, 100}, {1000, 50}, {1000, 20}, {1000, 10}}};
    mix.MixCalculate(request);
  };
  return ratioHolds("a mix of 44,995 against one of 380", 1000, 50, 20, [&] { take(44'995); }, [&] { take(380); });
}

}  // namespace

int main() {
  const bool good = status();
  return mixes() && good ? 0 : 1;
}
