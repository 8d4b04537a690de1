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

constexpr std::uint16_t kCentre = 4;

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
  const auto& caps = capabilities_;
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
