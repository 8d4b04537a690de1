#include "device-control/recycler/commands/eeprom.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kSerialTag = "CMarsk::GetSerialNo";

// A module is selected by a bit. Its place in a command is not that in an answer.
struct ModulePlace {
  int bit;
  std::size_t written, read;
};
constexpr ModulePlace kRecycler{0x2000, 9, 8}, kRecyclingUnit{0x4000, 10, 9};

// Of the ten modules of an answer, or none when it is too short. Firmwares differ in the size of their blocks.
std::vector<std::string> serialNumbersOf(const Answer& answer) {
  constexpr std::size_t kModules = 10, kFirst = 19, kCharacters = 10;
  std::vector<std::string> numbers;
  for (const std::size_t block : {2381, 885}) {
    if (answer.response.data.size() < kFirst + (kModules - 1) * block + kCharacters) continue;
    for (std::size_t i = 0; i < kModules; ++i) {
      numbers.push_back(printable(answer.from(kFirst + i * block).first(kCharacters)));
      TraceAlways(kSerialTag, "SerialNo%d : [%10.10s]", i + 1, numbers.back());
    }
    break;
  }
  return numbers;
}

}  // namespace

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

int Eeprom::ReadEEPROM(std::string& recycler, std::string& recyclingUnit) {
  const auto answer = send({.action = EepromBody::kRead, .selected = kRecycler.bit | kRecyclingUnit.bit});
  if (answer.code != 0) return answer.code;
  const auto numbers = serialNumbersOf(answer);
  if (numbers.empty()) {
    TraceError(kSerialTag, "The answer tells no serial numbers: %d bytes", answer.response.data.size());
    return xfs::kHardwareError;
  }
  recycler = numbers[kRecycler.read];
  recyclingUnit = numbers[kRecyclingUnit.read];
  return 0;
}

int Eeprom::WriteSerialNo(std::string_view serialNumber, bool ofRecycler) {
  const auto& module = ofRecycler ? kRecycler : kRecyclingUnit;
  EepromBody body{.action = EepromBody::kWrite, .fields = EepromBody::kSerialNumber, .selected = module.bit};
  body.modules[module.written].serialNumber = serialNumber;
  return send(body).code;
}
