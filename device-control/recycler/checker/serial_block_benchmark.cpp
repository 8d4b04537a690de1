// Turning a block of serial numbers into files costs little more than their JPEG encoding.
#include "device-control/recycler/checker/serial_block.h"

#include <fstream>
#include <random>

#include "platform/picture.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

constexpr int kNotes = 200, kWidth = 200, kHeight = 48;

// Two images each, with the grain of a scan.
std::vector<SerialRecord> records() {
  std::vector<SerialRecord> all(kNotes);
  std::minstd_rand random;
  for (auto& record : all) {
    record.head.first = record.head.second = {1, kWidth, kHeight, 0, 8};
    for (const auto area : {std::span<Byte>(record.firstArea), std::span<Byte>(record.secondArea)})
      for (auto& pixel : area) pixel = static_cast<Byte>(160 + random() % 32);
  }
  return all;
}

}  // namespace

int main() {
  const TestRoot root;
  const CQelVornProperty options;
  Retention files(options);
  const auto all = records();
  const std::span block(reinterpret_cast<const Byte*>(all.data()), all.size() * sizeof(SerialRecord));

  // Each round writes new files, as each command does.
  PassedNotes passed{.passage = Passage::Dispense, .time = LocalTime::now(), .notes = std::vector<PassedNote>(kNotes)};
  passed.time.second = 0;
  const auto parse = [&] {
    ++passed.time.second;
    GetParserSerialImage(block, passed, options, files);
  };
  int written = 0;
  const auto plainly = [&] {
    for (const auto& record : all)
      for (const auto area : {std::span<const Byte>(record.firstArea), std::span<const Byte>(record.secondArea)})
        std::ofstream(root / formatted("%d.jpg", ++written))
            << *jpegOf(*Picture::grey(kWidth, kHeight, area), static_cast<int>(options.GetImageQuality4Jpg()));
  };
  const bool holds =
      ratioHolds("A block of 200 records into files, their images encoded and written", 2, 15, 1, parse, plainly);
  return holds && wasDone("The last picture", fs::exists(passed.notes.back().serialImage)) ? 0 : 1;
}
