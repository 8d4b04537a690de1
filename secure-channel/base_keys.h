// The secrets that host and device firmware share, from keys/secure-channel.ini below the installation root. They
// are in no program: installation writes them (docs/keys.md).
#pragma once

#include <array>
#include <optional>
#include <string>

#include "platform/bytes.h"

using BaseKey = std::array<Byte, 16>;

// Major, minor, revision, as every message carries them. The revision selects the base key. All zero when the file
// doesn't tell.
Bytes<3> engineVersion();

// Nothing, and an error line that names file and variant, when there is no such key.
std::optional<BaseKey> baseKey(int variant);

// Why no channel can be opened with the file as it is now, with the file's name; empty when it has all that is needed.
std::string whyNoBaseKey();
