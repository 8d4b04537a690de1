#include "QelTestModule/engine/unit_table.h"

#include <algorithm>

#include "QelTestModule/engine/stores/checker_stores.h"
#include "QelTestModule/engine/stores/deposit_stores.h"
#include "QelTestModule/engine/stores/dispenser_stores.h"
#include "QelTestModule/engine/stores/recycler_stores.h"
#include "platform/text.h"

namespace {

using enum Filling::Source;

// Programs of boards. Lists are tried from the top; what is in none would land on the wrong board, and is refused.

constexpr DownloadRow kNamedPrograms[] = {
    {"MAIN", "", 'D', 0},       {"MAIN", "EPAP", 'D', 0},  {"MAIN", "EPBT", 'D', 1}, {"MAIN", "EPFP", 'D', 2},
    {"MAIN", "EPPRT", 'D', 3},  {"MAIN", "EPPL", 'D', 5},  {"MAIN", "EPFT", 'D', 7}, {"RBU", "", 'd', 0},
    {"RBU", "EPAP", 'd', 0},    {"RBU", "EPBT", 'd', 1},   {"RBU", "EPFP", 'd', 2},  {"RBU", "EPPL", 'd', 5},
    {"CSM", "EPAP", 'D', 0x10}, {"CSM", "EPBT", 'D', 0x11}};
constexpr auto kNamedMainPrograms = std::span(kNamedPrograms).first(7);
constexpr DownloadRow kBoardPrograms[] = {
    {"MAIN", "*", 'D', 0}, {"RBU", "*", 'd', 0}, {"CSM", "EPAP", 'D', 0x10}, {"CSM", "EPBT", 'D', 0x11}};
constexpr auto kTwoBoards = std::span(kBoardPrograms).first(2);
constexpr auto kOneBoard = std::span(kBoardPrograms).first(1);

constexpr DownloadRow kDrosk[] = {{"*", "*", 'U', 0}};
constexpr DownloadRow kTrilsa[] = {{"*", "EPDB", 'D', 0x50}, {"*", "*", 'U', 0x10, false}};
constexpr DownloadRow kWemble[] = {{"MAIN", "EPAP", 'U', 0x10},
                                   {"MAIN", "EPFP", 'U', 0x11},
                                   {"MAIN", "EPDB", 'D', 0x50},
                                   {"CST", "EPAP", 'U', 0x20},
                                   {"CST", "EPFP", 'U', 0x21}};
constexpr DownloadRow kZendar[] = {{"MAIN", "EPDB", 'D', 0x30}, {"MAIN", "*", 'U', 0x10, false}};

constexpr DownloadRow kChecker[] = {
    {"BC", "", 'D', 0},         {"BC", "EPAP", 'D', 0},      {"BC", "EPBT", 'D', 0},     {"BC", "EPFP", 'D', 0},
    {"BC", "EPPL", 'D', 0},     {"BC", "EPDL", 'D', 'W'},    {"BC", "EPDB", 'D', 0x80},  {"BC", "EPDB_IR", 'D', 'I'},
    {"BC", "EPDBIR", 'D', 'I'}, {"BC", "EPDB_MR", 'D', 'M'}, {"BC", "EPDBMR", 'D', 'M'}, {"BC", "EPDB_UV", 'D', 'U'},
    {"BC", "EPDBUV", 'D', 'U'}, {"BC", "EPDB_DD", 'D', 'L'}, {"BC", "EPDBDD", 'D', 'L'}};
// Before the common ones.
constexpr DownloadRow kOstrel[] = {{"BC", "EPBT", 'D', 'B'}, {"BC", "EPAP", 'D', 'E'}, {"BC", "EPDB", 'D', 'D'}};
constexpr DownloadRow kYandro[] = {
    {"BC", "EPBT", 'D', 'B'}, {"BC", "EPAP", 'D', 'E'}, {"BC", "EPFP", 'D', 'F'}, {"BC", "EPDB", 'D', 'A'}};

constexpr Filling kRecyclerImage[] = {{12, Program}, {13, Text, "T"}};
constexpr Filling kProgramBehindHead[] = {{12, Program}};
constexpr Filling kHarluneImage[] = {{1, ImageLength}};
constexpr Filling kYandroImage[] = {{12, Program}, {13, Text, "\1"}};
constexpr Filling kFerowImage[] = {{1, Program}};
constexpr Filling kOstrelImage[] = {{1, Program}, {2, Text, "\1"}};

// Ten rows of ten bytes: number, 0x80, version, real, country.
constexpr DatabaseRules databasesFrom(std::size_t first, std::size_t deletion) {
  return {.rows = 10,
          .number = {first, 10},
          .present = {first + 1, 10},
          .filled = 0x80,
          .version = {first + 2, 10},
          .real = {first + 8, 10},
          .country = {first + 9, 10},
          .named = true,
          .deletion = deletion};
}
constexpr DatabaseRules kYandroDatabases{
    .rows = 6, .present = {166, 114}, .version = {144, 114}, .real = {167, 114}, .country = {166, 114}};
constexpr DatabaseRules kOstrelDatabases{.count = 115, .version = {97, 0}, .country = {116, 3}};

// Families. A row below tells what differs.

constexpr UnitRow recycler(std::string_view word, std::string_view checker, const VersionRules& versions,
                           const EepromRules* eeprom) {
  return {.word = word,
          .checker = checker,
          .dataHead = 8,
          .slow = "Dd",
          .restarting = "Dd",
          .version = {'V'},
          .trace = {'L'},
          .downloads = kNamedPrograms,
          .downloadFill = kRecyclerImage,
          .eeprom = eeprom,
          .logKinds = "COM TRACE SENSOR RBU",
          .versions = &versions};
}

constexpr UnitRow acceptor(std::string_view word, std::string_view checker, const VersionRules& versions,
                           const StoreRow& store) {
  return {.word = word,
          .checker = checker,
          .slow = "D",
          .restarting = "D",
          .version = {'V'},
          .trace = {'L'},
          .downloads = kOneBoard,
          .versions = &versions,
          .store = &store};
}

constexpr UnitRow dispenser(std::string_view word, const VersionRules& versions, const StoreRow& store) {
  return {.word = word,
          .slow = "U",
          .restarting = "U",
          .version = {'V'},
          .trace = {'M', 0x40},
          .traceByte = 0x40,
          .noteTable = {0x50, 0x60},
          .encryption = {.identityAlways = true},
          .downloadFill = kProgramBehindHead,
          .versions = &versions,
          .store = &store};
}

constexpr UnitRow serialDispenser(std::string_view word, int layout, const VersionRules& versions) {
  return {.word = word,
          .settings = "Fandor",
          .device = "Ruskel",
          .serial = true,
          .layout = layout,
          .version = {'V'},
          .versions = &versions,
          .store = &kFandorStore};
}

constexpr UnitRow billChecker(std::string_view word, const VersionRules& versions) {
  return {.word = word,
          .isChecker = true,
          .slow = "D",
          .restartRequest = 'Q',
          .version = {'J'},
          .downloadFill = kProgramBehindHead,
          .databases = databasesFrom(42, 12),
          .versions = &versions};
}

constexpr auto kUnits = [] {
  auto sorvel = recycler("Sorvel", "Gorvix", kSorvelVersions, &kSorvelEeprom);
  sorvel.checkerRestarts = true;
  sorvel.encryption.capability = 169;
  sorvel.store = &kSorvelStore;

  auto kintra = recycler("Kintra", "Kintra_Ferow", kKintraVersions, &kKintraEeprom);
  kintra.checkerRestarts = true;
  kintra.encryption.capability = 169;
  kintra.store = &kKintraStore;

  auto jespar = recycler("Jespar", "Hestle", kJesparVersions, &kJesparEeprom);
  jespar.checkerRestarts = true;
  jespar.store = &kJesparStore;

  auto marsk = recycler("Marsk", "Ferow", kMarskVersions, &kMarskEeprom);
  marsk.encryption.capability = 98;
  marsk.downloads = kBoardPrograms;
  marsk.fileName = {.holds = "GADDOW", .lacks = "PELVO", .namesBoard = true};
  marsk.store = &kMarskStore;

  auto pelvo = recycler("Pelvo", "Ferow", kPelvoVersions, &kPelvoEeprom);
  pelvo.store = &kPelvoStore;

  auto quillo = recycler("Quillo", "Bazlet", kQuilloVersions, &kQuilloEeprom);
  quillo.downloads = kBoardPrograms;
  quillo.logKinds = "";
  quillo.store = &kQuilloStore;

  auto tazel = recycler("Tazel", "Nadrin", kTazelVersions, nullptr);
  tazel.dataHead = 7;
  tazel.checkerRestarts = true;
  tazel.trace = {'Y'};
  tazel.downloads = kTwoBoards;
  tazel.downloadFill = {};
  tazel.logKinds = "";
  tazel.store = &kTazelStore;

  auto harlune = acceptor("Harlune", "Ostrel", kHarluneVersions, kHarluneStore);
  harlune.checkerRestarts = true;
  harlune.version = {'J', 'M'};
  harlune.downloadFill = kHarluneImage;
  harlune.logKinds = "COM TRACE SENSOR RBU";

  auto melvic = acceptor("Melvic", "Tolvar", kMelvicVersions, kMelvicStore);
  melvic.downloads = kNamedMainPrograms;
  melvic.logKinds = "COM TRACE SENSOR";
  auto krellan = acceptor("Krellan", "Tolvar", kKrellanVersions, kKrellanStore);
  krellan.downloads = kNamedMainPrograms;
  krellan.logKinds = "COM TRACE SENSOR";

  auto obrix = acceptor("Obrix", "Yandro", kObrixVersions, kObrixStore);
  obrix.hasOneBoard = true;

  auto drosk = acceptor("Drosk", "", kDroskVersions, kDroskStore);
  drosk.slow = drosk.restarting = "U";
  drosk.downloads = kDrosk;

  auto trilsa = dispenser("Trilsa", kTrilsaVersions, kTrilsaStore);
  trilsa.layout = kTrilsaRecords;
  trilsa.hasOneBoard = true;
  trilsa.downloads = kTrilsa;
  auto wemble = dispenser("Wemble", kWembleVersions, kTrilsaStore);
  wemble.settings = wemble.device = "Trilsa";
  wemble.layout = kWembleRecords;
  wemble.partlyRestarts = true;
  wemble.downloads = kWemble;
  auto zendar = dispenser("Zendar", kZendarVersions, kZendarStore);
  zendar.slow = "UD";
  zendar.noteTable = {0x30, 0x40};
  zendar.encryption.textPlace = 220;
  zendar.downloads = kZendar;

  auto gorvix = billChecker("Gorvix", kGorvixVersions);
  gorvix.store = &kGorvixStore;
  auto kintraFerow = gorvix;
  kintraFerow.word = "Kintra_Ferow";

  auto hestle = billChecker("Hestle", kHestleVersions);
  hestle.store = &kHestleStore;

  auto ferow = billChecker("Ferow", kFerowVersions);
  ferow.downloadFill = kFerowImage;
  ferow.databases = databasesFrom(32, 1);
  ferow.variantFile = "VOSTIN";
  ferow.store = &kFerowStore;

  auto nadrin = billChecker("Nadrin", kNadrinVersions);
  nadrin.downloadFill = {};
  nadrin.databases = databasesFrom(32, 0);
  nadrin.store = &kNadrinStore;
  auto bazlet = billChecker("Bazlet", kBazletVersions);
  bazlet.downloadFill = {};
  bazlet.databases = databasesFrom(32, 0);
  bazlet.store = &kCobrinStore;

  auto ostrel = billChecker("Ostrel", kOstrelVersions);
  ostrel.restartRequest = 0x40;
  ostrel.version = {'V'};
  ostrel.downloads = kOstrel;
  ostrel.downloadFill = kOstrelImage;
  ostrel.downloadSC1 = 1;
  ostrel.databases = kOstrelDatabases;
  ostrel.store = &kOstrelStore;

  auto yandro = billChecker("Yandro", kYandroVersions);
  yandro.restartRequest = 0x40;
  yandro.version = {'V', 0x10};
  yandro.downloads = kYandro;
  yandro.downloadFill = kYandroImage;
  yandro.downloadSC1 = 1;
  yandro.databases = kYandroDatabases;
  yandro.store = &kYandroStore;

  auto tolvar = billChecker("Tolvar", kTolvarVersions);
  tolvar.store = &kTolvarStore;

  return std::to_array<UnitRow>({sorvel,
                                 kintra,
                                 jespar,
                                 marsk,
                                 pelvo,
                                 quillo,
                                 tazel,
                                 harlune,
                                 melvic,
                                 krellan,
                                 obrix,
                                 drosk,
                                 trilsa,
                                 wemble,
                                 zendar,
                                 serialDispenser("Fandor", kFandorRecords, kFandorVersions),
                                 serialDispenser("Ruskel", kRuskelRecords, kRuskelVersions),
                                 gorvix,
                                 kintraFerow,
                                 hestle,
                                 ferow,
                                 nadrin,
                                 bazlet,
                                 ostrel,
                                 tolvar,
                                 yandro});
}();

bool has(std::string_view codes, Byte code) { return codes.find(static_cast<char>(code)) != codes.npos; }
bool fits(std::string_view pattern, std::string_view text) { return pattern == "*" || pattern == text; }

}  // namespace

