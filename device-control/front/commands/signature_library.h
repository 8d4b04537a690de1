// The outside library `gbrs`, which tells whether two signatures are of the same note. It isn't shipped;
// docs/service-protocol.md describes its four entries. One thread at a time may call it.
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/dynamic_library.h"

class SignatureLibrary {
 public:
  using References = std::array<std::vector<Byte>, 4>;  // front top, front bottom, back top, back bottom
  struct Match {
    std::string file;
    int score;
  };

  SignatureLibrary();
  bool isLoaded() const { return setReferences_ && findMatching_ && getMatching_ && clearResults_; }

  // Begins a comparison: what the last one has found is forgotten. False: the library can't use them.
  bool setReferences(const References& references) const;
  // The files of the folder that hold a signature of that note.
  std::vector<Match> findMatches(const std::filesystem::path& folder) const;

 private:
  using SetReferences = int(const Byte*, std::uint32_t, const Byte*, std::uint32_t, const Byte*, std::uint32_t,
                            const Byte*, std::uint32_t);
  using FindMatching = int(const char* folder);
  using GetMatching = int(char* name, std::uint32_t room, int index);
  using ClearResults = int();

  DynamicLibrary library_;
  SetReferences* const setReferences_;
  FindMatching* const findMatching_;
  GetMatching* const getMatching_;
  ClearResults* const clearResults_;
};
