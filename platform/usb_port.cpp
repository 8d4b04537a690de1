#include "platform/usb_port.h"

#include <cstdlib>

#include "platform/attached_usb.h"
#include "platform/simulated_usb.h"
#include "platform/text.h"

constexpr const char* kBusVariable = "QEL_USB_BUS";

std::vector<UsbId> usbIdsFrom(std::string_view text) {
  std::vector<UsbId> ids;
  for (const auto& part : split(text, ",")) {
    const auto id = trimmed(part);
    const auto colon = id.find(':');
    if (colon == id.npos) continue;
    const auto vendor = numberFrom("0x" + std::string(id.substr(0, colon)));
    const auto product = numberFrom("0x" + std::string(id.substr(colon + 1)));
    if (vendor && product && *vendor <= 0xFFFF && *product <= 0xFFFF)
      ids.push_back({static_cast<std::uint16_t>(*vendor), static_cast<std::uint16_t>(*product)});
  }
  return ids;
}

bool UsbPort::isSimulated() {
  const char* bus = std::getenv(kBusVariable);
  return bus && *bus;
}

std::shared_ptr<UsbPort> UsbPort::open(const std::string& name, std::span<const UsbId> ids, std::string& why) {
  return isSimulated() ? simulated_usb::open(std::getenv(kBusVariable), name, why) : attached_usb::open(ids, why);
}
