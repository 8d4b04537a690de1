// The Ventic coin dispenser's log and settings.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"

class CQelVentic_Log : public DeviceLog {
 public:
  CQelVentic_Log();
};

class CQelVentic_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0;
  std::string VENTIC_LOG_LOG_PATH, VENTIC_LOG_LOG_DAYS, VENTIC_LOG_BACKUP_PATH, VENTIC_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
