// The kinds of shutter that may stand in front of the recycler's own, numbered as dwOutterShutter has them.
#pragma once

#include <cstdint>

enum class OuterKind : std::uint32_t { None = 0, Usb = 1, Serial = 2, Tessly = 3, Library = 4 };

// These are devices of the communication library; the last kind brings a library of its own.
constexpr bool isOnLink(OuterKind kind) { return kind != OuterKind::None && kind != OuterKind::Library; }
