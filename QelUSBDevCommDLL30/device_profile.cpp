#include "QelUSBDevCommDLL30/device_profile.h"

#include <algorithm>
#include <cstdlib>

#include "device-control/support/qel_registry.h"
#include "platform/settings.h"
#include "platform/text.h"

using std::chrono::milliseconds;
using Crc = DeviceProfile::Crc;

namespace {

const DeviceProfile kProfiles[] = {
    {.name = "qel GVorn",
     .deviceClass = DeviceClass::Usb6,
     .crc = Crc::UnlessUnset,
     .refusalIsCommunication = true,
     .log = "Marsk",
     .sealedOnce = "7X"},
    {.name = "qel Pindrel", .deviceClass = DeviceClass::Usb1},
    {.name = "Grisset", .deviceClass = DeviceClass::Usb1},
    {.name = "qel Shutter", .deviceClass = DeviceClass::Usb5},
    {.name = "qel SerialShutter", .deviceClass = DeviceClass::Serial},
    {.name = "Yarvel", .deviceClass = DeviceClass::Usb6},
    {.name = "Quillo", .deviceClass = DeviceClass::Usb6},
    {.name = "Krellan", .deviceClass = DeviceClass::Usb6, .resetCommand = 'C', .log = "Krellan"},
    {.name = "qel Obrix",
     .deviceClass = DeviceClass::Usb6,
     .resetCommand = 'C',
     .firmware = milliseconds(5'000),
     .asksAgain = false,
     .statuses = {.successes = "DOB"},
     .busy = "BD",
     .sendAgainCode = "US3",
     .expandByte = true,
     .pausesBetweenTries = true,
     .log = "Obrix"},
    {.name = "Fenwald",
     .deviceClass = DeviceClass::Usb6,
     .resetCommand = 'C',
     .firmware = milliseconds(20'000),
     .crc = Crc::Always,
     .firmwareCrc = true,
     .resynchronises = false,
     .longestControl = 128,
     .alwaysRandom = true,
     .log = "Fenwald"},
    {.name = "qel Dovrik",
     .deviceClass = DeviceClass::Usb3,
     .firmware = milliseconds(5'000),
     .asksAgain = false,
     .log = "Yandro"},
    {.name = "Hamrel", .crc = Crc::UnlessUnset},
    {.name = "Kintra", .slowAnswers = "5QXY"},
    {.name = "Tibrant Series.1", .pollWithParameters = true},
    {.name = "QUARRAND VELMORA DEVICE 2", .statuses = {.reportsWR = true}},
    {.name = "qel Drosk", .log = "Drosk"},
    {.name = ""},
};

struct NumberReader {
  const std::string key;

  int operator()(const char* name, int otherwise) const {
    Qel_GetRegIntValueEx(key, name, otherwise);
    return otherwise;
  }
  milliseconds operator()(const char* name, milliseconds otherwise) const {
    return milliseconds(std::max(0, (*this)(name, static_cast<int>(otherwise.count()))));
  }
  bool operator()(const char* name, bool otherwise) const { return (*this)(name, otherwise ? 1 : 0) == 1; }
};

}  // namespace

std::string_view classNameOf(DeviceClass deviceClass) {
  constexpr std::string_view kNames[] = {"CQelUsb1", "CQelUsb2", "CQelUsb3", "CQelUsb5", "CQelUsb6", "CCommState"};
  return kNames[static_cast<std::size_t>(deviceClass)];
}

const DeviceProfile& profileOf(std::string_view name) {
  return *std::ranges::find_if(kProfiles, [&](const DeviceProfile& row) { return row.name == name || row.name == ""; });
}

DeviceClass deviceClassFor(const DeviceProfile& profile, const char* typeText) {
  if (!typeText) return profile.deviceClass;
  switch (std::atoi(typeText)) {
    case 1: return DeviceClass::Usb1;
    case 3: return DeviceClass::Serial;
    case 4: return DeviceClass::Usb3;
    case 5: return DeviceClass::Usb5;
    case 6: return DeviceClass::Usb6;
    default: return DeviceClass::Usb2;
  }
}

std::string deviceKey(std::string_view name) { return "SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\" + std::string(name); }

std::vector<UsbDeviceRow> usbDeviceTable() {
  const Settings& settings = Settings::ofInstallation();
  const std::string prefix = deviceKey("");
  std::vector<UsbDeviceRow> rows;
  for (const std::string& key : settings.keys()) {
    if (!sameText(std::string_view(key).substr(0, prefix.size()), prefix)) continue;
    for (const UsbId& id : usbIdsFrom(settings.text(key, "UsbId").value_or("")))
      rows.push_back({formatted("pid_%04X", id.product), key.substr(prefix.size())});
  }
  return rows;
}

DeviceSettings DeviceSettings::read(const DeviceProfile& profile, DeviceClass deviceClass, std::string_view name) {
  const NumberReader number{deviceKey(name)};
  DeviceSettings settings;
  std::string ids;
  Qel_GetRegStringValueEx(number.key, "UsbId", ids);
  settings.usbIds = usbIdsFrom(ids);

  settings.afterFirmware = number("dwWaitTime4DownloadEP", settings.afterFirmware);
  if (profile.firmware.count()) settings.afterFirmware = profile.firmware;
  settings.timeout = number("dwTimeout", settings.timeout);
  settings.slowAnswer = number("dwResendTimeout", settings.slowAnswer);
  settings.beforeAskingAgain = number("dwResendInterval", settings.beforeAskingAgain);
  settings.betweenTries = number("dwCmdRetryWaitTime", settings.betweenTries);
  settings.readPrevious = number("dwReadPrevData", profile.asksAgain);
  settings.checkSequenceId = number("dwSequenceID", profile.asksAgain);
  settings.crc = number("dwUseCRCCheck", profile.crc == Crc::UnlessUnset) || profile.crc == Crc::Always;

  if (deviceClass == DeviceClass::Usb5) settings.armsReset = number("dwShutterEPReset", 0) != 0;
  if (deviceClass == DeviceClass::Usb6) settings.armsReset = number("dwEPReset", false);
  settings.endpointReset =
      std::clamp(number("dwUSBResetTimeout", milliseconds(0)), milliseconds(10'000), milliseconds(255'000));

  if (deviceClass == DeviceClass::Usb1 || deviceClass == DeviceClass::Usb3) settings.crc = false;
  if (deviceClass == DeviceClass::Usb1) settings.readPrevious = settings.checkSequenceId = false;
  return settings;
}

LogRules LogRules::of(std::string_view device) {
  const auto contains = [name = upperCase(device)](std::string_view part) { return name.find(part) != name.npos; };
  LogRules rules{.log = std::string(profileOf(device).log)};
  if (rules.log.empty()) Qel_GetRegStringValueEx(deviceKey(device), "EPLogName", rules.log);
  const bool hasOwnKey = rules.log == "Marsk" || rules.log == "Obrix" || rules.log == "Drosk";
  rules.key = hasOwnKey ? device : rules.log;
  if (rules.log == "Marsk") rules.headSize = 36;
  if (rules.log == "Drosk") rules.headSize = 48;
  rules.isRecorded = !contains("SHUTTER");
  rules.isRecycler = contains("VORN") || contains("DRUMBEL");
  rules.firstSubType = device == "Gorvix" || device == "Hestle" ? 1 : 0;
  if (device == "qel Dovrik") rules.logCommand = 'F', rules.logHasOwnError = true;
  return rules;
}
