// Answers to information categories. They read the last view; only those about the last payout and single notes ask the
// recycler.
#include <algorithm>

#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/recycler/data/record_trace.h"
#include "device-control/support/cash_info.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/text.h"

namespace {

PositionStatus positionStatus(std::uint16_t position, const DEVICESTATUS::Position& slot) {
  return {position, slot.shutter, slot.status, slot.transport, slot.transportStatus};
}

constexpr std::uint16_t kCentre = 4, kCustomerOutput = 512;

ServiceCapabilities capabilitiesOf(const DEVICECAPS& caps, std::uint16_t wClass, ExtraValues::Texts extra) {
  return {.wClass = wClass,
          .fwType = caps.type,
          .bCompound = caps.compound,
          .bShutter = caps.shutter,
          .bSafeDoor = caps.safeDoor,
          .bCashBox = caps.cashBox,
          .bItemsTakenSensor = caps.itemsTakenSensor,
          .fwPositions = caps.positions,
          .fwExchangeType = caps.exchangeType,
          .bPowerSaveControl = caps.powerSaveControl,
          .lpszExtra = std::move(extra)};
}

ServiceStatus serviceStatus(const FrontParts& parts, const DEVICESTATUS& status, int category) {
  return {.fwDevice = parts.events.shownState(status.device),
          .fwSafeDoor = status.safeDoor,
          .wDevicePosition = status.devicePosition,
          .usPowerSaveRecoveryTime = status.powerSaveRecoveryTime,
          .lpszExtra = parts.host.extraValues.of(category)};
}

std::vector<CurrencyExponent> currencies(const NoteTypes& types) {
  std::vector<CurrencyExponent> result;
  for (const auto& type : types) {
    const auto currency = printable(type.currency.view());
    if (!trimmed(currency).empty() &&
        std::ranges::find(result, currency, &CurrencyExponent::cCurrencyID) == result.end())
      result.push_back({currency, 0});
  }
  return result;
}

LocalTime localTimeOf(const TimeOfRow& time) {
  return {time.wYear, time.wMonth, time.wDay, time.wHour, time.wMinute, time.wSecond, time.wMilliseconds};
}

// Whatever the database did, the answer is 0 with the rows that it has found.
ServiceReply answerOf(std::vector<CashInfoRow> found) {
  constexpr std::size_t kMostRows = 0xFFFF;  // applications count them in 16 bits
  if (found.size() > kMostRows) {
    TraceWarning("CQelVornDev::GetInfo", "Of %d rows only the first %d are told", found.size(), kMostRows);
    found.resize(kMostRows);
  }
  const auto word = [](int number) { return static_cast<std::uint16_t>(number); };
  JsonOut rows = JsonOut::array();
  for (auto& row : found) {
    const auto& time = row.SNDate;
    rows.push_back(toJson(NoteRow{{word(time.year), word(time.month), word(row.wDayOfWeek), word(time.day),
                                   word(time.hour), word(time.minute), word(time.second), word(time.millisecond)},
                                  std::move(row.JournalNo),
                                  std::move(row.AccountNo),
                                  row.Validation,
                                  row.wDenomination,
                                  std::move(row.ImageFileName),
                                  std::move(row.SerialNo)}));
  }
  return {0, std::move(rows)};
}

ServiceReply findRows(const FrontParts& parts, const char* tag, const RowsOfTransaction& request) {
  if (!parts.options.IsUseSnMdb()) return xfs::kInvalidCategory;
  const CashInfoTransQuery query{request.JournalNo, request.AccountNo, localTimeOf(request.BeginTime),
                                 localTimeOf(request.EndTime)};
  TraceRecordTime(tag, "# CashinfoTransinfo", query);
  std::vector<CashInfoRow> rows;
  parts.recycler.GetCashinfoTransinfo(query, rows);
  return answerOf(std::move(rows));
}

ServiceReply findRows(const FrontParts& parts, const char* tag, const RowsOfSerialNumber& request) {
  if (!parts.options.IsUseSnMdb()) return xfs::kInvalidCategory;
  const CashInfoSnQuery query{request.acSerialNo, request.iMatchLevelBegin, request.iMatchLevelEnd,
                              localTimeOf(request.BeginTime), localTimeOf(request.EndTime)};
  TraceSerialNumberRecord(tag, "# GetCashinfoSn", query);
  std::vector<CashInfoRow> rows;
  parts.recycler.GetCashinfoSn(query, rows);
  return answerOf(std::move(rows));
}

}  // namespace

ServiceReply CQelVornDev::OnCdmGetStatus() {
  const auto status = view_.now().status;
  WFSCDMSTATUS answer{serviceStatus(parts_, status, xfs::kCdmStatus), status.dispenser};
  answer.fwIntermediateStacker = status.dispenseStacker;
  answer.lppPositions = {positionStatus(kCentre, status.output)};
  return {0, toJson(answer)};
}

