#include "platform/extra_values.h"

void ExtraValues::publish(int category, std::string_view name, std::string_view text) {
  const std::lock_guard lock(mutex_);
  categories_[category].insert_or_assign(std::string(name), text);
}

void ExtraValues::clear(int category) {
  const std::lock_guard lock(mutex_);
  categories_.erase(category);
}

ExtraValues::Texts ExtraValues::of(int category) const {
  const std::lock_guard lock(mutex_);
  const auto found = categories_.find(category);
  return found == categories_.end() ? Texts() : found->second;
}
