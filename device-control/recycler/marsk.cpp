#include "device-control/recycler/marsk.h"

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
      state_(options),
      rotation_(options, device_),
      control_(context_, link_),
      system_(context_, link_),
      dispenseCommands_(context_, files_),
      retractCommands_(context_, control_, files_),
      accountCommands_(context_, dispenseCommands_, retractCommands_),
      outer_(context_, link_),
      connection_(context_, link_, system_, outer_, ticker_),
      capabilities_(context_),
      noteTypes_(context_),
      presentStatus_(context_),
      status_(context_, link_, control_, outer_),
      checks_(context_, control_),
      shutters_(context_, control_, outer_, status_),
      recovery_(context_, control_, retractCommands_),
      initialiser_(context_, control_, outer_, system_, checks_, status_),
      dispenser_(context_, control_, dispenseCommands_, recovery_, shutters_, checks_),
      resetter_(context_, link_, control_, initialiser_, recovery_, shutters_, checks_),
      exchange_(context_, control_, outer_, system_, initialiser_, checks_),
      tester_(context_, dispenseCommands_, recovery_),
      takeUp_(context_, accountCommands_, recovery_) {
  host_.errors.store(kNoError);
}

CMarsk::~CMarsk() { CMarsk::DisconnectDevice(); }

template <class Operation>
auto CMarsk::gated(std::string_view name, Operation operation) {
  const std::lock_guard gate(gate_);
  traceCall(name);
  return operation();
}

// A caller is told what isn't there; nothing looks done.
int CMarsk::unavailable(std::string_view operation) const {
  TraceError(tagOf(operation), "%s isn't available yet", operation);
  return xfs::kUnsupportedCommand;
}

// Connection, start and status.

int CMarsk::ConnectDevice() {
  const std::lock_guard gate(gate_);
  return connection_.connect();
}

int CMarsk::DisconnectDevice() {
  const std::lock_guard gate(gate_);
  return connection_.disconnect();
}

int CMarsk::Initialize(bool update, bool toStacker) {
  return gated("Initialize", [&] { return initialiser_.Initialize(update, toStacker); });
}

int CMarsk::ConfigureCashUnit(bool toStacker) {
  return gated("ConfigureCashUnit", [&] { return initialiser_.ConfigureCashUnit(toStacker); });
}

void CMarsk::SetFullInitialize() { state_.fullInitialise = true; }
int CMarsk::GetDeviceStatus(DEVICESTATUS& status) { return status_.read(status); }
std::string CMarsk::GetErrorCode() { return status_.errorCode(); }
bool CMarsk::IsCommandBlocked() { return state_.unknownNotes.stopDevice(); }
void CMarsk::AddStatusFlags(std::uint8_t bits) { runner_.addStatusFlags(bits); }
std::uint8_t CMarsk::GetStatusFlags() { return runner_.statusFlags(); }
void CMarsk::GetConfiguration(DEVICECAPS& capabilities) { capabilities = capabilities_.read(); }
bool CMarsk::IsFirmwareVersionAtLeast(std::string_view version) { return device_.isAtLeast(version); }
void CMarsk::GetOperationInfo(OPERATIONINFO& record) { record = units_.mappedRecord(); }

void CMarsk::GetAllNoteType(NoteTypes& types) {
  traceCall("GetAllNoteType");
  types = noteTypes_.get();
}

int CMarsk::SetAllNoteType(const NoteTypes& types) {
  traceCall("SetAllNoteType");
  return noteTypes_.configure(types);
}

void CMarsk::EmptyOperation() {}

// Payout.

int CMarsk::Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) {
  delivered = {};
  return gated("Dispense", [&] { return dispenser_.Dispense(requested, continuation, delivered); });
}

int CMarsk::Present() {
  return gated("Present", [&] { return dispenser_.Present(); });
}

int CMarsk::Calibrate(std::uint16_t step) {
  return gated("Calibrate", [&] { return dispenser_.Calibrate(step); });
}

