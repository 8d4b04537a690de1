// What the library adds to the bare requests on the bus, and what a trace line, a log record and the secure channel
// cost. Fails above a limit.
#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <vector>

#include "QelUSBDevCommDLL30/session.h"
#include "platform/settings.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"
#include "platform/trace.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"
#include "simulator/secure_peer.h"

namespace {

constexpr auto kName = "Hamrel", kSecureName = "Yarvel";
constexpr std::size_t kImage = 12 << 20, kLongAnswer = 34'000;
constexpr int kTimeout = 5000;  // ms

bool good = true;  // each exchange brought what it should

void expect(bool holds) { good = good && holds; }

void set(const char* name, const char* value) {
  Settings::ofInstallation().setText("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\Hamrel", name, value);
}

template <class Export>
void exchange(Export* execute, const char* name, Byte mi, std::size_t answer) {
  const std::vector<Byte> data(48);
  // The first read takes a whole sealed answer, as it takes a plain one.
  const DEV_CMD command{.bulkMi = mi, .timeout = kTimeout, .bulkHeadReadLength = 512, .data = data};
  DEV_RESP response;
  expect(execute(name, &command, kTimeout, &response) == kDevDone && response.data.size() == answer);
}

void bareExchange(UsbPort& port, Byte mi, std::span<const Byte> data) {
  Byte head[16] = {mi, 0, 0, 0, 1}, control[8] = {0xC0, 'A', 5, 0, 0, 0, 64}, answer[64];
  const auto size = static_cast<std::uint32_t>(data.size());
  putNumber(head, 1, 3, size + 12), putNumber(control, 3, 3, size + 16);
  const std::chrono::milliseconds limit(kTimeout);
  port.control(control, answer);
  port.claim();
  port.write(head, data, limit);
  expect(port.read(answer, limit).count >= 24);
  port.release();
}

}  // namespace

int main() {
  // The simulated device keeps what it gets. Fresh pages for each image would cost more than its way.
  ::mallopt(M_MMAP_MAX, 0);
  ::mallopt(M_TRIM_THRESHOLD, 1 << 30);
  const TestRoot root;
  known::writeKeys(root.path());
  ScriptedMachine machine;
  machine.answer('V', {.data = std::vector<Byte>(40)});
  machine.answer('L', {.data = std::vector<Byte>(kLongAnswer)});
  machine.answer('D', {});
  SecurePeer peer;
  UsbEndpoint device(machine), secureDevice(machine, kCommonFraming, &peer);
  const Plug plug(device, root / "usb", {kName}), securePlug(secureDevice, root / "usb", {kSecureName});
  set("dwWaitTime4DownloadEP", "0");
  set("EPLogName", "Any");
  expect(ConnectDevice(kName, nullptr) == kDevDone && ConnectDevice(kSecureName, nullptr) == kDevDone);
  CommLog* log = Sessions::instance().find(kName)->usb->log();
  std::string why;
  auto port = UsbPort::open(kName, {}, why);

  log->suspend(true);
  const std::vector<Byte> data(48), image(kImage, 0x5A);
  const auto plain = [] { exchange(ExecuteCommand, kName, 'V', 40); };
  const auto bare = [&] { bareExchange(*port, 'V', data); };
  DevCommSetTraceLevel(0);
  expect(ratioHolds("exchange of 64 bytes at trace level 0, bare requests", 1.5, 100, 20, plain, bare));
  DevCommSetTraceLevel(2);
  expect(ratioHolds("exchange of 64 bytes at trace level 2, bare requests", 2.5, 100, 20, plain, bare));
  DevCommSetTraceLevel(0);
  expect(ratioHolds(
      "secure exchange of 64 bytes, plain one", 1.3, 100, 20,
      [] { exchange(SecureExecuteCommand, kSecureName, 'V', 40); }, plain));

  const Descriptor file(::open((root / "lines").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600));
  const std::string text(100, 'x'), line(164, 'x');
  expect(ratioHolds(
      "trace line, one write of its bytes", 2, 100, 200,
      [&] { traceLine("qel GVorn", "SP", "NORMAL", "CQelUsb6::SendBulkData", text); },
      [&] { expect(::write(file.get(), line.data(), line.size()) > 0); }));

  const auto longExchange = [&](bool isLogged) {
    return [log, isLogged] {
      log->suspend(!isLogged);
      exchange(ExecuteCommand, kName, 'L', kLongAnswer);
    };
  };
  expect(ratioHolds("exchange of 34,000 bytes with log, without", 2, 100, 5, longExchange(true), longExchange(false)));

  expect(ratioHolds(
      "image of 12 MB, bare requests", 1.2, 100, 1,
      [&] {
        const DEV_CMD update{.bulkMi = 'D', .timeout = kTimeout, .data = image};
        DEV_RESP response;
        expect(UpdateFirmware(kName, &update, kTimeout, &response) == kDevDone && response.result == kResultSuccess);
      },
      [&] {
        bareExchange(*port, 'D', image);
        port = UsbPort::open(kName, {}, why);  // as after each image
      }));
  Sessions::instance().forgetAll();
  return good ? 0 : 1;
}
