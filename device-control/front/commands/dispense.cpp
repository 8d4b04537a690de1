// Denominate and dispense: the way of the notes from the cassettes to the customer.
#include "device-control/front/commands/dispense.h"

#include <algorithm>

#include "device-control/front/commands/giving.h"
#include "device-control/front/device.h"
#include "device-control/front/mix/bundles.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/text.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCdmDipsense";

void clearLastDispense() {
  const RegValue none("LastDispNotes", "0,0,0,0,0");
  Qel_SetRegStringValues(keys::kVorn, {&none, 1}, Flush::Content);
}

// However the new payout ends, the one before must not pass for it. While its notes wait for the customer it stays on
// record, and the new one is refused. False: the record can't be written.
bool forgetLastPayout(const FrontParts& parts) {
  const auto picture = parts.view.refresh();
  if (!isEmpty(picture.status.output) && mayBePayout(parts.position.owner())) return true;
  clearLastDispense();
  const bool cleared = parts.recycler.SetPresentStatus(kNotPresented, true);
  if (!cleared) TraceError(kTag, "The operation record can't be written: nothing is paid out");
  return cleared;
}

WFSCDMDENOMINATION denominationOf(const Delivered& delivered, std::size_t units) {
  return {printable(delivered.currency.view()),
          static_cast<std::uint32_t>(delivered.amount),
          {delivered.counts.begin(), delivered.counts.begin() + static_cast<std::ptrdiff_t>(units)},
          0};
}

void tellUnitError(const FrontParts& parts, const OPERATIONINFO& record, std::size_t unit, UnitFailure failure) {
  parts.events.attach(kCdm.unitErrorEvent, unitErrorJson(kCdm, record.cdmUnits.units[unit], failure));
  parts.state.unitErrorTold = true;
}

// Notes that still lie there stay where they are, and stay watched: only an empty slot is closed. A device that is
// away, or has just come back, may have some: its shutter stays as it is, and the choice of notes refuses the payout.
int prepareDispense(const FrontParts& parts) {
  const auto picture = parts.view.refresh();
  if (holdsNotes(picture.status.output) || holdsNotes(picture.status.dispenseStacker)) {
    TraceError(kTag, "Items have been left");
    return xfs::kItemsLeft;
  }
  if (!isEmpty(picture.status.output)) return 0;
  parts.position.takeOver();
  if (parts.recycler.GetShutterStatus(Shutter::Both) == kShutterOpen &&
      parts.recycler.CloseShutter(kPlainMove, picture.closesByMode(), false) != 0) {
    TraceError(kTag, "Shutter failed to close");
    return xfs::kHardwareError;
  }
  parts.position.tellTaken();
  int result = TraceFailure(kTag, "Shutter failed to open-close check (%d)", parts.recycler.OpenOutterShutterCheck());
  if (result == 0)
    result = TraceFailure(kTag, "Vorn Shutter failed to open-close check (%d)", parts.recycler.OpenShutterCheck());
  parts.view.refresh();
  return result;
}

bool takesFromLowUnit(const FrontParts& parts, const WFSCDMDENOMINATION& notes) {
  if (!parts.options.IsDisLowStatus()) return false;
  const auto picture = parts.view.now();
  const auto& units = picture.record->cdmUnits.units;
  for (std::size_t i = 0; i < std::min(units.size(), notes.lpulValues.size()); ++i)
    if (notes.lpulValues[i] != 0 && units[i].usStatus >= kUnitLow) {
      TraceError(kTag, "Not dispensable Low status Cassette.");
      return true;
    }
  return false;
}

int dispenseOnce(const FrontParts& parts, const WFSCDMDENOMINATION& notes, bool continuation,
                 std::optional<WFSCDMDENOMINATION>& delivered) {
  NoteCounts counts{};
  std::ranges::copy(notes.lpulValues, counts.begin());
  TraceULongArray(kTag, "#Req Count:", counts);
  TraceNormal(kTag, "#Req Amount: %d", notes.ulAmount);
  Delivered moved;
  int result = parts.recycler.Dispense(counts, continuation, moved);
  const auto picture = parts.view.refresh();
  const auto& units = picture.record->cdmUnits.units;
  delivered = denominationOf(moved, units.size());

  if (result == xfs::kCashUnitError && parts.options.GetCashUnitErrorMode() && !parts.options.GetAutoReject())
    for (std::size_t i = units.size(); i-- > 0;)
      if (counts[i] != moved.counts[i]) {
        tellUnitError(parts, *picture.record, i, units[i].usStatus == kUnitEmpty ? kFailureEmpty : kFailureError);
        break;
      }
  if (result == 0 && notes.ulAmount != 0 && notes.ulAmount != moved.amount) {
    TraceError(kTag, "Invalid Amount: Req=%d, Dispensed=%d", notes.ulAmount, moved.amount);
    result = xfs::kCashUnitError;
  }
  return result;
}

bool rejectLeftNotes(const FrontParts& parts) {
  if (!holdsNotes(parts.view.now().status.dispenseStacker)) return true;
  const bool noFiles = (parts.options.GetNotSaveFsnIfError() & 1) != 0;
  if (noFiles) parts.recycler.SetNotSaveFsnIfError(false);
  const int result = parts.recycler.Reject();
  if (noFiles) parts.recycler.SetNotSaveFsnIfError(true);
  if (result != 0) TraceError(kTag, "Failed to Reject with return %d", result);
  parts.view.refresh();
  return result == 0;
}

