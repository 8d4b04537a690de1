#include "QelTestModule/engine/version_table.h"

namespace {

using namespace std::literals;
using enum Filling::Source;

constexpr Filling kJesparCommand[] = {{21, Text, "\x08"}, {23, Text, "\x01"}};
constexpr Filling kHarluneCommand[] = {
    {1, Text, "\x4d"}, {6, Text, "V"}, {7, EngineDigits}, {17, Time}, {57, Text, "Y"}};
constexpr Filling kDroskCommand[] = {{16, Text, "V"}, {17, EngineDigits}, {27, Time}};
constexpr Filling kKrellanCommand[] = {{16, Text, "V"}, {17, EngineDigits}, {27, Time}, {42, Text, "\x20"}};
constexpr Filling kDispenserCommand[] = {{12, Text, "\x10"}, {16, Time}};
constexpr Filling kCheckerCommand[] = {{16, EngineVersion}, {26, Time}};
constexpr Filling kShortHeadCommand[] = {{8, EngineVersion}, {18, Time}};
constexpr Filling kYandroCommand[] = {{12, Text, "\x10"}};

constexpr BoardField kMarskBoards[] = {{"MAIN", 69, "\2", "\0"sv}, {"RBU", 70, "\2", "\0"sv}};
constexpr BoardField kObrixBoards[] = {{"MAIN", 471, "T", "\0"sv, "A"}};
constexpr BoardField kTrilsaBoards[] = {{"MAIN", 185, "02", "01"}};

constexpr std::string_view k6 = "##.##.##", k7 = "###.##.##", k8 = "########", k8Dotted = "##.##.##.##",
                           k10 = "##########";

constexpr VersionPiece kSorvel[] = {{"Main:: EP:###.##.##.##, ", 36},
                                    {"FP:##.##.##.##, ", 126},
                                    {"BT:###.##.##, ", 81},
                                    {"PL:###.##.##, ", 108},
                                    {"PRT:: EP:###.##.##.## \r\n", 72},
                                    {"RBU:: EP:###.##.##.##, ", 45},
                                    {"FP:##.##.##.##, ", 134},
                                    {"BT:###.##.##, ", 90},
                                    {"PL:###.##.## \r\n", 117},
                                    {"CSM:: EP:###.##.##.##, ", 54},
                                    {"FP:##.##.##.##, ", 142},
                                    {"BT:###.##.## \r\n", 99},
                                    {"BC:: EP:###.##.##.##, ", 63},
                                    {"FP:##.##.##.##", 150}};
constexpr VersionField kSorvelFields[] = {
    {"MAIN", "EPAP", {k7, 36}},  {"MAIN", "EPBT", {k7, 81}}, {"MAIN", "EPFP", {k6, 126}}, {"MAIN", "EPPRT", {k7, 72}},
    {"MAIN", "EPPL", {k7, 108}}, {"RBU", "EPAP", {k7, 45}},  {"RBU", "EPBT", {k7, 90}},   {"RBU", "EPFP", {k6, 134}},
    {"RBU", "EPPL", {k7, 117}},  {"CSM", "EPAP", {k7, 54}},  {"CSM", "EPBT", {k7, 99}}};

constexpr VersionPiece kKintra[] = {{"Main:: EP:###.##.##.##, ", 36}, {"FP:##.##.##.##, ", 126}, {"BT:###.##.##, ", 81},
                                    {"RBU:: EP:###.##.##.##, ", 45},  {"FP:##.##.##.##, ", 134}, {"BT:###.##.##, ", 90},
                                    {"BC:: EP:###.##.##.##, ", 63},   {"FP:##.##.##.##", 150}};
constexpr VersionField kKintraFields[] = {{"MAIN", "EPAP", {k7, 36}},  {"MAIN", "EPBT", {k7, 81}},
                                          {"MAIN", "EPFP", {k6, 126}}, {"RBU", "EPAP", {k7, 45}},
                                          {"RBU", "EPBT", {k7, 90}},   {"RBU", "EPFP", {k6, 134}}};

constexpr VersionPiece kJespar[] = {
    {"Main:: EP:###.##.##.##, ", 36}, {"FP:##.##.##.##, ", 126},       {"BT:###.##.##.##, ", 81},
    {"PL:###.##.##.## \r\n", 108},    {"RBU:: EP:###.##.##.##, ", 45}, {"FP:##.##.##.##, ", 134},
    {"BT:###.##.##.##, ", 90},        {"PL:###.##.##.## \r\n", 117},   {"CSM:: EP:###.##.##.##, ", 54},
    {"FP:##.##.##.##, ", 142},        {"BT:###.##.##.## \r\n", 99},    {"BC:: EP:###.##.##.##, ", 63},
    {"FP:##.##.##.##", 150}};
constexpr VersionField kJesparFields[] = {
    {"MAIN", "EPAP", {k7, 36}}, {"MAIN", "EPBT", {k7, 81}}, {"MAIN", "EPFP", {k6, 126}}, {"MAIN", "EPPL", {k7, 108}},
    {"RBU", "EPAP", {k7, 45}},  {"RBU", "EPBT", {k7, 90}},  {"RBU", "EPFP", {k6, 134}},  {"RBU", "EPPL", {k7, 117}},
    {"CSM", "EPAP", {k7, 54}},  {"CSM", "EPBT", {k7, 99}}};

constexpr VersionPiece kMarsk[] = {{"Main:: EP:###.##.##, ", 36}, {"FP:##.##.##.## \r\n", 71},
                                   {"RBU:: EP:###.##.##, ", 43},  {"FP:##.##.##.## \r\n", 79},
                                   {"BC:: EP:###.##.##, ", 50},   {"FP:##.##.##.##", 87}};
constexpr VersionField kMarskFields[] = {
    {"MAIN", "EPAP", {k7, 36}}, {"MAIN", "EPFP", {k6, 71}}, {"RBU", "EPAP", {k7, 43}}, {"RBU", "EPFP", {k6, 79}}};

constexpr VersionPiece kPelvo[] = {{"Main:: EP:###.##.##, ", 36}, {"FP:##.##.##.## \r\n", 126},
                                   {"RBU:: EP:###.##.##, ", 45},  {"FP:##.##.##.## \r\n", 134},
                                   {"BC:: EP:###.##.##, ", 54},   {"FP:##.##.##.##", 142}};
constexpr VersionField kPelvoFields[] = {
    {"MAIN", "EPAP", {k7, 36}}, {"MAIN", "EPFP", {k6, 126}}, {"RBU", "EPAP", {k7, 45}}, {"RBU", "EPFP", {k6, 134}}};

constexpr VersionPiece kTazel[] = {{"Main:: EP:###.##.##, ", 24}, {"FP:##.##.##.## \r\n", 59},
                                   {"RBU:: EP:###.##.##, ", 31},  {"FP:##.##.##.## \r\n", 67},
                                   {"BC:: EP:###.##.##, ", 38},   {"FP:##.##.##.##", 75}};
constexpr VersionField kTazelFields[] = {
    {"MAIN", "EPAP", {k7, 24}}, {"MAIN", "EPFP", {k6, 59}}, {"RBU", "EPAP", {k7, 31}}, {"RBU", "EPFP", {k6, 67}}};

constexpr VersionPiece kQuillo[] = {{"Main:: EP:###.##.##, ", 36}, {"FP:##.##.##.## \r\n", 144},
                                    {"RBU:: EP:###.##.##, ", 45},  {"FP:##.##.##.## \r\n", 152},
                                    {"BC:: EP:###.##.##, ", 54},   {"FP:##.##.##.##", 160}};
constexpr VersionField kQuilloFields[] = {
    {"MAIN", "EPAP", {k7, 36}}, {"MAIN", "EPFP", {k6, 144}}, {"RBU", "EPAP", {k7, 45}}, {"RBU", "EPFP", {k6, 152}}};

constexpr VersionPiece kHarlune[] = {
    {"EP:######", 513}, {", PLD:######", 1439}, {"\r\n", 0}, {"BC :: EP:######, ", 543}, {"PLD:########", 1469}};

constexpr VersionPiece kDrosk[] = {{"EP:###.##.##.###, ", 45}, {"BT:###.##.##.###, ", 106}, {"FP:##.##.##.##.##", 85}};
constexpr VersionField kDroskFields[] = {
    {"MAIN", "EPAP", {k7, 45}}, {"MAIN", "EPBT", {k7, 106}}, {"MAIN", "EPFP", {k6, 85}}};

constexpr VersionPiece kMelvic[] = {{"Main:: EP:###.##.##.###, ", 65}, {"PLD:##########", 95}};
constexpr VersionField kMelvicFields[] = {{"MAIN", "EPAP", {k7, 65}}, {"MAIN", "EPFP", {k6, 95}}};

constexpr VersionPiece kKrellan[] = {{"Main :: EP:##########, ", 49}, {"BT:##########, ", 59}, {"FP:##########", 69}};
constexpr VersionField kKrellanFields[] = {
    {"MAIN", "EPAP", {k10, 49}}, {"MAIN", "EPBT", {k10, 59}}, {"MAIN", "EPFP", {k10, 69}}};

constexpr VersionPiece kObrix[] = {{"Main :: EP:###.##.##.###, ", 129},
                                   {"PLD:########## \r\n", 159},
                                   {"BC :: EP:###.##.##.###, ", 169},
                                   {"PLD:##########", 199}};
constexpr VersionField kObrixFields[] = {{"MAIN", "EPAP", {k7, 129}}, {"MAIN", "EPFP", {k6, 159}}};

constexpr VersionPiece kTrilsa[] = {{"EP:##########, ", 184}, {"FP:########", 194}};
constexpr VersionPiece kTrilsaDatabase[] = {{"DB:########", 340}};
constexpr VersionField kTrilsaFields[] = {
    {"MAIN", "EPAP", {k7, 184}}, {"MAIN", "EPFP", {k6, 194}}, {"MAIN", "EPDB", {k8Dotted, 340}}};

constexpr VersionPiece kZendar[] = {{"EP:##########, ", 100}, {"BT:##########, ", 110}, {"FP:##########", 120}};
constexpr VersionPiece kZendarDatabase[] = {{"########", 156}};
constexpr VersionField kZendarFields[] = {{"MAIN", "EPAP", {k10, 100}},
                                          {"MAIN", "EPBT", {k10, 110}},
                                          {"MAIN", "EPFP", {k10, 120}},
                                          {"MAIN", "EPDB", {k8, 156}}};

constexpr VersionPiece kGorvix[] = {{"EP:###.##.##, ", 24},
                                    {"BL:###.##.##, ", 142},
                                    {"FP:##.##.##.##, ", 33},
                                    {"PL:###.##.##.##, ", 169},
                                    {"AL:###.##.##", 151}};
constexpr VersionField kGorvixFields[] = {
    {"BC", "EPAP", {k7, 24}}, {"BC", "EPBT", {k7, 142}}, {"BC", "EPFP", {k6, 33}}, {"BC", "EPPL", {k7, 169}}};

constexpr VersionPiece kHestle[] = {{"EP:###.##.##, ", 24}, {"BT:###.##.##, ", 142}, {"FP:##.##.##.##", 33}};
constexpr VersionField kHestleFields[] = {
    {"BC", "EPAP", {k7, 24}}, {"BC", "EPBT", {k7, 142}}, {"BC", "EPFP", {k6, 33}}};

constexpr VersionPiece kFerow[] = {
    {"EP:###.##.##, ", 16}, {"BT:###.##.##, ", 132}, {"AL:###.##.##, ", 139}, {"FP:V##.##.##.##", 23}};
constexpr VersionField kFerowFields[] = {{"BC", "EPAP", {k7, 16}}, {"BC", "EPBT", {k7, 132}}, {"BC", "EPFP", {k6, 23}}};

constexpr VersionPiece kNadrin[] = {
    {"EP:###.##.##, ", 16}, {"BT:###.##.##, ", 132}, {"AL:###.##.##, ", 139}, {"FP:##.##.##.##", 23}};
constexpr VersionField kNadrinFields[] = {
    {"BC", "EPAP", {k7, 16}}, {"BC", "EPBT", {k7, 132}}, {"BC", "EPFP", {k6, 23}}};

constexpr VersionPiece kBazlet[] = {{"EP:###.##.##, ", 16},
                                    {"BT:###.##.##, ", 132},
                                    {"AL:###.##.##, ", 139},
                                    {"FP:##.##.##.##, ", 23},
                                    {"PL:###.##.##", 155}};
constexpr VersionField kBazletFields[] = {
    {"BC", "EPAP", {k7, 16}}, {"BC", "EPBT", {k7, 132}}, {"BC", "EPFP", {k6, 23}}, {"BC", "EPPL", {k7, 155}}};

constexpr VersionPiece kOstrel[] = {{"EP:#######, ", 9},  {"DN:#######, ", 17}, {"IR:#######, ", 25},
                                    {"MR:#######, ", 33}, {"UV:#######, ", 41}, {"CS:#######, ", 49},
                                    {"DD:#######", 57}};

constexpr VersionPiece kTolvar[] = {{"EP:###.##.##, ", 24},
                                    {"BT:###.##.##, ", 142},
                                    {"AL:###.##.##, ", 151},
                                    {"FP:##.##.##.##, ", 33},
                                    {"PL:###.##.##.##", 169}};
constexpr VersionField kTolvarFields[] = {
    {"BC", "EPAP", {k7, 24}}, {"BC", "EPBT", {k7, 142}}, {"BC", "EPFP", {k6, 33}}, {"BC", "EPPL", {k7, 169}}};

constexpr VersionPiece kYandro[] = {
    {"EP:###.##.##, ", 32}, {"BL:V##.##.##.##.##, ", 804}, {"FP:##.##.##.##, ", 24}, {"AL:V##.##.##.##.##", 40}};
constexpr VersionField kYandroFields[] = {
    {"BC", "EPAP", {k7, 32}}, {"BC", "EPBT", {k7, 804}}, {"BC", "EPFP", {k6, 24}}};

// A whole frame: start, length 1, 'V', end, check byte.
constexpr Filling kFandorCommand[] = {{0, Filling::Source::Text, std::string_view("\x02\x01\x00V\x03\x54", 6)}};

}  // namespace

