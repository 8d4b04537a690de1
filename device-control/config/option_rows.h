// The lines of options.def as a table, in their order, and how a number is read. For the sources of CQelVornProperty.
#pragma once

#include <cstdint>
#include <string_view>

#include "device-control/config/rules.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"

enum class OptionKind { kNumber, kText, kPath };

struct OptionRow {
  OptionKind kind;
  std::string_view key, name;
  std::uint32_t number;  // default
  std::uint32_t (*rule)(std::uint32_t);
  std::string_view text;  // default
};

inline constexpr auto kOptionRows = [] {
  using namespace keys;
  using namespace rules;
  return std::to_array<OptionRow>({
#define NUMBER(accessor, key, name, otherwise, ...) {OptionKind::kNumber, key, name, otherwise, __VA_ARGS__, ""},
#define FLAG NUMBER
#define COMBINED NUMBER
#define TEXT(accessor, key, name, otherwise) {OptionKind::kText, key, name, 0, asStored, otherwise},
#define PATH(accessor, key, name, otherwise) {OptionKind::kPath, key, name, 0, asStored, otherwise},
#include "device-control/config/options.def"
  });
}();

inline std::uint32_t storedNumber(std::string_view key, std::string_view name, std::uint32_t otherwise) {
  return static_cast<std::uint32_t>(Qel_GetRegIntValue(key, name, static_cast<int>(otherwise), false));
}
