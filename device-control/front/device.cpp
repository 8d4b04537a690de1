#include "device-control/front/device.h"

#include "device-control/config/unit_mapping.h"
#include "device-control/front/commands/reset.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kVersion = "V 04.21.56";

MixOptions mixOptions(const CQelVornProperty& options) {
  return {.defaultAlgorithm = options.GetDefaultAlgo(),
          .spareSmallUnits = (options.GetConfigDispense() & 1) != 0,
          .secondNote = options.IsMixMode(),
          .folder = options.GetConfigDir()};
}

bool needsReset(const DEVICESTATUS& status) {
  return status.device == kDeviceError || status.dispenseStacker == kStackerNotEmpty ||
         status.cashInStacker == kStackerNotEmpty || holdsNotes(status.output) || holdsNotes(status.input);
}

}  // namespace

CQelVornDev::CQelVornDev(ServiceHost& programs, Host& host, std::unique_ptr<IBillRecycler> recycler,
                         const FrontWaits& waits)
    : programs_(programs),
      host_(host),
      options_(host.options),
      waits_(waits),
      recycler_(std::move(recycler)),
      mix_(mixOptions(host.options)),
      events_(programs, host.options),
      errors_(*recycler_, host, events_),
      view_(*recycler_, host, events_, errors_),
      position_(*recycler_, host, view_, events_, waits_) {
  constexpr auto kTag = "CQelVornDev::CQelVornDev";
  TraceNormal(kTag, "SP Version: %s Build: %s %s", kVersion, __DATE__, __TIME__);
  for (const auto& name : {options_.GetCDM(), options_.GetCIM()})
    Qel_SetRegStringValue("SOFTWARE\\ATM\\SP_Version", name, kVersion);
  TraceInformation(kTag, "<<< Constructor");
}

CQelVornDev::~CQelVornDev() {
  constexpr auto kTag = "CQelVornDev::~CQelVornDev";
  TraceInformation(kTag, ">>> Destructor");
  if (monitor_.joinable()) {
    TraceWarning(kTag, "[0x%08X] Thread still active", static_cast<std::uint32_t>(monitor_.native_handle()));
    disconnect();
  }
  TraceInformation(kTag, "<<< Destructor");
}

int CQelVornDev::Open() {
  constexpr auto kTag = "CQelVornDev::Open";
  TraceNormal(kTag, "call Open");
  if (resume()) return 0;
  if (monitor_.joinable()) disconnect();  // it has ended by itself
  if ((options_.GetConvPCU2LCU() & unit_mapping::kAnyStandIn) && !options_.CheckDllFileVersion()) {
    host_.errors.store("9513600");
    return xfs::kConnectionLost;
  }
  if (const int result = recycler_->ConnectDevice(); result != 0) {
    TraceError(kTag, "Failed to ConnectDevice with return=%d", result);
    return result;
  }
  readCapabilities();
  const auto p6 = options_.GetP6Control();
  host_.extraValues.publish(xfs::kCimCapabilities, "P6", p6 == 3 ? "2" : p6 == 1 ? "1" : "");
  if (options_.GetReportExtraInfo()) host_.extraValues.publish(xfs::kCdmCapabilities, "Version", kVersion);
  host_.extraValues.publish(xfs::kCimCapabilities, "SP_TYPE_NAME", "Marsk_Kavo40");
  host_.extraValues.publish(xfs::kCimCapabilities, "UNIT_TYPE_NAME", "Marsk");

  view_.setConfigured();
  view_.refresh();
  position_.takeOver();
  const int started = recycler_->Initialize(true, false);  // a failure shows in the status
  readCapabilities();  // on a first start the device has told only now what it can do
  const auto picture = view_.refresh();
  if (picture.status.device == kDeviceOffline)
    view_.expectConfiguration();
  else if (started != xfs::kConnectionLost)
    publishSerialNumbers();
  publishBCSerialNo();
  if (const auto code = errors_.stored(); isError(code)) errors_.publish(code);
  if (options_.GetBetterNoteInfoThanErrRate() == 2 && picture.status.cashInStacker == kStackerNotEmpty)
    recycler_->SetFullInitialize();
  if (options_.GetResetControl() && needsReset(picture.status))
    TraceFailure(kTag, "Failed to reset with return=%d", resetAtStart(parts_));
  monitor_ = std::jthread([this](const std::stop_token& stop) { Run(stop); });
  return 0;
}

// A shutter that a customer has open is first closed behind him.
int CQelVornDev::Close() {
  TraceNormal("CQelVornDev::Close", "call Close");
  std::unique_lock command(command_);
  leaves_ = position_.closesBehindCustomer();
  command.unlock();
  if (!leaves_) disconnect();
  return 0;
}

