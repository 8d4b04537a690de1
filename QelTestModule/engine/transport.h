// The way to a unit as the engine sees it, on USB or on a serial line. Behind each stands a library that is loaded by
// name. Commands and results are the records of the USB transport; the serial one translates.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/usb/qel_usb.h"
#include "platform/dynamic_library.h"
#include "platform/message_window.h"

class Transport {
 public:
  using Record = QelUSB_DLL_DATA_EX;
  struct Attachment {
    std::string device, serialNumber;
    int port;  // these two are for a serial line
    std::uint32_t rate;
    int window;  // hears of results
    ModelLog* log;
  };

  // Null, and `why` tells it for the operator: there is no such library, or it lacks a function.
  static std::unique_ptr<Transport> load(bool serial, std::string& why);
  virtual ~Transport() = default;

  virtual bool attach(const Attachment& unit, long& handle) = 0;
  virtual void detach(long handle) = 0;
  virtual bool end() { return true; }  // after the last detach

  // `value` is the command's number. It comes back with its results; one that is no longer known comes as 0.
  virtual bool write(Record& command) = 0;
  // The result that a message to the window announces. False: it announces none, or none is left.
  virtual bool read(const Message& message, Record& result) = 0;
  virtual bool announcesSeveral() const = 0;           // then `read` is called until it gives false
  virtual std::string failure(long handle) const = 0;  // for people; empty when nothing is known

 protected:
  explicit Transport(const char* library) : library_(library) {}

  template <class Function>
  Function* bind(const char* name) {
    auto* function = library_.symbol<Function>(name);
    if (!function && missing_.empty()) missing_ = name;
    return function;
  }
  virtual bool start() { return true; }  // once all functions are bound

 private:
  DynamicLibrary library_;
  std::string missing_;
};
