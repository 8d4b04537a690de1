#include "QelTestModule/unit-loader/file_names.h"

#include <algorithm>
#include <span>
#include <string>

#include "platform/text.h"

namespace {

constexpr std::string_view kDigits = "0123456789";

struct Rule {
  std::string_view part;  // of the name, in capital letters
  std::string_view meaning;
};

// The first rule that fits counts.
constexpr Rule kBoards[] = {{".NDB", "MAIN"}, {"RBU", "RBU"}, {"MAIN", "MAIN"},
                            {"BC", "BC"},     {"CSM", "CSM"}, {"CST", "CST"}};
constexpr Rule kPrograms[] = {{".NDB", "EPDB"}, {"EPAP", "EPAP"}, {".AIS", "EPAP"},  {"OBRIX_EP", "EPAP"},
                              {"EPBT", "EPBT"}, {"EPFP", "EPFP"}, {".FPGA", "EPFP"}, {"EPPRT", "EPPRT"},
                              {"EPPL", "EPPL"}, {"EPDB", "EPDB"}, {".DAT", "EPDB"},  {"EPFT", "EPFT"},
                              {"EPDL", "EPDL"}, {"EPDN", "EPDL"}};

std::string_view meaningOf(std::string_view name, std::span<const Rule> rules) {
  const std::string capitals = upperCase(name);
  for (const Rule& rule : rules)
    if (capitals.find(rule.part) != capitals.npos) return rule.meaning;
  return {};
}

// Digits in pairs; a letter in front belongs to the first pair.
std::string dotted(std::string_view token) {
  const std::size_t letters = kDigits.find(token[0]) == kDigits.npos;
  std::string text(token.substr(0, letters + 2));
  for (std::size_t pair = text.size(); pair < token.size(); pair += 2) (text += '.') += token.substr(pair, 2);
  return text;
}

}  // namespace

std::string_view GetBoardTypeFromFileName(std::string_view name) { return meaningOf(name, kBoards); }
std::string_view GetEPTypeFromFileName(std::string_view name) { return meaningOf(name, kPrograms); }

std::string versionInFileName(std::string_view name) {
  constexpr std::size_t kShortest = 7;
  for (auto rest = name.substr(0, name.rfind('.'));;) {
    const auto letter = rest.find_first_of("VT");
    const auto begin = letter != rest.npos ? letter : rest.find_first_of(kDigits);
    if (begin == rest.npos) return {};
    const auto end = std::min(rest.find_first_not_of(kDigits, begin + 1), rest.size());
    if (end - begin >= kShortest) return dotted(rest.substr(begin, end - begin));
    rest.remove_prefix(end);
  }
}
