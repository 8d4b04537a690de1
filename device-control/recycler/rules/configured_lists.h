// Two lists in the bill-checker settings: the currencies that the terminal takes, and notes whose rejects end a count.
#pragma once

#include <string_view>
#include <vector>

#include "device-control/recycler/data/records.h"

std::vector<Currency> currenciesFrom(std::string_view text);     // "CNY,USD"; other lengths are left out
std::vector<DeviceNote> rejectNotesFrom(std::string_view text);  // "1/0/3/5": nation, series, index, count

// The terminal was set to other currencies than those of the note types, and to as many.
bool areOtherCurrencies(const std::vector<Currency>& configured, const OPERATIONINFO& record);
