#include "QelTestModule/unit-loader/arguments.h"

#include <gtest/gtest.h>

TEST(Arguments, AreFoundInAnyOrder) {
  const struct {
    const char* line;
    const char* fields;  // nothing: refused
  } cases[] = {
      {"-U:Marsk -C:D -S:MAIN:EPAP:R -V:/fw/a b.bin", "Marsk|D|MAIN:EPAP:R|/fw/a b.bin"},
      {"-V: a  b  -S:X -U: Mar sk -C:d", "Marsk|d|X| a  b "},
      {"-C:V -S:BC -U:Marsk", "Marsk|V|BC|"},
      {"-U:Marsk-C:D -C:V -S:BC", "Marsk-C:D|D|BC|"},
      {"-U:Marsk -C:D -V:x", ""},
      {"-U: -C:D -S:X", ""},
      {"-u:Marsk -C:D -S:X", ""},
      {"", ""},
  };
  for (const auto& [line, fields] : cases) {
    const auto found = ParseArguments(line);
    EXPECT_EQ(found ? found->unit + '|' + found->command + '|' + found->subCommand + '|' + found->value : "", fields)
        << line;
  }
}
