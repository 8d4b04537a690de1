#include "QelTestModule/framework/base/pictures/en_bitmap.h"

#include <algorithm>
#include <new>
#include <string_view>
#include <utility>

#include "QelTestModule/framework/base/pictures/gif_and_icon.h"
#include "platform/files.h"
#include "platform/picture.h"
#include "platform/text.h"

bool CEnBitmap::LoadImageW(const std::filesystem::path& file, ColourValue colour) {
  if (!bitmap_.empty()) return false;
  bitmap_ = LoadImageFile(file, colour == kNoColour ? background_ : colour);
  return !bitmap_.empty();
}

bool CEnBitmap::CopyImage(const Bitmap& source) {
  const PixelSize size{source.width, source.height};
  if (size.width < 1 || size.height < 1 || source.pixels.size() != size.count()) return false;
  bitmap_ = source;
  return true;
}

Bitmap CEnBitmap::LoadImageFile(const std::filesystem::path& file, ColourValue colour) {
  if (GetFileType(file) == FileType::Unknown) return {};
  const auto content = readFile(file);
  return content ? LoadFromBuffer(bytesOf(*content), colour) : Bitmap();
}

Bitmap CEnBitmap::LoadFromBuffer(std::span<const Byte> file, ColourValue colour) {
  const RGBX transparent = colour == kNoColour ? RGBX() : pixelOf(colour);
  if (isGif(file)) return bitmapOfGif(file, transparent);
  if (isIcon(file)) return bitmapOfIcon(file, transparent);
  const auto picture = pictureOf(file);
  return picture ? bitmapOf(*picture) : Bitmap();
}

bool CEnBitmap::ProcessImage(const std::vector<const C32BitImageProcessor*>& chain) try {
  if (bitmap_.empty()) return false;
  if (chain.empty()) return true;

  // Sizes first: a chain that can't end is not begun, and neither buffer has to grow on the way.
  std::vector<PixelSize> sizes{{bitmap_.width, bitmap_.height}};
  std::size_t largest = 0;
  for (const auto* step : chain) {
    const PixelSize size = step ? step->CalcOutputSize(sizes.back()) : PixelSize();
    if (!isPictureSize(size.width, size.height)) return false;
    sizes.push_back(size);
    largest = std::max(largest, size.count());
  }

  std::vector<RGBX> done, next;
  for (std::size_t i = 0; i < chain.size(); ++i) {
    next.reserve(largest);
    next.assign(sizes[i + 1].count(), pixelOf(background_));
    if (!chain[i]->ProcessBits({i == 0 ? bitmap_.pixels : done, sizes[i]}, {next, sizes[i + 1]})) return false;
    std::swap(done, next);
  }
  bitmap_ = {sizes.back().width, sizes.back().height, std::move(done)};
  return true;
} catch (const std::bad_alloc&) {
  return false;
}

CEnBitmap::FileType CEnBitmap::GetFileType(const std::filesystem::path& file) {
  constexpr std::pair<std::string_view, FileType> kExtensions[] = {
      {".BMP", FileType::Bmp},   {".ICO", FileType::Icon}, {".JPG", FileType::Jpeg},
      {".JPEG", FileType::Jpeg}, {".GIF", FileType::Gif},
  };
  const auto path = upperCase(file.native());
  for (const auto& [extension, type] : kExtensions)
    if (path.find(extension, 1) != path.npos) return type;
  return FileType::Unknown;
}
