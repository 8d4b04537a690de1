#include "QelTestModule/engine/stores/dispenser_stores.h"

#include "QelTestModule/engine/stores/make_store_row.h"
#include "QelTestModule/framework/dispenser-protocols/fandor/fandor_module.h"
#include "QelTestModule/framework/dispenser-protocols/trilsa/trilsa_module.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_module.h"

namespace {

// Several texts name another code than that of their command. Those who read the log know them so.

constexpr SavedRecord kInitialize = savedCommand("'1' : Initialize Send");
constexpr SavedRecord kDispense = savedCommand("'P' : Dispense");
constexpr SavedRecord kEndDispense = savedCommand("'3' : End Dispense");
constexpr SavedRecord kPresent = savedCommand("'5' : Present");
constexpr SavedRecord kRetract{.file = "6", .key = {'A', '6'}, .text = "'6' : Retract", .blank = false};
constexpr SavedRecord kShutterOpen{"9_OPEN", {'A', '9', 0x20}, "'8' : Shutter Open"};
constexpr SavedRecord kShutterClose{"9_CLOSE", {'A', '9', 0x10}, "'9' : Shutter Close"};
constexpr SavedRecord kReadSensor{"S", {'A', 'S'}, "'A' : Sensor read"};
constexpr SavedRecord kSensorAdjust{"8", {'A', '8'}, "'B' : 자동보정"};
constexpr SavedRecord kAccumulatedLog = savedCommand("'L' : Accumulate Log ");
constexpr SavedRecord kTest = savedCommand("'T' : Test Command");
constexpr SavedRecord kDoubleDetector = savedCommand("'C' : Double Detector Sensor");
constexpr std::string_view kUserOption = "'A' : SET CDU INFORMATION Send(CDU User Option 설정)";
constexpr std::string_view kNoteInfo = "'D' : 지폐 정보";

constexpr SavedRecord kZendarSaved[] = {
    {"V", {'A', 'V'}, kInitialize.text},
    {"A_1", {'A', 'A', 0x10}, "'A' : SET CDU INFORMATION Send(CDU Unit Option 설정)"},
    {"A_2", {'A', 'A', 0x20}, kUserOption},
    {"A_3", {'A', 'A', 0x30}, "'A' : SET CDU INFORMATION Send(CDU Serial Information 설정)"},
    kInitialize,
    kDispense,
    kEndDispense,
    savedCommand("'G' : Delivery"),
    kPresent,
    kRetract,
    kShutterOpen,
    kShutterClose,
    savedCommand("'I' : Indicator Control"),
    kReadSensor,
    kSensorAdjust,
    kAccumulatedLog,
    kTest,
    kDoubleDetector,
    {"D", {'A', 'D', 0x40}, kNoteInfo},
};

// The Wemble's own records are not saved.
constexpr SavedRecord kTrilsaSaved[] = {
    {"V", {'A', 'V'}, kInitialize.text, {}, &typeid(Trilsa_SEND_READ_VERSION)},
    {"A_1",
     {'A', 'A', 0x10},
     "'A' : SET CDU INFORMATION Send(cst 개수 및cdu type 설정)",
     {},
     &typeid(Trilsa_SEND_SET_CDU_INFO_CST_TYPE)},
    {"A_2", {'A', 'A', 0x20}, kUserOption, {}, &typeid(Trilsa_SEND_SET_CDU_INFO_USER_OPTION)},
    kInitialize,
    kDispense,
    kEndDispense,
    {"4", {'A', 'G'}, "'4' : Delivery"},
    kPresent,
    kRetract,
    kShutterOpen,
    kShutterClose,
    kReadSensor,
    kSensorAdjust,
    kAccumulatedLog,
    kTest,
    kDoubleDetector,
    {"D", {'A', 'D', 0x10}, kNoteInfo},
    savedCommand("'E' : 장애기록"),
};

constexpr SavedRecord kPlonixSaved[] = {
    {"C_B_O", {'B', 0, 'O'}, "CTRL 'B'-'O' : Shutter Open"},
    {"C_B_C", {'B', 0, 'C'}, "CTRL 'B'-'C' : Shutter Close"},
    {"C_B_N", {'B', 0, 'N'}, "CTRL 'B'-'N' : Sensor Full Voltage Supply"},
    {"C_B_Q", {'B', 0, 'Q'}, "CTRL 'B'-'Q' : Sensor Half Voltage Supply"},
    {"C_B_H", {'B', 0, 'H'}, "CTRL 'B'-'H' : Delivery"},
    {"C_B_W", {'B', 0, 'W'}, "CTRL 'B'-'W' : End Dispense"},
    {"C_B_U", {'B', 0, 'U'}, "CTRL 'B'-'U' : Retract"},
    {"C_B_Y", {'B', 0, 'Y'}, "CTRL 'B'-'Y' : Reserve"},
    {"C_D", {'D'}, "CTRL 'D' : Dispense (Normal)"},
    {"C_E", {'E'}, "CTRL 'E' : Set CDU Information"},
    {"C_F", {'F'}, "CTRL 'F' : Set Note Index"},
    {"C_I", {'I'}, "CTRL 'I' : Initialize"},
};

constexpr ReplyRule dispenserReply(std::string_view controlClasses) {
  return {.status = 8, .error = 9, .errorSize = 6, .letter = "4", .controlClasses = controlClasses};
}

constexpr std::size_t kPlonixBulkError = offsetof(Plonix_BULK_RECV_HEAD, error);
constexpr std::size_t kPlonixControlError = 3, kPlonixSecondError = 34;

// Empty when all is well, and where the record of the answer has no such place.
std::string plonixCode(const CommandStore& store, const CommandKey& key, std::size_t place) {
  const auto* answer = store.findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  const std::string code = answer ? answer->text(place, 5) : "";
  return code == "40000" ? "" : code;
}

std::string plonixHeadCode(const CommandStore& store, const CommandKey& key) {
  return plonixCode(store, key, key.CtrlMI == 'A' ? kPlonixBulkError : kPlonixControlError);
}

std::optional<Byte> plonixStatus(const CommandStore& store, const CommandKey& key) {
  return plonixHeadCode(store, key).empty() ? 'O' : 'F';
}

std::optional<std::string> plonixError(const CommandStore& store, const CommandKey& key) {
  const std::string code = plonixHeadCode(store, key);
  return code.empty() ? plonixCode(store, key, kPlonixSecondError) : code;
}

constexpr SavedRecord kFandorSaved[] = {
    {"V", {'A', 'V'}, "'V' : Version Read Send", "'1' : Version Read Send"},
    savedCommand("'M' : SET CDU INFORMATION Send(cst 개수 및cdu type 설정)"),
    savedCommand("'I' : Initialize Send"),
    savedCommand("'D' : Dispense"),
    savedCommand("'R' : Test Dispense"),
    savedCommand("'S' : Sensor read"),
    kTest,
    savedCommand("'P' : 지폐 정보"),
    savedCommand("'B' : Life Time 정보"),
};

std::optional<Byte> noStatus(const CommandStore&, const CommandKey&) { return 0; }

}  // namespace

