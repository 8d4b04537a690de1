// QelVorn runs for months. After 5,000 payouts, pay-ins and retracts it must be as small and as quick as after 500.
#include <chrono>
#include <iterator>

#include "device-control/front/testing/bank_terminal.h"
#include "platform/testing/ratio.h"

using Clock = std::chrono::steady_clock;

namespace {

constexpr int kOperations = 5000, kStretch = 500;
constexpr double kLimit = 1.2;

struct Size {
  explicit Size(pid_t process) {
    const auto folder = std::filesystem::path("/proc") / std::to_string(process);
    const auto entries = [&](const char* name) {
      return std::distance(std::filesystem::directory_iterator(folder / name), {});
    };
    const auto status = readFile(folder / "status").value();
    kilobytes = std::stod(status.substr(status.find("VmRSS:") + 6));
    // Between two looks at the device: a look holds a lock file open for a moment.
    for (int i = 0; i < 20; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(3))) {
      descriptors = std::min(descriptors, entries("fd"));
      threads = std::min(threads, entries("task"));
    }
  }

  double kilobytes = 0;
  std::ptrdiff_t descriptors = PTRDIFF_MAX, threads = PTRDIFF_MAX;
};

// Between two refills; gives the seconds that the operations took.
double runStretch(BankTerminal& bank, int first) {
  bank.refill(1000);
  const auto begun = Clock::now();
  for (int operation = first; operation < first + kStretch; ++operation) {
    bank.beginTransaction(std::to_string(operation));
    if (operation % 10 == 9)
      bank.payOutAndRetract(150);
    else if (operation % 3 == 1)
      bank.payIn("100 1 and 20 2");
    else
      bank.payOut(175);
  }
  const std::chrono::duration<double> time = Clock::now() - begun;
  const auto differences = bank.differences();
  BankTerminal::check(differences.empty(), differences);
  return time.count();
}

}  // namespace

int main() try {
  BankTerminal bank;
  Qel_SetRegIntValue(keys::kCommon, "dwStatusPollingTime", 5);  // else the time is that of waiting for the customer
  bank.start();
  const double firstTime = runStretch(bank, 0);
  const Size early(bank.service->id());
  double lastTime = 0;
  for (int first = kStretch; first < kOperations; first += kStretch) lastTime = runStretch(bank, first);
  const Size late(bank.service->id());

  const double growth = late.kilobytes / early.kilobytes;
  std::printf("memory after %d operations, and after %d: %.0f kB against %.0f kB, ratio %.2f (at most %.2f)\n",
              kOperations, kStretch, late.kilobytes, early.kilobytes, growth, kLimit);
  std::printf("descriptors: %td against %td, threads: %td against %td (as many)\n", late.descriptors, early.descriptors,
              late.threads, early.threads);
  const bool isAsQuick = ratioHolds("one of the last 500 operations, one of the first", kLimit,
                                    {lastTime * 1e6 / kStretch}, {firstTime * 1e6 / kStretch});
  return isAsQuick && growth <= kLimit && late.descriptors == early.descriptors && late.threads == early.threads ? 0
                                                                                                                 : 1;
} catch (const std::exception& error) {
  std::printf("5,000 operations through QelVorn: %s\n", error.what());
  return 1;
}
