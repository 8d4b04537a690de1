#include <gtest/gtest.h>

#include "QelTestModule/framework/testing/model_checks.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_data.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_module.h"
#include "platform/testing/test_root.h"

namespace {

constexpr std::string_view kCodes = "ABCDEFGHIJKLMNOPQRSTUVWXYZabce";

struct Gorvix : testing::Test {
  std::unique_ptr<CQelGorvix_Data> store = std::make_unique<CQelGorvix_Data>();

  int taken = 0;
  int receive(Byte code, Byte type, const std::vector<Byte>& frame, Byte group = 'A') {
    CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
    const int result = store->Parse_Recv(&from, group, code, type);
    taken = from.GetDeSerializedBytes();
    return result;
  }
};

std::vector<Byte> answer(std::size_t size, std::uint32_t length, char status = 'O') {
  std::vector<Byte> frame(size);
  putNumber(frame, 5, 4, length);
  frame[10] = static_cast<Byte>(status);
  return frame;
}

TEST_F(Gorvix, SizesOfAllFrames) {
  const auto commands = commandSizes(*store, {{kCodes}});
  EXPECT_EQ(commands.total, 577) << commands.each;
  const auto answers = answerSizes(*store, {{kCodes}});
  EXPECT_EQ(answers.total, 73'733) << answers.each;
  EXPECT_TRUE(receive(0, 0, std::vector<Byte>(100)));
  EXPECT_EQ(taken, 64);
  EXPECT_TRUE(receive(0, 0, std::vector<Byte>(100), 'P'));
  EXPECT_EQ(taken, 7);
}

TEST_F(Gorvix, CommandsComeBack) { expectCommandsComeBack(*store); }
TEST_F(Gorvix, AnyFrame) { expectAnyFrame(*store, 10, {0, 1, 20, 511, 512, 513, 600, 50'000}); }

TEST_F(Gorvix, SerialImagesAsManyAsCame) {
  const auto& record = store->get<Gorvix_BULK_RECV_IMAGEUPLOAD2>();
  EXPECT_TRUE(receive('F', 4, answer(512 + 3 * 41'216 + 100, 0)));
  EXPECT_EQ(record.images.size(), 3u);
  EXPECT_TRUE(receive('F', 4, answer(512 + 3 * 41'216 + 100, 0, 'E')));
  EXPECT_EQ(record.images.size(), 0u);
}

TEST_F(Gorvix, LengthTellsWhichShadingTables) {
  EXPECT_TRUE(receive('I', 0, answer(100'000, 87'167)));
  EXPECT_EQ(taken, 61'976);
  EXPECT_TRUE(receive('I', 0, answer(100'000, 87'168)));
  EXPECT_EQ(taken, 87'192);
}

TEST_F(Gorvix, SizesOfPicturesTakeNoMemory) {
  auto frame = answer(512, 0);
  frame[25] = 'Y';
  putNumber(frame, 32, 4, 0xFFFFFFFF);
  putNumber(frame, 36, 4, 0xFFFFFFFF);
  EXPECT_FALSE(receive('O', 3, frame));
  EXPECT_EQ(store->get<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD1>().image1.capacity(), 0u);
  putNumber(frame, 32, 4, 0);
  putNumber(frame, 36, 4, 41'215);  // less than the picture of the serial number that it counts
  frame.resize(512 + 41'216);
  EXPECT_TRUE(receive('O', 7, frame));
  EXPECT_EQ(store->get<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL>().image2.size(), 0u);
}

TEST_F(Gorvix, GathersSensorChecks) {
  for (const Byte kind : {1, 3, 5}) {
    auto frame = answer(100, 0, static_cast<char>('a' + kind));
    frame[20] = kind;
    std::fill(frame.begin() + 24, frame.end(), kind);
    EXPECT_TRUE(receive('e', 0, frame));
  }
  const auto& result = store->verifyResult();
  EXPECT_EQ(textOf(result.status), std::string_view("\0b\0d", 4));
  EXPECT_EQ(result.data1, Bytes<18>({1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1}));
  EXPECT_EQ(result.data2, Bytes<6>());
  EXPECT_EQ(result.data3[29], 3);
}

TEST_F(Gorvix, AnswersAndDownloadsCanBeSaved) {
  auto frame = answer(87'192, 87'168);
  frame[87'191] = 7;
  ASSERT_TRUE(receive('I', 0, frame));
  std::vector<Byte> saved(frame.size());
  CSerializer to(saved.data(), static_cast<int>(saved.size()));
  EXPECT_TRUE(store->Parse_Recv(&to, 'A', 'I', 0));
  EXPECT_EQ(saved, frame);

  TestRoot root;
  Gorvix_BULK_SEND_EPDOWNLOAD download{}, loaded{};
  download.data = {1, 2, 3};
  CFileSerializer toFile(root / "Gorvix_D.dat");
  CQelGorvix_Serializer().Serialize(&toFile, &download);
  CFileDeSerializer fromFile(root / "Gorvix_D.dat");
  EXPECT_TRUE(CQelGorvix_DeSerializer().DeSerialize(&fromFile, &loaded));
  EXPECT_EQ(loaded.data, download.data);
}

}  // namespace
