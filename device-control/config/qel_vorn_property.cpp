#include "device-control/config/qel_vorn_property.h"

#include "device-control/config/option_rows.h"
#include "device-control/config/unit_mapping.h"
#include "device-control/config/vdm_version.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"
#include "platform/settings.h"

namespace {

using namespace keys;

std::string joined(std::string_view before, std::string_view name, std::string_view behind = "") {
  std::string text;
  text.reserve(before.size() + name.size() + behind.size());
  return ((text += before) += name) += behind;
}

std::string inopCountName(int unit) {
  return joined("dwInopCntCassette", std::string(1, static_cast<char>('A' + unit)));
}

}  // namespace

CQelVornProperty& CQelVornProperty::GetInstance() {
  static CQelVornProperty property;
  return property;
}

void CQelVornProperty::set(Option option, std::uint32_t number) {
  const auto place = static_cast<std::size_t>(option);
  values_[place].stored.store(number, std::memory_order_relaxed);
  values_[place].used.store(kOptionRows[place].rule(number), std::memory_order_relaxed);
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
  constexpr auto kTakesRejectsAnyway = unit_mapping::kAnyStandIn | unit_mapping::kRejectOnCashInUnit;
  return GetConvPCU2LCU() & kTakesRejectsAnyway ? 0 : used(Option::GetRjToCashInIfBinFull);
}

std::string CQelVornProperty::FindSNRMapping(const std::string& name) const {
  const auto found = snrMapping_.find(name);
  return found == snrMapping_.end() ? name : found->second;
}

std::uint32_t CQelVornProperty::GetTimeout(std::string_view command) const {
  return storedNumber(kTimeout, joined("dw", command, "Timeout"), 255000);
}
std::uint32_t CQelVornProperty::GetMaxValue(std::string_view cassette) const {
  return storedNumber(kCassette, joined("dwMax", cassette), 0);
}
std::uint32_t CQelVornProperty::GetMinValue(std::string_view cassette) const {
  return storedNumber(kCassette, joined("dwMin", cassette), 0);
}
std::uint32_t CQelVornProperty::GetCassetteValue(std::string_view cassette, std::string_view valueName,
                                                 std::uint32_t otherwise) const {
  return storedNumber(joined(kCassette, "\\", cassette), valueName, otherwise);
}
std::uint32_t CQelVornProperty::GetSysConfigValue(std::string_view name, std::uint32_t otherwise) const {
  return storedNumber(kSysConfig, joined("dw", name), otherwise);
}
std::uint32_t CQelVornProperty::GetBCConfigValue(std::string_view name, std::uint32_t otherwise) const {
  return storedNumber(kBcConfig, joined("dw", name), otherwise);
}
std::uint32_t CQelVornProperty::GetAutoRecoveryValue(std::string_view name, std::uint32_t otherwise) const {
  return storedNumber(kAutoRecovery, joined("dw", name), otherwise);
}
std::uint32_t CQelVornProperty::GetEnableHandCheck4EP() const {
  return rules::onlyOne(GetAutoRecoveryValue("EnableHandCheck4EP", 0));
}
std::uint32_t CQelVornProperty::GetRealMaxAcceptCount() const {
  return rules::oneTo<200, 200>(storedNumber(kCommon, "dwRealMaxAcceptCount", 0));
}
bool CQelVornProperty::IsUnknownDetected() const { return storedNumber(kCommon, "dwUnknownDetected", 0) == 1; }
std::uint32_t CQelVornProperty::GetInopCntCassette(int unit) const {
  return storedNumber(kCassette, inopCountName(unit), 0);
}
std::filesystem::path CQelVornProperty::GetFSNFileName() const {
  constexpr auto kDefault = "SNFsn/CNYGZHM.FSN";
  return pathFromSetting(Qel_GetRegStringValue(kSnr, "PS_FSNFileName", kDefault, false))
      .value_or(installationRoot() / kDefault);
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
  return WriteRegInt(kUtcInfo, "dwLogicalUTCError", rules::onlyOne(value));
}
int CQelVornProperty::SetTotalUTCCntWhenDisableUTC(std::uint32_t count) {
  set(Option::GetTotalUTCCntWhenDisableUTC, count);
  return WriteRegInt(kUtcInfo, "dwTotalUTCCntWhenDisableUTC", count);
}

void CQelVornProperty::SetConvPCU2LCU(std::uint32_t mapping) {
  set(Option::GetConvPCU2LCU, rules::mergedMapping(mapping));
}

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

bool CQelVornProperty::CheckDllFileVersion(std::string* version) {
  constexpr char kTag[] = "CQelVornProperty::CheckDllFileVersion";
  std::string folder = installationRoot() / "Oscavel/Exe/QelVDM/";
  TraceInformation("CQelVornProperty::CQelVornProperty()", "## SPath Check ## \t[szInfoDir]\t[%s]", folder);
  const std::string provider =
      Qel_GetRegStringValue(".Default\\XFS\\LOGICAL_SERVICES\\VendorDependentMode", "provider", "", false);
  folder = Qel_GetRegStringValue(joined("SOFTWARE\\XFS\\SERVICE_PROVIDERS\\", provider), "ExeInfo", folder, false);
  const auto library = (installationRoot() / folder).parent_path() / "libQelVorn4VDM.so";
  TraceAlways(kTag, "VDM Exe Folder : [%s]", library.string());

  const std::string found = libraryVersion(library);
  if (version) *version = found;
  TraceAlways(kTag, found.empty() ? "Could not Search File" : "Version Info : [%s]", found);

  auto check = GetSysConfigValue("CheckVdmFile", 1);
  if (check > 2) check = 1;
  const auto verdict = judgeVdmVersion(found, GetConvPCU2LCU(), check);
  if (verdict.mapping != GetConvPCU2LCU()) set(Option::GetConvPCU2LCU, verdict.mapping);
  TraceAlways(kTag, "dwCheckVdmFile : [%d] bRet : [%d] dwConvPCU2LCU : [0x%x]", check, verdict.accepted,
              verdict.mapping);
  return verdict.accepted;
}
