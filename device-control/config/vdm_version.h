// The vendor-mode library of the terminal shows the cash units. Older versions of it don't know all unit mappings.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

// "04.00.01.13" when the library is a link to a file that ends in ".so.4.0.1.13"; else empty.
std::string libraryVersion(const std::filesystem::path& library);

struct VdmVerdict {
  bool accepted;
  std::uint32_t mapping;  // without the bits that the library doesn't know
  bool operator==(const VdmVerdict&) const = default;
};

// `check` is dwCheckVdmFile: 0 accepts all, 1 adapts the mapping to the library, 2 refuses a library that is too old.
VdmVerdict judgeVdmVersion(std::string_view version, std::uint32_t mapping, std::uint32_t check);
