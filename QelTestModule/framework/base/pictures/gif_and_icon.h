// The two kinds of picture file that have transparent pixels. A file that is damaged or cut off gives an empty bitmap.
#pragma once

#include <span>

#include "QelTestModule/framework/base/pictures/bitmap.h"

bool isGif(std::span<const Byte> file);
Bitmap bitmapOfGif(std::span<const Byte> file, RGBX transparent);  // its first frame

bool isIcon(std::span<const Byte> file);
Bitmap bitmapOfIcon(std::span<const Byte> file, RGBX transparent);  // its largest bitmap
