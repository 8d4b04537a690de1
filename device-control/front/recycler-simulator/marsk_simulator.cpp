#include "device-control/front/recycler-simulator/marsk_simulator.h"

#include <algorithm>
#include <stdexcept>
#include <thread>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/booking/count_setting.h"
#include "device-control/recycler/operations/capabilities.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kTag = "CMarskSimulator";

}  // namespace

CMarskSimulator::CMarskSimulator(Host& host, Setup setup)
    : host_(host), setup_(std::move(setup)), units_(host.options, setup_.cassettes) {
  record_.abnormalMode = 0;
  record_.deviceType = setup_.cashInLimit ? kHasCashInLimit : 0;
  if (record_.cashIn.status == kCashInActive) record_.cashIn.status = kCashInUnknown;
  units_.settle();
}

CMarskSimulator::~CMarskSimulator() = default;

int CMarskSimulator::noteIdOf(int value) const {
  for (const auto& type : record_.noteTypes)
    if (type.ulValues == value) return type.usNoteID;
  return 0;
}

// The outside world.

void CMarskSimulator::takeNotes() {
  const std::lock_guard lock(state_);
  if (shutterOpen_) pour(slot_, customer_);
}

void CMarskSimulator::dropNoteWhenClosing() {
  const std::lock_guard lock(state_);
  dropsNote_ = true;
}

void CMarskSimulator::takeNotesWhenClosing() {
  const std::lock_guard lock(state_);
  snatches_ = true;
}

void CMarskSimulator::insertNotes(const Notes& notes) {
  const std::lock_guard lock(state_);
  if (!shutterOpen_) return;
  for (const auto& [id, count] : notes) slot_[id] += count, customer_[id] -= count;
}

void CMarskSimulator::insertUsualNotes() {
  NoteTypes types;
  GetAllNoteType(types);
  Notes notes;
  for (const auto& type : types)
    if (type.usNoteID != 0)
      notes[type.usNoteID] = static_cast<int>(simulatorSetting("CashIn", std::to_string(int{type.usNoteID}), 1));
  insertNotes(notes);
}

void CMarskSimulator::customerActs(void (CMarskSimulator::*action)()) {
  if (!setup_.customer) return;
  hands_.post([this, action](const std::stop_token& stop) {
    const bool takes = action == &CMarskSimulator::takeNotes;
    TraceNormal(kTag, " ---------------------------------");
    if (takes) TraceNormal(kTag, "customer is ready to take notes...");
    if (!pause(stop, *setup_.customer)) return;
    (this->*action)();
    if (takes) TraceNormal(kTag, "customer has been taken notes...");
  });
}

void CMarskSimulator::heal() {
  const std::lock_guard lock(state_);
  faults_.clear(), refused_.clear(), failingCassettes_.clear();
  skewedLooks_ = statusFlags_ = 0;
  for (auto& unit : record_.physicalUnits) OutOfService::tried(unit);
}

void CMarskSimulator::setAbnormalMode(bool on) {
  const std::lock_guard lock(state_);
  record_.abnormalMode = on;
}

void CMarskSimulator::moveSafeDoor(bool open) {
  const std::lock_guard lock(state_);
  safeDoorOpen_ = open;
}

void CMarskSimulator::addRows(const std::vector<CashInfoRow>& rows) {
  const std::lock_guard lock(state_);
  rows_.insert(rows_.end(), rows.begin(), rows.end());
}

void CMarskSimulator::failNext(Movement movement, const Fault& fault, int times) {
  const std::lock_guard lock(state_);
  auto& queue = faults_[movement];
  queue.insert(queue.end(), static_cast<std::size_t>(times), fault);
}

void CMarskSimulator::failCassette(int cassette, int notesLeft) {
  const std::lock_guard lock(state_);
  failingCassettes_[cassette] = notesLeft;
}

void CMarskSimulator::refuseNext(const Notes& notes) {
  const std::lock_guard lock(state_);
  refused_ = notes;
}

void CMarskSimulator::showSkewedNote(int looks) {
  const std::lock_guard lock(state_);
  skewedLooks_ = looks;
}

CMarskSimulator::Places CMarskSimulator::places() const {
  const std::lock_guard lock(state_);
  return {units_.notes(), escrow_, slot_, customer_, shutterOpen_, operator_};
}

int CMarskSimulator::configurations() const {
  const std::lock_guard lock(state_);
  return configurations_;
}

void CMarskSimulator::move(const char* what) const {
  TraceNormal(kTag, "device %s...", what);
  std::this_thread::sleep_for(setup_.movement);
  TraceNormal(kTag, "finished");
}

// Under the state lock.
CMarskSimulator::Fault CMarskSimulator::fault(Movement movement) {
  auto& queue = faults_[movement];
  if (queue.empty()) return {.moves = true};
  const Fault next = queue.front();
  queue.pop_front();
  if (next.deviceError) statusFlags_ = kCommandFailed;
  if (next.throws) throw std::runtime_error("a fault that was asked for");
  return next;
}

// Connection and status.