const VersionRules kSorvelVersions{.line = kSorvel, .fields = kSorvelFields};
const VersionRules kKintraVersions{.line = kKintra, .fields = kKintraFields};
const VersionRules kJesparVersions{.command = kJesparCommand, .line = kJespar, .fields = kJesparFields};
const VersionRules kMarskVersions{.line = kMarsk, .fields = kMarskFields, .boards = kMarskBoards, .readsAgain = true};
const VersionRules kPelvoVersions{.line = kPelvo, .fields = kPelvoFields};
const VersionRules kTazelVersions{.line = kTazel, .fields = kTazelFields};
const VersionRules kQuilloVersions{.line = kQuillo, .fields = kQuilloFields};
const VersionRules kHarluneVersions{.command = kHarluneCommand, .line = kHarlune};
const VersionRules kDroskVersions{.command = kDroskCommand, .line = kDrosk, .fields = kDroskFields};
const VersionRules kMelvicVersions{.line = kMelvic, .fields = kMelvicFields};
const VersionRules kKrellanVersions{.command = kKrellanCommand, .line = kKrellan, .fields = kKrellanFields};
const VersionRules kObrixVersions{
    .command = kDroskCommand, .line = kObrix, .fields = kObrixFields, .boards = kObrixBoards};
const VersionRules kTrilsaVersions{.command = kDispenserCommand,
                                   .line = kTrilsa,
                                   .databaseLine = kTrilsaDatabase,
                                   .fields = kTrilsaFields,
                                   .boards = kTrilsaBoards};
