// Groups of settings that several recyclers have, in the same order. A model adds its own keys and its folders.
#pragma once

#include <cstdint>
#include <string>

#include "QelTestModule/framework/base/protocol/model_settings.h"

// Which logs are sealed: all recyclers but Quillo and Tazel.
class RecyclerSealSettings : public ModelSettings {
 public:
  std::uint8_t LOG_ENCRYPT = 0, COM_LOG_XOR_ENCRYPT = 0, TRACE_LOG_XOR_ENCRYPT = 0, SENSOR_LOG_XOR_ENCRYPT = 0,
               RBU_LOG_XOR_ENCRYPT = 0, TIBRANT_LOG_XOR_ENCRYPT = 0;

 protected:
  void keys(IniKeys& ini) override;
};

// The same, behind which of them are written.
class RecyclerLogSettings : public RecyclerSealSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, RBU_LOG = 0, TIBRANT_LOG = 0;

 protected:
  void keys(IniKeys& ini) override;
};

// The same, and how pictures are fetched: Sorvel, Kintra and Lumeth.
class RecyclerUploadSettings : public RecyclerLogSettings {
 public:
  std::uint8_t IMAGE_UPLOAD_MODE = 0, NOTE_IMAGE_AND_LOG_UPLOAD = 0, NOTE_SN_IMAGE_UPLOAD = 0, NOTE_IMAGE_QUALITY = 0,
               SAVE_UPLOAD_IMAGE = 0, USING_SIMPLE_MENU = 0;
  std::uint16_t IMAGE_UPLOAD_DELAY_TIME = 0;

 protected:
  void keys(IniKeys& ini) override;
};
