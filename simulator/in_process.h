// Simulated devices behind the entries of the device communication library, without the library, bus or processes: for
// tests of what stands above it. Faults of the endpoint work as they do on the bus.
#pragma once

#include <string>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "simulator/usb_endpoint.h"

// As long as it lives, the entries find the device under this name.
class InProcessDevice {
 public:
  InProcessDevice(std::string name, UsbEndpoint& endpoint);
  ~InProcessDevice();
  InProcessDevice(const InProcessDevice&) = delete;
  InProcessDevice& operator=(const InProcessDevice&) = delete;

 private:
  const std::string name_;
};

namespace in_process {

decltype(::GetDllInformation) GetDllInformation;
decltype(::ConnectDevice) ConnectDevice;
decltype(::DisconnectDevice) DisconnectDevice;
decltype(::CancelCommand) CancelCommand;
decltype(::ExecuteCommand) ExecuteCommand;
decltype(::ExecuteCommand2) ExecuteCommand2;
decltype(::UpdateFirmware) UpdateFirmware;  // returns when the device is back from its restart

// Fills a struct of function pointers that are named after the entries. The secure ones go in the clear.
template <class Entries>
Entries entries() {
  Entries all;
  all.GetDllInformation = &GetDllInformation;
  all.ConnectDevice = &ConnectDevice;
  all.DisconnectDevice = &DisconnectDevice;
  all.CancelCommand = &CancelCommand;
  all.ExecuteCommand = all.SecureExecuteCommand = &ExecuteCommand;
  all.ExecuteCommand2 = all.SecureExecuteCommandEx = &ExecuteCommand2;
  all.UpdateFirmware = all.SecureUpdateFirmware = &UpdateFirmware;
  all.SecureUpdateFirmwareEx = [](const char* name, const DEV_CMD* command, std::int32_t timeout, std::int32_t,
                                  DEV_RESP* response) {
    return in_process::UpdateFirmware(name, command, timeout, response);
  };
  return all;
}

}  // namespace in_process
