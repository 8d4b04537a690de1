#include "device-control/recycler/firmware/firmware_files.h"

#include <set>

#include "device-control/support/vorn_trace.h"
#include "platform/files.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kTag = "CMarsk::UpdateFirmware", kFpga = "EPFP";

std::string nameOf(const fs::path& file) { return upperCase(file.stem().string()); }

// An empty file is one whose copy has failed, and some systems leave a hidden companion beside each file. Neither must
// drive out the good one.
std::set<fs::path> filesOf(const fs::path& folder, const FirmwareUnit& unit) {
  const auto prefix = upperCase(unit.prefix), extension = std::string(".").append(unit.extension());
  std::set<fs::path> files;
  std::error_code error, ignored;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    if (sameText(entry->path().extension().string(), extension) && nameOf(*entry).find(prefix) != std::string::npos &&
        !nameOf(*entry).starts_with('.') && entry->is_regular_file(ignored) && entry->file_size(ignored) != 0)
      files.insert(*entry);
  if (error && error != std::errc::no_such_file_or_directory)
    TraceError(kTag, "Could not look for %s in %s: %s", unit.prefix, folder.string(), error.message());
  return files;
}

void deleteFile(const fs::path& file) {
  TraceWarning(kTag, "Delete Bin file(%s)", file.string());
  std::error_code error;
  fs::remove(file, error);
  if (error) TraceError(kTag, "Could not delete %s: %s", file.string(), error.message());
}

}  // namespace

std::string GetFileVersion(const fs::path& file) {
  const auto name = nameOf(file);
  const std::size_t size = name.find(kFpga) != std::string::npos ? 8 : 7;
  return name.size() < size ? "" : name.substr(name.size() - size);
}

std::optional<fs::path> FindFirmwareFile(const fs::path& folder, const FirmwareUnit& unit, DownloadOption option) {
  std::optional<fs::path> best, same;
  for (const auto& file : filesOf(folder, unit)) {
    const auto version = GetFileVersion(file);
    if (!IsValidVersion(version, nameOf(file).starts_with(kFpga)) || (best && GetFileVersion(*best) >= version)) {
      deleteFile(file);
    } else if (option == DownloadOption::Different && sameText(version, unit.version)) {
      same = file;
    } else {
      if (best) deleteFile(*best);
      best = file;
    }
  }
  if (best && same) deleteFile(*same);
  return best;
}

void retireFile(const fs::path& file, const FirmwareUnit& unit, bool deletes) {
  if (deletes) return deleteFile(file);
  const auto renamed = file.parent_path() /
                       formatted("%s_%s%s", file.stem().string(), safeName(unit.version), file.extension().string());
  TraceWarning(kTag, "Rename Bin file(%s -> %s)", file.string(), renamed.string());
  if (const auto error = moveFile(file, renamed))
    TraceError(kTag, "Could not rename %s: %s", file.string(), error.message());
}
