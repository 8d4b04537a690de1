// The test of the cassettes, which takes a note out of each, and the calibration.
//
// The events of a test leave `unitErrorTold` alone: they pass over an inoperative unit, which the dispatcher names.
#include <array>

#include "device-control/front/commands/reset.h"
#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCdmTestCashUnits";

void tellFailure(const FrontParts& parts, const LCUINFO& unit, UnitFailure failure) {
  parts.events.attach(kCdm.unitErrorEvent, unitErrorJson(kCdm, unit, failure));
}

// Why a cassette can't even try to give a note.
std::optional<UnitFailure> lackOf(const PCUINFO& cassette) {
  if (cassette.usPStatus > kUnitInoperative) return kFailureNotConfigured;
  if (cassette.usPStatus == kUnitEmpty || counted(cassette.ulCount) < 1) return kFailureEmpty;
  return {};
}

void FireUnitErrorEvents(const FrontParts& parts, const OPERATIONINFO& record) {
  for (const auto& unit : kCdm.units(record)) {
    if (unit.fwType == kCdmReject || unit.fwType == kCdmRetract) continue;
    const auto lacking =
        std::ranges::find_if(unit.physicalUnits, [](const PCUINFO& each) { return lackOf(each).has_value(); });
    if (lacking != unit.physicalUnits.end()) tellFailure(parts, unit, *lackOf(*lacking));
  }
}

// Pass after pass, until each cassette has given a note or has been told as one that can't.
class UnitTest {
 public:
  UnitTest(const FrontParts& parts, const RetractRequest& request) : parts_(parts), request_(request) {}

  int run() {
    const bool hasTimeOut = parts_.programs.commandTimeout().count() != 0;
    while (true) {
      const auto before = parts_.view.now();
      bool finished = false;
      const int result = parts_.recycler.TestCashUnit(request_, tested_, finished);
      const auto after = parts_.view.refresh();
      const bool advanced = mark(*before.record, *after.record, result);
      if (finished || result == xfs::kHardwareError) return result;
      if (result == xfs::kNotDispensable) return xfs::kCashUnitError;
      if (!advanced && hasTimeOut)
        parts_.view.awaitChange(after.status, std::min(parts_.waits.longNap(), parts_.programs.timeLeft()));
      const int ending = endingOf(parts_.programs);
      if (ending != 0 || (!advanced && !hasTimeOut)) {
        TraceError(kTag, "## The Test Cash Units were not completed!!");
        return ending == xfs::kCancelled ? ending : result != 0 ? result : xfs::kTimeOut;
      }
      countAsNewCommand(parts_.options);
    }
  }

 private:
  // Whether this pass has settled a physical unit.
  bool mark(const OPERATIONINFO& before, const OPERATIONINFO& after, int result) {
    const auto known = reported_;
    const auto& units = kCdm.units(after);
    std::size_t flag = 0;
    for (std::size_t i = 0; i < units.size(); ++i) {
      for (std::size_t k = 0; k < units[i].physicalUnits.size() && flag < kUnits; ++k, ++flag) {
        const auto& physical = units[i].physicalUnits[k];
        if (tested_[flag] && !std::exchange(reported_[flag], true)) {
          if (const auto lack = lackOf(physical))
            tellFailure(parts_, units[i], *lack);
          else if (result == 0 && physical.usPStatus == kUnitInoperative)
            tellFailure(parts_, units[i], kFailureError);
        } else if (physical.ulCount != kCdm.units(before)[i].physicalUnits[k].ulCount) {
          tested_[flag] = reported_[flag] = true;
        }
      }
    }
    return reported_ != known;
  }

  const FrontParts& parts_;
  const RetractRequest request_;
  std::array<bool, kUnits> tested_{}, reported_{};  // over the physical units of all logical ones
};

}  // namespace

ServiceReply CQelVornDev::OnCdmTestCashUnits(const std::optional<ItemPosition>& request) {
  if (const int result = refusal(parts_, kCdm); result != 0) return result;
  const auto picture = view_.refresh();
  if (!canWork(picture.status.dispenser)) {
    FireUnitErrorEvents(parts_, *picture.record);
    return refuse(kTag, xfs::kCashUnitError, "Not dispensable state.");
  }
  if (picture.status.output.shutter != kShutterClosed) {
    if (!options_.GetCloseShutterIfOpened()) return refuse(kTag, xfs::kShutterOpen, "Shutter is opened");
    position_.takeOver();
    if (recycler_->CloseShutter(kPlainMove, picture.closesByMode(), false) != 0)
      return refuse(kTag, xfs::kHardwareError, "Shutter failed to close");
    view_.refresh();
    position_.tellIfTaken(picture.status.output);
  }
  const auto target =
      chooseTarget(kCdm, TargetOf::Test, request, *picture.record, picture.capabilities, targetOptions(parts_));
  if (target.abnormalUnit) tellFailure(parts_, *target.abnormalUnit, kFailureError);
  if (target.refusal != 0) return target.refusal;
  position_.takeOver();
  // Notes in the slot are put away along with those of the test.
  const auto due = expectPutAway(parts_);
  const int result = UnitTest(parts_, target.request).run();
  settlePutAway(parts_, due);
  return result == 0 ? cashUnitInfo(parts_, kCdm) : result;
}

// The recycler takes the number of the unit as the step of its calibration.
ServiceReply CQelVornDev::OnCdmCalibrateCashUnit(const WFSCDMCALIBRATE& request) {
  constexpr std::uint16_t kNoArea = 16;
  if (const int result = refusal(parts_, kCdm); result != 0) return result;
  WFSCDMCALIBRATE answer{request.usNumber, request.usNumOfBills};
  if (request.usNumber != 0) answer.lpPosition = {{.usNumber = 1, .lpRetractArea = RetractInput{0, kNoArea, 1}}};
  return {recycler_->Calibrate(request.usNumber), toJson(answer)};
}
