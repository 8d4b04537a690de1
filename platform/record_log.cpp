#include "platform/record_log.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sys/file.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <memory>
#include <utility>
#include <vector>

#include "platform/clock_leap.h"
#include "platform/disk_room.h"
#include "platform/files.h"
#include "platform/text.h"

namespace fs = std::filesystem;
using std::chrono::days;
using std::chrono::sys_days;

namespace {

constexpr std::size_t kKeySize = 32;
constexpr std::size_t kBlockSize = 16;
constexpr std::uintmax_t kMiB = 1024 * 1024;
constexpr mode_t kMode = 0640;

std::string withBase64(std::string text, std::span<const Byte> bytes) {
  const auto begin = text.size();
  text.resize(begin + (bytes.size() + 2) / 3 * 4 + 1);
  ::EVP_EncodeBlock(reinterpret_cast<Byte*>(text.data() + begin), bytes.data(), static_cast<int>(bytes.size()));
  text.pop_back();  // its zero byte
  return text;
}

// "sealed IV BASE64". Empty without a usable key.
std::string sealed(std::span<const Byte> bytes, const std::optional<std::string>& key) {
  std::array<Byte, kBlockSize> iv{};
  std::vector<Byte> cipher(bytes.size() + kBlockSize);
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&::EVP_CIPHER_CTX_free)> context(::EVP_CIPHER_CTX_new(),
                                                                                  &::EVP_CIPHER_CTX_free);
  int size = 0, last = 0;
  if (!key || key->size() != kKeySize || !context || ::RAND_bytes(iv.data(), iv.size()) != 1 ||
      ::EVP_EncryptInit_ex(context.get(), ::EVP_aes_256_cbc(), nullptr, bytesOf(*key).data(), iv.data()) != 1 ||
      ::EVP_EncryptUpdate(context.get(), cipher.data(), &size, bytes.data(), static_cast<int>(bytes.size())) != 1 ||
      ::EVP_EncryptFinal_ex(context.get(), cipher.data() + size, &last) != 1)
    return "";
  cipher.resize(static_cast<std::size_t>(size) + static_cast<std::size_t>(last));
  return withBase64("sealed " + hexText(iv) + " ", cipher) + "\r\n";
}

std::string heading(const LocalTime& time, const RecordLog::Type& type, const RecordLog::Record& record) {
  std::string text = time.text("[%04d/%02d/%02d %02d:%02d:%02d.%03d] ");
  for (const auto field : {std::string_view(type.tag), record.transfer, record.direction}) (text += field) += ' ';
  text += std::to_string(record.bytes.size()) + " bytes";
  if (record.headSize > 0) text += ", head " + std::to_string(record.headSize);
  if (!record.name.empty()) text += ", " + safeName(record.name);
  return text + "\r\n";
}

std::string rows(std::span<const Byte> bytes) {
  std::string text = hexRows(bytes);
  return !text.empty() && !text.ends_with('\n') ? text += "\r\n" : text;
}

// Marsk_A0.LOG, number 1: Marsk_A0.1.LOG
fs::path numbered(const fs::path& file, int number) {
  return file.parent_path() / (file.stem().string() + "." + std::to_string(number) + file.extension().string());
}

