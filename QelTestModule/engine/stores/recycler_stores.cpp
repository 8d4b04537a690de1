#include "QelTestModule/engine/stores/recycler_stores.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <optional>

#include "QelTestModule/engine/stores/make_store_row.h"
#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/helpers/files.h"
#include "QelTestModule/framework/recycler-protocols/jespar/jespar_module.h"
#include "QelTestModule/framework/recycler-protocols/kintra/kintra_module.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_module.h"
#include "QelTestModule/framework/recycler-protocols/pelvo/pelvo_module.h"
#include "QelTestModule/framework/recycler-protocols/quillo/quillo_module.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_module.h"
#include "QelTestModule/framework/recycler-protocols/tazel/tazel_module.h"

namespace {

// What most recyclers call their commands.
constexpr std::string_view kTitles[] = {
    "'0' : 준비 정지",
    "'1' : 입금 준비",
    "'2' : 입금 계수",
    "'3' : 입금 수납",
    "'4' : 취소 반환",
    "'6' : 출금 준비",
    "'7' : 출금",
    "'8' : 지폐 방출",
    "'9' : 고객 교대 복구",
    "'A' : 분실 회수",
    "'B' : TE 회수",
    "'E' : Shutter Open",
    "'F' : Shutter Close",
    "'G' : 지폐 번호 Read",
    "'H' : 지폐 번호 등록 / 조회",
    "'I' : 초기화",
    "'J' : 센서 자동 보정",
    "'K' : 출금 Reject",
    "'L' : Log Data Read",
    "'M' : 운영 Log Read / Clear",
    "'N' : 카세트 매수 읽기",
    "'P' : 카세트 매수 삭제",
    "'R' : 초기 정보 조회",
    "'T' : 카세트 매수 설정",
    "'U' : EEP-ROM Read / Write",
    "'V' : 시스템 정보 조회",
    "'W' : 초기 정보 설정",
    "'X' : 보충",
    "'Y' : 회수",
    "'Z' : 단품 테스트",
};

// The commands with these codes, as the model itself calls them or else as most do.
template <std::size_t size>
consteval auto savedList(const char (&codes)[size], std::initializer_list<SavedRecord> own = {}) {
  std::array<SavedRecord, size - 1> list{};
  for (std::size_t i = 0; i < list.size(); ++i) {
    const auto found = std::ranges::find(own, codes[i], [](const SavedRecord& saved) { return saved.key.BulkMI; });
    const auto title = std::ranges::find(kTitles, codes[i], [](std::string_view text) { return text[1]; });
    list[i] = found != own.end() ? *found : savedCommand(*title);
  }
  return list;
}

constexpr auto kMarskSaved = savedList("012346789ABEFGHIJKLMNPRTUVWZ");
constexpr auto kPelvoSaved = savedList("0123456789ABEFGHIJKLMNPQRTUVWXYZ", {savedCommand("'5' : 보충/회수용 출금"),
                                                                            savedCommand("'Q' : 보충/회수용 수납")});
constexpr auto kJesparSaved = savedList("0123456789ABEFGHIJKLMNPRTUVWXYZ", {savedCommand("'5' : 입금 체크")});
constexpr auto kKintraSaved =
    savedList("012345679ABEFGHIJKLMNPQRTUVWXYZt",
              {savedCommand("'5' : 내부정산용 출금"), savedCommand("'A' : CSM 회수"),
               savedCommand("'Q' : 내부정산용 수납"), savedCommand("'t' : 권종별 매수 설정", "tt")});
constexpr auto kSorvelSaved =
    savedList("0123456789ABEFGHIJKLMNOPQRTUVWXYZgxy", {savedCommand("'5' : COUNT"),
                                                       savedCommand("'8' : 수표번호 확인"),
                                                       {"A", {'A', 'A'}, "'A' : 수표보충", "'A' : 수표 보충"},
                                                       savedCommand("'K' : 권종 출금"),
                                                       savedCommand("'O' : CSM 지폐 되돌림"),
                                                       savedCommand("'Q' : 권종 회수"),
                                                       savedCommand("'g' : Multi 권종 CST 지폐 정보 조회", "gg"),
                                                       savedCommand("'x' : RJC 이용한 RC 보충", "xx"),
                                                       savedCommand("'y' : RJC 이용한 RC 회수", "yy")});

// The two oldest have no shutter commands; their codes refill and empty the cassettes.
constexpr SavedRecord kSupplement = savedCommand("'E' : 보충"), kRetract = savedCommand("'F' : 회수");
constexpr auto kQuilloSaved =
    savedList("012346789ABEFGHIJLMNPRTUVWZ", {savedCommand("'B' : TSK 회수"), kSupplement, kRetract});
constexpr auto kTazelSaved =
    savedList("012346789ABEFGHIJNORTUVWZ",
              {savedCommand("'B' : 임시보류부 회수"), kSupplement, kRetract, savedCommand("'G' : 클리닝 Read"),
               savedCommand("'H' : 경로 체크"), savedCommand("'N' : 카운터 읽기"),
               savedCommand("'O' : 카운터 삭제", "P"), savedCommand("'T' : 매수 설정")});

// Some stores give the code also when all is well: "5000000".
constexpr ReplyRule kAlwaysWithCode = [] {
  ReplyRule rule = kRecyclerReply;
  rule.silentWhenGood = false;
  return rule;
}();

std::optional<Byte> statusOfTazelLog(const CommandStore&, const CommandKey& key) {
  constexpr Byte kWithoutStatus = 0x10;
  return key.CtrlMI == 'A' && (key.BulkMI == 'K' || key.BulkMI == 'Y') ? std::optional(kWithoutStatus) : std::nullopt;
}
constexpr ReplyRule kTazelReply{
    .status = 14, .error = 15, .errorSize = 7, .letter = "5", .controlClasses = "BPS", .statusOf = statusOfTazelLog};

// The name of a sub-model becomes that of a folder, and must not lead to another.
bool isFolderName(const std::string& subModel) { return safeName(subModel) == subModel; }

bool saveSubModel(CommandStore& store, const SavedSet& set, const std::string& subModel) {
  return isFolderName(subModel) && saveRecords(store, set, saveFolder() / subModel);
}

// From one folder only: a saved set is never completed from the defaults.
bool loadSubModel(CommandStore& store, const SavedSet& set, const std::string& subModel) {
  if (!isFolderName(subModel)) return false;
  const auto saved = saveFolder() / subModel;
  const auto defaults =
      CTmDataModel::GetInstance()->GetAppPath() / "Config" / set.prefix / "TranData/Default" / subModel;
  return loadRecords(store, set, CxFile::IsDirectoryExist(saved) ? saved : defaults);
}

}  // namespace

