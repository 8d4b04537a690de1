#include "QelUSBDevCommDLL30/answer_reader.h"

#include <algorithm>
#include <cerrno>

namespace {

// Memory is taken as bytes arrive: a damaged length must not ask for gigabytes.
constexpr std::size_t kStep = 1 << 20;
constexpr std::size_t kLongest = 256 << 20;  // whoever announces more sends without end

}  // namespace

AnswerReader::AnswerReader(UsbPort& port, HeadForm form, std::size_t headRead)
    : port_(port), form_(form), headRead_(headRead) {}

std::size_t AnswerReader::read(std::span<Byte> room, const Deadline& end) {
  const bool continues = last_ != Transfer::End::Full && came_ > 0;
  const auto limit = continues ? std::min(end.left(), waits.restOfAnswer) : end.left();
  const Transfer transfer = port_.read(room, limit);
  last_ = transfer.end;
  return continues && beginsAnew(room.first(transfer.count)) ? 0 : transfer.count;
}

// A device that begins an answer anew has cut it before: together the two would look whole. Its first bytes tell code
// and length. Fewer may be alike by chance, but then no more of them follow.
bool AnswerReader::beginsAnew(std::span<const Byte> rest) {
  constexpr std::size_t kTelling = 4;
  constexpr Waits::Time kNextPacket(50);  // of the same transfer
  const auto both = std::min(came_, rest.size());
  if (both == 0 || !std::equal(rest.begin(), rest.begin() + both, buffer_.begin())) return false;
  std::array<Byte, kLongestHeadRead> more;
  return both >= std::min(came_, kTelling) || (last_ == Transfer::End::Full && port_.read(more, kNextPacket).count > 0);
}

std::optional<ReadHead> AnswerReader::next(const Deadline& end) {
  came_ = 0;
  last_ = Transfer::End::TimeOut;
  if (end.passed()) return std::nullopt;  // also when answers of others keep coming
  do {
    const std::size_t count = read(std::span(buffer_).subspan(came_, headRead_ - came_), end);
    if (count == 0) return std::nullopt;
    came_ += count;
    head_ = form_(buffer_);
  } while (came_ < head_.size);
  return head_;
}

bool AnswerReader::takeRest(std::vector<Byte>& data, const Deadline& end) {
  data.assign(buffer_.begin() + head_.size, buffer_.begin() + came_);
  const std::size_t wanted = head_.total - head_.size;
  if (wanted > kLongest) return false;
  while (data.size() < wanted) {
    const std::size_t have = data.size();
    data.resize(std::min(wanted, have + kStep));
    const std::size_t count = read(std::span(data).subspan(have), end);
    data.resize(have + count);
    if (count == 0) return false;
  }
  return true;
}

void AnswerReader::skip(const Deadline& end) {
  std::vector<Byte> dropped(std::min<std::size_t>(head_.total, kStep));
  for (std::size_t at = came_; at < head_.total && last_ == Transfer::End::Full;) {
    const std::size_t count = read(std::span(dropped).first(std::min(dropped.size(), head_.total - at)), end);
    if (count == 0) return;
    at += count;
  }
}

int AnswerReader::error() const {
  switch (last_) {
    case Transfer::End::TimeOut: return ETIMEDOUT;
    case Transfer::End::Gone: return ENODEV;
    default: return EIO;
  }
}
