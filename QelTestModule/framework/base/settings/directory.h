// Where the toolkit's data files lie: Config below the application folder, some of them once for each model or
// language.
#pragma once

#include <filesystem>
#include <string_view>

// The numbers under which other libraries ask for data files.
enum TmFile {
  kAtmTestFile = 0,
  kBulkWaitCommandFile = 1,
  kSensorLimitFile = 2,
  kCommandFile = 3,
  kConfigFile = 4,
  kNoteFile = 5,
  kDipSwitchFile = 6,
  kExceptionCodeFile = 7,
  kModuleTestFile = 8,
  kNextCommandFile = 9,
  kNoteSetFile = 10,
  kRejectCodeFile = 11,
  kSensorFile = 12,
  kUnitFile = 14,
  kUsbSettingsFile = 15,
  kBankFile = 16,
  kDefaultValueFile = 17,
  kErrorCodeFile = 18,
  kGateFile = 19,
  kSimulatorCommandFile = 20,
  kModuleFile = 21,
  kMotorFile = 22,
  kNationFile = 23,
  kNoteIndexFile = 24,
  kStringFile = 26,
  kSensorDatabaseFile = 27,
};

class CTmDirectory {
 public:
  CTmDirectory();  // the application folder is the installation root

  void SetAppPath(const std::filesystem::path& folder) { folder_ = folder; }
  const std::filesystem::path& GetAppPath() const { return folder_; }

  // Languages: 1 the plain file, 3 "_Chn", 4 "_Rus", any other "_Eng"; the last also stands in for a missing one.
  // Empty for an unknown number.
  std::filesystem::path GetTmFilePath(int id, std::string_view model = "", int language = 0) const;

 private:
  std::filesystem::path folder_;
};
