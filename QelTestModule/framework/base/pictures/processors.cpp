#include "QelTestModule/framework/base/pictures/processors.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numbers>
#include <vector>

namespace {

using Source = C32BitImageProcessor::Source;
using Target = C32BitImageProcessor::Target;

constexpr int kHighestAmount = 10;

int cut(double position) { return static_cast<int>(position); }

// Sides that no int holds, or that are no numbers, give the empty size.
PixelSize sizeOf(double width, double height) {
  const auto fits = [](double side) { return side >= 0 && side <= INT_MAX; };
  return fits(width) && fits(height) ? PixelSize{cut(width), cut(height)} : PixelSize{};
}

// `visit(x, y, pixel)`
template <class Visit>
void forEachPixel(Target target, Visit visit) {
  for (int y = 0; y < target.size.height; ++y)
    for (int x = 0; x < target.size.width; ++x) visit(x, y, target.at(x, y));
}

// The position lies less than a pixel before the first row and column, and not behind the last.
RGBX sample(Source source, double x, double y, bool weighted) {
  const int column = cut(x), row = cut(y);
  const RGBX here = source.at(column, row);
  if (!weighted || x < 0 || y < 0) return here;
  const RGBX right = source.at(std::min(column + 1, source.size.width - 1), row);
  const RGBX below = source.at(column, std::min(row + 1, source.size.height - 1));
  // The mean of the two linear interpolations. Reckoned from differences, an even area keeps its level exactly.
  const auto mixed = [&](Byte RGBX::* channel) {
    const int level = here.*channel;
    return static_cast<Byte>(level +
                             ((x - column) * (right.*channel - level) + (y - row) * (below.*channel - level)) / 2);
  };
  return {mixed(&RGBX::blue), mixed(&RGBX::green), mixed(&RGBX::red)};
}

class WeightedMean {
 public:
  void add(RGBX pixel, int weight) {
    blue_ += pixel.blue * weight, green_ += pixel.green * weight, red_ += pixel.red * weight;
    weights_ += weight;
  }
  RGBX pixel() const { return {level(blue_), level(green_), level(red_)}; }

 private:
  Byte level(std::int64_t sum) const { return static_cast<Byte>(std::clamp<std::int64_t>(sum / weights_, 0, 255)); }

  std::int64_t blue_ = 0, green_ = 0, red_ = 0, weights_ = 0;
};

// The weights of 3 x 3 pixels.
struct Kernel {
  int centre, edge, corner;
};

// Neighbours outside the picture are left out, and so are their weights.
RGBX meanAround(Source source, int x, int y, Kernel kernel) {
  WeightedMean mean;
  for (int row = std::max(y - 1, 0); row <= std::min(y + 1, source.size.height - 1); ++row)
    for (int column = std::max(x - 1, 0); column <= std::min(x + 1, source.size.width - 1); ++column) {
      const int steps = (column != x) + (row != y);
      mean.add(source.at(column, row), steps == 0 ? kernel.centre : steps == 1 ? kernel.edge : kernel.corner);
    }
  return mean.pixel();
}

// Column (or row) i of a shrunk picture is the mean of those from borders[i] up to, but without, borders[i + 1].
std::vector<int> blockBorders(int targetSide, int sourceSide, double step) {
  std::vector<int> borders{0};
  for (int i = 0; i < targetSide; ++i) borders.push_back(std::min(sourceSide, cut((i + 0.5) * step) + 2));
  return borders;
}

void shrink(Source source, Target target, double step) {
  const auto columns = blockBorders(target.size.width, source.size.width, step);
  const auto rows = blockBorders(target.size.height, source.size.height, step);
  forEachPixel(target, [&](int x, int y, RGBX& pixel) {
    if (columns[x] == columns[x + 1] || rows[y] == rows[y + 1]) return;
    WeightedMean mean;
    for (int row = rows[y]; row < rows[y + 1]; ++row)
      for (int column = columns[x]; column < columns[x + 1]; ++column) mean.add(source.at(column, row), 1);
    pixel = mean.pixel();
  });
}

// How far a shear moves the line at `place` of `side`: a positive one grows from 0, a negative one shrinks to it.
double shearOffset(double shear, int place, int side) {
  return std::abs(shear) * (shear > 0 ? place : side - place) / side;
}

}  // namespace

bool C32BitImageProcessor::ProcessBits(Source source, Target target) const {
  if (source.pixels.size() < target.pixels.size()) return false;
  std::copy_n(source.pixels.begin(), target.pixels.size(), target.pixels.begin());
  return true;
}

CImageRotator::CImageRotator(int degrees, bool weighted) : weighted_(weighted) {
  const double radians = (degrees % 360 + 360) % 360 * std::numbers::pi / 180;
  cos_ = std::cos(radians), sin_ = std::sin(radians);
  // With the 6e-17 that is left of a right angle's cosine, whole positions would be cut to their neighbours.
  if (degrees % 90 == 0) cos_ = std::round(cos_), sin_ = std::round(sin_);
}

