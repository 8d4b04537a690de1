#include "device-control/recycler/data/device_facts.h"

#include "platform/text.h"

bool isVersionAtLeast(std::string_view version, std::string_view least) {
  return !version.empty() && upperCase(version.substr(1)) >= upperCase(least);
}

std::string spacedVersion(std::string_view version) {
  std::string text(version);
  text.resize(7, ' ');
  return text.substr(0, 1) + ' ' + text.substr(1, 2) + '.' + text.substr(3, 2) + '.' + text.substr(5, 2);
}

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
  return isVersionAtLeast(facts_.mainVersion, version);
}
