// The units that an installation offers. Their list lies enciphered in UnitLoader.dat; docs/unit-loader.md shows it.
// UnitLoader.ini is its plain form, which a delivery is made from; at a start it exists for a moment only.
//
// Both lie in the application folder. The caller holds the lock of the only instance.
#pragma once

#include <string>
#include <vector>

// Each gives false when nothing was written, and then tells why.
bool EncryptModelFile(std::string* why = nullptr);  // UnitLoader.ini into UnitLoader.dat
bool DecryptModelFile(std::string* why = nullptr);  // and back

// The names in UnitLoader.ini, which is then gone.
std::vector<std::string> LoadModelList();