ServiceReply CQelVornDev::OnCdmGetCapabilities() {
  const auto caps = view_.now().capabilities;
  WFSCDMCAPS answer{capabilitiesOf(caps, 3, host_.extraValues.of(xfs::kCdmCapabilities)), caps.maxDispenseItems,
                    caps.cdmIntermediateStacker, caps.moveItems, caps.prepareDispense};
  answer.bShutterControl = caps.cdmShutterControl;
  answer.fwRetractAreas = caps.cdmRetractAreas;
  answer.fwRetractTransportActions = caps.cdmTransportActions;
  answer.fwRetractStackerActions = caps.cdmStackerActions;
  return {0, toJson(answer)};
}

ServiceReply CQelVornDev::OnCdmGetCashUnitInfo() { return cashUnitInfo(parts_, kCdm); }

ServiceReply CQelVornDev::OnCdmGetTellerInfo(const WFSCDMTELLERINFO&) {
  TraceError("CQelVornDev::OnCdmGetTellerInfo", "Not supported category.");
  return xfs::kUnsupportedCategory;
}

ServiceReply CQelVornDev::OnCdmGetCurrencyExp() {
  auto exponents = currencies(view_.now().record->noteTypes);
  TraceInformation("CQelVornDev::OnCimGetCurrencyExp", "Number of currency=%d", exponents.size());
  if (exponents.empty()) return 0;
  return {0, toJson(exponents)};
}

ServiceReply CQelVornDev::OnCdmGetMixTypes() {
  constexpr std::uint16_t kByAlgorithm = 1, kByTable = 2, kFirstOwnSubType = 0x9000;
  TraceInformation("CQelVornDev::OnCdmGetMixTypes", "call GetMixTypes");
  std::vector<WFSCDMMIXTYPE> types;
  for (const auto& type : mix_.mixTypes())
    types.push_back({type.number, kByAlgorithm, static_cast<std::uint16_t>(type.algorithm), type.name});
  for (const auto& table : mix_.mixTables())
    types.push_back(
        {table->usMixNumber, kByTable, static_cast<std::uint16_t>(kFirstOwnSubType + types.size()), table->lpszName});
  return {0, toJson(types)};
}

ServiceReply CQelVornDev::OnCdmGetMixTable(const std::optional<MixNumberInput>& request) {
  TraceInformation("CQelVornDev::OnCdmGetMixTable", "call GetMixTable");
  const auto table = request ? mix_.FindMixTable(request->usMixNumber) : nullptr;
  if (!table) return xfs::kInvalidMixNumber;
  return {0, toJson(WFSCDMMIXTABLE(*table))};
}

// The view stands still while the device is silent, and the customer may have his notes by then.
ServiceReply CQelVornDev::OnCdmGetPresentStatus(const PositionInput&) {
  const auto record = std::make_unique<OPERATIONINFO>();
  recycler_->GetOperationInfo(*record);
  const auto& presented = record->presented;
  WFSCDMPRESENTSTATUS status{.lpDenomination = {.cCurrencyID = printable(presented.currency.view()),
                                                .ulAmount = static_cast<std::uint32_t>(presented.amount),
                                                .ulCashBox = static_cast<std::uint32_t>(presented.cashBox)},
                             .wPresentState = static_cast<std::uint16_t>(record->presentState),
                             .lpszExtra = host_.extraValues.of(xfs::kCdmPresentStatus)};
  for (const auto& notes : presented.counts)
    status.lpDenomination.lpulValues.push_back(static_cast<std::uint32_t>(notes));
  return {0, toJson(status)};
}

ServiceReply CQelVornDev::OnCdmGetCashinfoTransinfo(const RowsOfTransaction& request) {
  return findRows(parts_, "CQelVornDev::OnCdmGetCashinfoTransinfo", request);
}

ServiceReply CQelVornDev::OnCdmGetCashinfoSn(const RowsOfSerialNumber& request) {
  return findRows(parts_, "CQelVornDev::OnCdmGetCashinfoSn", request);
}

ServiceReply CQelVornDev::OnCimGetStatus() {
  const auto status = view_.now().status;
  WFSCIMSTATUS answer{serviceStatus(parts_, status, xfs::kCimStatus), status.acceptor, status.stackerItems,
                      status.billReader};
  answer.fwIntermediateStacker = status.cashInStacker;
  answer.lppPositions = {positionStatus(kCentre, status.input), positionStatus(kCustomerOutput, status.output)};
  return {0, toJson(answer)};
}