constexpr StoreRow kMarskStore = storeRow<CQelMarsk_DataStore, CQelMarsk_Log>(kAlwaysWithCode, {"Marsk", kMarskSaved});
constexpr StoreRow kPelvoStore = storeRow<CQelPelvo_DataStore, CQelPelvo_Log>(kAlwaysWithCode, {"Pelvo", kPelvoSaved});
constexpr StoreRow kJesparStore =
    storeRow<CQelJespar_DataStore, CQelJespar_Log>(kAlwaysWithCode, {"Jespar", kJesparSaved});
constexpr StoreRow kQuilloStore =
    storeRow<CQelQuillo_DataStore, CQelQuillo_Log>(kAlwaysWithCode, {"Quillo", kQuilloSaved});
constexpr StoreRow kSorvelStore =
    storeRow<CQelSorvel_DataStore, CQelSorvel_Log>(kRecyclerReply, {"Sorvel", kSorvelSaved});
constexpr StoreRow kKintraStore =
    storeRow<CQelKintra_DataStore, CQelKintra_Log>(kRecyclerReply, {"Kintra", kKintraSaved});
constexpr StoreRow kTazelStore = storeRow<CQelTazel_DataStore, CQelTazel_Log>(kTazelReply, {"Tazel", kTazelSaved});

int CQelSorvel_DataStore::SaveSendData(const std::string& subModel) {
  constexpr std::string_view kSubModels[] = {"Hamrel", "Istral", "Jorvic", "Kelmar"};
  return std::ranges::count(kSubModels, subModel) > 0 && saveSubModel(*this, kSorvelStore.saved, subModel);
}

int CQelSorvel_DataStore::LoadSendData(const std::string& subModel) {
  return loadSubModel(*this, kSorvelStore.saved, subModel);
}

int CQelKintra_DataStore::SaveSendData(const std::string& subModel) {
  return subModel.starts_with("Hurlen") && saveSubModel(*this, kKintraStore.saved, subModel);
}

int CQelKintra_DataStore::LoadSendData(const std::string& subModel) {
  return loadSubModel(*this, kKintraStore.saved, subModel);
}

Tazel_COMMON_RESPONSE_SENSOR* CQelTazel_DataStore::GetSensorData(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
  if (auto* common = GetBulkRecvDataCommon(CtrlMI, BulkMI, SC0)) return &common->sensor;
  return CtrlMI == 'P' ? &m_pCtrlRecvSensorPolling->sensor : nullptr;
}

std::vector<Tazel_DENOM_INFO> CQelTazel_DataStore::GetCstSetDenom(int cassette) const {
  const int bit = cassette >= 1 && cassette <= 4 ? 1 << cassette : cassette == 9 || cassette == 10 ? 2 << cassette : 0;
  const auto& all = m_pInitSetInfo->denoms;
  std::vector<Tazel_DENOM_INFO> found;
  for (const auto& entry : std::span(all.data(), std::min<std::size_t>(m_pInitSetInfo->count, all.size())))
    if ((entry.cassettes & bit) != 0 && std::ranges::count(found, entry.denom) == 0) found.push_back(entry.denom);
  return found;
}
