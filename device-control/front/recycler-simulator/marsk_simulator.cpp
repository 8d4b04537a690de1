#include "device-control/front/recycler-simulator/marsk_simulator.h"

#include <algorithm>
#include <stdexcept>
#include <thread>

#include "device-control/recycler/operations/capabilities.h"
#include "device-control/recycler/rules/cash_in_rules.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/settings.h"
#include "platform/text.h"

namespace {

constexpr auto kTag = "CMarskSimulator";
constexpr std::string_view kCurrency = "CNY";

std::uint32_t setting(const std::string& below, const std::string& name, std::uint32_t otherwise) {
  const auto key = std::string(keys::kVorn) + "\\SIMULATOR\\" + below;
  return Settings::ofInstallation().number(key, name).value_or(otherwise);
}

int total(const CMarskSimulator::Notes& notes) {
  int sum = 0;
  for (const auto& [id, count] : notes) sum += count;
  return sum;
}

// All notes of one place into another.
void pour(CMarskSimulator::Notes& from, CMarskSimulator::Notes& to) {
  for (const auto& [id, count] : from) to[id] += count;
  from.clear();
}

void add(NOTENUMBERLIST& list, int noteId, int count) {
  if (auto* note = list.find(noteId))
    note->ulCount += count;
  else
    list.append({.usNoteID = noteId, .ulCount = count, .usLevel = kGenuine});
}

}  // namespace

CMarskSimulator::CMarskSimulator(Host& host, Setup setup) : host_(host), setup_(std::move(setup)) {
  DeviceFacts::Facts facts;
  facts.mainVersion = "D011112";
  facts_.set(facts);
  record_.presentState = kPresentUnknown;
  record_.cashIn.status = kCashInUnknown;
  buildUnits();
}

CMarskSimulator::~CMarskSimulator() = default;

void CMarskSimulator::buildUnits() {
  for (const auto& cassette : setup_.cassettes) {
    if (noteIdOf(cassette.value) != 0) continue;
    NOTETYPEINFO type;
    type.usNoteID = record_.noteTypes.size() + 1;
    type.currency = kCurrency;
    type.ulValues = cassette.value;
    type.configured = 1;
    record_.noteTypes.append(type);
  }
  record_.noteTypes.append({});  // notes of no known type

  constexpr struct {
    const char *name, *id;
    int type;
  } kOthers[] = {{"RejectCassette", "RJCST", kTakesRejects},
                 {"RetractCassette", "RTCST", kTakesRetracts},
                 {"ForgeryCassette", "P6CST", kTakesCashIn}};
  auto& units = record_.physicalUnits;
  units.count = kUnits;
  for (std::size_t i = 0; i < kUnits; ++i) {
    PCUINFO& unit = units[i];
    if (i >= kCassettes) {
      const auto& other = kOthers[i - kCassettes];
      unit.szPositionName = other.name;
      unit.szUnitID = other.id;
      unit.fwType = other.type;
      unit.fwItemType = kAllNotes;
      for (const auto& type : record_.noteTypes) unit.noteNumbers.append({type.usNoteID, 0, 0});
      continue;
    }
    unit.szPositionName = formatted("Cassette%c", 'A' + static_cast<int>(i));
    unit.szUnitID = "_____";
    if (i >= setup_.cassettes.size()) continue;
    const auto& cassette = setup_.cassettes[i];
    unit.fwType = kRecycles;
    unit.fwItemType = kOwnNotes;
    unit.ulValues = cassette.value;
    unit.ulCount = unit.ulInitialCount = cassette.notes;
    unit.noteNumbers.append({noteIdOf(cassette.value), cassette.notes, 0});
  }
  updateUnitStatus();
  mapUnits();
}

void CMarskSimulator::mapUnits() {
  record_.unitMapping = host_.options.GetConvPCU2LCU();
  record_.p6Control = host_.options.GetP6Control();
  const auto options = mappingOptions(host_.options, facts_, record_);
  ::mapUnits(Service::Cim, record_.physicalUnits, record_.noteTypes, options, record_.cimUnits);
  ::mapUnits(Service::Cdm, record_.physicalUnits, record_.noteTypes, options, record_.cdmUnits);
}

