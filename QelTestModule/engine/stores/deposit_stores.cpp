#include "QelTestModule/engine/stores/deposit_stores.h"

#include "QelTestModule/engine/stores/make_store_row.h"
#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_module.h"
#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_module.h"
#include "QelTestModule/framework/dispenser-protocols/krellan/krellan_module.h"
#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_module.h"
#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_module.h"
#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_module.h"

namespace {

constexpr SavedRecord kKrellanSaved[] = {
    savedCommand("'A' : Initialize"), savedCommand("'K' : Mode Set"),   savedCommand("'2' : Entry Start"),
    savedCommand("'3' : Entry End"),  savedCommand("'4' : Scan Start"), savedCommand("'6' : Eject"),
    savedCommand("'8' : Deposit OK"), savedCommand("'B' : Retract"),    savedCommand("'V' : Version Read"),
};

constexpr SavedRecord kMelvicSaved[] = {
    {"1_O", {'A', '1', 'O'}, "'1' : Shutter Open"},
    {"1_C", {'A', '1', 'C'}, "'1' : Shutter Close"},
    savedCommand("'2' : Entry In"),
    savedCommand("'3' : Entry Out"),
    savedCommand("'4' : Deposit Count"),
    savedCommand("'5' : Deposit Check"),
    savedCommand("'6' : Deposit Reject"),
    savedCommand("'7' : Deposit Cancel"),
    savedCommand("'8' : Deposit OK"),
    savedCommand("'9' : Deposit End"),
    savedCommand("'A' : Initialize"),
    savedCommand("'B' : Retract"),
    savedCommand("'D' : Bin Download"),
    savedCommand("'I' : Set Index"),
    savedCommand("'J' : Mode Set 1"),
    savedCommand("'K' : Mode Set 2"),
    savedCommand("'L' : Action Log"),
    savedCommand("'M' : Accumulate Log"),
    savedCommand("'S' : Sensor Adjust"),
    savedCommand("'T' : Module Test"),
    savedCommand("'V' : Version Read"),
};

constexpr SavedRecord kTolvarSaved[] = {
    savedCommand("'J' : Version Read Send"),
    savedCommand("'D' : Download Send"),
    savedCommand("'L' : Log Upload Send"),
    savedCommand("'O' : Operating Image Upload Send"),
    savedCommand("'U' : Unit Serial Number Read/Write Send"),
};

constexpr SavedRecord kDroskSaved[] = {
    savedCommand("'1' : Initialize"),
    {"2_Open", {'A', '2', 'O'}, "'2' : Shutter Open"},
    {"2_Close", {'A', '2', 'C'}, "'2' : Shutter Close"},
    savedCommand("'3' : Deposit Start"),
    savedCommand("'5' : Scan Start"),
    savedCommand("'6' : Deposit Reject"),
    savedCommand("'8' : Deposit OK"),
    savedCommand("'A' : Set Drosk Index"),
    savedCommand("'B' : Retract"),
    {"C", {'A', 'C'}, "'C' : CIS Shading", {}, &typeid(Drosk_SEND_SHADING)},
    {"C3", {'A', 'C'}, "'C' : CIS Shading (300 DPI)", "'C' : CIS Shading 300 DPI", &typeid(Drosk_SEND_SHADING_300_DPI)},
    savedCommand("'F' : Image Read"),
    savedCommand("'J' : Mode Set"),
    savedCommand("'L' : Action Log"),
    savedCommand("'M' : Accumulate Log"),
    savedCommand("'S' : Sensor Adjust"),
    savedCommand("'T' : Test Command"),
    savedCommand("'U' : Bin Download"),
    savedCommand("'V' : Version Read"),
};

// A failure is not logged, so these have no texts.
constexpr SavedRecord kObrixSaved[] = {
    {"1_Open", {'A', '1', 'O'}, ""}, {"1_Close", {'A', '1', 'C'}, ""},
    {"2", {'A', '2'}, ""},           {"3", {'A', '3'}, ""},
    {"4", {'A', '4'}, ""},           {"5", {'A', '5'}, ""},
    {"6", {'A', '6'}, ""},           {"7", {'A', '7'}, ""},
    {"8", {'A', '8'}, ""},           {"9", {'A', '9'}, ""},
    {"A", {'A', 'A'}, ""},           {"B", {'A', 'B'}, ""},
    {"I", {'A', 'I'}, ""},           {"J", {'A', 'J'}, ""},
    {"K", {'A', 'K'}, ""},           {"L", {'A', 'L'}, ""},
    {"M", {'A', 'M'}, ""},           {"S", {'A', 'S'}, ""},
    {"T", {'A', 'T'}, ""},           {"V", {'A', 'V'}, ""},
};

constexpr SavedRecord kHarluneSaved[] = {
    savedCommand("'J' : Version Read(Single/Multi Currency Version Read)"),
    savedCommand("'F' : Set Harlune Index(Single Currency)"),
    savedCommand("'Q' : Set Harlune Index(Multi Currency)"),
    savedCommand("'S' : ATICLE6 Information(위권정보취득)"),
    savedCommand("'B' : Shutter Control"),
    savedCommand("'G' : Deposit Cancel(입금취소)"),
    savedCommand("'H' : Deposit Reject(입금Reject)"),
    savedCommand("'I' : 초기화"),
    savedCommand("'K' : Eject Check(수취확인)"),
    savedCommand("'M' : Deposit OK(입금수납)"),
    savedCommand("'u' : Actuator 구동 Test Command"),
    savedCommand("'E' : Set Harlune Information"),
    savedCommand("'R' : Entry Check(투입확인)"),
    savedCommand("'T' : Mode"),
    savedCommand("'N' : Retract(분실회수)"),
    savedCommand("'U' : Deposit Ready(입금준비)"),
    savedCommand("'V' : Entry Out(지폐배출)"),
    savedCommand("'W' : Entry In(지폐흡입)"),
    savedCommand("'X' : Force In(강제흡입)"),
    savedCommand("'C' : Deposit Count(입금계수)"),
    savedCommand("'c' : Deposit Count Width A6"),
    savedCommand("'D' : Harlune bin download"),
    savedCommand("'t' : Test Command"),
    savedCommand("'d' : Deposit Count Only A6"),
    savedCommand("'e' : CST Active Command(수납카세트 활성화)"),
    savedCommand("'L' : Log"),
    savedCommand("'p' : Sensor auto calibration data 취득"),
    savedCommand("'v' : Error 정보 송신 Command"),
    savedCommand("'x' : 수명정보 log Command"),
    savedCommand("'z' : Unit Serial# Read/Write Command"),
};

constexpr std::size_t kControlError = 6;

// Every control class has a status.
std::optional<Byte> krellanStatus(const CommandStore& store, const CommandKey& key) {
  if (key.CtrlMI == 'A') return std::nullopt;
  return static_cast<Byte>(store.findAnswer(key.CtrlMI, key.BulkMI, key.SC0)->at(1));
}

// Of a poll the status alone decides whether there is a code.
std::optional<std::string> melvicError(const CommandStore& store, const CommandKey& key) {
  if (key.CtrlMI != 'P') return std::nullopt;
  const auto* poll = store.findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  return poll->at(1) == 'O' ? "" : "m" + poll->text(kControlError, 6);
}

}  // namespace

