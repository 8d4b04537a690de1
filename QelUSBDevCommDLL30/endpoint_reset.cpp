// Devices that reset their own USB endpoint after a silence, when they have been asked to. The host then waits for
// that instead of climbing the recovery ladder.
#include <array>
#include <thread>

#include "QelUSBDevCommDLL30/usb_connection.h"

namespace {

constexpr int kArmTries = 3;
constexpr std::uint16_t kShutterAnswer = 15, kUsualAnswer = 64;

}  // namespace

// Bytes 3 to 5 of the request that arms the reset; class 'P' says that it is to be armed.
Bytes<3> UsbConnection::resetDetail() const {
  return Bytes<3>({Byte(pollsArmReset()), secondsOf(settings_.endpointReset.count()), 0});
}

void UsbConnection::armEndpointReset() {
  const bool isShutter = resetsLikeShutter();
  const ControlFrame frame{.commandClass = isShutter ? 'C' : profile_.resetCommand,
                           .detail = resetDetail(),
                           .answerLength = isShutter ? kShutterAnswer : kUsualAnswer};
  std::array<Byte, kUsualAnswer> buffer{};
  const auto answer = std::span(buffer).first(frame.answerLength);
  trace_.data("SetEPUSBReset", "->", bytesOf(frame));
  for (int attempt = 0; attempt < kArmTries; ++attempt) {
    // The answer isn't looked at.
    if (request(frame, answer) != Fault::Request) {
      trace_(DevCommTraceNormal, "SetEPUSBReset", "DeviceIoControl SUCCESS. Enable=%d, WaitTime=%d", 1,
             settings_.endpointReset.count());
      return;
    }
    std::this_thread::sleep_for(waits.betweenTries);
  }
  trace_(DevCommTraceError, "SetEPUSBReset", "DeviceIoControl failed. Error=%d", errno);
}

void UsbConnection::repairShutter(Fault fault) {
  std::this_thread::sleep_for(fault == Fault::Request ? waits.shutterLeft : waits.betweenTries);
  if (fault == Fault::DriverError) std::this_thread::sleep_for(settings_.endpointReset + waits.shutterReset);
  if (fault == Fault::DriverError || fault == Fault::Request) reopen();
}

void UsbConnection::awaitEndpointReset() {
  if (!resetsItself()) return;
  std::this_thread::sleep_for(settings_.endpointReset + waits.endpointReset);
  const Deadline end(waits.endpointReturn);
  while (!reopen()) {
    if (end.passed()) return trace_(DevCommTraceError, "WaitEPResetAndConnect", "Reconnection Timeout.");
    std::this_thread::sleep_for(waits.betweenTries);
  }
  trace_(DevCommTraceAlways, "WaitEPResetAndConnect", "ReConnect Success.");
  if (pollsArmReset()) armEndpointReset();
}