void CMarskSimulator::updateUnitStatus() {
  for (auto& unit : record_.physicalUnits) {
    const bool missing = setting(std::string(unit.szPositionName.view()), "dwMissing", 0) != 0;
    if (missing) unit.bManipulated = 1;
    const auto count = unit.ulCount;
    const bool cassette = (unit.fwType & kDispenses) != 0;
    unit.usPStatus = missing                           ? kUnitMissing
                     : unit.bManipulated != 0          ? kUnitManipulated
                     : unit.bINOP != 0                 ? kUnitInoperative
                     : unit.fwType == kNotFitted       ? kUnitNoValue
                     : count <= 0                      ? kUnitEmpty
                     : count > (cassette ? 3000 : 200) ? kUnitFull
                     : cassette && count > 2500        ? kUnitHigh
                     : cassette && count < 500         ? kUnitLow
                                                       : kUnitOk;
  }
}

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
  Notes notes;
  for (const auto& type : record_.noteTypes)  // never changes
    if (type.usNoteID != 0)
      notes[type.usNoteID] = static_cast<int>(setting("CashIn", std::to_string(int{type.usNoteID}), 1));
  insertNotes(notes);
}

void CMarskSimulator::customerActs(void (CMarskSimulator::*action)()) {
  if (!setup_.customer) return;
  hands_.post([this, action](const std::stop_token& stop) {
    if (pause(stop, *setup_.customer)) (this->*action)();
  });
}

void CMarskSimulator::heal() {
  const std::lock_guard lock(state_);
  faults_.clear(), refused_.clear(), failingCassettes_.clear();
  skewedLooks_ = statusFlags_ = 0;
  for (auto& unit : record_.physicalUnits) unit.bINOP = 0;
}

void CMarskSimulator::setAbnormalMode(bool on) {
  const std::lock_guard lock(state_);
  record_.abnormalMode = on;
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
  Places places{{}, escrow_, slot_, customer_, shutterOpen_};
  for (const auto& unit : record_.physicalUnits)
    for (const auto& note : unit.noteNumbers) places.units[note.usNoteID] += static_cast<int>(note.ulCount);
  return places;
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
  move("opening");
  return 0;
}

int CMarskSimulator::DisconnectDevice() {
  move("closing");
  return 0;
}

int CMarskSimulator::Initialize(bool, bool toStacker) {
  const std::lock_guard link(link_);
  move("initializing");
  const std::lock_guard lock(state_);
  shutterOpen_ = false;
  if (toStacker) return 0;
  for (Notes* place : {&slot_, &escrow_}) store(record_.physicalUnits[kRejectUnit], std::exchange(*place, {}));
  notPresented_ = {};
  return 0;
}

int CMarskSimulator::GetDeviceStatus(DEVICESTATUS& status) {
  const std::lock_guard link(link_);
  const std::lock_guard lock(state_);
  updateUnitStatus();
  if (setting("DEVICE_STATUS", "dwOffline", 0) != 0) {
    status = unknownStatus(kDeviceOffline);
    return 2;
  }
  const int held = total(escrow_);
  const bool inSlot = total(slot_) != 0;
  status = {};
  status.device = statusFlags_ != 0 || record_.abnormalMode != 0 ? kDeviceError : kDeviceOnline;
  status.cashInStacker = held >= static_cast<int>(host_.options.GetMaxAcceptCount()) ? kStackerFull
                         : held != 0                                                 ? kStackerNotEmpty
                                                                                     : kStackerEmpty;
  status.stackerItems = held != 0 ? kItemsOutOfReach : kItemsNone;
  status.dispenseStacker = inSlot ? kStackerNotEmpty : kStackerEmpty;
  status.input.shutter = shutterOpen_ ? kShutterOpen : kShutterClosed;
  status.input.status = inSlot ? kSlotNotEmpty : kSlotEmpty;
  status.output = status.input;
  return 0;
}

