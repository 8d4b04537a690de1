#include "simulator/plug.h"

#include <array>
#include <cerrno>
#include <system_error>

#include "platform/simulated_usb.h"

namespace fs = std::filesystem;
using std::chrono::milliseconds;

namespace {

constexpr std::size_t kLongestQuestion = 32 << 20;  // more than a frame's 24-bit length allows

}  // namespace

Plug::Plug(UsbEndpoint& endpoint, const fs::path& folder, std::vector<std::string> names)
    : endpoint_(endpoint), folder_(folder), names_(std::move(names)) {
  if (!listen()) throw std::system_error(errno, std::generic_category(), (folder_ / names_.at(0)).string());
  endpoint_.whenLeaving([this] { cut(); });
  thread_ = std::jthread([this] { watch(); });
}

Plug::~Plug() {
  endpoint_.whenLeaving(nullptr);
  ends_.set();
  thread_.join();
  cut();
  connections_.clear();
  for (std::size_t i = 1; i < names_.size(); ++i) fs::remove(folder_ / names_[i]);
}

bool Plug::listen() {
  const std::lock_guard lock(mutex_);
  listener_ = LocalSocket::listen(folder_ / names_.at(0));
  std::error_code existed;
  for (std::size_t i = 1; i < names_.size(); ++i) fs::create_symlink(names_[0], folder_ / names_[i], existed);
  return listens_ = static_cast<bool>(listener_);
}

// The threads end by themselves: one of them may still run a command, which doesn't keep the device away.
void Plug::cut() {
  const std::lock_guard lock(mutex_);
  listens_ = false;
  if (listener_) fs::remove(folder_ / names_.at(0));
  listener_.shutDown();
  for (const auto& connection : connections_) connection.socket.shutDown();
  owner_ = nullptr;
}

void Plug::watch() {
  while (true) {
    // In this order, or a device that returns between the two looks is never plugged in again.
    const auto away = endpoint_.away();
    if (!listener_ && endpoint_.present()) listen();
    const int what = waitForAny(
        {ends_.descriptor(), endpoint_.moved().descriptor(), hungUp_.descriptor(), listener_.descriptor()}, away);
    if (what == 0) return;
    if (what == 1) {
      endpoint_.moved().reset();
      const std::lock_guard lock(mutex_);
      listener_.close();
    }
    if (what == 2) {
      hungUp_.reset();
      const std::lock_guard lock(mutex_);
      connections_.remove_if([](const Connection& connection) { return connection.ended.load(); });
    }
    if (what == 3) accept();
  }
}

void Plug::accept() {
  auto socket = listener_.accept();
  if (!socket) return;
  const std::lock_guard lock(mutex_);
  if (!listens_) return;  // the device left meanwhile, and takes this connection along
  auto& connection = connections_.emplace_back();
  connection.socket = std::move(socket);
  connection.thread = std::jthread([this, &connection] { serve(connection); });
}

void Plug::serve(Connection& connection) {
  const LocalSocket& socket = connection.socket;
  Byte pipe = 0;
  std::array<Byte, 4> length{};
  if (socket.read({&pipe, 1})) {
    while (socket.read(length)) {
      std::vector<Byte> question(std::min<std::size_t>(numberAt(length, 0, 4), kLongestQuestion));
      if (!socket.read(question)) break;
      auto reply = ask(pipe, connection, std::move(question));
      if (!reply) break;
      std::vector<Byte> head(5);
      putNumber(head, 0, 4, static_cast<std::uint32_t>(1 + reply->bytes.size()));
      head[4] = reply->state;
      const bool sent = socket.write(head) && socket.write(reply->bytes);
      if (reply->then) reply->then();
      if (!sent) break;
    }
  }
  const Connection* mine = &connection;
  owner_.compare_exchange_strong(mine, nullptr);
  socket.shutDown();
  connection.ended = true;
  hungUp_.set();
}

std::optional<UsbEndpoint::Reply> Plug::ask(Byte pipe, const Connection& connection, std::vector<Byte> question) {
  switch (pipe) {
    case simulated_usb::kControl:
      return question.size() == 8 ? endpoint_.control(std::span(question).first<8>()) : std::nullopt;
    case simulated_usb::kOut: return endpoint_.write(std::move(question));
    case simulated_usb::kIn: return read(connection, question);
    case simulated_usb::kBus: return question.size() == 1 ? askBus(connection, question[0]) : std::nullopt;
    default: return std::nullopt;
  }
}

// Waits for a transfer. A host that hangs up meanwhile must not take it along.
std::optional<UsbEndpoint::Reply> Plug::read(const Connection& connection, std::span<const Byte> question) {
  const auto room = numberAt(question, 0, 4);
  const milliseconds limit(numberAt(question, 4, 4));
  const Deadline end(limit);
  while (true) {
    const int what = waitForAny({connection.socket.descriptor(), endpoint_.answers().descriptor()},
                                limit == milliseconds(0) ? limit : end.left());
    if (what == 0) return std::nullopt;
    if (what < 0) return UsbEndpoint::Reply{simulated_usb::kTimeOut};
    if (auto piece = endpoint_.read(room)) return piece;
    if (!endpoint_.present()) return std::nullopt;
  }
}

std::optional<UsbEndpoint::Reply> Plug::askBus(const Connection& connection, Byte request) {
  const Connection* owner = nullptr;
  switch (request) {
    case simulated_usb::kClaim: {
      const bool free = owner_.compare_exchange_strong(owner, &connection) || owner == &connection;
      return UsbEndpoint::Reply{free ? simulated_usb::kGood : simulated_usb::kRefused};
    }
    case simulated_usb::kRelease:
      owner = &connection;
      owner_.compare_exchange_strong(owner, nullptr);
      return UsbEndpoint::Reply{};
    default: return endpoint_.recover(request);
  }
}
