#include "QelTestModule/framework/base/codec/codec.h"

#include <fcntl.h>

#include <algorithm>
#include <bit>
#include <climits>
#include <cstring>

static_assert(std::endian::native == std::endian::little, "numbers are moved as they lie in memory");

namespace {

constexpr int kLastBit = 7;

void copy(void* target, const void* source, std::size_t count) {
  if (count > 0) std::memcpy(target, source, count);  // an empty vector has no address
}

bool hasBlock(const void* block, int count) { return count == 0 || (count > 0 && block); }

Byte bitMask(const StreamPlace& place) { return static_cast<Byte>(1 << (place.bits & kLastBit)); }

}  // namespace

// The interfaces' type information lives here alone, for all libraries.
ISerializer::~ISerializer() = default;
IDeSerializer::~IDeSerializer() = default;

void StreamPlace::addBytes(int count) {
  if (__builtin_add_overflow(bytes, count, &bytes)) bytes = INT_MAX;
}

void StreamPlace::addBit() {
  bits = (bits + 1) & kLastBit;
  if (bits == 0) addBytes(1);
}

int CCountingSerializer::SetData(const void*, int count) {
  if (count < 0) return 0;
  place_.addBytes(count);
  return 1;
}

int CCountingSerializer::SetData(const bool*) {
  place_.addBit();
  return 1;
}

int CSerializer::SetData(const void* source, int count) {
  if (!buffer_ || !hasBlock(source, count) || !place_.fits(count, capacity_)) return 0;
  copy(buffer_ + place_.bytes, source, static_cast<std::size_t>(count));
  place_.addBytes(count);
  return 1;
}

int CSerializer::SetData(const bool* bit) {
  if (!buffer_ || !bit || !place_.fits(1, capacity_)) return 0;
  if (*bit) buffer_[place_.bytes] |= bitMask(place_);
  place_.addBit();
  return 1;
}

int CDeSerializer::GetData(void* target, int count) {
  if (!buffer_ || !hasBlock(target, count) || !place_.fits(count, size_)) return 0;
  copy(target, buffer_ + place_.bytes, static_cast<std::size_t>(count));
  place_.addBytes(count);
  return 1;
}

int CDeSerializer::GetData(bool* bit) {
  if (!buffer_ || !bit || !place_.fits(1, size_)) return 0;
  *bit = buffer_[place_.bytes] & bitMask(place_);
  place_.addBit();
  return 1;
}

CFileSerializer::CFileSerializer(const std::filesystem::path& file)
    : file_(::open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0640)) {}

int CFileSerializer::SetData(const void* source, int count) {
  if (!file_ || !hasBlock(source, count)) return 0;
  if (!writeWhole(file_.get(), {static_cast<const char*>(source), static_cast<std::size_t>(count)})) return 0;
  place_.addBytes(count);
  return 1;
}

int CFileSerializer::SetData(const bool* bit) {
  if (!file_ || !bit) return 0;
  const Byte group = *bit ? group_ | bitMask(place_) : group_;
  const bool full = place_.bits == kLastBit;
  if (full && !writeWhole(file_.get(), textOf({&group, 1}))) return 0;
  group_ = full ? 0 : group;
  place_.addBit();
  return 1;
}

int CFileDeSerializer::GetData(void* target, int count) {
  if (!content_ || !hasBlock(target, count)) return 0;
  const auto asked = static_cast<std::size_t>(count);
  const auto got = std::min(asked, content_->size() - read_);
  copy(target, content_->data() + read_, got);
  read_ += got;
  place_.addBytes(count);
  return got == asked;
}

int CFileDeSerializer::GetData(bool* bit) {
  if (!content_ || !bit) return 0;
  if (place_.bits == 0) {
    if (read_ == content_->size()) return 0;
    group_ = static_cast<Byte>((*content_)[read_++]);
  }
  *bit = group_ & bitMask(place_);
  place_.addBit();
  return 1;
}

CParserDataStore::~CParserDataStore() = default;
int CParserDataStore::SerializeSend(Byte, Byte, Byte) { return 1; }
int CParserDataStore::DeSerializeSend(Byte, Byte, Byte) { return 1; }
int CParserDataStore::DeSerializeRecv(Byte, Byte, Byte) { return 1; }
