// Files of the installation: where they lie, how one is replaced so that it survives a kill or a power cut,
// and how names from outside become part of a path.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>

// QEL_ROOT, else /var/lib/qel. Settings, records, logs, keys and locks lie below it.
std::filesystem::path installationRoot();

// What a replacement waits for. The disk takes up to milliseconds for each flush, and one after the other.
enum class Flush {
  No,       // none: the old or the new content is there after a kill, but perhaps neither after a power cut
  Content,  // one: also after a power cut, which may take back what was replaced in the last seconds
  Yes,      // two: the new content is there from now on
};

// Tells whether a file has changed, whoever has written it. A missing one has a state, too.
struct FileState {
  dev_t disk = 0;
  ino_t number = 0;
  off_t size = 0;
  std::int64_t changed = 0;  // ns

  static FileState of(const std::filesystem::path& file);
  static FileState of(const struct stat& status);
  bool operator==(const FileState&) const = default;
};

// Writes beside, flushes, renames, flushes the folder: afterwards the old or the new content is there, whole.
// Missing folders are made. The permissions of an existing file stay; `mode` is for a new one.
// With `expected` the file is left alone when it has another state by then: the error is operation_canceled.
std::error_code replaceFile(const std::filesystem::path& file, std::string_view content, mode_t mode = 0640,
                            Flush flush = Flush::Yes, const FileState* expected = nullptr);

// The same as `Flush::Yes` for a file that one writer replaces again and again, with half the waiting. The two swap
// names, so the content before stays beside the file, and its place on the disk takes the next one: the file system has
// nothing to note but the swap, and a disk that has filled up since can't refuse it. Who reads the file meanwhile must
// be done before the replacement after the next. `removeLeftovers` ends it.
std::error_code replaceBySwap(const std::filesystem::path& file, std::string_view content);

// Removes what a killed `replaceFile` has left beside the file. For a caller that no other writer can meet.
void removeLeftovers(const std::filesystem::path& file);

// One write on a file opened for append, so that processes share it without torn lines. Missing folders are made.
bool appendToFile(const std::filesystem::path& file, std::string_view text, mode_t mode = 0640);

// Also to another disk. Never over an existing file.
std::error_code moveFile(const std::filesystem::path& from, const std::filesystem::path& to);

// Half a copy never takes the name `to`, nor the place of an earlier file: until it is whole it is called `unfinished`.
std::error_code copyFile(const std::filesystem::path& from, const std::filesystem::path& to,
                         const std::filesystem::path& unfinished);

bool writeWhole(int fd, std::string_view content);  // false: errno tells why

// The whole file, or nothing and the reason.
std::optional<std::string> readFile(const std::filesystem::path& file, std::error_code* why = nullptr);

// A documented path, "WSAP\DATA", with the separators of this system. The drive letter goes.
std::filesystem::path nativePath(std::string_view documented);

// A name from outside (serial number, device, operator) as one part of a path: separators and control
// characters become '_', so do leading dots; an empty name is "_".
std::string safeName(std::string_view outside);

// Owns a file descriptor.
class Descriptor {
 public:
  Descriptor() = default;
  explicit Descriptor(int fd) : fd_(fd) {}
  Descriptor(Descriptor&& other) noexcept : fd_(other.release()) {}
  Descriptor& operator=(Descriptor&& other) noexcept;
  ~Descriptor() { close(); }

  explicit operator bool() const { return fd_ >= 0; }
  int get() const { return fd_; }
  int release();
  void close();

 private:
  int fd_ = -1;
};
