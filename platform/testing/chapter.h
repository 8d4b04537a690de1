// A chapter of the demo tells its steps in plain words, and ends with 1 at the first that goes otherwise than told.
//
//   int main() { return tellChapter([] { expect(terminal.open() == 0, "it is open"); }); }
#pragma once

#include <fmt/core.h>

#include <cstdio>
#include <exception>
#include <string>

// Thrown, so that the programs which the chapter has started end on the way out.
class Failed : public std::exception {};

inline void expect(bool asTold, const std::string& what) {
  fmt::print("  {} {}\n", asTold ? "✓" : "✗", what);
  std::fflush(stdout);
  if (!asTold) throw Failed();
}

// Gives the exit code.
inline int tellChapter(void (*chapter)()) try {
  chapter();
  return 0;
} catch (const Failed&) {
  return 1;
} catch (const std::exception& error) {
  fmt::print("  ✗ {}\n", error.what());
  return 1;
}
