#include "QelTestModule/serial/serial_manager.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/text.h"

namespace {

constexpr std::pair<int, const char*> kErrorTexts[] = {
    {0, "SERIAL Open OK"},
    {2, "Watting Response..."},
    {3, "SERIAL Close OK"},
    {4, "SERIAL is not ready"},
    {5, "SERIAL is not opened"},
    {6, "Control Error: IOCTL_GENERAL"},
    {7, "Control Error: IOCTL_RESET_HUBPORT"},
    {8, "Control Error: IOCTL_REBUILD_STACK"},
    {kSerialWriteFailed, "SERIAL Error: Write failed"},
    {kSerialReadFailed, "SERIAL Error: Read failed"},
    {kSerialOpenFailed, "SERIAL open error"},
    {13, "Encryption certificate Success"},
    {14, "The command canceled by telecommunication restoration. Please send the command again."},
    {15, "System reset"},
    {16, "Recovery failed"},
    {17, "Pre-process of session failed."},
    {18, "Post-process of session failed."},
    {kSerialAckFailed, "Send ACK failed."},
    {kSerialEnqFailed, "Send ENQ failed."},
    {kSerialTooLong, "Send Buffer overflow error."},
    {kSerialTimeOut, "Command timeout error."},
};

std::mutex instanceMutex;
std::unique_ptr<CQelSerialManager> instance;
std::atomic<long> lastHandle = 0;

CTmLog& toolkitLog() { return CTmDataModel::GetInstance()->log; }

void logStep(const char* step, const char* phase) { toolkitLog().Log("#### Manager   %-20s%s", step, phase); }

void logStep(const char* step, const char* phase, std::string_view name, const char* more = "") {
  toolkitLog().Log("#### Manager   %-20s%-20s(%10s)%s", step, phase, name, more);
}

void logPortStep(const CQelSerialDevice& device, const char* step, const char* phase, const char* gap) {
  toolkitLog().Log("#### Device    %-14s%-20s(%10s): DeviceHandle: 0x%08u,%sSerialNumber: %s", step, phase,
                   device.GetDeviceName(), device.GetDeviceHandle(), gap, device.GetSerialNumber());
}

}  // namespace

CQelSerialManager* CQelSerialManager::CreateInstance() {
  const std::lock_guard lock(instanceMutex);
  if (!instance) instance = std::make_unique<CQelSerialManager>();
  return instance.get();
}

void CQelSerialManager::ReleaseInstance() {
  const std::lock_guard lock(instanceMutex);
  instance.reset();
}

int CQelSerialManager::Initialize() {
  logStep("Initialize", "START");
  logStep("Initialize", "END");
  return 1;
}

int CQelSerialManager::Finalize() {
  logStep("Finalize", "START");
  logStep("Finalize", "END");
  return 1;
}

int CQelSerialManager::AttachDevice(long& handle, const char* name, const char* serialNumber, int port,
                                    std::uint32_t rate, int window, IQelSerialLog* log, std::uint32_t timeOut) {
  constexpr const char* kStep = "AttachDevice";
  handle = 0;
  logStep(kStep, "START", name ? name : "");
  const auto device = name ? CreateDevice(name) : nullptr;
  if (!device) return logStep(kStep, "ERROR", name ? name : ""), 0;

  device->SetDeviceHandle(++lastHandle);
  device->SetDeviceName(name);
  device->SetSerialNumber(serialNumber ? serialNumber : "");
  device->SetNotifyWindow(window);
  device->SetLog(log);
  device->SetDeviceTimeout(timeOut);
  device->Initialize();
  handle = device->GetDeviceHandle();
  {
    const std::lock_guard lock(mutex_);  // before the first record: its window may belong to another thread
    devices_[handle] = device;
  }
  if (!device->DeviceOpen(port, rate)) logStep(kStep, "ERROR", name, ": Failed to open for device notification.");
  logStep(kStep, "END", name);
  return 1;
}

std::shared_ptr<CQelSerialDevice> CQelSerialManager::CreateDevice(const char* name) try {
  logStep("CreateDevice", "START", name);
  auto device = std::make_shared<CQelSerialDevice>();
  logStep("CreateDevice", "END", name);
  return device;
} catch (const std::exception&) {  // no memory, or no descriptors
  return nullptr;
}

int CQelSerialManager::DetachDevice(long handle) {
  std::unique_lock lock(mutex_);
  const auto entry = devices_.extract(handle);
  lock.unlock();  // the device's threads are joined without it
  if (entry.empty()) return 0;
  entry.mapped()->SetNotifyWindow(0);  // nobody could read a record any more
  const auto name = entry.mapped()->GetDeviceName();
  logStep("DetachDevice", "START", name);
  entry.mapped()->Finalize();
  logStep("DetachDevice", "END", name);
  return 1;
}

int CQelSerialManager::OpenDevice(long handle, int port, std::uint32_t rate) {
  const auto device = FindDeviceFromHDev(handle);
  if (!device) return 0;
  logPortStep(*device, "Open", "START", " ");
  const int opened = device->DeviceOpen(port, rate);
  logPortStep(*device, "Open", "END", " ");
  return opened;
}

int CQelSerialManager::CloseDevice(long handle) {
  const auto device = FindDeviceFromHDev(handle);
  if (!device) return 0;
  logPortStep(*device, "Close", "START", "  ");
  const int closed = device->DeviceClose();
  logPortStep(*device, "Close", "END", "  ");
  return closed;
}

int CQelSerialManager::Crypto_Initialize(long handle) {
  const auto device = FindDeviceFromHDev(handle);
  if (!device) return 0;
  logStep("Initialize", "START");
  device->SerialCryptoSession();
  logStep("Initialize", "END");
  return 1;
}

int CQelSerialManager::WriteData(const QelSERIAL_DLL_DATA* command) {
  const auto device = command ? FindDeviceFromHDev(command->handle) : nullptr;
  return device && device->SetWriteData(*command);
}

int CQelSerialManager::SetSerialData(long handle, const QelSERIAL_DLL_DATA* record) {
  const auto device = FindDeviceFromHDev(handle);
  return device && device->results.SetSerialData(record);
}

int CQelSerialManager::GetSerialData(long handle, QelSERIAL_DLL_DATA* record) {
  const auto device = FindDeviceFromHDev(handle);
  return device && device->results.GetSerialData(record);
}

int CQelSerialManager::SesstionEnd(long handle) {
  const auto device = FindDeviceFromHDev(handle);
  return device && device->SetSessionStatus();
}

std::shared_ptr<CQelSerialDevice> CQelSerialManager::FindDeviceFromHDev(long handle) const {
  const std::lock_guard lock(mutex_);
  const auto found = devices_.find(handle);
  return found == devices_.end() ? nullptr : found->second;
}

std::string CQelSerialManager::GetErrorString(int code) {
  const auto* known = std::ranges::find(kErrorTexts, code, &std::pair<int, const char*>::first);
  return known != std::end(kErrorTexts) ? known->second : formatted("Unknown error code: %d", code);
}
