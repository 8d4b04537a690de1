// Made-up files for the tests and the gallery: the bytes of each.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

#include "platform/testing/program.h"

namespace samples {

inline std::filesystem::path installation() { return Program::folder() / "../sample-config"; }  // has the Config folder

inline void put16(std::string& bytes, std::size_t place, int value) {
  bytes[place] = static_cast<char>(value), bytes[place + 1] = static_cast<char>(value >> 8);
}

// The shortest whole dump of sensors, with a value for each even place in it.
inline std::string sensorDump(const std::function<int(int place)>& valueAt) {
  std::string dump(67'072, '\0');
  for (int place = 0; place < std::ssize(dump); place += 2) put16(dump, place, valueAt(place));
  return dump;
}

// A ".gbc" file with one image.
inline std::string noteImage(int width, int height, const std::function<int(int x, int y)>& greyAt) {
  std::string file(131'072, '\0');
  put16(file, 304, width), put16(file, 306, height), put16(file, 308, 1);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) file += static_cast<char>(greyAt(x, y));
  return file;
}

// Five frames of 32 x 32 pixels in 500 ms, each lighter than the one before.
inline std::string film() {
  std::string file = "YUV4MPEG2 W32 H32 F10:1 Ip A1:1 C420jpeg\n";
  for (int frame = 0; frame < 5; ++frame)
    file += "FRAME\n" + std::string(1024, static_cast<char>(60 + 20 * frame)) + std::string(256, '\xA0') +
            std::string(256, '\x70');
  return file;
}

// A tenth of a second of silence.
inline std::string sound() {
  using namespace std::string_literals;
  return "RIFF\x44\x03\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1F\0\0\x40\x1F\0\0\x01\0\x08\0data\x20\x03\0\0"s +
         std::string(800, '\x80');
}

}  // namespace samples