void CMarskSimulator::GetConfiguration(DEVICECAPS& capabilities) {
  const std::lock_guard lock(state_);
  capabilities = capabilitiesBy(host_.options, static_cast<std::uint32_t>(record_.deviceType));
}

void CMarskSimulator::GetOperationInfo(OPERATIONINFO& record) {
  const std::lock_guard lock(state_);
  mapUnits();
  record = record_;
}

int CMarskSimulator::GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) {
  {
    const std::lock_guard lock(state_);
    bool back = false;
    for (auto& unit : record_.physicalUnits)
      if (unit.usPStatus == kUnitManipulated) back = true, unit.bManipulated = 0;
    if (!back || status.devicePosition != kInPosition) return 0;
    updateUnitStatus();
    record_.cdmUnits = record_.cimUnits = {};
    mapUnits();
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

int CMarskSimulator::ReadyDirect(std::uint8_t) {
  const std::lock_guard link(link_);
  move("ready");
  return 0;
}

// Paying out.

int CMarskSimulator::give(PCUINFO& unit, std::size_t place, int wanted) {
  int given = std::min(wanted, static_cast<int>(unit.ulCount));
  if (const auto failing = failingCassettes_.find(static_cast<int>(place)); failing != failingCassettes_.end()) {
    given = std::min(given, failing->second);
    unit.bINOP = 1;
    failing->second = 0;
  }
  unit.ulCount -= given;
  unit.ulDispensedCount += given;
  unit.noteNumbers[0].ulCount -= given;
  slot_[unit.noteNumbers[0].usNoteID] += given;
  notPresented_[place] += given;
  return given;
}

int CMarskSimulator::Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) {
  const std::lock_guard link(link_);
  move("dispensing");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Dispense);
  delivered.currency = kCurrency;
  if (!next.moves) return next.result;
  bool isShort = false;
  std::array<int, kCassettes> byCassette{};
  for (std::size_t i = 0; i < record_.cdmUnits.units.size(); ++i) {
    int left = static_cast<int>(requested[i]);
    for (const auto& physical : record_.cdmUnits.units[i].physicalUnits) {
      const auto place = unitAtPosition(record_.physicalUnits, physical.szPositionName);
      if (left == 0 || !place || *place >= kCassettes) continue;
      const int given = give(record_.physicalUnits[*place], *place, left);
      left -= given, byCassette[*place] += given;
      delivered.counts[i] += static_cast<std::uint32_t>(given);
      delivered.amount += static_cast<std::uint64_t>(given * physical.ulValues);
    }
    isShort = isShort || left != 0;
  }
  bookPresented(delivered, continuation);
  updateUnitStatus();
  const auto& notes = byCassette;
  Qel_SetRegStringValue(keys::kVorn, "LastDispNotes",
                        formatted("%d,%d,%d,%d,%d", notes[0], notes[1], notes[2], notes[3], notes[4]));
  return next.result == 0 && isShort ? xfs::kCashUnitError : next.result;
}

void CMarskSimulator::bookPresented(const Delivered& delivered, bool continuation) {
  auto& presented = record_.presented;
  if (!continuation) presented = {};
  presented.currency = delivered.currency;
  presented.amount += static_cast<std::int64_t>(delivered.amount);
  presented.counts.count = record_.cdmUnits.units.size();
  for (std::size_t i = 0; i < presented.counts.size(); ++i) presented.counts[i] += delivered.counts[i];
}

int CMarskSimulator::Present() {
  const std::lock_guard link(link_);
  move("presenting");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Present);
  if (!next.moves) return next.result;
  shutterOpen_ = true;
  for (std::size_t i = 0; i < kCassettes; ++i)
    record_.physicalUnits[i].ulPresentedCount += std::exchange(notPresented_[i], 0);
  customerActs(&CMarskSimulator::takeNotes);
  return next.result;
}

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

