// Pictures of retracted notes that nobody could name: both sides in one JPEG file, the evidence for a customer's claim.
#pragma once

#include <filesystem>
#include <mutex>
#include <span>
#include <stop_token>
#include <vector>

#include "device-control/recycler/checker/bill_checker.h"
#include "device-control/recycler/checker/retention.h"

// Two planes of a note as one picture. Nothing, with an error line, when there are none.
std::optional<std::string> jpegOfSides(const CQelVornProperty& options, std::span<const Byte> sides, int position);

class UnknownNoteImages {
 public:
  using Files = std::vector<std::filesystem::path>;

  UnknownNoteImages(const CQelVornProperty& options, BillChecker& checker, Retention& files)
      : options_(options), checker_(checker), files_(files) {}

  void fetch(const LocalTime& time, std::span<const int> positions, const std::stop_token& stop);

  // Gives the pictures since the last call, and forgets them: they stay unless the caller hands them in below.
  Files keep();
  // The notes of `earlier` have passed again, and so many were still unknown. The old pictures go only if each of those
  // has got a new one.
  void DeleteBeforeUnKnownImage(const Files& earlier, std::size_t unknown);

 private:
  const CQelVornProperty& options_;
  BillChecker& checker_;
  Retention& files_;
  std::mutex mutex_;
  Files recent_;  // guarded by it
};
