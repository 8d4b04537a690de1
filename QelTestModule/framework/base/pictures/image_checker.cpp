#include "QelTestModule/framework/base/pictures/image_checker.h"

int CBCImageChecker::Initialize(int mode, BCIMAGECHECKER_STATEREF* reference, const std::filesystem::path& path) {
  const auto init = library_.symbol<int(int, BCIMAGECHECKER_STATEREF*, const char*)>("Qel_InitBCImageChecker");
  return init ? init(mode, reference, path.c_str()) : 0;
}

int CBCImageChecker::Process(const std::filesystem::path& image, BCIMAGECHECKER_STATRESULT* result) {
  const auto process = library_.symbol<int(const char*, BCIMAGECHECKER_STATRESULT*)>("Qel_ProcessBCImageChecker");
  return process ? process(image.c_str(), result) : 0;
}

int CBCImageChecker::Decision(BCIMAGECHECKER_STATRESULT* result) {
  const auto decide = library_.symbol<int(BCIMAGECHECKER_STATRESULT*)>("Qel_DecisionBCImageChecker");
  if (!decide) return 0;
  decide(result);
  return 1;
}
