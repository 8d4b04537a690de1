#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_module.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/validation-protocols/checker_uploads.h"
#include "platform/files.h"
#include "platform/picture.h"
#include "platform/text.h"

namespace {

using Util = CQelTolvar_Util;

constexpr UnitLogAnswer kUnitLogs[] = {
    {.code = 'L', .type = 0, .kind = 'T', .head = 24, .size = {.place = 5, .width = 4, .more = 9}}};
constexpr LogRules kLog{.model = "Tolvar",
                        .kinds = kDispenserKinds.first(2),
                        .unitLogs = kUnitLogs,
                        .otherReceived = true,
                        .otherUnitLogs = true,
                        .shortened = "D"};

std::string folderOfNotes(std::time_t time, const std::string& name, const std::string& serial) {
  return Util::GetEachPath(name, time, serial);
}
constexpr UploadRow kRows[] = {{.code = 'O',
                                .types = {2},
                                .run = CQelTolvar_Log::savesNote,
                                .folder = folderOfNotes,
                                .title = upload_titles::kNote}};
constexpr UploadRules kUploads{.rows = kRows, .listsFiles = true, .imageTimeEmptiesShelves = true};

struct PlanesFileHead {
  std::array<char, 4> magic{'Q', 'L', 'B', 'C'};
  U32 width, height;
  U32 size = 32;
  U32 mark;
  Bytes<12> unused{};
};
constexpr std::size_t kPlaneOrder[] = {0, 2, 4, 6, 8, 1, 3, 5, 7, 9};

// Nothing for a size that the unit's pictures don't have.
std::optional<Picture> pictureIn(std::span<const Byte> pixels) {
  constexpr std::pair<int, int> kSides[] = {{864, 7744}, {1296, 11616}, {216, 4840}};
  for (const auto& [width, height] : kSides)
    if (std::ssize(pixels) == width * height) return Picture::grey(width, height, pixels);
  return std::nullopt;
}

void tellWhyNot(const UploadRow& row, const std::string& reason) {
  CTmDataModel::GetInstance()->log.Log("%s: %s", row.title, reason);
}

}  // namespace

CQelTolvar_Log::CQelTolvar_Log() : SingleFileLog(kLog, kUploads) {}

void CQelTolvar_Log::savesNote(UploadLog& log, const UploadRow& row, const AnswerFrame& answer) {
  if (Note note{}; readAnswer(answer, note)) static_cast<CQelTolvar_Log&>(log).saveNote(row, note);
}

void CQelTolvar_Log::saveNote(const UploadRow& row, const Note& note) {
  const bool came = !note.image1.empty() || !note.image2.empty();
  if (came && kind_ == kTolvarWithPlanes)
    savePlanes(row, note);
  else if (came && format_ == kTolvarBitmapFile)
    saveBitmap(row, note);
  else
    save(row, note.upload(), fileOf(row, note, ".bcd"));  // or tells why there is none
}

// A bitmap comes beside this file, and takes its place in the list.
void CQelTolvar_Log::savePlanes(const UploadRow& row, const Note& note) {
  const Tolvar_IMAGE_INFO_UPLOAD& info = note.fixed.info;
  const auto size = static_cast<std::size_t>(std::int64_t{info.width} * info.height);
  if (size == 0 || note.image2.size() < size * std::size(kPlaneOrder))
    return tellWhyNot(row,
                      formatted("%d bytes are not ten planes of %d x %d", note.image2.size(), info.width, info.height));

  const PlanesFileHead head{.width = int{info.width}, .height = int{info.height}, .mark = int{info.mark}};
  Upload upload = note.fixed.upload({bytesOf(head), note.image1});
  for (const std::size_t plane : kPlaneOrder)
    upload.parts.push_back(std::span(note.image2).subspan(plane * size, size));
  const std::string file = fileOf(row, note, ".sbc");
  if (format_ == kTolvarBitmapFile && saveBitmap(row, note))
    write(folderOf(row) + "/" + file, upload.parts);
  else
    save(row, upload, file);
}

bool CQelTolvar_Log::saveBitmap(const UploadRow& row, const Note& note) {
  const auto picture = pictureIn(note.image2);
  if (!picture) {
    tellWhyNot(row, formatted("No bitmap: the unit makes no picture of %d bytes", note.image2.size()));
    return false;
  }
  const std::string bitmap = bmpOf(*picture);
  return !save(row, note.fixed.upload({bytesOf(bitmap)}), fileOf(row, note, ".bmp")).empty();
}

std::string CQelTolvar_Log::fileOf(const UploadRow& row, const Note& note, std::string_view extension) const {
  return pictureFile(model(), timeOf(row), note.fixed.dataHead.note, extension);
}

int CQelTolvar_Log::MakeBitmapFile(const Byte* pixels, int count, const std::string& path, int flip) {
  auto picture = pixels && count > 0 ? pictureIn({pixels, static_cast<std::size_t>(count)}) : std::nullopt;
  if (!picture) return 0;
  if (!flip)
    for (auto row = picture->pixels.begin(); row != picture->pixels.end(); row += picture->width)
      std::reverse(row, row + picture->width);
  return write(path, bytesOf(bmpOf(*picture)));
}

std::string Util::GetEachPath(std::string_view name, std::time_t time, std::string_view serial) {
  return uploadFolder(name, time, serial, "_BCImage");
}

std::string Util::GetSnCogPath(std::string_view name, std::time_t time, std::string_view serial) {
  return GetEachPath(name, time, serial);
}

std::string Util::GetGetSnPath(std::string_view name, std::time_t time, std::string_view serial) {
  return uploadFolder(name, time, serial, "_BCSerialNumberImage");
}

std::string Util::GetLogPath(std::string_view name, std::time_t time, std::string_view serial) {
  return uploadFolder(name, time, serial, "_BCLog");
}

std::string Util::GetEachFile(std::string_view name, std::time_t time, int number) {
  return pictureFile(name, time, number, ".bcd");
}

std::string Util::GetSnCogFile(std::string_view name, std::time_t time, int number) {
  return pictureFile(name, time, number, ".gbm");
}

std::string Util::GetGetSnFile(std::string_view name, std::time_t time, int number) {
  return safeName(name) + stamp(time, "_%4$02d%5$02d%6$02d") + (number == -1 ? "" : formatted("_%03d", number)) +
         ".gbs";
}

std::string Util::GetTraceLogFile(std::string_view name, std::time_t time) {
  return uploadFile(name, "TR", time, ".log");
}

std::string Util::GetSamplingLogFile(std::string_view name, std::time_t time) {
  return uploadFile(name, "SS", time, ".log");
}

std::string Util::GetEncoderLogFile(std::string_view name, std::time_t time) {
  return uploadFile(name, "EC", time, ".log");
}
