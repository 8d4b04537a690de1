// A payout of more notes than the slot holds (dwEnableSubDispense): bundle after bundle, each when the one before has
// been taken. Whatever ends it, the answer tells all notes that have come out.
#include "device-control/front/commands/dispense.h"
#include "device-control/front/device.h"
#include "device-control/front/mix/bundles.h"
#include "device-control/support/xfs_codes.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto kTag = "CQelVornDev::OnCdmSubDipsense";

int failed(const FrontParts& parts, int result) {
  if (parts.view.refresh().isOnline()) return result;
  return refuse(kTag, xfs::kHardwareError, "WFS_ERR_HARDWARE_ERROR during sub-dispense");
}

// This command keeps the monitor from the slot, so it looks itself. A bundle that stays there stays watched.
int awaitTaking(const FrontParts& parts) {
  TraceNormal(kTag, "waiting for item taken");
  const auto cancelled = [&] { return parts.programs.isCancelRequested(); };
  const auto end = Clock::now() + milliseconds(parts.options.GetSubDispenseItemTakenTime());
  while (true) {
    parts.events.post();
    const auto picture = parts.view.recent(2 * parts.waits.position);
    if (parts.position.lookAtBundle(cancelled)) return 0;
    if (cancelled()) return xfs::kCancelled;
    // A device that has been away counts as offline until the monitor has configured it, and that waits for this
    // command.
    if (parts.view.isConfigurationDue()) return failed(parts, xfs::kHardwareError);
    const auto left = std::chrono::ceil<milliseconds>(end - Clock::now());
    if (left <= milliseconds(0))
      return failed(parts, refuse(kTag, xfs::kItemsNotTaken, "ITEMS_NOT_TAKEN during sub-dispense"));
    parts.view.awaitChange(picture.status, std::min(parts.waits.longNap(), left));
  }
}

// Between two bundles. The rest is only tried, the first mix is paid; a table has no row for it.
int prepareNext(const FrontParts& parts, std::uint16_t mixNumber, const WFSCDMDENOMINATION& rest) {
  constexpr std::uint8_t kAfterPayout = 129;
  const int ready = parts.recycler.ReadyDirect(kAfterPayout);
  if (const int result = failed(parts, ready == 0 ? 0 : xfs::kItemsNotTaken); result != 0) return result;
  if (parts.programs.isCancelRequested()) return xfs::kCancelled;
  if (!parts.mix.IsAlgorithmMixNumber(mixNumber)) return 0;
  const int result =
      TraceFailure(kTag, "Failed to Denominate with return %d", chooseNotes(parts, mixNumber, rest, false).result);
  if (result != xfs::kNotDispensable) return result;
  return refuse(kTag, xfs::kCashUnitError, "### Not dispensable => Cashunit Error : partial dispense occurred2 #");
}

Payment payBundles(const FrontParts& parts, const WFSCDMDISPENSE& request,
                   const std::vector<WFSCDMDENOMINATION>& bundles) {
  WFSCDMDENOMINATION rest{.cCurrencyID = bundles.front().cCurrencyID};
  for (const auto& bundle : bundles) rest.ulAmount += bundle.ulAmount;
  Payment payment;
  for (const auto& bundle : bundles) {
    payment = payOut(parts, request, Bundle{bundle, payment.delivered});
    if (payment.result != 0) {
      TraceError(kTag, "OnCdmDipsense is fail");
      break;
    }
    // The device may have taken them from another cassette than was planned.
    parts.events.attach(kBundleDispensed, toJson(*payment.ofBundle));
    if (&bundle == &bundles.back()) break;  // the monitor watches the last one
    rest.ulAmount -= bundle.ulAmount;
    if (payment.result = awaitTaking(parts); payment.result != 0) break;
    parts.state.failedResets = 0;
    if (payment.result = prepareNext(parts, request.usMixNumber, rest); payment.result != 0) {
      parts.recycler.BeginCommand(kCdm.base);  // no notes are on their way any more
      break;
    }
    parts.recycler.ResetSerialInfoFile(0);
  }
  TraceNormal(kTag, "end sub-dispense");
  return payment;
}

}  // namespace

ServiceReply CQelVornDev::OnCdmSubDipsense(const WFSCDMDISPENSE& request) {
  const auto picture = view_.refresh();
  const auto choice = chooseNotes(parts_, request.usMixNumber, request.lpDenomination, false);
  if (choice.result != 0) return TraceFailure(kTag, "Failed to Denominate with return %d", choice.result);
  const auto count = bundlesFor(notesOf(choice.notes), picture.bundleSize);
  if (count < 2) {
    TraceNormal(kTag, "call nomal-Dipsense");
    return replyOf(payOut(parts_, request, Bundle{choice.notes}));
  }
  TraceNormal(kTag, "call sub-dispense %d", count);
  if (!request.bPresent) return refuse(kTag, xfs::kTooManyItems, "bPresent is FALSE in Sub-dispense");
  if (!areInCassettes(choice.notes, *picture.record, options_.GetConvPCU2LCU()))
    return refuse(kTag, xfs::kNotDispensable, "### Not dispensable : Check the CashUnit Status & CashCount #");
  events_.attach(kPartialDispense, JsonOut{{"usDispNum", count}});
  return replyOf(payBundles(parts_, request, cutIntoBundles(choice.notes, *picture.record, picture.bundleSize)));
}
