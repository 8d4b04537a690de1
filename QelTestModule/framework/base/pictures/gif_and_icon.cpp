#include "QelTestModule/framework/base/pictures/gif_and_icon.h"

#include <gif_lib.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/bmp_head.h"
#include "platform/picture.h"

using namespace std::literals;

namespace {

using Data = std::span<const Byte>;

struct CloseGif {
  void operator()(GifFileType* gif) const { DGifCloseFile(gif, nullptr); }
};

// How giflib reads: `UserData` is what is left of the file.
int takeBytes(GifFileType* gif, GifByteType* to, int wanted) {
  Data& rest = *static_cast<Data*>(gif->UserData);
  const auto count = std::min(rest.size(), static_cast<std::size_t>(wanted));
  std::copy_n(rest.begin(), count, to);
  rest = rest.subspan(count);
  return static_cast<int>(count);
}

// Reads up to the pixels of the first frame. Gives the number of its transparent colour, or NO_TRANSPARENT_COLOR.
std::optional<int> seekFirstFrame(GifFileType* gif) {
  GraphicsControlBlock control{};
  control.TransparentColor = NO_TRANSPARENT_COLOR;
  GifRecordType record = UNDEFINED_RECORD_TYPE;
  while (DGifGetRecordType(gif, &record) == GIF_OK && record == EXTENSION_RECORD_TYPE) {
    int kind = 0;
    GifByteType* block = nullptr;  // its length, then its bytes
    if (DGifGetExtension(gif, &kind, &block) != GIF_OK) return std::nullopt;
    if (block && kind == GRAPHICS_EXT_FUNC_CODE && DGifExtensionToGCB(block[0], block + 1, &control) != GIF_OK)
      return std::nullopt;
    while (block)
      if (DGifGetExtensionNext(gif, &block) != GIF_OK) return std::nullopt;
  }
  if (record != IMAGE_DESC_RECORD_TYPE || DGifGetImageDesc(gif) != GIF_OK) return std::nullopt;
  return control.TransparentColor;
}

std::vector<int> rowsInFileOrder(const GifImageDesc& frame) {
  using Passes = std::vector<std::pair<int, int>>;  // first row, step
  std::vector<int> rows;
  for (const auto& [first, step] : frame.Interlace ? Passes{{0, 8}, {4, 8}, {2, 4}, {1, 2}} : Passes{{0, 1}})
    for (int row = first; row < frame.Height; row += step) rows.push_back(row);
  return rows;
}

// An icon file begins with this head, and one entry for each of its bitmaps.
struct IconHead {
  U16 zero, one, count;
};
struct IconEntry {
  Bytes<8> hints;  // size and depth, which writers fill in carelessly: the bitmap's own head tells them too
  U32 size, start;
};

// A BMP without its file head. Its height counts twice: behind the colours lies a mask of one bit for each pixel.
struct IconBitmap {
  BmpInfo info;
  Data bytes;

  std::pair<std::int64_t, int> rank() const { return {info.width * info.height, info.bits}; }
};

std::optional<IconBitmap> largestBitmap(Data file) {
  const auto head = leadingHead<IconHead>(file);
  if (!head) return std::nullopt;
  std::optional<IconBitmap> largest;
  for (int i = 0; i < head->count; ++i) {
    const auto entry = leadingHead<IconEntry>(file.subspan(sizeof(IconHead) + i * sizeof(IconEntry)));
    if (!entry || entry->start + entry->size > std::ssize(file)) return std::nullopt;
    const auto bytes = file.subspan(entry->start, entry->size);
    if (textOf(bytes).starts_with("\x89PNG")) continue;  // newer files have their very large size so, beside bitmaps
    const auto info = leadingHead<BmpInfo>(bytes);
    if (!info || !isPictureSize(info->width, info->height / 2)) return std::nullopt;
    if (const IconBitmap bitmap{*info, bytes}; !largest || bitmap.rank() > largest->rank()) largest = bitmap;
  }
  return largest;
}

std::optional<Picture> pictureOfParts(BmpInfo info, Data palette, Data rows) {
  info.size = sizeof info;
  BmpHead head;
  head.info = info;
  head.pixelsAt = sizeof head + palette.size();
  return pictureOf(bytesOf(std::string(textOf(bytesOf(head))).append(textOf(palette)).append(textOf(rows))));
}

}  // namespace

bool isGif(Data file) { return textOf(file).starts_with("GIF8"); }

Bitmap bitmapOfGif(Data file, RGBX transparent) {
  const std::unique_ptr<GifFileType, CloseGif> gif(DGifOpen(&file, takeBytes, nullptr));
  if (!gif || !isPictureSize(gif->SWidth, gif->SHeight)) return {};
  const auto transparentNumber = seekFirstFrame(gif.get());
  const GifImageDesc& frame = gif->Image;  // it may cover only a part of the picture
  const ColorMapObject* palette = frame.ColorMap ? frame.ColorMap : gif->SColorMap;
  if (!transparentNumber || !palette || !isPictureSize(frame.Width, frame.Height)) return {};
  if (frame.Left + frame.Width > gif->SWidth || frame.Top + frame.Height > gif->SHeight) return {};

  Bitmap bitmap{gif->SWidth, gif->SHeight, std::vector<RGBX>(gif->SWidth * gif->SHeight, transparent)};
  std::vector<GifPixelType> numbers(frame.Width);
  for (const int y : rowsInFileOrder(frame)) {
    if (DGifGetLine(gif.get(), numbers.data(), frame.Width) != GIF_OK) return {};
    for (int x = 0; x < frame.Width; ++x) {
      if (numbers[x] == *transparentNumber) continue;
      if (numbers[x] >= palette->ColorCount) return {};
      const GifColorType& colour = palette->Colors[numbers[x]];
      bitmap.at(frame.Left + x, frame.Top + y) = {colour.Blue, colour.Green, colour.Red};
    }
  }
  return bitmap;
}

bool isIcon(Data file) { return textOf(file).starts_with("\0\0\1\0"sv); }

Bitmap bitmapOfIcon(Data file, RGBX transparent) {
  const auto icon = largestBitmap(file);
  if (!icon) return {};
  BmpInfo info = icon->info;
  info.height = info.height / 2;
  const std::int64_t rowsAt = info.size + info.paletteBytes(), maskAt = rowsAt + info.rowBytes() * info.height;
  if (info.size < std::int64_t{sizeof info} || maskAt > std::ssize(icon->bytes)) return {};
  const auto colours =
      pictureOfParts(info, icon->bytes.subspan(info.size, info.paletteBytes()), icon->bytes.subspan(rowsAt));

  constexpr Byte kBlackAndWhite[] = {0, 0, 0, 0, 255, 255, 255, 0};
  info.bits = 1, info.colours = 2;
  const auto mask = pictureOfParts(info, kBlackAndWhite, icon->bytes.subspan(maskAt));
  if (!colours || !mask) return {};

  Bitmap bitmap = bitmapOf(*colours);
  for (std::size_t i = 0; i < bitmap.pixels.size(); ++i)
    if (mask->pixels[i] != 0) bitmap.pixels[i] = transparent;
  return bitmap;
}
