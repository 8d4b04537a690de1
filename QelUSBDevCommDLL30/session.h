// The sessions of the library: one for each logical device name, from its first connect to the end of the process.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "QelUSBDevCommDLL30/shutter_link.h"
#include "QelUSBDevCommDLL30/usb_device.h"
#include "platform/named_lock.h"
#include "secure-channel/handshake.h"

struct Session {
  Session(std::string_view name, const char* typeText);

  const std::string name;
  NamedLock lock;                  // between threads and processes
  std::unique_ptr<UsbDevice> usb;  // one of the two
  std::unique_ptr<ShutterLink> serial;
  SecureSession secure;
};

// Holds a session's device for one call.
class SessionHold {
 public:
  explicit SessionHold(Session& session);  // throws when there can be no lock
  ~SessionHold();
  SessionHold(const SessionHold&) = delete;
  SessionHold& operator=(const SessionHold&) = delete;

 private:
  Session& session_;
};

// Made by the first call into the library; no code runs when it is loaded.
class Sessions {
 public:
  static Sessions& instance();

  std::shared_ptr<Session> find(std::string_view name) const;  // null: never connected
  // The type text chooses the class of a new session only.
  std::shared_ptr<Session> findOrCreate(std::string_view name, const char* typeText);
  void forgetAll();  // for tests, which have an installation root each

 private:
  Sessions();

  mutable std::mutex mutex_;
  std::map<std::string, std::shared_ptr<Session>, std::less<>> byName_;
};

constexpr const char* kLibraryVersion = "V 03.00.09.00";
