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

// Results of sensor calibrations. Each model's class adds its GetSensorCalibrationResultFile.
std::string sensorResultFile(std::string_view model, std::time_t time, std::string_view name);
struct SensorResults {
  static std::string GetSensorCalibrationResultPath(std::time_t time);  // one folder a day, for all models
};
