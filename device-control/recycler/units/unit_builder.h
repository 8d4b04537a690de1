// The table of physical units from what the device tells about itself: build makes it, refresh follows changed
// cassettes. Neither touches a count.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/data/system_reply.h"
#include "device-control/recycler/rules/unit_status.h"

// What the last exchange has said of a cassette; with dwCreateCstOptionIfMissing it counts while that is missing.
struct CassetteOption {
  PhysicalType type;
  std::int64_t value;
  Currency currency;
};
using CassetteOptions = std::array<std::optional<CassetteOption>, kCassettes>;

// The note IDs that the settings give to a cassette of this type: five digits, the last four name its note set.
std::vector<int> notesBySwitches(const NoteTypes& types, const Text<6>& type, const Currency& currency);

class UnitBuilder {
 public:
  // `currencies`: how many are configured; with a single one, cassettes of another nation are taken for it.
  UnitBuilder(const CQelVornProperty& options, const DeviceFacts& device, const NoteTypes& types,
              std::size_t currencies, const CassetteOptions& exchanged);

  void build(PhysicalUnits& units, const SystemReply& system) const;
  // The places of cassettes that are other ones now. `changedUnits`: one that had no value gets another try.
  std::vector<std::size_t> refresh(PhysicalUnits& units, const SystemReply& system, bool changedUnits) const;

  static bool sharesCassetteE(const CQelVornProperty& options, const SystemReply& system);
  static UnitMaxima maxima(const CQelVornProperty& options);

 private:
  struct NoteSet {
    int nation;  // 251: all
    Currency currency;
    std::vector<int> ids;
  };

  void buildCassette(PCUINFO& unit, std::size_t place, const SystemReply& system) const;
  void buildSharedCassette(PCUINFO& unit) const;
  void takeAllTypes(PCUINFO& unit) const;
  void buildOtherUnit(PCUINFO& unit, std::size_t place) const;
  void identify(PCUINFO& unit, std::size_t place, const CassetteBlock& block) const;
  void setUpMissing(PCUINFO& unit, std::size_t place, NoteSet& notes) const;
  void takeDefaults(PCUINFO& unit, std::size_t place) const;
  void refreshCassette(PCUINFO& unit, std::size_t place, const CassetteBlock& block, bool changedUnits) const;
  void takeNoteSet(PCUINFO& unit, const NoteSet& notes) const;
  void takeAllNotes(PCUINFO& unit, int nation) const;
  void markLevel2Position(PCUINFO& unit, std::size_t place) const;
  NoteSet nationOf(const CassetteBlock& block, std::size_t place) const;
  PhysicalType typeBySwitch(bool recycling, std::int64_t value, const Currency& currency) const;

  const CQelVornProperty& options_;
  const DeviceFacts& device_;
  const NoteTypes& types_;
  const std::size_t currencies_;
  const CassetteOptions& exchanged_;
  const bool extended_;  // set up by the settings of the host, not by the switches of the cassettes
};