// With dwMisfeedRetry a cassette that fails is followed by another mix; a bundle keeps its notes.
// Time-out and cancel end the tries; without a time-out the setting is their number, else one bad cassette would be
// emptied into the reject unit.
int dispense(const FrontParts& parts, const WFSCDMDISPENSE& request, const std::optional<Bundle>& bundle,
             std::optional<WFSCDMDENOMINATION>& delivered) {
  const std::uint32_t retries = request.usMixNumber != 0 ? parts.options.GetMisfeedRetry() : 0;
  const int finally = parts.options.GetCashUnitErrorMode() ? xfs::kNotDispensable : xfs::kCashUnitError;
  for (std::uint32_t tries = 0;; ++tries) {
    if (tries > 0) countAsNewCommand(parts.options);
    const auto choice = bundle ? Denomination{0, bundle->notes}
                               : chooseNotes(parts, request.usMixNumber, request.lpDenomination, false);
    if (choice.result != 0) {
      TraceError(kTag, "Failed to Denominate with return %d", choice.result);
      return choice.result == xfs::kCashUnitError ? finally : choice.result;
    }
    if (request.usMixNumber == 0 && takesFromLowUnit(parts, choice.notes)) return xfs::kNotDispensable;
    int result = dispenseOnce(parts, choice.notes, bundle && bundle->earlier, delivered);
    if (result == 0 && request.bPresent) result = presentNotes(parts, true);
    if (result != xfs::kCashUnitError) return result;
    if (retries == 0 || !rejectLeftNotes(parts)) return finally;
    delivered = denominationOf({}, parts.view.now().record->cdmUnits.units.size());  // they lie in the reject unit now
    const bool limited = parts.programs.commandTimeout().count() != 0;
    if (parts.programs.isTimedOut() || parts.programs.isCancelRequested() || (!limited && tries + 1 > retries))
      return finally;
  }
}

}  // namespace

ServiceReply replyOf(Payment payment) {
  if (!payment.delivered) return payment.result;
  return {payment.result, toJson(*payment.delivered)};
}

Denomination chooseNotes(const FrontParts& parts, std::uint16_t mixNumber,
                         const std::optional<WFSCDMDENOMINATION>& wanted, bool checkCounts) {
  const auto picture = parts.view.now();
  const PayoutRules rules{*picture.record,
                          picture.status.dispenser,
                          picture.capabilities.maxDispenseItems,
                          picture.capabilities.cashBox,
                          parts.options,
                          parts.mix};
  auto choice = denominate(rules, mixNumber, wanted, checkCounts);
  for (const std::size_t unit : choice.lockedUnits) tellUnitError(parts, *picture.record, unit, kFailureLocked);
  return choice;
}

Payment payOut(const FrontParts& parts, const WFSCDMDISPENSE& request, const std::optional<Bundle>& bundle) {
  const auto earlier = bundle ? bundle->earlier : std::nullopt;
  Payment payment{prepareDispense(parts)};
  if (payment.result != 0 && !earlier) return payment;
  if (payment.result == 0) {
    parts.events.setDispensing(true);
    payment.result = dispense(parts, request, bundle, payment.delivered);
  }
  payment.ofBundle = payment.delivered;
  if (earlier) payment.delivered = payment.delivered ? together(*earlier, *payment.delivered) : earlier;
  if (payment.result == 0) return payment;
  if (earlier && payment.result == xfs::kNotDispensable) {
    TraceError(kTag, "### Not dispensable => Cashunit Error : partial dispense occurred #");
    payment.result = xfs::kCashUnitError;
  }
  parts.events.setDispensing(false);
  parts.events.attach(kIncompleteDispense, replyOf(payment).out);
  const bool isWithCustomer = payment.result == xfs::kPresentItemsLeft && !isTakenBack(parts, payment.result);
  if (!isWithCustomer) clearLastDispense();
  return payment;
}

ServiceReply CQelVornDev::OnCdmDenominate(const WFSCDMDENOMINATE& request) {
  if (const int result = refusal(parts_, kCdm); result != 0) return result;
  // Counts without an amount ask whether the mix exists.
  if (const auto& wanted = request.lpDenomination;
      wanted && request.usMixNumber != 0 && wanted->ulAmount == 0 && !wanted->lpulValues.empty()) {
    TraceNormal("CQelVornDev::OnCheckDenominate", "--> CheckDenominate Success");
    auto answer = *wanted;
    std::ranges::fill(answer.lpulValues, 0);
    return {0, toJson(answer)};
  }
  auto choice = chooseNotes(parts_, request.usMixNumber, request.lpDenomination, true);
  if (choice.result != 0) return choice.result;
  return {0, toJson(choice.notes)};
}

ServiceReply CQelVornDev::OnCdmDipsense(const JsonIn* in) {
  recycler_->ResetSerialInfoFile(0);
  if (!forgetLastPayout(parts_)) return xfs::kInternalError;
  WFSCDMDISPENSE request;
  if (const auto wrong = in ? readJson(*in, request) : "nothing"; !wrong.empty() || !request.lpDenomination) {
    TraceError(kTag, "Invalid input: %s", wrong.empty() ? "lpDenomination" : wrong);
    return xfs::kInvalidData;
  }
  if (const int result = refusal(parts_, kCdm); result != 0) return result;
  if (view_.now().capabilities.maxDispenseItems == 0) return OnCdmSubDipsense(request);
  return replyOf(payOut(parts_, request, {}));
}
