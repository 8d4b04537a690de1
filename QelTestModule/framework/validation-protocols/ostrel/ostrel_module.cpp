#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_module.h"

#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_records.h"

namespace {

using Util = CQelOstrel_Util;

constexpr LogRules kLog{.model = Util::kModel, .kinds = kCheckerKinds, .polls = true};

// In a file, between the picture's first part and its pixels.
struct PictureHead {
  std::array<char, 2> mark{'Q', 'L'};
  OstrelImageFormat format;
  Bytes<4> zero{};
};

constexpr Byte kAllNotes = 0x22;  // numbered from 1; the other type has the one note that the command asked for

void savesPictures(UploadLog& log, const UploadRow& row, const AnswerFrame& answer) {
  Ostrel_BULK_RECV_UPLOAD_SAMPLING_DATA record{};
  if (!readAnswer(answer, record)) return;
  log.makeFolder(row);
  log.rememberFolder(row);  // also without a picture: the folder before holds those of other notes
  const PictureHead head{.format = record.fixed.format};
  const bool all = answer.type == kAllNotes;
  const int came = static_cast<int>(std::max(record.firstParts.size(), record.images.size()));
  for (int i = 0; i < (all ? came : std::min(came, 1)); ++i) {
    const auto entry = [i](const auto& list) { return list.empty() ? std::span<const Byte>() : list[i]; };
    log.save(row,
             {all ? i + 1 : answer.secondSubCode, {entry(record.firstParts), bytesOf(head), entry(record.images)}});
  }
}

// Without data the unit has refused it, which it can't say otherwise: an empty file would pass for a backup.
constexpr UploadKind kBackupUpload{.time = UploadTime::Backups, .folder = Shelf::None, .list = Shelf::Backups};

constexpr UploadRow kRows[] = {
    {'F', {0x22, 0x23}, savesPictures, Util::GetImagePath, Util::GetImageFile},
    {'F',
     {0x25},
     saves<Ostrel_BULK_RECV_UPLOAD_CALIBRATION_DATA>,
     Util::GetBackupPath,
     Util::GetBackupFile,
     "",
     kBackupUpload},
};
constexpr UploadRules kUploads{.rows = kRows, .listsFiles = true};

}  // namespace

CQelOstrel_Log::CQelOstrel_Log() : UploadLog(kLog, kUploads) {}

std::string CQelOstrel_Log::GetBackupDataFile() const {
  const auto& backups = shelf(Shelf::Backups).files;
  return backups.empty() ? "" : backups.back();
}
