// The Ferow bill checker's log with its uploads, its file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/validation-protocols/checker_uploads.h"

struct CQelFerow_Serializer : RecordWriter {};
struct CQelFerow_DeSerializer : RecordReader {};

class CQelFerow_Log : public UploadLog {
 public:
  CQelFerow_Log();
};

struct CQelFerow_Util : CheckerFolders<CQelFerow_Util>, CheckerFiles<CQelFerow_Util> {
  static constexpr char kModel[] = "Ferow";

  static std::string GetEachFile(std::time_t time, int number) { return pictureFile(kModel, time, number, ".gbc"); }
  static std::string GetEachFileBcd(std::time_t time, int number) { return pictureFile(kModel, time, number, ".bcd"); }
};
