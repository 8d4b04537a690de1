#include "simulator/serial/serial_line.h"

#include <fcntl.h>
#include <termios.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <numeric>
#include <system_error>
#include <utility>

namespace {

constexpr Byte kEnquiry = 0x05, kAck = 0x06, kDle = 0x10, kNak = 0x15, kBusy = 0xFE, kNoiseByte = 0x55;
constexpr std::size_t kHead = 3, kAround = 5;  // start and length; with them end and checksum
constexpr std::chrono::milliseconds kBetweenPieces(100), kWhileBusy(60), kLongestGap(150);
constexpr int kNoise = 3000;  // bytes, one each millisecond
constexpr int kTroublesInARow = 2, kBetweenTroubles = 2;

}  // namespace

// Start, length of the payload, payload, end, and the XOR of all but the first.
std::vector<Byte> SerialLine::framed(std::span<const Byte> payload, Byte start, Byte end) {
  std::vector<Byte> frame{start, static_cast<Byte>(payload.size()), static_cast<Byte>(payload.size() >> 8)};
  frame.insert(frame.end(), payload.begin(), payload.end());
  frame.push_back(end);
  frame.push_back(std::accumulate(frame.begin() + 1, frame.end(), Byte{0}, std::bit_xor<>()));
  return frame;
}

