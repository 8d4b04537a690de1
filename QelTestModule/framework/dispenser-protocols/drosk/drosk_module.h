// The Drosk sorting module's log with its uploads, its file names and settings.
#pragma once

#include <span>
#include <string>

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"
#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_records.h"

// Besides the frames it writes every shading table and every picture that comes, named by the time of the answer.
class CQelDrosk_Log : public DeviceLog {
 public:
  CQelDrosk_Log();

  // Of the last answer with pictures. The file is its first plane, else its small picture; empty: neither was written,
  // or the answer was cut or refused.
  std::string GetImagePath() const { return imageFolder_; }
  std::string GetImageFile() const { return imageFile_; }

 protected:
  int received(const AnswerFrame& answer) override;
  std::string nameOf(const UnitLogAnswer& log) const override;

 private:
  void followVersion(const AnswerFrame& answer);
  void followIndex(const AnswerFrame& answer);
  template <class Record>
  void saveShading(const AnswerFrame& answer);
  template <class Record>
  int takePictures(const AnswerFrame& answer);
  void saveSmallPicture(const AnswerFrame& answer, const Drosk_IMAGE_INFO& info, const DroskPictures& pictures);
  void savePlanes(const AnswerFrame& answer, const Drosk_IMAGE_INFO& info, std::span<const Byte> planes);

  int resolution_ = kDrosk200Dpi;
  // For the names of MICR logs.
  Byte micrFont_ = 0, micrMagnification_ = 0;
  std::string noteNumber_, noteDirection_;
  std::string imageFolder_, imageFile_;
};

struct CQelDrosk_Util : SensorResults {
  static std::string GetImagePath(std::time_t time, std::string_view unit) {
    return uploadFolder("Drosk", time, unit, "_BCImage");
  }
  static std::string GetShadingPath(std::time_t time, std::string_view unit) {
    return uploadDayFolder("Drosk", time, unit, "_Shading");
  }

  static std::string GetIR2ImageFile(std::time_t time) { return imageFile(time, ".sbc"); }
  static std::string GetWhiteFrontImageFile(std::time_t time) { return imageFile(time, "_White_Front.jpg"); }
  static std::string GetWhiteBackImageFile(std::time_t time) { return imageFile(time, "_White_Back.jpg"); }
  static std::string GetIRFrontImageFile(std::time_t time) { return imageFile(time, "_IR_Front.jpg"); }
  static std::string GetIRBackImageFile(std::time_t time) { return imageFile(time, "_IR_Back.jpg"); }
  static std::string GetWhiteCIS1ImageFile(std::time_t time) { return imageFile(time, "_White_Cis1.jpg"); }
  static std::string GetWhiteCIS2ImageFile(std::time_t time) { return imageFile(time, "_White_Cis2.jpg"); }
  static std::string GetIRCISImageFile(std::time_t time) { return imageFile(time, "_IR_Cis.jpg"); }
  static std::string GetShadingFile(std::time_t time) { return stamp(time, "DROSK_SHD_%04d%02d%02d_%02d%02d%02d.shd"); }
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("DROSK", time, name);
  }

 private:
  static std::string imageFile(std::time_t time, const char* end) {
    return uploadFile("DROSK", "IM", time, "_01") + end;
  }
};

class CQelDrosk_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, MICR_LOG = 0, ULTRA_LOG = 0;
  std::uint8_t AUTO_IMAGE_DISPLAY = 0, AUTO_DEPOSIT_START = 0;
  std::string DROSK_LOG_LOG_PATH, DROSK_LOG_LOG_DAYS, DROSK_LOG_BACKUP_PATH, DROSK_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