int CMarsk::PrepareDispense() {
  return gated("PrepareDispense", [&] { return dispenser_.PrepareDispense(); });
}

int CMarsk::Ready() {
  return gated("Ready", [&] { return dispenser_.Ready(); });
}

int CMarsk::ReadyDirect(std::uint8_t option) {
  const std::lock_guard gate(gate_);
  return control_.ready(option);
}

void CMarsk::BeginCommand(int command) { dispenser_.BeginCommand(command); }
bool CMarsk::SetPresentStatus(PresentState state, bool clear) { return presentStatus_.set(state, clear); }
void CMarsk::SetTransactionValues(const Currency& currency) { presentStatus_.setCurrency(currency); }
int CMarsk::Count() { return traceCall("Count"), xfs::kUnsupportedCommand; }
int CMarsk::OpenSafeDoor() { return traceCall("OpenSafeDoor"), xfs::kUnsupportedCommand; }

// Shutters.

int CMarsk::OpenShutter(std::uint16_t position, bool adjustError) {
  return gated("OpenShutter", [&] { return shutters_.open(position, adjustError); });
}

int CMarsk::CloseShutter(std::uint16_t position, bool closeByMode, bool checkOuter) {
  return gated("CloseShutter", [&] { return shutters_.close(position, closeByMode, checkOuter); });
}

int CMarsk::OpenShutterCheck() {
  const std::lock_guard gate(gate_);
  return shutters_.checkBeforeDispense();
}

int CMarsk::OpenOutterShutterCheck() {
  const std::lock_guard gate(gate_);
  return shutters_.checkOuter();
}

int CMarsk::ResetOutterShutter() {
  const std::lock_guard gate(gate_);
  return shutters_.closeIfResetSet();
}

ShutterState CMarsk::GetShutterStatus(Shutter shutter) { return shutters_.state(shutter); }
bool CMarsk::IsShutterCloseRequired() { return shutters_.isCloseRequired(); }
bool CMarsk::CashInSkewNote(int type) { return shutters_.hasSkewedNote(type); }

// Recovery.

int CMarsk::Reject() {
  return gated("Reject", [&] { return recovery_.Reject(RecoveryOptions::of(host_.options)); });
}

int CMarsk::Retract(const RetractRequest& request) {
  return gated("Retract", [&] { return recovery_.Retract(request, RecoveryOptions::of(host_.options)); });
}

int CMarsk::Reset(std::uint8_t mode, std::uint16_t targetUnit, const RetractRequest& request) {
  return gated("Reset", [&] { return resetter_.Reset(mode, targetUnit != 0, request); });
}

bool CMarsk::SetNotSaveFsnIfError(bool flag) { return state_.recordsSerials = flag; }

// Cash-in.

int CMarsk::CashInStart(bool) { return unavailable("CashInStart"); }
int CMarsk::CashIn(NOTENUMBERLIST&, bool) { return unavailable("CashIn"); }
int CMarsk::CashInEnd() { return unavailable("CashInEnd"); }
int CMarsk::CashInRollBack() { return unavailable("CashInRollBack"); }
void CMarsk::SetCashInStatus(CashInState, int) { unavailable("SetCashInStatus"); }
bool CMarsk::SetCashInLimit(int, const Currency&, std::uint32_t) { return unavailable("SetCashInLimit"), false; }
void CMarsk::SetOperationState(std::uint16_t) { unavailable("SetOperationState"); }
bool CMarsk::GetRecoveryState() { return false; }  // no count has refused unknown notes
bool CMarsk::GetP6EventState() { return false; }   // nor found suspect ones
int CMarsk::GetP6Info(std::vector<LevelNotes>&) { return unavailable("GetP6Info"); }
int CMarsk::ExecuteAutoRecovery4CashIn() { return unavailable("ExecuteAutoRecovery4CashIn"); }
void CMarsk::RequestReady() { unavailable("RequestReady"); }
bool CMarsk::IsSupportCheckShutter4Count() { return device_.get().checksShutterForCount; }

