// Paths, folders and whole files, for all toolkit libraries. Both '\' and '/' part folders. Unless said otherwise the
// result says whether all of it was done.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class CxFile {
 public:
  using Path = std::filesystem::path;
  using Paths = std::vector<Path>;
  using Names = std::vector<std::string>;

  static bool MakeDirectory(const Path& folder);  // with all missing ones above it

  // Delete and move refuse "", "/", "." and "..". Links are removed or moved, never followed.
  static bool DeleteDirectory(const Path& folder);
  // What holds files stays and counts as done: a folder, and also a link to one.
  static bool DeleteEmptyDirectory(const Path& folder);
  // Both refuse a destination inside the source. Copying replaces files, moving doesn't. Moving leaves the source
  // folder itself.
  static bool CopyDirectory(const Path& source, const Path& destination);
  static bool MoveDirectory(const Path& source, const Path& destination);

  static bool IsDirectory(const Path& path);
  static bool IsFile(const Path& path);  // anything there that is no folder
  static bool IsDirectoryExist(const Path& path) { return IsDirectory(path); }
  static bool IsFileExist(const Path& path) { return IsFile(path); }
  static std::uintmax_t GetFileSize(const Path& file);  // 0 when there is none

  // Sorted names; false when there are none.
  static bool GetDirectoryList(const Path& folder, Names& names);
  static bool GetFileList(const Path& folder, Names& names);
  // Whole paths, folder by folder.
  static Paths GetDirectoryList(const Paths& folders);
  static Paths GetFileList(const Paths& folders);
  // The last part of the pattern may hold '*' and '?'; "*.*" means every name.
  static Paths FindDirectory(const Path& pattern);
  static Paths FindFile(const Path& pattern);

  static std::string GetDirectoryName(const Path& path);
  static std::string GetFileName(const Path& path);
  static std::string GetFileNameWithoutExt(const Path& path);
  static std::string GetExtName(const Path& path);  // without its dot

  // For files that sites have long exchanged; weak, see password_cipher.h. Without a destination "report.csv" becomes
  // "report_enc.csv" or "report_dec.csv". The path that was written, empty when nothing was.
  static Path EncryptFileW(const Path& source, const Path& destination, std::string_view password);
  static Path DecryptFileW(const Path& source, const Path& destination, std::string_view password);
};
