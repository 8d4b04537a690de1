#include <gtest/gtest.h>

#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/framework/validation-protocols/serial-frames/serial_models.h"

namespace {

using Cobrin = CQelCobrin_Serial_Parser;
using Ferow = CQelFerow_Serial_Parser;
using Gorvix = CQelGorvix_Serial_Parser;
using Hestle = CQelHestle_Serial_Parser;
using Tolvar = CQelTolvar_Serial_Parser;

template <class Parser>
concept ReadsNotes = requires(Parser parser) { parser.GetBCNote(nullptr); };
template <class Parser>
concept Notifies = requires(Parser parser) { parser.GetBCNotify(nullptr); };
template <class Parser>
concept TakesTables = requires(Parser parser) { parser.GetMultiNoteInfo(nullptr); };
static_assert(!ReadsNotes<Ferow> && !Notifies<Ferow> && !TakesTables<Ferow>);
static_assert(ReadsNotes<Cobrin> && !Notifies<Cobrin> && !TakesTables<Cobrin>);
static_assert(ReadsNotes<Tolvar> && Notifies<Tolvar> && !TakesTables<Tolvar>);
static_assert(ReadsNotes<Gorvix> && Notifies<Gorvix> && TakesTables<Gorvix>);

// The bytes that an operation takes; -1: it fails.
template <class Parser, class Record>
int read(int (Parser::*get)(Record*), const Frame& frame, Record* into = nullptr) {
  CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
  Parser parser;
  parser.SetDeSerializer(&from);
  Record own{};
  return (parser.*get)(into ? into : &own) ? from.GetDeSerializedBytes() : -1;
}

// What it writes; nothing: it fails.
template <class Parser, class Record>
Frame written(int (Parser::*set)(Record*), Record& record) {
  Frame frame(1000);
  CSerializer to(frame.data(), static_cast<int>(frame.size()));
  Parser parser;
  parser.SetSerializer(&to);
  const int result = (parser.*set)(&record);
  EXPECT_EQ(result, to.GetSerializedBytes() > 0);
  frame.resize(static_cast<std::size_t>(to.GetSerializedBytes()));
  return frame;
}

TEST(SerialFrames, RepliesAreAsLongAsTheyTell) {
  const auto notes = [](std::uint32_t length) { return pattern(200, {{17, 2, length}}); };
  const auto longVersion = [](std::uint32_t length) { return pattern(200, {{29, 1, 1}, {32, 2, length}}); };
  const auto shortVersion = pattern(200, {{23, 1, 1}, {26, 2, 64}});
  const std::pair<int, int> cases[] = {
      {read(&Cobrin::GetBCStop, notes(68)), 93},
      {read(&Ferow::GetBCStop, notes(68)), 90},
      {read(&Hestle::GetBCStop, notes(100)), 93},
      {read(&Hestle::GetBCStop, notes(340)), -1},
      {read(&Gorvix::GetVersion, longVersion(64)), 151},
      {read(&Gorvix::GetVersion, longVersion(39)), 103},
      {read(&Gorvix::GetVersion, longVersion(15)), -1},
      {read(&Cobrin::GetVersion, shortVersion), 123},
      {read(&Tolvar::GetSerialNoWrite, pattern(200, {{8, 1, 1}, {9, 2, 1}, {11, 1, 5}})), 25},
      {read(&Tolvar::GetSerialNoWriteForgeSpec, {1, 9, 9}), 2},
      {read(&Tolvar::GetCheckNoWriteCheckSpec, {5, 9, 9, 9, 9, 9, 9}), 5},
      {read(&Gorvix::GetBCReady, Frame(20)), 17},
      {read(&Tolvar::GetBCReady, Frame(12)), -1},
  };
  for (const auto& each : cases) EXPECT_EQ(each.first, each.second) << "case " << &each - cases;
}

TEST(SerialFrames, ChequeNumbersComeBackUpToTheirCap) {
  Hestle_SERI_SEND_CHECKNOWRITE_CHECK block{}, back{};
  block.count = 9, block.trailer[0] = 0x77;
  for (Byte i = 0; i < 9; ++i) {
    auto& element = block.numbers.emplace_back();
    element.length = 6 + i, element.trailer = 0x100 + i;
    element.number.assign(i, i);
  }
  const auto frame = written(&Hestle::SetCheckNoWriteCheck, block);
  EXPECT_EQ(read(&Hestle::GetCheckNoWriteCheck, frame, &back), std::ssize(frame));
  ASSERT_EQ(back.numbers.size(), 4u);
  EXPECT_EQ(back.count, 4);
  EXPECT_EQ(back.numbers[0].trailer, 0x100);
  EXPECT_EQ(back.numbers[3].number, block.numbers[3].number);
  EXPECT_EQ(back.trailer, block.trailer);
}

TEST(SerialFrames, CommandsHaveTheirNumbersInMode0Only) {
  Cobrin_SERI_SEND_CHECKNOWRITE cheques{};
  Cobrin_SERI_SEND_SERIALNOWRITE forged{};
  cheques.block.numbers.resize(1), forged.block.numbers.resize(1);
  EXPECT_EQ(written(&Cobrin::SetCheckNoWrite, cheques).size(), 10 + 4 + 7 + 1u);
  EXPECT_EQ(written(&Cobrin::SetSerialNoWrite, forged).size(), 11 + 4 + 3u);
  cheques.mode = forged.mode = 1;
  EXPECT_EQ(written(&Cobrin::SetCheckNoWrite, cheques).size(), 10u);
  EXPECT_EQ(written(&Cobrin::SetSerialNoWrite, forged).size(), 11u);
}

TEST(SerialFrames, TableOfDenominationsHasItsSum) {
  Gorvix_SERI_SEND_MULTINOTE_INFO command{};
  auto& table = command.table;
  table.first.count = 1;
  table.first.entries = {{{{1, 2, 3}}}};
  table.second.entries = table.first.entries;  // not counted
  EXPECT_EQ(written(&Gorvix::SetWithdMultiTable, table), (Frame{1, 0, 1, 2, 3, 0, 0, 7, 0}));
  table.second.count = 1;
  EXPECT_EQ(written(&Gorvix::SetMultiNoteInfo, command).size(), 5 + 12 + 10u);
  EXPECT_EQ(table.sum, 14);
  table.first.count = 2;
  EXPECT_EQ(written(&Gorvix::SetMultiNoteInfo, command), Frame());
}

TEST(SerialFrames, NothingMovesWithoutStreamOrRecord) {
  Gorvix parser;
  Gorvix_SERI_COMMON_HEADER header;
  EXPECT_EQ(parser.GetHeader(&header) + parser.SetHeader(&header), 0);
  CCountingSerializer counter;
  parser.SetSerializer(&counter);
  EXPECT_EQ(parser.SetHeader(nullptr) + parser.SetWithdMultiTable(nullptr), 0);
}

}  // namespace
