#include "QelTestModule/framework/base/pictures/colour_joiner.h"

CInitDllCtrl::CInitDllCtrl() : library_("Mervane") {}

int CInitDllCtrl::Initialize() {
  const auto init = library_.symbol<int(void*)>("Qel_Init_IMA2");
  return init ? init(nullptr) : 0;
}

int CInitDllCtrl::MergeImage(const Path& red, const Path& green, const Path& blue, const Path& output) {
  const auto join = library_.symbol<int(const char*, const char*, const char*, const char*)>("Qel_ColorJoin_IMA2");
  return join ? join(red.c_str(), green.c_str(), blue.c_str(), output.c_str()) : 0;
}

int CInitDllCtrl::Finalize() {
  const auto close = library_.symbol<void()>("Qel_Close_IMA2");
  if (!close) return 0;
  close();
  return 1;
}
