// The bridge to "Tarkwin", an outside library that judges the images of a bill checker. None is shipped. An operation
// whose entry is missing, or the whole library, does nothing and gives 0. Copies share the library.
#pragma once

#include <filesystem>

#include "platform/dynamic_library.h"

// Records of that library; only their addresses pass here.
struct BCIMAGECHECKER_STATEREF;
struct BCIMAGECHECKER_STATRESULT;

class CBCImageChecker {
 public:
  virtual ~CBCImageChecker() = default;

  // These two give what the library gives. The paths reach it as UTF-8.
  int Initialize(int mode, BCIMAGECHECKER_STATEREF* reference, const std::filesystem::path& path);
  int Process(const std::filesystem::path& image, BCIMAGECHECKER_STATRESULT* result);
  int Decision(BCIMAGECHECKER_STATRESULT* result);  // 1: the library was asked; its verdict is in the record

 private:
  DynamicLibrary library_{"Tarkwin"};
};
