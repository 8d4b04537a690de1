// How the notes that a reject or retract has put into the units are told to the application: by four fixed values.
#pragma once

#include <string_view>
#include <utility>

#include "device-control/recycler/data/records.h"

// Notes of "100", "50", "20" and "10", and as "NG" all others.
using ValueCounts = std::array<std::pair<std::string_view, std::int64_t>, 5>;
ValueCounts countsByValue(const NOTENUMBERLIST& notes, const NoteTypes& types);
