#include "device-control/recycler/checker/serial_block.h"

#include <numeric>

#include "device-control/support/vorn_trace.h"
#include "platform/files.h"
#include "platform/password_cipher.h"
#include "platform/picture.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kTag = "CMarsk::GetParserSerialImage";
constexpr Byte kGrey = 8;

// The files of one record.
class RecordFiles {
 public:
  RecordFiles(const SerialRecord& record, const PassedNotes& passed, int position, const CQelVornProperty& options,
              Retention& files)
      : record_(record), passed_(passed), position_(position), options_(options), files_(files) {}

  // Gives the picture that the records name; empty when there is none.
  fs::path write(bool isDoubted) {
    const auto& head = record_.head;
    const bool isGrey = head.first.bits == kGrey, savesJpeg = options_.GetEnableSerialImageToJPG() == 1;
    const bool isEvidence = isDoubted && passed_.passage == Passage::Count && options_.GetSaveP6NoteSerialImage() == 1;
    Written first;
    if (!head.first.isPresent)
      TraceError(kTag, isGrey ? "Image Data is Null!" : "Image Data is Null");
    else
      first = writeImage(1, head.first, record_.firstArea, isGrey ? std::span<const Byte>() : record_.secondArea,
                         savesJpeg);
    if (isEvidence && !first.jpeg.empty()) files_.save(kTag, evidenceFile(), first.jpeg);
    if (isGrey && head.second.isPresent)
      writeImage(2, head.second, record_.secondArea, {}, savesJpeg || (isEvidence && head.first.isPresent));
    return first.file;
  }

 private:
  struct Written {
    std::string jpeg = {};
    fs::path file = {};  // the ".jpg" if that was asked for, else the ".gsn"
  };

  // Only a colour image has a `red` area.
  Written writeImage(int number, const SerialRecord::Image& image, std::span<const Byte> area,
                     std::span<const Byte> red, bool savesJpeg) {
    const auto picture = !red.empty()          ? Picture::colour(image.width, image.height, red, area, area)
                         : image.bits == kGrey ? Picture::grey(image.width, image.height, area)
                                               : std::nullopt;
    auto jpeg = picture ? jpegOf(*picture, static_cast<int>(options_.GetImageQuality4Jpg())) : std::nullopt;
    if (!jpeg) {
      TraceError(kTag, "Image %d of note %d doesn't fit its area: %d x %d, %d bits", number, position_, image.width,
                 image.height, image.bits);
      return {};
    }

    const auto head = bytesOf(record_.head);
    const auto gsn = serialImageFile(passed_, position_, options_, number);
    auto file = files_.save(kTag, gsn, gsnOf(head, *jpeg)) ? gsn : fs::path();
    if (savesJpeg) {
      file = jpegFile(gsn);
      if (!files_.save(kTag, file, *jpeg)) file.clear();
    }
    if (options_.GetMakeFileGBS() != 0) {
      const auto size = static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.height);
      files_.save(kTag, fs::path(gsn).replace_extension("gbs"),
                  std::string(textOf(head)).append(textOf(area).substr(0, size)).append(textOf(red).substr(0, size)));
    }
    return {std::move(*jpeg), file};
  }

  // The banks' names don't tell the two images apart: the second replaces the first.
  fs::path jpegFile(fs::path gsn) const {
    const auto& time = passed_.time;
    const auto clock = formatted("%02d%02d%02d", time.hour, time.minute, time.second);
    const auto bankFolder = [&] { return options_.GetSPSerialNoDir() / time.text("Image/%04d%02d%02d"); };
    switch (options_.GetBankCode()) {
      case 1: return gsn.replace_filename(formatted("%s%03d.jpg", clock, position_));
      case 2: return bankFolder() / formatted("%s%03d.jpg", clock, position_);
      case 8: return bankFolder() / formatted("%s_%03d.jpg", clock, position_ - 1);
      default: return gsn.replace_extension("jpg");
    }
  }

  fs::path evidenceFile() const {
    const auto serial = DecodeNoteSerial(record_.head);
    const int list = passed_.notes[static_cast<std::size_t>(position_ - 1)].record.reason() == NoteRecord::kIsSuspect;
    TraceAlways("CMarsk::EnableSaveP6NoteSerialImage", "##[%d] Index (%d) usP6Signature(%d)", list, position_,
                position_);
    return options_.GetP6ImageDir() / passed_.time.text("%04d%02d%02d") /
           formatted("%s_%s_%03d.jpg", passed_.time.text("%04d%02d%02d_%02d%02d%02d"),
                     serial.empty() ? "" : safeName(serial), position_);
  }

  const SerialRecord& record_;
  const PassedNotes& passed_;
  const int position_;
  const CQelVornProperty& options_;
  Retention& files_;
};

}  // namespace

std::string DecodeNoteSerial(const SerialRecord::Head& head) {
  if (head.isEnciphered != 1) return "";
  auto serial = withRc4(textOf(head.serialNumber), head.key);
  const auto end = serial.begin() + std::min<std::ptrdiff_t>(head.serialLength, std::ssize(serial));
  std::replace(serial.begin(), end, static_cast<char>(head.fillCharacter), '-');
  return printable(serial);
}

std::string gsnOf(std::span<const Byte> head, std::string_view jpeg) {
  const auto bytes = bytesOf(jpeg);
  const U16 sum = std::accumulate(bytes.begin(), bytes.end(), 0u);
  return std::string(textOf(head)).append(jpeg).append(textOf(bytesOf(sum)));
}

bool GetParserSerialImage(std::span<const Byte> block, PassedNotes& passed, const CQelVornProperty& options,
                          Retention& files, const std::stop_token& stop) {
  const auto records = block.size() / sizeof(SerialRecord);
  TraceAlways(kTag, "--->ImageCount(%d) Receive Size(%d)", records, block.size());
  if (block.size() % sizeof(SerialRecord) != 0) {
    TraceError(kTag, "image data is mismatch data!!");
    return false;
  }
  if (records > 0) TraceAlways(kTag, "##### START SAVE & PARSING #####");
  for (std::size_t i = 0; i < std::min(records, OperationReply::kNotes) && !stop.stop_requested(); ++i) {
    const auto& record = *reinterpret_cast<const SerialRecord*>(&block[i * sizeof(SerialRecord)]);
    PassedNote unlisted;  // the main unit has told of fewer notes
    auto& note = i < passed.notes.size() ? passed.notes[i] : unlisted;
    note.serialImage = RecordFiles(record, passed, static_cast<int>(i + 1), options, files).write(note.isDoubted);
    note.errorWords = record.head.errorWords;
    note.fieldData.assign(record.fieldData.begin(), record.fieldData.end());
  }
  TraceAlways(kTag, "##### END SAVE & PARSING #####");
  return true;
}

fs::path serialImageFile(const PassedNotes& passed, int position, const CQelVornProperty& options, int image) {
  const auto& time = passed.time;
  return serialFolderOf(passed, options.GetLogDir()) /
         formatted("Ferow_%02d%02d%02d_%03d_%02d.gsn", time.hour, time.minute, time.second, position, image);
}
