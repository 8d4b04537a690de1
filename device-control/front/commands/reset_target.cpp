#include "device-control/front/commands/reset_target.h"

#include "device-control/front/types/cash_units.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"

namespace {

// Numbers that the cash-in service takes in place of a unit's.
constexpr std::uint16_t kAllCassettes = 98, kClosedSlot = 99;
// To the recycler a target only says whether the notes are retracted.
constexpr std::uint16_t kAnyUnit = 1;

class Choice {
 public:
  Choice(const Side& side, TargetOf use, const OPERATIONINFO& record, const DEVICECAPS& capabilities,
         const TargetOptions& options)
      : side_(side),
        tests_(use == TargetOf::Test),
        record_(record),
        capabilities_(capabilities),
        options_(options),
        retractUnit_(unitOfType(side, side.retractUnit, record)),
        rejectUnit_(unitOfType(side, side.rejectUnit, record)) {}

  // Also without tables of units: notes must not be left for whoever stands there.
  ResetTarget byDefault() const {
    TraceNormal(tag(), "lpResetIn is NULL. SP determines where to move any items found");
    return checked({.unit = retractUnit_ ? static_cast<std::uint16_t>(retractUnit_->usNumber) : kAnyUnit,
                    .request = {.area = kToRetractUnit, .index = 1},
                    .mode = side_.defaultResetMode},
                   retractUnit_);
  }

  ResetTarget byInput(const ItemPosition& input) const {
    TraceNormal(tag(), "usNumber=%d", input.usNumber);
    if (const int result = refusalOf(input); result != 0) return {.refusal = result};
    const auto wanted = input.lpRetractArea.value_or(RetractInput());
    const bool cashIn = side_.service == Service::Cim;
    ResetTarget target{.unit = input.usNumber,
                       .request = {wanted.fwOutputPosition, wanted.usRetractArea, wanted.usIndex},
                       .mode = side_.resetMode,
                       .keepsShutterClosed = cashIn && input.usNumber == kClosedSlot,
                       .countsAsRetracted = cashIn && input.usNumber == kAllCassettes};
    if (target.keepsShutterClosed) target.unit = 0;
    if (target.countsAsRetracted) TraceNormal(tag(), "WFS_CIM_RA_BILLCASSETTES");
    if (target.unit != 0) target.request.area = areaOf(target.unit, wanted.usRetractArea);
    if (!tests_ && wanted.usRetractArea == kToEscrow &&
        (options_.throughEscrow || (options_.intoEscrow && cashIn && target.unit != 0))) {
      target.unit = kAnyUnit;
      target.request.area = kToEscrow;
    }
    TraceNormal(tag(), "Items -> %s", placeOf(target));
    if (tests_ && target.unit == 0) return {.refusal = xfs::kUnsupportedPosition};
    if (target.request.area == kToRejectUnit) return checked(target, rejectUnit_);
    const bool retractArea = !input.lpRetractArea || wanted.usRetractArea == kToRetractUnit;
    return checked(target, is(retractUnit_, target.unit) && retractArea ? retractUnit_ : nullptr);
  }

 private:
  static bool is(const LCUINFO* unit, int number) { return unit && unit->usNumber == number; }

  const char* tag() const {
    if (tests_) return "CQelVornDev::OnCdmTestCashUnits";
    return side_.service == Service::Cdm ? "CQelVornDev::OnCdmReset" : "CQelVornDev::OnCimReset";
  }

  int refusalOf(const ItemPosition& input) const {
    if (options_.checksNumber && input.usNumber > side_.units(record_).size()) {
      TraceError(tag(), "Invalid Cash unit number(usNumber=%d)", input.usNumber);
      return side_.code(xfs::kInvalidCashUnit);
    }
    if (!input.lpRetractArea) {
      TraceNormal(tag(), "lpRetractArea is NULL");
      return 0;
    }
    const int area = input.lpRetractArea->usRetractArea;
    if (is(retractUnit_, input.usNumber) && !isAreaOffered(side_, area, capabilities_)) {
      TraceError(tag(), "Not supported position.");
      return side_.code(xfs::kUnsupportedPosition);
    }
    if (tests_ || !isRetractAreaMissing(side_, area, record_, options_.mapping)) return 0;
    TraceError(tag(), "WFS_ERR_INVALID_DATA.");
    return side_.refusedArea;
  }

  // Only at the retract unit may the application choose.
  std::uint16_t areaOf(int number, int wanted) const {
    const bool knowsRejects = side_.service == Service::Cdm || options_.laterVersion;
    if (!is(retractUnit_, number)) return knowsRejects && is(rejectUnit_, number) ? kToRejectUnit : kToCassette;
    if (knowsRejects && wanted == side_.rejectArea) return kToRejectUnit;
    return options_.laterVersion && wanted == side_.cassetteArea ? kToCassette : kToRetractUnit;
  }

  const char* placeOf(const ResetTarget& target) const {
    if (target.unit == 0) return target.keepsShutterClosed ? "output position(Do not Shutter Open)" : "output position";
    switch (target.request.area) {
      case kToEscrow: return options_.throughEscrow ? "TE -> Output" : "TE";
      case kToRejectUnit:
        if (is(retractUnit_, target.unit)) return "reject area";
        return side_.service == Service::Cdm ? "reject number" : "cim reject number";
      case kToCassette: return "bill cassette";
      default:
        if (tests_) return "retract area";
        return side_.service == Service::Cdm ? "cdm retract number" : "cim retract number";
    }
  }

  // A reset must run whatever the state of the unit; a test needn't.
  ResetTarget checked(const ResetTarget& target, const LCUINFO* unit) const {
    if (!tests_ || !unit || isUsable(unit->usStatus)) return target;
    TraceError(tag(), "%s Cash Unit Abnormal status", unit == rejectUnit_ ? "reject" : "retract");
    return {.refusal = xfs::kCashUnitError, .abnormalUnit = unit};
  }

  const Side& side_;
  const bool tests_;
  const OPERATIONINFO& record_;
  const DEVICECAPS& capabilities_;
  const TargetOptions& options_;
  const LCUINFO *const retractUnit_, *const rejectUnit_;
};

}  // namespace

ResetTarget chooseTarget(const Side& side, TargetOf use, const std::optional<ItemPosition>& input,
                         const OPERATIONINFO& record, const DEVICECAPS& capabilities, const TargetOptions& options) {
  const Choice choice(side, use, record, capabilities, options);
  return input ? choice.byInput(*input) : choice.byDefault();
}
