#include "QelTestModule/unit-loader/file_names.h"

#include <span>

#include "platform/text.h"

namespace {

struct Rule {
  std::string_view part;  // anywhere in the name, in any case of letters
  std::string_view type;
};

// The first that fits counts.
constexpr Rule kBoards[] = {{".NDB", "MAIN"}, {"RBU", "RBU"}, {"MAIN", "MAIN"},
                            {"BC", "BC"},     {"CSM", "CSM"}, {"CST", "CST"}};
constexpr Rule kKinds[] = {{".NDB", "EPDB"}, {"EPAP", "EPAP"}, {".AIS", "EPAP"},  {"OBRIX_EP", "EPAP"},
                           {"EPBT", "EPBT"}, {"EPFP", "EPFP"}, {".FPGA", "EPFP"}, {"EPPRT", "EPPRT"},
                           {"EPPL", "EPPL"}, {"EPDB", "EPDB"}, {".DAT", "EPDB"},  {"EPFT", "EPFT"},
                           {"EPDL", "EPDL"}, {"EPDN", "EPDL"}};

std::string typeOf(std::string_view name, std::span<const Rule> rules) {
  const std::string capitals = upperCase(name);
  for (const auto& [part, type] : rules)
    if (capitals.find(part) != capitals.npos) return std::string(type);
  return "";
}

}  // namespace

std::string GetBoardTypeFromFileName(std::string_view name) { return typeOf(name, kBoards); }
std::string GetEPTypeFromFileName(std::string_view name) { return typeOf(name, kKinds); }
