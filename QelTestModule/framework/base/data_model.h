// What all toolkit libraries of a process share: settings, the log, and the reference tables of the model in use.
//
// The tables are filled once, when a program names its model, and only read afterwards, by any thread.
#pragma once

#include <filesystem>
#include <string>

#include "QelTestModule/framework/base/config.h"
#include "QelTestModule/framework/base/directory.h"
#include "QelTestModule/framework/base/log.h"
#include "QelTestModule/framework/base/usb_settings.h"
#include "platform/files.h"

class CTmDataModel {
 public:
  static CTmDataModel* GetInstance();  // never null: creates the object when there is none
  static void ReleaseInstance();       // the next GetInstance begins anew, under the present installation root

  CTmConfig config;
  CTmLog log{installationRoot()};
  CTmDirectory directory;
  CUsbSetupData usbSettings;

  std::filesystem::path GetAppPath() const { return directory.GetAppPath(); }
  bool LoadFile(const std::string& model);
  bool SaveFile(const std::string& model);
};
