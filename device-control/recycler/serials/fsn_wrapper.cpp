#include "device-control/recycler/serials/fsn_wrapper.h"

#include <utility>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kLibrary = "QelMakeFSNFile.dll", kFileName = "CNYGZHM.FSN";
constexpr std::string_view kMakeTag = "CQelFsnWrapper::MakeFSNFile";

bool replaceAll(std::string& text, std::string_view word, std::string_view by) {
  bool found = false;
  for (std::size_t place; (place = text.find(word)) != text.npos; found = true) text.replace(place, word.size(), by);
  return found;
}

Bytes<10'240> wholeFieldData(std::span<const Byte> data) {
  Bytes<10'240> whole;
  std::copy_n(data.begin(), std::min(data.size(), whole.size()), whole.begin());
  return whole;
}

}  // namespace

FsnTarget fsnTargetOf(const FsnNaming& naming, const LocalTime& time) {
  const auto bank = naming.bankCode;
  const auto date = time.text("%04d%02d%02d"), clock = formatted("%02d%02d%02d", time.hour, time.minute, time.second);
  FsnTarget target{naming.base, bank == 7 ? naming.continues : !naming.keptForEver};
  if (bank == 3 || bank == 5) target = {naming.base / date / kFileName, false};
  if (!lowerCase(target.file.native()).ends_with(".fsn")) target.file /= kFileName;

  auto path = target.file.string();
  const bool dated = replaceAll(path, "%DATE%", date), timed = replaceAll(path, "%TIME%", clock);
  if (dated || timed) target = {path, !timed && bank == 8};
  if (bank == 4) target.backup = target.file.parent_path() / formatted("CNY_%s%s.FSN", date, clock);
  if (bank == 5) target.backup = target.file.parent_path() / formatted("CNYGZHM%s%s.FSN", date.substr(2), clock);
  return target;
}

CQelFsnWrapper::CQelFsnWrapper(const CQelVornProperty& options)
    : options_(options),
      library_(kLibrary),
      makeFile_(library_.symbol<decltype(::MakeFSNFile)>("MakeFSNFile")),
      dotMatrix_(library_.symbol<decltype(::GetDotMatrix)>("GetDotMatrix")),
      glyph_(library_.symbol<decltype(::GetDotMatrixEx)>("GetDotMatrixEx")),
      deleteData_(library_.symbol<decltype(::DeleteFSNData)>("DeleteFSNData")),
      bound_(makeFile_ && dotMatrix_ && glyph_ && deleteData_) {
  constexpr std::string_view kTag = "CQelFsnWrapper::CQelFsnWrapper";
  TraceInformation(kTag, "call CQelFsnWrapper");
  TraceAlways(kTag, "LoadLibrary(%s)", kLibrary);
  if (bound_)
    TraceAlways(kTag, "Success to GetProcAddress!!");
  else
    TraceError(kTag, library_ ? "Failed to GetProcAddress with error=%s" : "Failed to LoadLibrary with error=%s",
               library_.why());
}

CQelFsnWrapper::~CQelFsnWrapper() { TraceInformation("CQelFsnWrapper::~CQelFsnWrapper", "call CQelFsnWrapper"); }

template <class Call>
int CQelFsnWrapper::forward(std::string_view tag, Call call) const try {
  return bound_ ? call() : xfs::kInternalError;
} catch (...) {
  TraceError(tag, "Exception! %s(%d)", "fsn_wrapper.cpp", __LINE__);
  return xfs::kInternalError;
}

int CQelFsnWrapper::GetDotMatrix(std::span<const Byte> fieldData, std::string& text) const {
  constexpr std::size_t kLongest = 2560;
  text.clear();
  return forward("CQelFsnWrapper::GetDotMatrix", [&] {
    std::array<char, kLongest + 1> room{};
    const int result = dotMatrix_(wholeFieldData(fieldData).data(), room.data(), options_.GetReverseDotMatrix() == 1);
    if (result == 0) text = printable(std::string_view(room.data(), kLongest));
    return result;
  });
}

int CQelFsnWrapper::GetDotMatrixEx(std::span<const Byte> fieldData, FsnRecord::Glyph& glyph) const {
  const int result = forward(kMakeTag, [&] {
    return glyph_(wholeFieldData(fieldData).data(), glyph.data(), options_.GetReverseDotMatrix() == 1);
  });
  if (result != 0) glyph = {};
  return result;
}

int CQelFsnWrapper::MakeFSNFile(const LocalTime& time, std::span<const FsnRecord> records, FsnTarget& target) {
  const int result = forward(kMakeTag, [&] {
    const auto bank = options_.GetBankCode();
    target = fsnTargetOf({.bankCode = bank,
                          .base = bank == 7 ? options_.GetFSNFileName() : options_.GetFsnFilePath(),
                          .keptForEver = options_.GetFSNDaysToLeft() == 0xFFFFFFFF,
                          .continues = IsContinuation()},
                         time);
    TraceNormal(kMakeTag, "%s, append=%d", target.file.string(), target.appends);
    std::error_code error;
    fs::create_directories(target.file.parent_path(), error);
    if (!target.backup.empty() && fs::exists(target.file, error) &&
        !fs::copy_file(target.file, target.backup, fs::copy_options::overwrite_existing, error))
      TraceError(kMakeTag, "Could not write %s: %s", target.backup.string(), error.message());
    const FsnHead head{.records = records.size()};
    return makeFile_(target.file.c_str(), target.appends, &head, static_cast<std::uint32_t>(records.size()),
                     records.data());
  });
  if (result != 0 && !target.appends) begun_ = false;
  return result;
}

int CQelFsnWrapper::DeleteFsnData(std::uint32_t days) const {
  return forward("CQelFsnWrapper::DeleteFsnData", [&] { return deleteData_(options_.GetFsnFilePath().c_str(), days); });
}

void CQelFsnWrapper::SetContinuation(bool on) {
  continuation_ = on && options_.GetBankCode() == 7;
  if (!on) begun_ = false;
}

bool CQelFsnWrapper::IsContinuation() {
  const bool counts = continuation_ && options_.GetCurrentCommand() == xfs::kCimCashIn;
  return std::exchange(begun_, counts) && counts;
}