std::span<const UnitRow> unitRows() { return kUnits; }

const UnitRow* unitRowOf(std::string_view word) {
  const auto row = std::ranges::find(kUnits, word, &UnitRow::word);
  return row == kUnits.end() ? nullptr : &*row;
}

bool isSlow(const UnitRow& unit, const CommandKey& key) { return key.CtrlMI == 'A' && has(unit.slow, key.BulkMI); }

bool isSealed(const UnitRow& unit, int first) {
  return first == kSealed || (first == kSealedOfDispenser && unit.encryption.identityAlways);
}

bool isTraceLog(const UnitRow& unit, const CommandKey& key) {
  return key.CtrlMI == 'A' && unit.trace.code != 0 && key.BulkMI == unit.trace.code;
}

Restart restartAfter(const UnitRow& unit, const CommandKey& key) {
  if (unit.isChecker) return {.checker = key.CtrlMI == unit.restartRequest};
  if (key.CtrlMI != 'A' || !has(unit.restarting, key.BulkMI)) return {};
  return {.unit = true,
          .checker = unit.checkerRestarts,
          .opensOnly = unit.partlyRestarts && (key.SC0 == 0x20 || key.SC0 == 0x21)};
}

const DownloadRow* downloadRowOf(const UnitRow& unit, std::string_view board, std::string_view kind) {
  for (const auto rows :
       {unit.downloads, unit.isChecker ? std::span<const DownloadRow>(kChecker) : std::span<const DownloadRow>()})
    for (const DownloadRow& row : rows)
      if (fits(row.board, board) && fits(row.kind, kind)) return &row;
  return nullptr;
}

