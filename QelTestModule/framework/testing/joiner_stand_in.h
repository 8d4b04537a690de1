// For tests with a `TestRoot`: while this object lives, whoever asks for the colour joiner gets a stand-in. Its init
// entry gives 2, its join entry 3.
#pragma once

#include <dlfcn.h>

#include <stdexcept>
#include <string>

#include "platform/files.h"
#include "platform/testing/program.h"

class JoinerStandIn {
 public:
  // "whole" or "without-close". A library that is loaded already is found by its name, wherever it lies.
  explicit JoinerStandIn(const std::string& kind = "whole")
      : library_(
            ::dlopen((Program::folder() / "../stand-ins" / ("joiner-" + kind) / "libMervane.so").c_str(), RTLD_NOW)) {
    if (!library_) throw std::runtime_error(::dlerror());
  }
  ~JoinerStandIn() { ::dlclose(library_); }
  JoinerStandIn(const JoinerStandIn&) = delete;
  JoinerStandIn& operator=(const JoinerStandIn&) = delete;

  // One line for each: "init", "join RED GREEN BLUE OUTPUT", "close".
  std::string calls() const { return readFile(installationRoot() / "joiner-calls.txt").value_or(""); }

 private:
  void* library_;
};
