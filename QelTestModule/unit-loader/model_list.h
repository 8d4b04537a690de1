// The units that the download tool offers. The list lies enciphered below the installation root, as UnitLoader.dat;
// its plain form, UnitLoader.ini, is there only for a moment at each start:
//
//   [MODEL]
//   COUNT=2
//   0=Marsk
//   1=Trilsa
//
// The password stands in keys/model-list.key. Failures are told on standard error.
#pragma once

#include <string>
#include <vector>

bool EncryptModelFile();  // the plain form stays
bool DecryptModelFile();  // false: a plain form that was there is still there

// From the plain form, which is deleted in every case.
std::vector<std::string> LoadModelList();
