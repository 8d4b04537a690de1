// Folders and names of the files that hold what devices send. Documented formats stand as they are and take the
// fields of the local time in their order; names from outside can't lead out of their folder.
#pragma once

#include <ctime>
#include <string>
#include <string_view>

// stamp(time, "Ferow_IM_%04d%02d%02d%02d%02d%02d")
std::string stamp(std::time_t time, std::string_view format);

// Where a unit's uploads lie: EP/Ferow/2024/03/05/SN1_BCImage/060708
std::string uploadFolder(std::string_view model, std::time_t time, std::string_view unit, std::string_view kind);
// The same without the time of day.
std::string uploadDayFolder(std::string_view model, std::time_t time, std::string_view unit, std::string_view kind);

// uploadFile("Ferow", "TR", time, ".log"): Ferow_TR_20240305060708.log
std::string uploadFile(std::string_view model, std::string_view kind, std::time_t time, std::string_view end);
// pictureFile("Ferow", time, 7, ".gbc"): Ferow_IM_20240305060708_007.gbc
std::string pictureFile(std::string_view model, std::time_t time, int note, std::string_view extension);

// Results of sensor calibrations. Each model's class adds its GetSensorCalibrationResultFile.
std::string sensorResultFile(std::string_view model, std::time_t time, std::string_view name);
struct SensorResults {
  static std::string GetSensorCalibrationResultPath(std::time_t time);  // one folder a day, for all models
};
