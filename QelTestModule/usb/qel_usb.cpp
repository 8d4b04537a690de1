#include "QelTestModule/usb/qel_usb.h"

#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

#include "QelTestModule/usb/usb_device.h"
#include "platform/message_window.h"

namespace {

// The devices of this process and the queue of their results.
class Manager {
 public:
  long attach(const char* name, int window, IQelUsbLog* log) {
    const std::lock_guard lock(mutex_);
    static long last = 0;
    const long handle = ++last;
    devices_[handle] = std::make_shared<UsbDevice>(handle, name, log, [this, window](QelUSB_DLL_DATA_EX result) {
      const auto kind = result.notifyType;
      {
        const std::lock_guard queue(queueMutex_);
        results_.push_back(std::move(result));
      }
      MessageWindow::post(window, {WM_USB_NOTIFY, kind});
    });
    return handle;
  }

  bool detach(long handle) {
    std::unique_lock lock(mutex_);
    const auto device = devices_.extract(handle);
    lock.unlock();  // the device's thread is joined without it
    return !device.empty();
  }

  std::shared_ptr<UsbDevice> find(long handle) {
    const std::lock_guard lock(mutex_);
    const auto found = devices_.find(handle);
    return found == devices_.end() ? nullptr : found->second;
  }

  bool read(QelUSB_DLL_DATA_EX& result) {
    const std::lock_guard lock(queueMutex_);
    if (results_.empty()) return false;
    result = std::move(results_.front());
    results_.pop_front();
    return true;
  }

 private:
  std::mutex queueMutex_;
  std::deque<QelUSB_DLL_DATA_EX> results_;
  std::mutex mutex_;
  std::map<long, std::shared_ptr<UsbDevice>> devices_;  // last: their threads report to the queue
};

struct Process {
  std::mutex mutex;
  std::shared_ptr<Manager> manager;  // between Init and Final
};

Process& process() {
  static Process all;
  return all;
}

// Lets `use` work with the manager. -1: there is none, or `use` gave false. No exception crosses the border.
template <class Use>
int withManager(Use use) noexcept try {
  auto& all = process();
  std::unique_lock lock(all.mutex);
  const auto manager = all.manager;
  lock.unlock();
  return manager && use(*manager) ? 0 : -1;
} catch (...) {
  return -1;
}

int write(QelUSB_DLL_DATA_EX* command) {
  return withManager([&](Manager& manager) {
    const auto device = command ? manager.find(command->handle) : nullptr;
    return device && device->write(std::move(*command));
  });
}

}  // namespace

int QelUSB_Init() {
  auto& all = process();
  const std::lock_guard lock(all.mutex);
  if (!all.manager) all.manager = std::make_shared<Manager>();
  return 0;
}

int QelUSB_Final() {
  auto& all = process();
  std::unique_lock lock(all.mutex);
  const auto manager = std::exchange(all.manager, nullptr);
  lock.unlock();
  return manager ? 0 : -1;
}

int QelUSB_Attach(long* handle, const char* device, const char*, int window, IQelUsbLog* log) {
  return withManager([&](Manager& manager) {
    if (!handle || !device || window == 0) return false;
    *handle = manager.attach(device, window, log);
    return true;
  });
}

int QelUSB_Detach(long handle) {
  return withManager([&](Manager& manager) { return manager.detach(handle); });
}

int QelUSB_SetOption(long handle, int option, int value) {
  return withManager([&](Manager& manager) {
    const auto device = manager.find(handle);
    if (!device) return false;
    if (option & 1) device->setPolling(value != 0);
    if (option & 2) device->setPollingInterval(std::chrono::milliseconds(value));
    return true;  // 4: the bus finds a device by its name, wherever it is plugged in
  });
}

int QelUSB_Write_Ctrl_Ex(QelUSB_DLL_DATA_EX* command) { return write(command); }
int QelUSB_Write_Bulk_Ex(QelUSB_DLL_DATA_EX* command) { return write(command); }

int QelUSB_Read_Ex(QelUSB_DLL_DATA_EX* result) {
  return withManager([&](Manager& manager) { return result && manager.read(*result); });
}

int QelUSB_GetFailure(long handle, std::string* why) {
  return withManager([&](Manager& manager) {
    const auto device = manager.find(handle);
    if (!device || !why) return false;
    *why = device->failure();
    return true;
  });
}
