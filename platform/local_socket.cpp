#include "platform/local_socket.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace fs = std::filesystem;
using std::chrono::milliseconds;

namespace {

// The address goes through the open folder, so only the last part of the path has to fit into it.
struct Address {
  Descriptor folder;
  sockaddr_un address{};

  explicit Address(const fs::path& path) {
    const auto parent = path.has_parent_path() ? path.parent_path() : fs::path(".");
    folder = Descriptor(::open(parent.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    const auto text = "/proc/self/fd/" + std::to_string(folder.get()) + "/" + path.filename().string();
    address.sun_family = AF_UNIX;
    if (!folder) return;
    if (text.size() >= sizeof address.sun_path) {
      folder.close();
      errno = ENAMETOOLONG;
    } else {
      std::memcpy(address.sun_path, text.c_str(), text.size() + 1);
    }
  }
  const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&address); }
};

Descriptor newSocket() { return Descriptor(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)); }

}  // namespace

LocalSocket LocalSocket::connect(const fs::path& path) {
  const Address address(path);
  Descriptor socket = newSocket();
  if (!address.folder || !socket || ::connect(socket.get(), address.get(), sizeof address.address) != 0) return {};
  return LocalSocket(std::move(socket));
}

LocalSocket LocalSocket::listen(const fs::path& path, mode_t mode) {
  if (!connect(path) && errno == ECONNREFUSED) ::unlink(path.c_str());
  const Address address(path);
  Descriptor socket = newSocket();
  if (!address.folder || !socket) return {};
  ::fchmod(socket.get(), mode);  // before `bind`: the socket file is never open to others
  if (::bind(socket.get(), address.get(), sizeof address.address) != 0 || ::listen(socket.get(), SOMAXCONN) != 0)
    return {};
  return LocalSocket(std::move(socket));
}

LocalSocket LocalSocket::accept() const {
  while (true) {
    Descriptor socket(::accept4(descriptor_.get(), nullptr, nullptr, SOCK_CLOEXEC));
    if (socket || (errno != EINTR && errno != ECONNABORTED)) return LocalSocket(std::move(socket));
  }
}

bool LocalSocket::write(std::span<const std::uint8_t> bytes) const {
  while (!bytes.empty()) {
    const ssize_t written = ::send(descriptor_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes = bytes.subspan(static_cast<std::size_t>(written));
  }
  return true;
}

bool LocalSocket::read(std::span<std::uint8_t> bytes, milliseconds limit) const {
  const Deadline end(limit);
  while (!bytes.empty()) {
    if (limit >= milliseconds(0) && waitForAny({descriptor_.get()}, end.left()) < 0) return false;
    const ssize_t got = ::recv(descriptor_.get(), bytes.data(), bytes.size(), 0);
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) return false;
    bytes = bytes.subspan(static_cast<std::size_t>(got));
  }
  return true;
}

void LocalSocket::shutDown() const { ::shutdown(descriptor_.get(), SHUT_RDWR); }
