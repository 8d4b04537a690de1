// For tests: pictures, and files of them that other people's programs make and read.
#pragma once

#include <cstdlib>
#include <sstream>
#include <stdexcept>
#include <string>

#include "platform/files.h"
#include "platform/picture.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

// `level(x, y, channel)` gives each byte.
template <class Level>
Picture paintedPicture(int width, int height, int channels, Level level) {
  Picture picture{width, height, channels, {}};
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int channel = 0; channel < channels; ++channel)
        picture.pixels.push_back(static_cast<Byte>(level(x, y, channel)));
  return picture;
}

// What a shell command, run in the root, makes of its input.
inline std::string filtered(const TestRoot& root, const std::string& command, std::string_view input) {
  replaceFile(root / "input", input, 0600, Flush::No);
  if (std::system(("cd \"$QEL_ROOT\" && (" + command + ") <input >output 2>errors").c_str()) != 0)
    throw std::runtime_error(command + " failed: " + readFile(root / "errors").value_or(""));
  return readFile(root / "output").value();
}

// PGM or PPM, which those programs read and write.
inline std::string pnmOf(const Picture& picture) {
  return formatted("P%d\n%d %d\n255\n", picture.channels == 1 ? 5 : 6, picture.width, picture.height) +
         std::string(textOf(picture.pixels));
}

inline Picture pictureOfPnm(const std::string& file) {
  std::istringstream head(file);
  std::string kind, highestLevel;
  Picture picture;
  head >> kind >> picture.width >> picture.height >> highestLevel;
  picture.channels = kind == "P5" ? 1 : 3;
  picture.pixels.assign(file.begin() + head.tellg() + 1, file.end());
  return picture;
}
