#include "device-control/recycler/checker/serial_images.h"

#include <utility>

#include "device-control/recycler/checker/job_texts.h"
#include "device-control/recycler/checker/serial_block.h"
#include "device-control/recycler/checker/unknown_note_images.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kTag = "CMarsk::ConvertJPGImage";
constexpr char kListName[] = "BCNOTEIMAGELIST";
constexpr std::size_t kListEntries = 260;

struct ListEntry {
  U16 width, planeHeight;
  Byte bits;
  Bytes<2 * Payload::kPlaneSize> sides;
  Bytes<3> padding;
  U32 awaitsConversion;  // never: each is converted as it comes
};
static_assert(sizeof(ListEntry) == 177'420 && BillChecker::kLastPosition <= kListEntries);

fs::path wholeNoteBeside(const fs::path& file) {
  return file.parent_path() / (file.stem().string() + "_Note" + file.extension().string());
}

}  // namespace

SerialImages::SerialImages(const CQelVornProperty& options, BillChecker& checker, Retention& files)
    : options_(options), checker_(checker), files_(files), listFile_(options.GetConfigDir()) {
  std::error_code ignored;
  if (options.GetSaveSerialNoteImage() != 0)
    list_ = listFile_.Open(kListName, kListEntries * sizeof(ListEntry), 1);
  else
    fs::remove(Qel_MakePath(options.GetConfigDir(), kListName, "dat"), ignored);
}

void SerialImages::ReadSerialImages(PassedNotes passed, bool forIniFile, const Progress& progress,
                                    const std::stop_token& stop) {
  const JobTrace trace(jobs::kSerialImages);
  if (!checker_.countImages(BillChecker::Use::Picture, 1) || stop.stop_requested()) return;
  const auto block = checker_.readImage(ImageKind::SerialBlock, 0);
  if (!block || block->bytes().empty()) return;
  {
    const JobTrace parsing(jobs::kSerialBlock);
    GetParserSerialImage(block->bytes(), passed, options_, files_, stop);
  }
  for (std::size_t i = 0; i < passed.notes.size(); ++i) progress(i, passed.notes[i]);
  const bool wantsWholeNotes = forIniFile && options_.GetSaveSerialNoteImage() & rowOf(passed.passage).pictureBit;
  if (wantsWholeNotes && !stop.stop_requested()) readWholeNotes(passed, progress, stop);
  TraceAlways(jobs::kSerialBlock.tag, "##SET EVENT ITEM INFO");
}

void SerialImages::readWholeNotes(PassedNotes& passed, const Progress& progress, const std::stop_token& stop) {
  const JobTrace trace(jobs::kWholeNotes);
  std::fill_n(list_.data(), std::min(std::exchange(usedBytes_, 0), list_.size()), Byte{0});
  const int notes = checker_.countImages().value_or(0);
  for (int position = 1; position <= notes && !stop.stop_requested(); ++position) {
    const auto place = static_cast<std::size_t>(position - 1);
    if (place >= passed.notes.size() || passed.notes[place].serialImage.empty()) {
      TraceAlways(kTag, "ImagePath is Null!!");
      continue;
    }
    const auto image = checker_.readImage(ImageKind::Note, position);
    if (!image || stop.stop_requested()) return;  // it may be of the next command's notes
    const auto sides = image->sides();
    keepInList(position, sides);
    passed.notes[place].fullImage = saveWholeNote(passed, position, sides);
    progress(place, passed.notes[place]);
  }
}

void SerialImages::keepInList(int position, std::span<const Byte> sides) {
  if (list_.empty() || sides.empty()) return;
  auto& entry = reinterpret_cast<ListEntry*>(list_.data())[position - 1];
  usedBytes_ = static_cast<std::size_t>(position) * sizeof entry;
  entry.width = Payload::kWidth;
  entry.planeHeight = Payload::kHeight;
  entry.bits = 8;
  std::ranges::copy(sides, entry.sides.begin());
}

// Gives the file that the records name; empty when it isn't there.
fs::path SerialImages::saveWholeNote(const PassedNotes& passed, int position, std::span<const Byte> sides) {
  const auto jpeg = jpegOfSides(options_, sides, position);
  if (!jpeg) return {};
  Bytes<256> head;
  putNumber(head, 8, 2, sizeof head);
  auto file = wholeNoteBeside(serialImageFile(passed, position, options_));
  bool isThere = files_.save(kTag, file, gsnOf(head, *jpeg));
  if (options_.GetEnableSerialImageToJPG() == 1) {
    file = wholeNoteBeside(passed.notes[static_cast<std::size_t>(position - 1)].serialImage);
    isThere = files_.save(kTag, file, *jpeg);
  }
  return isThere ? file : fs::path();
}
