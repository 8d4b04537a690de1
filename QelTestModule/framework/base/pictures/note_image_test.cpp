#include "QelTestModule/framework/base/pictures/note_image.h"

#include <gtest/gtest.h>

#include <array>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"
#include "platform/testing/test_root.h"
#include "simulator/ferow/ferow.h"
#include "simulator/framing.h"

namespace {

using File = std::vector<Byte>;
using Field = std::array<std::uint32_t, 3>;  // place, size, number
using enum BC_IMAGE_TYPE;

constexpr std::size_t kHead = 131'072, kSjdHead = 67'082;
constexpr auto kAll = CBcImage::kAllImages;

// Full of a running pattern, so that each pixel tells where it came from.
File fileOf(std::size_t size, std::initializer_list<Field> fields) {
  File file(size);
  for (std::size_t i = 0; i < size; ++i) file[i] = static_cast<Byte>(i % 251);
  for (const auto& [place, width, number] : fields) putNumber(file, place, width, number);
  return file;
}

// Three images of 100 x 40.
File bcd() { return fileOf(kHead + 12'000, {{304, 2, 100}, {306, 2, 40}, {308, 2, 3}}); }
// Three of 10 x 4; the height of all is no multiple of three.
File cbc(std::uint32_t bits) {
  return fileOf(kHead + 15 * bits, {{131'060, 4, 3}, {131'064, 2, 10}, {131'066, 2, 14}, {131'070, 2, bits}});
}
// Two records with images of 4 x 48 and of 2 x 48.
File gbs(std::uint32_t firstLength = 700) {
  return fileOf(700 + 256 + 2 * 96,
                {{6, 2, firstLength}, {16, 2, 4}, {18, 2, 48}, {21, 1, 8}, {716, 2, 2}, {718, 2, 96}, {721, 1, 8}});
}
// Two of 320 x 50.
File sjd() { return fileOf(kSjdHead + 32'000, {{67'074, 4, 0xC8004001}, {67'079, 1, 8}}); }

TEST(NoteImage, OpensWhatACheckerUploaded) {
  TestRoot root;
  CTmDataModel::ReleaseInstance();  // its log belongs to this root
  const Command command{'F', {0, 3}};
  const auto answer = kCheckerFraming.answer(command, SimulatedFerow().command(command.mi, command.parameters, {}));
  {
    CQelFerow_Log log;
    log.Initialize("SN1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF);
    log.LogRecvBulk('A', command.mi, &command.parameters[1], answer.data(), static_cast<int>(answer.size()));
  }
  CTmDataModel::ReleaseInstance();
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "EP"))
    if (entry.path().extension() == ".gbc") files.push_back(entry);
  ASSERT_EQ(files.size(), 1u);

  CBcImage image;
  ASSERT_TRUE(image.LoadImageW(files[0], 0)) << files[0];
  EXPECT_EQ(std::pair(image.GetWidth(), image.GetHeight()), std::pair(100, 40));
  EXPECT_EQ(image.bitmap().at(0, 0), greyPixel(0xF0));
  EXPECT_EQ(image.bitmap().at(10, 5), greyPixel(60));
  EXPECT_FALSE(image.LoadImageW(files[0], 1));
  EXPECT_EQ(image.bitmap(), Bitmap());
}

TEST(NoteImage, EachKindOfFile) {
  struct Image {
    std::uint32_t index;
    int width = 0, height = 0;  // 0: there is none
    std::size_t start = 0;
  };
  const struct {
    std::vector<const char*> names;
    File file;
    std::vector<Image> images;
  } cases[] = {
      {{"a.BCD", "a.b.Gbc", "a.gbm"},
       bcd(),
       {{0, 100, 40, kHead}, {2, 100, 40, kHead + 8000}, {kAll, 100, 120, kHead}, {3}, {0x80000000}}},
      {{"a.cBc", "a.sbc"}, cbc(8), {{0, 10, 4, kHead}, {2, 10, 4, kHead + 80}, {kAll, 10, 12, kHead}, {3}}},
      {{"deep.cbc"}, cbc(16), {{2, 10, 4, kHead + 160}, {3}}},
      {{"a.GbS"}, gbs(), {{0, 4, 48, 256}, {1, 4, 48, 448}, {2, 2, 48, 956}, {3, 2, 48, 1052}, {4}, {kAll}}},
      {{"endless.gbs"}, gbs(0), {{1, 4, 48, 448}, {2}, {kAll}}},
      {{"a.sjD"}, sjd(), {{0, 320, 50, kSjdHead}, {1, 320, 50, kSjdHead + 16'000}, {2}, {kAll}}},
      {{"bcd", "a.bcd.bak"}, bcd(), {{0}}},
  };
  TestRoot root;
  CBcImage image;
  for (const auto& [names, file, images] : cases)
    for (const char* name : names) {
      replaceFile(root / name, textOf(file), 0600, Flush::No);
      for (const auto& [index, width, height, start] : images) {
        Bitmap expected{width, height, {}};
        for (int i = 0; i < width * height; ++i) expected.pixels.push_back(greyPixel(file[start + i]));
        EXPECT_EQ(image.LoadImageW(root / name, index), width != 0) << name << ' ' << index;
        EXPECT_TRUE(image.bitmap() == expected) << name << ' ' << index;
      }
    }
  EXPECT_TRUE(image.LoadImageW(root / "a.bcd.bak", Gbc, 0));
  EXPECT_FALSE(image.LoadImageW(root / "missing.bcd", 0));
  EXPECT_TRUE(image.bitmap().empty());
  EXPECT_FALSE(image.LoadImageW(bcd(), 0, BC_IMAGE_TYPE{7}));
}

TEST(NoteImage, RawPixels) {
  const Byte bytes[] = {10, 20, 30, 40, 50, 60, 70, 80};
  const struct {
    std::uint32_t width, height, bits;
    std::vector<RGBX> pixels;
  } cases[] = {
      {2, 1, 24, {{10, 20, 30, 0}, {40, 50, 60, 0}}},
      {1, 2, 32, {{10, 20, 30, 40}, {50, 60, 70, 80}}},
      {2, 1, 16, {greyPixel(10), greyPixel(20)}},
      {3, 1, 24, {}},
      {2, 1, 12, {}},
      {0x10000, 0x10000, 8, {}},
      {0xFFFFFFFF, 0xFFFFFFFF, 8, {}},
  };
  CBcImage image;
  for (const auto& [width, height, bits, pixels] : cases) {
    EXPECT_EQ(image.LoadImageW(width, height, bits, bytes), !pixels.empty()) << width << ' ' << bits;
    EXPECT_EQ(image.bitmap().pixels, pixels) << width << ' ' << bits;
  }
}

TEST(NoteImage, NoNumberOfAFileIsTrusted) {
  const struct {
    BC_IMAGE_TYPE type;
    File file;
    std::uint32_t index;
    std::size_t head;
    std::vector<std::pair<std::size_t, std::size_t>> fields;  // place and size; last, two of them at once
  } cases[] = {
      {Bcd, bcd(), kAll, kHead, {{304, 2}, {306, 2}, {308, 2}, {306, 4}}},
      {Cbc, cbc(24), 0, kHead, {{131'060, 4}, {131'064, 2}, {131'066, 2}, {131'070, 2}, {131'064, 4}}},
      {Gbs, gbs(), 0, 256, {{16, 2}, {18, 2}, {21, 1}, {16, 4}}},
      {Sjd, sjd(), 0, kSjdHead, {{67'074, 2}, {67'076, 2}, {67'079, 1}, {67'074, 4}}},
  };
  CBcImage image;
  for (const auto& [type, file, index, head, fields] : cases) {
    SCOPED_TRACE(static_cast<int>(type));
    ASSERT_TRUE(image.LoadImageW(file, index, type));
    for (const auto& [place, size] : fields)
      for (const std::uint32_t number : {0u, 0xFFFFFFFFu, 0x7FFFu, 0x7FFFFFFFu}) {
        auto damaged = file;
        putNumber(damaged, place, size, number);
        EXPECT_FALSE(image.LoadImageW(damaged, index, type)) << place << ' ' << number;
      }
    for (std::size_t size = 0; size <= head + 1; ++size)
      ASSERT_FALSE(image.LoadImageW(std::span(file).first(size), index, type)) << "cut at " << size;
  }

  auto bothNegative = cbc(8);
  putNumber(bothNegative, 131'060, 4, -3), putNumber(bothNegative, 131'066, 2, -12);
  EXPECT_FALSE(image.LoadCbcImage(bothNegative, 0));
}

}  // namespace
