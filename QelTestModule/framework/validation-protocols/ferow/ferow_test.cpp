#include <gtest/gtest.h>

#include "QelTestModule/framework/testing/model_checks.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_data.h"

namespace {

struct Ferow : testing::Test {
  std::unique_ptr<CQelFerow_Data> store = std::make_unique<CQelFerow_Data>();

  int receive(Byte code, Byte type, const std::vector<Byte>& frame) {
    CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
    return store->Parse_Recv(&from, 'A', code, type);
  }
};

TEST_F(Ferow, SizesOfAllCommands) {
  const auto commands = commandSizes(*store, {{"DFJLW"}});
  EXPECT_EQ(commands.total, 568) << commands.each;
}

TEST_F(Ferow, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Ferow, AnyFrame) { expectAnyFrame(*store, 12, {0, 1, 20, 511, 512, 513, 600, 50'000}); }

TEST_F(Ferow, PicturesHaveWholeBlocks) {
  std::vector<Byte> frame(512 + 100 + 90);
  putNumber(frame, 22, 4, 100);
  putNumber(frame, 26, 4, 40);
  ASSERT_TRUE(receive('F', 3, frame));
  const auto& note = store->get<Ferow_BULK_RECV_IMAGEUPLOAD1>().note;
  EXPECT_EQ(note.image.size(), 100u);
  EXPECT_EQ(note.serials.size(), 2u);
  EXPECT_TRUE(receive('F', 2, frame)) << "no such picture: nothing is read";
}

TEST_F(Ferow, LogsAreAsLongAsTold) {
  std::vector<Byte> frame(700);
  for (const auto& [length, size] : {std::pair(600, 88), {512, 0}, {100, -1}, {2000, -1}}) {
    putNumber(frame, 3, 3, static_cast<std::uint32_t>(length));
    EXPECT_EQ(receive('L', 0, frame), size >= 0) << length;
    if (size >= 0) {
      EXPECT_EQ(std::ssize(store->get<Ferow_BULK_RECV_LOG_UPLOAD>().log), size);
    }
  }
}

}  // namespace
