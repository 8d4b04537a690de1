#include "device-control/recycler/firmware/firmware_units.h"

#include "device-control/recycler/link/device_link.h"
#include "platform/text.h"

using enum FirmwarePart;

namespace {

// A recycling unit with the first processor tells "VXXXXXX" while it has no firmware.
std::string runningVersion(const FirmwareUnit& unit) {
  const bool isBlank = unit.part == RecyclingUnit && !unit.forSecondCpu && unit.version.starts_with("VXXXXXX");
  return isBlank ? "V000000" : upperCase(unit.version);
}

// The unit has lost its firmware or its database, and needs its file more than ever.
bool isNone(std::string_view version) { return version.find_first_not_of('0', 1) == version.npos; }

bool replacesItsLoaders(const CheckerModel& checker) {
  constexpr std::pair<std::string_view, std::string_view> kLeastApplication[] = {
      {"53", "V010011"}, {"54", "V010011"}, {"55", "V010021"}, {"56", "V010009"}, {"57", "V010009"}};
  for (const auto& [model, least] : kLeastApplication)
    if (model == checker.model()) return upperCase(checker.application) >= least;
  return true;
}

// Model 24 reads serial numbers only when its FPGA is of the family "0024". Any other takes no images of that model.
std::string_view familyObjection(const FirmwareUnit& unit, const Versions& versions) {
  if (versions.checker.model() != "24" || versions.checker.board.starts_with("0024")) return "";
  if (unit.part == Application) return "<-- It does not support serialNumber but skipped the download for Vostin!!";
  return unit.part == Fpga && versions.allowsFpgaDownload ? "<-- skipped the download for Vostin FPGA!!" : "";
}

}  // namespace

std::string_view FirmwareUnit::device() const {
  switch (part) {
    case UsbShutter: return CQelDevCommWrapper::kUsbShutter;
    case SerialShutter: return CQelDevCommWrapper::kSecondSerialShutter;
    case RecyclingUnit:
    case MainBoard: return CQelDevCommWrapper::kMainUnit;
    default: return CQelDevCommWrapper::kBillChecker;
  }
}

char FirmwareUnit::mi() const { return part == SerialShutter ? 'U' : part == RecyclingUnit ? 'd' : 'D'; }

bool FirmwareUnit::isFitted(bool hasChecker, OuterKind shutter) const {
  if (part == UsbShutter) return shutter != OuterKind::Serial && shutter != OuterKind::Tessly;
  if (part == SerialShutter) return shutter != OuterKind::Serial && shutter != OuterKind::Usb;
  return hasChecker || device() != CQelDevCommWrapper::kBillChecker;
}

bool FirmwareUnit::fitsCpu(const Versions& versions) const {
  if (part != RecyclingUnit && part != MainBoard) return true;
  return (part == MainBoard ? versions.mainCpu : versions.recyclingCpu) != (forSecondCpu ? 0 : 2);
}

std::vector<FirmwareUnit> firmwareUnits(const Versions& versions) {
  const auto& checker = versions.checker;
  const auto model = checker.model();
  const auto ofChecker = [&](std::string_view kind) {
    return formatted(checker.IsBcVersion548() ? "%s-M-Tibrant%s" : "%s-Tibrant%s", kind, model);
  };
  const auto family = model[0] > '3' ? model.substr(0, 1) + 'x' : model;  // newer models share their databases

  std::vector<FirmwareUnit> units{{Fpga, ofChecker("EPFP"), checker.board}};
  for (int number = 0; const auto& database : versions.databases)
    units.push_back({Database, formatted("EPDB-Tibrant%s-%s", family, database.name), database.version, ++number});
  units.insert(units.end(), {{Application, ofChecker("EPAP"), checker.application},
                             {Loader, ofChecker("EPBT"), versions.boot},
                             {Loader, ofChecker("EPPL"), versions.preLoader},
                             {UsbShutter, "EPAP-Marsk-Quess", versions.shutter},
                             {SerialShutter, "EPAP-Wirra-SUSB", versions.shutter},
                             {RecyclingUnit, "EPAP-Marsk-RBUBD", versions.recyclingUnit},
                             {RecyclingUnit, "EPAP-MarskTI-RBUBD", versions.recyclingUnit, 0, true},
                             {MainBoard, "EPAP-Marsk-MAINBD", versions.main},
                             {MainBoard, "EPAP-MarskTI-MAINBD", versions.main, 0, true}});
  return units;
}

bool IsValidVersion(std::string_view version, bool ofFpga) {
  const auto areDigits = [](std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; };
  if (ofFpga) return version.size() >= 8 && areDigits(version.substr(0, 8));
  return version.size() == 7 && std::string_view("DTV").find(version[0]) != version.npos &&
         areDigits(version.substr(1));
}

Verdict judgeFile(std::string_view fileVersion, const FirmwareUnit& unit, const FirmwareUnit* before,
                  const Versions& versions, DownloadOption option) {
  const auto running = runningVersion(unit);
  if (!IsValidVersion(fileVersion, unit.part == Fpga)) return {Verdict::kSkip, "Firmware(Bin) file is invalid"};
  if (!IsValidVersion(running, unit.part == Fpga)) return {Verdict::kSkip, "Firmware version is invalid"};
  if (unit.part == Loader && !replacesItsLoaders(versions.checker))
    return {Verdict::kSkip, "It doesn't support to update Preloader & Bootloader!!"};

  if (option == DownloadOption::Different) {
    if (fileVersion == running) return {Verdict::kSkip};
  } else if (fileVersion <= running) {
    return {Verdict::kSkip, "Firmware version equal or greater than Bin file version"};
  } else if (before && running < runningVersion(*before) && !isNone(running)) {
    return {Verdict::kRetire, "Firmware has been downgraded"};
  }
  const auto objection = familyObjection(unit, versions);
  return {objection.empty() ? Verdict::kSend : Verdict::kSkip, objection};
}
