// What the service costs, through the built program: a payout against the device's own share of it, and a question
// against the bare socket. And what the transaction counters add to a payout.
#include <chrono>
#include <thread>
#include <vector>

#include "device-control/front/testing/terminal.h"
#include "device-control/recycler/link/device_link.h"
#include "device-control/recycler/testing/marsk_settings.h"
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

struct Installation {
  Installation() { writeMarskSettings(128); }

  InstalledRoot root;
  SimulatedMarsk machine;
  UsbEndpoint device{machine};
  Plug plug{device, root / "usb", {kMainUnit}};
};

struct RunningService {
  Program program{Program::folder() / "QelVorn", {"SERVICE:Test"}};
  Terminal terminal = Terminal::connected("Test");
  bool isOpen = terminal.open() == 0;
};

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

// The service would watch notes that were paid past it, so it is away during the other side's turns.
bool payout(Installation& installation) {
  constexpr auto kWhat = "a 302 with present through QelVorn, its exchanges alone";
  constexpr int kTurns = 3, kPayouts = 15, kNotes = 6;
  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 380}};
  const Json input{{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}};
  DynamicLibrary file("QelUSBDevCommDLL30.dll");
  const auto library = DevCommEntries::of(file);
  auto& [root, machine, device, plug] = installation;

  bool done = library.ConnectDevice != nullptr;
  std::vector<double> served, straight;
  for (int turn = 0; turn < kTurns && done; ++turn) {
    std::vector<std::vector<UsbRequest>> payouts;
    {
      RunningService service;
      for (int i = 0; i < kPayouts && done; ++i) {
        service.terminal.result(301, {{"usMixNumber", 1}, {"lpDenomination", money}});  // waits for the monitor
        service.terminal.heard();
        device.forgetRequests();
        const auto begun = Clock::now();
        done = service.terminal.result(302, input) == 0;
        served.push_back(microsecondsSince(begun));
        payouts.push_back(device.requests());
        done = done && machine.takeNotes() == kNotes && service.terminal.hears("309 0");
      }
    }
    done = done && library.ConnectDevice(kMainUnit, nullptr) == kDevDone;
    for (const auto& requests : payouts) {
      const auto begun = Clock::now();
      done = done && sendStraight(library, requests);
      straight.push_back(microsecondsSince(begun));
      done = done && machine.takeNotes() == kNotes;
    }
    library.DisconnectDevice(kMainUnit);
  }
  return wasDone(kWhat, done) && ratioHolds(kWhat, 4, served, straight);
}

bool counters(Installation& installation) {
  constexpr auto kWhat = "a 302 with dwEnableTranInfo, and one without";
  constexpr int kTurns = 6, kPayouts = 10;
  const Json input{
      {"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", {{"cCurrencyID", "USD"}, {"ulAmount", 380}}}};
  bool done = true;
  std::vector<double> times[2];  // without and with
  for (int turn = 0; turn < kTurns && done; ++turn) {
    Qel_SetRegIntValue(keys::kCommon, "dwEnableTranInfo", turn % 2);
    RunningService service;
    for (int i = 0; i < kPayouts && done; ++i) {
      service.terminal.result(
          301, {{"usMixNumber", 1}, {"lpDenomination", input["lpDenomination"]}});  // waits for the monitor
      service.terminal.heard();
      const auto begun = Clock::now();
      done = service.terminal.result(302, input) == 0;
      times[turn % 2].push_back(microsecondsSince(begun));
      done = done && installation.machine.takeNotes() != 0 && service.terminal.hears("309 0");
    }
  }
  done = done && std::filesystem::exists(installation.root / "Oscavel/Exe/transInfo_Marsk.ini");
  return wasDone(kWhat, done) && ratioHolds(kWhat, 1.5, times[1], times[0]);
}

bool question(const Installation& installation) {
  constexpr auto kWhat = "info 301 through QelVorn, an echo of its bytes";
  RunningService service;
  const std::string request = R"({"id":1,"do":"info","category":301})"
                              "\n";
  service.terminal.send(request);
  const std::string answer = service.terminal.next().dump() + '\n';

  const auto listener = LocalSocket::listen(installation.root / "run/Echo.sock");
  const std::jthread echo([&] {
    const auto socket = listener.accept();
    for (std::vector<Byte> line(request.size()); socket.read(line) && socket.write(bytesOf(answer));) {
    }
  });
  ServiceClient echoed("Echo");
  bool done = service.isOpen;
  const auto ask = [&](ServiceClient& client) {
    done = client.send(request) && client.answer(1).contains("out") && done;
  };
  const bool holds = ratioHolds(kWhat, 2, 50, 100, [&] { ask(service.terminal); }, [&] { ask(echoed); });
  return wasDone(kWhat, done) && holds;
}

}  // namespace

int main() {
  Installation installation;
  const bool holds[] = {payout(installation), question(installation), counters(installation)};
  return std::ranges::count(holds, false) == 0 ? 0 : 1;
}
