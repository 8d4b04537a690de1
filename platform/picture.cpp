#include "platform/picture.h"

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>

// It needs <cstdio> before it.
#include <jpeglib.h>

#include "platform/bmp_head.h"

namespace {

using Colour = std::array<Byte, 3>;  // red, green, blue

std::size_t pixelCount(int width, int height) { return static_cast<std::size_t>(width) * height; }
std::size_t rowBytes(const Picture& picture) { return static_cast<std::size_t>(picture.width) * picture.channels; }

bool fills(std::span<const Byte> plane, int width, int height) {
  return width >= 1 && height >= 1 && plane.size() >= pixelCount(width, height);
}

bool isWhole(const Picture& picture) {
  return picture.width >= 1 && picture.height >= 1 && (picture.channels == 1 || picture.channels == 3) &&
         picture.pixels.size() == rowBytes(picture) * picture.height;
}

Picture blackPicture(int width, int height, int channels) {
  return {width, height, channels, std::vector<Byte>(pixelCount(width, height) * channels)};
}

// Left to itself, libjpeg ends the process on an error and prints its warnings. Here both end the attempt: a warning
// tells of damaged or missing data, for which libjpeg would make up pixels.
class JpegErrors : public jpeg_error_mgr {
 public:
  JpegErrors() {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr codec) { std::longjmp(static_cast<JpegErrors*>(codec->err)->back_, 1); };
    emit_message = [](j_common_ptr codec, int level) {
      if (level < 0) codec->err->error_exit(codec);
    };
  }

  // A failure jumps out of `calls`, so they must make no object that has a destructor.
  template <class Calls>
  bool attempt(const Calls& calls) {
    if (setjmp(back_) != 0) return false;
    calls();
    return true;
  }

 private:
  std::jmp_buf back_;
};

struct JpegWriter : jpeg_compress_struct {
  JpegErrors errors;
  unsigned char* file = nullptr;
  unsigned long fileSize = 0;

  JpegWriter() : jpeg_compress_struct{} { err = &errors; }
  JpegWriter(const JpegWriter&) = delete;
  ~JpegWriter() {
    if (file) dest->term_destination(this);  // after a failure only this tells where the buffer has moved to
    std::free(file);
    jpeg_destroy_compress(this);
  }
};

struct JpegReader : jpeg_decompress_struct {
  JpegErrors errors;

  JpegReader() : jpeg_decompress_struct{} { err = &errors; }
  JpegReader(const JpegReader&) = delete;
  ~JpegReader() { jpeg_destroy_decompress(this); }
};

std::optional<Picture> pictureOfJpeg(std::span<const Byte> file) {
  JpegReader jpeg;
  const bool hasHead = jpeg.errors.attempt([&] {
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_read_header(&jpeg, TRUE);
  });
  if (!hasHead || !isPictureSize(jpeg.image_width, jpeg.image_height)) return std::nullopt;

  const bool isGrey = jpeg.jpeg_color_space == JCS_GRAYSCALE;
  jpeg.out_color_space = isGrey ? JCS_GRAYSCALE : JCS_RGB;
  auto picture = blackPicture(static_cast<int>(jpeg.image_width), static_cast<int>(jpeg.image_height), isGrey ? 1 : 3);
  const bool hasRows = jpeg.errors.attempt([&] {
    jpeg_start_decompress(&jpeg);
    while (jpeg.output_scanline < jpeg.output_height) {
      JSAMPROW row = &picture.pixels[jpeg.output_scanline * rowBytes(picture)];
      jpeg_read_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_decompress(&jpeg);
  });
  if (!hasRows) return std::nullopt;
  return picture;
}

bool isReadable(const BmpInfo& info) {
  constexpr std::array kDepths{1, 4, 8, 16, 24, 32};
  return info.size >= std::int64_t{sizeof info} && info.planes == 1 && info.compression == 0 &&
         std::ranges::count(kDepths, +info.bits) == 1 && info.colours <= 256;
}

// Nothing for a number that the palette doesn't have.
std::optional<Colour> bmpPixel(const Byte* row, std::size_t x, int bits, std::span<const Colour> palette) {
  const Byte* pixel = row + x * bits / 8;
  if (bits >= 24) return Colour{pixel[2], pixel[1], pixel[0]};
  if (bits == 16) {
    const auto fiveBits = [word = pixel[0] | pixel[1] << 8](int at) { return Byte((word >> at & 31) * 255 / 31); };
    return Colour{fiveBits(10), fiveBits(5), fiveBits(0)};
  }
  const std::size_t number = *pixel >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);  // leftmost in the high bits
  if (number >= palette.size()) return std::nullopt;
  return palette[number];
}

