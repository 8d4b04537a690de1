#include "QelTestModule/serial/com_port.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>

#include "QelTestModule/framework/base/data_model.h"

using std::chrono::milliseconds;

namespace {

// Devices may rely on these two.
constexpr milliseconds kBurstGap(50), kAfterWrite(10);

constexpr milliseconds kWriteGrace(1000);
constexpr int kBitsOfAByte = 10;  // with start and stop bit

}  // namespace

void CQueue::Clear() {
  const std::lock_guard lock(mutex_);
  begin_ = end_ = 0;
}

int CQueue::GetSize() const {
  const std::lock_guard lock(mutex_);
  return size();
}

bool CQueue::put(std::span<const Byte> bytes) {
  const std::lock_guard lock(mutex_);
  if (std::ssize(bytes) >= kRoom - size()) return false;
  const auto first = std::min<std::size_t>(bytes.size(), kRoom - end_);
  std::ranges::copy(bytes.first(first), &bytes_[end_]);
  std::ranges::copy(bytes.subspan(first), &bytes_[0]);
  end_ = (end_ + static_cast<int>(bytes.size())) % kRoom;
  return true;
}

int CQueue::GetByte(Byte* bytes, int count) {
  const std::lock_guard lock(mutex_);
  count = std::clamp(count, 0, size());
  const int first = std::min(count, kRoom - begin_);
  std::copy_n(&bytes_[0], count - first, std::copy_n(&bytes_[begin_], first, bytes));
  begin_ = (begin_ + count) % kRoom;
  return count;
}

int CQelSerial_Thread::OpenPort(const std::string& name, std::uint32_t rate) {
  ClosePort();
  const std::scoped_lock lock(switching_, writing_);
  if (online_) return errno = EBUSY, 0;  // another thread was faster
  if (!port_.open(name, {.baud = static_cast<int>(rate)}, SerialPort::Sharing::Alone)) {
    const int error = errno;
    if (error == EINVAL || error == ENOTTY) CTmDataModel::GetInstance()->log.Log("SetCommState: %d.", error);
    return errno = error, 0;
  }
  rate_ = rate;
  closing_.reset();
  reader_ = std::jthread([this] { receive(); });
  online_ = true;
  return 1;
}

void CQelSerial_Thread::ClosePort() {
  const std::lock_guard one(switching_);
  online_ = false;
  closing_.set();
  if (reader_.joinable()) reader_.join();
  const std::lock_guard lock(writing_);
  port_.dropOutput();  // else closing waits for what a stuck line will never take
  port_.close();
}

int CQelSerial_Thread::WriteComm(std::span<const Byte> bytes) {
  const std::lock_guard lock(writing_);
  if (!port_.isOpen()) return errno = EBADF, 0;
  const milliseconds onTheLine(bytes.size() * kBitsOfAByte * 1000 / rate_);
  const bool written = port_.write(bytes, onTheLine + kWriteGrace, &closing_);
  const int error = errno != 0 ? errno : ETIMEDOUT;
  std::this_thread::sleep_for(kAfterWrite);
  return written ? static_cast<int>(bytes.size()) : (errno = error, 0);
}

void CQelSerial_Thread::receive() {
  constexpr int kTimeOver = -1, kClosing = 0;
  std::array<Byte, 128> chunk;
  for (bool inBurst = false;;) {
    const int ready = waitForAny({closing_.descriptor(), port_.descriptor()}, inBurst ? kBurstGap : kNoLimit);
    if (ready == kClosing) return;
    const int count = ready == kTimeOver ? 0 : ReadComm(chunk);
    if (count > 0) {
      ring.put(std::span(chunk).first(count));  // a full ring loses them
      arrived.set();
    } else {
      burstEnded.set();
    }
    if (count < 0) return;
    inBurst = count > 0;
  }
}

int CQelSerial_Thread::ReadComm(std::span<Byte> room) {
  const auto count = port_.read(room, milliseconds(0));
  return count == 0 && errno != 0 && errno != EAGAIN && errno != EINTR ? -1 : static_cast<int>(count);
}
