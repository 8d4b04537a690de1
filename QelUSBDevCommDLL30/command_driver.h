// Runs one command on a device: it is announced and sent until the device has it, and its answer is asked for until
// it is there. It runs once at most.
#pragma once

#include "QelUSBDevCommDLL30/usb_device.h"

std::int32_t executeCommand(UsbDevice& device, const DEV_CMD& command, UsbDevice::Time timeout,
                            const ExecOptions& options, DEV_RESP& response);

// Sends one image or firmware command. There is one try: the caller decides about another.
std::int32_t updateFirmware(UsbDevice& device, const DEV_CMD& command, UsbDevice::Time timeout,
                            const ExecOptions& options, DEV_RESP& response);
