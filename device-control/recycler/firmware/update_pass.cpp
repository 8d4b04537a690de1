#include "device-control/recycler/firmware/update_pass.h"

#include <algorithm>

#include "device-control/recycler/firmware/firmware_files.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "platform/files.h"

namespace {

constexpr std::string_view kTag = "CMarsk::UpdateFirmware";

std::vector<std::pair<std::string, std::string>> namedVersions(const Versions& versions) {
  std::vector<std::pair<std::string, std::string>> named{{"MainEpVer", versions.main},
                                                         {"Rbu_EpVer", versions.recyclingUnit},
                                                         {"BCVersion", versions.checker.application},
                                                         {"BcAlgoVer", versions.algorithm},
                                                         {"BcDataBas", versions.extra},
                                                         {"MainBdVer", versions.mainBoard},
                                                         {"RbuBodVer", versions.recyclingUnitBoard},
                                                         {"BcBoadVer", versions.checker.board}};
  for (int number = 0; const auto& database : versions.databases)
    named.emplace_back(formatted("DBVer%d(%s)  ", ++number, database.name), database.version);
  return named;
}

}  // namespace

UpdatePass::Outcome UpdatePass::UpdateFirmware(const Versions& versions, std::span<const FirmwareUnit> updated,
                                               bool isLast) {
  TraceNormal(kTag, "UpdateFirmware");
  TraceNormal(kTag, "## BC FPGA Module : [%s]", versions.checker.board);
  if (versions.checker.IsBcVersion548()) TraceNormal(kTag, "## UV CIS BC Module");
  TraceNormal(kTag, "## FPGA Version [%s] byZorCPUMain[%d] byZorCPURbuu[%d]", versions.checker.model(),
              versions.mainCpu, versions.recyclingCpu);

  Outcome outcome;
  bool holdsMainBoardBack = false;  // a new one might not run the old recycling unit
  for (const auto& unit : firmwareUnits(versions)) {
    if (!unit.isFitted(checker_.isFitted(), link_.outerKind())) continue;
    if (unit.database != 0 && versions.databases[static_cast<std::size_t>(unit.database - 1)].isUnusable) {
      deleteDatabase(unit.database, outcome);
      continue;
    }
    const auto file = fileToSend(unit, updated, versions);
    if (!file) continue;
    if (unit.part == FirmwarePart::MainBoard && holdsMainBoardBack)
      TraceWarning(kTag, "<-- Because Failed to Download RBU Module skipped the downlaod to Main Module!!");
    else if (!send(unit, *file, outcome) && isLast && unit.part == FirmwarePart::RecyclingUnit)
      holdsMainBoardBack = true;
  }
  return outcome;
}

void UpdatePass::deleteDatabase(int number, Outcome& outcome) {
  TraceNormal(kTag, "## Delete DB(index=%d)", number);
  outcome.hasTried = true;
  if (checker_.deleteDatabase(number) != 0) return;
  outcome.checkerMustReboot = outcome.mustConfigure = true;
  Qel_SetRegStringValue("SOFTWARE\\ATM\\EP_Version", formatted("Vorn_BCDB%d", number), "");
}

std::optional<std::filesystem::path> UpdatePass::fileToSend(const FirmwareUnit& unit,
                                                            std::span<const FirmwareUnit> updated,
                                                            const Versions& versions) const {
  const auto option = static_cast<DownloadOption>(options_.GetEPDownloadOption());
  if (option == DownloadOption::None) return std::nullopt;
  const auto file = FindFirmwareFile(options_.GetEPDownloadDir(), unit, option);
  if (!file || !unit.fitsCpu(versions)) return std::nullopt;
  const auto version = GetFileVersion(*file);
  TraceNormal(kTag, "## %s Bin File Version=[%s] EP Version=[%s]", unit.prefix, version, unit.version);
  const auto before = std::ranges::find_if(
      updated, [&](const auto& each) { return each.prefix == unit.prefix && each.database == unit.database; });
  const auto verdict = judgeFile(version, unit, before == updated.end() ? nullptr : &*before, versions, option);
  if (!verdict.warning.empty()) TraceWarning(kTag, "%s", verdict.warning);
  if (verdict.action == Verdict::kRetire) retireFile(*file, unit, options_.GetDelBinFileWhenDowngrade() != 0);
  return verdict.action == Verdict::kSend ? file : std::nullopt;
}

// False: the download has failed. A file that is empty or can't be read is as good as none.
bool UpdatePass::send(const FirmwareUnit& unit, const std::filesystem::path& file, Outcome& outcome) {
  std::error_code error;
  const auto content = readFile(file, &error);
  if (!content) {
    TraceWarning(kTag, "Failed to open bin file with error=%d", error.value());
    return true;
  }
  TraceInformation(kTag, "%s(bin size=%d, data size=%d)", file.string(), content->size(),
                   content->size() + headSizeOf(unit));
  if (content->empty()) return true;

  const int result = download_.UpdateDownload(unit, bytesOf(std::string_view(*content)));
  options_.SetInitialInfoRequired(true);
  outcome.hasTried = true;
  // Also after a failure: it may have taken the image and restarted, and only its answer is lost.
  if (unit.device() == CQelDevCommWrapper::kMainUnit) outcome.mustConfigure = true;
  if (result != 0) return false;
  TraceNormal(kTag, "## Success to download for %s", GetFileVersion(file));
  outcome.updated.push_back(unit);
  if (unit.device() == CQelDevCommWrapper::kBillChecker) outcome.checkerMustReboot = outcome.mustConfigure = true;
  return true;
}

void traceVersions(std::string_view tag, const Versions& versions, const Versions* before) {
  const auto now = namedVersions(versions), old = namedVersions(before ? *before : versions);
  for (std::size_t i = 0; i < now.size(); ++i)
    TraceNormal(tag, "%s %s[%s]", now[i].first, before ? formatted("[%s]->", old[i].second) : "", now[i].second);
}
