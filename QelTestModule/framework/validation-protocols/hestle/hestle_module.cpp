#include "QelTestModule/framework/validation-protocols/hestle/hestle_module.h"

#include "QelTestModule/framework/validation-protocols/hestle/hestle_records.h"
#include "platform/ini_file.h"

namespace {

using namespace upload_titles;
using Util = CQelHestle_Util;

constexpr LogRules kLog{
    .model = Util::kModel, .kinds = kCheckerKinds, .polls = true, .otherReceived = true, .shortened = "D"};

constexpr std::array<std::string (*)(std::time_t, int), HestlePlane::kCount> kPlaneFiles = {
    Util::GetWhiteTopImageFile, Util::GetWhiteBottomImageFile, Util::GetIRTopImageFile,  Util::GetIRBottomImageFile,
    Util::GetColorTopImageFile, Util::GetColorBottomImageFile, Util::GetRedTopImageFile, Util::GetRedBottomImageFile,
    Util::GetGreenTopImageFile, Util::GetGreenBottomImageFile};

constexpr UploadRow kRegions{.code = 'O',
                             .types = {8},
                             .folder = Util::GetGetJPEGPath,
                             .file = Util::GetImageRoiFile,
                             .title = kNoteAndSerial,
                             .kind = {.list = Shelf::None},
                             .what = "ROI 정보: "};

// All notes of one upload time share the file, each with a section. IniFile::update would leave its lock file among the
// pictures.
void saveRegions(UploadLog& log, const HestleOperatingHead& head) {
  IniFile file = IniFile::load(log.folderOf(kRegions) + "/" + Util::GetImageRoiFile(log.timeOf(kRegions)));
  const std::string section = formatted("%d", head.dataHead.note);
  int key = 0;
  for (const auto& region : head.result.rol.regions) {
    std::string values;
    for (const U16 value : region) values += formatted(values.empty() ? "%d" : ",%d", value);
    file.set(section, std::to_string(key++), values);
  }
  log.save(kRegions, {.parts = {bytesOf(file.text())}});
}

void savesJpegSet(UploadLog& log, const UploadRow& row, const AnswerFrame& answer) {
  Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_JPEG record{};
  if (!readAnswer(answer, record)) return;
  const auto& planes = record.note.planes;
  if (std::ranges::all_of(planes, &std::vector<Byte>::empty)) log.save(row, record.fixed.upload({}));  // tells why
  for (std::size_t i = 0; i < planes.size(); ++i)
    if (!planes[i].empty())
      log.save(row, record.fixed.upload({planes[i]}), kPlaneFiles[i](log.timeOf(row), record.fixed.dataHead.note));
  if (!planes[HestlePlane::WhiteTop].empty() || !planes[HestlePlane::WhiteBottom].empty())
    saveRegions(log, record.fixed);
}

using Both = Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL;

constexpr UploadRow kRows[] = {
    {'F', types(3), saves<Hestle_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile, kNote},
    {'F', types(4), saves<Hestle_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials},
    {'F', types(5), saves<Hestle_BULK_RECV_IMAGEUPLOAD3>, Util::GetEachPath, Util::GetSnCogFile, kRecognition},
    {'F', types(6), saves<Hestle_BULK_RECV_IMAGEUPLOAD_MICR_ALL>, Util::GetGetSnPath, Util::GetGetSnFile, kCheques},
    {'H', types(3), saves<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY1>, Util::GetEachPath, Util::GetEachFile, kSupplyNote},
    {'H', types(4), saves<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY2>, Util::GetGetSnPath, Util::GetGetSnFile,
     kSupplySerials},
    {'H', types(5), saves<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY3>, Util::GetEachPath, Util::GetSnCogFile,
     kSupplyRecognition},
    {'H', types(6), saves<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL>, Util::GetGetSnPath, Util::GetGetSnFile,
     kSupplyCheques},
    {'L', types(1), saves<Hestle_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetTraceLogFile, kTraceLog, kLogUpload},
    {'L', types(2), saves<Hestle_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetSensorLogFile,
     "LOG UPLOAD: SENSOR LOG UPLOAD", kLogUpload},
    {'O', types(3), saves<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile, kNote,
     kPictureUpload, Keep::NoteImages},
    {'O', types(4), saves<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials,
     kPictureUpload, Keep::SerialImages},
    {'O', types(5), saves<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD3>, Util::GetEachPath, Util::GetSnCogFile,
     kRecognition},
    {'O', types(6), saves<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_MICR_ALL>, Util::GetGetSnPath, Util::GetGetSnFile,
     kCheques},
    {'O', types(7), saves<Both>, Util::GetEachPath, Util::GetEachFile, kNoteAndSerial, kPictureUpload, Keep::Always,
     kOfNote},
    {'O', types(7), saves<Both, &Both::uploadSerials>, Util::GetGetSnPath, Util::GetGetSnFile, kNoteAndSerial,
     kPictureUpload, Keep::Always, kOfSerial},
    {'O', types(8), savesJpegSet, Util::GetGetJPEGPath, Util::GetGetJPEGFile, kNoteAndSerial, kPictureUpload,
     Keep::Always, kOfSerial},
};
constexpr UploadRules kUploads{.rows = kRows, .listsFiles = true, .imageTimeEmptiesShelves = true};

}  // namespace

CQelHestle_Log::CQelHestle_Log() : UploadLog(kLog, kUploads) {}
