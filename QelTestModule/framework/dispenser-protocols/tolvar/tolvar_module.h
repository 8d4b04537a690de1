// The Tolvar's log with the pictures that it uploads, and its file names.
#pragma once

#include <cstdint>
#include <string>

#include "QelTestModule/framework/base/protocol/upload_log.h"
#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"
#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_records.h"

enum Tolvar_SAVE_FORMAT : std::int32_t { kTolvarRawFile, kTolvarBitmapFile };

constexpr Byte kTolvarWithPlanes = 2;  // the kind of unit whose pictures are ten planes, and go to .sbc files

class CQelTolvar_Log : public SingleFileLog<UploadLog> {
 public:
  CQelTolvar_Log();

  // In place of the word "Tolvar": in the names of pictures at once, in the frame log from the next Initialize on.
  void SetUnitName(std::string_view name) { setModel(name); }
  void SetUnitKind(Byte kind) { kind_ = kind; }
  void SetImageFileFormat(Tolvar_SAVE_FORMAT format) { format_ = format; }

  using UploadLog::GetImageUploadFile;
  using UploadLog::GetImageUploadPath;
  using UploadLog::InitImageUploadFile;
  using UploadLog::InitImageUploadPath;

  // The count tells the sides of the picture. With `flip` its first row is on top; without, it is also mirrored. 0: the
  // unit makes no picture of so many bytes, or the disk refused.
  int MakeBitmapFile(const Byte* pixels, int count, const std::string& path, int flip);

  static void savesNote(UploadLog& log, const UploadRow& row, const AnswerFrame& answer);  // for its row

 private:
  using Note = Tolvar_BULK_RECV_OPERATING_IMAGEUPLOAD1;

  void saveNote(const UploadRow& row, const Note& note);
  void savePlanes(const UploadRow& row, const Note& note);
  bool saveBitmap(const UploadRow& row, const Note& note);
  std::string fileOf(const UploadRow& row, const Note& note, std::string_view extension) const;

  Byte kind_ = 0;
  Tolvar_SAVE_FORMAT format_ = kTolvarRawFile;
};

// `name` is the word of SetUnitName, `serial` that of Initialize.
struct CQelTolvar_Util {
  static std::string GetEachPath(std::string_view name, std::time_t time, std::string_view serial);
  static std::string GetSnCogPath(std::string_view name, std::time_t time, std::string_view serial);
  static std::string GetGetSnPath(std::string_view name, std::time_t time, std::string_view serial);
  static std::string GetLogPath(std::string_view name, std::time_t time, std::string_view serial);

  static std::string GetEachFile(std::string_view name, std::time_t time, int number);
  static std::string GetSnCogFile(std::string_view name, std::time_t time, int number);
  static std::string GetGetSnFile(std::string_view name, std::time_t time, int number);  // -1: without one
  static std::string GetTraceLogFile(std::string_view name, std::time_t time);
  static std::string GetSamplingLogFile(std::string_view name, std::time_t time);
  static std::string GetEncoderLogFile(std::string_view name, std::time_t time);
};
