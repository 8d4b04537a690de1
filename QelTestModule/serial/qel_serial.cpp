#include "QelTestModule/serial/qel_serial.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/serial/serial_manager.h"

namespace {

// No exception crosses the border.
template <class Use>
int withManager(Use use) noexcept try {
  return use(*CQelSerialManager::GetInstance()) ? 0 : -1;
} catch (...) {
  return -1;
}

// The same between two lines of the toolkit log. A failure leaves the second out.
template <class Use>
int logged(const char* step, Use use) noexcept {
  return withManager([&](CQelSerialManager& manager) {
    auto& log = CTmDataModel::GetInstance()->log;
    log.Log("#### QelSERIAL     %-20sSTART", step);
    if (!use(manager)) return false;
    log.Log("#### QelSERIAL     %-20sEND", step);
    return true;
  });
}

}  // namespace

int QelSERIAL_Init() {
  return logged("Init", [](auto& manager) { return manager.Initialize(); });
}

int QelSERIAL_Final() {
  return logged("Final", [](auto& manager) { return manager.Finalize(); });
}

int QelSERIAL_Attach(long* handle, const char* device, const char* serialNumber, int port, std::uint32_t rate,
                     int window, IQelSerialLog* log) {
  return QelSERIAL_AttachEx(handle, device, serialNumber, port, rate, window, log, CQelSerialDevice::kUsualTimeOut);
}

int QelSERIAL_AttachEx(long* handle, const char* device, const char* serialNumber, int port, std::uint32_t rate,
                       int window, IQelSerialLog* log, std::uint32_t timeOut) {
  if (!handle || !device || window == 0) return -1;
  return logged("Attach", [&](auto& manager) {
    return manager.AttachDevice(*handle, device, serialNumber, port, rate, window, log, timeOut);
  });
}

int QelSERIAL_Detach(long handle) {
  return logged("Detach", [&](auto& manager) { return manager.DetachDevice(handle); });
}

int QelSERIAL_Open(long handle, int port, std::uint32_t rate) {
  return logged("Open", [&](auto& manager) { return manager.OpenDevice(handle, port, rate); });
}

int QelSERIAL_Close(long handle) {
  return logged("Close", [&](auto& manager) { return manager.CloseDevice(handle); });
}

int QelSERIAL_Crypto_Init(const long* handle) {
  return logged("Init", [&](auto& manager) { return handle && manager.Crypto_Initialize(*handle); });
}

int QelSERIAL_WriteData(const QelSERIAL_DLL_DATA* command) {
  return withManager([&](auto& manager) { return manager.WriteData(command); });
}

int QelSERIAL_ReadData(QelSERIAL_DLL_DATA* result) {
  return withManager([&](auto& manager) {
    QelSERIAL_DLL_DATA oldest;
    if (!result || !manager.GetSerialData(result->handle, &oldest)) return false;
    const long handle = result->handle;
    if (oldest.data.empty()) oldest.data = std::move(result->data);
    *result = std::move(oldest);
    const Byte type = result->notifyType;
    if (type == NOTIFY_RECV || type == NOTIFY_MESSAGE || type < NOTIFY_OPEN || type > NOTIFY_SESSION_END)
      manager.SesstionEnd(handle);
    return true;
  });
}

int QelSERIAL_GetErrorString(char* text, int size, int code) {
  withManager([&](auto& manager) {
    if (!text || size <= 0) return false;
    std::fill_n(text, size, '\0');
    manager.GetErrorString(code).copy(text, static_cast<std::size_t>(size - 1));
    return true;
  });
  return 0;
}
