#include "QelTestModule/engine/stores/checker_stores.h"

#include "QelTestModule/engine/stores/make_store_row.h"
#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_module.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_module.h"
#include "QelTestModule/framework/validation-protocols/hestle/hestle_module.h"
#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_module.h"
#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_module.h"
#include "QelTestModule/framework/validation-protocols/yandro/yandro_module.h"

namespace {

constexpr SavedRecord kVersionRead = savedCommand("'J' : Version Read Send");
constexpr SavedRecord kDownload = savedCommand("'D' : Download Send");
constexpr SavedRecord kImageUpload = savedCommand("'F' : Image Upload Send");
constexpr SavedRecord kSupplyUpload = savedCommand("'H' : Image Upload (보충/회수) Send");
constexpr SavedRecord kLogUpload = savedCommand("'L' : Log Upload Send");

constexpr SavedRecord kFourCommands[] = {kVersionRead, kDownload, kImageUpload, kLogUpload};
constexpr SavedRecord kFiveCommands[] = {kVersionRead, kDownload, kImageUpload, kSupplyUpload, kLogUpload};
constexpr SavedRecord kYandroCommands[] = {{"V", {'A', 'V'}, ""}, {"F", {'A', 'F'}, ""}, {"D_Ep", {'A', 'D'}, ""}};
constexpr SavedRecord kOstrelCommands[] = {
    {"C_81", {'A', 'C', 0x81}, "'C' : Shading - Send - CIS Shading"},
    {"C_82", {'A', 'C', 0x82}, "'C' : Shading - Send - CIS 보정동작"},
    {"C_83", {'A', 'C', 0x83}, "'C' : Shading - Send - CIS LED On-Time 보정"},
    {"C_84", {'A', 'C', 0x84}, "'C' : Shading - Send - BC Ready"},
    {"C_88", {'A', 'C', 0x88}, "'C' : Shading - Send - Double Calibration"},
    {"C_89", {'A', 'C', 0x89}, "'C' : Shading - Send - 입구센서 자동조광 수행"},
    {"C_8A", {'A', 'C', 0x8A}, "'C' : Shading - Send - Encoder 품질검증"},
    kDownload,
    savedCommand("'F' : Upload Send"),
    savedCommand("'V' : Version Read Send"),
    savedCommand("'U' : Unit Serial Number Read/Write Send"),
};

constexpr ReplyRule ferowFamily(std::string_view controlClasses = {}) {
  return {.status = 12, .error = 13, .errorSize = 3, .letter = "I", .controlClasses = controlClasses};
}

struct BazletLog : CQelCobrin_Log {
  BazletLog() : CQelCobrin_Log("Bazlet") {}
};

// Only the answers with a data head have a status as the others know it. Uploads and versions have none at all.
std::optional<Byte> ostrelStatus(const CommandStore& store, const CommandKey& key) {
  const auto* answer = store.findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  if (key.CtrlMI != 'A') return !answer ? 0 : answer->at(1) == 'P' ? 'O' : 'F';
  if (key.BulkMI == 'F' || key.BulkMI == 'V') return 'O';
  if (key.BulkMI != 'D') return std::nullopt;
  const Byte result = store.get<Ostrel_BULK_RECV_DOWNLOAD>().result;
  return result == 'P' ? 'O' : result == 'Q' ? 'N' : 'F';
}

std::optional<std::string> ostrelError(const CommandStore& store, const CommandKey& key) {
  const auto* answer = store.findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  return answer && answer->record->dataHead ? std::nullopt : std::optional<std::string>("");
}

}  // namespace

constexpr StoreRow kFerowStore = storeRow<CQelFerow_DataStore, CQelFerow_Log>(ferowFamily(), {"Ferow", kFourCommands});
constexpr StoreRow kCobrinStore =
    storeRow<CQelCobrin_DataStore, BazletLog>(ferowFamily("QP"), {"Bazlet", kFiveCommands});
constexpr StoreRow kNadrinStore =
    storeRow<CQelNadrin_DataStore, CQelNadrin_Log>(ferowFamily(), {"Nadrin", kFiveCommands});

constexpr StoreRow kGorvixStore = storeRow<CQelGorvix_DataStore, CQelGorvix_Log>(
    {.status = 10, .error = 11, .errorSize = 6, .letter = "I", .silentWhenGood = true}, {"Gorvix", kFourCommands});
constexpr StoreRow kHestleStore = storeRow<CQelHestle_DataStore, CQelHestle_Log>(
    {.status = 10, .error = 11, .errorSize = 3, .letter = "I"}, {"Hestle", kFourCommands});

constexpr StoreRow kYandroStore = storeRow<CQelYandro_DataStore, CQelYandro_Log>(
    {.status = 10, .error = 11, .errorSize = 4, .letter = "I", .controlClasses = "\x40", .noError = "0000"},
    {.prefix = "Yandro", .records = kYandroCommands, .stopsSilently = true});
constexpr StoreRow kOstrelStore = storeRow<CQelOstrel_DataStore, CQelOstrel_Log>(
    {.status = 9, .error = 10, .errorSize = 6, .letter = "", .statusOf = ostrelStatus, .errorOf = ostrelError},
    {"Ostrel", kOstrelCommands});