std::string faultOfName(const UnitRow& unit, Byte code, std::string_view name) {
  const auto capitals = upperCase(name);
  const auto holds = [&](std::string_view part) { return capitals.find(part) != capitals.npos; };
  const auto& rule = unit.fileName;
  if (!rule.lacks.empty() && holds(rule.lacks)) return formatted("is for another model: its name holds %s", rule.lacks);
  if (!holds(rule.holds)) return formatted("is misnamed: its name lacks %s", rule.holds);
  const std::string_view board = code == 'D' ? "MAIN" : "RBU";
  return rule.namesBoard && !holds(board) ? formatted("is for another board: its name lacks %s", board) : "";
}

bool isReplyOf(const UnitRow& unit, int kind, Byte code, Byte type, Byte eepromMode) {
  const auto isNoteTable = [&](Byte ofType) { return ofType != 0 && code == 'D' && type == ofType; };
  switch (kind) {
    case kDownloadReply:
      if (unit.noteTable[0] != 0 && code == 'D') return isNoteTable(unit.noteTable[0]);
      return has(unit.serial ? "U" : unit.slow, code);
    case kVersionReply: return code == unit.version.code;
    case kEepromWritten: return unit.eeprom && code == kEepromCode && eepromMode == kEepromWrites;
    case kEepromRead: return unit.eeprom && code == kEepromCode && eepromMode == kEepromReads;
    case kNoteTableReply: return isNoteTable(unit.noteTable[0]) || isNoteTable(unit.noteTable[1]);
    default: return false;
  }
}
