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

constexpr Placed kHestleVersions[] = {{24, "V660203"}, {33, "67030405"}, {142, "B680405"}};
constexpr Reply kHestle[] = {{.code = 'J', .size = 510, .texts = kHestleVersions, .does = Does::ListsDatabases},
                             {.code = 'D', .size = 512, .does = Does::KeepsImage}};

constexpr DatabaseSheet kShortHeadDatabases = tenDatabasesFrom(32, false);

constexpr Placed kBazletVersions[] = {
    {16, "V710203"}, {23, "01020304"}, {132, "B730405"}, {139, "A740506"}, {155, "P750607"}};
constexpr Reply kBazlet[] = {{.code = 'J', .size = 512, .texts = kBazletVersions, .does = Does::ListsDatabases},
                             {.code = 'D', .size = 512, .does = Does::KeepsImage}};

constexpr Placed kNadrinVersions[] = {{16, "V760203"}, {23, "77030405"}, {132, "B780405"}, {139, "A790506"}};
constexpr Reply kNadrin[] = {{.code = 'J', .size = 512, .texts = kNadrinVersions, .does = Does::ListsDatabases},
                             {.code = 'D', .size = 520, .does = Does::KeepsImage}};

constexpr DatabaseSheet kYandroDatabases{.rows = 6, .version = {144, 114}, .real = {167, 114}, .country = {166, 114}};
constexpr Placed kYandroVersions[] = {{24, "81020304"}, {32, "V820304"}, {40, "8304050607"}, {804, "8405060708"}};
constexpr Reply kYandro[] = {{.code = 'V', .size = 4096, .texts = kYandroVersions, .does = Does::ListsDatabases},
                             {.code = 'D', .size = 21, .does = Does::KeepsImage}};

// Its databases are part of its firmware: one version for all, their count, and three bytes for each country.
constexpr Placed kOstrelVersions[] = {{9, "EP91020"},  {17, "DN92030"}, {25, "IR93040"}, {33, "MR94050"},
                                      {41, "UV95060"}, {49, "CS96070"}, {57, "DD97080"}, {97, "010203"},
                                      {115, "\2"},     {116, "\1"},     {119, "\2"}};
constexpr Reply kOstrel[] = {{.code = 'V', .type = 0, .size = 133 + 2 * 3, .texts = kOstrelVersions},
                             {.code = 'D', .size = 10, .does = Does::KeepsImage}};

constexpr UnitSheet checker(std::string_view word, const Framing& framing, std::span<const Reply> replies,
                            const DatabaseSheet& databases, Byte restartRequest = 'Q') {
  return {
      .word = word, .framing = &framing, .replies = replies, .restartRequest = restartRequest, .databases = &databases};
}

constexpr UnitSheet kSheets[] = {
    checker("Gorvix", kLongCheckerFraming, kGorvix, kLongHeadDatabases),
    checker("Kintra_Ferow", kLongCheckerFraming, kGorvix, kLongHeadDatabases),
    checker("Hestle", kLongCheckerFraming, kHestle, kLongHeadDatabases),
    checker("Bazlet", kCheckerFraming, kBazlet, kShortHeadDatabases),
    checker("Nadrin", kCheckerFraming, kNadrin, kShortHeadDatabases),
    checker("Yandro", kLongCheckerFraming, kYandro, kYandroDatabases, 0x40),
    {.word = "Ostrel", .framing = &kOstrelFraming, .replies = kOstrel, .restartRequest = 0x40},
};

}  // namespace

std::span<const UnitSheet> checkerSheets() { return kSheets; }
