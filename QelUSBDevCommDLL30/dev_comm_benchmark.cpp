// What the library adds to the bare requests on the bus, and what a trace line and a log record cost. Both sides of
// each ratio are measured in turn in one run; the program fails above a limit.
#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "QelUSBDevCommDLL30/session.h"
#include "platform/settings.h"
#include "platform/testing/test_root.h"
#include "platform/trace.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds kLimit(5000);
constexpr auto kName = "Hamrel";  // checks CRCs, has no log of its own
constexpr std::size_t kImage = 12 << 20, kLongAnswer = 34'000;
bool good = true;

template <class Work>
double microseconds(Work work) {
  const auto begin = Clock::now();
  work();
  return std::chrono::duration<double, std::micro>(Clock::now() - begin).count();
}

// The best of several rounds, taken in turn: what else the machine does must not decide.
template <class Ours, class Bare>
void compare(const char* what, int rounds, double limit, Ours ours, Bare bare) {
  double one = 1e9, other = 1e9;
  for (int i = 0; i < rounds; ++i) {
    one = std::min(one, microseconds(ours));
    other = std::min(other, microseconds(bare));
  }
  std::printf("%-48s %9.1f us, %9.1f us, ratio %.2f (at most %.1f)\n", what, one, other, one / other, limit);
  good = good && one / other <= limit;
}

void set(const char* key, const char* name, const char* value) {
  Settings::ofInstallation().setText(std::string("SOFTWARE\\ATM\\SPConfig\\") + key, name, value);
}

void exchange(std::size_t bytes, int runs = 1) {
  const std::vector<Byte> data(48);
  const DEV_CMD command{.bulkMi = static_cast<Byte>(bytes > 64 ? 'L' : 'V'), .timeout = 5000, .data = data};
  DEV_RESP response;
  while (runs-- > 0)
    if (ExecuteCommand(kName, &command, command.timeout, &response) || response.data.size() != bytes) good = false;
}

}  // namespace

int main() {
  // The simulated device keeps what it gets. Fresh pages for each image would cost more than its way.
  ::mallopt(M_MMAP_MAX, 0);
  ::mallopt(M_TRIM_THRESHOLD, 1 << 30);
  const TestRoot root;
  ScriptedMachine machine;
  machine.answer('V', {.data = std::vector<Byte>(40)});
  machine.answer('L', {.data = std::vector<Byte>(kLongAnswer)});
  machine.answer('D', {});
  UsbEndpoint device(machine);
  const Plug plug(device, root / "usb", {kName});
  set("DEVCOMM\\Hamrel", "dwWaitTime4DownloadEP", "0");
  set("DEVCOMM\\Hamrel", "EPLogName", "Any");
  if (ConnectDevice(kName, nullptr) != kDevDone) return 1;

  std::string why;
  const auto port = UsbPort::open(kName, {}, why);
  const auto send = [&](std::span<const Byte> head, std::span<const Byte> data) {
    Byte control[8] = {0xC0, 'A', 5, 0, 0, 0, 64}, answer[64];
    putNumber(control, 3, 3, static_cast<std::uint32_t>(head.size() + data.size()));
    port->control(control, answer);
    port->claim();
    port->write(head, data, kLimit);
    port->read(answer, kLimit);
    port->release();
  };
  const auto bare = [&] {
    Byte frame[64] = {'V', 60, 0, 0, 1};
    send(frame, {});
  };
  CommLog* log = Sessions::instance().find(kName)->usb->log();

  log->suspend(true);
  DevCommSetTraceLevel(0);
  compare("exchange of 64 bytes at trace level 0, bare", 3000, 1.5, [] { exchange(40); }, bare);
  DevCommSetTraceLevel(2);
  compare("exchange of 64 bytes at trace level 2, bare", 3000, 2.5, [] { exchange(40); }, bare);
  DevCommSetTraceLevel(0);

  const std::string text(100, 'x');
  const int file = ::open((root / "lines").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
  const std::string line(100 + 24 + 40, 'x');
  compare(
      "trace line, one write of its bytes", 20'000, 2,
      [&] { traceLine("qel GVorn", "SP", "NORMAL", "CQelUsb6::SendBulkData", text); },
      [&] { good = ::write(file, line.data(), line.size()) > 0 && good; });

  const auto toggled = [&](bool isOff) { log->suspend(isOff), exchange(kLongAnswer); };
  compare("exchange of 34,000 bytes with log, without", 300, 2, [&] { toggled(false); }, [&] { toggled(true); });

  const std::vector<Byte> image(kImage, 0x5A);
  const DEV_CMD update{.bulkMi = 'D', .timeout = 5000, .data = image};
  DEV_RESP response;
  compare(
      "image of 12 MB, bare", 40, 1.2,
      [&] { good = UpdateFirmware(kName, &update, 5000, &response) == kDevDone && response.result == 0 && good; },
      [&] {
        Byte head[16] = {'D', 0, 0, 0, 1};
        putNumber(head, 1, 3, kImage + 12);
        send(head, image);
      });
  Sessions::instance().forgetAll();
  return good ? 0 : 1;
}
