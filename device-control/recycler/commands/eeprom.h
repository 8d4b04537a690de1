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

  // The serial numbers of the recycler and of its recycling unit, ten characters each. 0 or an XFS code.
  int ReadEEPROM(std::string& recycler, std::string& recyclingUnit);
  int WriteSerialNo(std::string_view serialNumber, bool ofRecycler);

 private:
  CommandRunner& runner_;
  CashUnits& units_;
};
