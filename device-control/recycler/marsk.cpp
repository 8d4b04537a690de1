#include "device-control/recycler/marsk.h"

#include "device-control/recycler/operations/cash_in_units.h"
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
      rotation_(options, device_) {
  host_.errors.store(kNoError);
}

CMarsk::~CMarsk() { CMarsk::DisconnectDevice(); }

template <class Operation>
auto CMarsk::gated(std::string_view name, Operation operation) {
  const std::lock_guard gate(gate_);
  sendRequestedReady();  // later it would fall into the midst of the next transaction
  traceCall(name);
  return operation();
}

// Connection, start and status.

int CMarsk::ConnectDevice() {
  constexpr std::chrono::milliseconds kReadyLook(100);
  const std::lock_guard gate(gate_);
  const int result = connection_.connect();
  if (result == 0) dispenser_.recall();
  if (result == 0 && host_.options.GetThread4Ready() != 0)
    ticker_.every(kReadyLook, "StopReadyThread", [this] { readyIfRequested(); });
  return result;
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
void CMarsk::GetOperationInfo(OPERATIONINFO& record) { units_.copyRecord(record); }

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
  return commands_.control.ready(option);
}

void CMarsk::BeginCommand(int command) { dispenser_.BeginCommand(command); }
bool CMarsk::SetPresentStatus(PresentState state, bool clear) { return presentStatus_.set(state, clear); }
void CMarsk::SetTransactionValues(const Currency& currency) { presentStatus_.setCurrency(currency); }
int CMarsk::Count() { return traceCall("Count"), xfs::kUnsupportedCommand; }
int CMarsk::OpenSafeDoor() { return traceCall("OpenSafeDoor"), xfs::kUnsupportedCommand; }

// Shutters.

int CMarsk::OpenShutter(std::uint16_t position, bool adjustError) {
  return gated("OpenShutter", [&] { return dispenser_.OpenShutter(position, adjustError); });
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

int CMarsk::CashInStart(bool useRecycleUnits) {
  return gated("CashInStart", [&] { return depositor_.CashInStart(useRecycleUnits); });
}

int CMarsk::CashIn(NOTENUMBERLIST& newNotes, bool closeRequired) {
  return gated("CashIn", [&] { return depositor_.CashIn(newNotes, closeRequired); });
}

int CMarsk::CashInEnd() {
  return gated("CashInEnd", [&] { return depositor_.CashInEnd(); });
}

int CMarsk::CashInRollBack() {
  return gated("CashInRollBack", [&] { return depositor_.CashInRollBack(); });
}

int CMarsk::ExecuteAutoRecovery4CashIn() {
  return gated("ExecuteAutoRecovery4CashIn", [&] { return depositor_.ExecuteAutoRecovery4CashIn(); });
}

bool CMarsk::SetCashInStatus(CashInState status, int command) {
  return gated("SetCashInStatus", [&] { return depositor_.SetCashInStatus(status, command); });
}

bool CMarsk::SetCashInLimit(int type, const Currency& currency, std::uint32_t value) {
  return gated("SetCashInLimit", [&] { return depositor_.SetCashInLimit(type, currency, value); });
}

void CMarsk::SetOperationState(std::uint16_t refusedNotes) { depositor_.SetOperationState(refusedNotes); }
bool CMarsk::GetRecoveryState() { return state_.cashIn.awaitsRecovery; }
bool CMarsk::GetP6EventState() { return state_.levels.hasP6Event(); }
int CMarsk::GetP6Info(std::vector<LevelNotes>& levels) { return traceCall("GetP6Info"), reports_.GetP6Info(levels); }
void CMarsk::RequestReady() { readyRequested_ = true; }

// On the ticker's thread. While the gate is taken the request stays for the next look.
void CMarsk::readyIfRequested() {
  if (!readyRequested_) return;
  const std::unique_lock gate(gate_, std::try_to_lock);
  if (gate) sendRequestedReady();
}

void CMarsk::sendRequestedReady() {
  if (readyRequested_.exchange(false))
    TraceFailure("CMarsk::ReadyThread", "Fail to _Ready with return=%d", commands_.control.ready(0));
}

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

int CMarsk::ConfigureCashInUnit(int logicalUnit, int mode, std::span<const std::uint16_t> noteIds) {
  return gated("ConfigureCashInUnit",
               [&] { return ::ConfigureCashInUnit(context_, commands_.control, logicalUnit, mode, noteIds); });
}

int CMarsk::Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool continuation) {
  return gated("Takeup", [&] { return takeUp_.Takeup(requested, taken, notes, continuation); });
}

AccountOutcome CMarsk::Account(const AccountOrder& order) {
  return gated("Account", [&] { return commands_.account.account(order); });
}

int CMarsk::SetVdmTestMode(bool on) {
  return gated("SetVdmTestMode", [&] { return initialiser_.SetVdmTestMode(on); });
}

// Serial numbers.

void CMarsk::ResetSerialInfoFile(int kind) {
  const std::lock_guard gate(gate_);
  commands_.serials.ResetSerialInfoFile(static_cast<SerialReset>(kind));
}

int CMarsk::GetItemInfo(const ItemRequest& request, std::uint16_t& noteId, std::string& serialNumber,
                        P6Signature& signature) {
  traceCall("GetItemInfo");
  return reports_.GetItemInfo(request, noteId, serialNumber, signature);
}

int CMarsk::GetItemInfoLevels(std::vector<LevelNotes>& levels) { return reports_.GetItemInfoLevels(levels); }

int CMarsk::GetCashinfoTransinfo(const CashInfoTransQuery& query, std::vector<CashInfoRow>& rows) {
  return commands_.serials.rows().database().ExecuteCashinfoTransinfo(query, rows);
}

int CMarsk::GetCashinfoSn(const CashInfoSnQuery& query, std::vector<CashInfoRow>& rows) {
  return commands_.serials.rows().database().ExecuteCashinfoSn(query, rows);
}

int CMarsk::SetTransInfo(const TransactionInfo& information) {
  return commands_.serials.rows().SetTransInfo(information), 0;
}

int CMarsk::ReadEEPROM(std::string& serialNumber, std::string& recyclingUnitSerialNumber) {
  return gated("ReadEEPROM", [&] { return Eeprom(context_).ReadEEPROM(serialNumber, recyclingUnitSerialNumber); });
}

int CMarsk::WriteSerialNo(std::string_view serialNumber, bool ofRecycler) {
  return gated("WriteSerialNo", [&] { return Eeprom(context_).WriteSerialNo(serialNumber, ofRecycler); });
}

// Bill checker and firmware.

int CMarsk::GetP6Signature(int level, int index, P6Signature& signature) {
  traceCall("GetP6Signature");
  return reports_.GetP6Signature(level, index, signature);
}

int CMarsk::CreateP6Signature(P6Signature& signature) {
  return gated("CreateP6Signature", [&] { return reports_.CreateP6Signature(signature); });
}

int CMarsk::GetTibrantSerialNo(std::string& serialNumber) {
  return commands_.collector.checker().GetTibrantSerialNo(serialNumber);
}
