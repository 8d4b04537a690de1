// For tests: the library over a simulated device of a given name, with short waits.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "QelUSBDevCommDLL30/session.h"
#include "platform/files.h"
#include "platform/local_socket.h"
#include "platform/settings.h"
#include "platform/testing/program.h"
#include "platform/testing/test_root.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"

inline const Waits kShortWaits = [] {
  using std::chrono::milliseconds;
  return Waits{.betweenTries = milliseconds(5),
               .resynchronisation = milliseconds(500),
               .uncollected = milliseconds(100),
               .restOfAnswer = milliseconds(30),
               .rightAnswer = milliseconds(200),
               .driverError = milliseconds(5),
               .shutterLeft = milliseconds(5),
               .shutterReset = milliseconds(5),
               .endpointReset = milliseconds(5),
               .endpointReturn = milliseconds(200),
               .shutterReply = milliseconds(100),
               .shutterSend = milliseconds(250)};
}();

// All lines of the trace and, below the same folder, of the logs.
inline std::string traced(const TestRoot& root) {
  std::string all;
  const auto folder = root / "Oscavel/Trace";
  if (std::filesystem::exists(folder))
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      if (entry.is_regular_file()) all += readFile(entry.path()).value_or("");
  return all;
}

// Another process that sends commands through the built library; it exits with 0 when all of them succeeded.
struct Peer : Program {
  Peer(const std::string& device, int commands, const char* execute = "ExecuteCommand")
      : Program(folder() / "dev-comm-peer", {device, execute, std::to_string(commands)}) {}
};

class TestDevice : public testing::Test {
 protected:
  explicit TestDevice(std::string deviceName = "qel GVorn", const Framing& framing = kCommonFraming,
                      Envelope* envelope = nullptr)
      : name(std::move(deviceName)), device(machine, framing, envelope) {
    waits = kShortWaits;
    set("dwResendInterval", 5);
  }
  ~TestDevice() override { Sessions::instance().forgetAll(); }

  void set(const char* value, int number) {
    Settings::ofInstallation().setNumber("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\" + name, value, number);
  }
  std::int32_t connect() { return ConnectDevice(name.c_str(), nullptr); }
  std::int32_t run(const DEV_CMD& command) {
    return ExecuteCommand(name.c_str(), &command, command.timeout, &response);
  }
  // A host finds it as soon as this returns.
  void comeBack() {
    device.comeBack();
    while (!LocalSocket::connect(root / "usb" / name)) std::this_thread::yield();
  }

  const std::string name;
  TestRoot root;
  ScriptedMachine machine;
  UsbEndpoint device;
  Plug plug{device, root / "usb", {name}};
  DEV_RESP response;
};
