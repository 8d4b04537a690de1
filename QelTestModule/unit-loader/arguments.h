// What a script asks of UnitLoader, and the codes that it goes by. docs/unit-loader.md tells both.
#pragma once

#include <optional>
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
std::string argErrorText(int code);  // "ARG_ERRORCODE_SUCCESS (0)"
// Tells code and reason on standard error, and gives the code back.
int argFailed(int code, const std::string& reason);

struct Arguments {
  std::string unit, command, subCommand, value;
};
// Nothing when unit, command or sub command are missing.
std::optional<Arguments> ParseArguments(std::string_view commandLine);

bool IsSupportedUnit(std::string_view unit);

// Runs the command for its unit, a supported one, and gives the exit code. UnitLoader loads it by name from the library
// ArgumentCommand. The program has a C++ library of its own, so nothing but C types may pass here.
extern "C" int runArgumentCommand(const char* commandLine) noexcept;
