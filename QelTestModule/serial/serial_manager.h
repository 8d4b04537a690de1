// The serial devices of this process by their handles. Operations give 1, or 0 for an unknown handle or a failure.
// Any thread may call them.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "QelTestModule/serial/serial_device.h"

class CQelSerialManager {
 public:
  static CQelSerialManager* CreateInstance();  // the existing one, if there is one
  static CQelSerialManager* GetInstance() { return CreateInstance(); }
  static void ReleaseInstance();  // ends the devices that are left; no other call may run meanwhile

  int Initialize();
  int Finalize();

  int AttachDevice(long& handle, const char* name, const char* serialNumber, int port, std::uint32_t rate, int window,
                   IQelSerialLog* log, std::uint32_t timeOut);
  int DetachDevice(long handle);
  int OpenDevice(long handle, int port, std::uint32_t rate);
  int CloseDevice(long handle);
  int Crypto_Initialize(long handle);

  int WriteData(const QelSERIAL_DLL_DATA* command);
  int SetSerialData(long handle, const QelSERIAL_DLL_DATA* record);
  int GetSerialData(long handle, QelSERIAL_DLL_DATA* record);
  int SesstionEnd(long handle);

  std::shared_ptr<CQelSerialDevice> FindDeviceFromHDev(long handle) const;
  static std::string GetErrorString(int code);

 private:
  static std::shared_ptr<CQelSerialDevice> CreateDevice(const char* name);

  mutable std::mutex mutex_;
  std::map<long, std::shared_ptr<CQelSerialDevice>> devices_;
};
