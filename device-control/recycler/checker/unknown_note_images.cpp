#include "device-control/recycler/checker/unknown_note_images.h"

#include <utility>

#include "device-control/support/vorn_trace.h"
#include "platform/picture.h"

std::optional<std::string> jpegOfSides(const CQelVornProperty& options, std::span<const Byte> sides, int position) {
  const auto picture = Picture::grey(Payload::kWidth, 2 * Payload::kHeight, sides);
  auto jpeg = picture ? jpegOf(*picture, static_cast<int>(options.GetImageQuality4Jpg())) : std::nullopt;
  if (!jpeg) TraceError("CMarsk::_GetBcImageRead", "The bill checker has no two sides of note %d", position);
  return jpeg;
}

void UnknownNoteImages::fetch(const LocalTime& time, std::span<const int> positions, const std::stop_token& stop) {
  constexpr std::string_view kTag = "CMarsk::SavetUnKnownNoteImage";
  const int notes = checker_.countImages().value_or(0);
  for (const int position : positions) {
    if (position > notes || stop.stop_requested()) return;
    const auto image = checker_.readImage(ImageKind::Note, position);
    if (!image) return;
    const auto jpeg = jpegOfSides(options_, image->sides(), position);
    if (!jpeg) continue;
    const auto file = unusedName(options_.GetUKImageDir() / time.text("%04d%02d%02d") /
                                 formatted("%s_%03d.jpg", time.text("%04d%02d%02d%02d%02d%02d"), position));
    TraceAlways(kTag, "-->UnKnown image file=[%s]", file.string());
    if (!files_.save(kTag, file, *jpeg)) continue;
    const std::lock_guard lock(mutex_);
    recent_.push_back(file);
  }
}

UnknownNoteImages::Files UnknownNoteImages::keep() {
  const std::lock_guard lock(mutex_);
  return std::exchange(recent_, {});
}

void UnknownNoteImages::DeleteBeforeUnKnownImage(const Files& earlier, std::size_t unknown) {
  constexpr std::string_view kTag = "CMarsk::DeleteBeforeUnKnownImage";
  if (keep().size() < unknown) return;
  for (const auto& file : earlier) {
    TraceAlways(kTag, "-->Delete UnKnown image file=[%s]", file.string());
    std::error_code error;
    std::filesystem::remove(file, error);
    if (error) TraceError(kTag, "Could not delete %s: %s", file.string(), error.message());
  }
}