int CMarskSimulator::ConnectDevice() {
  if (!units_.isKept()) {
    TraceError(kTag, "Fail to LoadOperationInfo");
    return xfs::kInternalError;
  }
  move("opening");
  return 0;
}

int CMarskSimulator::DisconnectDevice() {
  move("closing");
  return 0;
}

int CMarskSimulator::ReadyDirect(std::uint8_t) {
  const std::lock_guard link(link_);
  move("ready");
  return 0;
}

int CMarskSimulator::GetDeviceStatus(DEVICESTATUS& status) {
  const std::lock_guard link(link_);
  const std::lock_guard lock(state_);
  units_.updateStatus();
  if (simulatorSetting("DEVICE_STATUS", "dwOffline", 0) != 0) {
    status = unknownStatus(kDeviceOffline);
    return 2;
  }
  const int held = totalOf(escrow_);
  const bool inSlot = totalOf(slot_) != 0;
  status = {};
  status.device = statusFlags_ != 0 || record_.abnormalMode != 0 ? kDeviceError : kDeviceOnline;
  status.cashInStacker = held >= static_cast<int>(host_.options.GetMaxAcceptCount()) ? kStackerFull
                         : held != 0                                                 ? kStackerNotEmpty
                                                                                     : kStackerEmpty;
  if (setup_.safeDoor) status.safeDoor = safeDoorOpen_ ? kSafeDoorIsOpen : kSafeDoorIsClosed;
  status.stackerItems = held != 0 ? kItemsOutOfReach : kItemsNone;
  status.dispenseStacker = inSlot ? kStackerNotEmpty : kStackerEmpty;
  status.input.shutter = shutterOpen_ ? kShutterOpen : kShutterClosed;
  status.input.status = inSlot ? kSlotNotEmpty : kSlotEmpty;
  status.input.hand = showsSkewedNote();
  status.output = status.input;
  return 0;
}

void CMarskSimulator::GetConfiguration(DEVICECAPS& capabilities) {
  const std::lock_guard lock(state_);
  capabilities = capabilitiesBy(host_.options, static_cast<std::uint32_t>(record_.deviceType));
  capabilities.safeDoor = setup_.safeDoor;
}

void CMarskSimulator::GetOperationInfo(OPERATIONINFO& record) {
  const std::lock_guard lock(state_);
  units_.map();
  record = record_;
}

ShutterState CMarskSimulator::GetShutterStatus(Shutter shutter) {
  const std::lock_guard lock(state_);
  return shutterOpen_ && shutter != Shutter::Outer ? kShutterOpen : kShutterClosed;
}

void CMarskSimulator::AddStatusFlags(std::uint8_t bits) {
  const std::lock_guard lock(state_);
  statusFlags_ |= bits;
}

std::uint8_t CMarskSimulator::GetStatusFlags() {
  const std::lock_guard lock(state_);
  return statusFlags_;
}

std::string CMarskSimulator::GetErrorCode() { return std::string(kNoError); }

int CMarskSimulator::ReadEEPROM(std::string& serialNumber, std::string& recyclingUnitSerialNumber) {
  serialNumber = "SIM0000001", recyclingUnitSerialNumber = "SIM0000002";
  return 0;
}

int CMarskSimulator::GetTibrantSerialNo(std::string& serialNumber) {
  serialNumber = "SIM0000003";
  return 0;
}

// Transactions.

bool CMarskSimulator::SetPresentStatus(PresentState state, bool clear) {
  const std::lock_guard lock(state_);
  if (clear) {
    const auto currency = record_.presented.currency;
    record_.presented = {};
    record_.presented.currency = currency;
    record_.presented.counts.count = record_.cdmUnits.units.size();
  }
  record_.presentState = state;
  return true;
}

void CMarskSimulator::SetTransactionValues(const Currency& currency) {
  const std::lock_guard lock(state_);
  record_.presented.currency = currency;
}

bool CMarskSimulator::SetCashInStatus(CashInState status, int command) {
  const std::lock_guard lock(state_);
  if (setsCashInStatus(record_.cashIn.status, status, command, host_.options.GetIgnoreCashInActive()))
    record_.cashIn.status = status;
  return true;
}

bool CMarskSimulator::CashInSkewNote(int) {
  const std::lock_guard lock(state_);
  return showsSkewedNote();
}

// Under the state lock.
bool CMarskSimulator::showsSkewedNote() { return totalOf(slot_) != 0 && skewedLooks_ > 0 && skewedLooks_-- > 0; }

bool CMarskSimulator::SetCashInLimit(int type, const Currency& currency, std::uint32_t value) {
  const std::lock_guard lock(state_);
  return limitOf(type, currency, value, record_.noteTypes).mode != CashInLimit::kNone;
}

int CMarskSimulator::GetP6Info(std::vector<LevelNotes>& levels) {
  levels.clear();
  return host_.options.GetP6Control() ? 0 : xfs::kUnsupportedCommand;
}

int CMarskSimulator::GetP6Signature(int, int, P6Signature&) {
  std::this_thread::sleep_for(setup_.signature);
  return 0;
}

int CMarskSimulator::GetItemInfoLevels(std::vector<LevelNotes>& levels) {
  levels.clear();
  return 0;
}

