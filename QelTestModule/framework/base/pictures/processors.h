// The steps that `CEnBitmap` runs over its pixels. A program adds one by deriving from `C32BitImageProcessor`.
//
// Positions are cut toward zero, never rounded: -0.2 is column 0. A step that is `weighted` mixes the pixel at a
// position with its right and lower neighbours.
#pragma once

#include <cstddef>
#include <span>

#include "QelTestModule/framework/base/pictures/bitmap.h"

struct PixelSize {
  int width = 0, height = 0;

  std::size_t count() const { return static_cast<std::size_t>(width) * height; }
};

// Borrowed pixels: size.width x size.height of them, the top row first.
template <class Pixel>
struct PixelSpan {
  std::span<Pixel> pixels;
  PixelSize size;

  Pixel& at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * size.width + x]; }
};

// By itself it copies.
class C32BitImageProcessor {
 public:
  using Source = PixelSpan<const RGBX>;
  using Target = PixelSpan<RGBX>;

  virtual ~C32BitImageProcessor() = default;

  // A size that no picture may have (`isPictureSize`) fails the chain.
  virtual PixelSize CalcOutputSize(PixelSize input) const { return input; }
  // The target has that size and is filled with the background. False fails the chain.
  virtual bool ProcessBits(Source source, Target target) const;
};

// Clockwise, about the centre. The output grows to hold the corners; the last row and column of the source are lost.
class CImageRotator final : public C32BitImageProcessor {
 public:
  CImageRotator(int degrees, bool weighted);
  PixelSize CalcOutputSize(PixelSize input) const override;
  bool ProcessBits(Source source, Target target) const override;

 private:
  bool turns() const { return cos_ != 1; }

  double cos_, sin_;
  bool weighted_;
};

// By so many pixels: a positive `horizontal` moves the top row right, a positive `vertical` the last column down.
class CImageShearer final : public C32BitImageProcessor {
 public:
  CImageShearer(int horizontal, int vertical, bool weighted);
  PixelSize CalcOutputSize(PixelSize input) const override;
  bool ProcessBits(Source source, Target target) const override;

 private:
  double horizontal_, vertical_;
  bool weighted_;
};

// Enlarges with weighted samples, shrinks to the means of blocks.
class CImageResizer final : public C32BitImageProcessor {
 public:
  explicit CImageResizer(double factor) : factor_(factor) {}
  PixelSize CalcOutputSize(PixelSize input) const override;
  bool ProcessBits(Source source, Target target) const override;

 private:
  double factor_;
};

class CImageFlipper final : public C32BitImageProcessor {
 public:
  CImageFlipper(bool horizontally, bool vertically) : horizontally_(horizontally), vertically_(vertically) {}
  bool ProcessBits(Source source, Target target) const override;

 private:
  bool horizontally_, vertically_;
};

// The amount of these two runs from 0, no change, to 10; any other counts as the nearer end.
class CImageBlurrer final : public C32BitImageProcessor {
 public:
  explicit CImageBlurrer(int amount);
  bool ProcessBits(Source source, Target target) const override;

 private:
  int amount_;
};

class CImageSharpener final : public C32BitImageProcessor {
 public:
  explicit CImageSharpener(int amount);
  bool ProcessBits(Source source, Target target) const override;  // the outermost pixels stay as they are

 private:
  int amount_;
};

class CImageGrayer final : public C32BitImageProcessor {
 public:
  bool ProcessBits(Source source, Target target) const override;
};

class CImageNegator final : public C32BitImageProcessor {
 public:
  bool ProcessBits(Source source, Target target) const override;
};

class CColorReplacer final : public C32BitImageProcessor {
 public:
  CColorReplacer(ColourValue find, ColourValue put) : find_(pixelOf(find)), put_(pixelOf(put)) {}
  bool ProcessBits(Source source, Target target) const override;

 private:
  RGBX find_, put_;
};
