#include "QelTestModule/framework/base/data_model.h"

#include <memory>
#include <mutex>
#include <system_error>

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

bool CTmDataModel::LoadFile(const std::string&) {
  const auto file = directory.GetTmFilePath(kConfigFile);
  std::error_code ignored;
  if (fs::exists(file, ignored))
    config.LoadIni(file);
  else
    log.Log("File does not exist : " + file.native());
  usbSettings.LoadIni(directory.GetTmFilePath(kUsbSettingsFile));
  return true;
}

bool CTmDataModel::SaveFile(const std::string&) {
  const auto file = directory.GetTmFilePath(kConfigFile);
  std::error_code ignored;
  if (!fs::exists(file, ignored)) {
    log.Log("File does not exist : " + file.native());
    return false;
  }
  if (config.SaveIni(file)) return true;
  log.Log("Saving failed : " + file.native());
  return false;
}
