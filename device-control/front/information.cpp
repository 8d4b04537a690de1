// Answers to information categories. They read the last view and never talk to the device.
#include <algorithm>

#include "device-control/front/cash_units.h"
#include "device-control/front/device.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/text.h"

namespace {

PositionStatus positionStatus(std::uint16_t position, const DEVICESTATUS::Position& slot) {
  return {position, slot.shutter, slot.status, slot.transport, slot.transportStatus};
}

constexpr std::uint16_t kCentre = 4, kCustomerOutput = 512;

WFSCIMP6SIGNATURE signatureOf(const P6Signature& signature) {
  return {signature.noteId, signature.orientation, hexText(signature.data)};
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

}  // namespace

ServiceReply CQelVornDev::OnCdmGetStatus() {
  const auto status = view_.now().status;
  return {0, toJson(WFSCDMSTATUS{.fwDevice = static_cast<std::uint16_t>(events_.shownState(status.device)),
                                 .fwSafeDoor = status.safeDoor,
                                 .fwDispenser = status.dispenser,
                                 .fwIntermediateStacker = status.dispenseStacker,
                                 .wDevicePosition = status.devicePosition,
                                 .usPowerSaveRecoveryTime = status.powerSaveRecoveryTime,
                                 .lppPositions = {positionStatus(kCentre, status.output)},
                                 .lpszExtra = host_.extraValues.of(xfs::kCdmStatus)})};
}

ServiceReply CQelVornDev::OnCdmGetCapabilities() {
  const auto caps = view_.now().capabilities;
  return {0, toJson(WFSCDMCAPS{.fwType = caps.type,
                               .wMaxDispenseItems = caps.maxDispenseItems,
                               .bCompound = caps.compound,
                               .bShutter = caps.shutter,
                               .bShutterControl = caps.cdmShutterControl,
                               .fwRetractAreas = caps.cdmRetractAreas,
                               .fwRetractTransportActions = caps.cdmTransportActions,
                               .fwRetractStackerActions = caps.cdmStackerActions,
                               .bSafeDoor = caps.safeDoor,
                               .bCashBox = caps.cashBox,
                               .bIntermediateStacker = caps.cdmIntermediateStacker,
                               .bItemsTakenSensor = caps.itemsTakenSensor,
                               .fwPositions = caps.positions,
                               .fwMoveItems = caps.moveItems,
                               .fwExchangeType = caps.exchangeType,
                               .bPowerSaveControl = caps.powerSaveControl,
                               .bPrepareDispense = caps.prepareDispense,
                               .lpszExtra = host_.extraValues.of(xfs::kCdmCapabilities)})};
}

ServiceReply CQelVornDev::OnCdmGetCashUnitInfo() {
  const auto picture = view_.now();
  const bool physicalCounts = !(options_.GetConvPCU2LCU() & 0x1000);
  WFSCDMCUINFO info;
  for (const auto& unit : picture.record->cdmUnits.units) info.lppList.push_back(cdmUnitOf(unit, physicalCounts));
  return {0, toJson(info)};
}

ServiceReply CQelVornDev::OnCdmGetTellerInfo(const WFSCDMTELLERINFO&) {
  TraceError("CQelVornDev::OnCdmGetTellerInfo", "Not supported category.");
  return xfs::kUnsupportedCategory;
}

ServiceReply CQelVornDev::OnCdmGetCurrencyExp() {
  auto exponents = currencies(view_.now().record->noteTypes);
  if (exponents.empty()) return 0;
  return {0, toJson(exponents)};
}

ServiceReply CQelVornDev::OnCdmGetMixTypes() {
  constexpr std::uint16_t kByAlgorithm = 1;
  std::vector<WFSCDMMIXTYPE> types;
  for (const auto& type : mix_.mixTypes())
    types.push_back({type.number, kByAlgorithm, static_cast<std::uint16_t>(type.algorithm), type.name});
  return {0, toJson(types)};
}

ServiceReply CQelVornDev::OnCdmGetMixTable() { return xfs::kInvalidMixNumber; }  // there are none

ServiceReply CQelVornDev::OnCdmGetPresentStatus(const PositionInput&) {
  const auto picture = view_.now();
  const auto& presented = picture.record->presented;
  WFSCDMPRESENTSTATUS status{.lpDenomination = {.cCurrencyID = printable(presented.currency.view()),
                                                .ulAmount = static_cast<std::uint32_t>(presented.amount),
                                                .ulCashBox = static_cast<std::uint32_t>(presented.cashBox)},
                             .wPresentState = static_cast<std::uint16_t>(picture.record->presentState),
                             .lpszExtra = host_.extraValues.of(309)};
  for (const auto& notes : presented.counts)
    status.lpDenomination.lpulValues.push_back(static_cast<std::uint32_t>(notes));
  return {0, toJson(status)};
}

ServiceReply CQelVornDev::OnCimGetStatus() {
  const auto status = view_.now().status;
  return {0, toJson(WFSCIMSTATUS{.fwDevice = static_cast<std::uint16_t>(events_.shownState(status.device)),
                                 .fwSafeDoor = status.safeDoor,
                                 .fwAcceptor = status.acceptor,
                                 .fwIntermediateStacker = status.cashInStacker,
                                 .fwStackerItems = status.stackerItems,
                                 .fwBanknoteReader = status.billReader,
                                 .wDevicePosition = status.devicePosition,
                                 .usPowerSaveRecoveryTime = status.powerSaveRecoveryTime,
                                 .lppPositions = {positionStatus(kCentre, status.input),
                                                  positionStatus(kCustomerOutput, status.output)},
                                 .lpszExtra = host_.extraValues.of(xfs::kCimStatus)})};
}

ServiceReply CQelVornDev::OnCimGetCapabilities() {
  const auto caps = view_.now().capabilities;
  return {0, toJson(WFSCIMCAPS{.fwType = caps.type,
                               .wMaxCashInItems = caps.maxCashInItems,
                               .bCompound = caps.compound,
                               .bShutter = caps.shutter,
                               .bShutterControl = caps.cimShutterControl,
                               .bSafeDoor = caps.safeDoor,
                               .bCashBox = caps.cashBox,
                               .bRefill = caps.refill,
                               .fwIntermediateStacker = caps.cimIntermediateStacker,
                               .bItemsTakenSensor = caps.itemsTakenSensor,
                               .bItemsInsertedSensor = caps.itemsInsertedSensor,
                               .fwPositions = caps.positions,
                               .fwExchangeType = caps.exchangeType,
                               .fwRetractAreas = caps.cimRetractAreas,
                               .fwRetractTransportActions = caps.cimTransportActions,
                               .fwRetractStackerActions = caps.cimStackerActions,
                               .dwItemInfoTypes = caps.itemInfoTypes,
                               .bCompareSignatures = caps.compareSignatures,
                               .bPowerSaveControl = caps.powerSaveControl,
                               .bReplenish = caps.replenish,
                               .fwCashInLimit = caps.cashInLimit,
                               .lpszExtra = host_.extraValues.of(xfs::kCimCapabilities)})};
}

ServiceReply CQelVornDev::OnCimGetCashUnitInfo() {
  const auto picture = view_.now();
  std::vector<WFSCIMCASHIN> units;
  for (const auto& unit : picture.record->cimUnits.units) units.push_back(cimUnitOf(unit));
  return {0, toJson(units)};
}

ServiceReply CQelVornDev::OnCimGetTellerInfo(const WFSCDMTELLERINFO& request) { return OnCdmGetTellerInfo(request); }
ServiceReply CQelVornDev::OnCimGetCurrencyExp() { return OnCdmGetCurrencyExp(); }

ServiceReply CQelVornDev::OnCimGetBankNoteTypes() {
  const auto picture = view_.now();
  std::vector<WFSCIMNOTETYPE> types;
  for (const auto& type : picture.record->noteTypes)
    types.push_back({static_cast<std::uint16_t>(type.usNoteID), printable(type.currency.view()),
                     static_cast<std::uint32_t>(type.ulValues), static_cast<std::uint16_t>(type.usRelease),
                     type.configured != 0});
  return {0, toJson(types)};
}

ServiceReply CQelVornDev::OnCimGetCashInStatus() {
  const auto picture = view_.now();
  const auto& cashIn = picture.record->cashIn;
  return {0, toJson(WFSCIMCASHINSTATUS{.wStatus = static_cast<std::uint16_t>(cashIn.status),
                                       .usNumOfRefused = static_cast<std::uint16_t>(cashIn.refused),
                                       .lpNoteNumberList = noteNumbersOf(cashIn.notes),
                                       .lpszExtra = host_.extraValues.of(1307)})};
}

// Also the data of event 1315.
ServiceReply CQelVornDev::OnCimGetP6Info() {
  std::vector<LevelNotes> levels;
  if (const int result = recycler_->GetP6Info(levels); result != 0) return result;
  std::vector<WFSCIMP6INFO> info;
  for (const auto& level : levels)
    info.push_back({level.level, noteNumbersOf(level.notes), static_cast<std::uint16_t>(level.notes.total())});
  return {0, toJson(info)};
}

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
