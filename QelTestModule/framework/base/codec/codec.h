// Byte and bit streams. A record names its fields once, to an ISerializer or an IDeSerializer, and can then be
// measured, written to memory or a file, and read back.
//
// Numbers are little-endian and unaligned, a bool is one bit, from bit 0 upwards. Bytes and bits are counted apart:
// a byte written inside an unfinished group of bits takes the place of the group, and the bits go on behind it.
// Only a file keeps both, the byte first.
//
// SetData and GetData give 1, or 0 for a failure that moved nothing.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <type_traits>

#include "platform/bytes.h"
#include "platform/files.h"

// The place in a stream: whole bytes, and the next bit of the byte that lies there.
struct StreamPlace {
  int bytes = 0;
  int bits = 0;

  void addBytes(int count);
  void addBit();
  bool fits(int count, int size) const { return count >= 0 && bytes >= 0 && count <= size - bytes; }
};

class ISerializer {
 public:
  virtual int SetData(const void* source, int count) = 0;
  int SetData(const std::uint32_t* number) { return SetData(number, sizeof *number); }
  int SetData(const std::uint16_t* number) { return SetData(number, sizeof *number); }
  int SetData(const std::uint8_t* number) { return SetData(number, sizeof *number); }
  virtual int SetData(const bool* bit) = 0;

  // Settable, to skip or to rewind; a file only counts anew.
  void SetSerializedBytes(int bytes) { place_.bytes = bytes; }
  void SetSerializedBits(int bits) { place_.bits = bits; }
  int GetSerializedBytes() const { return place_.bytes; }
  int GetSerializedBits() const { return place_.bits; }
  virtual ~ISerializer();

 protected:
  StreamPlace place_;
};

class IDeSerializer {
 public:
  virtual int GetData(void* target, int count) = 0;
  int GetData(std::uint32_t* number) { return GetData(number, sizeof *number); }
  int GetData(std::uint16_t* number) { return GetData(number, sizeof *number); }
  int GetData(std::uint8_t* number) { return GetData(number, sizeof *number); }
  virtual int GetData(bool* bit) = 0;
  virtual int GetMaxSize() const = 0;  // of all that can be read; a tail without a count ends there

  void SetDeSerializedBytes(int bytes) { place_.bytes = bytes; }
  void SetDeSerializedBits(int bits) { place_.bits = bits; }
  int GetDeSerializedBytes() const { return place_.bytes; }
  int GetDeSerializedBits() const { return place_.bits; }
  virtual ~IDeSerializer();

 protected:
  StreamPlace place_;
};

// Counts what would be written. Bits of an unfinished group are not in the bytes.
class CCountingSerializer final : public ISerializer {
 public:
  using ISerializer::SetData;
  int SetData(const void* source, int count) override;
  int SetData(const bool* bit) override;
};

// Writes into the caller's buffer, which must begin with zeros when bits are written: they are only ever set.
class CSerializer final : public ISerializer {
 public:
  CSerializer() = default;
  CSerializer(void* buffer, int capacity) : buffer_(static_cast<Byte*>(buffer)), capacity_(capacity) {}

  using ISerializer::SetData;
  int SetData(const void* source, int count) override;
  int SetData(const bool* bit) override;

 private:
  Byte* buffer_ = nullptr;
  int capacity_ = 0;
};

class CDeSerializer final : public IDeSerializer {
 public:
  CDeSerializer() = default;
  CDeSerializer(const void* buffer, int size) : buffer_(static_cast<const Byte*>(buffer)), size_(size) {}

  using IDeSerializer::GetData;
  int GetData(void* target, int count) override;
  int GetData(bool* bit) override;
  int GetMaxSize() const override { return buffer_ ? size_ : 0; }

 private:
  const Byte* buffer_ = nullptr;
  int size_ = 0;
};

// Creates or empties the file. Each call is written through: a destructor could not tell that the disk was full.
class CFileSerializer final : public ISerializer {
 public:
  explicit CFileSerializer(const std::filesystem::path& file);

  using ISerializer::SetData;
  int SetData(const void* source, int count) override;
  int SetData(const bool* bit) override;

 private:
  Descriptor file_;
  Byte group_ = 0;  // the bits that wait for the rest of their byte
};

// A short read gives 0, keeps the bytes that came, and counts as many as were asked for.
class CFileDeSerializer final : public IDeSerializer {
 public:
  explicit CFileDeSerializer(const std::filesystem::path& file) : content_(readFile(file)) {}

  using IDeSerializer::GetData;
  int GetData(void* target, int count) override;
  int GetData(bool* bit) override;
  int GetMaxSize() const override { return content_ ? static_cast<int>(content_->size()) : 0; }

 private:
  std::optional<std::string> content_;
  std::size_t read_ = 0;  // apart from the counters, which may be set
  Byte group_ = 0;
};

// A writer and a reader over the same bytes, each with its own place. Only clients of the library use it and the store
// below.
class CParser {
 public:
  CParser(void* buffer, unsigned size)
      : writer_(buffer, static_cast<int>(size)), reader_(buffer, static_cast<int>(size)) {}

  int SetData(const void* source, unsigned count) { return writer_.SetData(source, static_cast<int>(count)); }
  int GetData(void* target, unsigned count) { return reader_.GetData(target, static_cast<int>(count)); }

  // Numbers and frame heads.
  template <class Block>
    requires(std::is_trivially_copyable_v<Block>)
  int SetData(const Block* block) {
    return SetData(block, sizeof *block);
  }
  template <class Block>
    requires(std::is_trivially_copyable_v<Block>)
  int GetData(Block* block) {
    return GetData(block, sizeof *block);
  }

  unsigned GetSerializedBytes() const { return static_cast<unsigned>(writer_.GetSerializedBytes()); }
  unsigned GetDeSerializedBytes() const { return static_cast<unsigned>(reader_.GetDeSerializedBytes()); }

 private:
  CSerializer writer_;
  CDeSerializer reader_;
};

// Base of stores that move whole commands through a parser. The three bytes are the command key: control message
// id, bulk message id, sub-code.
class CParserDataStore {
 public:
  CParserDataStore(void* buffer, unsigned size) : parser_(buffer, size) {}
  virtual ~CParserDataStore();

  virtual int SerializeSend(Byte controlId, Byte bulkId, Byte subCode);
  virtual int DeSerializeSend(Byte controlId, Byte bulkId, Byte subCode);
  virtual int DeSerializeRecv(Byte controlId, Byte bulkId, Byte subCode);
  virtual std::uint32_t GetBulkSendSize() const { return parser_.GetSerializedBytes(); }
  virtual std::uint32_t GetBulkRecvSize() const { return parser_.GetDeSerializedBytes(); }

 protected:
  CParser parser_;
};
