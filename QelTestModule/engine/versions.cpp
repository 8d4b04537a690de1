// The last version answers as texts.
#include <algorithm>
#include <mutex>

#include "QelTestModule/engine/test_module.h"
#include "platform/text.h"

namespace {

// Ends where the answer has a zero byte or ends itself.
std::string filledIn(const VersionPiece& piece, const CommandStore::Row& answer) {
  const auto bytes = answer.bytes();
  const auto characters = printable(bytes.subspan(std::min(piece.place, bytes.size())));
  std::string text;
  std::size_t next = 0;
  for (const char c : piece.format) {
    if (c == '#' && next == characters.size()) break;
    text += c == '#' ? characters[next++] : c;
  }
  return text;
}

std::string boardKind(const BoardField& field, const CommandStore::Row& answer) {
  const auto bytes = answer.bytes();
  const auto value = textOf(bytes.subspan(std::min(field.place, bytes.size()))).substr(0, field.yes.size());
  return value == field.yes ? "TRUE" : value == field.no || value == field.alsoNo ? "FALSE" : "X";
}

}  // namespace

std::string CQelTestModule_BL::GetVersionString(Byte unit, int kind) {
  const std::shared_lock inUse(life_);
  const Unit* of = unitOf(unit);
  if (!of || !of->connected || !of->store) return {};
  const VersionRules& rules = *of->row->versions;
  const auto* answer = of->store->findAnswer('A', of->row->version.code, of->row->version.type);
  if (!answer) return {};
  if (rules.readsAgain && queued_ && answer->at(0) == 0xEE) {
    sendVersionRead(unit);
    return {};
  }
  std::string text;
  for (const auto& piece : kind != 0 && !rules.databaseLine.empty() ? rules.databaseLine : rules.line)
    text += filledIn(piece, *answer);
  return text;
}

std::string CQelTestModule_BL::GetVersionString(const std::string& board, const std::string& field,
                                                const std::string&) {
  const std::shared_lock inUse(life_);
  const auto boardName = upperCase(board), name = upperCase(field);
  const Unit& of = boardName == "BC" ? checker_ : main_;
  const auto* answer = of.store ? of.store->findAnswer('A', of.row->version.code, of.row->version.type) : nullptr;
  if (!answer) return {};
  for (const auto& known : of.row->versions->fields)
    if (known.board == boardName && known.name == name) return filledIn(known.piece, *answer);
  for (const auto& known : of.row->versions->boards)
    if (known.board == boardName && name == "BD") return boardKind(known, *answer);
  return {};
}
