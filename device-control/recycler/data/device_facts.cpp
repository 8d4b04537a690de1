#include "device-control/recycler/data/device_facts.h"

#include "platform/text.h"

DeviceFacts::Facts DeviceFacts::get() const {
  const std::lock_guard lock(mutex_);
  return facts_;
}

void DeviceFacts::set(const Facts& facts) {
  const std::lock_guard lock(mutex_);
  facts_ = facts;
}

bool DeviceFacts::isAtLeast(std::string_view version) const {
  const std::lock_guard lock(mutex_);
  const std::string_view own(facts_.mainVersion);
  return !own.empty() && upperCase(own.substr(1)) >= upperCase(version);
}
