// What the name of a firmware or database file tells: the board that it is for and the program that it holds. In any
// case of letters; empty when the name tells nothing.
#pragma once

#include <string_view>

std::string_view GetBoardTypeFromFileName(std::string_view name);  // "MAIN", "RBU", "BC", "CSM", "CST"
std::string_view GetEPTypeFromFileName(std::string_view name);     // "EPAP", "EPDB" and so on
