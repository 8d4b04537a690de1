#include "QelTestModule/framework/base/codec/codec.h"

#include <gmock/gmock.h>

#include <climits>
#include <initializer_list>
#include <memory>
#include <vector>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "platform/testing/test_root.h"

using testing::ElementsAre;

namespace {

std::string bits(ISerializer& to, std::initializer_list<bool> values) {
  std::string results;
  for (const bool bit : values) results += to.SetData(&bit) ? '1' : '0';
  return results;
}

std::pair<int, int> place(const ISerializer& stream) {
  return {stream.GetSerializedBytes(), stream.GetSerializedBits()};
}

TEST(Codec, NumbersFillTheBufferAndNoMore) {
  std::vector<Byte> buffer(6);
  CSerializer writer(buffer.data(), 6);
  const std::uint16_t low = 0x1234;
  const std::uint32_t high = 0x0A0B0C0D;
  EXPECT_EQ(writer.SetData(&low), 1);
  EXPECT_EQ(writer.SetData(&high), 1);
  EXPECT_EQ(writer.SetData(buffer.data()), 0);
  EXPECT_EQ(writer.GetSerializedBytes(), 6);
  EXPECT_EQ(hexText(buffer), "34120d0c0b0a");

  CDeSerializer reader(buffer.data(), 3);
  std::uint32_t wide = 7;
  std::uint16_t narrow = 0;
  EXPECT_EQ(reader.GetData(&wide), 0);
  EXPECT_EQ(wide, 7u);
  EXPECT_EQ(reader.GetDeSerializedBytes(), 0);
  EXPECT_EQ(reader.GetData(&narrow), 1);
  EXPECT_EQ(narrow, 0x1234);
  EXPECT_EQ(reader.GetMaxSize() - reader.GetDeSerializedBytes(), 1);
}

TEST(Codec, CountsFromOutsideNeverLeaveTheBuffer) {
  Byte buffer[4] = {};
  CSerializer writer(buffer, sizeof buffer);
  CDeSerializer reader(buffer, sizeof buffer);
  for (const int count : {-1, INT_MIN, INT_MAX, 5}) {
    EXPECT_EQ(writer.SetData(buffer, count), 0) << count;
    EXPECT_EQ(reader.GetData(buffer, count), 0) << count;
  }
  EXPECT_EQ(reader.GetData(nullptr, 0), 1) << "an empty vector has no address";
  EXPECT_EQ(reader.GetData(nullptr, 1), 0);
  EXPECT_EQ(CDeSerializer().GetData(nullptr, 0), 0) << "nothing to read from";
  reader.SetDeSerializedBytes(INT_MIN);
  EXPECT_EQ(reader.GetData(buffer, 1), 0);
}

TEST(Codec, MemoryFileAndCounterAgreeOnBits) {
  TestRoot root;
  Byte buffer[3] = {};
  CSerializer memory(buffer, sizeof buffer);
  CCountingSerializer counter;
  const Byte byte = 170;
  for (ISerializer* writer : std::initializer_list<ISerializer*>{&memory, &counter}) {
    EXPECT_EQ(bits(*writer, {1, 0, 1}), "111");
    EXPECT_EQ(place(*writer), std::pair(0, 3));
    EXPECT_EQ(buffer[0], writer == &memory ? 0x05 : 170);
    EXPECT_EQ(writer->SetData(&byte), 1);
    EXPECT_EQ(place(*writer), std::pair(1, 3));
    EXPECT_EQ(bits(*writer, {1, 0, 0, 0, 0}), "11111");
    EXPECT_EQ(place(*writer), std::pair(2, 0));
  }
  EXPECT_THAT(buffer, ElementsAre(170, 0x08, 0)) << "the byte took the place of the unfinished group";

  {
    CFileSerializer writer(root / "bits");
    bits(writer, {1, 1, 0});
    const Byte seven = 7;
    writer.SetData(&seven);
    bits(writer, {0, 0, 0, 0, 0, 1, 1, 1});
    EXPECT_EQ(place(writer), std::pair(2, 3));
  }
  EXPECT_EQ(readFile(root / "bits"), "\x07\x03") << "a file keeps both, and drops what is unfinished";
  CFileDeSerializer reader(root / "bits");
  bool bit = false;
  Byte value = 0;
  EXPECT_EQ(reader.GetData(&value), 1);
  std::string read;
  while (reader.GetData(&bit)) read += bit ? '1' : '0';
  EXPECT_EQ(read, "11000000");
}

TEST(Codec, FilesTellEveryFailure) {
  TestRoot root;
  const std::uint32_t number = 1;
  CFileSerializer full("/dev/full"), nowhere(root / "no/folder");
  EXPECT_EQ(full.SetData(&number), 0);
  EXPECT_EQ(full.GetSerializedBytes(), 0);
  EXPECT_EQ(bits(full, {1, 1, 1, 1, 1, 1, 1, 1}), "11111110");
  EXPECT_EQ(nowhere.SetData(&number), 0);

  std::uint32_t target = 0;
  CFileDeSerializer missing(root / "missing");
  EXPECT_EQ(missing.GetData(&target), 0);
  EXPECT_EQ(missing.GetData(nullptr, 0), 0);
  EXPECT_EQ(missing.GetMaxSize(), 0);

  ASSERT_FALSE(replaceFile(root / "short", "abc"));
  CFileDeSerializer shorter(root / "short");
  EXPECT_EQ(shorter.GetMaxSize(), 3);
  EXPECT_EQ(shorter.GetData(&target), 0);
  EXPECT_EQ(shorter.GetDeSerializedBytes(), 4);
}

// A record as the protocols have them: a counted list, then a tail that goes on to the end.
struct Notes {
  std::vector<std::uint32_t> values;
  std::vector<Byte> tail;

