// The memory of the recycler's modules, 'U': one function sends it, and the forms fill its body.
#pragma once

#include <bitset>

#include "device-control/recycler/link/context.h"

class Eeprom {
 public:
  explicit Eeprom(const Context& context) : runner_(context.runner), units_(context.units) {}

  Answer send(const EepromBody& body);  // a failure leaves no mark but its trace line

  // The forms for cassettes. Each gives 0 or an XFS code.
  int useCountryOfCassettes(bool read, Byte country);  // of those that aren't missing
  int UpdateEPRom(std::bitset<kCassettes> targets);    // each gets the letter of its place as its ID

 private:
  CommandRunner& runner_;
  CashUnits& units_;
};
