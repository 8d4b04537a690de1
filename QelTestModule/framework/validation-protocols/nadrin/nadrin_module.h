// The Nadrin bill checker's log with its uploads, its file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/validation-protocols/checker_uploads.h"

struct CQelNadrin_Serializer : RecordWriter {};
struct CQelNadrin_DeSerializer : RecordReader {};

class CQelNadrin_Log : public UploadLog {
 public:
  CQelNadrin_Log();
};

struct CQelNadrin_Util : CheckerFolders<CQelNadrin_Util>, CheckerFiles<CQelNadrin_Util> {
  static constexpr char kModel[] = "Nadrin";

  static std::string GetEachFile(std::time_t time, int number) { return pictureFile(kModel, time, number, ".gbc"); }
};
