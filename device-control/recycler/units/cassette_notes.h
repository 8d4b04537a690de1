// Which notes a cassette is for, and so its type and its value: by what the settings say of its place or its switches,
// or as the services have narrowed it. A cassette for which the table of types has no notes is out of service.
#pragma once

#include <optional>
#include <vector>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/data/records.h"

// What the last exchange has said of a cassette; with dwCreateCstOptionIfMissing it counts while that is missing.
struct CassetteOption {
  PhysicalType type;
  std::int64_t value;
  Currency currency;
};

class CassetteNotes {
 public:
  // `currencies`: how many are configured; with a single one, cassettes of another nation are taken for it.
  CassetteNotes(const CQelVornProperty& options, const DeviceFacts& device, const NoteTypes& typesBefore,
                const NoteTypes& types, std::size_t currencies, std::string_view traceTag);

  bool followSwitches() const { return bySwitches_; }  // of the cassettes; else the settings of the host

  // The same notes, and those that the new table adds to their kind. False: it has none of them.
  bool keep(PCUINFO& unit, std::size_t place, int nationTold) const;
  // For another cassette, or one that had none. Where the settings of the host decide, a place keeps its value but for
  // `anew`.
  void find(PCUINFO& unit, std::size_t place, int nationTold, bool anew) const;
  // By the settings of now. A cash-in cassette keeps what the services have narrowed.
  void followSettings(PCUINFO& unit, std::size_t place, int nationTold) const;
  void take(PCUINFO& unit, const CassetteOption& option) const;
  void takeAll(PCUINFO& unit) const;  // also unknown ones

 private:
  using NoteIds = std::vector<int>;
  int nationOf(std::size_t place, int told) const;
  NoteIds usual(const PCUINFO& unit, const NoteTypes& types, const Currency& currency) const;
  void judgeType(PCUINFO& unit, const NoteIds& ids, const Currency& currency) const;
  void set(PCUINFO& unit, NoteIds ids) const;

  const CQelVornProperty& options_;
  const NoteTypes& typesBefore_;
  const NoteTypes& types_;
  const std::size_t currencies_;
  const std::string_view tag_;
  const bool bySwitches_;
};

// The note IDs that the settings give to a cassette of this type: five digits, the last four name its note set.
std::vector<int> notesBySwitches(const NoteTypes& types, const Text<6>& type, const Currency& currency);
