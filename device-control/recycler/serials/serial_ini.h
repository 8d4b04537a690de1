// The two formats of SNRInfo.ini. Each gives the whole text of the file; every name in it has passed the bank's
// mapping.
#pragma once

#include "device-control/recycler/serials/fsn_wrapper.h"
#include "device-control/recycler/serials/note_classes.h"

// One operation, as its records tell it.
struct SerialReport {
  LocalTime time;
  int command = 0;        // of XFS
  int operationMode = 3;  // 1 dispense, 2 store, 3 all others, 4 count
  std::vector<ListedNote> notes{};
  std::filesystem::path imageFolder{};
};

// An empty `fsnFile` isn't named.
std::string firstIniFormat(const SerialReport& report, const CQelVornProperty& options,
                           const std::filesystem::path& fsnFile);
std::string secondIniFormat(const SerialReport& report, const CQelVornProperty& options, const CQelFsnWrapper& fsn);
