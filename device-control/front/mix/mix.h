// How many notes each cash unit gives for an amount: as many of the largest value as can be, then of the next.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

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
};

class CSimpleMix {
 public:
  struct MixType {
    std::uint16_t number;
    MixAlgorithm algorithm;
    std::string name;
  };

  explicit CSimpleMix(const MixOptions& options);

  const std::vector<MixType>& mixTypes() const { return types_; }

  // 0 and the notes of each unit, or: -304 no such mix number, -306 no mix of these notes, -307 it would take more
  // than the maximum.
  int MixCalculate(MixRequest& request) const;

 private:
  const MixOptions options_;
  std::vector<MixType> types_;
};