  bool write(ISerializer& to) const {
    const auto count = static_cast<Byte>(values.size());
    return to.SetData(&count) && to.SetData(values.data(), 4 * count) &&
           to.SetData(tail.data(), static_cast<int>(tail.size()));
  }
  bool read(IDeSerializer& from) {
    Byte count = 0;
    if (!from.GetData(&count)) return false;
    values.resize(count);
    if (!from.GetData(values.data(), 4 * count)) return false;
    tail.resize(static_cast<std::size_t>(from.GetMaxSize() - from.GetDeSerializedBytes()));
    return from.GetData(tail.data(), static_cast<int>(tail.size()));
  }
  bool operator==(const Notes&) const = default;
};

TEST(Codec, RecordsComeBackFromMemoryAndFile) {
  TestRoot root;
  for (const Notes& notes : {Notes{{}, {}}, Notes{{1'000, 50'000}, {1, 2, 3}}}) {
    CCountingSerializer counter;
    ASSERT_TRUE(notes.write(counter));
    std::vector<Byte> buffer(static_cast<std::size_t>(counter.GetSerializedBytes()));
    CSerializer writer(buffer.data(), counter.GetSerializedBytes());
    ASSERT_TRUE(notes.write(writer));
    ASSERT_TRUE(notes.write(*std::make_unique<CFileSerializer>(root / "record")));
    Notes fromMemory, fromFile;
    CDeSerializer memory(buffer.data(), counter.GetSerializedBytes());
    CFileDeSerializer file(root / "record");
    EXPECT_TRUE(fromMemory.read(memory) && fromFile.read(file));
    EXPECT_EQ(fromMemory, notes);
    EXPECT_EQ(fromFile, notes);
  }
}

TEST(Codec, ParserMovesHeadsAsBlocks) {
  Byte buffer[12] = {};
  CParser parser(buffer, sizeof buffer);
  TM_BULK_SEND_HEAD head, read;
  head.id = 'A', head.length = 0x010203, head.crc = 0xBEEF;
  EXPECT_EQ(parser.SetData(&head), 1);
  EXPECT_EQ(parser.SetData(&head), 0);
  EXPECT_EQ(parser.GetSerializedBytes(), 12u);
  EXPECT_EQ(parser.GetData(&read), 1);
  EXPECT_EQ(hexText(bytesOf(read)), "41030201000000000000efbe");
  EXPECT_EQ(CTmSerializer::Serialize(nullptr, &head), 0);
  EXPECT_EQ(CTmDeSerializer::DeSerialize<TM_BULK_SEND_HEAD>(nullptr, &head), 0);
}

struct OneAnswer : CTmDataStore {
  TM_BULK_RECV_HEAD head;
  TM_BULK_RECV_HEAD* GetBulkRecvHead(Byte, Byte, Byte) override { return &head; }
};

TEST(DataStore, ErrorCodeOfTheLastAnswer) {
  OneAnswer store;
  store.head.error = {{'A', '0', '1', '2', '3', '4'}};
  store.head.status = 'E';
  EXPECT_EQ(store.GetErrorCode('A', 'B', 0), "IA01234");
  EXPECT_EQ(store.GetStatusCode('A', 'B', 0), 'E');
  store.head.status = 'O';
  EXPECT_EQ(store.GetErrorCode('A', 'B', 0), "");
  store.head.status = 'E', store.head.error[0] = 0;
  EXPECT_EQ(store.GetErrorCode('A', 'B', 0), "");
  EXPECT_EQ(CTmDataStore().GetStatusCode('A', 'B', 0), 0);

  auto other = store.head;
  EXPECT_EQ(other, store.head);
  other.crc = 0x100;
  EXPECT_NE(other, store.head);
  other.clear();
  EXPECT_EQ(other, TM_BULK_RECV_HEAD());
}

}  // namespace
