#include "device-control/recycler/checker/signatures.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_GetBcSignatureRead", kRetractFolder = "P6RETRACT";

P6Signature signatureWith(std::span<const Byte> picture, std::span<const Byte> data) {
  constexpr std::size_t kOrientationAt = 121'646;
  P6Signature signature{.data = {data.begin(), data.end()}};
  if (picture.size() >= kOrientationAt + 2) signature.orientation = numberAt(picture, kOrientationAt, 2) + 1;
  return signature;
}

}  // namespace

P6Signature Signatures::ReadP6Signature(int position) {
  const auto image = read(position);
  return image ? handedOut(image->file()) : P6Signature();
}

P6Signature Signatures::signatureOf(int level, int position) {
  if (!areInFiles_) return ReadP6Signature(position);
  const auto file = retractFile(level, position);
  std::error_code error;
  const auto content = readFile(file, &error).value_or("");
  if (error) TraceError("CMarsk::ReadP6SignatureFile", "Could not read %s: %s", file.string(), error.message());
  const auto picture = bytesOf(std::string_view(content));
  return signatureWith(picture, picture);
}

void Signatures::saveRetracted(const NotePass& pass) {
  if (options_.GetP6ControlWhenRetract() != 1) return;
  for (const auto& note : pass.notes) {
    const int level = note.record.reason();
    if (note.noteId == 0 || (level != NoteRecord::kIsCounterfeit && level != NoteRecord::kIsSuspect)) continue;
    areInFiles_ = true;  // also without its file: the bill checker will have other notes
    const auto image = read(note.position);
    if (!image) return;  // a retract doesn't wait for a dead checker once for each note
    if (image->file().empty()) continue;
    if (options_.GetP6Signature() == 0) handedOut(image->file());
    files_.save(kTag, retractFile(level, note.position), textOf(image->file()));
  }
}

void Signatures::deleteRetracted() {
  const auto folder = checkerFolder(options_, kRetractFolder);
  std::error_code ignored;
  if (options_.GetP6ControlWhenRetract() == 1 && std::filesystem::exists(folder, ignored)) Qel_DeleteAllFiles(folder);
}

void Signatures::beginCounting() {
  deleteRetracted();
  areInFiles_ = false;
}

std::optional<Payload> Signatures::read(int position) {
  constexpr auto kUse = BillChecker::Use::Signature;
  auto image = checker_.isFitted() && checker_.countImages(kUse) ? checker_.readImage(ImageKind::Note, position, kUse)
                                                                 : std::nullopt;
  if (!image)
    TraceError("CMarsk::ReadP6Signature", "Failed to _GetBcSignatureRead with return(%d)", xfs::kHardwareError);
  return image;
}

P6Signature Signatures::handedOut(std::span<const Byte> picture) {
  if (options_.GetP6Signature() != 0 || picture.empty()) return signatureWith(picture, picture);
  const auto now = LocalTime::now();
  const auto file = unusedName(checkerFolder(options_, "P6", now) / formatted("Ferow_%02d%02d%02d%03d.gbc", now.hour,
                                                                              now.minute, now.second, now.millisecond));
  const std::string_view path = files_.save(kTag, file, textOf(picture)) ? file.c_str() : "";
  return signatureWith(picture, bytesOf(path));
}

std::filesystem::path Signatures::retractFile(int level, int position) const {
  return checkerFolder(options_, kRetractFolder) / formatted("L%d_%03d.gbc", level == kSuspect ? 3 : 2, position);
}
