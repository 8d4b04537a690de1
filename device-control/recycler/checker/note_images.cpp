#include "device-control/recycler/checker/note_images.h"

#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_GetBcImageRead";

}  // namespace

NoteImages::NoteImages(const CQelVornProperty& options, BillChecker& checker, Retention& files)
    : options_(options),
      checker_(checker),
      files_(files),
      savesImages_(options.GetBCConfigValue("ImageSaveMode", 0) != 0) {
  if (options.GetA2iARecog() == 0) return;
  TraceAlways("CMarsk::CMarsk", "## The sp will be supported the function of A2iA recognition.");
  recognition_.emplace(files);
}

void NoteImages::fetchAll(const ImageOrder& order, const TextSink& recognised, const std::stop_token& stop) {
  const int notes = checker_.countImages().value_or(0);
  for (int position = 1; position <= notes && !stop.stop_requested(); ++position)
    if (!fetch(order, noteImageKind(order.checker), position, recognised)) return;
}

void NoteImages::fetchRejected(const ImageOrder& order, std::span<const int> positions, const std::stop_token& stop) {
  if (!checker_.countImages()) return;
  const auto kind = noteImageKind(order.checker);
  const bool takesBoth = kind == ImageKind::SecondNote && options_.IsSaveGBCImage4RejectNote();
  for (const int position : positions) {
    if (stop.stop_requested() || (takesBoth && !fetch(order, ImageKind::Note, position)) ||
        !fetch(order, kind, position))
      return;
    if (kind == ImageKind::Note) TraceAlways("CMarsk::GetRejectBcImage", "BCD Image Not Supported");
  }
}

// False: the exchange has failed. A picture that is too short, or can't be written, holds no other one back.
bool NoteImages::fetch(const ImageOrder& order, ImageKind kind, int position, const TextSink& recognised) {
  const auto image = checker_.readImage(kind, position);
  if (!image) return false;
  const auto* extension = kind == ImageKind::Note ? "gbc" : "bcd";
  const auto file = checkerFolder(options_, "IMG", order.time) /
                    formatted("Ferow_IM_%s_%03d.%s", order.time.text("%04d%02d%02d%02d%02d%02d"), position, extension);
  const bool hasPicture = !image->file().empty();
  if (hasPicture) TraceInformation(kTag, "-->Bill %s file=[%s]", extension, file.string());
  const bool isSaved = hasPicture && files_.save(kTag, file, textOf(image->file()));
  // Without a file the note still takes its place in the list, or it would get the next one's number.
  if (recognised && savesImages_ && kind == ImageKind::Note) recognised(isSaved ? recognise(file, position) : "");
  return true;
}

std::string NoteImages::recognise(const std::filesystem::path& file, int position) {
  TraceAlways(kTag, "---> START A2iA Recognition");
  TraceNormal(kTag, "## FilePath : %s", file.string());
  const auto [code, text] = recognition_->RecognizeImageFile(file);
  if (code != 0)
    TraceError(kTag, "(%03d) Failed to ProcessA2iA with error(%d)=[%s]", position, code,
               recognition_->GetErrorMessage(code));
  if (!recognition_->SaveFieldImage(checkerFolder(options_, "IMG"), text))
    TraceError(kTag, "(%03d) Failed to GetProcessedTifImage with error", position);
  TraceAlways(kTag, "---> END A2iA Recognition");
  return text;
}
