#include "QelTestModule/framework/base/protocol/wire.h"

#include <gtest/gtest.h>

#include <numeric>

#include "QelTestModule/framework/base/protocol/command_store.h"

namespace {

using Frame = std::vector<Byte>;

void append(Frame& frame, std::initializer_list<Byte> bytes) { frame.insert(frame.end(), bytes); }

template <class Record>
int read(const Frame& frame, Record& record, int layout = 0) {
  CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
  RecordReader reader{layout};
  return reader.DeSerialize(&from, &record);
}

template <class Record>
Frame written(Record& record, int layout = 0) {
  RecordWriter writer{layout};
  CCountingSerializer counter;
  writer.Serialize(&counter, &record);
  Frame frame(static_cast<std::size_t>(counter.GetSerializedBytes()));
  CSerializer to(frame.data(), counter.GetSerializedBytes());
  EXPECT_TRUE(writer.Serialize(&to, &record));
  EXPECT_EQ(to.GetSerializedBytes(), counter.GetSerializedBytes());
  return frame;
}

struct Cheque : Structured<Cheque> {
  U16 number;
  Byte length;
  std::vector<Byte> text;
  void fields(Wire& wire) {
    wire(number);
    wire.list(length, text, 4);
  }
};
struct TwoLists : Structured<TwoLists> {
  U16 resultCount;
  std::vector<Bytes<10>> results;
  U16 chequeCount;
  std::vector<Cheque> cheques;
  Byte last;
  void fields(Wire& wire) {
    wire.list(resultCount, results, 3000);
    wire.list(chequeCount, cheques, 2);
    wire(last);
  }
};

TEST(Wire, SurplusOfCappedListsIsPassedOver) {
  Frame frame{0xB9, 0x0B};  // 3,001 results
  frame.resize(2 + 3001 * 10, 7);
  append(frame, {3, 0, 1, 0, 5, 'a', 'b', 'c', 'd', 'e', 2, 0, 0, 3, 0, 1, 'x', 'Z'});
  TwoLists record{};
  ASSERT_TRUE(read(frame, record));
  EXPECT_EQ(record.resultCount, 3000);
  EXPECT_EQ(record.results.size(), 3000u);
  ASSERT_EQ(record.cheques.size(), 2u);
  EXPECT_EQ(record.cheques[0].length, 4);
  EXPECT_EQ(textOf(record.cheques[0].text), "abcd");
  EXPECT_EQ(record.cheques[1].number, 2);
  EXPECT_EQ(record.last, 'Z');

  frame.resize(frame.size() - 2);  // ends among the surplus: the last field is missing
  EXPECT_FALSE(read(frame, record));
  EXPECT_EQ(record.cheques.size(), 2u);
}

struct Place : Structured<Place> {
  Byte nation, kind, value;
  U16 count;
  void fields(Wire& wire) {
    if (wire.layout == 0) wire(nation);
    wire(kind, value, count);
  }
};
struct Withdrawal : Structured<Withdrawal> {
  Bytes<16> head;
  Byte selector;
  std::array<Place, 32> places;  // with selector 0
  Bytes<128> cassettes;          // with selector 1
  Bytes<10> rest;
  void fields(Wire& wire) {
    wire(head, selector);
    if (selector == 0) wire(places);
    if (selector == 1) wire(cassettes);
    wire(rest);
  }
};

TEST(Wire, VariantsAndLayoutsReachIntoEntries) {
  const std::size_t sizes[2][3] = {{187, 155, 27}, {155, 155, 27}};
  for (int layout : {0, 1}) {
    for (Byte selector : {0, 1, 2}) {
      Withdrawal record{};
      record.selector = selector;
      record.places[31].count = 0x0102;
      const Frame frame = written(record, layout);
      EXPECT_EQ(frame.size(), sizes[layout][selector]) << layout << ", " << int{selector};
      Withdrawal back{};
      EXPECT_TRUE(read(frame, back, layout));
      EXPECT_EQ(back.places[31].count, selector == 0 ? 0x0102 : 0);
    }
  }
}

struct Upload : Structured<Upload> {
  Byte status;
  U32 length;
  std::vector<Byte> log;
  std::vector<std::vector<U16>> channels;
  void fields(Wire& wire) {
    wire(status, length);
    wire.gate(status == 'O');
    wire.entries(log, std::min<std::int64_t>(length, 2'097'152));
    wire.blocks(channels, Wire::kToEnd, 2);
  }
};

TEST(Wire, LengthsTakeNoMoreThanCame) {
  const struct {
    const char* what;
    Frame frame;
    int result;
    std::size_t log, channels;
  } cases[] = {
      {"refused", {'N', 5, 0, 0, 0, 1, 2}, 1, 0, 0},
      {"whole", {'O', 2, 0, 0, 0, 1, 2}, 1, 2, 0},
      {"with two channels and a broken one", {'O', 1, 0, 0, 0, 9, 1, 0, 2, 0, 3, 0, 4, 0, 5, 0}, 1, 1, 2},
      {"more announced than came", {'O', 0xFF, 0xFF, 0xFF, 0xFF, 1, 2}, 0, 2, 0},
      {"cut in the length", {'O', 2, 0}, 0, 0, 0},
  };
  for (const auto& [what, frame, result, log, channels] : cases) {
    Upload record{};
    EXPECT_EQ(read(frame, record), result) << what;
    EXPECT_EQ(record.log.size(), log) << what;
    EXPECT_LE(record.log.capacity(), 16u) << what;
    EXPECT_EQ(record.channels.size(), channels) << what;
    EXPECT_EQ(record.status, frame[0]) << what;
  }
}

// A store with all kinds of rows.
struct Plain : Bytes<3> {};
struct Other : Bytes<2> {};
struct Unknown : Bytes<1> {};
class Store : public CommandStore {
 public:
  Store() {
    command<Plain>('A', '9', {0x10});
    command<Other>('A', '9');
    command<TwoLists>('A', 'L', {1});
    unsent<Plain>('B');
    exchange<Unknown, Unknown>('A');
    exchange<Other, Other>(kAny);
  }
  int size(Byte group, Byte code, Byte type) {
    CCountingSerializer counter;
    return Parse_Send(&counter, group, code, type) ? counter.GetSerializedBytes() : -1;
  }
};

TEST(CommandStore, FirstRowThatServesTheKey) {
  Store store;
  EXPECT_EQ(store.size('A', '9', 0x10), 3);
  EXPECT_EQ(store.size('A', '9', 0x20), 2);
  EXPECT_EQ(store.size('A', 'L', 1), 5);
  EXPECT_EQ(store.size('A', 'L', 2), 0) << "a code with a row of its own is not unknown";
  EXPECT_EQ(store.size('A', 'Z', 0), 1);
  EXPECT_EQ(store.size('B', '9', 0x10), 0);
  EXPECT_EQ(store.size('Q', 0, 0), 2);
  EXPECT_THROW(store.get<Withdrawal>(), std::logic_error);
}

TEST(CommandStore, RowsForOneLayoutAndKeysThatShareARecord) {
  struct TwoLayouts : CommandStore {
    TwoLayouts() {
      exchange<Plain, Plain>('A', 'V', {}, 1);
      exchange<Other, Other>('A', 'V', {}, 2);
      exchange<Unknown, Unknown>('A');
      commandAgain<Plain>('C');
      answerAgain<Other>('D');
    }
    using CommandStore::readAnswer;
  } store;
  EXPECT_EQ(store.findAnswer('A', 'V', 0), nullptr) << "neither layout's row, nor that of unknown codes";
  store.setLayout(1);
  EXPECT_EQ(store.findCommand('A', 'V', 0)->bytes().size(), 3u);
  EXPECT_EQ(store.findCommand('C', 0, 0)->bytes().data(), store.findCommand('A', 'V', 0)->bytes().data());

  const Byte frame[] = {7, 8};
  CDeSerializer from(frame, 2);
  EXPECT_TRUE(store.readAnswer(&from, 'A', 'V', 0, 2));
  EXPECT_EQ(store.layout(), 1) << "the other held for one call";
  EXPECT_EQ(store.findAnswer('A', 'V', 0)->at(0), 0);
  EXPECT_EQ(store.findAnswer('D', 0, 0)->at(1), 8);
}

TEST(CommandStore, TellsWhatCame) {
  Store store;
  EXPECT_EQ(store.findCommand('A', 'L', 1)->bytes().size(), 2u) << "up to the first list";
  const auto* answer = store.findAnswer('Q', 0, 0);
  EXPECT_EQ(answer->bytes().size(), 0u);
  const Byte frame[] = {7};
  CDeSerializer from(frame, 1);
  EXPECT_FALSE(store.Parse_Recv(&from, 'Q', 0, 0));
  EXPECT_EQ(answer->at(0), 7);
  EXPECT_EQ(answer->at(1), 0);
  EXPECT_EQ(answer->bytes().size(), 1u);
}

}  // namespace
