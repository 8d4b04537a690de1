#include "QelTestModule/framework/base/protocol/comm_log.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/disk_room.h"

IQelUsbLog::~IQelUsbLog() = default;
IQelSerialLog::~IQelSerialLog() = default;

int CLogSaveCtrl::StartUp(std::string_view model, std::string_view folder, std::uint32_t days,
                          std::string_view backupFolder, std::uint32_t backupDays, int sealed) noexcept try {
  model_ = model;
  folder_ = folder;
  log_.emplace(RecordLog::Rules{.set = model_,
                                .folder = folder,
                                .daysKept = static_cast<int>(days),
                                .sealed = sealed != 0,
                                .backupFolder = backupFolder,
                                .backupDays = static_cast<int>(backupDays)});
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  return !error && ::access(std::string(folder).c_str(), W_OK) == 0 ? 0 : -1;
} catch (...) {
  return -1;
}

int CLogSaveCtrl::SetType(std::string_view model, char kind, std::string_view file, char, std::string_view tag,
                          std::string_view extension, int) noexcept try {
  if (!log_ || model != model_) return -1;
  log_->define({kind, std::string(file), std::string(tag), std::string(extension)});
  return 0;
} catch (...) {
  return -1;
}

int CLogSaveCtrl::TraceLog(std::string_view model, std::string_view transfer, std::string_view direction,
                           const Byte* frame, int count, int headSize, char kind, std::string_view name) noexcept try {
  if (!log_ || model != model_ || count < 0 || (!frame && count > 0)) return -1;
  const std::span bytes(frame, static_cast<std::size_t>(count));
  const auto head = static_cast<std::size_t>(std::max(headSize, 0));
  const bool isWritten = log_->write({kind, transfer, direction, bytes, head, name});
  if (!isWritten && !log_->defines(kind)) return -1;
  if (!std::exchange(isRefused_, !isWritten) && !isWritten) tellRefusal(bytes.size());
  return isWritten ? 0 : -1;
} catch (...) {
  return -1;
}

// The toolkit log still has room when this one has none left.
void CLogSaveCtrl::tellRefusal(std::size_t size) const {
  std::error_code error;
  std::filesystem::create_directories(folder_, error);
  if (!error && !leavesFree(kKeptFromLogs, folder_, size)) error = std::make_error_code(std::errc::no_space_on_device);
  CTmDataModel::GetInstance()->log.Log("%s: no frames can be written below %s: %s", model_, folder_,
                                       error ? error.message() : "the disk refuses them");
}

int CLogSaveCtrl::CleanUp(std::string_view model) noexcept {
  if (!log_ || model != model_) return -1;
  log_.reset();
  return 0;
}
