// QelUsbConfig.ini: how the transports treat each device. A section bears the name of a device.
//
// Each call reads or writes the file: a value changed by hand or by another process counts at the next call.
//
// The transports go by ten of the keys. The others are kept for programs that read them, and change nothing here.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

struct UsbSettingsKey {
  const char* name;
  int otherwise = 0;  // when the key is missing
};

class CUsbSetupData {
  using Key = UsbSettingsKey;
  // These count.
  static constexpr Key kBulkTimeout{"BULK_TIMEOUT"};
  static constexpr Key kVid{"VID"};
  static constexpr Key kPid{"PID"};
  static constexpr Key kCtrlRecvPacketSize{"CTRL_RECV_PACKET_SIZE"};
  static constexpr Key kBulkSendPacketSize{"BULK_SEND_PACKET_SIZE"};
  static constexpr Key kEncription{"ENCRIPTION"};
  static constexpr Key kEncriptionCE{"ENCRIPTION_CE"};
  static constexpr Key kSensorPolling{"SENSOR_POLLING"};
  static constexpr Key kSensorPollingInterval{"SENSOR_POLLING_INTERVAL"};
  static constexpr Key kUseCRC16{"USE_CRC16"};

  // These don't.
  static constexpr Key kDeviceNameIndex{"DEVICE_NAME_INDEX"};
  static constexpr Key kGuid{"GUID"};
  static constexpr Key kCtrlSendPacketSize{"CTRL_SEND_PACKET_SIZE"};
  static constexpr Key kBulkRecvPacketSize{"BULK_RECV_PACKET_SIZE"};
  static constexpr Key kEncryptionType{"ENCRIPTION_TYPE"};
  static constexpr Key kSensorPollingUsbReset{"SENSOR_POLLING_USB_RESET"};
  static constexpr Key kSensorPollingUsbResetInterval{"SENSOR_POLLING_USB_RESET_INTERVAL"};
  static constexpr Key kSensorPollTopDoor{"SENSOR_POLL_TOPDOOR"};
  static constexpr Key kSensorPollBottomDoor{"SENSOR_POLL_BOTTOMDOOR"};
  static constexpr Key kRememberConnectedDevice{"REMEMBER_CONNECTED_DEVICE", 1};
  static constexpr Key kRNEncription{"RNENCRIPTION"};
  static constexpr Key kHalvexSeqDupTest{"SEQUENCE_DUP_TEST"};
  static constexpr Key kTestControlBulkLength{"TEST_CTRL_BL"};
  static constexpr Key kUseRecovery{"USE_RECOVERY", 1};
  static constexpr Key kDownloadEncryption{"DOWNLOAD_ENCRYPT"};

 public:
  using Name = std::string_view;

  bool LoadIni(const std::filesystem::path& file);  // only keeps the path: the file may come later

  int GetBulkTimeout(Name device) const { return number(device, kBulkTimeout); }
  int GetDeviceNameIndex(Name device) const { return number(device, kDeviceNameIndex); }
  int GetCtrlSendPacketSize(Name device) const { return number(device, kCtrlSendPacketSize); }
  int GetCtrlRecvPacketSize(Name device) const { return number(device, kCtrlRecvPacketSize); }
  int GetBulkSendPacketSize(Name device) const { return number(device, kBulkSendPacketSize); }
  int GetBulkRecvPacketSize(Name device) const { return number(device, kBulkRecvPacketSize); }
  int GetEncription(Name device) const { return number(device, kEncription); }
  int GetEncriptionCE(Name device) const { return number(device, kEncriptionCE); }
  int GetEncryptionType(Name device) const { return number(device, kEncryptionType); }
  int GetSensorPolling(Name device) const { return number(device, kSensorPolling); }
  int GetSensorPollingInterval(Name device) const { return number(device, kSensorPollingInterval); }
  int GetSensorPollingUsbReset(Name device) const { return number(device, kSensorPollingUsbReset); }
  int GetSensorPollingUsbResetInterval(Name device) const { return number(device, kSensorPollingUsbResetInterval); }
  int GetSensorPollTopDoor(Name device) const { return number(device, kSensorPollTopDoor); }
  int GetSensorPollBottomDoor(Name device) const { return number(device, kSensorPollBottomDoor); }
  int GetRememberConnectedDevice(Name device) const { return number(device, kRememberConnectedDevice); }
  int GetRNEncription(Name device) const { return number(device, kRNEncription); }
  int GetHalvexSeqDupTest(Name device) const { return number(device, kHalvexSeqDupTest); }
  int GetUseCRC16(Name device) const { return number(device, kUseCRC16); }
  int GetTestControlBulkLength(Name device) const { return number(device, kTestControlBulkLength); }
  int GetUseRecovery(Name device) const { return number(device, kUseRecovery); }
  int GetDownloadEncryption(Name device) const { return number(device, kDownloadEncryption); }
  std::string GetVID(Name device) const { return text(device, kVid); }
  std::string GetPID(Name device) const { return text(device, kPid); }
  std::string GetGUID(Name device) const;  // "{8-4-4-4-12}", capital digits; zeros when it is missing or no such text

