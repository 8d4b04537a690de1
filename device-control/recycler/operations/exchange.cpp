#include "device-control/recycler/operations/exchange.h"

#include <memory>

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/cassette_ids.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kSetTag = "CMarsk::SetCashUnitInformation", kTag = "CMarsk::EndExchange";

// What one pulls together with a unit that a service shows.
std::bitset<kUnits> pulledWith(std::size_t shown, const UnitRoles& roles) {
  std::bitset<kUnits> units;
  const auto holder = roles.holderOf(shown);
  if (roles.isStoodInFor(shown)) return units.set(shown);
  for (std::size_t place = 0; place < kUnits; ++place) units[place] = roles.holderOf(place) == holder;
  if (shown == kRetractUnit && !roles.p6()) units.set(kForgeryUnit);
  if (shown == kRejectUnit && roles.overflow()) units.set(*roles.overflow());
  return units;
}

}  // namespace

Exchange::Exchange(const Context& context, CommandSet& commands, Initialiser& initialiser, UnitChecks& checks)
    : options_(context.host.options),
      device_(context.facts),
      runner_(context.runner),
      units_(context.units),
      rotation_(context.rotation),
      state_(context.state),
      control_(commands.control),
      commands_(context),
      outer_(commands.outer),
      system_(commands.system),
      initialiser_(initialiser),
      checks_(checks) {}

// Counts and locks.

int Exchange::SetCashUnitInformation(Service service, const LogicalUnits& input, bool exchange) {
  if (!fits(input)) return xfs::kInvalidData;
  int result = setCounts(service, input, exchange);
  if (exchange) units_.endExchange();
  if (result != 0 || exchange) return result;
  const bool stored = setLocks(service, input);
  result = TraceFailure(kSetTag, "Failed to CheckCashUnitInop with error=%d", checks_.CheckCashUnitInop());
  return result == 0 && !stored ? xfs::kInternalError : result;
}

bool Exchange::fits(const LogicalUnits& input) const {
  TraceCimCashInfo(kSetTag, "## Input param:", input);
  return countsFit(input, options_.GetSysConfigValue("NegativeCountUse", 0) == 1);
}

SettingOptions Exchange::settingOptions(Service service, bool exchange) const {
  return {.service = service,
          .exchange = exchange,
          .standInNamed = standInNamed_,
          .matchesById = IsCassetteIdFromDevice(options_, device_),
          .countsOperations = options_.GetNumberOfRetractOperations() != 0,
          .clearsCounters = options_.GetClearExtraCountIfCountZero() != 0,
          .clearsRejectCounts = options_.GetClearRjCountOfRcIfRJCCountZero() != 0,
          .sharedNeedsBoth = options_.GetClearRTRJ4UTCMode2() != 0,
          .binsByNoteId = options_.IsSetCount4RJRT() && device_.get().setsCountsByNoteId,
          .cashInByNoteId = options_.IsSetCount4DPC() && device_.isAtLeast("011112")};
}

int Exchange::setCounts(Service service, const LogicalUnits& input, bool exchange) {
  if (!control_.initialInfo().namesUnits) {
    TraceError(kSetTag, "The device hasn't told its units yet: no count can be set");
    return xfs::kHardwareError;
  }
  if (outer_->isFitted() && outer_->state() == kShutterOpen)
    if (const int result = TraceFailure(kSetTag, "Failed to _CloseOutterShutter with error=[%d]", outer_->close()))
      return result;

  auto setting = units_.planSetting(input, settingOptions(service, exchange));
  addUtcResets(setting);
  if (const int result = commands_.resetFor(setting)) return result;
  units_.takeIntoUse();
  int result = commands_.setCounts(setting);
  if (result == 0 && !units_.apply(setting, exchange)) result = xfs::kInternalError;
  // Its answer tells the counts as the device has them now, also when it has taken only a part.
  const int closed = TraceFailure(kSetTag, "Failed to _CloseShutter with error=%d", control_.closeShutter(0, 0, true));
  restartRotation();
  return result != 0 ? result : closed;
}

// No service shows these two units, so nobody can set them to 0. Their sensors say when somebody has emptied them.
void Exchange::addUtcResets(CountSetting& setting) {
  if (options_.GetUseLogicalUTCError() != 1 || !control_.initialInfo().head.noRetractUnit) return;
  SensorRecord sensors;
  if (control_.readSensors(sensors) != 0 || !LogicalUtc::isEmpty(sensors)) return;
  setting.resets |= kAreaRetract | kAreaForgery;
  setting.cashInResets |= kAreaRetract | kAreaForgery;
}

void Exchange::restartRotation() {
  if (!rotation_.isForDispenses()) return;
  const auto units = units_.table();
  if (std::none_of(units.begin(), units.begin() + kCassettes,
                   [](const PCUINFO& unit) { return unit.fwType & kDispenses && counted(unit.ulCount) > 0; }))
    rotation_.UpdateCstPriority({});
}

