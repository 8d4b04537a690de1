#include "platform/settings.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <map>

#include "platform/bytes.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kBinary = "hex:";
constexpr mode_t kOwnerOnly = 0600;  // the file holds a key

}  // namespace

Settings::Settings(std::filesystem::path file) : file_(std::move(file)) {}

Settings& Settings::ofInstallation() {
  static std::mutex mutex;
  static std::map<std::filesystem::path, Settings> byFile;
  const std::lock_guard lock(mutex);
  auto file = installationRoot() / "settings.ini";
  return byFile.try_emplace(file, file).first->second;
}

std::shared_ptr<const IniFile> Settings::current() const {
  const std::lock_guard lock(mutex_);
  const auto now = FileState::of(file_);
  // Empty or gone: an editor is saving it, or a hand has slipped.
  if (now.size == 0 || (read_ && now == state_)) return content_;

  // The descriptor is opened before the read; a file that is replaced in between is read again next time.
  struct stat then{};
  Descriptor opened(::open(file_.c_str(), O_RDONLY | O_CLOEXEC));
  if (!opened || ::fstat(opened.get(), &then) != 0) return content_;
  std::error_code error;
  auto content = IniFile::load("/proc/self/fd/" + std::to_string(opened.get()), &error);
  if (error || content.text().empty()) return content_;
  content.joinSections();
  read_ = std::move(opened);
  state_ = FileState::of(then);
  return content_ = std::make_shared<IniFile>(std::move(content));
}

std::optional<std::string> Settings::text(std::string_view key, std::string_view name) const {
  return current()->get(key, name);
}

std::optional<std::uint32_t> Settings::number(std::string_view key, std::string_view name) const {
  const auto value = text(key, name);
  return value ? numberFrom(*value) : std::nullopt;
}

std::optional<std::vector<std::uint8_t>> Settings::binary(std::string_view key, std::string_view name) const {
  const auto value = text(key, name);
  if (!value || !value->starts_with(kBinary)) return std::nullopt;
  return bytesFromHex(std::string_view(*value).substr(kBinary.size()));
}

std::vector<IniFile::Entry> Settings::entries(std::string_view key) const { return current()->entries(key); }
bool Settings::hasKey(std::string_view key) const { return current()->hasSection(key); }
std::vector<std::string> Settings::keys() const { return current()->sections(); }

// A file that was made by hand loses the rights of group and others before anything is written into it.
std::error_code Settings::update(const std::function<bool(IniFile&)>& change, Flush flush) {
  struct stat status{};
  if (::stat(file_.c_str(), &status) == 0 && status.st_mode & (S_IRWXG | S_IRWXO) &&
      ::chmod(file_.c_str(), status.st_mode & S_IRWXU) != 0)
    return {errno, std::generic_category()};
  const auto known = current();
  const auto joinAndChange = [&](IniFile& ini) {
    if (ini.text().empty()) ini = *known;
    ini.joinSections();
    return change(ini);
  };
  return IniFile::update(file_, joinAndChange, kOwnerOnly, flush);
}

std::error_code Settings::setTexts(std::string_view key, std::span<const IniFile::Entry> values, Flush flush) {
  const auto setAll = [&](IniFile& ini) {
    return std::ranges::all_of(values, [&](const auto& value) { return ini.set(key, value.first, value.second); });
  };
  return update(setAll, flush);
}

std::error_code Settings::setText(std::string_view key, std::string_view name, std::string_view value) {
  return update([&](IniFile& ini) { return ini.set(key, name, value); });
}

std::error_code Settings::setNumber(std::string_view key, std::string_view name, std::int64_t value) {
  return setText(key, name, std::to_string(value));
}

std::error_code Settings::setBinary(std::string_view key, std::string_view name, std::span<const std::uint8_t> value) {
  return setText(key, name, std::string(kBinary) + hexText(value));
}

std::error_code Settings::remove(std::string_view key, std::string_view name) {
  return update([&](IniFile& ini) { return ini.remove(key, name); });
}

std::optional<std::filesystem::path> pathFromSetting(std::string_view text) {
  if (text.starts_with('\\') || (text.size() > 1 && text[1] == ':')) return std::nullopt;
  std::string path = nativePath(text);
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return installationRoot() / path;
}
