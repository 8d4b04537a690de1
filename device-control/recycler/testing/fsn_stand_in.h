// For tests with a `TestRoot`: while this object lives, whoever asks for the FSN library gets a stand-in. Its file is
// the head and the records as they came, a glyph the beginning of the field data, a dot matrix their first and last
// byte: "07..00".
#pragma once

#include <dlfcn.h>

#include <stdexcept>
#include <string>

#include "platform/files.h"
#include "platform/testing/program.h"

class FsnStandIn {
 public:
  // A library that is loaded already is found by its name, wherever it lies.
  FsnStandIn() : library_(::dlopen((Program::folder() / "../stand-ins/fsn/libQelMakeFSNFile.so").c_str(), RTLD_NOW)) {
    if (!library_) throw std::runtime_error(::dlerror());
  }
  ~FsnStandIn() { ::dlclose(library_); }
  FsnStandIn(const FsnStandIn&) = delete;
  FsnStandIn& operator=(const FsnStandIn&) = delete;

  static void failNextFile() { replaceFile(installationRoot() / "fsn-fails", ""); }  // and leave the old one as it is

  // Since the last time: "delete FOLDER DAYS;begin RECORDS;append RECORDS;"
  static std::string takeCalls() {
    const auto file = installationRoot() / "fsn-calls.txt";
    auto calls = readFile(file).value_or("");
    std::filesystem::remove(file);
    return calls;
  }

 private:
  void* library_;
};
