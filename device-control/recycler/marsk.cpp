#include "device-control/recycler/marsk.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

std::string tagOf(std::string_view operation) { return std::string("CMarsk::").append(operation); }

int traceCall(std::string_view operation) {
  TraceNormal(tagOf(operation), "call %s", operation);
  return 0;
}

DevCommEntries libraryEntries() {
  constexpr std::string_view kLibrary = "QelUSBDevCommDLL30.dll";
  TraceInformation("CQelDevCommWrapper::CQelDevCommWrapper", "LoadLibrary(%s)", kLibrary);
  // Loaded as long as the process lives: the entries are plain pointers into it.
  static DynamicLibrary library(kLibrary);
  return DevCommEntries::of(library);
}

}  // namespace

CMarsk::CMarsk(CQelVornProperty& options, ExtraValues& extraValues) : CMarsk(options, extraValues, libraryEntries()) {}

CMarsk::CMarsk(CQelVornProperty& options, ExtraValues& extraValues, const DevCommEntries& entries)
    : host_{options, extraValues},
      record_(options.GetConfigDir()),
      files_(options),
      units_(options, record_, device_, files_),
      link_(options, host_.errors, extraValues, entries),
      runner_(host_, link_, device_, units_),
      control_(runner_),
      system_(runner_, link_, device_),
      dispenseCommands_(control_, files_),
      status_(control_, state_),
      checks_(control_),
      shutters_(control_, status_, state_),
      recovery_(dispenseCommands_, state_),
      initialiser_(control_, system_, checks_, status_, state_),
      dispenser_(dispenseCommands_, recovery_, shutters_, checks_, state_) {
  host_.errors.store(kNoError);
}

CMarsk::~CMarsk() = default;

int CMarsk::unavailable(std::string_view operation) const {
  TraceError(tagOf(operation), "%s isn't available yet", operation);
  return xfs::kUnsupportedCommand;
}

// With such a setting notes could look presented that nobody can reach.
bool CMarsk::isRefused(std::string_view operation) const {
  const auto setting = unavailableSetting(host_.options);
  if (setting.empty()) return false;
  TraceError(tagOf(operation), "%s is refused: %s needs what isn't available yet", operation, setting);
  return true;
}

// Connection and status.

int CMarsk::ConnectDevice() {
  const std::lock_guard gate(gate_);
  const auto& options = host_.options;
  const auto loaded = record_.load({.keepsLocks = options.IsUseAppLock(),
                                    .mapsUnitsAnew = options.IsEnableChangeCashUnitInfo(),
                                    .rejectToCashIn = options.GetRjToCashInIfBinFull()});
  if (loaded == OperationRecord::Load::kUnavailable) {
    TraceError("CMarsk::ConnectDevice", "Fail to LoadOperationInfo");
    return xfs::kInternalError;
  }
  system_.begin(loaded == OperationRecord::Load::kNew);
  // A dead device is no reason to stop: the service starts offline and takes it up when it comes.
  TraceFailure("CMarsk::ConnectDevice", "Fail to Connect Device with return=%d", link_.ConnectDevice());
  return 0;
}

int CMarsk::DisconnectDevice() {
  const std::lock_guard gate(gate_);
  link_.DisconnectDevice();
  return 0;
}

int CMarsk::Initialize(bool update, bool toStacker) {
  const std::lock_guard gate(gate_);
  traceCall("Initialize");
  return isRefused("Initialize") ? xfs::kUnsupportedCommand : initialiser_.Initialize(update, toStacker);
}

int CMarsk::ConfigureCashUnit(bool toStacker) {
  const std::lock_guard gate(gate_);
  traceCall("ConfigureCashUnit");
  return initialiser_.ConfigureCashUnit(toStacker);
}

int CMarsk::GetDeviceStatus(DEVICESTATUS& status) { return status_.read(status); }

