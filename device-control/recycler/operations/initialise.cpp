#include "device-control/recycler/operations/initialise.h"

#include <thread>
#include <utility>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/checker/waits.h"
#include "device-control/recycler/serials/register_list.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::Initialize";

}  // namespace

Initialiser::Initialiser(const Context& context, CommandSet& commands, UnitChecks& checks, DeviceStatus& status)
    : context_(context),
      host_(context.host),
      runner_(context.runner),
      control_(commands.control),
      outer_(commands.outer),
      system_(commands.system),
      checks_(checks),
      status_(status),
      state_(context.state),
      collector_(commands.collector),
      checker_(collector_.checker()),
      pass_(context, commands) {}

int Initialiser::Initialize(bool update, bool toStacker) {
  const CommandRunner::OneSilence silence(runner_);
  const int result = start(update, toStacker);
  if (!silence.isOver()) return result;
  // One that still tells its sensors isn't away, so nobody will take it up when it answers again: that needs a reset.
  SensorRecord sensors;
  if (control_.readSensors(sensors) == 0) runner_.addStatusFlags(kCommandFailed);
  return update ? xfs::kConnectionLost : result;
}

int Initialiser::start(bool update, bool toStacker) {
  if (const int result = closeOuterShutter(update)) return result;
  if (update) {
    if (const int result = updateFirmware()) return result;
  } else {
    readOuterVersion();
    greetChecker();
  }
  if (configureRequired_ || !update) {
    if (const int result = TraceFailure(kTag, "Fail to ConfigureCashUnit with return=%d", ConfigureCashUnit(toStacker)))
      return result;
    configureRequired_ = false;
  }

  int result = 0;
  if (state_.initialiseRequired)
    result = closeAndInitialise(toStacker, "Fail to _Initialize(CloseShutter) with return=%d");
  if (update) {
    if (result == 0 && !runner_.notePlaces().any())
      TraceFailure(kTag, "Fail to _Ready with return=%d", control_.ready(0));
  }
  collector_.finishUnitLog();
  if (update) {
    checks_.CheckChangedCashUnit();
    checks_.CheckCashUnitInop();
  }
  if (host_.options.GetReportExtraInfo() != 0) {
    control_.adjustSensors(1);
    control_.readOperationLog(2);
  }
  control_.readOperationLog(1);
  state_.initialiseRequired = true;
  return result;
}

// A start goes on behind a shutter that doesn't work: the status tells of it.
int Initialiser::closeOuterShutter(bool goesOn) {
  const int closed = TraceFailure(kTag, "Fail to _CloseOutterShutter with return=%d", outer_->close());
  if (closed != 0 && !goesOn) return closed;
  const int checked = TraceFailure(kTag, "Shutter failed to open-close check=%d", outer_->check());
  return goesOn ? 0 : checked;
}

// Each pass reads all versions anew, and so sees what the one before has achieved.
int Initialiser::updateFirmware() {
  const auto lastPass = host_.options.GetEPDownloadRetryCount();
  std::optional<Versions> before;
  UpdatePass::Outcome outcome;
  for (std::uint32_t pass = 0; pass <= lastPass; ++pass) {
    readOuterVersion();
    const int configured = TraceFailure(kTag, "Fail to ConfigureCashInit with return=%d", ConfigureCashInit(pass));
    // A test version, or a unit without firmware: an image may be what it needs.
    const auto& told = system_.versions();
    const bool goesOn =
        told.main.starts_with('D') || told.recyclingUnit.starts_with('D') || told.recyclingUnit.starts_with("VXXXXXX");
    if (configured != 0 && !goesOn) return configured;
    if (lastPass == 0) host_.options.SetEPDownloadRetryCount(1);
    greetChecker();

    const auto now = versions();
    TraceNormal(kTag, "UpdateFirmware. retry=%d", pass);
    traceVersions(kTag, now, before ? &*before : nullptr);
    outcome = pass_.UpdateFirmware(now, outcome.updated, pass == lastPass);
    if (!outcome.hasTried) break;
    if (outcome.mustConfigure) configureRequired_ = true;
    if (outcome.checkerMustReboot) checker_.reboot();
    before = now;
  }
  return 0;
}

Versions Initialiser::versions() const {
  auto all = system_.versions();
  const auto loaders = checker_.loaders();
  all.boot = loaders.boot;
  all.preLoader = loaders.preLoader;
  all.shutter = outer_->version();
  return all;
}

// The recycler works without an answer: only logs and pictures come this way.
void Initialiser::greetChecker() {
  constexpr int kTries = 3;
  if (!checker_.isFitted()) return;
  for (int tried = 1; TraceFailure(kTag, "Fail to _GetBcVersion with return=%d", checker_.readVersion()) != 0;
       ++tried) {
    if (tried == kTries) return;
    if (tried == 1 && checker_.reboot() == 0) configureRequired_ = true;
    std::this_thread::sleep_for(checkerWaits.betweenVersionTries);
  }
  if (system_.versions().checker.model() == "54")
    TraceFailure(kTag, "Fail to _SetBcUSBReset with return=%d", checker_.setUsbReset());
}

void Initialiser::readOuterVersion() {
  TraceFailure(kTag, "Fail to _OutterShutterVersion with return=%d", outer_->readVersion());
}

