// Dispensers, sorting and deposit modules, the bill acceptor, and the Tolvar of the sorting modules. Each text of a
// sheet differs from the others, so that a wrong place shows.
#include "simulator/units/unit_sheet.h"

namespace {

using namespace sheet;

constexpr Reply firmware(Byte code, std::size_t size) {
  return {.code = code, .size = size, .does = Does::KeepsImageAndRestarts};
}

constexpr Placed kZendarVersions[] = {
    {100, "V11.020304"}, {110, "B12.030405"}, {120, "1304050607"}, {132, "ZEN0000001"}, {156, "14050607"}};
constexpr Reply kZendar[] = {{.code = 'V', .size = 388, .texts = kZendarVersions},
                             {.code = 'M', .size = 100},
                             firmware('U', 100),
                             {.code = 'D', .type = 0x30, .size = 100, .does = Does::KeepsNoteTable},
                             {.code = 'D', .type = 0x40, .size = 100, .does = Does::TellsNoteTable}};

constexpr Placed kTrilsaVersions[] = {{184, "V020304050"}, {194, "21030405"}, {340, "22040506"}};
constexpr Reply kTrilsa[] = {{.code = 'V', .size = 348, .texts = kTrilsaVersions},
                             {.code = 'M', .size = 184},
                             firmware('U', 184),
                             {.code = 'D', .type = 0x50, .size = 184, .does = Does::KeepsNoteTable},
                             {.code = 'D', .type = 0x60, .size = 184, .does = Does::TellsNoteTable}};

// The programs of its cassettes' board don't restart it.
constexpr Placed kWembleVersions[] = {{184, "V230405060"}, {194, "24050607"}, {340, "25060708"}};
constexpr Reply kWemble[] = {{.code = 'V', .size = 348, .texts = kWembleVersions},
                             {.code = 'U', .type = 0x20, .size = 184, .does = Does::KeepsImage},
                             {.code = 'U', .type = 0x21, .size = 184, .does = Does::KeepsImage},
                             kTrilsa[1],
                             kTrilsa[2],
                             kTrilsa[3],
                             kTrilsa[4]};

constexpr Placed kDroskVersions[] = {{45, "V310203040"}, {85, "0403040506"}, {106, "B320405060"}};
constexpr Reply kDrosk[] = {
    {.code = 'V', .size = 266, .texts = kDroskVersions}, {.code = 'L', .size = 48}, firmware('U', 24)};

constexpr Placed kMelvicVersions[] = {{65, "V410203040"}, {95, "4203040506"}};
constexpr Reply kMelvic[] = {
    {.code = 'V', .size = 377, .texts = kMelvicVersions}, {.code = 'L', .size = 68}, firmware('D', 24)};

constexpr Placed kKrellanVersions[] = {{49, "V43.040506"}, {59, "B44.050607"}, {69, "4506070809"}};
constexpr Reply kKrellan[] = {
    {.code = 'V', .size = 99, .texts = kKrellanVersions}, {.code = 'L', .size = 48}, firmware('D', 48)};

constexpr Placed kTolvarVersions[] = {
    {24, "V460203"}, {33, "47030405"}, {142, "B480405"}, {151, "A490506"}, {169, "P50060708"}};
constexpr Reply kTolvar[] = {{.code = 'J', .size = 512, .texts = kTolvarVersions, .does = Does::ListsDatabases},
                             {.code = 'D', .size = 512, .does = Does::KeepsImage}};
constexpr DatabaseSheet kTolvarDatabases = tenDatabasesFrom(42, true);

// With two cassettes, and empty lists in its version answer. The length of its log counts itself.
constexpr Placed kObrixVersions[] = {
    {65, "V510203040"}, {95, "5203040506"}, {105, "V530405060"}, {135, "5405060708"}, {375, "T"}};
constexpr Placed kObrixEmptyLog[] = {{64, "\4"}};
constexpr Reply kObrix[] = {{.code = 'V', .size = 395, .texts = kObrixVersions},
                            {.code = 'L', .size = 68, .texts = kObrixEmptyLog},
                            firmware('D', 24)};

constexpr Placed kHarluneVersions[] = {{513, "550203"}, {543, "560304"}, {1439, "570405"}, {1469, "58050607"}};
constexpr Reply kHarlune[] = {
    {.code = 'J', .size = 1477, .texts = kHarluneVersions}, {.code = 'L', .size = 54}, firmware('D', 54)};

constexpr UnitSheet kSheets[] = {
    {.word = "Zendar", .framing = &kCommonFraming, .replies = kZendar},
    {.word = "Trilsa", .framing = &kCommonFraming, .replies = kTrilsa},
    {.word = "Wemble", .device = "Trilsa", .framing = &kCommonFraming, .replies = kWemble},
    {.word = "Drosk", .framing = &kCommonFraming, .replies = kDrosk},
    {.word = "Melvic", .framing = &kCommonFraming, .replies = kMelvic},
    {.word = "Krellan", .framing = &kCommonFraming, .replies = kKrellan},
    {.word = "Tolvar",
     .framing = &kLongCheckerFraming,
     .replies = kTolvar,
     .restartRequest = 'Q',
     .databases = &kTolvarDatabases},
    {.word = "Obrix", .framing = &kCommonFraming, .replies = kObrix},
    {.word = "Harlune", .framing = &kHarluneFraming, .replies = kHarlune, .restartsToo = "Ostrel"},
};

}  // namespace

std::span<const UnitSheet> dispenserSheets() { return kSheets; }
