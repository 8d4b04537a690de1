// One attached device: a thread that looks for it, runs its commands one after another and misses it when it leaves.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <thread>

#include "QelTestModule/usb/qel_usb.h"
#include "QelTestModule/usb/usb_link.h"
#include "secure-channel/handshake.h"

class UsbDevice {
 public:
  using Command = QelUSB_DLL_DATA_EX;
  using Report = std::function<void(Command)>;

  UsbDevice(long handle, const std::string& name, IQelUsbLog* log, Report report);
  ~UsbDevice();  // ends the exchange that runs

  // False: the device is not open. A command that runs or waits is given up for this one.
  bool write(Command&& command);
  void setPolling(bool on) { polling_ = on; }
  void setPollingInterval(std::chrono::milliseconds interval) { interval_ = interval; }
  // Why its last command failed, and why the device is not open; empty when all is well.
  std::string failure();

 private:
  using Clock = std::chrono::steady_clock;

  void run(const std::stop_token& end);
  void serve(const std::stop_token& end);
  void exchange(Command command, const std::stop_token& stop);
  int exchangePlain(Command command, Command& reply);
  int exchangeSecured(const Command& command, Command& reply, std::string& why);
  void poll(const std::stop_token& stop);

  void setFailure(const std::string& why);
  void setOpen(bool open);
  void report(QelUsbNotify kind, Command record);
  void reportFailure(const Command& command, int error);

  const long handle_;
  const Report report_;
  UsbLink link_;
  bool channelRefused_ = false;  // in the last exchange
  SecureSession session_;
  Clock::time_point polled_;

  std::atomic<bool> polling_ = false;
  std::atomic<std::chrono::milliseconds> interval_;

  std::mutex mutex_;  // guards the rest
  std::condition_variable_any changed_;
  bool open_ = false;
  std::string failure_;  // of the last command
  std::string absence_;  // why the device is not open
  std::optional<Command> next_;
  std::stop_source givenUp_;  // of the last command taken

  std::jthread thread_;  // last: it uses all the others
};
