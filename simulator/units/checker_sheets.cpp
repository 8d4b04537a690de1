// The bill checkers but the Ferow, which has a machine of its own. Each text of a sheet differs from the others, so
// that a wrong place shows.
#include "simulator/units/unit_sheet.h"

namespace {

using namespace sheet;

constexpr DatabaseSheet kLongHeadDatabases = tenDatabasesFrom(42, true);

constexpr Placed kGorvixVersions[] = {
    {24, "V610203"}, {33, "62030405"}, {142, "B630405"}, {151, "A640506"}, {169, "P65060708"}};
constexpr Reply kGorvix[] = {{.code = 'J', .size = 186, .texts = kGorvixVersions, .does = Does::ListsDatabases},
                             {.code = 'D', .size = 512, .does = Does::KeepsImage}};

constexpr UnitSheet checker(std::string_view word, const Framing& framing, std::span<const Reply> replies,
                            const DatabaseSheet& databases, Byte restartRequest = 'Q') {
  return {
      .word = word, .framing = &framing, .replies = replies, .restartRequest = restartRequest, .databases = &databases};
}

constexpr UnitSheet kSheets[] = {
    checker("Gorvix", kLongCheckerFraming, kGorvix, kLongHeadDatabases),
    checker("Kintra_Ferow", kLongCheckerFraming, kGorvix, kLongHeadDatabases),
};

}  // namespace

std::span<const UnitSheet> checkerSheets() { return kSheets; }
