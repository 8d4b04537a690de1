#include "QelTestModule/unit-loader/file_names.h"

#include <span>
#include <string>

#include "platform/text.h"

namespace {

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

}  // namespace

std::string_view GetBoardTypeFromFileName(std::string_view name) { return meaningOf(name, kBoards); }
std::string_view GetEPTypeFromFileName(std::string_view name) { return meaningOf(name, kPrograms); }
