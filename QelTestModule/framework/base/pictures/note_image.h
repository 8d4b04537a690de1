// One image out of a file that a bill checker or a sorting module has uploaded; docs/note-images.md has the layouts.
//
//   CBcImage image;
//   if (image.LoadImageW("Ferow_IM_20240305060708_007.gbc", 0)) show(image.bitmap());
//
// Such files travel between sites, so none of their numbers is trusted. A load that fails leaves the object empty.
#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

#include "QelTestModule/framework/base/pictures/bitmap.h"

enum class BC_IMAGE_TYPE { Bcd, Cbc, Gbc, Gbm, Gbs, Sbc, Sjd };

class CBcImage {
 public:
  using Data = std::span<const Byte>;

  // As an index: all images, one below the other. Gbs and sjd files don't know it.
  static constexpr std::uint32_t kAllImages = 0xFFFFFFFF;

  bool LoadImageW(const std::filesystem::path& file, std::uint32_t index);  // the extension tells the type
  bool LoadImageW(const std::filesystem::path& file, BC_IMAGE_TYPE type, std::uint32_t index);
  bool LoadImageW(Data data, std::uint32_t index, BC_IMAGE_TYPE type);
  // Rows from the top, without padding. 8 bits are a grey level, 24 blue, green and red, 32 a pixel as it stands. What
  // 16 bits mean is not known: the first width x height bytes are shown as grey levels.
  bool LoadImageW(std::uint32_t width, std::uint32_t height, std::uint32_t bits, Data pixels);

  bool LoadBcdImage(Data data, std::uint32_t index) { return LoadImageW(data, index, BC_IMAGE_TYPE::Bcd); }
  bool LoadCbcImage(Data data, std::uint32_t index) { return LoadImageW(data, index, BC_IMAGE_TYPE::Cbc); }
  bool LoadGbcImage(Data data, std::uint32_t index) { return LoadImageW(data, index, BC_IMAGE_TYPE::Gbc); }
  bool LoadGbmImage(Data data, std::uint32_t index) { return LoadImageW(data, index, BC_IMAGE_TYPE::Gbm); }
  bool LoadGbsImage(Data data, std::uint32_t index) { return LoadImageW(data, index, BC_IMAGE_TYPE::Gbs); }
  bool LoadSbcImage(Data data, std::uint32_t index) { return LoadImageW(data, index, BC_IMAGE_TYPE::Sbc); }
  bool LoadSjdImage(Data data, std::uint32_t index) { return LoadImageW(data, index, BC_IMAGE_TYPE::Sjd); }

  int GetWidth() const { return bitmap_.width; }
  int GetHeight() const { return bitmap_.height; }
  const Bitmap& bitmap() const { return bitmap_; }

 private:
  bool hold(Bitmap bitmap);

  Bitmap bitmap_;
};
