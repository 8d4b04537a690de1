#include "QelTestModule/framework/base/protocol/wire.h"

#include <array>
#include <utility>

void Wire::block(void* data, std::int64_t size) {
  if (!open() || size == 0) return;
  const std::int64_t moved = reading() ? std::min(size, left_) : size;
  const int count = static_cast<int>(moved);
  if (!std::in_range<int>(moved) || !(reading() ? from_->GetData(data, count) : to_->SetData(data, count))) {
    state_ = State::Failed;
    return;
  }
  extendImage(data, static_cast<std::size_t>(moved));
  if (!reading()) return;
  left_ -= moved;
  if (moved < size) state_ = State::Failed;  // what came is kept: a short answer shows its status
}

void Wire::extendImage(const void* data, std::size_t size) {
  if (imageEnd_ && imageEnd_ != data) return;
  image_ += size;
  imageEnd_ = static_cast<const Byte*>(data) + size;
}

void Wire::drop(std::int64_t size) {
  if (!reading()) return;
  require(size >= 0);
  std::array<Byte, 512> unused;
  for (; open() && size > 0; size -= std::ssize(unused)) block(unused.data(), std::min(size, std::ssize(unused)));
}

void Wire::forgive() {
  if (ok()) return;
  state_ = State::Open;
  left_ = 0;
}
