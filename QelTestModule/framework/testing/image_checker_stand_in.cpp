// A stand-in for the image checker that judges nothing. It takes each record for 64 characters, and notes its call
// there.
#include <cstdio>
#include <cstring>

extern "C" int Qel_InitBCImageChecker(int mode, char* reference, const char* path) {
  std::snprintf(reference, 64, "%d %s", mode, path);
  return 2;
}

extern "C" int Qel_ProcessBCImageChecker(const char* image, char* result) {
  std::snprintf(result, 50, "%s", image);
  return 3;
}

extern "C" int Qel_DecisionBCImageChecker(char* result) {
  std::strcat(result, " decided");
  return 0;
}
