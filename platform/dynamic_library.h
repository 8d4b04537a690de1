// A library that is loaded by its documented name. A missing one is an ordinary case with a reason.
#pragma once

#include <memory>
#include <string>
#include <string_view>

class DynamicLibrary {
 public:
  DynamicLibrary() = default;
  // "QelUsb", also with ".dll" behind it in any case, means libQelUsb.so: beside the program, then the system's way.
  explicit DynamicLibrary(std::string_view name);

  explicit operator bool() const { return handle_ != nullptr; }
  const std::string& why() const { return why_; }  // of the last failure

  // symbol<decltype(ExecuteCommand)>("ExecuteCommand"), null when the library lacks it.
  template <class Function>
  Function* symbol(const char* name) {
    return reinterpret_cast<Function*>(find(name));
  }

 private:
  void* find(const char* name);

  std::shared_ptr<void> handle_;
  std::string why_;
};
