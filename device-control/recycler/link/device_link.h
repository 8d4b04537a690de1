// The recycler's only road to its devices: it binds the communication library, connects the devices, sends each
// command through the plain or the secure entry, and turns what goes wrong into the error codes that the terminal
// sees.
//
// Any thread may call: the library lets one command at a time through to a device.
#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/outer_kind.h"
#include "device-control/support/error_codes.h"
#include "platform/dynamic_library.h"

// The entries that the recycler binds. A test fills them with functions of its own.
struct DevCommEntries {
  decltype(&::GetDllInformation) GetDllInformation = nullptr;
  decltype(&::ConnectDevice) ConnectDevice = nullptr;
  decltype(&::DisconnectDevice) DisconnectDevice = nullptr;
  decltype(&::CancelCommand) CancelCommand = nullptr;
  decltype(&::ExecuteCommand) ExecuteCommand = nullptr;
  decltype(&::UpdateFirmware) UpdateFirmware = nullptr;
  decltype(&::SecureExecuteCommand) SecureExecuteCommand = nullptr;
  decltype(&::SecureUpdateFirmware) SecureUpdateFirmware = nullptr;
  decltype(&::SecureExecuteCommandEx) SecureExecuteCommandEx = nullptr;
  decltype(&::SecureUpdateFirmwareEx) SecureUpdateFirmwareEx = nullptr;
  decltype(&::ExecuteCommand2) ExecuteCommand2 = nullptr;

  // Empty, with a line in the trace, when the library or one of its entries is missing.
  static DevCommEntries of(DynamicLibrary& library);
};

enum class SecureChannel { Old, New, None };  // the one that the main unit speaks

class CQelDevCommWrapper {
 public:
  static constexpr std::string_view kMainUnit = "qel GVorn", kBillChecker = "qel Pindrel", kUsbShutter = "qel Shutter",
                                    kSerialShutter = "qel SerialShutter", kSecondSerialShutter = "Tessly";

  CQelDevCommWrapper(CQelVornProperty& options, ErrorCodes& errors, ExtraValues& extraValues,
                     const DevCommEntries& entries);
  ~CQelDevCommWrapper();

  int ConnectDevice();  // 0 or an XFS code
  int DisconnectDevice();

  // What the library answered (DevReturn), or kInternalError when it isn't there. `response` tells what became of
  // the command; a lost answer (3) arrives as 8. `plainSystemInfo`: before the secure channel is known.
  int ExecuteCommand(std::string_view device, const DEV_CMD& command, DEV_RESP& response, bool plainSystemInfo = false);
  // An answer of the main unit that turns out to be useless leaves the marks of a lost one, and reads like one.
  int takeAsLost(DEV_RESP& response);
  int UpdateFirmware(std::string_view device, const DEV_CMD& command, DEV_RESP& response);

  std::string GetErrorCode() const;  // the last one, seven characters
  void SetErrorCode(std::string_view code);
  void ResetErrorCode() { SetErrorCode(kNoError); }

  // What the settings say until the connect, and then what has answered.
  OuterKind outerKind() const;
  void dropOuterShutter();                            // until the process ends
  static std::string keyOf(std::string_view device);  // of its settings

  SecureChannel secureChannel() const { return secureChannel_; }
  void setSecureChannel(SecureChannel channel) { secureChannel_ = channel; }

 private:
  enum class Device { MainUnit, OuterShutter, BillChecker };
  struct OuterDevice {
    std::uint32_t kind;  // dwOutterShutter; 4: driven through a library of its own
    std::string name;
    bool secure;
  };

  static OuterDevice outerShutterOf(std::uint32_t kind);
  OuterDevice outerShutter() const;
  int connect(std::string_view device);
  int AutoDetectOutterShutter();
  Device deviceOf(std::string_view name) const;
  bool usesSecureEntry(Device device) const;
  void noteCassetteError(const std::string& code);
  void noteCheckerState(int result);
  void noteError(std::string_view device, int returned, DEV_RESP& response);
  void reportError(std::string_view code);

  CQelVornProperty& options_;
  ErrorCodes& errors_;
  ExtraValues& extraValues_;
  const DevCommEntries entries_;
  const bool checkerFitted_;

  std::atomic<SecureChannel> secureChannel_ = SecureChannel::None;
  std::atomic<int> checkerState_ = -1;  // as published last
  mutable std::mutex mutex_;            // guards what follows
  OuterDevice outerShutter_;
  std::string errorCode_{kNoError}, cassetteErrorCode_{kNoError};
};
