#include "QelTestModule/framework/validation-protocols/yandro/yandro_module.h"

#include <map>

#include "QelTestModule/framework/base/pictures/colour_joiner.h"
#include "QelTestModule/framework/validation-protocols/yandro/yandro_records.h"

namespace {

using Util = CQelYandro_Util;

constexpr UnitLogAnswer kUnitLogs[] = {{'F', 0x30, 'T', 512}, {'F', 0x31, 'S', 512}};
constexpr LogRules kLog{.model = Util::kModel,
                        .kinds = std::span(kCommonKinds).first(3),
                        .unitLogs = kUnitLogs,
                        .polls = true,
                        .otherSent = false,
                        .otherUnitLogs = true,
                        .controlHead = 64,
                        .bulkHead = 44};

constexpr Byte kAllNotes = 0x22;  // numbered from 1; the other type has one note and tells its number

void savesNotes(UploadLog& log, const UploadRow& row, const AnswerFrame& answer) {
  Yandro_RECV_UPLOAD_50 record{};
  if (!readAnswer(answer, record)) return;
  log.makeFolder(row);
  const bool all = answer.type == kAllNotes;
  const int came = record.fixed.count;
  for (int i = 0; i < (all ? came : std::min(came, 1)); ++i)
    log.save(row, {all ? i + 1 : record.fixed.note, {record.blocks1[i], record.blocks2[i]}});
}

using Paths = std::map<std::string, std::string>;  // by the plane's name; empty: no file was written

// The joiner is loaded for each picture. Without one there are the planes only.
void joinColours(Paths& planes, const std::string& side, const std::string& output) {
  const std::string &red = planes["Red_" + side], &green = planes["Green_" + side], &blue = planes["Blue_" + side];
  if (red.empty() || green.empty() || blue.empty()) return;
  CInitDllCtrl joiner;
  joiner.Initialize();
  joiner.MergeImage(red, green, blue, output);
  joiner.Finalize();
}

// Of a cut answer the planes that came whole are kept.
void savesPlanes(UploadLog& log, const UploadRow& row, const AnswerFrame& answer) {
  Yandro_RECV_UPLOAD_EACHNOTE record{};
  readAnswer(answer, record);
  const std::time_t time = log.timeOf(row);
  int note = record.fixed.note;
  for (const auto& planes : record.notes) {
    Paths written;
    for (std::size_t i = 0; i < planes.size(); ++i) {
      const std::string name(kYandroPlanes[i].name);
      written[name] = log.save(row, {note, {planes[i]}}, planeFile(Util::kModel, time, note, name));
    }
    joinColours(written, "Front", log.folderOf(row) + "/" + Util::GetColorFrontImageFile(time, note));
    joinColours(written, "Back", log.folderOf(row) + "/" + Util::GetColorBackImageFile(time, note));
    ++note;
  }
}

constexpr UploadRow kRows[] = {
    {'F', {0x22, 0x23}, savesNotes, Util::Get50DpiImagePath, Util::Get50DpiImageFile},
    {.code = 'F',
     .types = {0x25, 0x26},
     .run = savesPlanes,
     .folder = Util::Get200DpiImagePath,
     .kind = {.folder = Shelf::Planes, .list = Shelf::Planes}},
};
constexpr UploadRules kUploads{.rows = kRows, .listsFiles = true};

// One line in UTF-16, little-endian and without a mark.
std::string encoderTable(const Yandro_RECV_ENCODER_VERIFY& record) {
  std::string line;
  for (const U16 sample : record.samples) line += formatted("%d,", sample);
  return converted(line + "\n", "UTF-8", "UTF-16LE");
}

}  // namespace

CQelYandro_Log::CQelYandro_Log() : UploadLog(kLog, kUploads) {}

int CQelYandro_Log::received(const AnswerFrame& answer) {
  if (answer.code != 'X') return UploadLog::received(answer);
  if (Yandro_RECV_ENCODER_VERIFY record{}; readAnswer(answer, record) && record.head.status == 'O')
    write(Util::GetEncoderVerifyPath(answer.arrival, unit()) + "/" + Util::GetEncoderVerifyFile(answer.arrival),
          bytesOf(encoderTable(record)));
  return logReceived(answer.bytes);
}