// A program has come while a customer still stands at the slot. To open anew would shut it in his face.
bool CQelVornDev::resume() {
  const std::lock_guard command(command_);
  if (!leaves_ || !position_.closesBehindCustomer()) return false;
  leaves_ = false;
  return true;
}

void CQelVornDev::disconnect() {
  monitor_ = {};  // stops and joins: nobody may use the device while it is disconnected
  leaves_ = false;
  recycler_->DisconnectDevice();
}

void CQelVornDev::Run(const std::stop_token& stop) {
  TraceNormal("CQelVornDev::Run", ">>> Begin Thread");
  const std::chrono::milliseconds interval(options_.GetStatusPollingTime());
  while (watch()) {
    view_.startSystemEvents();
    if (!pause(stop, interval)) break;
  }
  if (!stop.stop_requested()) recycler_->DisconnectDevice();
  TraceNormal("CQelVornDev::Run", "<<< End Thread");
}

// One round. While a command runs the status stays live, but nothing is moved or configured beside it. False: it was
// the last one.
bool CQelVornDev::watch() {
  const std::unique_lock command(command_, std::try_to_lock);
  const auto picture = view_.refresh();
  events_.post();
  if (!command) return true;
  recycler_->GetCheckChangedCashUnitInfo(picture.status);
  lookAtSlot();
  if (view_.isConfigurationDue()) configureCashUnits();
  events_.post();
  return !leaves_ || position_.closesBehindCustomer();
}

void CQelVornDev::lookAtSlot() {
  if (position_.look()) state_.failedResets = 0;
}

void CQelVornDev::readCapabilities() { view_.readCapabilities(signatures_.isLoaded() && options_.GetP6Control() != 0); }

void CQelVornDev::configureCashUnits() {
  TraceNormal("CQelVornDev::Run", "Wait until the configuration completed...");
  const int result = recycler_->ConfigureCashUnit(false);
  readCapabilities();
  view_.setConfigured();
  if (view_.refresh().status.device == kDeviceOffline) view_.expectConfiguration();  // it has left again meanwhile
  position_.reviewAfterConfiguration();
  if (result == 0 && serialNumber_.empty()) publishSerialNumbers();
  publishBCSerialNo();
}

void CQelVornDev::publishSerialNumbers() {
  if (!recycler_->IsFirmwareVersionAtLeast("011111")) return;
  std::string recyclingUnit;
  if (recycler_->ReadEEPROM(serialNumber_, recyclingUnit) != 0) return;
  host_.extraValues.publish(xfs::kCdmStatus, options_.GetSerialNo(), serialNumber_);
  host_.extraValues.publish(xfs::kCdmStatus, options_.GetRBUSerialNo(), recyclingUnit);
}

void CQelVornDev::publishBCSerialNo() {
  if (bcSerialNumber_.empty() && recycler_->GetTibrantSerialNo(bcSerialNumber_) == 0)
    host_.extraValues.publish(xfs::kCdmStatus, options_.GetBCSerialNo(), bcSerialNumber_);
}

void CQelVornDev::noteReset(int result) {
  state_.failedResets = result == 0 ? 0 : state_.failedResets + 1;
  if (result != 0) return;
  errors_.forgetLastCommand();
  view_.publishErrorAgain();
}

void CQelVornDev::FireErrorEvents(int result) {
  const auto tellUnits = [&](const Side& side) {
    const auto record = view_.now().record;  // held: the monitor may replace it meanwhile
    for (const auto& unit : side.units(*record))
      if (std::any_of(unit.physicalUnits.begin(), unit.physicalUnits.end(),
                      [](const PCUINFO& physical) { return physical.usPStatus == kUnitInoperative; }))
        events_.attach(side.unitErrorEvent, unitErrorJson(side, unit, kFailureError));
  };
  switch (result) {
    case xfs::kShutterNotOpen:
    case xfs::kShutterNotClosed:
    case xfs::kCimShutterNotOpen:
    case xfs::kCimShutterNotClosed: view_.setDeviceError(); return errors_.raiseSystemError(kAsksForReset);
    case xfs::kHardwareError:
      return errors_.raiseSystemError(state_.failedResets >= 2 ? kAsksForMaintenance : kAsksForReset);
    case xfs::kCashUnitError:
      if (!state_.unitErrorTold) tellUnits(kCdm);
      return;
    case xfs::kCimCashUnitError: return tellUnits(kCim);
    default: return;
  }
}
