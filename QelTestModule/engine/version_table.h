// How each model is asked for its versions, and where its answer has them. Places count from the answer's first byte.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "QelTestModule/engine/filling.h"

// Each '#' is a character of the answer, from `place` on.
struct VersionPiece {
  std::string_view format;
  std::size_t place;
};
// The characters end where the answer has a zero byte or ends itself. What parts the piece from the next one stays.
std::string filledIn(const VersionPiece& piece, std::span<const Byte> answer);

struct VersionField {
  std::string_view board;  // "MAIN", "RBU", "CSM", "BC"
  std::string_view name;   // "EPAP"
  VersionPiece piece;
};
// "BD" of a board: TRUE, FALSE or X.
struct BoardField {
  std::string_view board;
  std::size_t place;
  std::string_view yes, no, alsoNo = no;
};

struct VersionRules {
  std::span<const Filling> command = {};
  std::span<const VersionPiece> line = {};
  std::span<const VersionPiece> databaseLine = {};
  std::span<const VersionField> fields = {};
  std::span<const BoardField> boards = {};
  bool readsAgain = false;  // an enciphered answer leads to another read
};

extern const VersionRules kSorvelVersions, kKintraVersions, kJesparVersions, kMarskVersions, kPelvoVersions,
    kTazelVersions, kQuilloVersions, kHarluneVersions, kDroskVersions, kMelvicVersions, kKrellanVersions,
    kObrixVersions, kTrilsaVersions, kWembleVersions, kZendarVersions, kGorvixVersions, kHestleVersions, kFerowVersions,
    kNadrinVersions, kBazletVersions, kOstrelVersions, kTolvarVersions, kYandroVersions, kFandorVersions,
    kRuskelVersions;
