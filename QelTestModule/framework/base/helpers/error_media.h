// Finds the picture of the part that has failed, and the picture or film that shows what to do about it. The file
// "ImageMap.cfg" of a media folder names them, one in each line:
//
//   <option name="E001-1" value="part01.bmp"/>
//
// Whatever is missing, the answer is the path of a picture which says that there is none.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

// A text of the installation's settings. False, and `text` stays, when there is none or it is longer than 259 bytes.
bool ReadRegistryString(std::string_view keyPath, std::string_view name, std::string& text);

// The value of the first whole entry for a key, in any case of letters; empty without one.
std::string ReadOptionValue(const std::filesystem::path& mapFile, std::string_view key);

class CErrorPartMedia {
 public:
  using Path = std::filesystem::path;

  // The picture for "none" lies in `base`, without one below the program that the setting "ExeInfo" names. The media
  // folder becomes first/second/third, not below `base`, and only when none of the four is empty.
  void SetMediaPath(std::string_view base, std::string_view first, std::string_view second, std::string_view third);

  Path GetErrorPartMedia(std::string_view key) const { return GetMediaPath(std::string(key) + "-1"); }
  Path GetErrorRecoveryMedia(std::string_view key) const { return GetMediaPath(std::string(key) + "-2"); }

 protected:
  Path GetMediaPath(std::string_view key) const;

 private:
  Path mediaFolder_, noImage_;
};
