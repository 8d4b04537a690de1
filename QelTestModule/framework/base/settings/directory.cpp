#include "QelTestModule/framework/base/settings/directory.h"

#include <iterator>
#include <string>
#include <system_error>

#include "platform/files.h"

namespace fs = std::filesystem;

namespace {

constexpr bool kPerModel = true, kPerLanguage = true;
constexpr auto kDatabase = "VaskorTMCommon.mdb";

struct DataFile {
  std::string_view name;
  bool perModel = false;     // in a folder of the model's name
  bool perLanguage = false;  // with a language behind the name
};

constexpr DataFile kFiles[] = {
    {"ATMTestInfo.ini"},
    {"BulkWaitCmdInfo.ini"},
    {"CIS_Ref_Data.ini"},
    {"CmdInfo.ini"},
    {"Config.ini", kPerModel},
    {kDatabase},
    {"DipSwitchTable_Total.ini"},
    {"MESExceptionErrorCode.ini"},
    {"ModuleTest.ini", kPerModel, kPerLanguage},
    {"NextCmdInfo.ini"},
    {"NoteSetInfo.ini", kPerModel},
    {"RejectCode.ini", kPerModel, kPerLanguage},
    {"SensorInfo.ini", kPerModel},
    {"sensor_list.ini"},
    {"QelUnitInfo.ini"},
    {"QelUsbConfig.ini"},
    {kDatabase},
    {"TM_Config.csv"},
    {"QelSErrorInfo.mdb", kPerModel, kPerLanguage},
    {kDatabase},
    {kDatabase},
    {kDatabase},
    {kDatabase},
    {kDatabase},
    {kDatabase},
    {"TM_StringTable.mdb"},
    {kDatabase},
    {kDatabase},
};

std::string_view suffixOf(int language) {
  return language == 1 ? "" : language == 3 ? "_Chn" : language == 4 ? "_Rus" : "_Eng";
}

}  // namespace

CTmDirectory::CTmDirectory() : folder_(installationRoot()) {}

fs::path CTmDirectory::GetTmFilePath(int id, std::string_view model, int language) const {
  if (id < 0 || id >= static_cast<int>(std::size(kFiles))) return {};
  const DataFile& file = kFiles[id];
  fs::path folder = folder_ / "Config";
  fs::path name = file.name;
  if (file.perModel && !model.empty()) {
    folder /= safeName(model);
    if (id == kConfigFile) name = safeName(model) + "_" + std::string(file.name);
  }
  if (!file.perLanguage) return folder / name;

  const auto withSuffix = [&](std::string_view suffix) {
    return folder / (name.stem().string().append(suffix) += name.extension());
  };
  const fs::path wanted = withSuffix(suffixOf(language));
  std::error_code ignored;
  return fs::exists(wanted, ignored) ? wanted : withSuffix("_Eng");
}