constexpr StoreRow kKrellanStore = storeRow<CQelKrellan_DataStore, CQelKrellan_Log>(
    {.status = 8, .error = 9, .errorSize = 6, .letter = "m", .silentWhenGood = true, .statusOf = krellanStatus},
    {"Krellan", kKrellanSaved});

constexpr StoreRow kMelvicStore = storeRow<CQelMelvic_DataStore, CQelMelvic_Log>({.status = 8,
                                                                                  .error = 9,
                                                                                  .errorSize = 6,
                                                                                  .letter = "m",
                                                                                  .silentWhenGood = true,
                                                                                  .controlClasses = "BP",
                                                                                  .errorOf = melvicError},
                                                                                 {"Melvic", kMelvicSaved});

constexpr StoreRow kTolvarStore = storeRow<CQelTolvar_DataStore, CQelTolvar_Log>(
    {.status = 10, .error = 11, .errorSize = 6, .letter = "I", .silentWhenGood = true}, {"Tolvar", kTolvarSaved});

constexpr StoreRow kDroskStore = storeRow<CDroskDataStore, CQelDrosk_Log>(
    {.status = 8, .error = 9, .errorSize = 6, .letter = "M", .controlClasses = "PY", .controlError = kControlError},
    {"Drosk", kDroskSaved});

constexpr StoreRow kObrixStore =
    storeRow<CQelObrix_DataStore, CQelObrix_Log>({.status = 8,
                                                  .error = 9,
                                                  .errorSize = 4,
                                                  .letter = "I",
                                                  .controlClasses = "P",
                                                  .controlError = kControlError,
                                                  .noError = "0000"},
                                                 {.prefix = "Obrix", .records = kObrixSaved, .stopsSilently = true});

constexpr StoreRow kHarluneStore = storeRow<CQelHarlune_DataStore, CQelHarlune_Log>(
    {.status = 9, .error = 14, .errorSize = 4, .letter = "", .controlClasses = "BP", .noError = "0000"},
    {"Harlune", kHarluneSaved});
