#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_data.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_module.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/testing/test_root.h"

namespace {

constexpr std::string_view kCodes = "0123456789ABDEFGHIJKLMNOPQRTUVWXYZdgjxy";
constexpr std::size_t kGeneric = 28'271;

struct Sorvel : testing::Test {
  std::unique_ptr<CQelSorvel_Data> store = std::make_unique<CQelSorvel_Data>();

  int receive(Byte code, const std::vector<Byte>& frame, Byte type = 0) {
    CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
    return store->Parse_Recv(&from, 'A', code, type);
  }
};

TEST_F(Sorvel, SizesOfAllFrames) {
  const auto commands = commandSizes(*store, {{kCodes}});
  EXPECT_EQ(commands.total, 8880) << commands.each;
  EXPECT_EQ(commandSizes(*store, {{"C"}}).total, 0);
  const auto answers = answerSizes(*store, {{kCodes}, {"J", 2}, {"J", 3}});
  EXPECT_EQ(answers.total, 866'066) << answers.each;
  for (const auto& [group, size] : {std::pair('B', 8), {'P', 8}, {'S', 8}, {'Q', 0}}) {
    CCountingSerializer counter;
    EXPECT_TRUE(store->Parse_Send(&counter, static_cast<Byte>(group), 0, 0));
    EXPECT_EQ(counter.GetSerializedBytes(), size) << group;
  }
}

TEST_F(Sorvel, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Sorvel, AnyFrame) { expectAnyFrame(*store, 8, {0, 1, 20, 36, 511, 3800, 50'000}); }

TEST_F(Sorvel, KeepsTheCommonBlockOfWholeAnswers) {
  std::vector<Byte> frame(kGeneric);
  frame[8] = 'O', frame[36] = 1;
  ASSERT_TRUE(receive('0', frame));
  EXPECT_EQ(store->commonResponse().operation[0], 1);
  frame[8] = 'N', frame[36] = 2;
  frame.pop_back();
  EXPECT_FALSE(receive('1', frame));
  EXPECT_EQ(store->GetStatusCode('A', '1', 0), 'N');
  EXPECT_EQ(store->commonResponse().operation[0], 1);
}

TEST_F(Sorvel, ChequeLiesInAnAreaOfFixedSize) {
  for (const int length : {0, 50, 51}) {
    std::vector<Byte> frame(kGeneric + 2 + 62);
    frame[44] = static_cast<Byte>(length);
    frame[100] = 9;  // the first byte behind the area
    EXPECT_EQ(receive('8', frame), length <= 50) << length;
    const Byte behind = store->get<Sorvel_RECV_CHECK_NUMBER_CONFIRM>().common.operation[0];
    EXPECT_EQ(behind, length <= 50 ? 9 : 0) << length;
  }
}

TEST_F(Sorvel, CheckerTablesEndWhereTheirLengthSays) {
  std::vector<Byte> frame(26'130);
  frame.push_back(12);
  for (int table = 0; table < 12; ++table) {
    const int length = 18 + 2 * 24 + (table == 0 ? 5 : 0);
    frame.insert(frame.end(), {static_cast<Byte>(table), 0, static_cast<Byte>(length), 0});
    frame.resize(frame.size() + static_cast<std::size_t>(length));
  }
  frame.resize(frame.size() + 39, 'E');
  ASSERT_TRUE(receive('V', frame));
  const auto& answer = store->get<Sorvel_RECV_SYSTEM_INQUIRE>();
  EXPECT_EQ(answer.checkerCount, 10);
  ASSERT_EQ(answer.checkers.size(), 10u);
  EXPECT_EQ(answer.checkers[9].id, 9);
  EXPECT_EQ(answer.checkers[9].notes.size(), 2u);
  EXPECT_EQ(textOf(answer.rest), std::string(39, 'E'));
}

TEST_F(Sorvel, OperationLogHasTheBlocksAskedFor) {
  const std::pair<Byte, std::size_t> cases[] = {{0, 36}, {1, 33'088}, {5, 36 + 6364}, {9, 36 + 3736}, {10, 36}};
  for (const auto& [type, size] : cases) {
    EXPECT_TRUE(receive('M', std::vector<Byte>(size), type)) << int{type};
    EXPECT_FALSE(receive('M', std::vector<Byte>(size - 1), type)) << int{type};
  }
}

TEST_F(Sorvel, SavedCommandsComeBack) {
  TestRoot root;
  const auto file = root / "Sorvel_W.dat";
  CQelSorvel_Serializer writer;
  CQelSorvel_DeSerializer reader;

  auto& settings = store->get<Sorvel_SEND_INIT_SET>();
  settings.initSet.options[175] = 3;
  settings.initSet.denoms[12].count = 1;
  settings.initSet.denoms[12].denoms = {{}};
  CFileSerializer toFile(file);
  ASSERT_TRUE(writer.Serialize(&toFile, &settings));
  auto back = std::make_unique<Sorvel_SEND_INIT_SET>();
  CFileDeSerializer fromFile(file);
  ASSERT_TRUE(reader.DeSerialize(&fromFile, back.get()));
  EXPECT_EQ(back->initSet.options, settings.initSet.options);
  EXPECT_EQ(back->initSet.denoms[12].denoms.size(), 1u);

  auto& download = store->get<Sorvel_SEND_DOWNLOAD_MAIN>();
  download.head.length = 7;
  download.data = {1, 2, 3};
  CFileSerializer toOther(root / "Sorvel_D.dat");
  ASSERT_TRUE(writer.Serialize(&toOther, &download));
  Sorvel_SEND_DOWNLOAD_MAIN loaded{};
  CFileDeSerializer fromOther(root / "Sorvel_D.dat");
  ASSERT_TRUE(reader.DeSerialize(&fromOther, &loaded));
  EXPECT_EQ(loaded.data, download.data);

  CFileDeSerializer missing(root / "Sorvel_0.dat");
  EXPECT_FALSE(reader.DeSerialize(&missing, &loaded));
  EXPECT_EQ(loaded.data, download.data) << "a missing file changes nothing";
}

}  // namespace
