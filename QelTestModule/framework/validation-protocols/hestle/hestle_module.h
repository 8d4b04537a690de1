// The Hestle bill checker's log with its uploads, its file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/validation-protocols/checker_uploads.h"

struct CQelHestle_Serializer : RecordWriter {};
struct CQelHestle_DeSerializer : RecordReader {};

// A new image time empties the last folder and the list, which holds the unit's logs too.
class CQelHestle_Log : public UploadLog {
 public:
  CQelHestle_Log();

  using UploadLog::SetNoteImageUpload;
  using UploadLog::SetNoteSnImageUpload;

  using UploadLog::GetImageUploadFile;
  using UploadLog::GetImageUploadPath;
  using UploadLog::InitImageUploadFile;
  using UploadLog::InitImageUploadPath;
  std::time_t GetImageUploadTime() const { return toldTime(UploadTime::Images); }
};

class CQelHestle_Util : public CheckerFolders<CQelHestle_Util>, public CheckerFiles<CQelHestle_Util> {
 public:
  static constexpr char kModel[] = "Hestle";

  static std::string GetGetJPEGPath(std::time_t time, const std::string& unit) {
    return uploadFolder(kModel, time, unit, "_BCJpegImage");
  }

  static std::string GetEachFile(std::time_t time, int number) { return pictureFile(kModel, time, number, ".bcd"); }
  static std::string GetGetJPEGFile(std::time_t time, int = -1) { return timeOfDayFile(time, ".jpg"); }
  static std::string GetSensorLogFile(std::time_t time, int = -1) { return logFile(time, "SEN"); }
  static std::string GetImageRoiFile(std::time_t time, int = -1) { return uploadFile(kModel, "IM", time, ".roi"); }

  static std::string GetWhiteTopImageFile(std::time_t time, int number) { return plane(time, number, "White_Top"); }
  static std::string GetWhiteBottomImageFile(std::time_t time, int number) {
    return plane(time, number, "White_Bottom");
  }
  static std::string GetIRTopImageFile(std::time_t time, int number) { return plane(time, number, "IR_Top"); }
  static std::string GetIRBottomImageFile(std::time_t time, int number) { return plane(time, number, "IR_Bottom"); }
  static std::string GetColorTopImageFile(std::time_t time, int number) { return plane(time, number, "Color_Top"); }
  static std::string GetColorBottomImageFile(std::time_t time, int number) {
    return plane(time, number, "Color_Bottom");
  }
  static std::string GetRedTopImageFile(std::time_t time, int number) { return plane(time, number, "Red_Top"); }
  static std::string GetRedBottomImageFile(std::time_t time, int number) { return plane(time, number, "Red_Bottom"); }
  static std::string GetGreenTopImageFile(std::time_t time, int number) { return plane(time, number, "Green_Top"); }
  static std::string GetGreenBottomImageFile(std::time_t time, int number) {
    return plane(time, number, "Green_Bottom");
  }

 private:
  static std::string plane(std::time_t time, int number, std::string_view name) {
    return planeFile(kModel, time, number, name);
  }
};
