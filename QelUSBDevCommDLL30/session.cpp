#include "QelUSBDevCommDLL30/session.h"

#include <cerrno>
#include <system_error>

#include "device-control/support/qel_registry.h"
#include "device-control/support/qel_trace.h"

Session::Session(std::string_view deviceName, const char* typeText)
    : name(deviceName), lock("Mutex_For_Velmora_Dll_" + name) {
  const DeviceProfile& profile = profileOf(name);
  const DeviceClass deviceClass = deviceClassFor(profile, typeText);
  if (deviceClass == DeviceClass::Serial)
    serial = std::make_unique<ShutterLink>(name);
  else
    usb = std::make_unique<UsbDevice>(name, profile, deviceClass);
}

SessionHold::SessionHold(Session& session) : session_(session) {
  if (!session.lock.lock()) throw std::system_error(errno, std::generic_category(), "No lock for " + session.name);
  if (session.usb && session.lock.changedHands()) session.usb->wasUsedElsewhere();
}

SessionHold::~SessionHold() {
  if (session_.usb) session_.usb->connection().release();
  session_.lock.unlock();
}

Sessions& Sessions::instance() {
  static Sessions sessions;
  return sessions;
}

Sessions::Sessions() {
  int level = 2;
  Qel_GetRegIntValueEx("SOFTWARE\\ATM\\SPConfig\\DEVCOMM", "dwTraceLevel", level);
  Qel_SetTraceLevel(static_cast<unsigned>(level));
  DevCommSetTraceLevel(static_cast<unsigned>(level));
  DevCommTraceNormal("DevCoMM", "InitInstance", "%s", std::string(69, '-'));
  DevCommTraceNormal("DevCoMM", "InitInstance", "## DevComm30 DLL Version : %s Build : %s %s", kLibraryVersion,
                     __DATE__, __TIME__);
}

std::shared_ptr<Session> Sessions::find(std::string_view name) const {
  const std::lock_guard lock(mutex_);
  const auto known = byName_.find(name);
  return known == byName_.end() ? nullptr : known->second;
}

std::shared_ptr<Session> Sessions::findOrCreate(std::string_view name, const char* typeText) {
  const std::lock_guard lock(mutex_);
  auto& session = byName_[std::string(name)];
  if (!session) session = std::make_shared<Session>(name, typeText);
  return session;
}

void Sessions::forgetAll() {
  const std::lock_guard lock(mutex_);
  byName_.clear();
}