void CMarsk::GetConfiguration(DEVICECAPS& capabilities) {
  const auto& options = host_.options;
  const auto version = options.GetServiceVersion() & 0xFF;
  const auto retractToSlot = options.IsRetractToCSM();
  capabilities = {};
  capabilities.maxCashInItems = capabilities.cimIntermediateStacker = options.GetMaxAcceptCount();
  capabilities.maxDispenseItems = options.GetMaxDispenseCount();
  capabilities.cimShutterControl = options.GetShutterControl4CIM() & 1;
  capabilities.cdmShutterControl = options.IsShutterControl4CDM();
  capabilities.cimRetractAreas =
      9 | (retractToSlot || options.IsRetractToCSMMode2() ? 4 : 0) | (version >= 16 ? 32 : 0);
  capabilities.cdmRetractAreas = 9 | (retractToSlot ? 4 : 0) | (version >= 16 ? 32 : 0);
  capabilities.itemInfoTypes = options.GetP6Control() != 0 || options.GetNonXFSP6Capability() == 0;
  capabilities.cashInLimit = record_.access()->deviceType & 2 ? 1 : 0;
  if (options.GetReportExtraInfo() < 2) return;

  const auto publish = [&](std::string_view name, std::uint32_t value) {
    host_.extraValues.publish(xfs::kCimCapabilities, name, std::to_string(value));
  };
  publish("TraceLevel", options.GetTraceLevel());
  publish("BCLevel", options.GetBCConfigValue("Level", 1));
  publish("BCMode", options.GetBCConfigValue("BCMode", 1) == 2 ? 2 : 1);
  publish("MaxRjcount", options.GetSysConfigValue("MaxRejectCount", 40));
  publish("ResetControl", options.GetResetControl());
  publish("MisfeedRetry", options.GetMisfeedRetry());
  publish("ConvPCU2LCU", options.GetConvPCU2LCU());
  publish("AutoReject", options.GetAutoReject());
  host_.extraValues.publish(xfs::kCimCapabilities, "ServiceVersion", formatted("%X", options.GetServiceVersion()));
  publish("StatusPollingTime", options.GetStatusPollingTime());
  publish("CheckInvalidPosition", options.GetCheckInvalidPosition());
  publish("CheckInvalidShutterStatus", options.GetCheckInvalidShutterStatus());
  publish("CheckInvalidCashUnit", options.GetCheckInvalideCashUnit());
  publish("RecycleMode", options.GetRecycleMode());
  publish("NumberOfRetractOperations", options.GetNumberOfRetractOperations());
}

void CMarsk::GetOperationInfo(OPERATIONINFO& record) {
  const auto current = record_.access();
  units_.mapUnits(*current);
  record = *current;
}

// A cassette that comes back stays manipulated until an exchange: the tables don't follow it yet.
int CMarsk::GetCheckChangedCashUnitInfo(const DEVICESTATUS&) {
  const auto& options = host_.options;
  if (options.IsEnableChangeCashUnitInfo() || !IsExtendedInputSupported(false)) return 0;
  return static_cast<int>(options.GetCuMANIPIfPCUMiss());
}

bool CMarsk::HasUnitTables() { return units_.areTold(); }

std::string CMarsk::GetErrorCode() {
  const auto flags = runner_.statusFlags();
  if (host_.options.GetUseLogicalUTCError() != 0) {
    if (flags & kUtcError) return "9591200";
  } else if (host_.options.IsHWErrorIfCSTChange() && flags & kCassettesChanged) {
    return "9510A00";
  }
  return link_.GetErrorCode();
}

void CMarsk::AddStatusFlags(std::uint8_t bits) { runner_.addStatusFlags(bits); }
std::uint8_t CMarsk::GetStatusFlags() { return runner_.statusFlags(); }
void CMarsk::SetFullInitialize() { state_.fullInitialise = true; }

bool CMarsk::IsFirmwareVersionAtLeast(std::string_view version) { return device_.isAtLeast(version); }
bool CMarsk::IsReplenishSupported() { return device_.isAtLeast("010711"); }
bool CMarsk::IsSupportCheckShutter4Count() { return device_.get().checksShutterForCount; }
bool CMarsk::IsCommandBlocked() { return status_.isBlocked(); }
bool CMarsk::IsExtendedInputSupported(bool anyFirmware) {
  return hasExtendedInput(host_.options, device_, anyFirmware);
}