// Taking back.

void CMarskSimulator::store(PCUINFO& unit, const Notes& notes) {
  const int count = total(notes);
  if (count == 0) return;
  for (const auto& [id, number] : notes) add(unit.noteNumbers, id, number);
  unit.ulCashInCount += count;
  unit.ulInterCashInCount += count;
  const bool countsOperations = unit.fwType == kTakesRetracts && host_.options.GetNumberOfRetractOperations() != 0;
  unit.ulCount += countsOperations ? 1 : count;
}

void CMarskSimulator::storeInRecyclers(Notes notes) {
  for (auto& unit : record_.physicalUnits)
    if (unit.fwType & kDispenses)
      if (const auto note = notes.extract(unit.noteNumbers[0].usNoteID)) store(unit, {{note.key(), note.mapped()}});
  store(record_.physicalUnits[kRejectUnit], notes);
}

int CMarskSimulator::Reject() {
  const std::lock_guard link(link_);
  move("rejecting");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Reject);
  if (!next.moves) return next.result;
  store(record_.physicalUnits[kRejectUnit], std::exchange(slot_, {}));
  notPresented_ = {};
  updateUnitStatus();
  return next.result;
}

int CMarskSimulator::Retract(const RetractRequest& request) {
  const std::lock_guard link(link_);
  move("retracting");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Retract);
  if (!next.moves) return next.result;
  pour(slot_, escrow_);
  notPresented_ = {};
  if (request.area != kToEscrow) {
    const Notes notes = std::exchange(escrow_, {});
    if (request.area == kToCassette)
      storeInRecyclers(notes);
    else
      store(record_.physicalUnits[request.area == kToRejectUnit ? kRejectUnit : kRetractUnit], notes);
  } else if (host_.options.IsRetractToCSM()) {
    pour(escrow_, slot_);  // the escrow is only their way back
  }
  updateUnitStatus();
  return next.result;
}

int CMarskSimulator::OpenShutter(std::uint16_t position, bool) {
  const std::lock_guard link(link_);
  move("opening shutter");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::OpenShutter);
  if (!next.moves) return next.result;
  shutterOpen_ = true;
  const bool forInsertion = (position & 0xFF) != 0;
  customerActs(forInsertion ? &CMarskSimulator::insertUsualNotes : &CMarskSimulator::takeNotes);
  return next.result;
}

int CMarskSimulator::CloseShutter(std::uint16_t, bool, bool) {
  const std::lock_guard link(link_);
  move("closing shutter");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::CloseShutter);
  if (std::exchange(snatches_, false) && shutterOpen_) pour(slot_, customer_);
  if (next.moves) shutterOpen_ = false;
  if (std::exchange(dropsNote_, false) && !customer_.empty())
    --customer_.begin()->second, ++slot_[customer_.begin()->first];
  return next.result;
}

// Paying in.

int CMarskSimulator::CashInStart(bool) {
  const std::lock_guard lock(state_);
  record_.cashIn.refused = 0;
  record_.cashIn.notes = {};
  return 0;
}

int CMarskSimulator::CashIn(NOTENUMBERLIST& newNotes, bool closeRequired) {
  const std::lock_guard link(link_);
  move("counting");
  const std::lock_guard lock(state_);
  newNotes = {};
  if (closeRequired) return 0;  // the close has counted
  const Fault next = fault(Movement::CashIn);
  if (!next.moves) return next.result;
  int room = static_cast<int>(host_.options.GetMaxAcceptCount()) - total(escrow_);
  for (auto& [id, count] : slot_) {
    const auto refused = refused_.find(id);
    const int good = id == 0 ? 0 : std::max(0, count - (refused == refused_.end() ? 0 : refused->second));
    const int accepted = std::min(good, room);
    room -= accepted, count -= accepted;
    record_.cashIn.refused += count;
    if (accepted == 0) continue;
    escrow_[id] += accepted;
    add(newNotes, id, accepted);
    add(record_.cashIn.notes, id, accepted);
  }
  std::erase_if(slot_, [](const auto& entry) { return entry.second == 0; });
  refused_.clear();
  return next.result;
}

