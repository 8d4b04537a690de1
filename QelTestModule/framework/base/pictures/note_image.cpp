#include "QelTestModule/framework/base/pictures/note_image.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string_view>

#include "platform/files.h"
#include "platform/picture.h"
#include "platform/text.h"

namespace {

using Data = CBcImage::Data;

// Where a file says that an image lies. Only `bitmapOf` checks it against the bytes that are there.
struct Image {
  std::int64_t start = 0, width = 0, height = 0, bits = 0;

  bool isPossible() const {
    return isPictureSize(width, height) && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
  }
  std::int64_t size() const { return width * height * (bits / 8); }  // of a possible image: at most 2^28
};

// One of a series of like images that follow each other.
std::optional<Image> imageOfSeries(Image first, std::uint32_t index) {
  if (!first.isPossible()) return std::nullopt;
  first.start += index * first.size();
  return first;
}

std::optional<Image> oneOrAll(Image first, std::int64_t count, std::uint32_t index) {
  if (index != CBcImage::kAllImages) return imageOfSeries(first, index);
  if (count < 1) return std::nullopt;
  first.height *= count;
  return first;
}

// The layouts. A field behind the end of the data reads as 0, which no image can have as its size or depth.

int signed16(Data data, std::size_t place) { return static_cast<std::int16_t>(numberAt(data, place, 2)); }

constexpr std::int64_t kBcdHead = 0x20000, kCbcHead = 0x20000, kGbsHead = 256, kSjdHead = 0x1060A;

std::optional<Image> bcdLayout(Data data, std::uint32_t index) {
  const int width = signed16(data, 304), height = signed16(data, 306), count = signed16(data, 308);
  return oneOrAll({kBcdHead, width, height, 8}, count, index);
}

std::optional<Image> cbcLayout(Data data, std::uint32_t index) {
  const auto count = static_cast<std::int32_t>(numberAt(data, 131'060, 4));
  const int width = signed16(data, 131'064), heightOfAll = signed16(data, 131'066), bits = signed16(data, 131'070);
  if (count < 1) return std::nullopt;
  return oneOrAll({kCbcHead, width, heightOfAll / count, bits}, count, index);
}

// A chain of records, each a head and two images.
std::optional<Image> gbsLayout(Data data, std::uint32_t index) {
  std::int64_t record = 0;
  for (auto before = index / 2; before > 0; --before) {
    const auto length = numberAt(data, record + 6, 2);
    if (length < kGbsHead) return std::nullopt;  // also at the end of the data
    record += length;
  }
  constexpr std::uint32_t kHighestSingle = 48;  // a greater height is that of both images together
  const auto width = numberAt(data, record + 16, 2), height = numberAt(data, record + 18, 2);
  const auto bits = numberAt(data, record + 21, 1);
  return imageOfSeries({record + kGbsHead, width, height > kHighestSingle ? height / 2 : height, bits}, index % 2);
}

std::optional<Image> sjdLayout(Data data, std::uint32_t index) {
  const auto byte = [data](std::size_t place) { return numberAt(data, place, 1); };
  const auto width = byte(67'074) << 8 | byte(67'075), height = byte(67'076) << 6 | byte(67'077) >> 2;
  return imageOfSeries({kSjdHead, width, height, byte(67'079)}, index);
}

struct FileKind {
  std::string_view extension;
  BC_IMAGE_TYPE type;
  std::optional<Image> (*layout)(Data data, std::uint32_t index);
};

constexpr FileKind kFileKinds[] = {
    {".bcd", BC_IMAGE_TYPE::Bcd, bcdLayout}, {".cbc", BC_IMAGE_TYPE::Cbc, cbcLayout},
    {".gbc", BC_IMAGE_TYPE::Gbc, bcdLayout}, {".gbm", BC_IMAGE_TYPE::Gbm, bcdLayout},
    {".gbs", BC_IMAGE_TYPE::Gbs, gbsLayout}, {".sbc", BC_IMAGE_TYPE::Sbc, cbcLayout},
    {".sjd", BC_IMAGE_TYPE::Sjd, sjdLayout},
};

Bitmap bitmapOf(Data data, const std::optional<Image>& image) {
  if (!image || !image->isPossible() || image->start + image->size() > std::ssize(data)) return {};
  const Byte* from = &data[image->start];
  std::vector<RGBX> pixels(image->width * image->height);
  if (image->bits == 32)
    std::memcpy(pixels.data(), from, image->size());
  else if (image->bits == 24)
    for (auto& pixel : pixels) pixel = {from[0], from[1], from[2]}, from += 3;
  else
    for (auto& pixel : pixels) pixel = greyPixel(*from++);
  return {static_cast<int>(image->width), static_cast<int>(image->height), std::move(pixels)};
}

}  // namespace

bool CBcImage::LoadImageW(const std::filesystem::path& file, std::uint32_t index) {
  const auto name = lowerCase(file.native());
  for (const auto& kind : kFileKinds)
    if (name.ends_with(kind.extension)) return LoadImageW(file, kind.type, index);
  return hold({});
}

bool CBcImage::LoadImageW(const std::filesystem::path& file, BC_IMAGE_TYPE type, std::uint32_t index) {
  const auto content = readFile(file);
  return content ? LoadImageW(bytesOf(*content), index, type) : hold({});
}

bool CBcImage::LoadImageW(Data data, std::uint32_t index, BC_IMAGE_TYPE type) {
  const auto* kind = std::ranges::find(kFileKinds, type, &FileKind::type);
  return hold(kind == std::end(kFileKinds) ? Bitmap() : bitmapOf(data, kind->layout(data, index)));
}

bool CBcImage::LoadImageW(std::uint32_t width, std::uint32_t height, std::uint32_t bits, Data pixels) {
  return hold(bitmapOf(pixels, Image{0, width, height, bits}));
}

bool CBcImage::hold(Bitmap bitmap) {
  bitmap_ = std::move(bitmap);
  return !bitmap_.empty();
}