ServiceReply CQelVornDev::OnCimGetCapabilities() {
  const auto caps = view_.now().capabilities;
  WFSCIMCAPS answer{capabilitiesOf(caps, 13, host_.extraValues.of(xfs::kCimCapabilities)),
                    caps.maxCashInItems,
                    caps.refill,
                    caps.cimIntermediateStacker,
                    caps.itemsInsertedSensor,
                    caps.itemInfoTypes,
                    caps.compareSignatures,
                    caps.replenish,
                    caps.cashInLimit};
  answer.bShutterControl = caps.cimShutterControl;
  answer.fwRetractAreas = caps.cimRetractAreas;
  answer.fwRetractTransportActions = caps.cimTransportActions;
  answer.fwRetractStackerActions = caps.cimStackerActions;
  return {0, toJson(answer)};
}

ServiceReply CQelVornDev::OnCimGetCashUnitInfo() { return cashUnitInfo(parts_, kCim); }
ServiceReply CQelVornDev::OnCimGetTellerInfo(const WFSCDMTELLERINFO& request) { return OnCdmGetTellerInfo(request); }
ServiceReply CQelVornDev::OnCimGetCurrencyExp() { return OnCdmGetCurrencyExp(); }

ServiceReply CQelVornDev::OnCimGetBankNoteTypes() {
  const auto picture = view_.now();
  TraceNoteTypeList("CQelVornDev::OnCimGetBankNoteTypes", "#BankNoteTypes:", picture.record->noteTypes);
  std::vector<WFSCIMNOTETYPE> types;
  for (const auto& type : picture.record->noteTypes)
    types.push_back({static_cast<std::uint16_t>(type.usNoteID), printable(type.currency.view()),
                     static_cast<std::uint32_t>(type.ulValues), static_cast<std::uint16_t>(type.usRelease),
                     type.configured != 0});
  return {0, toJson(types)};
}

ServiceReply CQelVornDev::OnCimGetCashInStatus() {
  const auto picture = view_.now();
  TraceCashInStatus("CQelVornDev::OnCimGetCashInStatus", "# CashInStatus:", *picture.record);
  const auto& cashIn = picture.record->cashIn;
  return {0, toJson(WFSCIMCASHINSTATUS{.wStatus = static_cast<std::uint16_t>(cashIn.status),
                                       .usNumOfRefused = static_cast<std::uint16_t>(cashIn.refused),
                                       .lpNoteNumberList = noteNumbersOf(cashIn.notes),
                                       .lpszExtra = host_.extraValues.of(xfs::kCimCashInStatus)})};
}

ServiceReply CQelVornDev::OnCimGetP6Info() { return p6Info(parts_); }

ServiceReply CQelVornDev::OnCimGetP6Signature(const WFSCIMGETP6SIGNATURE& request) {
  P6Signature signature;
  const int result = recycler_->GetP6Signature(request.usLevel, request.usIndex, signature);
  if (result == 0) return {0, toJson(signatureOf(signature))};
  TraceError("CQelVornDev::OnCimGetP6Signature", "Failed to GetP6Signature with return=%d", result);
  return result;
}

ServiceReply CQelVornDev::OnCimGetItemInfo(const WFSCIMGETITEMINFO& request) {
  WFSCIMITEMINFO info;
  P6Signature signature;
  const int result = recycler_->GetItemInfo({request.usLevel, request.usIndex, request.dwItemInfoType}, info.usNoteID,
                                            info.lpszSerialNumber, signature);
  if (result != 0) {
    TraceError("CQelVornDev::OnCimGetItemInfo", "Failed to GetItemInfo with return=%d", result);
    return result;
  }
  info.lpP6Signature = signatureOf(signature);
  return {0, toJson(info)};
}

ServiceReply CQelVornDev::OnCimGetPositionCapabilities() {
  constexpr std::uint16_t kInput = 1, kRefusedAndRollBack = 6;
  const auto caps = view_.now().capabilities;
  std::vector<WFSCIMPOSCAPS> positions;
  for (const auto& [mask, usage] : {std::pair(0xFF, kInput), std::pair(0xFF00, kRefusedAndRollBack)})
    positions.push_back({static_cast<std::uint16_t>(caps.positions & mask), usage, caps.cimShutterControl,
                         caps.itemsTakenSensor, caps.itemsInsertedSensor, caps.cimRetractAreas});
  return {0, toJson(positions)};
}

ServiceReply CQelVornDev::OnCimGetCashinfoTransinfo(const RowsOfTransaction& request) {
  return findRows(parts_, "CQelVornDev::OnCimGetCashinfoTransinfo", request);
}

ServiceReply CQelVornDev::OnCimGetCashinfoSn(const RowsOfSerialNumber& request) {
  return findRows(parts_, "CQelVornDev::OnCimGetCashinfoSn", request);
}
