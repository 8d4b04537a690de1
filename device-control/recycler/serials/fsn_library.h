// The entries of the outside library QelMakeFSNFile, which writes a bank's FSN files and draws serial numbers. Each
// gives 0 for success. `fieldData` are always 10,240 bytes; fsn_record.h has head and records.
#pragma once

#include <cstdint>

extern "C" {

int MakeFSNFile(const char* path, int append, const void* head, std::uint32_t count, const void* records);
int GetDotMatrix(const void* fieldData, char* text, int reverse);     // room for 2,560 characters and a zero
int GetDotMatrixEx(const void* fieldData, void* glyph, int reverse);  // 1,536 bytes
int DeleteFSNData(const char* folder, std::uint32_t days);
}
