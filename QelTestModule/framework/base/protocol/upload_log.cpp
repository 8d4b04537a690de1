#include "QelTestModule/framework/base/protocol/upload_log.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/disk_room.h"
#include "platform/files.h"
#include "platform/text.h"

namespace {

std::string hexadecimal(std::span<const Byte> bytes, char separator) {
  constexpr std::size_t kRow = 16;
  std::string text;
  text.reserve(bytes.size() * 3 + bytes.size() / kRow * 2);
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    if (i > 0 && i % kRow == 0) text += "\r\n";
    text += "0123456789ABCDEF"[bytes[i] >> 4];
    text += "0123456789ABCDEF"[bytes[i] & 0xF];
    text += separator;
  }
  return text;
}

}  // namespace

void UploadLog::SetImageUploadTime(std::time_t time) {
  setTime(UploadTime::Images, time);
  if (uploads_.imageTimeEndsCallersFolder) callersFolder_.clear();
  if (uploads_.imageTimeEmptiesShelves) shelves_.clear();
}

void UploadLog::SetLogUploadTime(std::time_t time) {
  setTime(UploadTime::Logs, time);
  if (uploads_.logTimeEndsCallersFolder) callersFolder_.clear();
}

void UploadLog::InitImageUploadPath() {
  for (auto& [which, shelved] : shelves_) shelved.folder.clear();
}

void UploadLog::InitImageUploadFile() {
  for (auto& [which, shelved] : shelves_) shelved.files.clear();
}

const UploadLog::Shelved& UploadLog::shelf(Shelf which) const {
  static const Shelved kEmpty;
  const auto found = shelves_.find(which);
  return found == shelves_.end() ? kEmpty : found->second;
}

std::time_t UploadLog::toldTime(UploadTime which) const {
  const auto found = times_.find(which);
  return found == times_.end() ? 0 : found->second;
}

int UploadLog::received(const AnswerFrame& answer) {
  arrival_ = answer.arrival;
  told_.clear();
  bool isUpload = false;
  for (const UploadRow& row : uploads_.rows) {
    if (!row.serves(answer)) continue;
    if (row.run) row.run(*this, row, answer);
    isUpload = true;
  }
  return isUpload ? logUpload(answer) : DeviceLog::received(answer);
}

int UploadLog::logUpload(const AnswerFrame& answer) {
  constexpr std::size_t kHead = 512;
  return logReceived(answer.bytes.first(std::min(answer.bytes.size(), kHead)));
}

std::string UploadLog::save(const UploadRow& row, const Upload& upload) {
  return save(row, upload, row.file(timeOf(row), model(), upload.note));
}

std::string UploadLog::save(const UploadRow& row, const Upload& upload, const std::string& file) {
  if (const auto reason = whyNotSaved(row, upload); !reason.empty()) {
    tell(row, reason);
    return {};
  }
  rememberFolder(row);
  std::string path = folderOf(row) + "/" + file;
  if (!writes_ || !write(path, upload.parts)) return {};
  if (uploads_.listsFiles && row.kind.list != Shelf::None) shelf(row.kind.list).files.push_back(path);
  tell(row, std::string(row.what) + path);
  return path;
}

std::string UploadLog::whyNotSaved(const UploadRow& row, const Upload& upload) const {
  if (upload.image == 'N') return "[이미지 없음]";
  if (upload.image == 'O') return "[이미지 OverWrite]";
  if (upload.image != 'Y') return "[이미지 기타]";
  const Byte mode = row.keep == Keep::NoteImages ? noteMode_ : serialMode_;
  if (row.keep != Keep::Always && mode != 2 && !(mode == 1 && upload.flagged))
    return formatted("이미지 저장 안함: %d", int{mode});
  const bool empty = std::ranges::all_of(upload.parts, [](const auto& part) { return part.empty(); });
  return upload.parts.empty() || (empty && !row.kind.emptyFile) ? "No data" : "";
}

void UploadLog::saveDump(const UploadRow& row, std::span<const Byte> dump, DumpName file) {
  if (dump.empty() && !uploads_.emptyDumps) return;
  const std::string path = folderOf(row) + "/" + file(timeOf(row), dumpType_, dumps_++);
  if (dumpType_ == 0) write(path, dump);
  if (dumpType_ == 1 || dumpType_ == 2) write(path, bytesOf(hexadecimal(dump, dumpType_ == 1 ? ' ' : ',')));
}

void UploadLog::makeFolder(const UploadRow& row) const {
  std::error_code toldWithEachFile;
  std::filesystem::create_directories(folderOf(row), toldWithEachFile);
}

void UploadLog::rememberFolder(const UploadRow& row) {
  for (const Shelf which : {row.kind.folder, row.kind.alsoFolder})
    if (which != Shelf::None) shelf(which).folder = folderOf(row);
}

std::time_t UploadLog::timeOf(const UploadRow& row) const {
  const std::time_t told = toldTime(row.kind.time);
  return told ? told : arrival_;
}

std::string UploadLog::folderOf(const UploadRow& row) const {
  if (row.kind.callersFolder && !callersFolder_.empty()) return callersFolder_;
  return row.folder(timeOf(row), model(), unit());
}

bool UploadLog::write(const std::string& path, std::span<const std::span<const Byte>> parts) {
  const std::string unfinished = path + ".part";
  const auto folder = std::filesystem::path(path).parent_path();
  std::size_t size = 0;
  for (const auto& part : parts) size += part.size();
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  if (!error && !leavesFree(kKeptFromLogs, folder, size)) error = std::make_error_code(std::errc::no_space_on_device);
  Descriptor file(error ? -1 : ::open(unfinished.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0640));
  const bool whole =
      file && std::ranges::all_of(parts, [&](const auto& part) { return writeWhole(file.get(), textOf(part)); });
  if (whole && ::rename(unfinished.c_str(), path.c_str()) == 0) return true;
  if (!error) error.assign(errno, std::generic_category());
  if (file) ::unlink(unfinished.c_str());
  file.close();  // on a full disk the log needs its room
  CTmDataModel::GetInstance()->log.Log("UPLOAD: %s was not written: %s", path, error.message());
  return false;
}

// One answer may fill several files; what holds for all is told once.
void UploadLog::tell(const UploadRow& row, const std::string& text) {
  if (row.title.empty() || text == told_) return;
  CTmDataModel::GetInstance()->log.Log("%s: %s", row.title, text);
  told_ = text;
}
