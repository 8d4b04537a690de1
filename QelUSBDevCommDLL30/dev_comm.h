// The interface of the device communication library: 18 C functions that its callers bind by name.
//
// A device is addressed by its logical name ("qel GVorn"). Each command export runs one exchange on the caller's
// thread and holds the device's lock for the whole of it; CancelCommand and StopCommand pass a running command.
// The records own their memory: nobody frees a block across the border. Time-outs are milliseconds.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/device_frames.h"

struct DEV_CMD {
  char commandClass = 'A';
  std::uint8_t bulkMi = 0;  // 0: control phase only
  std::array<std::uint8_t, 4> parameter{};
  std::int32_t timeout = 0;                // ms
  std::uint16_t controlAnswerLength = 64;  // 0 also means 64
  std::uint16_t bulkHeadReadLength = 64;   // 0 also means 64
  std::span<const std::uint8_t> data = {};
};

struct DEV_RESP {
  std::int32_t result = kResultNone;
  std::string errorCode = {};           // six characters, or empty
  std::vector<std::uint8_t> data = {};  // what came after the answer head, and no more
  std::uint32_t declaredLength = 0;     // the device's own count: never a bound for `data`
};

struct UsbDeviceRow {
  std::string match;  // "pid_" and four upper-case hexadecimal digits
  std::string name;   // logical device name
};

struct DllInformation {
  std::string version;      // "V 03.00.09.00"
  std::string description;  // "Qel USB communication DLL"
  std::vector<UsbDeviceRow> devices = {};
};

#define QEL_EXPORT __attribute__((visibility("default")))

extern "C" {

QEL_EXPORT std::int32_t GetDllInformation(DllInformation* information);
QEL_EXPORT std::int32_t ConnectDevice(const char* name, const char* type);
QEL_EXPORT std::int32_t DisconnectDevice(const char* name);
QEL_EXPORT std::int32_t CancelCommand(const char* name);
QEL_EXPORT std::int32_t StopCommand(const char* name);
QEL_EXPORT std::uint8_t GetSequenceID(const char* name, const DEV_CMD* command);
QEL_EXPORT std::int32_t SetExpandConfig(const char* name, std::uint8_t configuration);

QEL_EXPORT std::int32_t ExecuteCommand(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                       DEV_RESP* response);
QEL_EXPORT std::int32_t ExecuteCommandEx(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                         DEV_RESP* response);
QEL_EXPORT std::int32_t ExecuteCommand2(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                        std::int32_t readPrevious, DEV_RESP* response);
QEL_EXPORT std::int32_t ReadNextData(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                     DEV_RESP* response);
QEL_EXPORT std::int32_t UpdateFirmware(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                       DEV_RESP* response);

QEL_EXPORT std::int32_t SecureExecuteCommand(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                             DEV_RESP* response);
QEL_EXPORT std::int32_t SecureUpdateFirmware(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                             DEV_RESP* response);
QEL_EXPORT std::int32_t SecureExecuteCommandEx(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                               std::int32_t readPrevious, DEV_RESP* response);
QEL_EXPORT std::int32_t SecureUpdateFirmwareEx(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                               std::int32_t readPrevious, DEV_RESP* response);
QEL_EXPORT std::int32_t SecureResendExecuteCommand(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                                   DEV_RESP* response);
QEL_EXPORT std::int32_t SecureResendUpdateFirmware(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                                   DEV_RESP* response);
}