// False: they hold, but wouldn't survive a restart.
bool Exchange::setLocks(Service service, const LogicalUnits& input) {
  const auto record = units_.record().access();
  units_.locks().set(service, input, *record);
  return record.commit();
}

bool Exchange::UpdateCashUnitChangeMask(Service service, const LogicalUnits& input) {
  const int before = checks_.inhibitMask();
  setLocks(service, input);
  if (checks_.inhibitMask() == before) return false;
  checks_.sendInhibitMask();
  return true;
}

// The exchange.

int Exchange::StartExchange(std::span<const std::uint16_t> unitNumbers) {
  const auto record = units_.record().access();
  const auto standIn = UnitRoles(*record).standIn();
  standInNamed_ = standIn && std::ranges::any_of(record->cimUnits.units, [&](const LCUINFO& unit) {
                    return std::ranges::count(unitNumbers, static_cast<std::uint16_t>(unit.usNumber)) != 0 &&
                           std::ranges::count(cassettesOf(unit, record->physicalUnits), *standIn) != 0;
                  });
  return 0;
}

int Exchange::EndExchange(Service service, const LogicalUnits& input) {
  const int result = end(service, input);
  standInNamed_ = false;
  units_.endExchange();
  return result;
}

int Exchange::end(Service service, const LogicalUnits& input) {
  if (!fits(input)) return xfs::kInvalidData;
  if (const int result = noteCassetteOptions(service, input)) return result;
  Units pulled;
  for (std::size_t place = 0; const auto& unit : units_.table()) pulled[place++] = OutOfService::wasOut(unit);

  if (const int result = takeOver(service, input)) {
    setLocks(service, input);
    return result;
  }
  const bool stored = releaseUnits(service, input);
  int result = resume();
  if (result == 0)
    result = TraceFailure(kTag, "Failed to CheckCashUnitInop with error=%d", checks_.CheckCashUnitInop());
  units_.clearInoperableCounts(pulled);
  if (result != 0) return result;
  forgetErrors();
  if (runner_.statusFlags() & kCassettesChanged) return xfs::kHardwareError;
  return stored ? 0 : xfs::kInternalError;
}

// What each cassette is meant for, in case it is missing when the tables are next built.
int Exchange::noteCassetteOptions(Service service, const LogicalUnits& input) {
  if (!options_.IsCreateCstOptionIfMissing()) return 0;
  const auto record = units_.record().access();
  for (const auto& unit : input.units) {
    if (IsConfiguredValue(record->noteTypes, unit.ulValues)) continue;
    TraceError(kTag, "unsupported value");
    return xfs::kInvalidData;
  }
  const auto& stored = tableOf(service, *record).units;
  for (std::size_t i = 0; i < input.units.size(); ++i) {
    const auto& unit = input.units[i];
    const bool cashInOnly = service == Service::Cim && unit.fwType == kCimCashIn;
    const CassetteOption option{cashInOnly ? kTakesCashIn : typeOfRecyclingCassette(options_), unit.ulValues,
                                Currency(unit.szCurrencyID.view())};
    for (const auto place : cassettesOf(unit, record->physicalUnits)) {
      TraceAlways(kTag, "Index[%d] ulValue[%d] dwType[%d] szCurrencyID[%s]", place, option.value, int{option.type},
                  option.currency.view());
      units_.setCassetteOption(place, option);
    }
    if (unit.fwType != stored[i].fwType || unit.szCurrencyID != stored[i].szCurrencyID ||
        unit.ulValues != stored[i].ulValues)
      state_.recovery &= ~OperationState::kUnitsMatch;
  }
  return 0;
}

// The cassettes that are there now, and then their counts.
int Exchange::takeOver(Service service, const LogicalUnits& input) {
  if (!(state_.recovery & OperationState::kUnitsMatch) || units_.hasUnidentified()) {
    const int result = initialiser_.ConfigureCashUnit(false, Occasion::ChangedUnits);
    state_.initialiseRequired = true;
    if (result != 0) return TraceFailure(kTag, "Failed to _GetSysInfo with error=[%d]", result);
  }
  state_.recovery |= OperationState::kUnitsMatch;
  return TraceFailure(kTag, "Failed to SetCashUnitInfo with return=%d", setCounts(service, input, true));
}

