#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

void RecyclerSealSettings::keys(IniKeys& ini) {
  ini("LOG_ENCRYPT", LOG_ENCRYPT);
  ini("COM_LOG_XOR_ENCRYPT", COM_LOG_XOR_ENCRYPT);
  ini("TRACE_LOG_XOR_ENCRYPT", TRACE_LOG_XOR_ENCRYPT);
  ini("SENSOR_LOG_XOR_ENCRYPT", SENSOR_LOG_XOR_ENCRYPT);
  ini("RBU_LOG_XOR_ENCRYPT", RBU_LOG_XOR_ENCRYPT);
  ini("TIBRANT_LOG_XOR_ENCRYPT", TIBRANT_LOG_XOR_ENCRYPT);
}

void RecyclerLogSettings::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("RBU_LOG", RBU_LOG);
  ini("TIBRANT_LOG", TIBRANT_LOG);
  RecyclerSealSettings::keys(ini);
}

void RecyclerUploadSettings::keys(IniKeys& ini) {
  RecyclerLogSettings::keys(ini);
  ini("IMAGE_UPLOAD_MODE", IMAGE_UPLOAD_MODE);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  ini("NOTE_IMAGE_QUALITY", NOTE_IMAGE_QUALITY);
  ini("SAVE_UPLOAD_IMAGE", SAVE_UPLOAD_IMAGE);
  ini("USING_SIMPLE_MENU", USING_SIMPLE_MENU);
  ini("IMAGE_UPLOAD_DELAY_TIME", IMAGE_UPLOAD_DELAY_TIME);
}