PixelSize CImageRotator::CalcOutputSize(PixelSize input) const {
  if (!turns() || input.count() == 0) return input;
  const double cos = std::abs(cos_), sin = std::abs(sin_);
  const int x = input.width / 2, y = input.height / 2;  // a corner, seen from the centre
  return {2 * (cut(x * cos + y * sin) + 1), 2 * (cut(x * sin + y * cos) + 1)};
}

bool CImageRotator::ProcessBits(Source source, Target target) const {
  if (!turns()) return C32BitImageProcessor::ProcessBits(source, target);
  const auto centre = [](int side) { return (side + 1) / 2; };
  const int centreX = centre(source.size.width), centreY = centre(source.size.height);
  forEachPixel(target, [&](int column, int row, RGBX& pixel) {
    const int x = column + 1 - centre(target.size.width), y = row - centre(target.size.height);
    const double fromX = x * cos_ + y * sin_, fromY = y * cos_ - x * sin_;
    const int fromColumn = centreX + cut(fromX), fromRow = centreY + cut(fromY);  // cut toward the centre
    if (fromColumn < 0 || fromColumn > source.size.width - 2 || fromRow < 0 || fromRow > source.size.height - 2) return;
    pixel = weighted_ ? sample(source, centreX + fromX, centreY + fromY, true) : source.at(fromColumn, fromRow);
  });
  return true;
}

CImageShearer::CImageShearer(int horizontal, int vertical, bool weighted)
    : horizontal_(horizontal), vertical_(vertical), weighted_(weighted) {}

PixelSize CImageShearer::CalcOutputSize(PixelSize input) const {
  return sizeOf(input.width + std::abs(horizontal_), input.height + std::abs(vertical_));
}

bool CImageShearer::ProcessBits(Source source, Target target) const {
  forEachPixel(target, [&](int column, int row, RGBX& pixel) {
    const double x = column - shearOffset(-horizontal_, row, target.size.height);
    const double y = row - shearOffset(vertical_, column, target.size.width);
    if (x > -1 && x < source.size.width && y > -1 && y < source.size.height) pixel = sample(source, x, y, weighted_);
  });
  return true;
}

PixelSize CImageResizer::CalcOutputSize(PixelSize input) const {
  return sizeOf(input.width * factor_, input.height * factor_);
}

bool CImageResizer::ProcessBits(Source source, Target target) const {
  if (factor_ == 1) return C32BitImageProcessor::ProcessBits(source, target);
  if (!(factor_ > 0)) return false;
  if (factor_ < 1)
    shrink(source, target, 1 / factor_);
  else
    forEachPixel(target, [&](int x, int y, RGBX& pixel) { pixel = sample(source, x / factor_, y / factor_, true); });
  return true;
}

bool CImageFlipper::ProcessBits(Source source, Target target) const {
  forEachPixel(target, [&](int x, int y, RGBX& pixel) {
    pixel = source.at(horizontally_ ? source.size.width - 1 - x : x, vertically_ ? source.size.height - 1 - y : y);
  });
  return true;
}

CImageBlurrer::CImageBlurrer(int amount) : amount_(std::clamp(amount, 0, kHighestAmount)) {}

bool CImageBlurrer::ProcessBits(Source source, Target target) const {
  if (amount_ == 0) return C32BitImageProcessor::ProcessBits(source, target);
  const Kernel kernel{.centre = 55 - 5 * amount_, .edge = 1, .corner = 1};
  forEachPixel(target, [&](int x, int y, RGBX& pixel) { pixel = meanAround(source, x, y, kernel); });
  return true;
}

CImageSharpener::CImageSharpener(int amount) : amount_(std::clamp(amount, 0, kHighestAmount)) {}

bool CImageSharpener::ProcessBits(Source source, Target target) const {
  if (amount_ == 0) return C32BitImageProcessor::ProcessBits(source, target);
  // Twice the centre, less a mean of its neighbours in which an edge counts `edge` times as much as a corner.
  const int edge = 51 - 5 * amount_;
  const Kernel kernel{.centre = 2 * 4 * (edge + 1), .edge = -edge, .corner = -1};
  forEachPixel(target, [&](int x, int y, RGBX& pixel) {
    const bool isInner = x > 0 && y > 0 && x < source.size.width - 1 && y < source.size.height - 1;
    pixel = isInner ? meanAround(source, x, y, kernel) : source.at(x, y);
  });
  return true;
}

bool CImageGrayer::ProcessBits(Source source, Target target) const {
  std::ranges::transform(source.pixels, target.pixels.begin(), [](RGBX pixel) {
    return greyPixel(static_cast<Byte>((6 * pixel.green + 3 * pixel.red + pixel.blue) / 10));
  });
  return true;
}

bool CImageNegator::ProcessBits(Source source, Target target) const {
  std::ranges::transform(source.pixels, target.pixels.begin(), [](RGBX pixel) {
    return RGBX{Byte(255 - pixel.blue), Byte(255 - pixel.green), Byte(255 - pixel.red)};
  });
  return true;
}

bool CColorReplacer::ProcessBits(Source source, Target target) const {
  std::ranges::transform(source.pixels, target.pixels.begin(), [this](RGBX pixel) {
    return RGBX{pixel.blue, pixel.green, pixel.red} == find_ ? put_ : pixel;
  });
  return true;
}