// Number 1 is the youngest. When another process is at it, the file just grows a little more.
void putAside(const fs::path& file, std::uintmax_t fullSize, int fullFiles) {
  const auto isFull = [&] {
    std::error_code missing;
    const auto size = fs::file_size(file, missing);
    return !missing && size > fullSize;
  };
  if (!isFull()) return;
  const Descriptor lock(::open(file.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (!lock || ::flock(lock.get(), LOCK_EX | LOCK_NB) != 0 || !isFull()) return;

  std::error_code ignored;
  if (fullFiles == 0) {
    fs::remove(file, ignored);
    return;
  }
  int oldest = 1;
  while (oldest != fullFiles && fs::exists(numbered(file, oldest), ignored)) ++oldest;
  for (; oldest > 1; --oldest) fs::rename(numbered(file, oldest - 1), numbered(file, oldest), ignored);
  fs::rename(file, numbered(file, 1), ignored);
}

bool writePicture(const fs::path& file, std::string_view content) {
  std::error_code ignored;
  fs::create_directories(file.parent_path(), ignored);
  const auto create = [](const fs::path& name) {
    return Descriptor(::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, kMode));
  };
  fs::path own = file;
  Descriptor fd = create(own);
  for (int number = 1; !fd && errno == EEXIST; ++number) fd = create(own = numbered(file, number));
  if (fd && writeWhole(fd.get(), content)) return true;
  if (fd) fs::remove(own, ignored);  // half a picture would pass for one
  return false;
}

// Takes the set's files out of the folders of days before `limit`, and each folder that is empty then.
// Without a target the files are deleted.
void takeAway(const fs::path& folder, const std::string& set, sys_days limit, const fs::path& target) {
  std::error_code error, kept;
  for (fs::directory_iterator day(folder, error), end; !error && day != end; day.increment(error)) {
    const auto name = day->path().filename();
    if (const auto date = dateOf(name.native()); !date || *date >= limit) continue;
    std::error_code unreadable;
    for (fs::directory_iterator file(day->path(), unreadable); !unreadable && file != end; file.increment(unreadable)) {
      const auto own = file->path().filename();
      if (!own.string().starts_with(set + "_")) continue;
      if (target.empty())
        fs::remove(file->path(), kept);
      else
        kept = moveFile(file->path(), target / name / own);
    }
    fs::remove(day->path(), kept);
  }
}

void removeOldFiles(const RecordLog::Rules& rules, sys_days today) try {
  if (mayHaveLeapt(rules.folder, today)) return;
  const auto limit = today - days(rules.daysKept);
  if (rules.backupDays <= 0) return takeAway(rules.folder, rules.set, limit, {});
  const auto backupLimit = limit - days(rules.backupDays);
  takeAway(rules.folder, rules.set, backupLimit, {});
  takeAway(rules.folder, rules.set, limit, rules.backupFolder);
  takeAway(rules.backupFolder, rules.set, backupLimit, {});
} catch (...) {  // tried again with the first record of the next day
}

}  // namespace

RecordLog::RecordLog(Rules rules, Clock clock)
    : rules_(std::move(rules)),
      clock_(std::move(clock)),
      key_(rules_.sealed ? readFile(installationRoot() / "keys/record-log.key") : std::nullopt) {
  rules_.set = safeName(rules_.set);
}

void RecordLog::define(Type type) {
  type.file = safeName(type.file), type.extension = safeName(type.extension);
  const std::lock_guard lock(mutex_);
  types_[type.letter] = std::move(type);
}

bool RecordLog::defines(char letter) const { return typeOf(letter).has_value(); }

std::optional<RecordLog::Type> RecordLog::typeOf(char letter) const {
  const std::lock_guard lock(mutex_);
  const auto type = types_.find(letter);
  return type == types_.end() ? std::nullopt : std::optional(type->second);
}

bool RecordLog::write(const Record& record) noexcept try {
  const auto type = typeOf(record.type);
  if (!type) return false;
  const LocalTime time = clock_();
  followDay(time.date());

  const fs::path folder = rules_.folder / time.text("%04d%02d%02d");
  if (!leavesFree(kKeptFromLogs, folder, record.bytes.size())) return false;
  const std::string name = rules_.set + "_" + type->file, extension = "." + type->extension;
  if (sameText(type->extension, "log")) {
    const fs::path file = folder / (name + extension);
    if (rules_.fullSize > 0) putAside(file, rules_.fullSize * kMiB, rules_.fullFiles);
    const auto body = rules_.sealed ? sealed(record.bytes, key_) : rows(record.bytes);
    return appendToFile(file, heading(time, *type, record) + body, kMode);
  }

  const auto picture = record.bytes.subspan(std::min(record.headSize, record.bytes.size()));
  const std::string closed = rules_.sealed ? sealed(picture, key_) : "";
  if (rules_.sealed && closed.empty()) return false;
  const std::string title = record.name.empty() ? "" : "_" + safeName(record.name);
  return writePicture(folder / (name + time.text("_%04d%02d%02d_%02d%02d%02d%03d") + title + extension),
                      rules_.sealed ? closed : textOf(picture));
} catch (...) {
  return false;
}

void RecordLog::followDay(sys_days today) {
  const std::lock_guard lock(mutex_);
  // The day before: a record from just before midnight. An earlier one: the clock was ahead, and is right again.
  if (today == day_ || today == day_ - days(1)) return;
  day_ = today;
  if (rules_.daysKept >= 0) cleaner_ = std::jthread(removeOldFiles, rules_, today);
}
