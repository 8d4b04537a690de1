// How CQelVornProperty comes into being: the options of options.def and what some banks need.

#include <algorithm>
#include <random>

#include "device-control/config/option_rows.h"
#include "device-control/config/qel_vorn_property.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/qel_trace.h"
#include "device-control/support/vorn_trace.h"
#include "platform/files.h"
#include "platform/ini_file.h"
#include "platform/settings.h"
#include "platform/usb_port.h"

namespace {

constexpr char kTag[] = "CQelVornProperty::CQelVornProperty";

std::string storedText(const OptionRow& row) {
  constexpr std::size_t kLongestSerial = 255;
  const std::string text = Qel_GetRegStringValue(row.key, row.name, row.text, false);
  return row.key == keys::kSpConfig ? text.substr(0, kLongestSerial) : text;
}

std::string storedPath(const OptionRow& row) {
  return pathFromSetting(storedText(row)).value_or(installationRoot() / row.text);
}

// The folders below Oscavel have a line of their own, with their old names.
void tracePathDefault(const OptionRow& row) {
  if (!row.text.starts_with("Oscavel")) return;
  std::string_view word = row.name;
  if (word == "RegisterSerialNumberListDir") word = "RegSerialNoDir";
  if (word == "RejectInfoDir") word = "RejInfoDir";
  if (word == "BackUpPath") word = "BCBackupDir";
  TraceInformation("CQelVornProperty::CQelVornProperty()", "## SPath Check ## \t[m_sz%s]\t[%s]", word,
                   (installationRoot() / row.text).string());
}

// A value that is no number, no path or no USB id, where one belongs: its default counts.
bool isMistaken(std::string_view name, std::string_view text) {
  if (text.empty()) return false;
  if (sameText(name, "UsbId")) return usbIdsFrom(text).empty();
  const auto isOfKind = [&](OptionKind kind) {
    return std::ranges::any_of(kOptionRows,
                               [&](const OptionRow& row) { return row.kind == kind && sameText(row.name, name); });
  };
  const bool hasNoRow =  // it is read with the device, or at each command
      sameText(name, "LogFilePath") || sameText(name, "VornLogFilePath") || sameText(name, "PS_FSNFileName");
  if (hasNoRow || isOfKind(OptionKind::kPath)) return !pathFromSetting(text);
  return (sameText(name.substr(0, 2), "dw") || isOfKind(OptionKind::kNumber)) && !numberFrom(text);
}

// What a hand has written and no program will ever use.
void traceUselessLines() {
  const Settings& settings = Settings::ofInstallation();
  for (const int line : IniFile::load(settings.file()).strayLines())  // its text may be a key
    TraceError(kTag, "settings.ini: line %d has no '=', or no section above it: it counts for nothing", line);
  const auto content = readFile(settings.file()).value_or("");
  const auto lines = split(content, "\n");
  if (const auto line = std::ranges::find_if_not(lines, isUtf8);
      line != lines.end() && !content.starts_with("\xFF\xFE"))
    traceVorn("WARNING", kTag,  // at any level
              formatted("settings.ini: line %d isn't in UTF-8: letters beyond ASCII may be taken for others",
                        line - lines.begin() + 1));
  for (const auto& key : settings.keys())
    for (const auto& [name, text] : settings.entries(key)) {
      if (settings.text(key, name) != text)
        TraceError(kTag, "settings.ini: [%s] has %s twice: the first line counts", key, name);
      else if (isMistaken(name, text))
        TraceError(kTag, "settings.ini: [%s] %s=%s can't be read: the default counts", key, name, printable(text));
    }
}

std::string drawnKey() {
  std::random_device random;
  std::uniform_int_distribution<int> digit('0', '9');
  std::string key(8, '0');
  for (char& c : key) c = static_cast<char>(digit(random));
  return key;
}

}  // namespace

