// The recycler and its bill checker as the program `simulator` plays them.
#pragma once

#include "simulator/devices.h"

// "Marsk", "Marsk-40", "Marsk-secure" or "Ferow"; null for any other word.
std::unique_ptr<SimulatedDevice> marskNamed(const std::string& word);
