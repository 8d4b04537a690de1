// What the logs of the bill checkers have in common: their kinds, the titles of their lines in the toolkit log, and
// the names of their folders and files.
#pragma once

#include <algorithm>

#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/upload_log.h"
#include "platform/text.h"

inline constexpr LogKind kCheckerKinds[] = {
    {'C', "COM", "_Comm", "COM"},
    {'T', "TRACE", "_Trace", "TR"},
    {'S', "SENSOR", "_Sensor", "SS"},
    {'E', "RBU", "_RBU", "EC"},
};

namespace upload_titles {

inline constexpr char kNote[] = "IMAGE UPLOAD: Image 개별 Upload";
inline constexpr char kSerials[] = "IMAGE UPLOAD: 발취된 지폐번호 Image 전체 Upload";
inline constexpr char kRecognition[] = "IMAGE UPLOAD: 지폐번호 인식용 Image 개별 Upload";
inline constexpr char kCheques[] = "IMAGE UPLOAD: 발취된 수표 MICR 번호 Image 전체 Upload";

// Of notes that were moved to fill or empty a cassette.
inline constexpr char kSupplyNote[] = "IMAGE UPLOAD (보충/회수): Image 개별 Upload";
inline constexpr char kSupplySerials[] = "IMAGE UPLOAD (보충/회수): 발취된 지폐번호 Image 전체 Upload";
inline constexpr char kSupplyRecognition[] = "IMAGE UPLOAD (보충/회수): 지폐번호 인식용 Image 개별 Upload";
inline constexpr char kSupplyCheques[] = "IMAGE UPLOAD (보충/회수): 발취된 수표 MICR 번호 Image 전체 Upload";

// One answer with several files, and which of them a line means.
inline constexpr char kNoteAndSerial[] = "IMAGE UPLOAD: 이미지 개별 + 지폐번호 이미지 개별 Upload";
inline constexpr char kOfNote[] = "지폐 이미지: ";
inline constexpr char kOfSerial[] = "지폐번호 이미지: ";

inline constexpr char kTraceLog[] = "LOG UPLOAD: TRACE LOG UPLOAD";
inline constexpr char kSamplingLog[] = "LOG UPLOAD: SAMPLING LOG UPLOAD";
inline constexpr char kEncoderLog[] = "LOG UPLOAD: ENCODER LOG UPLOAD";

}  // namespace upload_titles

// Base of a model's `_Util`, which has a `kModel`. The number is that of the note; some names have none.
template <class Util>
struct CheckerFiles {
  static std::string GetSnCogFile(std::time_t time, int number) {
    return pictureFile(Util::kModel, time, number, ".gbm");
  }
  static std::string GetGetSnFile(std::time_t time, int = -1) { return timeOfDayFile(time, ".gbs"); }
  static std::string GetTraceLogFile(std::time_t time, int = -1) { return logFile(time, "TR"); }
  static std::string GetSamplingLogFile(std::time_t time, int = -1) { return logFile(time, "SS"); }
  static std::string GetEncoderLogFile(std::time_t time, int = -1) { return logFile(time, "EC"); }

 protected:
  static std::string logFile(std::time_t time, std::string_view kind) {
    return uploadFile(Util::kModel, kind, time, ".log");
  }
  static std::string timeOfDayFile(std::time_t time, const char* extension) {
    return Util::kModel + stamp(time, "_%4$02d%5$02d%6$02d") + extension;
  }
};

// The same for the folders, where the model word is always that one.
template <class Util>
struct CheckerFolders {
  static std::string GetEachPath(std::time_t time, const std::string& unit) {
    return uploadFolder(Util::kModel, time, unit, "_BCImage");
  }
  static std::string GetSnCogPath(std::time_t time, const std::string& unit) { return GetEachPath(time, unit); }
  static std::string GetGetSnPath(std::time_t time, const std::string& unit) {
    return uploadFolder(Util::kModel, time, unit, "_BCSerialNumberImage");
  }
  static std::string GetLogPath(std::time_t time, const std::string& unit) {
    return uploadFolder(Util::kModel, time, unit, "_BCLog");
  }
};

// planeFile("Hestle", time, 7, "IR_Top"): Hestle_IM_20240305060708_7_IR_Top.jpg
inline std::string planeFile(std::string_view model, std::time_t time, int note, std::string_view plane) {
  return uploadFile(model, "IM", time, formatted("_%d_%s.jpg", note, plane));
}

// By the file type of SetMemoryDumpFileType.
inline std::string_view dumpExtension(Byte type) {
  constexpr std::string_view kExtensions[] = {".log", ".txt", ".csv", "."};
  return kExtensions[std::min<std::size_t>(type, 3)];
}