// Payout.

int CMarsk::Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) {
  const std::lock_guard gate(gate_);
  traceCall("Dispense");
  delivered = {};
  if (isRefused("Dispense")) return xfs::kUnsupportedCommand;
  return dispenser_.Dispense(requested, continuation, delivered);
}

int CMarsk::Present() {
  const std::lock_guard gate(gate_);
  traceCall("Present");
  return isRefused("Present") ? xfs::kUnsupportedCommand : dispenser_.Present();
}

int CMarsk::Reject() {
  const std::lock_guard gate(gate_);
  traceCall("Reject");
  return recovery_.Reject();
}

int CMarsk::Calibrate(std::uint16_t step) {
  const std::lock_guard gate(gate_);
  traceCall("Calibrate");
  return dispenser_.Calibrate(step);
}

int CMarsk::PrepareDispense() {
  const std::lock_guard gate(gate_);
  traceCall("PrepareDispense");
  return TraceFailure("CMarsk::PrepareDispense", "Fail to _ReadyDispense with return=%d",
                      dispenseCommands_.readyDispense());
}

int CMarsk::Ready() {
  constexpr Byte kAfterPayout = 129;
  const std::lock_guard gate(gate_);
  traceCall("Ready");
  state_.lastDispensed = {};
  state_.dispensing = false;
  return TraceFailure("CMarsk::Ready", "Fail to _Ready with return=%d", control_.ready(kAfterPayout));
}

int CMarsk::ReadyDirect(std::uint8_t option) {
  const std::lock_guard gate(gate_);
  return control_.ready(option);
}

int CMarsk::Count() { return traceCall("Count"), xfs::kUnsupportedCommand; }
int CMarsk::OpenSafeDoor() { return traceCall("OpenSafeDoor"), xfs::kUnsupportedCommand; }

// Shutters.

int CMarsk::OpenShutter(std::uint16_t position, bool adjustError) {
  const std::lock_guard gate(gate_);
  traceCall("OpenShutter");
  return shutters_.open(position, adjustError);
}

int CMarsk::CloseShutter(std::uint16_t position, bool closeByMode, bool) {
  const std::lock_guard gate(gate_);
  traceCall("CloseShutter");
  return shutters_.close(position, closeByMode);
}

int CMarsk::OpenShutterCheck() {
  const std::lock_guard gate(gate_);
  return shutters_.checkBeforeDispense();
}

int CMarsk::OpenOutterShutterCheck() { return 0; }  // without an outer shutter there is nothing to check
bool CMarsk::IsShutterCloseRequired() { return shutters_.isCloseRequired(); }
bool CMarsk::CashInSkewNote(int type) { return shutters_.hasSkewedNote(type); }
ShutterState CMarsk::GetShutterStatus(Shutter shutter) {
  return shutter == Shutter::Outer ? kShutterClosed : status_.innerShutter();
}

// Record.

void CMarsk::SetPresentStatus(int state, bool clear) {
  const auto record = record_.access();
  if (clear) {
    const auto currency = record->presented.currency;
    record->presented = {};
    record->presented.currency = currency;
    record->presented.counts.count = record->cdmUnits.units.size();
  }
  record->presentState = state;
  record.commit();
}

void CMarsk::SetTransactionValues(const Currency& currency) {
  const auto record = record_.access();
  record->presented.currency = currency;
  record.commit();
}

void CMarsk::BeginCommand(int command) {
  if (command / 100 == 3) state_.dispensing = false;
}

void CMarsk::GetAllNoteType(NoteTypes& types) {
  traceCall("GetAllNoteType");
  const auto record = record_.access();
  TraceNoteTypeList("CMarsk::GetAllNoteType", "# NoteTypes", record->noteTypes);
  types = record->noteTypes;
}

int CMarsk::SetAllNoteType(const NoteTypes& types) {
  traceCall("SetAllNoteType");
  const auto record = record_.access();
  for (const auto& wanted : types)
    for (auto& type : record->noteTypes)
      if (type.usNoteID == wanted.usNoteID) type.configured = wanted.configured;
  TraceNoteTypeList("CMarsk::SetAllNoteType", "# NoteTypes", record->noteTypes);
  record.commit();
  return 0;
}

