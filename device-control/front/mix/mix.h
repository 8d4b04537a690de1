// How many notes each cash unit gives for an amount: as many of the largest value as can be, then of the next, or
// what a table of the bank says.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "device-control/front/mix/mix_tables.h"

struct MixRequest {
  struct Unit {
    std::uint32_t available = 0;
    std::uint32_t value = 0;  // 0: takes no part
    std::uint32_t notes = 0;  // the answer
  };
  std::uint16_t mixNumber = 0;
  std::uint32_t amount = 0;
  std::uint32_t maximumNotes = 0;
  std::vector<Unit> units;
};

enum class MixAlgorithm : std::uint16_t { MinimumNotes = 1, EqualEmptying = 2, EqualNotes = 3 };

struct MixOptions {
  std::uint32_t defaultAlgorithm = 0;  // 1 to 3: mix number 1 means that one, and 2 to 4 mean 1 to 3
  bool spareSmallUnits = false;        // minimum notes: of equal values, the unit with more notes gives
  bool secondNote = false;             // equal emptying and notes may take two at once where one leaves no mix
  std::filesystem::path folder{};      // of the tables
};

class CSimpleMix {
 public:
  struct MixType {
    std::uint16_t number;
    MixAlgorithm algorithm;
    std::string name;
  };

  explicit CSimpleMix(const MixOptions& options);

  const std::vector<MixType>& mixTypes() const { return types_; }  // the algorithms
  bool IsAlgorithmMixNumber(std::uint16_t number) const { return number != 0 && number <= types_.size(); }

  std::vector<MixTables::Table> mixTables() const { return tables_.all(); }
  MixTables::Table FindMixTable(std::uint16_t number) const { return tables_.find(number); }
  int SetMixTable(WFSCDMMIXTABLE table) { return tables_.set(std::move(table)); }

  // 0 and the notes of each unit, or: -304 no such mix number, -306 no mix of these notes, -307 it would take more
  // than the maximum, -334 the table has no row for the amount or names a value that no unit has.
  int MixCalculate(MixRequest& request) const;

 private:
  const MixOptions options_;
  const std::vector<MixType> types_;
  MixTables tables_;
};
