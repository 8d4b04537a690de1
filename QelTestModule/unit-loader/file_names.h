// What the name of a firmware or note-database file tells about its place in a unit. Empty when it tells nothing.
#pragma once

#include <string>
#include <string_view>

std::string GetBoardTypeFromFileName(std::string_view name);  // "MAIN", "RBU", "BC", "CSM", "CST"
std::string GetEPTypeFromFileName(std::string_view name);     // "EPAP", "EPDB" and so on