// Units.

bool CMarsk::HasUnitTables() { return units_.areTold(); }
int CMarsk::GetCashUnitInformation() { return traceCall("GetCashUnitInformation"); }

// It comes with each status poll, so it only tries the gate: a change stays noted until that is free.
int CMarsk::GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) {
  if (!exchange_.followsCassettes()) return IsExtendedInputSupported(false);  // 1: they wait for an exchange
  if (!exchange_.isFollowingDue(status)) return 0;
  const std::unique_lock gate(gate_, std::try_to_lock);
  return gate ? exchange_.followCassettes() : 0;
}

bool CMarsk::IsReplenishSupported() { return device_.isAtLeast("010711"); }

bool CMarsk::IsExtendedInputSupported(bool anyFirmware) {
  return hasExtendedInput(host_.options, device_, anyFirmware);
}

int CMarsk::SetCashUnitInformation(Service service, const LogicalUnits& units, bool exchange) {
  return gated("SetCashUnitInformation", [&] { return exchange_.SetCashUnitInformation(service, units, exchange); });
}

bool CMarsk::UpdateCashUnitChangeMask(Service service, const LogicalUnits& units) {
  return gated("UpdateCashUnitChangeMask", [&] { return exchange_.UpdateCashUnitChangeMask(service, units); });
}

int CMarsk::StartExchange(std::span<const std::uint16_t> unitNumbers) {
  return gated("StartExchange", [&] { return exchange_.StartExchange(unitNumbers); });
}

int CMarsk::EndExchange(Service service, const LogicalUnits& units) {
  return gated("EndExchange", [&] { return exchange_.EndExchange(service, units); });
}

int CMarsk::TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed) {
  return gated("TestCashUnit", [&] { return tester_.TestCashUnit(request, tested, completed); });
}

int CMarsk::ConfigureCashInUnit(int, int, std::span<const std::uint16_t>) { return unavailable("ConfigureCashInUnit"); }

int CMarsk::Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool continuation) {
  return gated("Takeup", [&] { return takeUp_.Takeup(requested, taken, notes, continuation); });
}

AccountOutcome CMarsk::Account(const AccountOrder& order) {
  return gated("Account", [&] { return accountCommands_.account(order); });
}

int CMarsk::SetVdmTestMode(bool on) {
  return gated("SetVdmTestMode", [&] { return initialiser_.SetVdmTestMode(on); });
}

// Serial numbers.

void CMarsk::ResetSerialInfoFile(int) {}  // there are no such files yet

int CMarsk::GetItemInfo(const ItemRequest&, std::uint16_t&, std::string&, P6Signature&) {
  return unavailable("GetItemInfo");
}

int CMarsk::GetItemInfoLevels(std::vector<LevelNotes>&) { return unavailable("GetItemInfoLevels"); }

int CMarsk::GetCashinfoTransinfo(const CashInfoTransQuery&, std::vector<CashInfoRow>&) {
  return unavailable("GetCashinfoTransinfo");
}

int CMarsk::GetCashinfoSn(const CashInfoSnQuery&, std::vector<CashInfoRow>&) { return unavailable("GetCashinfoSn"); }
int CMarsk::SetTransInfo(const TransactionInfo&) { return unavailable("SetTransInfo"); }

// Bill checker and firmware.

int CMarsk::GetP6Signature(int, int, P6Signature&) { return unavailable("GetP6Signature"); }
int CMarsk::CreateP6Signature(P6Signature&) { return unavailable("CreateP6Signature"); }
int CMarsk::ReadEEPROM(std::string&, std::string&) { return unavailable("ReadEEPROM"); }
int CMarsk::GetTibrantSerialNo(std::string&) { return unavailable("GetTibrantSerialNo"); }
