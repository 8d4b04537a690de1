// The Ostrel bill checker's log with its uploads, its file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/validation-protocols/checker_uploads.h"

struct CQelOstrel_Serializer : RecordWriter {};
struct CQelOstrel_DeSerializer : RecordReader {};

// Writes pictures, and backups of the unit's calibration.
class CQelOstrel_Log : public UploadLog {
 public:
  CQelOstrel_Log();

  std::string GetSaveImagePath() const { return GetImageUploadPath(); }
  std::vector<std::string> GetSaveImageFile() const { return GetImageUploadFile(); }
  void InitSaveImagePath() { shelf(Shelf::Pictures).folder.clear(); }
  void InitSaveImageFile() { shelf(Shelf::Pictures).files.clear(); }

  void SetBackupUploadTime(std::time_t time) { setTime(UploadTime::Backups, time); }
  std::string GetBackupDataFile() const;  // the last one
  void InitBackupDataFile() { shelf(Shelf::Backups).files.clear(); }
};

struct CQelOstrel_Util {
  static constexpr char kModel[] = "Ostrel";

  static std::string GetImagePath(std::time_t time, const std::string& unit) {
    return uploadFolder(kModel, time, unit, "_BCImage");
  }
  static std::string GetBackupPath(std::time_t time, const std::string& unit) {
    return uploadDayFolder(kModel, time, unit, "_BackupData");
  }

  static std::string GetImageFile(std::time_t time, int number) { return pictureFile(kModel, time, number, ".sjd"); }
  static std::string GetBackupFile(std::time_t time, int = -1) { return uploadFile(kModel, "BD", time, ".backup"); }
};
