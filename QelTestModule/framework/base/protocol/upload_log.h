// A device log that also writes the files that a unit uploads. A model is LogRules, UploadRules and one row for each
// kind of upload:
//
//   {'F', "\4", saves<Ferow_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, "IMAGE UPLOAD: ..."},
//
// A record that can't be read gives no file. What the device or the settings don't give, or the disk doesn't take, is
// told in the toolkit log; the earlier file of that name stays.
#pragma once

#include <algorithm>
#include <array>
#include <ctime>
#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/upload.h"

class UploadLog;

// A model's function that names a folder (of a unit) or a file (of a note). Where the model word is set at run time,
// the function takes that too.
template <class Of>
class NameBuilder {
 public:
  constexpr NameBuilder() = default;
  constexpr NameBuilder(std::string (*build)(std::time_t, Of)) : plain_(build) {}
  constexpr NameBuilder(std::string (*build)(std::time_t, const std::string& model, Of)) : withModel_(build) {}

  std::string operator()(std::time_t time, const std::string& model, Of of) const {
    return plain_ ? plain_(time, of) : withModel_(time, model, of);
  }

 private:
  std::string (*plain_)(std::time_t, Of) = nullptr;
  std::string (*withModel_)(std::time_t, const std::string&, Of) = nullptr;
};

// The times that a client sets before it asks for uploads. They name folders and files; while one is not set, the
// arrival of the answer does.
enum class UploadTime { Images, Logs, Dumps, Backups };

// Where a log notes for its client what came: each shelf has a last folder and a list of files.
enum class Shelf { None, Pictures, Notes, Serials, Planes, Backups };

// How the files of a row are put away.
struct UploadKind {
  UploadTime time = UploadTime::Images;
  bool emptyFile = false;     // an answer without bytes gives a file all the same
  bool callersFolder = true;  // that of SetEachPath counts, when there is one
  Shelf folder = Shelf::Pictures, alsoFolder = Shelf::None;
  Shelf list = Shelf::Pictures;
};
inline constexpr UploadKind kPictureUpload{};
inline constexpr UploadKind kLogUpload{
    .time = UploadTime::Logs, .emptyFile = true, .callersFolder = false, .folder = Shelf::None};
inline constexpr UploadKind kDumpUpload{.time = UploadTime::Dumps, .folder = Shelf::None, .list = Shelf::None};

enum class Keep { Always, NoteImages, SerialImages };  // which save mode decides: 0 none, 1 flagged notes, 2 all

// Type bytes of answers. None stands for all.
class UploadTypes {
 public:
  constexpr UploadTypes(std::initializer_list<Byte> types) : count_(types.size()) {
    std::ranges::copy(types, types_.begin());
  }
  constexpr bool hold(Byte type) const {
    const auto end = types_.begin() + count_;
    return count_ == 0 || std::find(types_.begin(), end, type) != end;
  }

 private:
  std::array<Byte, 4> types_{};
  std::size_t count_;
};

// `types(3, 0x13)`: with braces in it, a row would take a line for each field.
template <class... Type>
constexpr UploadTypes types(Type... type) {
  return {static_cast<Byte>(type)...};
}

struct UploadRow {
  Byte code;
  UploadTypes types;
  // Null: nothing is written, but the frame is logged as an upload is.
  void (*run)(UploadLog&, const UploadRow&, const AnswerFrame&) = nullptr;
  NameBuilder<const std::string&> folder{};
  NameBuilder<int> file{};
  std::string_view title{};  // of its lines in the toolkit log; none: no lines
  UploadKind kind = kPictureUpload;
  Keep keep = Keep::Always;
  std::string_view what{};  // in front of the path, where one answer fills several files

  bool serves(const AnswerFrame& answer) const { return code == answer.code && types.hold(answer.type); }
};

struct UploadRules {
  std::span<const UploadRow> rows;
  bool listsFiles = false;  // somebody asks for the written files, and empties the list
  // What a new time does besides.
  bool imageTimeEmptiesShelves = false;
  bool imageTimeEndsCallersFolder = false;
  bool logTimeEndsCallersFolder = false;
  bool emptyDumps = false;  // they get a file and a number
};

