// Pictures of retracted notes that nobody could name: both sides in one JPEG file, the evidence for a customer's claim.
// One call at a time.
#pragma once

#include <filesystem>
#include <span>
#include <stop_token>
#include <vector>

#include "device-control/recycler/checker/bill_checker.h"
#include "device-control/recycler/checker/retention.h"

// Two planes of a note as one picture. Nothing, with an error line, when there are none.
std::optional<std::string> jpegOfSides(const CQelVornProperty& options, std::span<const Byte> sides, int position);

class UnknownNoteImages {
 public:
  UnknownNoteImages(const CQelVornProperty& options, BillChecker& checker, Retention& files)
      : options_(options), checker_(checker), files_(files) {}

  void fetch(const LocalTime& time, std::span<const int> positions, const std::stop_token& stop);

  // The pictures since the last of these two calls: they stay for good, or go since their notes have passed again.
  void keep() { recent_.clear(); }
  void DeleteBeforeUnKnownImage();

 private:
  const CQelVornProperty& options_;
  BillChecker& checker_;
  Retention& files_;
  std::vector<std::filesystem::path> recent_;
};
