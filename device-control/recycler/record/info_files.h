// Two INI files with totals that outlive restarts and exchanges: what each cassette gave out (Dispinfo_Marsk.ini), and
// a line for each day with the reject statistics of the device (RejInfo_Marsk.ini).
//
// No money depends on them, so no customer waits for their flushes: they are written behind, in the order of the calls.
#pragma once

#include <array>
#include <filesystem>
#include <functional>
#include <span>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/records.h"
#include "platform/ini_file.h"
#include "platform/worker.h"

class InfoFiles {
 public:
  explicit InfoFiles(const CQelVornProperty& options);
  ~InfoFiles() { awaitWritten(); }

  void awaitWritten() const { writer_.waitForJobs(kNoLimit); }

  using Counts = std::array<std::uint32_t, kUnits>;
  // Only units that dispense are kept. "CstCount1" is cassette A.
  void addPicked(const PhysicalUnits& units, const Counts& notes) const { add("CstCount", units, notes); }
  void addPresented(const PhysicalUnits& units, const Counts& notes) const { add("UserCount", units, notes); }

  // Cassettes have changed places, and bring their totals along. `origins`: where that of each place was before.
  void rearrange(const std::array<std::size_t, kCassettes>& origins) const;

  // Adds to the line of today: notes that the bill checker saw, then the device's statistics.
  void addRejects(int notes, std::span<const Byte, 32> statistics) const;

 private:
  void add(std::string_view key, const PhysicalUnits& units, const Counts& notes) const;
  void update(const std::filesystem::path& file, std::function<bool(IniFile&)> change) const;

  const std::filesystem::path dispenses_, rejects_;
  mutable Worker writer_;
};
