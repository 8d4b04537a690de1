#include "QelTestModule/framework/base/file_names.h"

#include "platform/files.h"
#include "platform/local_time.h"

std::string stamp(std::time_t time, std::string_view format) {
  return LocalTime::of(std::chrono::system_clock::from_time_t(time)).text(format);
}

std::string sensorResultFile(std::string_view model, std::time_t time, std::string_view name) {
  return std::string(model) + "_SR_" + safeName(name) + stamp(time, "_%04d%02d%02d_%02d%02d%02d.csv");
}

std::string SensorResults::GetSensorCalibrationResultPath(std::time_t time) {
  return installationRoot() / stamp(time, "TMLog/%04d/%02d/%02d/SensorResult");
}
