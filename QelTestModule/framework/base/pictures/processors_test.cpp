#include "QelTestModule/framework/base/pictures/processors.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <memory>

#include "QelTestModule/framework/base/pictures/en_bitmap.h"
#include "platform/testing/picture_files.h"

namespace {

constexpr ColourValue kBackground = 0x010203;

// "1 2 / 3 ." has two rows, with these levels in one channel; a dot is the background.
Bitmap drawn(std::string_view levels, Byte RGBX::* channel) {
  Bitmap bitmap;
  for (const auto& row : split(levels, " / ")) {
    const auto words = split(row, " ");
    bitmap.width = static_cast<int>(words.size()), ++bitmap.height;
    for (const auto& word : words) {
      auto& pixel = bitmap.pixels.emplace_back(word == "." ? pixelOf(kBackground) : RGBX());
      if (word != ".") pixel.*channel = static_cast<Byte>(leadingNumber(word));
    }
  }
  return bitmap;
}

CEnBitmap holding(const Bitmap& bitmap) {
  CEnBitmap picture(kBackground);
  picture.CopyImage(bitmap);
  return picture;
}

Bitmap note() {
  return bitmapOf(paintedPicture(100, 50, 3, [](int x, int y, int c) { return 7 * x + y * (3 + c); }));
}

template <class Step, class... Arguments>
std::shared_ptr<C32BitImageProcessor> step(Arguments... arguments) {
  return std::make_shared<Step>(arguments...);
}

TEST(Processors, MoveAndMixPixels) {
  const char* square = "10 20 30 40 / 50 90 70 80 / 15 25 200 45 / 1 2 3 4";
  const char* small = "10 20 40 / 50 90 70";
  const char* right = ". . . . . . / . . 15 50 10 . / . . 25 90 20 . / . . 200 70 30 . / . . . . . . / . . . . . .";
  const char* left = ". . . . . . / . . . . . . / . . . . . . / 30 70 200 . . . / 20 90 25 . . . / 10 50 15 . . .";
  const struct {
    std::shared_ptr<C32BitImageProcessor> step;
    const char *before, *after;
  } cases[] = {
      {step<CImageRotator>(90, false), square, right},
      {step<CImageRotator>(450, true), square, right},
      {step<CImageRotator>(270, false), square, left},
      {step<CImageRotator>(-90, false), square, left},
      {step<CImageRotator>(-360, false), square, square},
      {step<CImageRotator>(30, true), square,
       ". 10 10 . . . / 50 26 29 20 30 . / 15 51 80 44 . . / 1 30 200 106 . . / . . 75 . . . / . . . . . ."},
      {step<CImageShearer>(2, 0, false), small, ". . 10 20 40 / . 50 90 70 ."},
      {step<CImageShearer>(0, -1, false), small, ". 20 40 / 10 20 40 / 50 90 70"},
      {step<CImageShearer>(-1, 2, true), small, "10 20 . . / 50 23 27 40 / . 60 85 47 / . . . 70"},
      {step<CImageResizer>(2), small, "10 12 20 25 40 40 / 20 22 37 42 47 47 / 50 60 90 85 70 70 / 50 60 90 85 70 70"},
      {step<CImageResizer>(1), small, small},
      {step<CImageResizer>(0.5), "0 3 9 10 20 30 40 50 60 99 / 0 3 9 10 20 30 40 50 60 97", "4 15 35 55 98"},
      {step<CImageResizer>(0.75), square, "42 55 . / 10 63 . / . . ."},
      {step<CImageFlipper>(true, false), small, "40 20 10 / 70 90 50"},
      {step<CImageFlipper>(false, true), small, "50 90 70 / 10 20 40"},
      {step<CImageBlurrer>(1), small, "12 22 41 / 49 85 68"},
      {step<CImageBlurrer>(10), small, "26 36 47 / 46 64 62"},
      {step<CImageBlurrer>(25), small, "26 36 47 / 46 64 62"},
      {step<CImageBlurrer>(-3), small, small},
      {step<CImageSharpener>(1), square, "10 20 30 40 / 50 138 41 80 / 15 0 255 45 / 1 2 3 4"},
      {step<CImageSharpener>(25), square, "10 20 30 40 / 50 127 73 80 / 15 0 255 45 / 1 2 3 4"},
      {step<CImageSharpener>(0), square, square},
  };
  for (int number = 0; const auto& [processor, before, after] : cases) {
    for (const auto channel : {&RGBX::blue, &RGBX::green, &RGBX::red}) {
      auto picture = holding(drawn(before, channel));
      EXPECT_TRUE(picture.ProcessImage(*processor));
      EXPECT_TRUE(picture.bitmap() == drawn(after, channel)) << "case " << number << ": " << after;
    }
    ++number;
  }
}

TEST(Processors, ChangeColours) {
  const RGBX red{.red = 255, .unused = 9}, blue{.blue = 255}, mixed{10, 20, 31};
  const std::pair<std::shared_ptr<C32BitImageProcessor>, std::vector<RGBX>> cases[] = {
      {step<CImageGrayer>(), {greyPixel(76), greyPixel(25), greyPixel(22)}},
      {step<CImageNegator>(), {{255, 255, 0}, {0, 255, 255}, {245, 235, 224}}},
      {step<CColorReplacer>(0x0000FF, 0x010203), {{1, 2, 3}, blue, mixed}},
  };
  for (const auto& [processor, pixels] : cases) {
    auto picture = holding({3, 1, {red, blue, mixed}});
    EXPECT_TRUE(picture.ProcessImage(*processor));
    EXPECT_EQ(picture.bitmap().pixels, pixels);
  }
}

TEST(Processors, ANoteTurnedAndSheared) {
  auto turned = holding(note()), sheared = turned;
  ASSERT_TRUE(turned.RotateImage(90) && sheared.ShearImage(10, 0));
  ASSERT_EQ(std::pair(turned.bitmap().width, turned.bitmap().height), std::pair(52, 102));
  ASSERT_EQ(std::pair(sheared.bitmap().width, sheared.bitmap().height), std::pair(110, 50));
  // The bottom row is moved by 0.2 pixels, and -0.2 is column 0.
  EXPECT_EQ(sheared.bitmap().at(0, 49), note().at(0, 49));
  EXPECT_EQ(sheared.bitmap().at(5, 49), note().at(4, 49));
}

TEST(Processors, AChainEqualsItsStepsOneByOne) {
  const CImageResizer enlarge(3), halve(0.5);
  const CImageRotator turn(45, true);
  auto chained = holding(note()), single = chained;
  EXPECT_TRUE(chained.ProcessImage({&enlarge, &halve, &turn}));
  EXPECT_TRUE(single.ResizeImage(3) && single.ResizeImage(0.5) && single.RotateImage(45, true));
  EXPECT_TRUE(chained.bitmap() == single.bitmap());
  EXPECT_EQ(chained.bitmap().pixels.front(), pixelOf(kBackground));
}

TEST(Processors, AStepThatFailsChangesNothing) {
  struct Refuser : C32BitImageProcessor {
    bool ProcessBits(Source, Target) const override { return false; }
  };
  const CImageNegator first;
  auto picture = holding(note());
  for (const auto& second : {step<Refuser>(), step<CImageResizer>(0), step<CImageResizer>(-1),
                             step<CImageResizer>(0.015), step<CImageResizer>(116), step<CImageResizer>(1e300),
                             step<CImageResizer>(NAN), step<CImageShearer>(INT_MIN, 0, false)}) {
    EXPECT_FALSE(picture.ProcessImage({&first, second.get()}));
    EXPECT_TRUE(picture.bitmap() == note());
  }
  EXPECT_FALSE(CEnBitmap().NegateImage());
}

}  // namespace
