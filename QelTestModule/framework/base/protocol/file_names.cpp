#include "QelTestModule/framework/base/protocol/file_names.h"

#include "platform/files.h"
#include "platform/local_time.h"
#include "platform/text.h"

std::string stamp(std::time_t time, std::string_view format) {
  return LocalTime::of(std::chrono::system_clock::from_time_t(time)).text(format);
}

std::string uploadFolder(std::string_view model, std::time_t time, std::string_view unit, std::string_view kind) {
  return uploadDayFolder(model, time, unit, kind) + stamp(time, "/%4$02d%5$02d%6$02d");
}

std::string uploadDayFolder(std::string_view model, std::time_t time, std::string_view unit, std::string_view kind) {
  return installationRoot() / "EP" / safeName(model) / stamp(time, "%04d/%02d/%02d") /
         safeName(std::string(unit) += kind);
}

std::string uploadFile(std::string_view model, std::string_view kind, std::time_t time, std::string_view end) {
  return formatted("%s_%s_%s%s", safeName(model), kind, stamp(time, "%04d%02d%02d%02d%02d%02d"), end);
}

std::string pictureFile(std::string_view model, std::time_t time, int note, std::string_view extension) {
  return uploadFile(model, "IM", time, formatted("_%03d%s", note, extension));
}

std::string sensorResultFile(std::string_view model, std::time_t time, std::string_view name) {
  return std::string(model) + "_SR_" + safeName(name) + stamp(time, "_%04d%02d%02d_%02d%02d%02d.csv");
}

std::string SensorResults::GetSensorCalibrationResultPath(std::time_t time) {
  return installationRoot() / stamp(time, "TMLog/%04d/%02d/%02d/SensorResult");
}