int Initialiser::closeAndInitialise(bool toStacker, std::string_view closeFailure) {
  TraceFailure(kTag, closeFailure, control_.closeShutter(0, 0, true));
  return TraceFailure(kTag, "Fail to _Initialize with return=%d", initialiseDevice(toStacker));
}

int Initialiser::initialiseDevice(bool toStacker) {
  using Kind = ControlCommands::InitialiseKind;
  const auto before = context_.units.table();
  const auto places = runner_.notePlaces();
  const int result = control_.initialise(state_.fullInitialise ? Kind::Full : Kind::Normal, toStacker);
  if (places.slot == Notes::Some && runner_.notePlaces().slot != Notes::Some) countSwept(before, places);
  return result;
}

// Some devices also put away what waits in the slot. With all of it back, nobody has got hold of any. Notes that lay
// elsewhere can't be told from it.
void Initialiser::countSwept(const PhysicalUnits& before, const NotePlaces& places) {
  auto& waiting = state_.waiting;
  waiting.isUnseen = false;
  if (waiting.isUntold || places != NotePlaces{.slot = Notes::Some}) return;
  const auto record = context_.units.record().access();
  const auto back = notesGained(*record, before).total();
  if (back < waiting.total()) return;
  waiting.isDoubted = false;
  const bool hasOthers = back > waiting.total();  // which may stand for some of them
  if (hasOthers || !std::exchange(waiting.isGiven, false)) return;
  record->presentState = waiting.toldBefore;
  record.commit();
}

int Initialiser::ConfigureCashInit(std::uint32_t pass) {
  if (const int result = system_.negotiate()) return result;
  if (const int result = readSystem())
    return TraceFailure("CMarsk::ConfigureCashInit", "Fail to _GetSysInfo with return=%d retry=1", result);
  return pass == 0 || system_.haveNoteTypesChanged() ? sendConfiguration() : 0;
}

int Initialiser::SetVdmTestMode(bool on) {
  TraceAlways("CMarsk::ConfigureCashInit", "<<<<<<<<<<< %s VDM TEST MODE >>>>>>>>>>>>", on ? "SET" : "RELEASE");
  checks_.setTestMode(on);
  return ConfigureCashUnit(false, Occasion::TestMode);
}

int Initialiser::ConfigureCashUnit(bool toStacker, Occasion occasion) {
  readOuterVersion();
  if (const int result = system_.negotiate()) return result;
  if (runner_.statusFlags() & kCommandFailed && !host_.options.GetInitialInfoRequired())
    if (const int result = recoverBeforeConfiguration(toStacker)) return result;
  return readAndConfigure(toStacker, occasion);
}

int Initialiser::configureWithoutRecovery(Occasion occasion) {
  readOuterVersion();
  if (const int result = system_.negotiate()) return result;
  return readAndConfigure(false, occasion);
}

int Initialiser::readAndConfigure(bool toStacker, Occasion occasion) {
  if (const int result = readSystem(occasion)) return result;
  const int configured = sendConfiguration();
  if (!system_.needsInitialise()) return configured;
  if (const int initialised = initialiseDevice(toStacker)) return initialised;
  state_.recovery |= OperationState::kConfigured;
  return configured;
}

int Initialiser::recoverBeforeConfiguration(bool toStacker) {
  DEVICESTATUS status;
  status_.read(status);
  if (status.devicePosition != kInPosition) {
    TraceError(kTag, "Abnormal Operation Position!!");
    return xfs::kHardwareError;
  }
  TraceAlways(kTag, "Init required before configuration");
  if (!(state_.recovery & (OperationState::kConfigured | OperationState::kOutOfPosition))) {
    if (const int result = readSystem()) return result;
    if (const int result = control_.renewInitialInfo()) return result;
  }
  return closeAndInitialise(toStacker, "Fail to CloseShutter with return=%d");
}

int Initialiser::readSystem(Occasion occasion) {
  if (const int result = TraceFailure(kTag, "Fail to _GetSysInfo with return=%d", system_.read(occasion)))
    return result;
  if (system_.needsInitialise()) state_.initialiseRequired = true;
  lookForRecalled();
  if (!host_.options.IsHWErrorIfCSTChange()) return 0;
  if (checks_.haveCassettesChanged()) {
    runner_.addStatusFlags(kCassettesChanged);
    host_.errors.report(xfs::kCdmStatus, "9510A00");
  } else {
    runner_.clearStatusFlags(kCassettesChanged);
  }
  return 0;
}

// Nothing has moved since the start, so a payout on record that isn't there was put away before. The polls come in the
// clear: when they show none, the secure channel has to say so, too.
void Initialiser::lookForRecalled() {
  SensorRecord sensors;
  if (!state_.waiting.isUnseen || control_.readSensors(sensors) != 0) return;
  const bool isAsked = !sensors.notesInSlot() && system_.isSealed();
  const auto told = isAsked ? system_.sealedSensors() : sensors;
  if (!told) return;
  state_.waiting.isUnseen = false;
  if (!told->notesInSlot()) state_.waiting = {};
}

int Initialiser::sendConfiguration() {
  auto info = control_.initialInfo();
  checks_.configure(info);
  control_.getInitialInfo();
  const int configured = control_.setInitialInfo(info);
  system_.clearOldCounts();
  TraceFailure(kTag, "Fail to CheckSerialNumbers with return=%d", CheckSerialNumbers(context_));
  return configured;
}
