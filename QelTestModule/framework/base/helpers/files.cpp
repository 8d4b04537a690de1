#include "QelTestModule/framework/base/helpers/files.h"

#include <fnmatch.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <system_error>

#include "platform/files.h"
#include "platform/password_cipher.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

fs::path local(const fs::path& given) { return nativePath(given.native()); }

// Without the separator at its end, which would lead into the folder behind a link.
fs::path withoutSeparator(const fs::path& given) {
  const fs::path here = local(given);
  return here.has_filename() ? here : here.parent_path();
}

// Links count as files here: nothing is done through them.
bool isFolder(const fs::directory_entry& entry) {
  std::error_code ignored;
  return fs::is_directory(entry.symlink_status(ignored));
}

std::vector<fs::directory_entry> entriesOf(const fs::path& folder, std::error_code& error) {
  std::vector<fs::directory_entry> entries;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    entries.push_back(*entry);
  std::ranges::sort(entries);
  return entries;
}

// Paths of which a slip would take everything with it.
bool isDangerous(const fs::path& folder) {
  const fs::path plain = (folder / "").lexically_normal().parent_path();  // without a separator at its end
  return folder.empty() || !plain.has_filename() || plain.filename() == "." || plain.filename() == "..";
}

bool isInside(const fs::path& path, const fs::path& folder) {
  std::error_code ignored;
  const auto whole = [&](const fs::path& given) {  // a path of which nothing is there yet would stay relative
    return fs::weakly_canonical(fs::absolute(given, ignored), ignored);
  };
  const fs::path inner = whole(path), outer = whole(folder);
  return std::ranges::mismatch(outer, inner).in1 == outer.end();
}

bool deleteTree(const fs::path& folder, bool withFiles) {
  bool done = true;
  std::error_code error;
  const bool isLink = fs::is_symlink(fs::symlink_status(folder, error));
  if (isLink && !withFiles && !entriesOf(folder, error).empty()) return true;
  for (const auto& entry : isLink ? std::vector<fs::directory_entry>() : entriesOf(folder, error)) {
    if (isFolder(entry))
      done &= deleteTree(entry, withFiles);
    else if (withFiles)
      done &= fs::remove(entry, error);
  }
  fs::remove(folder, error);
  return (done && !error) || !withFiles;
}

// The unfinished one doesn't bear its name: with an ending, that could be another file's, or too long.
bool copyInto(const fs::path& from, const fs::path& to) {
  static std::atomic<int> counter = 0;
  return !copyFile(from, to, to.parent_path() / formatted(".%d-%d.part", ::getpid(), ++counter));
}

template <class Transfer>
bool transferTree(const fs::path& from, const fs::path& to, bool emptied, const Transfer& transfer) {
  if (!CxFile::MakeDirectory(to)) return false;
  std::error_code error;
  const auto entries = entriesOf(from, error);
  bool done = !error || error == std::errc::no_such_file_or_directory;  // nothing there is nothing to do
  for (const auto& entry : entries) {
    const fs::path target = to / entry.path().filename();
    if (!isFolder(entry)) {
      done &= transfer(entry.path(), target);
      continue;
    }
    done &= transferTree(entry, target, emptied, transfer);
    std::error_code notEmpty;
    if (emptied) fs::remove(entry, notEmpty);
  }
  return done;
}

std::string wildcards(const fs::path& pattern) {
  std::string text = pattern.filename();
  if (text == "*.*") return "*";
  for (std::size_t at = 0; (at = text.find('[', at)) != text.npos; at += 3) text.replace(at, 1, "[[]");
  return text;
}

CxFile::Paths found(const fs::path& pattern, bool folders) {
  const fs::path here = local(pattern);
  const std::string names = wildcards(here);
  CxFile::Paths paths;
  std::error_code unreadable;
  for (const auto& entry : entriesOf(here.has_parent_path() ? here.parent_path() : fs::path("."), unreadable))
    if (CxFile::IsDirectory(entry) == folders &&
        ::fnmatch(names.c_str(), entry.path().filename().c_str(), FNM_NOESCAPE | FNM_CASEFOLD) == 0)
      paths.push_back(here.parent_path() / entry.path().filename());
  return paths;
}

