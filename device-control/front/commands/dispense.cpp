// Denominate and dispense: the way of the notes from the cassettes to the customer.
#include <algorithm>

#include "device-control/front/device.h"
#include "device-control/front/mix/denomination.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/text.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCdmDipsense";

void clearLastDispense() { Qel_SetRegStringValue(keys::kVorn, "LastDispNotes", "0,0,0,0,0"); }

WFSCDMDENOMINATION denominationOf(const Delivered& delivered, std::size_t units) {
  return {printable(delivered.currency.view()),
          static_cast<std::uint32_t>(delivered.amount),
          {delivered.counts.begin(), delivered.counts.begin() + static_cast<std::ptrdiff_t>(units)},
          0};
}

}  // namespace

Denomination CQelVornDev::choose(std::uint16_t mixNumber, const std::optional<WFSCDMDENOMINATION>& wanted,
                                 bool checkCounts) {
  const auto picture = view_.now();
  const PayoutRules rules{*picture.record,
                          picture.status.dispenser,
                          picture.capabilities.maxDispenseItems,
                          picture.capabilities.cashBox,
                          options_,
                          mix_};
  auto choice = denominate(rules, mixNumber, wanted, checkCounts);
  for (const std::size_t unit : choice.lockedUnits) tellUnitError(*picture.record, unit, kFailureLocked);
  return choice;
}

void CQelVornDev::tellUnitError(const OPERATIONINFO& record, std::size_t unit, UnitFailure failure) {
  events_.attach(kCdm.unitErrorEvent,
                 JsonOut{{"wFailure", failure}, {"lpCashUnit", unitJson(kCdm, record.cdmUnits.units[unit])}});
  unitErrorTold_ = true;
}

ServiceReply CQelVornDev::OnCdmDenominate(const WFSCDMDENOMINATE& request) {
  if (const int result = refusal(kCdm); result != 0) return result;
  // Counts without an amount ask whether the mix exists.
  if (const auto& wanted = request.lpDenomination;
      wanted && request.usMixNumber != 0 && wanted->ulAmount == 0 && !wanted->lpulValues.empty()) {
    TraceNormal("CQelVornDev::OnCheckDenominate", "--> CheckDenominate Success");
    auto answer = *wanted;
    std::ranges::fill(answer.lpulValues, 0);
    return {0, toJson(answer)};
  }
  auto choice = choose(request.usMixNumber, request.lpDenomination, true);
  if (choice.result != 0) return choice.result;
  return {0, toJson(choice.notes)};
}

ServiceReply CQelVornDev::OnCdmDipsense(const JsonIn* in) {
  const bool cleared = recycler_->SetPresentStatus(kNotPresented, true);
  clearLastDispense();
  if (!cleared) {  // after a new start the payout before would pass for this one
    TraceError(kTag, "The operation record can't be written: nothing is paid out");
    return xfs::kInternalError;
  }
  WFSCDMDISPENSE request;
  if (const auto wrong = in ? readJson(*in, request) : "nothing"; !wrong.empty() || !request.lpDenomination) {
    TraceError(kTag, "Invalid input: %s", wrong.empty() ? "lpDenomination" : wrong);
    return xfs::kInvalidData;
  }
  recycler_->ResetSerialInfoFile(0);
  if (const int result = refusal(kCdm); result != 0) return result;
  if (const int result = prepareDispense(); result != 0) return result;

  events_.setDispensing(true);
  std::optional<WFSCDMDENOMINATION> delivered;
  const int result = dispense(request, delivered);
  std::optional<JsonOut> out;
  if (delivered) out = toJson(*delivered);
  if (result != 0) {
    events_.setDispensing(false);
    events_.attach(kIncompleteDispense, out);
    if (result != xfs::kPresentItemsLeft) clearLastDispense();  // those notes lie with the customer
  }
  return {result, std::move(out)};
}

// Notes that still lie there stay where they are, and stay watched: only an empty slot is closed.
int CQelVornDev::prepareDispense() {
  const auto picture = view_.refresh();
  if (holdsNotes(picture.status.output) || holdsNotes(picture.status.dispenseStacker)) {
    TraceError(kTag, "Items have been left");
    return xfs::kItemsLeft;
  }
  position_.takeOver();
  if (recycler_->GetShutterStatus(Shutter::Both) == kShutterOpen &&
      recycler_->CloseShutter(kPlainMove, picture.closesByMode(), false) != 0) {
    TraceError(kTag, "Shutter failed to close");
    return xfs::kHardwareError;
  }
  int result = recycler_->OpenOutterShutterCheck();
  if (result == 0) result = recycler_->OpenShutterCheck();
  if (result != 0) TraceError(kTag, "Shutter failed to open-close check: %d", result);
  view_.refresh();
  return result;
}

