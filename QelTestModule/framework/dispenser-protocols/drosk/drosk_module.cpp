#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_module.h"

#include <algorithm>
#include <memory>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/protocol/upload_log.h"
#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"
#include "platform/picture.h"
#include "platform/text.h"

namespace {

using Util = CQelDrosk_Util;

constexpr std::size_t kLoggedOfLarge = 512;  // downloads, and answers with pictures
constexpr Byte kMicrLog = 3;

constexpr LogKind kKinds[] = {kDispenserKinds[0],
                              kDispenserKinds[1],
                              kDispenserKinds[2],
                              {'M', "", "_MICR", "MICR"},
                              {'W', "", "_UltraWave", "WAVE"}};
constexpr UnitLogAnswer kUnitLogs[] = {
    {'L', 0, 'T', 48},
    {.code = 'L', .type = 1, .kind = 'S', .head = 48, .named = true},
    {.code = 'L', .type = kMicrLog, .kind = 'M', .head = 48, .named = true},
    {.code = 'L', .type = 4, .kind = 'W', .head = 48, .named = true},
};
constexpr LogRules kLog{.model = "Drosk",
                        .kinds = kKinds,
                        .unitLogs = kUnitLogs,
                        .otherSent = false,
                        .shortened = "U",
                        .shortenedSize = kLoggedOfLarge,
                        .unit = "M"};

constexpr Byte kDepositStart = '3', kScanStart = '5', kImageRead = 'F';

// In the order of the planes.
using FileName = std::string (*)(std::time_t);
constexpr FileName kPlanes200[] = {Util::GetWhiteFrontImageFile, Util::GetWhiteBackImageFile, Util::GetIRFrontImageFile,
                                   Util::GetIRBackImageFile};
constexpr FileName kPlanes300[] = {Util::GetWhiteCIS1ImageFile, Util::GetWhiteCIS2ImageFile, Util::GetIRCISImageFile};

CTmLog& toolkitLog() { return CTmDataModel::GetInstance()->log; }

std::string_view fontWord(Byte font) {
  switch (font) {
    case 0: return "_E13B_";
    case 0x80: return "_CMC7_CHILE";
    case 0x81: return "_CMC7_BRAZIL";
    case 0x82: return "_CMC7_ITALY";
    default: return "";
  }
}

std::string_view directionWord(Byte direction) {
  constexpr std::string_view kWords[] = {"FR", "FL", "BR", "BL"};
  return direction >= 'A' && direction <= 'D' ? kWords[direction - 'A'] : "";
}

// The plane is whole, so its sides are small enough for an int.
bool savePlane(const std::string& path, const Drosk_IMAGE_INFO& info, std::span<const Byte> plane) {
  constexpr int kQuality = 75;
  const auto picture =
      Picture::grey(static_cast<int>(info.image_width_200), static_cast<int>(info.image_height_200), plane);
  const auto jpeg = picture ? jpegOf(*picture, kQuality) : std::nullopt;
  if (jpeg && UploadLog::write(path, bytesOf(*jpeg))) return true;
  toolkitLog().Log("Save Image Failed!!!, Error Code: %d", -1);
  return false;
}

}  // namespace

CQelDrosk_Log::CQelDrosk_Log() : DeviceLog(kLog) {}

int CQelDrosk_Log::received(const AnswerFrame& answer) {
  switch (answer.code) {
    case kDepositStart: return takePictures<Drosk_RECV_DEPOSITSTART>(answer);
    case kScanStart: return takePictures<Drosk_RECV_SCANSTART>(answer);
    case kImageRead: return takePictures<Drosk_RECV_IMAGEREAD>(answer);
    case 'V': followVersion(answer); break;
    case 'A': followIndex(answer); break;
    case 'C':
      resolution_ == kDrosk300Dpi ? saveShading<Drosk_RECV_SHADING_300_DPI>(answer)
                                  : saveShading<Drosk_RECV_SHADING>(answer);
      break;
    default: break;
  }
  return DeviceLog::received(answer);
}

std::string CQelDrosk_Log::nameOf(const UnitLogAnswer& log) const {
  if (log.type != kMicrLog) return lastAnswer();
  return formatted("%s%s_%dx_%s_%s", lastAnswer(), fontWord(micrFont_), micrMagnification_ == 1 ? 1 : 4, noteNumber_,
                   noteDirection_);
}

void CQelDrosk_Log::followVersion(const AnswerFrame& answer) {
  Drosk_RECV_VERSIONREAD version{};
  if (readAnswer(answer, version) && version.fixed.head.status == 'O') resolution_ = version.resolution();
}

void CQelDrosk_Log::followIndex(const AnswerFrame& answer) {
  Drosk_RECV_INDEXSET set{};
  if (!readAnswer(answer, set) || set.head.status != 'O') return;
  micrFont_ = set.index.micrFont;
  micrMagnification_ = set.index.micrMagnification;
}