SerialLine::SerialLine(Device device, Byte start, Byte end)
    : answerTo_(std::move(device)), start_(start), end_(end), device_(::posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC)) {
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

SerialLine::~SerialLine() { ends_.set(); }

void SerialLine::trouble(Trouble trouble, int times) {
  const std::lock_guard lock(mutex_);
  trouble_ = trouble;
  times_ = times;
}

void SerialLine::disturb(int every, std::chrono::milliseconds delay, unsigned seed) {
  const std::lock_guard lock(mutex_);
  disturbedEvery_ = every;
  longestDelay_ = delay;
  random_.seed(seed);
}

bool SerialLine::strikes(Trouble trouble) {
  if (trouble_ != trouble || times_ == 0) return false;
  if (times_ > 0) --times_;
  return true;
}

std::string SerialLine::commands() const {
  const std::lock_guard lock(mutex_);
  return commands_;
}

std::vector<Byte> SerialLine::received() const {
  const std::lock_guard lock(mutex_);
  return received_;
}

void SerialLine::forget() {
  const std::lock_guard lock(mutex_);
  commands_.clear();
  received_.clear();
}

void SerialLine::serve() {
  constexpr int kTimeOver = -1, kEnds = 0;
  std::vector<Byte> input;
  std::array<Byte, 1024> bytes{};
  const auto nap = [&] { return busy_ ? kWhileBusy : input.empty() ? kNoLimit : kLongestGap; };
  for (int ready; (ready = waitForAny({ends_.descriptor(), device_.get()}, nap())) != kEnds;) {
    const std::lock_guard lock(mutex_);
    if (ready == kTimeOver) {
      if (busy_)
        answerEnquiry();
      else
        input.clear();  // a frame that broke off
      continue;
    }
    const auto count = ::read(device_.get(), bytes.data(), bytes.size());
    if (count <= 0) return;
    const auto heard = disturbed(std::span(bytes).first(static_cast<std::size_t>(count)));
    for (auto* kept : {&input, &received_}) kept->insert(kept->end(), heard.begin(), heard.end());
    take(input);
  }
}

void SerialLine::take(std::vector<Byte>& input) {
  while (!input.empty()) {
    std::size_t size = 1;
    if (input[0] == start_) {
      size = kAround + numberAt(input, 1, 2);
      if (input.size() < kHead || input.size() < size) return;  // the rest is on its way
      takeCommand(std::span(input).first(size));
    } else if (input[0] == kEnquiry) {
      answerEnquiry();
    } else if (input[0] == kAck) {
      late_.clear();
      if (std::exchange(isAnswerOut_, false)) {
        answer_.clear();
        if (++undisturbedAnswers_ == kBetweenTroubles) troublesInARow_ = 0;
      }
    }
    input.erase(input.begin(), input.begin() + static_cast<std::ptrdiff_t>(size));
  }
}

void SerialLine::takeCommand(std::span<const Byte> frame) {
  busy_ = false;
  if (std::exchange(isAnswerOut_, false) && disturbedEvery_ != 0) late_ = answer_;
  if (!late_.empty()) send(late_);
  if (strikes(Trouble::Silent)) return;
  if (strikes(Trouble::Noise)) {
    for (int i = 0; i < kNoise && !ends_.wait(std::chrono::milliseconds(1)); ++i) send(kNoiseByte);
    return;
  }
  const auto payload = frame.subspan(kHead, frame.size() - kAround);
  if (strikes(Trouble::Nak) || payload.empty() || framed(payload, start_, end_).back() != frame.back())
    return send(kNak);
  commands_ += static_cast<char>(payload[0]);
  const bool ofDevice = trouble_ >= Trouble::Refusal && strikes(trouble_);
  const auto answer = answerTo_(payload, ofDevice ? trouble_ : Trouble::None);
  if (strikes(Trouble::Bare)) return send(answer);
  answer_ = framed(answer, start_, end_);
  if (strikes(Trouble::BehindAck)) return send(std::array{kAck, kNoiseByte});
  if (strikes(Trouble::Unasked)) return isAnswerOut_ = true, send(answer_);
  std::vector<Byte> bytes{kAck};
  if ((isAnswerOut_ = strikes(Trouble::AtOnce))) bytes.insert(bytes.end(), answer_.begin(), answer_.end());
  send(bytes);
}

void SerialLine::answerEnquiry() {
  if ((busy_ = strikes(Trouble::Busy))) return send(kBusy);
  if (strikes(Trouble::SilentAfterAck) || strikes(Trouble::Unasked)) return;
  if (disturbedEvery_ != 0) readSensors();
  if (strikes(Trouble::NakToEnquiry) || answer_.empty()) return send(kNak);
  auto answer = answer_;
  if (strikes(Trouble::Late)) {
    late_ = answer;
    return send(kNak);
  }
  if (strikes(Trouble::WrongChecksum)) answer.back() ^= 0xFF;
  if (strikes(Trouble::HalfFrame)) answer.resize(answer.size() / 2);
  if (strikes(Trouble::TwoBytes)) answer.resize(2);
  if (strikes(Trouble::ByteTooMany)) answer.push_back(kNoiseByte);
  if (strikes(Trouble::DleFirst)) send(framed(std::array{kAck, start_}, kDle, end_));
  isAnswerOut_ = true;
  if (!strikes(Trouble::TwoPieces)) return send(answer);
  send(std::span(answer).first(4));
  std::this_thread::sleep_for(kBetweenPieces);
  send(std::span(answer).subspan(4));
}

void SerialLine::readSensors() {
  auto payload = answer_.empty() ? answerTo_({}, Trouble::None) : Payload(answer_.begin() + kHead, answer_.end() - 2);
  payload.back() = ++sensors_;
  answer_ = framed(payload, start_, end_);
}

void SerialLine::send(std::span<const Byte> bytes) { write(disturbed(bytes)); }

void SerialLine::write(std::span<const Byte> bytes) const {
  [[maybe_unused]] const auto sent = ::write(device_.get(), bytes.data(), bytes.size());
}

std::vector<Byte> SerialLine::disturbed(std::span<const Byte> bytes) {
  enum { kLost, kTwice, kLate, kKinds };
  std::vector<Byte> left;
  for (const Byte byte : bytes) {
    const bool strikes =
        disturbedEvery_ != 0 && static_cast<int>(random_() % disturbedEvery_) == 0 && troublesInARow_ < kTroublesInARow;
    if (strikes) ++troublesInARow_, undisturbedAnswers_ = 0;
    const int kind = strikes ? static_cast<int>(random_() % kKinds) : int{kKinds};
    if (kind == kLate) ends_.wait(std::chrono::milliseconds(random_() % longestDelay_.count()));
    if (kind == kTwice) left.push_back(byte);
    if (kind != kLost) left.push_back(byte);
  }
  return left;
}
