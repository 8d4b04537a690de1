#include "simulator/shutter/serial_shutter.h"

#include <fcntl.h>
#include <termios.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <numeric>
#include <system_error>

namespace {

constexpr Byte kStart = 0x02, kEnd = 0x03, kEnquiry = 0x05, kAck = 0x06, kNak = 0x15;
constexpr std::size_t kAround = 5;  // start, length and end, checksum
constexpr std::chrono::milliseconds kBetweenPieces(50);
constexpr int kNoise = 3000;  // bytes, one each millisecond

// Start, length of the payload, payload, end, and the XOR of all but the first.
std::vector<Byte> framed(std::string_view payload) {
  std::vector<Byte> frame{kStart, static_cast<Byte>(payload.size()), static_cast<Byte>(payload.size() >> 8)};
  frame.insert(frame.end(), payload.begin(), payload.end());
  frame.push_back(kEnd);
  frame.push_back(std::accumulate(frame.begin() + 1, frame.end(), Byte{0}, std::bit_xor<>()));
  return frame;
}

}  // namespace

SerialShutter::SerialShutter(SimulatedShutter& machine)
    : machine_(machine), device_(::posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC)) {
  std::array<char, 128> name{};
  termios settings{};
  const bool good = device_ && ::grantpt(device_.get()) == 0 && ::unlockpt(device_.get()) == 0 &&
                    ::ptsname_r(device_.get(), name.data(), name.size()) == 0;
  path_ = name.data();
  if (good) line_ = Descriptor(::open(path_.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC));
  if (!line_ || ::tcgetattr(line_.get(), &settings) != 0)
    throw std::system_error(errno, std::generic_category(), "no pseudo-terminal");
  ::cfmakeraw(&settings);
  ::tcsetattr(line_.get(), TCSANOW, &settings);
  thread_ = std::jthread([this] { serve(); });
}

SerialShutter::~SerialShutter() { ends_.set(); }

void SerialShutter::trouble(Trouble trouble, int times) {
  const std::lock_guard lock(mutex_);
  trouble_ = trouble;
  times_ = times;
}

bool SerialShutter::strikes(Trouble trouble) {
  if (trouble_ != trouble || times_ == 0) return false;
  if (times_ > 0) --times_;
  return true;
}

std::string SerialShutter::commands() const {
  const std::lock_guard lock(mutex_);
  return commands_;
}

void SerialShutter::serve() {
  std::vector<Byte> input;
  std::array<Byte, 1024> bytes{};
  while (waitForAny({ends_.descriptor(), device_.get()}) == 1) {
    const auto count = ::read(device_.get(), bytes.data(), bytes.size());
    if (count <= 0) return;
    input.insert(input.end(), bytes.begin(), bytes.begin() + count);
    const std::lock_guard lock(mutex_);
    take(input);
  }
}

void SerialShutter::take(std::vector<Byte>& input) {
  while (!input.empty()) {
    std::size_t size = 1;
    if (input[0] == kStart) {
      size = kAround + numberAt(input, 1, 2);
      if (input.size() < 3 || input.size() < size) return;  // the rest is on its way
      takeCommand(std::span(input).first(size));
    } else if (input[0] == kEnquiry) {
      answerEnquiry();
    } else if (input[0] == kAck) {
      answer_.clear();
    }
    input.erase(input.begin(), input.begin() + static_cast<std::ptrdiff_t>(size));
  }
}

void SerialShutter::takeCommand(std::span<const Byte> frame) {
  if (strikes(Trouble::Silent)) return;
  if (strikes(Trouble::Noise)) {
    for (int i = 0; i < kNoise && !ends_.wait(std::chrono::milliseconds(1)); ++i) send(0x55);
    return;
  }
  const auto payload = textOf(frame.subspan(3, frame.size() - kAround));
  if (strikes(Trouble::Nak) || payload.empty() || framed(payload).back() != frame.back()) return send(kNak);
  commands_ += payload[0];
  answer_ = framed(answerTo(frame[3], frame.subspan(4, payload.size() - 1)));
  if (strikes(Trouble::UnknownStatus)) answer_ = framed("X12345\x01");
  send(kAck);
}

// A version as it stands; else 'O' or 'F', five characters of error code, and the state byte.
std::string SerialShutter::answerTo(Byte command, std::span<const Byte> data) {
  const auto answer =
      strikes(Trouble::Refusal) ? MachineAnswer{'E', "5FF02"} : machine_.command(command, std::array<Byte, 4>{}, data);
  if (answer.status == 'O' && command == 'V') return {answer.data.begin(), answer.data.end()};
  return (answer.status == 'O' ? 'O' : 'F') + answer.code.substr(0, 5) + static_cast<char>(machine_.sensors()[0]);
}

void SerialShutter::answerEnquiry() {
  if (strikes(Trouble::SilentAfterAck)) return;
  if (strikes(Trouble::NakToEnquiry) || answer_.empty()) return send(kNak);
  auto answer = answer_;
  if (strikes(Trouble::WrongChecksum)) answer.back() ^= 0xFF;
  if (!strikes(Trouble::TwoPieces)) return send(answer);
  send(std::span(answer).first(4));
  std::this_thread::sleep_for(kBetweenPieces);
  send(std::span(answer).subspan(4));
}

void SerialShutter::send(std::span<const Byte> bytes) const {
  [[maybe_unused]] const auto sent = ::write(device_.get(), bytes.data(), bytes.size());
}
