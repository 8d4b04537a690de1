// The seam to USB devices, for the device-control process and the toolkit alike. One implementation uses libusb;
// the other finds simulated devices as local sockets in the folder that QEL_USB_BUS names.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct UsbId {
  std::uint16_t vendor = 0;
  std::uint16_t product = 0;
};
// "vvvv:pppp", several with commas. What can't be read is left out.
std::vector<UsbId> usbIdsFrom(std::string_view text);

struct Transfer {
  enum class End {
    Full,        // all that was asked for
    OfTransfer,  // the device's own transfer ended
    TimeOut,
    Gone,  // the device has left the bus
  };
  std::size_t count = 0;
  End end = End::Gone;
};

struct ControlResult {
  enum class State { Good, Refused /* device gone */, Failed /* stall or time-out */ };
  State state = State::Refused;
  std::size_t count = 0;
};

class UsbPort {
 public:
  // Null when no such device is on the bus; `why` then says what was looked for.
  static std::shared_ptr<UsbPort> open(const std::string& name, std::span<const UsbId> ids, std::string& why);
  static bool isSimulated();  // then devices are found by their names, and need no ids
  virtual ~UsbPort() = default;

  virtual ControlResult control(std::span<const std::uint8_t, 8> frame, std::span<std::uint8_t> answer) = 0;

  // Before `write` and `read`: one process at a time. False: another one has it.
  virtual bool claim() = 0;
  virtual void release() = 0;
  // One transfer of a head and its data: images of many megabytes go out from where they lie.
  virtual Transfer write(std::span<const std::uint8_t> head, std::span<const std::uint8_t> data,
                         std::chrono::milliseconds limit) = 0;
  Transfer write(std::span<const std::uint8_t> frame, std::chrono::milliseconds limit) {
    return write(frame, {}, limit);
  }
  // Ends when `room` is full or when the device's own transfer ends. A limit of 0 is for what lies ready: on a real bus
  // that takes 1 ms when there is nothing.
  virtual Transfer read(std::span<std::uint8_t> room, std::chrono::milliseconds limit) = 0;

  // False as soon as the device has left the bus, also when nothing is sent.
  virtual bool present() const = 0;

  // Steps of the recovery ladder: 1 clears both bulk endpoints, 2 resets the device, 3 takes its authorisation
  // away and gives it back, 4 binds its driver anew. False: the step failed; opening again may still help.
  virtual bool recover(int step) = 0;
};
