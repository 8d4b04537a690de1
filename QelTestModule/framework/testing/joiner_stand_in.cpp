// A stand-in for the colour joiner that joins nothing and notes its calls; see joiner_stand_in.h.
#include <cstdio>
#include <cstdlib>

namespace {

template <class... Arguments>
void note(const char* format, Arguments... arguments) {
  char path[4096];
  std::snprintf(path, sizeof path, "%s/joiner-calls.txt", std::getenv("QEL_ROOT"));
  if (std::FILE* file = std::fopen(path, "ae")) {
    std::fprintf(file, format, arguments...);
    std::fclose(file);
  }
}

}  // namespace

extern "C" int Qel_Init_IMA2(void* argument) {
  note("init%s\n", argument ? " with an argument" : "");
  return 2;
}

extern "C" int Qel_ColorJoin_IMA2(const char* red, const char* green, const char* blue, const char* output) {
  note("join %s %s %s %s\n", red, green, blue, output);
  return 3;
}

#ifdef WITH_CLOSE_ENTRY
extern "C" void Qel_Close_IMA2() { note("%s\n", "close"); }
#endif
