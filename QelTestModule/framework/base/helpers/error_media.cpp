#include "QelTestModule/framework/base/helpers/error_media.h"

#include <algorithm>
#include <optional>

#include "QelTestModule/framework/base/helpers/files.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/text.h"

namespace {

// These two take from the front of a line.

bool takeWord(std::string_view& line, std::string_view word) {
  line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
  if (!sameText(line.substr(0, word.size()), word)) return false;
  line.remove_prefix(word.size());
  return true;
}

// Whatever stands before the first quotation mark is passed over.
std::optional<std::string_view> takeQuoted(std::string_view& line) {
  const auto open = line.find('"');
  const auto close = open == line.npos ? open : line.find('"', open + 1);
  if (close == line.npos) return std::nullopt;
  const auto text = line.substr(open + 1, close - open - 1);
  line.remove_prefix(close + 1);
  return text;
}

std::optional<std::string_view> valueIn(std::string_view line, std::string_view key) {
  takeWord(line, "\xEF\xBB\xBF");  // with which editors begin a file in UTF-8
  if (!takeWord(line, "<") || !takeWord(line, "option") || !takeWord(line, "name")) return std::nullopt;
  const auto name = takeQuoted(line);
  if (!name || !sameText(*name, key) || !takeWord(line, "value")) return std::nullopt;
  return takeQuoted(line);
}

// A name that begins with a separator goes below the folder too.
std::filesystem::path below(const std::filesystem::path& folder, std::string_view name) {
  return folder / nativePath(name).relative_path();
}

}  // namespace

bool ReadRegistryString(std::string_view keyPath, std::string_view name, std::string& text) {
  constexpr std::size_t kLongest = 259;
  const auto stored = Settings::ofInstallation().text(keyPath, name);
  if (!stored || stored->size() > kLongest) return false;
  text = *stored;
  return true;
}

std::string ReadOptionValue(const std::filesystem::path& mapFile, std::string_view key) {
  for (const auto& line : split(textOfOldFile(readFile(mapFile).value_or(""), mapFile.stem().native()), "\n"))
    if (const auto value = valueIn(line, key)) return std::string(*value);
  return {};
}

void CErrorPartMedia::SetMediaPath(std::string_view base, std::string_view first, std::string_view second,
                                   std::string_view third) {
  constexpr auto kNoImage = "ErrorInformation_NoImage.bmp";
  if (base.empty()) {
    std::string program;
    ReadRegistryString(R"(SOFTWARE\XFS\SERVICE_PROVIDERS\QelVendorDependentMode)", "ExeInfo", program);
    noImage_ = nativePath(program).parent_path() / "images/1024x768" / kNoImage;
    return;
  }
  noImage_ = nativePath(base) / kNoImage;
  if (!first.empty() && !second.empty() && !third.empty())
    mediaFolder_ = below(below(nativePath(first), second), third);
}

CErrorPartMedia::Path CErrorPartMedia::GetMediaPath(std::string_view key) const {
  if (key.empty() || mediaFolder_.empty()) return noImage_;
  const auto name = ReadOptionValue(mediaFolder_ / "ImageMap.cfg", key);
  const auto file = below(mediaFolder_, name);
  return !name.empty() && CxFile::IsFile(file) ? file : noImage_;
}
