// The way to simulated USB devices: local sockets in the folder that QEL_USB_BUS names. docs/simulated-usb.md tells
// the protocol; the devices themselves are in simulator/.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include "platform/usb_port.h"

namespace simulated_usb {

// A port has one connection for each of these; its first byte says which.
enum Pipe : std::uint8_t { kControl = 'C', kOut = 'O', kIn = 'I', kBus = 'R' };

// The first byte of each reply.
enum State : std::uint8_t {
  kGood = 0,
  kRefused = 1,        // control: the device is gone; out: not all was taken
  kFailed = 2,         // control: stall or time-out; out: the transfer was reported as failed
  kEndOfTransfer = 1,  // in
  kTimeOut = 2,        // in
};

// What the bus is asked for; 1 to 4 are the steps of the recovery ladder.
enum BusRequest : std::uint8_t { kClaim = 5, kRelease = 6 };

// Null when no device of that name is there.
std::shared_ptr<UsbPort> open(const std::filesystem::path& folder, const std::string& name, std::string& why);

}  // namespace simulated_usb
