// What the service costs, through the built programs: a payout against the device's and the disk's share of it, and a
// question against the bare socket. And what the transaction counters add to a payout.
#include <sched.h>

#include <chrono>
#include <thread>
#include <vector>

#include "device-control/front/testing/terminal.h"
#include "device-control/recycler/link/device_link.h"
#include "device-control/recycler/testing/marsk_settings.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "installation/testing/installed_root.h"
#include "platform/testing/program.h"
#include "platform/testing/ratio.h"
#include "simulator/marsk/marsk.h"
#include "simulator/plug.h"

using Clock = std::chrono::steady_clock;
using Json = ServiceClient::Json;

namespace {

constexpr auto kMainUnit = "qel GVorn";

double microsecondsSince(Clock::time_point begun) {
  return std::chrono::duration<double, std::micro>(Clock::now() - begun).count();
}

struct RunningService {
  Program program{Program::folder() / "QelVorn", {"SERVICE:Test"}};
  Terminal terminal = Terminal::connected("Test");
  bool isOpen = terminal.open() == 0;

  void awaitMonitor() {
    terminal.result(301, {{"usMixNumber", 1}, {"lpDenomination", money()}});
    terminal.heard();
  }
  bool payOut() {
    return terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money()}}) == 0;
  }

  static Json money() { return {{"cCurrencyID", "USD"}, {"ulAmount", 380}}; }
};

bool takeNotes(const SimulatedBus& bus) { return bus.tell("take-notes") == "6"; }

// What a payout sends, heard by a device in this process. Of several the shortest: no status poll has come between.
std::vector<UsbRequest> requestsOfAPayout() {
  const InstalledRoot root;
  writeMarskSettings(128);
  SimulatedMarsk machine;
  UsbEndpoint device{machine};
  const Plug plug{device, root / "usb", {kMainUnit}};
  RunningService service;
  std::vector<UsbRequest> shortest;
  for (int i = 0; i < 5; ++i) {
    service.awaitMonitor();
    device.forgetRequests();
    if (!service.payOut()) return {};
    if (auto heard = device.requests(); i == 0 || heard.size() < shortest.size()) shortest = std::move(heard);
    if (machine.takeNotes() == 0 || !service.terminal.hears("309 0")) return {};
  }
  return shortest;
}

// Sends again what has reached the device, through the communication library alone.
bool sendStraight(const DevCommEntries& library, const std::vector<UsbRequest>& requests) {
  constexpr std::size_t kFrameHead = 16;
  bool good = true;
  for (const auto& [pipe, bytes, fault] : requests) {
    DEV_CMD command{.timeout = 5000};
    if (pipe == 'O') {
      command.bulkMi = bytes[0];
      command.data = std::span(bytes).subspan(kFrameHead);
    } else if (pipe == 'C' && bytes[1] == 'P') {
      command.commandClass = 'P';
    } else {
      continue;  // the library announces each command by itself
    }
    DEV_RESP response;
    good = library.ExecuteCommand(kMainUnit, &command, command.timeout, &response) == kDevDone && good;
  }
  return good;
}

// As many files of the same sizes as the service flushes in a payout: the record, the settings, the small files of
// counts. So a slow disk costs both sides the same.
bool flushLikeAPayout(const InstalledRoot& root) {
  static const std::string record(348'607, 'x'), settings(4'400, 'x'), counts(150, 'x');
  bool good = true;
  for (int i = 0; i < 4; ++i) good = !replaceBySwap(root / "Oscavel/Exe/record", record) && good;
  for (const auto* content : {&settings, &settings, &counts, &counts, &counts})
    good = !replaceFile(root / "Oscavel/Exe/other", *content, 0640, Flush::Content) && good;
  return good;
}

// Times so many payouts of a service that is started for them.
bool timePayouts(const SimulatedBus& bus, int payouts, std::vector<double>& times) {
  RunningService service;
  for (int i = 0; i < payouts; ++i) {
    service.awaitMonitor();
    const auto begun = Clock::now();
    if (!service.payOut()) return false;
    times.push_back(microsecondsSince(begun));
    if (!takeNotes(bus) || !service.terminal.hears("309 0")) return false;
  }
  return true;
}