// With dwMisfeedRetry a cassette that fails is followed by another mix. Time-out and cancel end the tries; without a
// time-out the setting is their number, else one bad cassette would be emptied into the reject unit.
int CQelVornDev::dispense(const WFSCDMDISPENSE& request, std::optional<WFSCDMDENOMINATION>& delivered) {
  const std::uint32_t retries = request.usMixNumber != 0 ? options_.GetMisfeedRetry() : 0;
  const int finally = options_.GetCashUnitErrorMode() ? xfs::kNotDispensable : xfs::kCashUnitError;
  for (std::uint32_t tries = 0;; ++tries) {
    if (tries > 0 && options_.GetCumulativeInopCount() + options_.GetInopCount() > 0)
      options_.SetCurrentCommand(xfs::kCdmDispense);
    const auto choice = choose(request.usMixNumber, request.lpDenomination, false);
    if (choice.result != 0) {
      TraceError(kTag, "Failed to Denominate with return %d", choice.result);
      return choice.result == xfs::kCashUnitError ? finally : choice.result;
    }
    if (request.usMixNumber == 0 && takesFromLowUnit(choice.notes)) return xfs::kNotDispensable;
    int result = dispenseOnce(choice.notes, delivered);
    if (result == 0 && request.bPresent) result = presentNotes();
    if (result != xfs::kCashUnitError) return result;
    if (retries == 0 || !rejectLeftNotes()) return finally;
    delivered = denominationOf({}, view_.now().record->cdmUnits.units.size());  // they lie in the reject unit now
    const bool limited = programs_.commandTimeout().count() != 0;
    if (programs_.isTimedOut() || programs_.isCancelRequested() || (!limited && tries + 1 > retries)) return finally;
  }
}

bool CQelVornDev::takesFromLowUnit(const WFSCDMDENOMINATION& notes) const {
  if (!options_.IsDisLowStatus()) return false;
  const auto picture = view_.now();
  const auto& units = picture.record->cdmUnits.units;
  for (std::size_t i = 0; i < std::min(units.size(), notes.lpulValues.size()); ++i)
    if (notes.lpulValues[i] != 0 && units[i].usStatus >= kUnitLow) {
      TraceError(kTag, "Not dispensable Low status Cassette.");
      return true;
    }
  return false;
}

int CQelVornDev::dispenseOnce(const WFSCDMDENOMINATION& notes, std::optional<WFSCDMDENOMINATION>& delivered) {
  NoteCounts counts{};
  std::ranges::copy(notes.lpulValues, counts.begin());
  TraceULongArray(kTag, "#Req Count:", counts);
  TraceNormal(kTag, "#Req Amount: %d", notes.ulAmount);
  Delivered moved;
  int result = recycler_->Dispense(counts, false, moved);
  const auto picture = view_.refresh();
  const auto& units = picture.record->cdmUnits.units;
  delivered = denominationOf(moved, units.size());

  if (result == xfs::kCashUnitError && options_.GetCashUnitErrorMode() && !options_.GetAutoReject())
    for (std::size_t i = units.size(); i-- > 0;)
      if (counts[i] != moved.counts[i]) {
        tellUnitError(*picture.record, i, units[i].usStatus == kUnitEmpty ? kFailureEmpty : kFailureError);
        break;
      }
  if (result == 0 && notes.ulAmount != 0 && notes.ulAmount != moved.amount) {
    TraceError(kTag, "Invalid Amount: Req=%d, Dispensed=%d", notes.ulAmount, moved.amount);
    result = xfs::kCashUnitError;
  }
  return result;
}

bool CQelVornDev::rejectLeftNotes() {
  if (!holdsNotes(view_.now().status.dispenseStacker)) return true;
  const bool noFiles = (options_.GetNotSaveFsnIfError() & 1) != 0;
  if (noFiles) recycler_->SetNotSaveFsnIfError(false);
  const int result = recycler_->Reject();
  if (noFiles) recycler_->SetNotSaveFsnIfError(true);
  if (result != 0) TraceError(kTag, "Failed to Reject with return %d", result);
  view_.refresh();
  return result == 0;
}
