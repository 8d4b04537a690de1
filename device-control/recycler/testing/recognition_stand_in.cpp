// Stands in for both recognition libraries; built once with IMAGE_LIBRARY and once without.
//
// The image of a file is its path. Note 1 reads "SN1", note 2 has 200 characters, note 3 tries to leave its folder, and
// note 4 can't be read. The field image holds the text.
#include <string>

#include "device-control/recycler/checker/recognition_entries.h"

#ifdef IMAGE_LIBRARY

int Qel_GetBCImageMemory(const char* path, int, const void** image, int, int) {
  static std::string memory;
  memory = path;
  *image = memory.data();
  return static_cast<int>(memory.size());
}

extern "C" void Qel_GetBCImage() {}

#else

namespace {

std::string text;

}  // namespace

void Qel_Init_A2iARC_Result(RecognitionResult*) { text.clear(); }

int Qel_ProcessA2iACheckReaderMemory(int, int, const void* image, int size, int, int, RecognitionResult* result, int,
                                     int) {
  const std::string path(static_cast<const char*>(image), static_cast<std::size_t>(size));
  if (path.ends_with("004.gbc")) return 17;
  text = path.ends_with("001.gbc") ? "SN1" : path.ends_with("002.gbc") ? std::string(200, 'L') : "../x";
  result->text = text.c_str();
  return 0;
}

void Qel_Clear_A2iARC_Result(RecognitionResult* result) { result->text = nullptr; }

const void* Qel_DirectAccessExtractedFieldImage(int* size, int*, int) {
  *size = static_cast<int>(text.size());
  return text.data();
}

const char* Qel_GetErrorMessageA2iACheckReader(int) { return "smudged"; }
int Qel_CloseA2iACheckReader() { return 0; }

extern "C" {
void Qel_UpdateA2iACheckReader() {}
void Qel_ProcessA2iACheckReader() {}
void Qel_GetImage_A2iARC_Result() {}
void Qel_DirectAccessPreprocessedImage() {}
void Qel_GetFileSize() {}
void Qel_FindImageFormat() {}
void Qel_SetA2iAOptionBinarControl() {}
void Qel_GetA2iAOptionBinarControl() {}
}

#endif
