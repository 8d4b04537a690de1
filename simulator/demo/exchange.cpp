// First chapter of the demo: a program loads the device communication library, connects the recycler and sends it a
// command. Then answers get damaged on their way. Ends with 1 as soon as a step answers otherwise than told.
#include <fmt/core.h>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "platform/bytes.h"
#include "platform/dynamic_library.h"
#include "platform/testing/chapter.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"
#include "simulator/marsk/marsk.h"
#include "simulator/plug.h"

namespace {

constexpr const char* kDevice = "qel GVorn";

void exchange() {
  const TestRoot root;
  SimulatedMarsk marsk;
  UsbEndpoint endpoint(marsk);
  const Plug plug(endpoint, root / "usb", {kDevice});

  fmt::print("A command reaches a device and its answer comes back\n");
  DynamicLibrary library("QelUSBDevCommDLL30");
  const auto connect = library.symbol<decltype(ConnectDevice)>("ConnectDevice");
  const auto execute = library.symbol<decltype(ExecuteCommand)>("ExecuteCommand");
  const auto disconnect = library.symbol<decltype(DisconnectDevice)>("DisconnectDevice");
  expect(connect && execute && disconnect, library ? "the library is loaded" : library.why());
  expect(connect(kDevice, nullptr) == kDevDone, "the recycler is connected");

  const std::array<Byte, 20> version{1, 'V', 16};
  const DEV_CMD command{.bulkMi = 'V', .timeout = 500, .data = version};
  DEV_RESP response;
  const auto run = [&] { return execute(kDevice, &command, command.timeout, &response); };
  int code = run();
  const std::string told = response.data.size() < 19 ? "" : printable(std::span(response.data).subspan(12, 7));
  expect(code == kDevDone && response.result == kResultSuccess && !told.empty(), "it tells its version, " + told);

  endpoint.forgetRequests();
  endpoint.fault({.kind = FaultKind::CutAnswer, .argument = 1000});
  expect(run() == kDevDone && response.result == kResultSuccess && endpoint.runs('V') == 1,
         "an answer that was cut short is fetched again; the command ran once");

  endpoint.forgetRequests();
  endpoint.fault({.kind = FaultKind::CutAnswer, .argument = 1000, .times = Fault::kAlways});
  code = run();
  expect(code == kDevAnswerLost && response.result == kResultCommunication && response.data.empty() &&
             endpoint.runs('V') == 1,
         fmt::format("one that never comes whole is refused with {}, never taken for a success", code));

  endpoint.clearFaults();
  expect(run() == kDevDone, "the next command works again");
  disconnect(kDevice);
}

}  // namespace

int main() { return tellChapter(exchange); }
