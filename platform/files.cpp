#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <utility>

namespace fs = std::filesystem;

namespace {

// Behind the name of a file that is being replaced, and of the one that takes turns with it. No hand names its own
// files so, and `removeLeftovers` takes only these.
constexpr char kBeside[] = ".beside", kSwapped[] = ".beside-swap";

std::error_code lastError() { return {errno, std::generic_category()}; }

fs::path folderOf(const fs::path& file) { return file.has_parent_path() ? file.parent_path() : fs::path("."); }

std::error_code flushFolderOf(const fs::path& file) {
  const Descriptor folder(::open(folderOf(file).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  return folder && ::fsync(folder.get()) == 0 ? std::error_code() : lastError();
}

// The part of an append that a full disk still took: the next one would go on in the middle of its line. It stays when
// another process has written behind it.
bool takeBack(const Descriptor& file, off_t written) {
  const off_t end = ::lseek(file.get(), 0, SEEK_CUR);
  struct stat state{};
  return ::fstat(file.get(), &state) == 0 && state.st_size == end && ::ftruncate(file.get(), end - written) == 0;
}

}  // namespace

fs::path installationRoot() {
  const char* root = std::getenv("QEL_ROOT");
  return root && *root ? root : "/var/lib/qel";
}

bool appendToFile(const fs::path& file, std::string_view text, mode_t mode) {
  const auto open = [&] { return Descriptor(::open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, mode)); };
  Descriptor fd = open();
  if (!fd && errno == ENOENT) {
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    fd = open();
  }
  if (!fd) return false;
  const ssize_t written = ::write(fd.get(), text.data(), text.size());
  if (written == std::ssize(text)) return true;
  if (written > 0) takeBack(fd, written);
  return false;
}

std::error_code moveFile(const fs::path& from, const fs::path& to) {
  std::error_code error;
  if (fs::exists(fs::symlink_status(to, error))) return std::make_error_code(std::errc::file_exists);
  if (to.has_parent_path()) fs::create_directories(to.parent_path(), error);
  fs::rename(from, to, error);
  if (error != std::errc::cross_device_link) return error;

  error = copyFile(from, to, to.string() + kBeside);
  if (!error) fs::remove(from, error);
  return error;
}

std::error_code copyFile(const fs::path& from, const fs::path& to, const fs::path& unfinished) {
  std::error_code error, ignored;
  fs::remove(unfinished, ignored);
  fs::copy(from, unfinished, fs::copy_options::copy_symlinks, error);
  const Descriptor copy(::open(unfinished.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));  // none of a link
  if (!error && copy && ::fdatasync(copy.get()) != 0) error = lastError();
  if (!error) fs::rename(unfinished, to, error);
  if (error) fs::remove(unfinished, ignored);
  return error;
}

bool writeWhole(int fd, std::string_view content) {
  while (!content.empty()) {
    const ssize_t written = ::write(fd, content.data(), content.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    content.remove_prefix(static_cast<std::size_t>(written));
  }
  return true;
}

FileState FileState::of(const struct stat& status) {
  constexpr std::int64_t kSecond = 1'000'000'000;
  return {status.st_dev, status.st_ino, status.st_size, status.st_mtim.tv_sec * kSecond + status.st_mtim.tv_nsec};
}

FileState FileState::of(const fs::path& file) {
  struct stat status{};
  return ::stat(file.c_str(), &status) == 0 ? of(status) : FileState();
}

std::error_code replaceFile(const fs::path& file, std::string_view content, mode_t mode, Flush flush,
                            const FileState* expected) {
  static std::atomic<unsigned> counter = 0;
  std::error_code error;
  fs::create_directories(folderOf(file), error);
  if (error) return error;

  struct stat existing{};
  if (::stat(file.c_str(), &existing) == 0) mode = existing.st_mode & 07777;
  const fs::path beside = file.string() + kBeside + std::to_string(::getpid()) + "-" + std::to_string(++counter);
  Descriptor fd(::open(beside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
  if (!fd) return lastError();
  const auto isAsExpected = [&] {
    if (!expected || FileState::of(file) == *expected) return true;
    errno = ECANCELED;
    return false;
  };
  if (!writeWhole(fd.get(), content) || ::fchmod(fd.get(), mode) != 0 ||
      (flush != Flush::No && ::fdatasync(fd.get()) != 0) || !isAsExpected() ||
      ::rename(beside.c_str(), file.c_str()) != 0) {
    error = lastError();
    ::unlink(beside.c_str());
    return error;
  }
  return flush == Flush::Yes ? flushFolderOf(file) : std::error_code();
}

std::error_code replaceBySwap(const fs::path& file, std::string_view content) {
  // A content that has another name, too, must stay as it is.
  struct stat existing{}, before{};
  if (::lstat(file.c_str(), &existing) != 0 || !S_ISREG(existing.st_mode) || existing.st_nlink > 1)
    return replaceFile(file, content);

  const fs::path beside = file.string() + kSwapped;
  const Descriptor fd(::open(beside.c_str(), O_WRONLY | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
  const auto size = static_cast<off_t>(content.size());
  if (!fd || ::fstat(fd.get(), &before) != 0 || !writeWhole(fd.get(), content) ||
      (before.st_size > size && ::ftruncate(fd.get(), size) != 0) ||
      (before.st_mode != existing.st_mode && ::fchmod(fd.get(), existing.st_mode & 07777) != 0) ||
      ::fdatasync(fd.get()) != 0)
    return lastError();
  // Where the file system can't swap, the next one begins anew.
  if (::renameat2(AT_FDCWD, beside.c_str(), AT_FDCWD, file.c_str(), RENAME_EXCHANGE) != 0 &&
      ::rename(beside.c_str(), file.c_str()) != 0)
    return lastError();
  return flushFolderOf(file);
}

void removeLeftovers(const fs::path& file) {
  const std::string begin = file.filename().string() + kBeside;
  std::error_code error;
  for (fs::directory_iterator entry(file.parent_path(), error), end; !error && entry != end; entry.increment(error))
    if (std::error_code ignored; entry->path().filename().string().starts_with(begin)) fs::remove(*entry, ignored);
}

std::optional<std::string> readFile(const fs::path& file, std::error_code* why) {
  std::string content;
  Descriptor fd(::open(file.c_str(), O_RDONLY | O_CLOEXEC));
  struct stat status{};
  bool good = fd && ::fstat(fd.get(), &status) == 0;
  // With room to spare, the read that finds the end needs no copy of it all.
  if (good) content.resize(static_cast<std::size_t>(status.st_size) + 1);
  std::size_t size = 0;
  while (good) {
    if (size == content.size()) content.resize(size + 4096);  // also finds the end of a file that grew
    const ssize_t got = ::read(fd.get(), content.data() + size, content.size() - size);
    if (got < 0 && errno == EINTR) continue;
    good = got >= 0;
    if (got <= 0) break;
    size += static_cast<std::size_t>(got);
  }
  if (why) *why = good ? std::error_code() : lastError();
  if (!good) return std::nullopt;
  content.resize(size);
  return content;
}

fs::path nativePath(std::string_view documented) {
  if (documented.size() > 1 && documented[1] == ':') documented.remove_prefix(2);
  std::string text(documented);
  for (char& c : text)
    if (c == '\\') c = '/';
  return text;
}

std::string safeName(std::string_view outside) {
  constexpr std::size_t kLongest = 120;  // leaves room for date, number and extension
  std::string name(outside.substr(0, kLongest));
  // A cut through a UTF-8 character takes its beginning along.
  if (name.size() < outside.size() && (outside[name.size()] & 0xC0) == 0x80) {
    while (!name.empty() && (name.back() & 0xC0) == 0x80) name.pop_back();
    if (!name.empty()) name.pop_back();
  }
  bool leading = true;
  for (char& c : name) {
    const auto byte = static_cast<unsigned char>(c);
    leading = leading && c == '.';
    if (leading || byte < 0x20 || byte == 0x7F || std::string_view("/\\:*?\"<>|").find(c) != std::string_view::npos)
      c = '_';
  }
  return name.empty() ? "_" : name;
}

Descriptor& Descriptor::operator=(Descriptor&& other) noexcept {
  if (this != &other) {
    close();
    fd_ = other.release();
  }
  return *this;
}

int Descriptor::release() { return std::exchange(fd_, -1); }

void Descriptor::close() {
  if (fd_ >= 0) ::close(fd_);
  fd_ = -1;
}
