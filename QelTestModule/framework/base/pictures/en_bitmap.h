// The toolkit's general bitmap: it loads BMP, icon, JPEG and GIF files, and turns, sharpens or scales itself.
//
//   CEnBitmap picture;
//   const bool good = picture.CopyImage(note.bitmap()) && picture.RotateImage(90) && picture.SharpenImage(5);
//
// An operation that fails leaves the bitmap as it was.
#pragma once

#include <filesystem>
#include <span>
#include <vector>

#include "QelTestModule/framework/base/pictures/bitmap.h"
#include "QelTestModule/framework/base/pictures/processors.h"

class CEnBitmap {
 public:
  static constexpr ColourValue kNoColour = 0xFFFFFFFF;

  // The background shows wherever a step has no pixel to put.
  explicit CEnBitmap(ColourValue background = 0xFFFFFF) : background_(background) {}

  // Transparent pixels get the colour, without one the background. Fails while the object holds a bitmap.
  bool LoadImageW(const std::filesystem::path& file, ColourValue colour = kNoColour);
  bool CopyImage(const Bitmap& source);  // takes the place of the one that is held

  // The path must have ".bmp", ".ico", ".jpg", ".jpeg" or ".gif" in it, but the content tells which of them it is.
  // Without a colour transparent pixels are black. Empty for a file that is damaged or of another kind.
  static Bitmap LoadImageFile(const std::filesystem::path& file, ColourValue colour = kNoColour);
  static Bitmap LoadFromBuffer(std::span<const Byte> file, ColourValue colour = kNoColour);

  // Runs the steps in their order: all of them take effect, or none.
  bool ProcessImage(const std::vector<const C32BitImageProcessor*>& chain);
  bool ProcessImage(const C32BitImageProcessor& step) { return ProcessImage({&step}); }

  bool RotateImage(int degrees, bool weighted = false) { return ProcessImage(CImageRotator(degrees, weighted)); }
  bool ShearImage(int horizontal, int vertical, bool weighted = false) {
    return ProcessImage(CImageShearer(horizontal, vertical, weighted));
  }
  bool ResizeImage(double factor) { return ProcessImage(CImageResizer(factor)); }
  bool FlipImage(bool horizontally, bool vertically) { return ProcessImage(CImageFlipper(horizontally, vertically)); }
  bool BlurImage(int amount) { return ProcessImage(CImageBlurrer(amount)); }
  bool SharpenImage(int amount) { return ProcessImage(CImageSharpener(amount)); }
  bool GrayImage() { return ProcessImage(CImageGrayer()); }
  bool NegateImage() { return ProcessImage(CImageNegator()); }
  bool ReplaceColor(ColourValue find, ColourValue put) { return ProcessImage(CColorReplacer(find, put)); }

  const Bitmap& bitmap() const { return bitmap_; }

 protected:
  enum class FileType { Bmp, Icon, Jpeg, Gif, Unknown };
  static FileType GetFileType(const std::filesystem::path& file);

 private:
  ColourValue background_;
  Bitmap bitmap_;
};
