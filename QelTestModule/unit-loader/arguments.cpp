#include "QelTestModule/unit-loader/arguments.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

constexpr std::pair<int, const char*> kErrorNames[] = {
    {kArgSuccess, "SUCCESS"},
    {kArgConnectFail, "CONNECT_FAIL"},
    {kArgWrongUnit, "WRONG_UNIT"},
    {kArgWrongCommand, "WRONG_COMMAND"},
    {kArgWrongSubCommand, "WRONG_SUB_COMMAND"},
    {kArgLoadingFail, "LOADING_FAIL"},
    {kArgNoResponse, "NO_RESPONSE"},
    {kArgErrorResponse, "ERROR_RESPONSE"},
    {kArgFalse, "FALSE"},
    {kArgTrue, "TRUE"},
};

constexpr std::string_view kUnits[] = {"Quillo", "Marsk",  "Pelvo",  "Sorvel", "Kintra", "Obrix",  "Jespar",
                                       "Trilsa", "Wemble", "Zendar", "Drosk",  "Melvic", "Krellan"};

std::string fieldBehind(std::string_view marker, std::string_view line) {
  const auto place = line.find(marker);
  if (place == line.npos) return {};
  auto field = line.substr(place + marker.size());
  for (const std::string_view next : {" -U:", " -C:", " -S:", " -V:"}) field = field.substr(0, field.find(next));
  return std::string(field);
}

}  // namespace

std::string argErrorText(int code) {
  const auto* name = std::ranges::find(kErrorNames, code, &std::pair<int, const char*>::first);
  const std::string known = name == std::end(kErrorNames) ? "UNKNOWN" : name->second;
  return "ARG_ERRORCODE_" + known + " (" + std::to_string(code) + ")";
}

int argFailed(int code, const std::string& reason) {
  std::fprintf(stderr, "%s: %s\n", argErrorText(code).c_str(), reason.c_str());
  return code;
}

std::optional<Arguments> ParseArguments(std::string_view commandLine) {
  Arguments arguments{fieldBehind("-U:", commandLine), fieldBehind("-C:", commandLine), fieldBehind("-S:", commandLine),
                      fieldBehind("-V:", commandLine)};
  for (auto* field : {&arguments.unit, &arguments.command, &arguments.subCommand}) {
    std::erase(*field, ' ');
    if (field->empty()) return std::nullopt;
  }
  return arguments;
}

bool IsSupportedUnit(std::string_view unit) { return std::ranges::find(kUnits, unit) != std::end(kUnits); }

std::string refusalOfUnit(const std::string& unit, std::span<const std::string> models) {
  if (std::ranges::find(models, unit) == models.end()) return unit + ": not in the model list";
  return IsSupportedUnit(unit) ? "" : unit + ": this program doesn't know the unit";
}
