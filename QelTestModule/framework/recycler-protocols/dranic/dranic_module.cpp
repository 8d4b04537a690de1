#include "QelTestModule/framework/recycler-protocols/dranic/dranic_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

// Unlike on the others, the answer with the note numbers counts as the last one.
constexpr LogRules kLog = [] {
  LogRules rules = recyclerLog("Dranic");
  rules.passing = "";
  return rules;
}();

}  // namespace

CQelDranic_Log::CQelDranic_Log() : DeviceLog(kLog) {}

void CQelDranic_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("RBU_LOG", RBU_LOG);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  ini("LOG_ENCRYPT", LOG_ENCRYPT);
  ini("COM_LOG_XOR_ENCRYPT", COM_LOG_XOR_ENCRYPT);
  ini("TRACE_LOG_XOR_ENCRYPT", TRACE_LOG_XOR_ENCRYPT);
  ini("SENSOR_LOG_XOR_ENCRYPT", SENSOR_LOG_XOR_ENCRYPT);
  ini("RBU_LOG_XOR_ENCRYPT", RBU_LOG_XOR_ENCRYPT);
  ini("TIBRANT_LOG_XOR_ENCRYPT", TIBRANT_LOG_XOR_ENCRYPT);
  ini("Dranic_LOG_LOG_PATH", Dranic_LOG_LOG_PATH);
  ini("Dranic_LOG_LOG_DAYS", Dranic_LOG_LOG_DAYS);
  ini("Dranic_LOG_BACKUP_PATH", Dranic_LOG_BACKUP_PATH);
  ini("Dranic_LOG_BACKUP_DAYS", Dranic_LOG_BACKUP_DAYS);
  ini("Ferow_LOG_LOG_PATH", Ferow_LOG_LOG_PATH);
  ini("Ferow_LOG_LOG_DAYS", Ferow_LOG_LOG_DAYS);
  ini("Ferow_LOG_BACKUP_PATH", Ferow_LOG_BACKUP_PATH);
  ini("Ferow_LOG_BACKUP_DAYS", Ferow_LOG_BACKUP_DAYS);
}