// The units of this service lose their marks, and the services see the cassettes that are there now. False: that
// wouldn't survive a restart.
bool Exchange::releaseUnits(Service service, const LogicalUnits& input) {
  const auto emptied = emptyInoperativeCassettes();
  const auto record = units_.record().access();
  auto& units = record->physicalUnits;
  const UnitRoles roles(*record);
  const auto fresh = std::make_unique<LogicalUnits>();
  mapUnits(service, units, record->noteTypes, mappingOptions(options_, device_, *record), *fresh);

  Units released;
  for (const auto& logical : fresh->units)
    for (const auto& copy : logical.physicalUnits)
      released |= pulledWith(*unitAtPosition(units, copy.szPositionName), roles);
  // An operator who had it in hand and didn't empty it can't know whose notes are in there.
  if (roles.standIn() && standInNamed_) released.reset(*roles.standIn());
  if (!options_.GetCuMANIPIfPCUMiss()) traceKnownCassettes(service, *record, true);
  for (std::size_t place = 0; place < kUnits; ++place)
    if (released[place] && units[place].usPStatus != kUnitMissing)
      OutOfService::exchanged(units[place], emptied[place]);

  const auto recycles = [](const PCUINFO& unit) { return unit.fwType == kRecycles; };  // so both services see it
  units_.mapAnew(*record, service == Service::Cdm || std::ranges::any_of(units, recycles));
  units_.locks().set(service, input, *record);
  TraceCimCashInfo(kTag, "## CIM CUInfo:", record->cimUnits);
  TraceCimCashInfo(kTag, "## CDM CUInfo:", record->cdmUnits);
  return record.commit();
}

// With dwCuOKIfINOP4EmptyCST: those that count no notes, and whose sensors see none.
Exchange::Units Exchange::emptyInoperativeCassettes() {
  Units empty;
  if (!options_.GetCuOKIfINOP4EmptyCST()) return empty;
  const auto units = units_.table();
  for (std::size_t place = 0; place < kCassettes; ++place)
    empty[place] =
        OutOfService::isInoperative(units[place]) && units[place].ulCount == 0 && checks_.IsCassetteSensorClear(place);
  return empty;
}

// The device may use its cassettes again, and moves its parts into place.
int Exchange::resume() {
  const auto tried = giveAnotherTry();
  system_.checkCassetteIds();
  int result = TraceFailure(kTag, "Fail to _SetInitialInfo with return=%d", checks_.sendInhibitMask());
  if (result == 0 && (tried.any() || !(state_.recovery & OperationState::kConfigured)))
    result = TraceFailure(kTag, "Fail to _Initialize with return=%d",
                          control_.initialise(ControlCommands::InitialiseKind::Normal, false));
  judgeTried(tried, result == 0);
  if (result == 0) state_.recovery |= OperationState::kConfigured;
  return result;
}

// With dwClearInopWhenEndExchange the initialise decides anew about each cassette that is broken. It can't tell what
// lies in one that this exchange hasn't counted.
Exchange::Units Exchange::giveAnotherTry() {
  Units tried;
  if (!options_.IsClearInopWhenEndExchange()) return tried;
  const auto record = units_.record().access();
  const auto standIn = UnitRoles(*record).standIn();
  for (std::size_t place = 0; place < kCassettes; ++place) {
    auto& unit = record->physicalUnits[place];
    tried[place] = OutOfService::isInoperative(unit) && !OutOfService::isUncounted(unit) &&
                   !OutOfService::hasNoValue(unit) && place != standIn;
    if (tried[place]) OutOfService::tried(unit);
  }
  return tried;
}

void Exchange::judgeTried(Units tried, bool initialised) {
  if (tried.none()) return;
  const auto record = units_.record().access();
  for (std::size_t place = 0; place < kCassettes; ++place) {
    if (!tried[place]) continue;
    auto& unit = record->physicalUnits[place];
    OutOfService::judged(unit, initialised);
    TraceAlways(kTag,
                OutOfService::isInoperative(unit) ? "## RC%d is not recovered by EndExchange."
                                                  : "## RC%d is recovered by EndExchange.",
                place + 1);
  }
  record.commit();
}

void Exchange::forgetErrors() {
  constexpr std::uint32_t kExchangeEndsErrors = 0x1;  // of dwCompoundOptions
  if (options_.GetUseLogicalUTCError() != 0 && runner_.statusFlags() & kUtcError) {
    TraceError(kTag, "Fail to UTCError");
  } else if (options_.GetCompoundOptions() & kExchangeEndsErrors) {
    TraceAlways(kTag, "Change Device Online");
    runner_.clearStatusFlags(0xFF);
  }
}

// A cassette that comes back.

bool Exchange::followsCassettes() const {
  const auto rule = outOfService(options_).options();
  return !rule.waits || rule.follows != OutOfService::Follows::None;
}

// The configuration closes the shutter and may initialise: not over a customer's notes.
bool Exchange::isFollowingDue(const DEVICESTATUS& status) const {
  return units_.areTold() && units_.hasUnidentified() && status.devicePosition == kInPosition &&
         isEmpty(status.output) && isEmpty(status.cashInStacker);
}

int Exchange::followCassettes() {
  TraceAlways("CMarsk::GetCheckChangedCashUnitInfo", "## Check Changed Cash Unit Info");
  const bool extended = hasExtendedInput(options_, device_);
  if (const int result = initialiser_.configureWithoutRecovery(extended ? Occasion::ChangedUnits : Occasion::Usual))
    return result;
  {
    const auto record = units_.record().access();
    units_.mapAnew(*record, true);
    record.commit();
  }
  return extended ? checks_.ReapplyCashUnitInfo() : control_.closeShutter(0, 0, true);
}
