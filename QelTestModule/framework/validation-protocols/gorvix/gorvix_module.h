// The Gorvix bill checker's log with its uploads, its file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/validation-protocols/checker_uploads.h"

struct CQelGorvix_Serializer : RecordWriter {};
struct CQelGorvix_DeSerializer : RecordReader {};

// Also writes tables of sensor checks and memory dumps.
class CQelGorvix_Log : public UploadLog {
 public:
  CQelGorvix_Log();

  using UploadLog::SetEachPath;
  using UploadLog::SetMemoryDumpFileType;
  using UploadLog::SetMemoryDumpTime;
  using UploadLog::SetNoteImageUpload;
  using UploadLog::SetNoteSnImageUpload;
  using UploadLog::SetWriteFileUploadImage;

  using UploadLog::GetImageUploadFile;
  using UploadLog::GetImageUploadPath;
  using UploadLog::InitImageUploadFile;
  using UploadLog::InitImageUploadPath;
  std::string GetNoteImageUploadPath() const { return shelf(Shelf::Notes).folder; }
  std::string GetNoteSnUploadPath() const { return shelf(Shelf::Serials).folder; }

 protected:
  int received(const AnswerFrame& answer) override;

 private:
  void saveSensorTable(const AnswerFrame& answer);
};

class CQelGorvix_Util {
 public:
  static std::string GetEachPath(std::time_t time, const std::string& unit) { return folder(time, unit, "_Image"); }
  static std::string GetSnCogPath(std::time_t time, const std::string& unit) { return GetEachPath(time, unit); }
  static std::string GetGetSnPath(std::time_t time, const std::string& unit) { return folder(time, unit, "_SNImage"); }
  static std::string GetLogPath(std::time_t time, const std::string& unit) { return folder(time, unit, "_Trace"); }
  static std::string GetVerifySensorPath(std::time_t time, const std::string& unit) {
    return folder(time, unit, "_VerifySensor");
  }
  static std::string GetMemoryDumpPath(std::time_t time, const std::string& unit) {
    return folder(time, unit, "_MemoryDump");
  }

  // The number is that of the note; with -1 there is none in the name.
  static std::string GetEachFile(std::time_t time, int number) { return file("IM", time, number, ".bcd"); }
  static std::string GetGetSnFile(std::time_t time, int number) { return file("IM", time, number, ".gbs"); }
  static std::string GetGetSnFile200dpi(std::time_t time, int number) { return file("IM", time, number, ".cid"); }
  static std::string GetSnCogFile(std::time_t time, int number) { return file("IM", time, number, ".gbm"); }
  static std::string GetLogFile(std::time_t time) { return file("TR", time, -1, ".log"); }
  static std::string GetVerifySensorRawFile(std::time_t time, Byte type);
  static std::string GetMemoryDumpFile(std::time_t time, Byte type, int number) {
    return file("MD", time, number, dumpExtension(type));
  }

 private:
  static std::string folder(std::time_t time, const std::string& unit, std::string_view kind) {
    return uploadFolder("Gorvix", time, unit, kind);
  }
  static std::string file(std::string_view kind, std::time_t time, int number, std::string_view end);
};
