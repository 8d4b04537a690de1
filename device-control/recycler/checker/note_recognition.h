// Reads the serial number out of a note's picture file, by two outside libraries. Without either of them, or one of
// their entries, every call fails. One thread at a time.
#pragma once

#include <filesystem>
#include <string>

#include "device-control/recycler/checker/recognition_entries.h"
#include "device-control/recycler/checker/retention.h"
#include "platform/dynamic_library.h"

class CA2iAWrapper {
 public:
  static constexpr int kUnusable = -1;  // also: the file gave no image, or a library threw
  struct Recognised {
    int code = kUnusable;   // 0, or the library's own
    std::string text = {};  // printable, at most 128 characters
  };

  explicit CA2iAWrapper(Retention& files);
  ~CA2iAWrapper();  // closes
  CA2iAWrapper(const CA2iAWrapper&) = delete;
  CA2iAWrapper& operator=(const CA2iAWrapper&) = delete;

  Recognised RecognizeImageFile(const std::filesystem::path& file);
  bool SaveFieldImage(const std::filesystem::path& folder, std::string_view name);  // of the last file: NAME.tif
  std::string GetErrorMessage(int code);

 private:
  template <class Result, class Call>
  Result guarded(Result otherwise, Call call);

  Retention& files_;
  DynamicLibrary engine_, images_;
  bool isUsable_ = true;
  decltype(&Qel_GetBCImageMemory) imageOfFile_;
  decltype(&Qel_Init_A2iARC_Result) beginResult_;
  decltype(&Qel_ProcessA2iACheckReaderMemory) process_;
  decltype(&Qel_Clear_A2iARC_Result) endResult_;
  decltype(&Qel_DirectAccessExtractedFieldImage) fieldImage_;
  decltype(&Qel_GetErrorMessageA2iACheckReader) errorMessage_;
  decltype(&Qel_CloseA2iACheckReader) close_;
};
