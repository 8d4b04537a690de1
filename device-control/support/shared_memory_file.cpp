#include "device-control/support/shared_memory_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "device-control/support/vorn_trace.h"

namespace {

// `flock` beside the record, since the record itself is replaced. Freed when its holder dies. Only the owner may open
// the lock: whoever can read it can hold it.
std::error_code lockFile(const std::filesystem::path& file, Descriptor& lock) {
  lock = Descriptor(::open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
  if (lock && ::flock(lock.get(), LOCK_EX | LOCK_NB) == 0) return {};
  return {errno, std::generic_category()};
}

// Fails also when the disk has no room for one more such file. That room is taken without a name and given back at
// once.
std::error_code replaceIfRoom(const std::filesystem::path& file, std::string_view content) {
  Descriptor room(::open(file.parent_path().c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600));
  if (!room) return replaceFile(file, content);  // where no file can be without a name, a new one shows it
  if (const int error = ::posix_fallocate(room.get(), 0, static_cast<off_t>(content.size())))
    return {error, std::generic_category()};
  room.close();
  return replaceBySwap(file, content);
}

// Ends at the first difference.
bool holds(const std::filesystem::path& file, std::string_view content) {
  const Descriptor fd(::open(file.c_str(), O_RDONLY | O_CLOEXEC));
  std::array<char, 1 << 16> part;
  ssize_t got = 0;
  while (fd && (got = ::read(fd.get(), part.data(), part.size())) > 0) {
    if (!content.starts_with(std::string_view(part.data(), static_cast<std::size_t>(got)))) return false;
    content.remove_prefix(static_cast<std::size_t>(got));
  }
  return fd && got == 0 && content.empty();
}

}  // namespace

CSharedMemoryFile::~CSharedMemoryFile() {
  Flush(2);
  for (const auto& slot : slots_)
    if (!slot.file.empty()) removeLeftovers(slot.file);
}

std::span<Byte> CSharedMemoryFile::Open(std::string_view name, std::size_t size, int slot,
                                        void (*begin)(Byte* record)) {
  const auto refused = [&](const char* what, const std::string& why) {
    TraceError("CSharedMemoryFile::Open", "%s %s: %s", what, (folder_ / name).string(), why);
    return std::span<Byte>();
  };
  if (slot != 0 && slot != 1) return refused("No such slot for", std::to_string(slot));

  Slot opened;
  opened.file = folder_ / (std::string(name) + ".dat");
  std::error_code error;
  std::filesystem::create_directories(folder_, error);
  error = lockFile(opened.file.string() + ".lock", opened.lock);
  if (error == std::errc::operation_would_block) return refused("Could not open", "somebody else has it open");
  if (error) return refused("Could not lock", error.message());

  removeLeftovers(opened.file);
  if (auto content = readFile(opened.file, &error)) {
    opened.content = std::move(*content);
    opened.content.resize(std::max(opened.content.size(), size));
  } else if (error == std::errc::no_such_file_or_directory) {
    opened.content.resize(size);
    if (begin) begin(reinterpret_cast<Byte*>(opened.content.data()));
    if (!isDone(opened, replaceFile(opened.file, opened.content))) return {};
  } else {
    return refused("Could not read", error.message());
  }
  auto& place = slots_[static_cast<std::size_t>(slot)];
  place = std::move(opened);
  return {reinterpret_cast<Byte*>(place.content.data()), size};
}

int CSharedMemoryFile::Flush(int slot) {
  bool any = false, all = true;
  for (int i = 0; i < 2; ++i) {
    const Slot& present = slots_[static_cast<std::size_t>(i)];
    if ((slot != i && slot != 2) || present.file.empty()) continue;
    any = true;
    all =
        (holds(present.file, present.content) || isDone(present, replaceBySwap(present.file, present.content))) && all;
  }
  return any && all;
}

bool CSharedMemoryFile::rewrite(int slot) const {
  const Slot& present = slots_.at(static_cast<std::size_t>(slot));
  return !present.file.empty() && isDone(present, replaceIfRoom(present.file, present.content));
}

bool CSharedMemoryFile::isDone(const Slot& slot, const std::error_code& error) {
  if (error) TraceError("CSharedMemoryFile::Flush", "Could not write %s: %s", slot.file.string(), error.message());
  return !error;
}
