// Commands of the secure exports: the handshake and the sealed messages of the secure channel travel as bulk messages
// of their own, with the tries and the recovery of any other command.
#pragma once

#include "QelUSBDevCommDLL30/usb_device.h"
#include "secure-channel/handshake.h"

// What one secure export asks for.
struct SecureExport {
  bool hostIdentity = false;
  bool isFirmware = false;
  bool askForAnswer = false;
};

std::int32_t executeSecurely(UsbDevice& device, SecureSession& session, const DEV_CMD& command, UsbDevice::Time timeout,
                             const SecureExport& how, DEV_RESP& response);
