// What the name of a firmware or database file tells: the board that it is for, the program that it holds, and its
// version. Each is empty when the name tells nothing.
#pragma once

#include <string>
#include <string_view>

// In any case of letters.
std::string_view GetBoardTypeFromFileName(std::string_view name);  // "MAIN", "RBU", "BC", "CSM", "CST"
std::string_view GetEPTypeFromFileName(std::string_view name);     // "EPAP", "EPDB" and so on

// "V010203" or "T010203" anywhere in the name is "V01.02.03"; behind the last V or T, a date is "20.26.03.14".
std::string versionInFileName(std::string_view name);