// Cash units and note types.

int CMarskSimulator::SetCashUnitInformation(Service service, const LogicalUnits& units, bool exchange) {
  if (!countsFit(units, false)) return xfs::kInvalidData;
  const Turn turn(*this, exchange ? "exchaning" : "setting count");
  const auto before = units_.notes();
  if (exchange) units_.readSettings();
  const SettingOptions options{
      .service = service, .exchange = exchange, .countsOperations = host_.options.GetNumberOfRetractOperations() != 0};
  ApplyLCUToPCU(planSetting(units, record_, options), record_);
  bookOperator(before);
  shutterOpen_ = false;
  if (exchange) {
    for (auto& unit : record_.physicalUnits)
      if (unit.usPStatus == kUnitManipulated) OutOfService::exchanged(unit, false);
    units_.mapAnew();
  }
  units_.lock(service, units);
  units_.settle();
  return 0;
}

void CMarskSimulator::bookOperator(const Notes& unitsBefore) {
  for (const auto& [id, count] : unitsBefore) operator_[id] += count;
  for (const auto& [id, count] : units_.notes()) operator_[id] -= count;
}

bool CMarskSimulator::UpdateCashUnitChangeMask(Service service, const LogicalUnits& units) {
  const std::lock_guard lock(state_);
  const int before = lockedBits(record_);
  units_.lock(service, units);
  units_.settle();
  return lockedBits(record_) != before;
}

int CMarskSimulator::EndExchange(Service service, const LogicalUnits& units) {
  return SetCashUnitInformation(service, units, true);
}

int CMarskSimulator::GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) {
  if (!host_.options.IsEnableChangeCashUnitInfo()) return 0;  // a unit that has come back waits for an exchange
  {
    const std::lock_guard lock(state_);
    bool back = false;
    for (auto& unit : record_.physicalUnits)
      if (unit.usPStatus == kUnitManipulated) back = true, OutOfService::works(unit);
    if (!back || status.devicePosition != kInPosition) return 0;
    units_.mapAnew();
  }
  return ConfigureCashUnit(false);
}

int CMarskSimulator::ConfigureCashUnit(bool) {
  const std::lock_guard link(link_);
  {
    const std::lock_guard lock(state_);
    ++configurations_;
  }
  move("configuring");
  return 0;
}

int CMarskSimulator::ConfigureCashInUnit(int logicalUnit, int mode, std::span<const std::uint16_t> noteIds) {
  const std::lock_guard lock(state_);
  const auto& units = record_.cimUnits.units;
  std::vector<int> ids;
  for (const auto& type : record_.noteTypes)
    if (mode & kAllNotes || std::ranges::count(noteIds, int{type.usNoteID}) != 0) ids.push_back(type.usNoteID);
  if (static_cast<std::size_t>(logicalUnit) >= units.size() || ids.empty()) return xfs::kInvalidData;
  for (const auto place : cassettesOf(units[logicalUnit], record_.physicalUnits)) {
    auto& cassette = record_.physicalUnits[place];
    cassette.fwItemType = mode;
    cassette.ulValues = commonValue(record_.noteTypes, ids);
    setNotes(cassette, ids);
  }
  units_.mapAnew();
  units_.settle();
  return 0;
}

void CMarskSimulator::GetAllNoteType(NoteTypes& types) {
  const std::lock_guard lock(state_);
  types = record_.noteTypes;
}

int CMarskSimulator::SetAllNoteType(const NoteTypes& types) {
  const std::lock_guard lock(state_);
  for (std::size_t i = 0; i < record_.noteTypes.size(); ++i) record_.noteTypes[i].configured = types[i].configured;
  units_.settle();
  return 0;
}

int CMarskSimulator::Calibrate(std::uint16_t) { return ReadyDirect(0); }

// The database.

int CMarskSimulator::GetCashinfoTransinfo(const CashInfoTransQuery& query, std::vector<CashInfoRow>& rows) {
  const auto fits = [](const std::string& wanted, const std::string& told) { return wanted.empty() || wanted == told; };
  const std::lock_guard lock(state_);
  std::ranges::copy_if(rows_, std::back_inserter(rows), [&](const CashInfoRow& row) {
    return fits(query.JournalNo, row.JournalNo) && fits(query.AccountNo, row.AccountNo);
  });
  return !rows.empty();
}

int CMarskSimulator::GetCashinfoSn(const CashInfoSnQuery& query, std::vector<CashInfoRow>& rows) {
  const auto length = query.iMatchLevelBegin > 0 ? static_cast<std::size_t>(query.iMatchLevelBegin) : std::string::npos;
  const auto wanted = query.acSerialNo.substr(0, length);
  const std::lock_guard lock(state_);
  std::ranges::copy_if(rows_, std::back_inserter(rows), [&](const CashInfoRow& row) {
    return wanted.empty() || row.SerialNo.substr(0, length) == wanted;
  });
  return !rows.empty();
}

int CMarskSimulator::Count() { return xfs::kUnsupportedCommand; }
int CMarskSimulator::OpenSafeDoor() { return xfs::kUnsupportedCommand; }
