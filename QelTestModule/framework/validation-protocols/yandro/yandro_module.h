// The Yandro bill checker's log with its uploads, its file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/validation-protocols/checker_uploads.h"

struct CQelYandro_Serializer : RecordWriter {};
struct CQelYandro_DeSerializer : RecordReader {};

// Also writes the table of an encoder check. Where a colour joiner is installed, it makes a colour picture of each side
// of a note whose red, green and blue planes came; those pictures are in no list.
class CQelYandro_Log : public UploadLog {
 public:
  CQelYandro_Log();
  int Initialize(std::string_view unit, std::string_view folder, std::uint32_t days, std::string_view backupFolder,
                 std::uint32_t backupDays, Byte singleFile = 0) {
    return UploadLog::Initialize(unit, folder, days, backupFolder, backupDays, 0, singleFile);
  }

  std::string GetSaveImagePath_50DPI() const { return shelf(Shelf::Pictures).folder; }
  std::string GetSaveImagePath_200DPI() const { return shelf(Shelf::Planes).folder; }
  std::vector<std::string> GetSaveImageFile_50DPI() const { return shelf(Shelf::Pictures).files; }
  std::vector<std::string> GetSaveImageFile_200DPI() const { return shelf(Shelf::Planes).files; }
  void InitSaveImage() { InitImageUploadPath(), InitImageUploadFile(); }
  void InitSaveImagePath_50DPI() { shelf(Shelf::Pictures).folder.clear(); }
  void InitSaveImagePath_200DPI() { shelf(Shelf::Planes).folder.clear(); }
  void InitSaveImageFile_50DPI() { shelf(Shelf::Pictures).files.clear(); }
  void InitSaveImageFile_200DPI() { shelf(Shelf::Planes).files.clear(); }

 protected:
  int received(const AnswerFrame& answer) override;
};

class CQelYandro_Util {
 public:
  static constexpr char kModel[] = "Yandro";

  static std::string Get50DpiImagePath(std::time_t time, const std::string& unit) {
    return uploadFolder(kModel, time, unit, "_BCImage") + "/50dpi";
  }
  static std::string Get200DpiImagePath(std::time_t time, const std::string& unit) {
    return uploadFolder(kModel, time, unit, "_BCImage") + "/200dpi";
  }
  static std::string GetEncoderVerifyPath(std::time_t time, const std::string& unit) {
    return uploadDayFolder(kModel, time, unit, "_EncoderVerify");
  }

  static std::string Get50DpiImageFile(std::time_t time, int number) {
    return uploadFile(kModel, "IM", time, formatted("_%d.cbc", number));
  }
  static std::string GetEncoderVerifyFile(std::time_t time) { return uploadFile(kModel, "EV", time, ".csv"); }

  static std::string GetWhiteFrontImageFile(std::time_t time, int number) { return plane(time, number, "White_Front"); }
  static std::string GetWhiteBackImageFile(std::time_t time, int number) { return plane(time, number, "White_Back"); }
  static std::string GetIRFrontImageFile(std::time_t time, int number) { return plane(time, number, "IR_Front"); }
  static std::string GetIRBackImageFile(std::time_t time, int number) { return plane(time, number, "IR_Back"); }
  static std::string GetRedFrontImageFile(std::time_t time, int number) { return plane(time, number, "Red_Front"); }
  static std::string GetRedBackImageFile(std::time_t time, int number) { return plane(time, number, "Red_Back"); }
  static std::string GetGreenFrontImageFile(std::time_t time, int number) { return plane(time, number, "Green_Front"); }
  static std::string GetGreenBackImageFile(std::time_t time, int number) { return plane(time, number, "Green_Back"); }
  static std::string GetBlueFrontImageFile(std::time_t time, int number) { return plane(time, number, "Blue_Front"); }
  static std::string GetBlueBackImageFile(std::time_t time, int number) { return plane(time, number, "Blue_Back"); }
  static std::string GetYellowFrontImageFile(std::time_t time, int number) {
    return plane(time, number, "Yellow_Front");
  }
  static std::string GetYellowBackImageFile(std::time_t time, int number) { return plane(time, number, "Yellow_Back"); }
  static std::string GetIRTFrontImageFile(std::time_t time, int number) { return plane(time, number, "IRT_Front"); }
  static std::string GetIRTBackImageFile(std::time_t time, int number) { return plane(time, number, "IRT_Back"); }
  static std::string GetUVFrontImageFile(std::time_t time, int number) { return plane(time, number, "UV_Front"); }
  static std::string GetUVBackImageFile(std::time_t time, int number) { return plane(time, number, "UV_Back"); }
  static std::string GetColorFrontImageFile(std::time_t time, int number) { return plane(time, number, "Color_Front"); }
  static std::string GetColorBackImageFile(std::time_t time, int number) { return plane(time, number, "Color_Back"); }

 private:
  static std::string plane(std::time_t time, int number, std::string_view name) {
    return planeFile(kModel, time, number, name);
  }
};
