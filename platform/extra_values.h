// Named texts that programs publish beside their regular answers, each in a category. The last text of a name counts.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <string_view>

class ExtraValues {
 public:
  using Texts = std::map<std::string, std::string, std::less<>>;  // by name

  void publish(int category, std::string_view name, std::string_view text);
  void clear(int category);
  Texts of(int category) const;

 private:
  mutable std::mutex mutex_;
  std::map<int, Texts> categories_;
};
