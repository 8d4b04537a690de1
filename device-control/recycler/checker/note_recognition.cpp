#include "device-control/recycler/checker/note_recognition.h"

#include "device-control/support/vorn_trace.h"
#include "platform/files.h"

namespace {

constexpr std::string_view kTag = "CA2iAWrapper::CA2iAWrapper";

DynamicLibrary load(std::string_view name, std::string_view failure) {
  TraceAlways(kTag, "LoadLibrary(%s)", name);
  DynamicLibrary library(name);
  if (!library) TraceError(kTag, failure, library.why());
  return library;
}

std::string printableText(const char* text) { return text ? printable(std::string_view(text)) : ""; }

}  // namespace

CA2iAWrapper::CA2iAWrapper(Retention& files)
    : files_(files),
      engine_(load("Z2aZUDEza.dll", "Failed to LoadLibrary with error=%s")),
      images_(load("Tarkwin.dll", "Failed to LoadLibrary(for ImageDll) with error=%s")) {
  const auto bind = [&]<class Function>(Function*& entry, DynamicLibrary& library, const char* name) {
    entry = library.symbol<Function>(name);
    isUsable_ = isUsable_ && entry;
  };
  bind(imageOfFile_, images_, "Qel_GetBCImageMemory");
  bind(beginResult_, engine_, "Qel_Init_A2iARC_Result");
  bind(process_, engine_, "Qel_ProcessA2iACheckReaderMemory");
  bind(endResult_, engine_, "Qel_Clear_A2iARC_Result");
  bind(fieldImage_, engine_, "Qel_DirectAccessExtractedFieldImage");
  bind(errorMessage_, engine_, "Qel_GetErrorMessageA2iACheckReader");
  bind(close_, engine_, "Qel_CloseA2iACheckReader");
  void (*idle)();
  bind(idle, images_, kIdleImageEntry);
  for (const char* name : kIdleRecognitionEntries) bind(idle, engine_, name);
  if (!isUsable_) TraceError(kTag, "## Invalid get the function pointers");
}

template <class Result, class Call>
Result CA2iAWrapper::guarded(Result otherwise, Call call) try {
  return isUsable_ ? call() : otherwise;
} catch (...) {
  return otherwise;
}

CA2iAWrapper::~CA2iAWrapper() { guarded(kUnusable, close_); }

CA2iAWrapper::Recognised CA2iAWrapper::RecognizeImageFile(const std::filesystem::path& file) {
  constexpr std::size_t kLongestText = 128;
  return guarded(Recognised(), [&] {
    const void* image = nullptr;
    const int size = imageOfFile_(file.c_str(), 3, &image, 1, 200);
    if (!image || size <= 0) return Recognised();
    RecognitionResult result{};
    beginResult_(&result);
    Recognised recognised{process_(3, 1, image, size, 0, 0, &result, 0, 20000)};
    if (recognised.code == 0) recognised.text = printableText(result.text).substr(0, kLongestText);
    endResult_(&result);
    return recognised;
  });
}

bool CA2iAWrapper::SaveFieldImage(const std::filesystem::path& folder, std::string_view name) {
  return guarded(false, [&] {
    int size = 0, unused = 0;
    const auto* bytes = static_cast<const char*>(fieldImage_(&size, &unused, 0));
    return bytes && size > 0 &&
           files_.save("CA2iAWrapper::SaveFieldImage", folder / (safeName(name) + ".tif"),
                       {bytes, static_cast<std::size_t>(size)});
  });
}

std::string CA2iAWrapper::GetErrorMessage(int code) {
  return guarded(std::string(), [&] { return printableText(errorMessage_(code)); });
}
