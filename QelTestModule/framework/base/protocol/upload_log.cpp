#include "QelTestModule/framework/base/protocol/upload_log.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "QelTestModule/framework/base/data_model.h"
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

int UploadLog::received(const AnswerFrame& answer) {
  told_.clear();
  bool isUpload = false;
  for (const UploadRow& row : rows_) {
    if (!row.serves(answer)) continue;
    row.run(*this, row, answer);
    isUpload = true;
  }
  return isUpload ? logUpload(answer) : DeviceLog::received(answer);
}

int UploadLog::logUpload(const AnswerFrame& answer) {
  constexpr std::size_t kHead = 512;
  return logReceived(answer.bytes.first(std::min(answer.bytes.size(), kHead)));
}

void UploadLog::save(const UploadRow& row, const Upload& upload) {
  if (upload.image == 'N') return tell(row, "[이미지 없음]");
  if (upload.image == 'O') return tell(row, "[이미지 OverWrite]");
  if (upload.image != 'Y') return tell(row, "[이미지 기타]");
  const Byte mode = row.keep == Keep::NoteImages ? noteMode_ : serialMode_;
  if (row.keep != Keep::Always && mode != 2 && !(mode == 1 && upload.flagged))
    return tell(row, formatted("이미지 저장 안함: %d", int{mode}));
  const bool isLog = row.code == 'L';
  const bool empty = std::ranges::all_of(upload.parts, [](const auto& part) { return part.empty(); });
  if (empty && !isLog) return tell(row, "No data");

  const std::time_t time = timeOf(row);
  const std::string folder = folderOf(row, time), file = row.file(time, upload.note);
  if (!isLog) lastFolder_ = folder;
  if (file.ends_with(".bcd")) lastNoteFolder_ = folder;
  if (file.ends_with(".gbs") || file.ends_with(".cid")) lastSerialFolder_ = folder;
  const std::string path = folder + "/" + file;
  if (!writes_ || !write(path, upload.parts)) return;
  if (listsFiles_) files_.push_back(path);
  tell(row, std::string(row.what) + path);
}

void UploadLog::saveDump(std::span<const Byte> dump, std::string (*folder)(std::time_t, const std::string& unit),
                         std::string (*file)(std::time_t, Byte type, int number)) {
  const std::time_t time = dumpTime_ ? dumpTime_ : std::time(nullptr);
  const std::string path = (folder_.empty() ? folder(time, unit()) : folder_) + "/" + file(time, dumpType_, dumps_++);
  const std::string text = dumpType_ == 0 ? "" : hexadecimal(dump, dumpType_ == 1 ? ' ' : ',');
  const std::span<const Byte> parts[] = {dumpType_ == 0 ? dump : bytesOf(text)};
  if (dumpType_ <= 2) write(path, parts);
}

bool UploadLog::write(const std::string& path, std::span<const std::span<const Byte>> parts) {
  const std::string unfinished = path + ".part";
  std::error_code error;
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
  const Descriptor file(::open(unfinished.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0640));
  const bool whole =
      file && std::ranges::all_of(parts, [&](const auto& part) { return writeWhole(file.get(), textOf(part)); });
  if (whole && ::rename(unfinished.c_str(), path.c_str()) == 0) return true;
  CTmDataModel::GetInstance()->log.Log("UPLOAD: %s was not written: %s", path, std::strerror(errno));
  if (file) ::unlink(unfinished.c_str());
  return false;
}

std::time_t UploadLog::timeOf(const UploadRow& row) const {
  const std::time_t time = row.code == 'L' ? logTime_ : imageTime_;
  return time ? time : std::time(nullptr);
}

std::string UploadLog::folderOf(const UploadRow& row, std::time_t time) const {
  return folder_.empty() ? row.folder(time, unit()) : folder_;
}

// One answer may fill two files; what holds for both is told once.
void UploadLog::tell(const UploadRow& row, const std::string& text) {
  if (row.title.empty() || text == told_) return;
  CTmDataModel::GetInstance()->log.Log("%s: %s", row.title, text);
  told_ = text;
}