std::optional<Picture> pictureOfBmp(std::span<const Byte> file, const BmpHead& head) {
  const BmpInfo& info = head.info;
  const std::int64_t toldHeight = static_cast<std::int32_t>(info.height), height = std::abs(toldHeight);
  if (!isReadable(info) || !isPictureSize(info.width, height)) return std::nullopt;
  if (head.paletteAt() + info.paletteBytes() > head.pixelsAt) return std::nullopt;
  if (head.pixelsAt + info.rowBytes() * height > std::ssize(file)) return std::nullopt;

  std::vector<Colour> palette;
  for (auto at = head.paletteAt(); at < head.paletteAt() + info.paletteBytes(); at += 4)
    palette.push_back({file[at + 2], file[at + 1], file[at]});
  const int bits = info.bits;
  const bool isGrey = bits <= 8 && std::ranges::all_of(palette, [](Colour c) { return c[0] == c[1] && c[1] == c[2]; });

  auto picture = blackPicture(static_cast<int>(info.width), static_cast<int>(height), isGrey ? 1 : 3);
  auto out = picture.pixels.begin();
  for (int y = 0; y < picture.height; ++y) {
    const Byte* row = &file[head.pixelsAt + info.rowBytes() * (toldHeight < 0 ? y : height - 1 - y)];
    for (int x = 0; x < picture.width; ++x) {
      const auto colour = bmpPixel(row, x, bits, palette);
      if (!colour) return std::nullopt;
      out = std::copy_n(colour->begin(), picture.channels, out);
    }
  }
  return picture;
}

}  // namespace

std::optional<Picture> Picture::grey(int width, int height, std::span<const Byte> plane) {
  if (!fills(plane, width, height)) return std::nullopt;
  plane = plane.first(pixelCount(width, height));
  return Picture{width, height, 1, {plane.begin(), plane.end()}};
}

std::optional<Picture> Picture::colour(int width, int height, std::span<const Byte> red, std::span<const Byte> green,
                                       std::span<const Byte> blue) {
  if (!fills(red, width, height) || !fills(green, width, height) || !fills(blue, width, height)) return std::nullopt;
  auto picture = blackPicture(width, height, 3);
  Byte* out = picture.pixels.data();
  for (std::size_t i = 0; i < pixelCount(width, height); ++i) *out++ = red[i], *out++ = green[i], *out++ = blue[i];
  return picture;
}

std::optional<std::string> jpegOf(const Picture& picture, int quality) {
  if (!isWhole(picture)) return std::nullopt;
  JpegWriter jpeg;
  const bool written = jpeg.errors.attempt([&] {
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, &jpeg.file, &jpeg.fileSize);
    jpeg.image_width = picture.width;
    jpeg.image_height = picture.height;
    jpeg.input_components = picture.channels;
    jpeg.in_color_space = picture.channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
      auto row = const_cast<JSAMPROW>(&picture.pixels[jpeg.next_scanline * rowBytes(picture)]);  // only read
      jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
  });
  if (!written) return std::nullopt;
  return std::string(textOf({jpeg.file, jpeg.fileSize}));
}

std::string bmpOf(const Picture& picture) {
  if (!isWhole(picture)) return {};
  BmpHead head;
  head.info.width = picture.width;
  head.info.height = picture.height;
  head.info.bits = 8 * picture.channels;
  head.info.pixelBytes = head.info.rowBytes() * picture.height;
  head.pixelsAt = head.paletteAt() + head.info.paletteBytes();
  head.fileSize = head.pixelsAt + head.info.pixelBytes;

  std::string file(textOf(bytesOf(head)));
  file.reserve(head.fileSize);
  if (picture.channels == 1)
    for (int level = 0; level < 256; ++level) file.append(3, static_cast<char>(level)).push_back(0);
  for (int y = picture.height - 1; y >= 0; --y) {
    const std::size_t start = file.size();
    file += textOf(std::span(picture.pixels).subspan(y * rowBytes(picture), rowBytes(picture)));
    if (picture.channels == 3)
      for (std::size_t red = start; red < file.size(); red += 3) std::swap(file[red], file[red + 2]);
    file.resize(start + head.info.rowBytes());
  }
  return file;
}

std::optional<Picture> pictureOf(std::span<const Byte> file) {
  if (textOf(file).starts_with("\xFF\xD8")) return pictureOfJpeg(file);
  if (const auto head = leadingHead<BmpHead>(file); head && head->mark == BmpHead::kMark)
    return pictureOfBmp(file, *head);
  return std::nullopt;
}