int CMarskSimulator::CashInEnd() {
  const std::lock_guard link(link_);
  move("storing");
  const std::lock_guard lock(state_);
  if (total(escrow_) == 0) return xfs::kCimNoItems;
  const Fault next = fault(Movement::CashInEnd);
  if (!next.moves) return next.result;
  storeInRecyclers(std::exchange(escrow_, {}));
  updateUnitStatus();
  return next.result;
}

int CMarskSimulator::CashInRollBack() {
  const std::lock_guard link(link_);
  move("rollback");
  const std::lock_guard lock(state_);
  if (total(escrow_) == 0) return xfs::kCimNoItems;
  const Fault next = fault(Movement::RollBack);
  if (next.moves) pour(escrow_, slot_);
  return next.result;
}

bool CMarskSimulator::CashInSkewNote(int) {
  const std::lock_guard lock(state_);
  if (total(slot_) == 0) return false;
  return skewedLooks_ > 0 && skewedLooks_-- > 0;
}

bool CMarskSimulator::SetCashInStatus(CashInState status, int command) {
  const std::lock_guard lock(state_);
  if (setsCashInStatus(record_.cashIn.status, status, command, host_.options.GetIgnoreCashInActive()))
    record_.cashIn.status = status;
  return true;
}

void CMarskSimulator::GetAllNoteType(NoteTypes& types) { types = record_.noteTypes; }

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

namespace {

int notSupported(const char* name) {
  TraceNormal(kTag, "%s isn't supported", name);
  return xfs::kUnsupportedCommand;
}

}  // namespace

int CMarskSimulator::Count() { return notSupported("Count"); }
int CMarskSimulator::OpenSafeDoor() { return notSupported("OpenSafeDoor"); }
int CMarskSimulator::Calibrate(std::uint16_t) { return notSupported("Calibrate"); }
int CMarskSimulator::SetCashUnitInformation(Service, const LogicalUnits&, bool) {
  return notSupported("SetCashUnitInformation");
}
int CMarskSimulator::Reset(std::uint8_t, std::uint16_t, const RetractRequest&) { return notSupported("Reset"); }
int CMarskSimulator::TestCashUnit(const RetractRequest&, std::span<bool>, bool&) {
  return notSupported("TestCashUnit");
}
int CMarskSimulator::StartExchange(std::span<const std::uint16_t>) { return notSupported("StartExchange"); }
int CMarskSimulator::EndExchange(Service, const LogicalUnits&) { return notSupported("EndExchange"); }
int CMarskSimulator::SetAllNoteType(const NoteTypes&) { return notSupported("SetAllNoteType"); }
int CMarskSimulator::GetItemInfo(const ItemRequest&, std::uint16_t&, std::string&, P6Signature&) {
  return notSupported("GetItemInfo");
}
int CMarskSimulator::ConfigureCashInUnit(int, int, std::span<const std::uint16_t>) {
  return notSupported("ConfigureCashInUnit");
}
int CMarskSimulator::CreateP6Signature(P6Signature&) { return notSupported("CreateP6Signature"); }
int CMarskSimulator::Takeup(NoteCounts&, NoteCounts&, TakenNotes&, bool) { return notSupported("Takeup"); }
int CMarskSimulator::GetCashinfoTransinfo(const CashInfoTransQuery&, std::vector<CashInfoRow>&) {
  return notSupported("GetCashinfoTransinfo");
}
int CMarskSimulator::GetCashinfoSn(const CashInfoSnQuery&, std::vector<CashInfoRow>&) {
  return notSupported("GetCashinfoSn");
}
int CMarskSimulator::SetTransInfo(const TransactionInfo&) { return notSupported("SetTransInfo"); }
int CMarskSimulator::ExecuteAutoRecovery4CashIn() { return notSupported("ExecuteAutoRecovery4CashIn"); }