// Both sides speak to the device in its own process. The service would watch notes that were paid past it, so it is
// away during the other side's turns.
bool payout(const InstalledRoot& root, const SimulatedBus& bus, const std::vector<UsbRequest>& requests) {
  constexpr auto kWhat = "a 302 with present through QelVorn, its exchanges and flushes alone";
  constexpr int kTurns = 3, kPayouts = 15;
  DynamicLibrary file("QelUSBDevCommDLL30.dll");
  const auto library = DevCommEntries::of(file);

  bool done = library.ConnectDevice != nullptr;
  std::vector<double> served, straight;
  for (int turn = 0; turn < kTurns && done; ++turn) {
    done = timePayouts(bus, kPayouts, served) && library.ConnectDevice(kMainUnit, nullptr) == kDevDone;
    for (int i = 0; i < kPayouts && done; ++i) {
      const auto begun = Clock::now();
      done = sendStraight(library, requests) && flushLikeAPayout(root);
      straight.push_back(microsecondsSince(begun));
      done = done && takeNotes(bus);
    }
    library.DisconnectDevice(kMainUnit);
  }
  return wasDone(kWhat, done) && ratioHolds(kWhat, 2.5, served, straight);
}

bool counters(const InstalledRoot& root, const SimulatedBus& bus) {
  constexpr auto kWhat = "a 302 with dwEnableTranInfo, and one without";
  constexpr int kTurns = 6, kPayouts = 10;
  bool done = true;
  std::vector<double> times[2];  // without and with
  for (int turn = 0; turn < kTurns && done; ++turn) {
    Qel_SetRegIntValue(keys::kCommon, "dwEnableTranInfo", turn % 2);
    done = timePayouts(bus, kPayouts, times[turn % 2]);
  }
  done = done && std::filesystem::exists(root / "Oscavel/Exe/transInfo_Marsk.ini");
  return wasDone(kWhat, done) && ratioHolds(kWhat, 1.5, times[1], times[0]);
}

// The calling thread, and all threads and programs that it starts from now on.
void keepOn(const cpu_set_t& processors) { ::sched_setaffinity(0, sizeof processors, &processors); }

// The client asks from one processor and both sides answer from another. Left to the scheduler, the echo sometimes
// shares the client's and saves half of its time, which the service's program never does.
bool question(const InstalledRoot& root) {
  constexpr auto kWhat = "info 301 through QelVorn, an echo of its bytes";
  cpu_set_t all, own;
  ::sched_getaffinity(0, sizeof all, &all);
  CPU_ZERO(&own);
  CPU_SET(::sched_getcpu(), &own);
  cpu_set_t others;
  CPU_XOR(&others, &all, &own);
  keepOn(CPU_COUNT(&others) > 0 ? others : all);
  RunningService service;
  const std::string request = R"({"id":1,"do":"info","category":301})"
                              "\n";
  service.terminal.send(request);
  const std::string answer = service.terminal.answer(1).dump() + '\n';

  const auto listener = LocalSocket::listen(root / "run/Echo.sock");
  const std::jthread echo([&] {
    const auto socket = listener.accept();
    for (std::vector<Byte> line(request.size()); socket.read(line) && socket.write(bytesOf(answer));) {
    }
  });
  keepOn(own);
  ServiceClient echoed("Echo");
  bool done = service.isOpen;
  const auto ask = [&](ServiceClient& client) {
    done = client.send(request) && client.answer(1).contains("out") && done;
  };
  const bool holds = ratioHolds(kWhat, 2, 50, 100, [&] { ask(service.terminal); }, [&] { ask(echoed); });
  keepOn(all);
  return wasDone(kWhat, done) && holds;
}

}  // namespace

int main() {
  const auto requests = requestsOfAPayout();
  const InstalledRoot root;
  writeMarskSettings(128);
  const SimulatedBus bus;
  const bool holds[] = {payout(root, bus, requests), question(root), counters(root, bus)};
  return std::ranges::count(holds, false) == 0 ? 0 : 1;
}
