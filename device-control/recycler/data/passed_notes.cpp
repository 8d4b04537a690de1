#include "device-control/recycler/data/passed_notes.h"

const PassageRow& rowOf(Passage passage) {
  // In the order of `Passage`.
  static constexpr PassageRow kRows[] = {
      {0x11, 0x02, "IN", "IN", "IN", "Cash", 4, 0x23},
      {0x11, 0x04, "STORE", "STORE", "END", "Store", 2, 0x81},
      {0x11, 0x08, "ROLLBACK", "ROLLBACK"},
      {0x22, 0x20, "OUT", "OUT", "OUT", "Dispense", 1, 0x41},
      {0x44, 0x10, "CSMRETRACT", "RETRACT", "RETRACT", "RetractFromCSM", 3, 0x05},
      {0x44, 0x10, "TERETRACT", "RETRACT"},
  };
  return kRows[static_cast<int>(passage)];
}

std::filesystem::path serialFolderOf(const PassedNotes& passed, const std::filesystem::path& logDir) {
  return logDir / passed.time.text("Tibrant/SERIALNUMBERS/%04d/%02d/%02d") / rowOf(passed.passage).pictureWord;
}
