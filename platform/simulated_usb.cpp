#include "platform/simulated_usb.h"

#include <poll.h>

#include <array>
#include <atomic>
#include <mutex>

#include "platform/bytes.h"
#include "platform/files.h"
#include "platform/local_socket.h"
#include "platform/trace.h"

using std::chrono::milliseconds;

namespace simulated_usb {
namespace {

// Replies come at once, or when the time-out that the question carries is over.
constexpr milliseconds kReplyLimit(5000);
constexpr milliseconds kLongestLimit(0xFFFF'FFFF);  // that a question can carry

struct Connection {
  LocalSocket socket;
  std::mutex mutex;  // a question and its reply belong together
};

struct Reply {
  bool came = false;
  std::uint8_t state = 0;
  std::size_t count = 0;
};

class Port final : public UsbPort {
 public:
  bool connect(const std::filesystem::path& path) {
    for (const auto& [connection, pipe] : {std::pair(&control_, kControl), {&out_, kOut}, {&in_, kIn}, {&bus_, kBus}}) {
      connection->socket = LocalSocket::connect(path);
      const std::uint8_t first = pipe;
      if (!connection->socket || !connection->socket.write({&first, 1})) return false;
    }
    return true;
  }

  ControlResult control(std::span<const std::uint8_t, 8> frame, std::span<std::uint8_t> answer) override {
    const Reply reply = ask(control_, frame, answer, kReplyLimit);
    if (!reply.came || reply.state == kRefused) return {ControlResult::State::Refused, 0};
    return {reply.state == kGood ? ControlResult::State::Good : ControlResult::State::Failed, reply.count};
  }

  bool claim() override { return request(kClaim); }
  void release() override { request(kRelease); }
  bool recover(int step) override { return step >= 1 && step <= 4 && request(static_cast<std::uint8_t>(step)); }

  Transfer write(std::span<const std::uint8_t> head, std::span<const std::uint8_t> data, milliseconds limit) override {
    std::array<std::uint8_t, 4> taken{};
    const Reply reply = ask(out_, head, taken, limit + kReplyLimit, data);
    if (!reply.came) return {0, Transfer::End::Gone};
    return {numberAt(taken, 0, 4), reply.state == kGood ? Transfer::End::Full : Transfer::End::TimeOut};
  }

  Transfer read(std::span<std::uint8_t> room, milliseconds limit) override {
    limit = std::clamp(limit, milliseconds(0), kLongestLimit);
    std::array<std::uint8_t, 8> question{};
    putNumber(question, 0, 4, static_cast<std::uint32_t>(room.size()));
    putNumber(question, 4, 4, static_cast<std::uint32_t>(limit.count()));
    const Reply reply = ask(in_, question, room, limit + kReplyLimit);
    if (!reply.came) return {0, Transfer::End::Gone};
    constexpr Transfer::End kEnds[] = {Transfer::End::Full, Transfer::End::OfTransfer, Transfer::End::TimeOut};
    return {reply.count, kEnds[std::min<std::size_t>(reply.state, kTimeOut)]};
  }

  bool present() const override {
    if (gone_) return false;
    pollfd wait{control_.socket.descriptor(), 0, 0};
    return ::poll(&wait, 1, 0) == 0;
  }

 private:
  // A reply that is late or doesn't fit ends the whole port, so that it can't be taken for the next one.
  Reply ask(Connection& connection, std::span<const std::uint8_t> question, std::span<std::uint8_t> room,
            milliseconds limit, std::span<const std::uint8_t> more = {}) {
    const std::lock_guard lock(connection.mutex);
    const LocalSocket& socket = connection.socket;
    std::array<std::uint8_t, 5> head{};  // length and state
    putNumber(head, 0, 4, static_cast<std::uint32_t>(question.size() + more.size()));
    if (!gone_ && socket.write(std::span(head).first(4)) && socket.write(question) && socket.write(more) &&
        socket.read(head, limit)) {
      const std::size_t count = numberAt(head, 0, 4) - std::size_t{1};
      if (count <= room.size() && socket.read(room.first(count), kReplyLimit)) return {true, head[4], count};
    }
    gone_ = true;
    socket.shutDown();
    return {};
  }

  bool request(std::uint8_t what) {
    const Reply reply = ask(bus_, {&what, 1}, {}, kReplyLimit);
    return reply.came && reply.state == kGood;
  }

  Connection control_, out_, in_, bus_;
  std::atomic<bool> gone_ = false;
};

}  // namespace

std::shared_ptr<UsbPort> open(const std::filesystem::path& folder, const std::string& name, std::string& why) {
  const auto path = folder / safeName(name);
  auto port = std::make_shared<Port>();
  if (!port->connect(path)) {
    why = "no simulated device " + path.string();
    return nullptr;
  }
  traceLine(name, "SP", "NORMAL", "UsbPort::open", "Simulated device " + path.string());
  return port;
}

}  // namespace simulated_usb
