// A device log that also writes the files that a unit uploads. A model is LogRules and one row for each kind of upload:
//
//   {'F', "\4", saves<Ferow_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, "IMAGE UPLOAD: ..."},
//
// A record that can't be read gives no file. What the device or the settings don't give, or the disk doesn't take, is
// told in the toolkit log; the earlier file of that name stays.
#pragma once

#include <ctime>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/upload.h"

class UploadLog;

enum class Keep { Always, NoteImages, SerialImages };  // which save mode decides: 0 none, 1 flagged notes, 2 all

struct UploadRow {
  Byte code;
  std::string_view types;  // type bytes; empty: all
  void (*run)(UploadLog&, const UploadRow&, const AnswerFrame&);
  std::string (*folder)(std::time_t, const std::string& unit);
  std::string (*file)(std::time_t, int note) = nullptr;
  std::string_view title{};  // of its lines in the toolkit log; none: no lines
  Keep keep = Keep::Always;
  std::string_view what{};  // in front of the path, where one answer fills two files

  bool serves(const AnswerFrame& answer) const {
    return code == answer.code && (types.empty() || types.find(static_cast<char>(answer.type)) != types.npos);
  }
};

class UploadLog : public DeviceLog {
 public:
  // `listsFiles`: somebody asks for the written files, and empties the list.
  UploadLog(const LogRules& rules, std::span<const UploadRow> rows, bool listsFiles = true)
      : DeviceLog(rules), rows_(rows), listsFiles_(listsFiles) {}

  // They name folders and files. Without one it is the time of the upload.
  void SetLogUploadTime(std::time_t time) { logTime_ = time; }
  void SetImageUploadTime(std::time_t time) { imageTime_ = time, folder_.clear(); }
  void SetMemoryDumpTime(std::time_t time) { dumpTime_ = time, dumps_ = 0, folder_.clear(); }

  void SetNoteImageUpload(Byte mode) { noteMode_ = mode; }  // 0 none, 1 flagged notes, 2 all
  void SetNoteSnImageUpload(Byte mode) { serialMode_ = mode; }
  void SetWriteFileUploadImage(Byte off) { writes_ = off == 0; }
  void SetEachPath(const std::string& folder) { folder_ = folder; }  // in place of all others
  void SetMemoryDumpFileType(Byte type) { dumpType_ = type; }        // 0 as it is, 1 and 2 hexadecimal with ' ' or ','

  // The last folders, also while writing is switched off, and the files written.
  std::string GetImageUploadPath() const { return lastFolder_; }
  std::string GetNoteImageUploadPath() const { return lastNoteFolder_; }
  std::string GetNoteSnUploadPath() const { return lastSerialFolder_; }
  std::vector<std::string> GetImageUploadFile() const { return files_; }
  void InitImageUploadPath() { lastFolder_.clear(), lastNoteFolder_.clear(), lastSerialFolder_.clear(); }
  void InitImageUploadFile() { files_.clear(); }

  // For rows.
  void save(const UploadRow& row, const Upload& upload);
  void rememberNoteFolder(const UploadRow& row) { lastNoteFolder_ = folderOf(row, timeOf(row)); }

 protected:
  int received(const AnswerFrame& answer) override;
  int logUpload(const AnswerFrame& answer);  // the frame, without the data
  void saveDump(std::span<const Byte> dump, std::string (*folder)(std::time_t, const std::string& unit),
                std::string (*file)(std::time_t, Byte type, int number));
  // Creates the folder too. The old file is there until the new one is whole.
  bool write(const std::string& path, std::span<const std::span<const Byte>> parts);

 private:
  std::time_t timeOf(const UploadRow& row) const;
  std::string folderOf(const UploadRow& row, std::time_t time) const;
  void tell(const UploadRow& row, const std::string& text);

  const std::span<const UploadRow> rows_;
  const bool listsFiles_;
  std::time_t logTime_ = 0, imageTime_ = 0, dumpTime_ = 0;
  Byte noteMode_ = 0, serialMode_ = 0, dumpType_ = 0;
  bool writes_ = true;
  int dumps_ = 0;
  std::string folder_, lastFolder_, lastNoteFolder_, lastSerialFolder_;
  std::vector<std::string> files_;
  std::string told_;  // of the present answer
};

// False: the answer is not this record, or was cut.
template <class Record>
bool readAnswer(const AnswerFrame& answer, Record& record) {
  CDeSerializer from(answer.bytes.data(), static_cast<int>(answer.bytes.size()));
  Wire wire(from, answer.type);
  wire(record);
  return wire.ok();
}

// What a row runs: reads the record and hands over what its `upload` gives.
template <class Record, auto upload = &Record::upload>
void saves(UploadLog& log, const UploadRow& row, const AnswerFrame& answer) {
  const auto record = std::make_unique<Record>();
  if (readAnswer(answer, *record)) log.save(row, (record.get()->*upload)());
}

// The unit announces pictures, which will lie there.
inline void announcesImages(UploadLog& log, const UploadRow& row, const AnswerFrame&) { log.rememberNoteFolder(row); }
