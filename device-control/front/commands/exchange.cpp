// An operator tells what the cash units hold: just so, or at the end of an exchange, during which nothing else moves.
#include <memory>

#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/front/types/unit_input.h"
#include "device-control/recycler/data/record_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

using Units = std::vector<WFSCIMCASHIN>;

std::string tagOf(const Side& side, std::string_view handler) {
  return formatted("CQelVornDev::On%s%s", side.service == Service::Cdm ? "Cdm" : "Cim", handler);
}

int refuseCount(std::string_view tag, std::size_t count) {
  return refuse(tag, xfs::kInvalidData, formatted("application passed in an invalid usCount(%d).", count));
}

// The side's table with what the application has told. Null: that doesn't fit in.
std::unique_ptr<LogicalUnits> tableWith(const FrontParts& parts, const Side& side, const OPERATIONINFO& record,
                                        const Units& told) {
  const auto& options = parts.options;
  const bool extended = side.service == Service::Cim && parts.recycler.IsExtendedInputSupported(false);
  const InputOptions input{.laterVersion = parts.events.isLaterVersion(),
                           .takesValue = extended || options.IsCreateCstOptionIfMissing(),
                           .sharesWhenZero = options.GetReflectPCUCountIfLCUCountZero() != 0,
                           .sharesAlways = options.GetForceDivideLCUCount() != 0};
  auto table = std::make_unique<LogicalUnits>(record.*side.table);
  return MakeInput(side, told, input, *table) ? std::move(table) : nullptr;
}

// Locks hold also when the recycler refuses the counts: a unit that must not be used isn't used.
int setUnits(const FrontParts& parts, const Side& side, const Units& told) {
  const auto tag = tagOf(side, "SetCashUnitInfo");
  if (const int result = refusal(parts, side); result != 0) return result;
  const auto record = parts.view.refresh().record;
  if (told.size() != side.units(*record).size()) return refuseCount(tag, told.size());
  const auto table = tableWith(parts, side, *record, told);
  if (!table) return refuse(tag, xfs::kInvalidData, "MakeInput failed.");
  TraceCimCashInfo(tag, "#ap setting:", *table);
  parts.position.takeOver();
  const int result = parts.recycler.SetCashUnitInformation(side.service, *table, false);
  if (result != 0) parts.recycler.UpdateCashUnitChangeMask(side.service, *table);
  return result;
}

ServiceReply startExchange(const FrontParts& parts, const Side& side, const std::vector<std::uint16_t>& numbers) {
  const auto tag = tagOf(side, "StartExchange");
  const bool cashIn = side.service == Service::Cim;
  if (cashIn && parts.state.exchange)
    return refuse(tag, xfs::kCimExchangeActive, "CIM is already in the exchange state");
  if (const int result = cashIn ? refusalOutsideCashIn(parts, tag) : refusal(parts, side); result != 0) return result;
  const auto record = parts.view.refresh().record;
  if (numbers.size() > side.units(*record).size()) return refuseCount(tag, numbers.size());
  for (const auto number : numbers)
    if (!unitOfNumber(side, number, *record))
      return refuse(tag, xfs::kInvalidData, formatted("application passed in an invalid usNumber(%d).", number));
  // The recycler knows units by the numbers of the cash-in service only.
  if (const int result = parts.recycler.StartExchange(std::span(numbers).first(cashIn ? numbers.size() : 0));
      result != 0)
    return result;
  parts.state.exchange = true;
  return cashUnitInfo(parts, side);
}

bool readUnits(const Side& side, const JsonIn& in, Units& told) {
  if (side.service == Service::Cim) return isReadable(in, told);
  WFSCDMCUINFO info;
  if (!isReadable(in, info)) return false;
  told = asCashInUnits(info);
  return true;
}

// It ends the exchange whatever it answers. Without an input the recycler hears nothing of it.
int endExchange(const FrontParts& parts, const Side& side, const JsonIn* in) {
  const auto tag = tagOf(side, "EndExchange");
  const bool wasActive = std::exchange(parts.state.exchange, false);
  Units told;
  if (in && !readUnits(side, *in, told)) return xfs::kInvalidData;
  if (!wasActive) return refuse(tag, side.code(xfs::kNoExchangeActive), "No exchange active.");
  if (!in) return 0;
  const auto record = parts.view.refresh().record;
  if (told.empty() || told.size() > side.units(*record).size()) return refuseCount(tag, told.size());
  const auto table = tableWith(parts, side, *record, told);
  if (!table) return refuse(tag, xfs::kInvalidData, "MakeInput failed.");
  parts.position.takeOver();
  return parts.recycler.EndExchange(side.service, *table);
}

}  // namespace

ServiceReply CQelVornDev::OnCdmSetCashUnitInfo(const WFSCDMCUINFO& request) {
  return setUnits(parts_, kCdm, asCashInUnits(request));
}

ServiceReply CQelVornDev::OnCimSetCashUnitInfo(const Units& request) { return setUnits(parts_, kCim, request); }

ServiceReply CQelVornDev::OnCdmStartExchange(const ExchangeStart& request) {
  return startExchange(parts_, kCdm, request.lpusCUNumList);
}

ServiceReply CQelVornDev::OnCimStartExchange(const WFSCIMSTARTEX& request) {
  return startExchange(parts_, kCim, request.lpusCUNumList);
}

ServiceReply CQelVornDev::OnCdmEndExchange(const JsonIn* in) { return endExchange(parts_, kCdm, in); }
ServiceReply CQelVornDev::OnCimEndExchange(const JsonIn* in) { return endExchange(parts_, kCim, in); }

ServiceReply CQelVornDev::OnCdmOpenSafeDoor() {
  if (const int result = view_.now().capabilities.safeDoor ? refusal(parts_, kCdm) : 0; result != 0) return result;
  return recycler_->OpenSafeDoor();
}

ServiceReply CQelVornDev::OnCimOpenSafeDoor() {
  if (const int result = refusal(parts_, kCim); result != 0) return result;
  return recycler_->OpenSafeDoor();
}
