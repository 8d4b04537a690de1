#include "device-control/recycler/commands/eeprom.h"

#include "device-control/support/vorn_trace.h"

Answer Eeprom::send(const EepromBody& body) { return runner_.run(commands::kEeprom, body); }

int Eeprom::useCountryOfCassettes(bool read, Byte country) {
  EepromBody body{.action = read ? EepromBody::kRead : EepromBody::kWrite, .fields = EepromBody::kCountry};
  const auto units = units_.table();
  for (std::size_t i = 0; i < kCassettes; ++i) {
    if (units[i].usPStatus == kUnitMissing) continue;
    body.selected += areaOf(i);
    body.modules[i].country = country;
  }
  return send(body).code;
}

int Eeprom::UpdateEPRom(std::bitset<kCassettes> targets) {
  EepromBody body{.action = EepromBody::kWrite, .writesLetters = 1};
  for (std::size_t i = 0; i < kCassettes; ++i) {
    if (!targets[i]) continue;
    body.selected += areaOf(i);
    body.modules[i].letter = static_cast<Byte>('A' + i);
  }
  const int result = send(body).code;
  TraceAlways("CMarsk::UpdateEPRom", "##Set CST ID hResult[%x] bModule[0x%02X] Target[%d][%d][%d][%d][%d]", result,
              body.selected, targets.test(0), targets.test(1), targets.test(2), targets.test(3), targets.test(4));
  return result;
}
