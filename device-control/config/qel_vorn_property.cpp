#include "device-control/config/qel_vorn_property.h"

#include "device-control/config/rules.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/qel_trace.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"
#include "platform/settings.h"

namespace {

using namespace keys;
using namespace rules;

enum class Kind { kNumber, kText, kPath };

struct Row {
  Kind kind;
  std::string_view key, name;
  std::uint32_t number;
  std::uint32_t (*rule)(std::uint32_t);
  std::string_view text;
};

constexpr Row kRows[] = {
#define NUMBER(accessor, key, name, otherwise, ...) {Kind::kNumber, key, name, otherwise, __VA_ARGS__, ""},
#define FLAG NUMBER
#define COMBINED NUMBER
#define TEXT(accessor, key, name, otherwise) {Kind::kText, key, name, 0, asStored, otherwise},
#define PATH(accessor, key, name, otherwise) {Kind::kPath, key, name, 0, asStored, otherwise},
#include "device-control/config/options.def"
};

std::uint32_t read(std::string_view key, std::string_view name, std::uint32_t otherwise) {
  int value = static_cast<int>(otherwise);
  Qel_GetRegIntValueEx(key, name, value);
  return static_cast<std::uint32_t>(value);
}

std::string readText(std::string_view key, std::string_view name, std::string_view otherwise) {
  std::string text(otherwise);
  Qel_GetRegStringValueEx(key, name, text);
  return text;
}

std::string joined(std::string_view before, std::string_view name, std::string_view behind = "") {
  std::string text;
  text.reserve(before.size() + name.size() + behind.size());
  return ((text += before) += name) += behind;
}

std::string inopCountName(int unit) {
  return joined("dwInopCntCassette", std::string(1, static_cast<char>('A' + unit)));
}

std::string belowRoot(std::string text) {
  while (text.size() > 1 && (text.ends_with('/') || text.ends_with('\\'))) text.pop_back();
  return installationRoot() / text;
}

}  // namespace

CQelVornProperty& CQelVornProperty::GetInstance() {
  static CQelVornProperty property;
  return property;
}

CQelVornProperty::CQelVornProperty() {
  static_assert(std::size(kRows) == static_cast<std::size_t>(Option::kCount));
  for (std::size_t i = 0; i < std::size(kRows); ++i) {
    const Row& row = kRows[i];
    if (row.kind == Kind::kNumber) {
      set(static_cast<Option>(i), read(row.key, row.name, row.number));
    } else {
      std::string text = readText(row.key, row.name, row.text);
      values_[i].text = row.kind == Kind::kPath ? belowRoot(std::move(text)) : std::move(text);
    }
  }
  set(Option::GetShutterRetryCount4Retract,
      read(kAutoRecovery, "dwShutterRetryCount4Retract", stored(Option::GetShutterRetryCount)));

  dispenseLimits_ = dispenseLimitsFrom(GetMaxDispenseCountPerValue());
  noteValues_ = noteValuesFrom(GetValuesOfBillCST());
  for (auto& [name, text] : Settings::ofInstallation().entries(kSnrInfoMapping)) snrMapping_.try_emplace(name, text);
}

void CQelVornProperty::set(Option option, std::uint32_t number) {
  const auto place = static_cast<std::size_t>(option);
  values_[place].stored.store(number, std::memory_order_relaxed);
  values_[place].used.store(kRows[place].rule(number), std::memory_order_relaxed);
}

std::uint32_t CQelVornProperty::GetShutterRetryCount() const {
  const auto command = GetCurrentCommand();
  const bool retracts = command == xfs::kCdmReject || command == xfs::kCdmRetract || command == xfs::kCimRetract;
  return used(retracts ? Option::GetShutterRetryCount4Retract : Option::GetShutterRetryCount);
}

std::uint32_t CQelVornProperty::GetCuMove2RJIfCuEmpty() const {
  return GetPCUEmpty() != 0 ? 2 : used(Option::GetCuMove2RJIfCuEmpty);
}

std::uint32_t CQelVornProperty::GetRjToCashInIfBinFull() const {
  return GetConvPCU2LCU() & 0x4E00 ? 0 : used(Option::GetRjToCashInIfBinFull);
}

std::string CQelVornProperty::FindSNRMapping(const std::string& name) const {
  const auto found = snrMapping_.find(name);
  return found == snrMapping_.end() ? name : found->second;
}

