// What the engine adds to the bare transfers on the bus: a download to a device that takes its time, and one command.
#include <atomic>
#include <cstdio>
#include <fstream>
#include <thread>

#include "QelTestModule/engine/test_module.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"
#include "platform/usb_port.h"
#include "simulator/ferow/ferow.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"

using std::chrono::milliseconds;

namespace {

constexpr std::size_t kImage = 12 << 20;
constexpr milliseconds kFlashing(3000), kLimit(10'000);

// One command and its answer, straight on the port.
void sendBare(UsbPort& port, const std::vector<Byte>& frame) {
  std::vector<Byte> answer(64 * 1024);
  Byte control[8] = {0xC0, 'A', 0, 0, 0, 0, 64};
  putNumber(control, 3, 3, static_cast<std::uint32_t>(frame.size()));
  port.control(control, std::span(answer).first(64));
  port.claim();
  port.write(frame, kLimit);
  port.read(answer, kLimit);
  port.release();
}

}  // namespace

int main() {
  const TestRoot root;
  ScriptedMachine marsk;
  marsk.on('D', [](auto, auto) { return std::this_thread::sleep_for(kFlashing), MachineAnswer(); });
  SimulatedFerow ferow;
  UsbEndpoint main(marsk), checker(ferow, kCheckerFraming);
  const Plug mainPlug(main, root / "usb", {"Marsk"}), checkerPlug(checker, root / "usb", {"Ferow"});
  std::ofstream(root / "GADDOW_MAIN", std::ios::binary) << std::string(kImage, 'x');

  CQelTestModule_BL engine;
  std::atomic<bool> ready = false, done = false;
  std::thread window([&] {  // the engine's window belongs to this thread
    if (engine.Initialize("Marsk", "0000000000", 0, 0, 0) != 1) std::abort();
    message_loop::runUntil([&] { return engine.IsConnected(1) && engine.IsConnected(2); });
    ready = true;
    while (!done) message_loop::runUntil([&] { return done.load(); }, milliseconds(100));
    engine.Finalize();
  });
  while (!ready) std::this_thread::sleep_for(milliseconds(1));

  std::string why;
  const auto mainPort = UsbPort::open("Marsk", {}, why), checkerPort = UsbPort::open("Ferow", {}, why);
  std::vector<Byte> image(kImage + 16, 'x'), version(32);
  image[0] = 'D', image[4] = 1, image[10] = image[11] = 0;
  putNumber(image, 1, 3, kImage + 12);
  version[0] = 'J', version[3] = 24;

  bool good = true;
  good &= ratioHolds(
      "download of 12 MB, bare", 1.05, 3, 1,
      [&] { good &= engine.DownloadBin(root / "GADDOW_MAIN", "MAIN", "EPAP") == kDownloadSent; },
      [&] { sendBare(*mainPort, image); });
  good &= ratioHolds(
      "one command through the engine, bare", 3, 21, 50, [&] { good &= engine.VersionRead(2) == 1; },
      [&] { sendBare(*checkerPort, version); });
  done = true;
  window.join();
  return good ? 0 : 1;
}
