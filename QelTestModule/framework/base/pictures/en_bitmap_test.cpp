#include "QelTestModule/framework/base/pictures/en_bitmap.h"

#include <gtest/gtest.h>

#include "platform/testing/picture_files.h"

namespace {

constexpr RGBX kKey{80, 40, 0};  // the colour that the files below make transparent

// Of 13 colours; no two neighbours are alike.
Picture sample() {
  return paintedPicture(32, 32, 3, [](int x, int y, int c) { return (x + 3 * y) % 13 * 10 + 40 * c; });
}

Bitmap withKeyAs(RGBX pixel) {
  auto bitmap = bitmapOf(sample());
  std::ranges::replace(bitmap.pixels, kKey, pixel);
  return bitmap;
}

struct PictureFiles : testing::Test {
  TestRoot root;

  std::string made(const std::string& command) { return filtered(root, command, pnmOf(sample())); }
  std::string gif() { return made("pamtogif -interlace -transparent rgb:00/28/50 -comment words"); }
  // The largest of its three bitmaps is the one in the middle.
  std::string icon() {
    return made(
        "cat >2.ppm && pamcut 0 0 16 16 2.ppm >1.ppm && for i in 1 2; do"
        " ppmcolormask rgb:00/28/50 $i.ppm | pamdepth 255 >$i.pgm; done &&"
        " ppmtowinicon -andpgms 1.ppm 1.pgm 2.ppm 2.pgm 1.ppm 1.pgm");
  }
  std::filesystem::path saved(const char* name, const std::string& content) {
    replaceFile(root / name, content, 0600, Flush::No);
    return root / name;
  }
};

TEST_F(PictureFiles, TheNameAdmitsAFileAndTheContentTellsItsKind) {
  const auto jpeg = made("cjpeg");
  const auto ofJpeg = bitmapOf(pictureOfPnm(filtered(root, "djpeg", jpeg))), exact = bitmapOf(sample());
  ASSERT_EQ(exact.at(0, 0), kKey);
  const struct {
    const char* name;
    std::string content;
    Bitmap bitmap;
  } cases[] = {
      {"a.BMP", made("ppmtobmp"), exact}, {"a.gif", made("pamtogif"), exact}, {"a.ico", made("ppmtowinicon"), exact},
      {"a.Jpeg", jpeg, ofJpeg},           {"scan.bmp.jpg", jpeg, ofJpeg},     {"scan.png", jpeg, {}},
      {"text.gif", "no picture", {}},
  };
  for (const auto& [name, content, bitmap] : cases) {
    CEnBitmap picture;
    EXPECT_EQ(picture.LoadImageW(saved(name, content)), !bitmap.empty()) << name;
    EXPECT_TRUE(picture.bitmap() == bitmap) << name;
  }

  CEnBitmap picture;
  EXPECT_FALSE(picture.LoadImageW(root / "missing.bmp"));
  EXPECT_TRUE(picture.LoadImageW(root / "a.BMP"));
  EXPECT_FALSE(picture.LoadImageW(root / "a.Jpeg")) << "it holds one already";
  EXPECT_FALSE(picture.CopyImage({}));
  EXPECT_TRUE(picture.bitmap() == exact);
}

TEST_F(PictureFiles, TransparentPixelsGetTheColour) {
  for (const auto& file : {saved("a.gif", gif()), saved("a.ico", icon())}) {
    CEnBitmap given(0x010203), ofBackground(0x010203);
    given.LoadImageW(file, 0x0000FF);
    ofBackground.LoadImageW(file);
    EXPECT_TRUE(given.bitmap() == withKeyAs({.red = 255})) << file;
    EXPECT_TRUE(ofBackground.bitmap() == withKeyAs({1, 2, 3})) << file;
    EXPECT_TRUE(CEnBitmap::LoadImageFile(file) == withKeyAs({})) << file;
  }
}

TEST_F(PictureFiles, AGifFrameLiesWithinItsPicture) {
  // A picture of 3 x 1, and in it one white pixel at the column given.
  const auto withFrameAt = [](int column) {
    const auto file =
        formatted("474946383961 0300 0100 800000 000000ffffff 2c %02x00 0000 0100 0100 00 02024c0100 3b", column);
    return CEnBitmap::LoadFromBuffer(bytesFromHex(file).value(), 0x070707).pixels;
  };
  EXPECT_EQ(withFrameAt(2), (std::vector{greyPixel(7), greyPixel(7), greyPixel(255)}));
  EXPECT_TRUE(withFrameAt(3).empty());
}

TEST_F(PictureFiles, ADamagedFileGivesNothingAndNoWord) {
  const auto gifFile = gif(), iconFile = icon();
  const std::string gifSides = "\xE8\xFD\xE8\xFD", iconSides("\xE8\xFD\0\0\xE8\xFD\0\0", 8);  // 65,000 twice
  const auto frameSides = gifFile.find(std::string("\x20\0\x20\0", 4), 10);
  const auto largestIcon = numberAt(bytesOf(iconFile), 6 + 16 + 12, 4);

  testing::internal::CaptureStderr();
  for (const auto& file :
       {std::string(gifFile).replace(6, 4, gifSides), std::string(gifFile).replace(frameSides, 4, gifSides),
        std::string(iconFile).replace(largestIcon + 4, 8, iconSides)})
    EXPECT_TRUE(CEnBitmap::LoadFromBuffer(bytesOf(file)).empty());
  for (const auto& file : {gifFile, iconFile})
    for (std::size_t place = 0; place + 1 < file.size(); ++place) {  // the last byte of a GIF is behind its first frame
      EXPECT_TRUE(CEnBitmap::LoadFromBuffer(std::vector<Byte>(&file[0], &file[place])).empty()) << "cut at " << place;

      std::vector<Byte> changed(file.begin(), file.end());
      changed[place] ^= 0x83;
      const auto bitmap = CEnBitmap::LoadFromBuffer(changed);  // may still be a picture
      EXPECT_EQ(std::ssize(bitmap.pixels), bitmap.width * bitmap.height) << "changed at " << place;
    }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