std::uint32_t CQelVornProperty::GetTimeout(std::string_view command) const {
  return read(kTimeout, joined("dw", command, "Timeout"), 255000);
}
std::uint32_t CQelVornProperty::GetMaxValue(std::string_view cassette) const {
  return read(kCassette, joined("dwMax", cassette), 0);
}
std::uint32_t CQelVornProperty::GetMinValue(std::string_view cassette) const {
  return read(kCassette, joined("dwMin", cassette), 0);
}
std::uint32_t CQelVornProperty::GetCassetteValue(std::string_view cassette, std::string_view valueName,
                                                 std::uint32_t otherwise) const {
  return read(joined(kCassette, "\\", cassette), valueName, otherwise);
}
std::uint32_t CQelVornProperty::GetSysConfigValue(std::string_view name, std::uint32_t otherwise) const {
  return read(kSysConfig, joined("dw", name), otherwise);
}
std::uint32_t CQelVornProperty::GetBCConfigValue(std::string_view name, std::uint32_t otherwise) const {
  return read(kBcConfig, joined("dw", name), otherwise);
}
std::uint32_t CQelVornProperty::GetAutoRecoveryValue(std::string_view name, std::uint32_t otherwise) const {
  return read(kAutoRecovery, joined("dw", name), otherwise);
}
std::uint32_t CQelVornProperty::GetEnableHandCheck4EP() const {
  return onlyOne(GetAutoRecoveryValue("EnableHandCheck4EP", 0));
}
std::uint32_t CQelVornProperty::GetRealMaxAcceptCount() const {
  return oneTo<200, 200>(read(kCommon, "dwRealMaxAcceptCount", 0));
}
bool CQelVornProperty::IsUnknownDetected() const { return read(kCommon, "dwUnknownDetected", 0) == 1; }
std::uint32_t CQelVornProperty::GetInopCntCassette(int unit) const { return read(kCassette, inopCountName(unit), 0); }
std::filesystem::path CQelVornProperty::GetFSNFileName() const {
  return belowRoot(readText(kSnr, "PS_FSNFileName", "SNFsn/CNYGZHM.FSN"));
}

int CQelVornProperty::WriteRegInt(std::string_view key, std::string_view valueName, std::uint32_t value) const {
  return Qel_SetRegIntValue(key, valueName, static_cast<int>(value));
}
int CQelVornProperty::SetP6Control(std::uint32_t value) {
  set(Option::GetP6Control, value);
  return WriteRegInt(kCommon, "dwP6Control", value);
}
int CQelVornProperty::SetOutterShutter(std::uint32_t kind) { return WriteRegInt(kSysConfig, "dwOutterShutter", kind); }
int CQelVornProperty::SetUnknownDetected(std::uint32_t value) {
  return WriteRegInt(kCommon, "dwUnknownDetected", value);
}
int CQelVornProperty::SetInopCntCassette(int unit, std::uint32_t count) {
  return WriteRegInt(kCassette, inopCountName(unit), count);
}
int CQelVornProperty::SetLogicalUTCError(std::uint32_t value) {
  set(Option::IsLogicalUTCError, value);
  return WriteRegInt(kUtcInfo, "dwLogicalUTCError", onlyOne(value));
}
int CQelVornProperty::SetTotalUTCCntWhenDisableUTC(std::uint32_t count) {
  set(Option::GetTotalUTCCntWhenDisableUTC, count);
  return WriteRegInt(kUtcInfo, "dwTotalUTCCntWhenDisableUTC", count);
}

void CQelVornProperty::SetConvPCU2LCU(std::uint32_t mapping) { set(Option::GetConvPCU2LCU, mergedMapping(mapping)); }

void CQelVornProperty::SetCurrentCommand(std::uint32_t command) {
  if (command == 0) {
    const auto now = GetCurrentCommand();
    if (now == xfs::kCdmCalibrate || now == xfs::kCdmReset || now == xfs::kCdmTestCashUnits || now == xfs::kCimReset)
      command_ = 0;
    return;
  }
  command_ = command;
  for (auto& flag : unitFlags_) flag = false;
}

void CQelVornProperty::SetUnitFlag(unsigned unit) {
  if (unit < unitFlags_.size()) unitFlags_[unit] = true;
}

std::uint32_t CQelVornProperty::GetUnitFlag(unsigned unit) const {
  return unit < unitFlags_.size() && unitFlags_[unit];
}