const VersionRules kWembleVersions{
    .command = kDispenserCommand, .line = kTrilsa, .databaseLine = kTrilsaDatabase, .fields = kTrilsaFields};
const VersionRules kZendarVersions{
    .command = kDispenserCommand, .line = kZendar, .databaseLine = kZendarDatabase, .fields = kZendarFields};
const VersionRules kGorvixVersions{.command = kCheckerCommand, .line = kGorvix, .fields = kGorvixFields};
const VersionRules kHestleVersions{.command = kCheckerCommand, .line = kHestle, .fields = kHestleFields};
const VersionRules kFerowVersions{.command = kShortHeadCommand, .line = kFerow, .fields = kFerowFields};
const VersionRules kNadrinVersions{.command = kShortHeadCommand, .line = kNadrin, .fields = kNadrinFields};
const VersionRules kBazletVersions{.command = kShortHeadCommand, .line = kBazlet, .fields = kBazletFields};
const VersionRules kOstrelVersions{.line = kOstrel};
const VersionRules kTolvarVersions{.command = kCheckerCommand, .line = kTolvar, .fields = kTolvarFields};
const VersionRules kYandroVersions{.command = kYandroCommand, .line = kYandro, .fields = kYandroFields};
const VersionRules kFandorVersions{.command = kFandorCommand};
const VersionRules kRuskelVersions{};