CQelVornProperty::CQelVornProperty() {
  static_assert(kOptionRows.size() == static_cast<std::size_t>(Option::kCount));
  Qel_SetTraceLevel(storedNumber(keys::kCommon, "dwTraceLevel", 1));
  traceUselessLines();
  for (std::size_t i = 0; i < kOptionRows.size(); ++i) {
    const OptionRow& row = kOptionRows[i];
    if (row.kind == OptionKind::kNumber) set(static_cast<Option>(i), storedNumber(row.key, row.name, row.number));
    if (row.kind == OptionKind::kText) values_[i].text = storedText(row);
    if (row.kind == OptionKind::kPath) tracePathDefault(row), values_[i].text = storedPath(row);
  }
  set(Option::GetShutterRetryCount4Retract,
      storedNumber(keys::kAutoRecovery, "dwShutterRetryCount4Retract", stored(Option::GetShutterRetryCount)));
  keepKey();
  if (GetBankCode() == 7) completeMachineNumber();
  if (GetBankCode() == 2) readSerialNumberRules();

  dispenseLimits_ = dispenseLimitsFrom(GetMaxDispenseCountPerValue());
  noteValues_ = noteValuesFrom(GetValuesOfBillCST());
  for (auto& [name, text] : Settings::ofInstallation().entries(keys::kSnrInfoMapping))
    snrMapping_.try_emplace(name, text);
  TraceAlways("CSNRMappingTable::EnumRegistry", "dwCount [%d] ", snrMapping_.size());
  traceOptions();
}

// The key of the files with serial numbers. Without one they are not written, so a failure here costs those files
// and nothing else. A site may put other settings in the place of these, without a key or with another one. So all keys
// that were in use stay in a file of their own, one on a line, the newest first: older files still need them.
void CQelVornProperty::keepKey() {
  const auto file = installationRoot() / "keys/serial-numbers.key";
  std::error_code error;
  const std::string known = readFile(file, &error).value_or("");
  const std::string newest = known.substr(0, known.find_first_of("\r\n"));
  std::string& key = values_[static_cast<std::size_t>(Option::GetKeyManagement)].text;
  if (key.empty()) {
    key = newest.empty() ? drawnKey() : newest;
    if (!Qel_SetRegStringValue(keys::kSysConfig, "KeyManagement", key) && newest.empty()) {
      key.clear();
      return TraceError(kTag, "Could not store a KeyManagement: no serial number file will be written");
    }
  }
  if (key == newest) return;
  if (!error) std::filesystem::permissions(file, std::filesystem::perms(0600), error);  // replacing it keeps them
  if (!error || error == std::errc::no_such_file_or_directory) error = replaceFile(file, key + "\n" + known, 0600);
  if (error) TraceError(kTag, "Could not keep KeyManagement in %s: %s", file.string(), error.message());
}

// Bank 7: the number of the terminal ends the machine number.
void CQelVornProperty::completeMachineNumber() {
  constexpr std::size_t kModel = 11, kNumber = 16, kNumberLength = 8;
  std::string& machine = values_[static_cast<std::size_t>(Option::GetFsnMachineSNo)].text;
  const std::string terminal = Qel_GetRegStringValue(keys::kSnr, "PS_ATMNo", "", false);
  if (terminal.empty() || machine.size() < kNumber)
    return TraceError(kTag, "PS_ATMNo [%s] or FsnMachineSNo [%s] is too short: the machine number stays", terminal,
                      machine);
  machine = machine.substr(0, kNumber) + terminal.substr(0, kNumberLength);
  Qel_SetRegStringValue(keys::kSnr, "PS_MachineSNo", machine.substr(kModel));
}

// Bank 2 keeps the rules for its serial numbers in a file that its own programs read too.
void CQelVornProperty::readSerialNumberRules() {
  constexpr std::uint32_t kDays = 120;
  const auto file = GetSPSerialNoDir() / "Config/SPSerialNoCfg.ini";
  std::error_code error;
  const IniFile rules = IniFile::load(file, &error);
  if (error == std::errc::no_such_file_or_directory)
    error = IniFile::update(file, [](IniFile& ini) {
      return ini.set("CFG", "SavaTime", std::to_string(kDays)) && ini.set("CFG", "IsNeedDailyRecord", "1");
    });
  if (error) TraceError(kTag, "Could not read or make %s: %s", file.string(), error.message());
  set(Option::GetSerialNumberDaysToLeft, numberFrom(rules.get("CFG", "SavaTime", "")).value_or(kDays));
  needDailyRecord_ = rules.get("CFG", "IsNeedDailyRecord", "1") != "0";
}
