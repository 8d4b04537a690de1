// What all toolkit libraries of a process share: settings, the log, and the reference tables of the model in use.
//
// The tables are filled once, when a program names its model, and only read afterwards, by any thread.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "QelTestModule/framework/base/log.h"
#include "QelTestModule/framework/base/settings/config.h"
#include "QelTestModule/framework/base/settings/directory.h"
#include "QelTestModule/framework/base/settings/usb_settings.h"
#include "QelTestModule/framework/base/tables/commands.h"
#include "QelTestModule/framework/base/tables/default_values.h"
#include "QelTestModule/framework/base/tables/error_codes.h"
#include "QelTestModule/framework/base/tables/note_data.h"
#include "QelTestModule/framework/base/tables/note_sets.h"
#include "QelTestModule/framework/base/tables/screen_strings.h"
#include "QelTestModule/framework/base/tables/sensors.h"
#include "QelTestModule/framework/base/tables/tests.h"
#include "QelTestModule/framework/base/tables/units.h"
#include "QelTestModule/framework/base/tables/value_codes.h"
#include "platform/files.h"

// What one load fills and the next one empties.
struct TmTables {
  CTmATMTestInfo atmTests;
  CTmCmdInfo commands;
  CTmBulkWaitCmdInfo bulkWaitCommands;
  CTmNextCmdInfo nextCommands;
  CTmMechaSimCmdInfo simulatorCommands;
  CTmNoteSetInfo noteSets;
  CTmNoteData notes;
  CTmNoteData secondNotes;  // only the Plonix has one
  CTmRejectCodeData rejectCodes;
  CTmDipSwitchData dipSwitches;
  CErrDBHandler errors;
  CTmString strings;
  CTmModuleTestData moduleTests;
  CTmDefaultValueData defaultValues;
  CTmSensorInfo sensors;
  CTmGateInfo gates;
  CTmMESExceptionErrorCodeInfo exceptionCodes;
  CTmModuleInfo modules;
  CTmMotorInfo motors;
  CTmNationInfo nations;
  CTmNoteIndexInfo noteIndexes;
  CTmBankInfo banks;
  CTmUnitInfo units;
  CTmCISRefData sensorLimits;
};

class CTmDataModel : public TmTables {
 public:
  static CTmDataModel* GetInstance();  // never null: creates the object when there is none
  static void ReleaseInstance();       // the next GetInstance begins anew, under the present installation root

  CTmConfig config;
  CTmLog log{installationRoot()};
  CTmDirectory directory;
  CUsbSetupData usbSettings;

  std::filesystem::path GetAppPath() const { return directory.GetAppPath(); }

  // Reads all files of a model. A missing or unreadable one leaves its table empty and a line in the log; the result is
  // true all the same, since no installation has every file.
  bool LoadFile(const std::string& model);
  // Writes the configuration and the model's note sets into the files that are there. False: not both were written.
  bool SaveFile(const std::string& model);

  // The description of an error code, or of an extended one; empty for an unknown code and for none.
  std::string GetErrorDesc(std::string_view code) const;
  std::string GetErrorDescEx(std::string_view code) const;
  void SetUseSkipStringX(int use) { errors.SetUseSkipStringX(use); }
};
