// The last version answers as texts.
#include <algorithm>
#include <mutex>

#include "QelTestModule/engine/test_module.h"
#include "platform/text.h"

namespace {

std::string boardKind(const BoardField& field, const CommandStore::Row& answer) {
  const auto bytes = answer.bytes();
  const auto value = textOf(bytes.subspan(std::min(field.place, bytes.size()))).substr(0, field.yes.size());
  return value == field.yes ? "TRUE" : value == field.no || value == field.alsoNo ? "FALSE" : "X";
}

}  // namespace

std::string filledIn(const VersionPiece& piece, std::span<const Byte> answer) {
  const auto characters = printable(answer.subspan(std::min(piece.place, answer.size())));
  std::string text;
  std::size_t next = 0;
  for (const char c : piece.format) {
    if (c == '#' && next == characters.size()) return text.append(piece.format.substr(piece.format.rfind('#') + 1));
    text += c == '#' ? characters[next++] : c;
  }
  return text;
}

// Null before the first one.
const CommandStore::Row* CQelTestModule_BL::versionAnswerOf(const Unit& unit) {
  return unit.store ? unit.store->findAnswer('A', unit.row->version.code, unit.row->version.type) : nullptr;
}

std::string CQelTestModule_BL::GetVersionString(Byte unit, int kind) {
  const std::shared_lock inUse(life_);
  const Unit* of = unitOf(unit);
  const auto* answer = of && of->connected ? versionAnswerOf(*of) : nullptr;
  if (!answer) return {};
  const VersionRules& rules = *of->row->versions;
  if (isSealed(*of->row, answer->at(0))) {
    if (rules.readsAgain && queued_) sendVersionRead(unit);
    return {};
  }
  std::string text;
  for (const auto& piece : kind != 0 && !rules.databaseLine.empty() ? rules.databaseLine : rules.line)
    text += filledIn(piece, answer->bytes());
  return text;
}

std::string CQelTestModule_BL::GetVersionString(const std::string& board, const std::string& field,
                                                const std::string& database) {
  const std::shared_lock inUse(life_);
  const auto boardName = upperCase(board), name = upperCase(field);
  const Unit& of = boardName == "BC" ? checker_ : main_;
  const auto* answer = versionAnswerOf(of);
  if (!answer || isSealed(*of.row, answer->at(0))) return {};
  for (const auto& known : of.row->versions->fields)
    if (known.board == boardName && known.name == name) return filledIn(known.piece, answer->bytes());
  for (const auto& known : of.row->versions->boards)
    if (known.board == boardName && name == "BD") return boardKind(known, *answer);
  return boardName == "BC" && name == "EPDB" ? databaseVersion(database) : "";
}
