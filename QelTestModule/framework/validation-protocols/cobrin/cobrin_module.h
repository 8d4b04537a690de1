// The Cobrin bill checker's log with its uploads, its file names, and the writer and reader of single records.
//
// Units of this family have model words of their own. Folders bear that word, files always "Cobrin".
#pragma once

#include "QelTestModule/framework/validation-protocols/checker_uploads.h"

struct CQelCobrin_Serializer : RecordWriter {};
struct CQelCobrin_DeSerializer : RecordReader {};

// The caller's folder holds for pictures and dumps, until a new time of logs or dumps is set.
class CQelCobrin_Log : public UploadLog {
 public:
  CQelCobrin_Log();
  explicit CQelCobrin_Log(std::string_view word);  // for an owner who starts it as any other DeviceLog
  int Initialize(std::string_view word, std::string_view unit, std::string_view folder, std::uint32_t days,
                 std::string_view backupFolder, std::uint32_t backupDays) {
    setModel(word);
    return UploadLog::Initialize(unit, folder, days, backupFolder, backupDays);
  }

  using UploadLog::GetImageUploadPath;
  using UploadLog::SetEachPath;
  using UploadLog::SetMemoryDumpFileType;
  using UploadLog::SetMemoryDumpTime;
  // The log writes no files of these kinds; a client that does names them with CQelCobrin_Util.
  void SetShadingTime(std::time_t) {}
  void SetNewCommandTime(std::time_t) {}

 protected:
  int received(const AnswerFrame& answer) override;
};

struct CQelCobrin_Util : CheckerFiles<CQelCobrin_Util> {
  using Text = const std::string&;
  static constexpr char kModel[] = "Cobrin";

  static std::string GetEachPath(std::time_t time, Text word, Text unit) {
    return uploadFolder(word, time, unit, "_BCImage");
  }
  static std::string GetSnCogPath(std::time_t time, Text word, Text unit) { return GetEachPath(time, word, unit); }
  static std::string GetGetSnPath(std::time_t time, Text word, Text unit) {
    return uploadFolder(word, time, unit, "_BCSerialNumberImage");
  }
  static std::string GetGetSn200DpiPath(std::time_t time, Text word, Text unit) {
    return GetGetSnPath(time, word, unit);
  }
  static std::string GetLogPath(std::time_t time, Text word, Text unit) {
    return uploadFolder(word, time, unit, "_BCLog");
  }
  static std::string GetShadingPath(std::time_t time, Text word, Text unit) {
    return uploadFolder(word, time, unit, "_Shading");
  }
  static std::string GetNewCommandPath(std::time_t time, Text word, Text unit) {
    return uploadFolder(word, time, unit, "_New_Command");
  }
  static std::string GetMemoryDumpPath(std::time_t time, Text word, Text unit) {
    return uploadFolder(word, time, unit, "_MemoryDump");
  }

  static std::string GetEachFile(std::time_t time, int number) { return pictureFile(kModel, time, number, ".bcd"); }
  static std::string GetGetSn200DpiFile(std::time_t time, int = -1) { return timeOfDayFile(time, ".cid"); }
  static std::string GetShadingFile(std::time_t time) { return stamp(time, "Cobrin_%04d%02d%02d_%02d%02d%02d_sd.dat"); }
  static std::string GetNewCommandFile(std::time_t time) {
    return stamp(time, "Cobrin_%04d%02d%02d_%02d%02d%02d_new.dat");
  }
  static std::string GetMemoryDumpFile(std::time_t time, Byte type, int number) {
    return stamp(time, "Cobrin_MD_%04d%02d%02d_%02d%02d%02d") + formatted("_%03d%s", number, dumpExtension(type));
  }
};
