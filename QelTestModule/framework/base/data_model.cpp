#include "QelTestModule/framework/base/data_model.h"

#include <fcntl.h>
#include <unistd.h>

#include <memory>
#include <mutex>
#include <system_error>
#include <utility>

namespace fs = std::filesystem;

namespace {

struct Instance {
  std::mutex mutex;
  std::unique_ptr<CTmDataModel> model;
};

Instance& instance() {
  static auto& instance = *new Instance;  // outlives every static object that logs in its destructor
  return instance;
}

// The tables of INI files are empty when theirs can't be read, and tell nobody.
bool isReadable(const fs::path& file) {
  const Descriptor fd(::open(file.c_str(), O_RDONLY | O_CLOEXEC));
  char first = 0;
  return fd && ::read(fd.get(), &first, 1) >= 0;
}

// Logs a missing file, and one that `use` could not read or write.
template <class Use>
bool withFile(CTmLog& log, const fs::path& file, const char* failure, const Use& use) {
  std::error_code ignored;
  if (!fs::exists(file, ignored)) {
    log.Log("File does not exist : " + file.native());
    return false;
  }
  if (use(file) && isReadable(file)) return true;
  log.Log(failure + file.native());
  return false;
}

std::string descriptionOf(const std::vector<ERRINFO>& rows) { return rows.empty() ? "" : rows.front().Description; }

}  // namespace

CTmDataModel* CTmDataModel::GetInstance() {
  Instance& the = instance();
  const std::lock_guard lock(the.mutex);
  if (!the.model) the.model = std::make_unique<CTmDataModel>();
  return the.model.get();
}

void CTmDataModel::ReleaseInstance() {
  Instance& the = instance();
  const std::lock_guard lock(the.mutex);
  the.model.reset();
}

bool CTmDataModel::LoadFile(const std::string& model) {
  TmTables empty;
  empty.errors.SetUseSkipStringX(errors.GetUseSkipStringX());
  static_cast<TmTables&>(*this) = std::move(empty);

  const auto use = [&](const fs::path& file, const auto& loader) {
    return withFile(log, file, "Loading failed : ", loader);
  };
  use(directory.GetTmFilePath(kConfigFile), [&](const fs::path& file) { return config.LoadIni(file); });
  const auto pathOf = [&](int id) { return directory.GetTmFilePath(id, model, config.language); };
  const auto load = [&](int id, auto& table, const auto&... more) {
    const bool loaded = use(pathOf(id), [&](const fs::path& file) { return table.LoadFile(file, more...); });
    if constexpr (requires { table.GetLastErrorString(); })
      if (!loaded && !table.GetLastErrorString().empty()) log.Log(table.GetLastErrorString());
  };

  load(kStringFile, strings, config.language);  // first: other tables name things by them
  load(kAtmTestFile, atmTests);
  usbSettings.LoadIni(pathOf(kUsbSettingsFile));  // also when it comes later
  use(pathOf(kUsbSettingsFile), [](const fs::path&) { return true; });
  load(kSimulatorCommandFile, simulatorCommands, strings);
  load(kCommandFile, commands, strings);
  load(kBulkWaitCommandFile, bulkWaitCommands);
  load(kNextCommandFile, nextCommands);
  load(kNoteFile, notes, strings, model);
  if (model == "Plonix") load(kNoteFile, secondNotes, strings, "Quorrel");
  use(pathOf(kNoteSetFile), [&](const fs::path& file) { return noteSets.Load(file); });
  load(kRejectCodeFile, rejectCodes);
  load(kDipSwitchFile, dipSwitches);
  load(kModuleTestFile, moduleTests);
  load(kDefaultValueFile, defaultValues);
  use(pathOf(kSensorFile), [&](const fs::path& file) { return sensors.LoadIni(file); });
  load(kBankFile, banks);
  load(kErrorCodeFile, errors);
  load(kExceptionCodeFile, exceptionCodes, model);
  load(kUnitFile, units);
  load(kSensorLimitFile, sensorLimits);

  if (model == "Tarvel") return true;  // has no such codes
  const std::string column = model == "Ruskel" ? "Fandor" : model;
  load(kGateFile, gates, column);
  load(kModuleFile, modules, column);
  load(kMotorFile, motors, column);
  load(kNationFile, nations, column);
  load(kNoteIndexFile, noteIndexes, column);
  load(kSensorDatabaseFile, sensors.codes, column);
  return true;
}

bool CTmDataModel::SaveFile(const std::string& model) {
  const bool settings = withFile(log, directory.GetTmFilePath(kConfigFile),
                                 "Saving failed : ", [&](const fs::path& file) { return config.SaveIni(file); });
  const bool sets = withFile(log, directory.GetTmFilePath(kNoteSetFile, model),
                             "Saving failed : ", [&](const fs::path& file) { return noteSets.Save(file); });
  return settings && sets;
}

std::string CTmDataModel::GetErrorDesc(std::string_view code) const {
  return code.empty() ? "" : descriptionOf(errors.GetErrInfo(code));
}

std::string CTmDataModel::GetErrorDescEx(std::string_view code) const {
  return code.empty() ? "" : descriptionOf(errors.GetErrInfoEx(code));
}