template <class Record>
void CQelDrosk_Log::saveShading(const AnswerFrame& answer) {
  const auto record = std::make_unique<Record>();
  if (!readAnswer(answer, *record) || record->head.status != 'O') return;  // a refusal may be as long
  const auto path = Util::GetShadingPath(answer.arrival, unit()) + "/" + Util::GetShadingFile(answer.arrival);
  if (!UploadLog::write(path, bytesOf(record->shading))) toolkitLog().Log("Save Failed: Shading Data !!!");
}

template <class Record>
int CQelDrosk_Log::takePictures(const AnswerFrame& answer) {
  Record record{};
  const bool whole = readAnswer(answer, record), hasImage = whole && record.hasImage();
  const bool refused = record.fixed.head.status != 'O';
  if (hasImage || !whole || refused) {  // else the pictures of an earlier note would pass for those of this answer
    noteNumber_.clear();
    noteDirection_.clear();
    imageFolder_.clear();
    imageFile_.clear();
  }
  if (hasImage) {
    noteNumber_ = std::to_string(record.info.note_number);
    noteDirection_ = directionWord(record.info.note_direction);
    if (!record.pictures.image_data_50.empty()) saveSmallPicture(answer, record.info, record.pictures);
    if (!record.pictures.image_data_200.empty()) savePlanes(answer, record.info, record.pictures.image_data_200);
  }
  AnswerFrame start = answer;
  start.bytes = answer.bytes.first(std::min(answer.bytes.size(), kLoggedOfLarge));
  return DeviceLog::received(start);
}

void CQelDrosk_Log::saveSmallPicture(const AnswerFrame& answer, const Drosk_IMAGE_INFO& info,
                                     const DroskPictures& pictures) {
  if (answer.code == kScanStart) {
    toolkitLog().Log("Scan Start(50dpi) image_width: %d, image_height: %d", info.image_width_50, info.image_height_50);
    toolkitLog().Log("Scan Start(50dpi) image size : %u", info.smallSize());
  }
  imageFolder_ = Util::GetImagePath(answer.arrival, unit());
  const auto path = imageFolder_ + "/" + Util::GetIR2ImageFile(answer.arrival);
  const std::span<const Byte> parts[] = {pictures.image_header, pictures.image_data_50};
  if (UploadLog::write(path, parts)) imageFile_ = path;
}

// A deposit start has four planes of any size and tells nothing of them. The other two know the scanner's sizes only.
void CQelDrosk_Log::savePlanes(const AnswerFrame& answer, const Drosk_IMAGE_INFO& info, std::span<const Byte> planes) {
  const auto size = static_cast<std::size_t>(info.planeSize());
  if (answer.code == kScanStart) {
    toolkitLog().Log("Scan Start(200dpi) image_width: %d, image_height: %d", info.image_width_200,
                     info.image_height_200);
    toolkitLog().Log("Scan Start(200dpi) image size : %u", size * 4);
  }
  imageFolder_ = Util::GetImagePath(answer.arrival, unit());

  std::span<const FileName> names = kPlanes200;
  std::string title;  // of the lines
  if (answer.code != kDepositStart) {
    const DroskScan* scan = info.scan();
    if (!scan) return;
    if (scan->dpi == 300) names = kPlanes300;
    toolkitLog().Log(answer.code == kScanStart ? "Scan Start %d dpi " : "Image Read %d dip ", scan->dpi);
    title = formatted(answer.code == kScanStart ? "Scan Start %d dpi" : "Image Read %d dpi", scan->dpi);
  }
  const auto tell = [&title](const std::string& text) {
    return title.empty() || toolkitLog().Log(title + " - " + text);
  };

  for (std::size_t plane = 0; plane < names.size(); ++plane) {
    const std::size_t end = (plane + 1) * size;
    if (planes.size() < end) {
      tell(formatted("continue pRecvData->image_data_200.size() : %u, dwImageSize*(nCnt+1) : %u, nCnt : %d",
                     planes.size(), end, plane + 1));
      continue;
    }
    tell(formatted("image_width: %u, image_height: %u", info.image_width_200, info.image_height_200));
    const auto path = imageFolder_ + "/" + names[plane](answer.arrival);
    if (savePlane(path, info, planes.subspan(end - size, size)) && plane == 0) imageFile_ = path;
  }
}

void CQelDrosk_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("MICR_LOG", MICR_LOG);
  ini("ULTRA_LOG", ULTRA_LOG);
  ini("AUTO_IMAGE_DISPLAY", AUTO_IMAGE_DISPLAY);
  ini("AUTO_DEPOSIT_START", AUTO_DEPOSIT_START);
  ini.logFolders("DROSK", DROSK_LOG_LOG_PATH, DROSK_LOG_LOG_DAYS, DROSK_LOG_BACKUP_PATH, DROSK_LOG_BACKUP_DAYS);
}
