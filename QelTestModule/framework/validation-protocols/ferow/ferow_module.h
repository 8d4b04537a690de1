// The Ferow bill checker's log with its uploads, its file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/upload_log.h"
#include "QelTestModule/framework/base/protocol/wire.h"

struct CQelFerow_Serializer : RecordWriter {};
struct CQelFerow_DeSerializer : RecordReader {};

class CQelFerow_Log : public UploadLog {
 public:
  CQelFerow_Log();
};

class CQelFerow_Util {
 public:
  static std::string GetEachPath(std::time_t time, const std::string& unit) { return folder(time, unit, "_BCImage"); }
  static std::string GetSnCogPath(std::time_t time, const std::string& unit) { return GetEachPath(time, unit); }
  static std::string GetGetSnPath(std::time_t time, const std::string& unit) {
    return folder(time, unit, "_BCSerialNumberImage");
  }
  static std::string GetLogPath(std::time_t time, const std::string& unit) { return folder(time, unit, "_BCLog"); }

  // The number is that of the note; some names have none.
  static std::string GetEachFile(std::time_t time, int number) { return picture(time, number, "gbc"); }
  static std::string GetEachFileBcd(std::time_t time, int number) { return picture(time, number, "bcd"); }
  static std::string GetSnCogFile(std::time_t time, int number) { return picture(time, number, "gbm"); }
  static std::string GetGetSnFile(std::time_t time, int = -1) { return stamp(time, "Ferow_%4$02d%5$02d%6$02d.gbs"); }
  static std::string GetTraceLogFile(std::time_t time, int = -1) { return log(time, "TR"); }
  static std::string GetSamplingLogFile(std::time_t time, int = -1) { return log(time, "SS"); }
  static std::string GetEncoderLogFile(std::time_t time, int = -1) { return log(time, "EC"); }

 private:
  static std::string folder(std::time_t time, const std::string& unit, std::string_view kind) {
    return uploadFolder("Ferow", time, unit, kind);
  }
  static std::string picture(std::time_t time, int number, std::string_view extension);
  static std::string log(std::time_t time, std::string_view kind);
};
