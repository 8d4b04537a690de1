// The bridge to "Mervane", an outside library that joins the three colour planes of a note into one picture file. None
// is shipped. An operation whose entry is missing, or the whole library, does nothing and gives 0.
#pragma once

#include <filesystem>

#include "platform/dynamic_library.h"

class CInitDllCtrl {
 public:
  using Path = std::filesystem::path;

  CInitDllCtrl();

  // These two give what the library gives. The paths reach it as UTF-8.
  int Initialize();
  int MergeImage(const Path& red, const Path& green, const Path& blue, const Path& output);
  int Finalize();  // 1: the library was told

 private:
  DynamicLibrary library_;
};
