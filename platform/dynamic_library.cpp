#include "platform/dynamic_library.h"

#include <dlfcn.h>

#include <filesystem>

#include "platform/text.h"

DynamicLibrary::DynamicLibrary(std::string_view name) {
  if (name.size() > 4 && sameText(name.substr(name.size() - 4), ".dll")) name.remove_suffix(4);
  const std::string file = "lib" + std::string(name) + ".so";
  std::error_code error;
  const auto beside = std::filesystem::read_symlink("/proc/self/exe", error).parent_path() / file;
  const bool isThere = !error && std::filesystem::exists(beside, error);
  void* handle = ::dlopen(isThere ? beside.c_str() : file.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (handle)
    handle_ = {handle, [](void* library) { ::dlclose(library); }};
  else
    why_ = printable(std::string_view(::dlerror()));
}

void* DynamicLibrary::find(const char* name) {
  if (!handle_) return nullptr;
  void* address = ::dlsym(handle_.get(), name);
  if (!address) why_ = "no function " + std::string(name);
  return address;
}
