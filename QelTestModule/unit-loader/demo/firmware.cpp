// A chapter of the demo: a script loads firmware into the simulated recycler, and goes by the exit codes. Ends with 1
// as soon as a step ends otherwise than told.
#include <fmt/core.h>

#include <cstdio>

#include "QelTestModule/unit-loader/testing/installation.h"

int main() {
  Installation site;
  bool good = true;
  const auto call = [&](const std::string& arguments, int code, const char* meaning) {
    fmt::print("  UnitLoader {}\n", arguments);
    std::fflush(stdout);
    const int ended = site.run({arguments});
    good = good && ended == code;
    fmt::print("  {} it ended with {}: {}\n", ended == code ? "✓" : "✗", ended,
               ended == code ? meaning : site.output());
  };

  fmt::print("A script downloads firmware\n");
  const std::string file = Installation::kFirmware;
  call("-U:Marsk -C:D -S:RBU:EPAP:R -V:THIS/" + file, 4, "the file is for another board, and was not sent");
  call("-U:Marsk -C:D -S:MAIN:EPAP:R -V:THIS/" + file, 0, "the recycler took the file, restarted and is back");
  return good && textOf(site.unit.marsk.image('D')) == "FIRMWARE" ? 0 : 1;
}
