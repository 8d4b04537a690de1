// USB devices that are really attached, through libusb.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "platform/usb_port.h"

namespace attached_usb {

// The first attached device with one of these ids that has a bulk endpoint each way; null when there is none.
std::shared_ptr<UsbPort> open(std::span<const UsbId> ids, std::string& why);

}  // namespace attached_usb
