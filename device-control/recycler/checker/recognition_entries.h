// What the two outside libraries for the recognition of serial numbers must offer. Neither is shipped.
//
// Texts are UTF-8. All memory that an entry hands out belongs to its library, and holds until the next note. The
// numbers without a name are passed as docs/pictures-and-logs.md lists them.
#pragma once

#include <array>
#include <cstdint>

struct RecognitionResult {
  const char* text;
  std::uint32_t value;
  std::array<void*, 32> ofTheLibrary;
};

extern "C" {

// libTarkwin.so. Gives the size of the image that it makes of a note's file, 0 for none.
int Qel_GetBCImageMemory(const char* path, int, const void** image, int, int);

// libZ2aZUDEza.so
void Qel_Init_A2iARC_Result(RecognitionResult* result);
// 0: `result` holds the text.
int Qel_ProcessA2iACheckReaderMemory(int, int, const void* image, int size, int, int, RecognitionResult* result, int,
                                     int);
void Qel_Clear_A2iARC_Result(RecognitionResult* result);
// The serial-number field of the last note as a TIFF file, or null.
const void* Qel_DirectAccessExtractedFieldImage(int* size, int*, int);
const char* Qel_GetErrorMessageA2iACheckReader(int code);
int Qel_CloseA2iACheckReader();
}

// These must be there too. Nobody calls them.
inline constexpr const char* kIdleImageEntry = "Qel_GetBCImage";
inline constexpr const char* kIdleRecognitionEntries[] = {"Qel_UpdateA2iACheckReader",
                                                          "Qel_ProcessA2iACheckReader",
                                                          "Qel_GetImage_A2iARC_Result",
                                                          "Qel_DirectAccessPreprocessedImage",
                                                          "Qel_GetFileSize",
                                                          "Qel_FindImageFormat",
                                                          "Qel_SetA2iAOptionBinarControl",
                                                          "Qel_GetA2iAOptionBinarControl"};
