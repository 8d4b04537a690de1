#include "QelUSBDevCommDLL30/usb_connection.h"

#include <cerrno>
#include <thread>

namespace {

struct LadderStep {
  std::string_view title;
  std::string_view request;
};
constexpr LadderStep kLadder[] = {
    {"*** step1. Clear stall  ***", "IOCTL_CLEAR_TARGETSTALL"},
    {"*** step2. Reset Hub port ***", "IOCTL_RESET_HUBPORT"},
    {"*** step3. Change Target power state ***", "IOCTL_SET_TARGETPOWERSTATE"},
    {"*** step4. Rebuild drivers stack ***", "IOCTL_REBUILD_STACK"},
    {"*** step5. No further step ***", ""},
};

}  // namespace

UsbConnection::UsbConnection(std::string_view name, const DeviceProfile& profile, DeviceClass deviceClass)
    : name_(name), profile_(profile), deviceClass_(deviceClass), trace_(name, classNameOf(deviceClass)) {}

std::shared_ptr<UsbPort> UsbConnection::port() const {
  const std::lock_guard lock(portMutex_);
  return port_;
}

void UsbConnection::setPort(std::shared_ptr<UsbPort> port) {
  release();
  const std::lock_guard lock(portMutex_);
  port_ = std::move(port);
}

bool UsbConnection::open() {
  settings_ = DeviceSettings::read(profile_, deviceClass_, name_);
  std::string why;
  setPort(UsbPort::open(name_, settings_.usbIds, why));
  if (!port_) {
    if (why != tracedAbsence_)
      trace_(DevCommTraceError, "Connect", "No device: %s (%s, value UsbId)", why, deviceKey(name_));
    tracedAbsence_ = why;
    return false;
  }
  ++openings_;
  soughtInVain_ = false;
  tracedAbsence_.clear();
  if (settings_.armsReset && !pollsArmReset()) armEndpointReset();
  return true;
}

bool UsbConnection::reopen() {
  close();
  return open();
}

void UsbConnection::awaitReturn(const Deadline& end) {
  constexpr auto kOperation = "SendBulkData";
  while (!reopen()) {
    if (end.passed()) return trace_.retried(kOperation, "Reconnection Timeout.");
    std::this_thread::sleep_for(waits.betweenTries);
  }
  trace_(DevCommTraceAlways, kOperation, "ReConnect Success.");
}

UsbPort* UsbConnection::claim() {
  if (port_ && !claimed_) claimed_ = port_->claim();
  return claimed_ ? port_.get() : nullptr;
}

void UsbConnection::release() {
  if (claimed_) port_->release();
  claimed_ = false;
}

UsbConnection::Fault UsbConnection::request(UsbPort* port, const ControlFrame& frame, std::span<Byte> answer) {
  if (!port) return Fault::Request;
  const ControlResult result = port->control(bytesOf(frame).first<sizeof frame>(), answer);
  if (result.state != ControlResult::State::Good) return Fault::Request;
  if (result.count == 0) return Fault::NoByte;
  if (answer[0] != 0) return Fault::DriverError;
  return result.count == answer.size() ? Fault::None : Fault::Length;
}

void UsbConnection::explain(Fault fault, const ControlFrame& frame, std::span<const Byte> answer) const {
  constexpr auto kOperation = "SendControlData";
  switch (fault) {
    case Fault::None: return;
    case Fault::Request: return trace_.retried(kOperation, "Control request failed.");
    case Fault::NoByte: return trace_.retried(kOperation, "No byte returned.");
    case Fault::DriverError: return trace_.retried(kOperation, "Driver error=0x%08X", numberAt(answer, 1, 4));
    case Fault::Length: return trace_.retried(kOperation, "Invalid answer length. Expected=%d", answer.size());
    case Fault::Echo:
      return trace_.retried(kOperation, "MI mismatch send=0x%02X, recv=0x%02X", int(frame.commandClass),
                            int(answer[2]));
  }
}

void UsbConnection::repair(Fault fault, Time pause) {
  std::this_thread::sleep_for(pause);
  if (fault == Fault::DriverError) climbLadder();
  if (fault == Fault::DriverError || fault == Fault::Request) reopen();
}

// A step that fails is traced; opening the device again may still help.
void UsbConnection::climbLadder() {
  if (ladderStep_ == std::size(kLadder)) return;
  const LadderStep& step = kLadder[ladderStep_++];
  trace_(DevCommTraceAlways, "DisableAndEnable", step.title);
  errno = 0;
  if (!step.request.empty() && port_ && !port_->recover(static_cast<int>(ladderStep_)))
    trace_(DevCommTraceError, "DisableAndEnable", "DeviceIoControl(%s) failed with error=%d", step.request, errno);
}