constexpr StoreRow kFandorStore = storeRow<CQelFandor_DataStore, CQelFandor_Log>(
    {.status = 0, .error = 0, .errorSize = 0, .letter = "", .statusOf = noStatus}, {"Fandor", kFandorSaved});
constexpr StoreRow kZendarStore =
    storeRow<CQelZendar_DataStore, CQelZendar_Log>(dispenserReply("FP"), {"Zendar", kZendarSaved});
constexpr StoreRow kTrilsaStore =
    storeRow<CQelTrilsa_DataStore, CQelTrilsa_Log>(dispenserReply("Pq"), {"Trilsa", kTrilsaSaved});
constexpr StoreRow kPlonixStore = storeRow<CQelPlonix_DataStore, NoLog>({.status = kPlonixBulkError,
                                                                         .error = kPlonixBulkError,
                                                                         .errorSize = 5,
                                                                         .letter = "",
                                                                         .statusOf = plonixStatus,
                                                                         .errorOf = plonixError},
                                                                        {"Plonix", kPlonixSaved});

TrilsaHeads* CQelTrilsa_DataStore::headsOf(const CommandKey& key, int layout) {
  const Row* answer = key.CtrlMI == 'A' ? findAnswer(key.CtrlMI, key.BulkMI, key.SC0, layout) : nullptr;
  if (!answer) return nullptr;
  // A refusal may end within the heads. It is not copied, and the detail record still holds an earlier answer.
  const bool whole = answer->bytes().size() >= sizeof(TrilsaHeads);
  TrilsaAnswer* detail = key.BulkMI == 'T' && whole ? detailOfTest() : nullptr;
  return detail ? &detail->fixed : reinterpret_cast<TrilsaHeads*>(answer->record->start);
}

TM_BULK_RECV_HEAD* CQelTrilsa_DataStore::GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  TrilsaHeads* heads = headsOf({CtrlMI, BulkMI, SC0}, layout());
  return heads ? &heads->head : nullptr;
}

Trilsa_BULK_RECV_SENDDATA* CQelTrilsa_DataStore::GetRecvBulkSendData(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  TrilsaHeads* heads = headsOf({CtrlMI, BulkMI, SC0}, kTrilsaRecords);
  return heads ? &heads->sendData : nullptr;
}
