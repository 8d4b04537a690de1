// The recyclers but the Marsk, which has a machine of its own and only its module memory here. Each text of a sheet
// differs from the others, so that a wrong place shows.
#include <array>

#include "simulator/units/unit_sheet.h"

namespace {

using namespace sheet;
using Module = MemorySheet::Module;

// Byte and bit that select a module, its block in a command, its block in an answer.
constexpr Module kMarskModules[] = {
    {22, 0x02, 0, 0}, {22, 0x04, 1, 1}, {22, 0x08, 2, 2}, {22, 0x10, 3, 3},  {22, 0x20, 4, 4},  // cassettes
    {23, 0x02, 8, 7},                                                                           // reject unit
    {22, 0x40, 5, 5}, {22, 0x80, 6, 6}, {23, 0x20, 9, 8}, {23, 0x40, 10, 9},
};
constexpr Module kSorvelModules[] = {{22, 0x02, 0, 0},   {22, 0x04, 1, 1},   {22, 0x08, 2, 2},   {22, 0x10, 3, 3},
                                     {22, 0x20, 4, 4},   {22, 0x40, 5, 5},   {22, 0x80, 6, 6},   {23, 0x01, 7, 7},
                                     {23, 0x02, 8, 8},   {23, 0x04, 9, 9},   {23, 0x08, 10, 10}, {23, 0x10, 11, 11},
                                     {23, 0x20, 12, 12}, {23, 0x40, 13, 13}, {24, 0x01, 14, 14}, {24, 0x02, 15, 15}};
constexpr Module kKintraModules[] = {{24, 0x02, 0, 0},   {24, 0x04, 1, 1},   {24, 0x08, 2, 2},  {24, 0x10, 3, 3},
                                     {24, 0x20, 4, 4},   {24, 0x40, 5, 5},   {25, 0x08, 8, 8},  {25, 0x10, 11, 11},
                                     {25, 0x20, 12, 12}, {27, 0x10, 15, 15}, {27, 0x20, 16, 16}};
constexpr Module kJesparModules[] = {{22, 0x02, 0, 0}, {22, 0x04, 1, 1},   {22, 0x08, 2, 2},  {22, 0x10, 3, 3},
                                     {22, 0x20, 4, 4}, {22, 0x40, 5, 5},   {22, 0x80, 6, 6},  {23, 0x01, 7, 7},
                                     {23, 0x02, 8, 8}, {23, 0x10, 11, 11}, {23, 0x20, 12, 12}};
constexpr Module kPelvoModules[] = {{22, 0x02, 0, 0},   {22, 0x04, 1, 1},  {22, 0x08, 2, 2},   {22, 0x10, 3, 3},
                                    {22, 0x20, 4, 4},   {22, 0x40, 5, 5},  {22, 0x80, 6, 6},   {23, 0x01, 7, 7},
                                    {23, 0x02, 8, 8},   {23, 0x04, 9, 9},  {23, 0x08, 10, 10}, {23, 0x10, 11, 11},
                                    {24, 0x01, 12, 12}, {24, 0x02, 13, 13}};
constexpr Module kQuilloModules[] = {{22, 0x02, 0, 0}, {22, 0x04, 1, 1}, {22, 0x08, 2, 2}, {22, 0x10, 3, 3},
                                     {22, 0x40, 5, 5}, {22, 0x80, 6, 6}, {23, 0x40, 7, 7}};

constexpr MemorySheet kSorvelMemory{{26, 30}, {42, 1997}, 17, 21, 536, kSorvelModules};
constexpr MemorySheet kKintraMemory{{28, 30}, {44, 1997}, 17, 22, 23, kKintraModules};
constexpr MemorySheet kJesparMemory{{26, 30}, {42, 1997}, 14, 21, 0, kJesparModules};
constexpr MemorySheet kPelvoMemory{{26, 30}, {42, 906}, 15, 21, 0, kPelvoModules};
constexpr MemorySheet kQuilloMemory{{24, 30}, {39, 486}, 11, 21, 0, kQuilloModules};

// Of Sorvel, Kintra and Jespar; each has some of these boards. Programs, boot programs, logic, boards.
constexpr Placed kManyBoards[] = {{36, "V11020304"},  {45, "V12030405"},  {54, "V13040506"}, {63, "V14050607"},
                                  {72, "V15060708"},  {81, "B21020304"},  {90, "B22030405"}, {99, "B23040506"},
                                  {108, "P31020304"}, {117, "P32030405"}, {126, "41020304"}, {134, "42030405"},
                                  {142, "43040506"},  {150, "44050607"}};
constexpr Placed kPelvoVersions[] = {{36, "V110203"},   {45, "V120304"},   {54, "V130405"},
                                     {126, "41020304"}, {134, "42030405"}, {142, "43040506"}};
constexpr Placed kQuilloVersions[] = {{36, "V110203"},   {45, "V120304"},   {54, "V130405"},
                                      {144, "41020304"}, {152, "42030405"}, {160, "43040506"}};
constexpr Placed kTazelVersions[] = {{24, "V110203"},  {31, "V120304"},  {38, "V130405"}, {45, "V140506"},
                                     {52, "41020304"}, {60, "42030405"}, {68, "43040506"}};

constexpr std::array<Reply, 5> replies(std::size_t versionSize, std::span<const Placed> versions,
                                       std::size_t memorySize) {
  return {{{.code = 'V', .size = versionSize, .texts = versions},
           {.code = 'L', .size = 36},
           {.code = 'D', .size = 24, .does = Does::KeepsImageAndRestarts},
           {.code = 'd', .size = 24, .does = Does::KeepsImageAndRestarts},
           {.code = 'U', .size = memorySize, .does = Does::UsesModuleMemory}}};
}
constexpr auto kSorvel = replies(26'170, kManyBoards, 33'991);
constexpr auto kKintra = replies(26'170, kManyBoards, 33'993);
constexpr auto kJespar = replies(18'774, kManyBoards, 28'000);
constexpr auto kPelvo = replies(9'370, kPelvoVersions, 13'632);
constexpr auto kQuillo = replies(2'020, kQuilloVersions, 5'385);
constexpr Reply kTazel[] = {{.code = 'V', .size = 142, .texts = kTazelVersions},
                            {.code = 'Y', .size = 9},
                            {.code = 'D', .size = 26, .does = Does::KeepsImageAndRestarts},
                            {.code = 'd', .size = 26, .does = Does::KeepsImageAndRestarts}};

constexpr UnitSheet recycler(std::string_view word, std::span<const Reply> replies, const MemorySheet& memory,
                             std::string_view restartsToo = {}) {
  return {.word = word, .framing = &kCommonFraming, .replies = replies, .restartsToo = restartsToo, .memory = &memory};
}

constexpr UnitSheet kSheets[] = {
    recycler("Sorvel", kSorvel, kSorvelMemory, "Gorvix"),
    recycler("Kintra", kKintra, kKintraMemory, "Kintra_Ferow"),
    recycler("Jespar", kJespar, kJesparMemory, "Hestle"),
    recycler("Pelvo", kPelvo, kPelvoMemory),
    recycler("Quillo", kQuillo, kQuilloMemory),
    {.word = "Tazel", .framing = &kTazelFraming, .replies = kTazel, .restartsToo = "Nadrin"},
};

}  // namespace

// The toolkit's command is shorter than that of the device-control process; both end with the flag and 7 bytes.
constexpr MemorySheet kMarskMemory{{24, 29}, {39, 885}, 11, 21, -8, kMarskModules};

std::span<const UnitSheet> recyclerSheets() { return kSheets; }
