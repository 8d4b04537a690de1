#include "platform/picture.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/bmp_head.h"
#include "platform/testing/picture_files.h"

namespace {

Picture smooth(int width, int height, int channels) {
  return paintedPicture(width, height, channels, [=](int x, int y, int c) { return x * 100 / width + 2 * y + 30 * c; });
}

// No two neighbours are alike, and no colour is a grey.
Picture ofColours(int count) {
  return paintedPicture(37, 9, 3, [=](int x, int y, int c) { return (x + 29 * y) % count + 40 * c; });
}

double meanDifference(const Picture& left, const Picture& right) {
  if (left.width != right.width || left.pixels.size() != right.pixels.size()) return INFINITY;
  double sum = 0;
  for (std::size_t i = 0; i < left.pixels.size(); ++i) sum += std::abs(left.pixels[i] - right.pixels[i]);
  return sum / static_cast<double>(left.pixels.size());
}

std::string with(std::string file, std::size_t place, std::size_t size, std::uint32_t number) {
  putNumber({reinterpret_cast<Byte*>(file.data()), file.size()}, place, size, number);
  return file;
}

TEST(Picture, IsMadeOfWholePlanesOnly) {
  const Byte red[] = {1, 2, 3}, green[] = {4, 5}, blue[] = {7, 8, 9};
  EXPECT_EQ(Picture::grey(1, 2, red), (Picture{1, 2, 1, {1, 2}}));
  EXPECT_EQ(Picture::colour(2, 1, red, green, blue), (Picture{2, 1, 3, {1, 4, 7, 2, 5, 8}}));
  EXPECT_FALSE(Picture::colour(3, 1, red, green, blue));
  for (const auto& [width, height] : {std::pair{2, 2}, {0, 1}, {-1, -1}, {65'536, 65'536}})
    EXPECT_FALSE(Picture::grey(width, height, red)) << width;
}

TEST(Picture, OthersReadWhatIsWritten) {
  TestRoot root;
  for (const int channels : {1, 3}) {
    const auto picture = smooth(397, 48, channels);
    EXPECT_LT(meanDifference(pictureOfPnm(filtered(root, "djpeg", jpegOf(picture, 90).value())), picture), 3);
    EXPECT_LT(jpegOf(picture, 20)->size(), jpegOf(picture, 90)->size());
    EXPECT_TRUE(pictureOfPnm(filtered(root, "bmptopnm", bmpOf(picture))) == picture) << channels;
    EXPECT_TRUE(pictureOf(bytesOf(bmpOf(picture))) == picture) << channels;
  }
  const std::vector<Byte> full(64, 255), none(64);
  const auto red = Picture::colour(8, 8, full, none, none).value();
  EXPECT_LT(meanDifference(pictureOfPnm(filtered(root, "djpeg", jpegOf(red, 90).value())), red), 3);
}

TEST(Picture, TheHeadOfAGreyBmp) {
  const auto file = bmpOf({3, 2, 1, {1, 2, 3, 4, 5, 6}});
  EXPECT_EQ(hexText(bytesOf(file).first(62)),
            "424d3e0400000000000036040000"
            "28000000030000000200000001000800000000000800000000000000000000000000000000000000"
            "0000000001010100");
  EXPECT_EQ(hexText(bytesOf(file).subspan(1078)), "0405060001020300");
}

TEST(Picture, WhatCannotBeWrittenGivesNothingAndNoWord) {
  testing::internal::CaptureStderr();
  EXPECT_FALSE(jpegOf(paintedPicture(65'501, 1, 1, [](int, int, int) { return 0; }), 75));
  EXPECT_FALSE(jpegOf({2, 2, 3, {1, 2, 3, 4}}, 75));
  EXPECT_EQ(bmpOf({2, 2, 3, {1, 2, 3, 4}}), "");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST(Picture, ReadsWhatOthersWrote) {
  TestRoot root;
  for (const auto& [bits, colours] : {std::pair{1, 2}, {4, 16}, {8, 200}, {24, 200}}) {
    const auto file = filtered(root, formatted("ppmtobmp -bpp %d", bits), pnmOf(ofColours(colours)));
    EXPECT_TRUE(pictureOf(bytesOf(file)) == ofColours(colours)) << bits;
  }
  for (const auto& [command, channels] : {std::pair{"cjpeg", 1}, {"cjpeg", 3}, {"cjpeg -progressive", 3}}) {
    const auto file = filtered(root, command, pnmOf(smooth(50, 30, channels)));
    EXPECT_TRUE(pictureOf(bytesOf(file)) == pictureOfPnm(filtered(root, "djpeg", file))) << command << channels;
  }
}

TEST(Picture, ReadsBmpOf16And32BitsInEitherRowOrder) {
  const struct {
    int bits, height;
    const char* rows;
    std::vector<Byte> pixels;
  } cases[] = {
      {16, 2, "1f00 0000  007e 0000", {255, 131, 0, 0, 0, 255}},
      {32, 2, "010203ff 040506ff", {6, 5, 4, 3, 2, 1}},
      {32, -2, "010203ff 040506ff", {3, 2, 1, 6, 5, 4}},
  };
  for (const auto& [bits, height, rows, pixels] : cases) {
    BmpHead head;
    head.pixelsAt = sizeof head;
    head.info.width = 1, head.info.height = height, head.info.bits = bits;
    const auto file = std::string(textOf(bytesOf(head))).append(textOf(bytesFromHex(rows).value()));
    EXPECT_EQ(pictureOf(bytesOf(file)), (Picture{1, 2, 3, pixels})) << bits << ' ' << height;
  }
}

TEST(Picture, ADamagedFileGivesNothingAndNoWord) {
  const auto bmp = bmpOf(smooth(6, 5, 1)), jpeg = jpegOf(smooth(50, 30, 3), 90).value();
  const auto jpegSize = jpeg.find("\xFF\xC0") + 5;  // height and width, high byte first
  const std::pair<const char*, std::string> cases[] = {
      {"JPEG of 65,000 x 65,000", with(jpeg, jpegSize, 4, 0xE8FDE8FD)},
      {"JPEG with more rows than data", with(jpeg, jpegSize, 1, 1)},
      {"BMP of 65,000 x 65,000", with(with(bmp, 18, 4, 65'000), 22, 4, 65'000)},
      {"negative width", with(bmp, 18, 4, -6)},
      {"lowest height", with(bmp, 22, 4, 0x80000000)},
      {"pixels behind the end", with(bmp, 10, 4, 0xFFFFFFFF)},
      {"palette behind the end", with(bmp, 14, 4, 0xFFFFFFF0)},
      {"pixels that the palette lacks", with(bmp, 46, 4, 2)},
      {"2 bits", with(bmp, 28, 2, 2)},
      {"compressed", with(bmp, 30, 4, 1)},
  };
  testing::internal::CaptureStderr();
  for (const auto& [what, file] : cases) EXPECT_FALSE(pictureOf(bytesOf(file))) << what;
  for (const auto& file : {bmp, jpeg})
    for (auto end = file.begin(); end != file.end(); ++end)
      EXPECT_FALSE(pictureOf(std::vector<Byte>(file.begin(), end))) << file[0] << " cut at " << end - file.begin();
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