int CMarsk::GetCashUnitInformation() { return traceCall("GetCashUnitInformation"); }

// What later packages bring. A caller is told so; nothing looks done.

int CMarsk::SetCashUnitInformation(Service, const LogicalUnits&, bool) { return unavailable("SetCashUnitInformation"); }
bool CMarsk::UpdateCashUnitChangeMask(Service, const LogicalUnits&) {
  return unavailable("UpdateCashUnitChangeMask"), false;
}
int CMarsk::Retract(const RetractRequest&) { return unavailable("Retract"); }
int CMarsk::Reset(std::uint8_t, std::uint16_t, const RetractRequest&) { return unavailable("Reset"); }
int CMarsk::TestCashUnit(const RetractRequest&, std::span<bool>, bool&) { return unavailable("TestCashUnit"); }
int CMarsk::StartExchange(std::span<const std::uint16_t>) { return unavailable("StartExchange"); }
int CMarsk::EndExchange(Service, const LogicalUnits&) { return unavailable("EndExchange"); }
int CMarsk::CashInStart(bool) { return unavailable("CashInStart"); }
int CMarsk::CashIn(NOTENUMBERLIST&, bool) { return unavailable("CashIn"); }
int CMarsk::CashInEnd() { return unavailable("CashInEnd"); }
int CMarsk::CashInRollBack() { return unavailable("CashInRollBack"); }
void CMarsk::SetCashInStatus(int, int) { unavailable("SetCashInStatus"); }
bool CMarsk::SetCashInLimit(int, const Currency&, std::uint32_t) { return unavailable("SetCashInLimit"), false; }
void CMarsk::SetOperationState(std::uint16_t) { unavailable("SetOperationState"); }
bool CMarsk::GetRecoveryState() { return false; }  // no count has refused unknown notes
bool CMarsk::GetP6EventState() { return false; }   // nor found suspect ones
int CMarsk::ExecuteAutoRecovery4CashIn() { return unavailable("ExecuteAutoRecovery4CashIn"); }
void CMarsk::RequestReady() { unavailable("RequestReady"); }
int CMarsk::GetP6Info(std::vector<LevelNotes>&) { return unavailable("GetP6Info"); }
int CMarsk::GetP6Signature(int, int, P6Signature&) { return unavailable("GetP6Signature"); }
int CMarsk::GetItemInfo(const ItemRequest&, std::uint16_t&, std::string&, P6Signature&) {
  return unavailable("GetItemInfo");
}
int CMarsk::GetItemInfoLevels(std::vector<LevelNotes>&) { return unavailable("GetItemInfoLevels"); }
int CMarsk::ConfigureCashInUnit(int, int, std::span<const std::uint16_t>) { return unavailable("ConfigureCashInUnit"); }
int CMarsk::CreateP6Signature(P6Signature&) { return unavailable("CreateP6Signature"); }
int CMarsk::Takeup(NoteCounts&, NoteCounts&, TakenNotes&, bool) { return unavailable("Takeup"); }
int CMarsk::GetCashinfoTransinfo(const CashInfoTransQuery&, std::vector<CashInfoRow>&) {
  return unavailable("GetCashinfoTransinfo");
}
int CMarsk::GetCashinfoSn(const CashInfoSnQuery&, std::vector<CashInfoRow>&) { return unavailable("GetCashinfoSn"); }
int CMarsk::SetTransInfo(const TransactionInfo&) { return unavailable("SetTransInfo"); }
bool CMarsk::SetNotSaveFsnIfError(bool flag) { return flag; }  // no such files yet
int CMarsk::ReadEEPROM(std::string&, std::string&) { return unavailable("ReadEEPROM"); }
int CMarsk::GetTibrantSerialNo(std::string&) { return unavailable("GetTibrantSerialNo"); }
int CMarsk::ResetOutterShutter() { return 0; }  // none is driven yet
void CMarsk::ResetSerialInfoFile(int) {}        // nor are there such files
