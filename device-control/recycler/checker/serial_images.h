// The pictures that go with the serial numbers of a command: first each number's own, then, with
// dwSaveSerialNoteImage, both sides of each note. One job at a time.
#pragma once

#include <functional>
#include <span>
#include <stop_token>

#include "device-control/recycler/checker/bill_checker.h"
#include "device-control/recycler/checker/retention.h"
#include "device-control/recycler/data/passed_notes.h"
#include "device-control/support/shared_memory_file.h"

class SerialImages {
 public:
  // Is told each note that has gained something, with its place: whoever stops waiting has what came until then.
  using Progress = std::function<void(std::size_t place, const PassedNote& note)>;

  SerialImages(const CQelVornProperty& options, BillChecker& checker, Retention& files);

  // `forIniFile`: that is to be written, and whole notes are made only for it to name them.
  void ReadSerialImages(PassedNotes passed, bool forIniFile, const Progress& progress, const std::stop_token& stop);

 private:
  void readWholeNotes(PassedNotes& passed, const Progress& progress, const std::stop_token& stop);
  void keepInList(int position, std::span<const Byte> sides);
  std::filesystem::path saveWholeNote(const PassedNotes& passed, int position, std::span<const Byte> sides);

  const CQelVornProperty& options_;
  BillChecker& checker_;
  Retention& files_;
  CSharedMemoryFile listFile_;        // written when this object ends
  std::span<Byte> list_;              // the planes of the last notes; empty without the option
  std::size_t usedBytes_ = SIZE_MAX;  // zeros follow; at first it holds what the file held
};