// Clients may set the times of images and logs on every model. A model's class offers what else it has of the
// protected setters and getters.
class UploadLog : public DeviceLog {
 public:
  using DumpName = std::string (*)(std::time_t, Byte type, int number);

  UploadLog(const LogRules& rules, const UploadRules& uploads) : DeviceLog(rules), uploads_(uploads) {}

  void SetImageUploadTime(std::time_t time);
  void SetLogUploadTime(std::time_t time);

  // For rows, while they run. Both forms of `save` give the path of the file; empty: none was written.
  std::string save(const UploadRow& row, const Upload& upload);
  std::string save(const UploadRow& row, const Upload& upload, const std::string& file);  // not the row's name
  void saveDump(const UploadRow& row, std::span<const Byte> dump, DumpName file);
  void makeFolder(const UploadRow& row) const;  // for an answer that gives its folder also without a file
  void rememberFolder(const UploadRow& row);
  std::time_t timeOf(const UploadRow& row) const;
  std::string folderOf(const UploadRow& row) const;

  // Creates the folder too. The old file is there until the new one is whole; a failure is told in the toolkit log.
  static bool write(const std::string& path, std::span<const std::span<const Byte>> parts);
  static bool write(const std::string& path, std::span<const Byte> bytes) { return write(path, std::span(&bytes, 1)); }

 protected:
  struct Shelved {
    std::string folder;  // changes also when nothing is written there
    std::vector<std::string> files;
  };

  void SetMemoryDumpTime(std::time_t time) { times_[UploadTime::Dumps] = time, dumps_ = 0, callersFolder_.clear(); }
  void SetMemoryDumpFileType(Byte type) { dumpType_ = type; }  // 0 as it is, 1 and 2 hexadecimal with ' ' or ','
  void SetNoteImageUpload(Byte mode) { noteMode_ = mode; }     // 0 none, 1 flagged notes, 2 all
  void SetNoteSnImageUpload(Byte mode) { serialMode_ = mode; }
  void SetWriteFileUploadImage(Byte off) { writes_ = off == 0; }
  void SetEachPath(const std::string& folder) { callersFolder_ = folder; }

  std::string GetImageUploadPath() const { return shelf(Shelf::Pictures).folder; }
  std::vector<std::string> GetImageUploadFile() const { return shelf(Shelf::Pictures).files; }
  void InitImageUploadPath();  // of all shelves
  void InitImageUploadFile();

  Shelved& shelf(Shelf which) { return shelves_[which]; }
  const Shelved& shelf(Shelf which) const;
  std::time_t toldTime(UploadTime which) const;  // 0: none was set
  void setTime(UploadTime which, std::time_t time) { times_[which] = time; }

  int received(const AnswerFrame& answer) override;
  int logUpload(const AnswerFrame& answer);  // the frame, without the data

 private:
  std::string whyNotSaved(const UploadRow& row, const Upload& upload) const;
  void tell(const UploadRow& row, const std::string& text);

  const UploadRules& uploads_;
  std::map<UploadTime, std::time_t> times_;
  std::map<Shelf, Shelved> shelves_;
  Byte noteMode_ = 0, serialMode_ = 0, dumpType_ = 0;
  bool writes_ = true;
  int dumps_ = 0;
  std::string callersFolder_;
  // Of the present answer.
  std::time_t arrival_ = 0;
  std::string told_;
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

template <class Record, UploadLog::DumpName file>
void savesDump(UploadLog& log, const UploadRow& row, const AnswerFrame& answer) {
  Record record{};
  if (readAnswer(answer, record) && record.status() == 'O') log.saveDump(row, record.dump, file);
}

// The unit announces pictures, which will lie there.
inline void announcesImages(UploadLog& log, const UploadRow& row, const AnswerFrame&) { log.rememberFolder(row); }
