// What a script asks of UnitLoader, and the codes that it goes by. docs/unit-loader.md tells both.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

enum ArgErrorCode : int {
  kArgSuccess = 0,
  kArgConnectFail = 1,
  kArgWrongUnit = 2,
  kArgWrongCommand = 3,
  kArgWrongSubCommand = 4,
  kArgLoadingFail = 5,
  kArgNoResponse = 10,
  kArgErrorResponse = 11,
  kArgFalse = 50,
  kArgTrue = 51,
  kArgVersion = 100,  // and the number that was asked for
};
constexpr int kLargestExitCode = 255;  // the system keeps 8 bits

std::string argErrorText(int code);  // "ARG_ERRORCODE_SUCCESS (0)"
// Tells code and reason on standard error, and gives the code back.
int argFailed(int code, const std::string& reason);

struct Arguments {
  std::string unit, command, subCommand, value;
};
// Nothing when unit, command or sub command are missing.
std::optional<Arguments> ParseArguments(std::string_view commandLine);

bool IsSupportedUnit(std::string_view unit);
// For people: why a site with this model list doesn't serve the unit. Empty when it does.
std::string refusalOfUnit(const std::string& unit, std::span<const std::string> models);

// UnitLoader loads these two by name, and ends with what they give. The program has a C++ library of its own, so
// nothing but C types may pass here.
//
// Of the library ArgumentCommand: runs the command for its unit, a supported one.
extern "C" int runArgumentCommand(const char* commandLine) noexcept;
// Of the library UserInterface: shows the window until the operator closes it.
extern "C" int runUserInterface(const char* const* models, int count) noexcept;