  // False: the disk refused, or the name can't be a section.
  bool SetBulkTimeout(Name device, int value) const { return write(device, kBulkTimeout, value); }
  bool SetDeviceNameIndex(Name device, int value) const { return write(device, kDeviceNameIndex, value); }
  bool SetCtrlSendPacketSize(Name device, int value) const { return write(device, kCtrlSendPacketSize, value); }
  bool SetCtrlRecvPacketSize(Name device, int value) const { return write(device, kCtrlRecvPacketSize, value); }
  bool SetBulkSendPacketSize(Name device, int value) const { return write(device, kBulkSendPacketSize, value); }
  bool SetBulkRecvPacketSize(Name device, int value) const { return write(device, kBulkRecvPacketSize, value); }
  bool SetEncription(Name device, int value) const { return write(device, kEncription, value); }
  bool SetEncriptionCE(Name device, int value) const { return write(device, kEncriptionCE, value); }
  bool SetEncryptionType(Name device, int value) const { return write(device, kEncryptionType, value); }
  bool SetSensorPolling(Name device, int value) const { return write(device, kSensorPolling, value); }
  bool SetSensorPollingInterval(Name device, int value) const { return write(device, kSensorPollingInterval, value); }
  bool SetSensorPollingUsbReset(Name device, int value) const { return write(device, kSensorPollingUsbReset, value); }
  bool SetSensorPollingUsbResetInterval(Name device, int value) const {
    return write(device, kSensorPollingUsbResetInterval, value);
  }
  bool SetSensorPollTopDoor(Name device, int value) const { return write(device, kSensorPollTopDoor, value); }
  bool SetSensorPollBottomDoor(Name device, int value) const { return write(device, kSensorPollBottomDoor, value); }
  bool SetRememberConnectedDevice(Name device, int value) const {
    return write(device, kRememberConnectedDevice, value);
  }
  bool SetRNEncription(Name device, int value) const { return write(device, kRNEncription, value); }
  bool SetHalvexSeqDupTest(Name device, int value) const { return write(device, kHalvexSeqDupTest, value); }
  bool SetUseCRC16(Name device, int value) const { return write(device, kUseCRC16, value); }
  bool SetTestControlBulkLength(Name device, int value) const { return write(device, kTestControlBulkLength, value); }
  bool SetUseRecovery(Name device, int value) const { return write(device, kUseRecovery, value); }
  bool SetDownloadEncryption(Name device, int value) const { return write(device, kDownloadEncryption, value); }
  bool SetVID(Name device, std::string_view id) const { return write(device, kVid, id); }
  bool SetPID(Name device, std::string_view id) const { return write(device, kPid, id); }
  bool SetGUID(Name device, std::string_view id) const;  // also false for a text of another form

 private:
  int number(Name device, const Key& key) const;
  std::string text(Name device, const Key& key) const;
  bool write(Name device, const Key& key, int value) const;
  bool write(Name device, const Key& key, std::string_view value) const;

  std::filesystem::path file_;
};