CxFile::Paths foundInAll(const CxFile::Paths& folders, bool wantFolders) {
  CxFile::Paths all;
  for (const auto& folder : folders) std::ranges::move(found(folder / "*", wantFolders), std::back_inserter(all));
  return all;
}

bool listNames(const fs::path& folder, bool folders, CxFile::Names& names) {
  names.clear();
  for (const auto& path : found(folder / "*", folders)) names.push_back(path.filename());
  return !names.empty();
}

fs::path rewrite(const fs::path& source, const fs::path& destination, std::string_view password, const char* suffix) {
  const fs::path from = local(source);
  fs::path to = local(destination);
  if (to.empty()) to = from.parent_path() / (from.stem().string() + suffix + from.extension().string());
  const auto content = readFile(from);
  if (!content || replaceFile(to, withPassword(*content, password))) return {};
  return to;
}

}  // namespace

bool CxFile::MakeDirectory(const Path& folder) {
  if (folder.empty()) return false;
  const Path here = local(folder);
  std::error_code error;
  fs::create_directories(here, error);  // its result is false for a folder that exists
  return here.empty() || fs::is_directory(here, error);
}

bool CxFile::DeleteDirectory(const Path& folder) {
  const Path here = withoutSeparator(folder);
  return !isDangerous(here) && !IsFile(here) && deleteTree(here, true);
}

bool CxFile::DeleteEmptyDirectory(const Path& folder) {
  const Path here = withoutSeparator(folder);
  return !isDangerous(here) && !IsFile(here) && deleteTree(here, false);
}

bool CxFile::CopyDirectory(const Path& source, const Path& destination) {
  const Path from = local(source), to = local(destination);
  return !isInside(to, from) && transferTree(from, to, false, copyInto);
}

bool CxFile::MoveDirectory(const Path& source, const Path& destination) {
  const Path from = withoutSeparator(source), to = local(destination);
  return !isDangerous(from) && !isInside(to, from) &&
         transferTree(from, to, true, [](const Path& file, const Path& target) { return !moveFile(file, target); });
}

bool CxFile::IsDirectory(const Path& path) {
  std::error_code ignored;
  return fs::is_directory(local(path), ignored);
}

bool CxFile::IsFile(const Path& path) {
  std::error_code ignored;
  return fs::exists(local(path), ignored) && !IsDirectory(path);
}

std::uintmax_t CxFile::GetFileSize(const Path& file) {
  std::error_code missing;
  const auto size = fs::file_size(local(file), missing);
  return missing ? 0 : size;
}

bool CxFile::GetDirectoryList(const Path& folder, Names& names) { return listNames(folder, true, names); }
bool CxFile::GetFileList(const Path& folder, Names& names) { return listNames(folder, false, names); }
CxFile::Paths CxFile::GetDirectoryList(const Paths& folders) { return foundInAll(folders, true); }
CxFile::Paths CxFile::GetFileList(const Paths& folders) { return foundInAll(folders, false); }
CxFile::Paths CxFile::FindDirectory(const Path& pattern) { return found(pattern, true); }
CxFile::Paths CxFile::FindFile(const Path& pattern) { return found(pattern, false); }

std::string CxFile::GetDirectoryName(const Path& path) { return local(path).parent_path(); }
std::string CxFile::GetFileName(const Path& path) { return local(path).filename(); }
std::string CxFile::GetFileNameWithoutExt(const Path& path) { return local(path).stem(); }

std::string CxFile::GetExtName(const Path& path) {
  const std::string extension = local(path).extension();
  return extension.empty() ? extension : extension.substr(1);
}

CxFile::Path CxFile::EncryptFileW(const Path& source, const Path& destination, std::string_view password) {
  return rewrite(source, destination, password, "_enc");
}

CxFile::Path CxFile::DecryptFileW(const Path& source, const Path& destination, std::string_view password) {
  return rewrite(source, destination, password, "_dec");
}
