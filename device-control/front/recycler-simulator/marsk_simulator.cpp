#include "device-control/front/recycler-simulator/marsk_simulator.h"

#include <algorithm>
#include <stdexcept>
#include <thread>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/booking/count_setting.h"
#include "device-control/recycler/operations/capabilities.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/recycler/units/unit_builder.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/settings.h"
#include "platform/text.h"

namespace {

constexpr auto kTag = "CMarskSimulator";
constexpr std::string_view kCurrency = "CNY";

std::string keyOf(const std::string& below) { return std::string(keys::kVorn) + "\\SIMULATOR\\" + below; }
std::string cassetteName(std::size_t place) { return formatted("Cassette%c", 'A' + static_cast<int>(place)); }

std::string text(const std::string& below, const std::string& name, std::string_view otherwise) {
  return Settings::ofInstallation().text(keyOf(below), name).value_or(std::string(otherwise));
}

std::uint32_t setting(const std::string& below, const std::string& name, std::uint32_t otherwise) {
  return Settings::ofInstallation().number(keyOf(below), name).value_or(otherwise);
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

CMarskSimulator::CMarskSimulator(Host& host, Setup setup)
    : host_(host),
      setup_(std::move(setup)),
      file_(host.options.GetConfigDir()),
      record_(openRecord()),
      locks_(host.options.IsUseAppLock()) {
  DeviceFacts::Facts facts;
  facts.mainVersion = "D011112";
  facts_.set(facts);
  if (host.options.GetConvPCU2LCU() & 0xC0) TraceAlways(kTag, ">>> Not Available UTC Mode");
  loadRecord();
  locks_.load(record_);
  readUnitKeys();
  updateUnitStatus();
  mapAnew();
  settle();
}

CMarskSimulator::~CMarskSimulator() = default;

OPERATIONINFO& CMarskSimulator::openRecord() {
  const auto bytes = file_.Open("VornOPERATIONINFOSIM", sizeof(OPERATIONINFO), 0);
  if (!bytes.empty()) return *reinterpret_cast<OPERATIONINFO*>(bytes.data());
  memory_ = std::make_unique<OPERATIONINFO>();
  return *memory_;
}

void CMarskSimulator::loadRecord() {
  constexpr std::string_view kMagic = "SMarsk";
  if (record_.size != sizeof record_ || record_.magic != kMagic) {
    TraceAlways(kTag, "New operation infomation created");
    record_ = {};
    record_.size = sizeof record_;
    record_.magic = kMagic;
    record_.created = SystemTime::now();
    record_.presentState = kPresentUnknown;
    record_.cashIn.status = kCashInUnknown;
    buildUnits();
  }
  for (const auto& [name, time] :
       {std::pair("CreateDate", record_.created), std::pair("LastAccessDate", record_.lastAccess)})
    TraceAlways(kTag, "#%s:%04hu%02hu%02hu%02hu%02hu%02hu", name, time.year, time.month, time.day, time.hour,
                time.minute, time.second);
  record_.lastAccess = SystemTime::now();
  record_.abnormalMode = 0;
  record_.deviceType = setup_.cashInLimit ? kHasCashInLimit : 0;
  if (record_.cashIn.status == kCashInActive) record_.cashIn.status = kCashInUnknown;
}

void CMarskSimulator::buildUnits() {
  std::vector<int> noteIds;  // of each cassette
  for (const auto& cassette : setup_.cassettes) {
    const Currency currency(text(cassetteName(noteIds.size()), "Currency", kCurrency));
    const auto known = std::ranges::find_if(record_.noteTypes, [&](const NOTETYPEINFO& type) {
      return type.ulValues == cassette.value && type.currency == currency;
    });
    const auto id = static_cast<Byte>(known - record_.noteTypes.begin() + 1);
    noteIds.push_back(id);
    if (known != record_.noteTypes.end()) continue;
    NOTETYPEINFO type;
    type.usNoteID = id;
    type.currency = currency;
    type.ulValues = cassette.value;
    type.configured = 1;
    type.device.code = NoteCode({1, id, 1});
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
    unit.szPositionName = cassetteName(i);
    unit.szUnitID = "_____";
    if (i >= setup_.cassettes.size()) continue;
    const auto& cassette = setup_.cassettes[i];
    unit.fwType = cassette.forAllNotes ? kTakesCashIn : kRecycles;
    unit.fwItemType = cassette.forAllNotes ? kAllNotes : kOwnNotes;
    unit.ulValues = cassette.forAllNotes ? 0 : cassette.value;
    unit.ulCount = unit.ulInitialCount = cassette.notes;
    for (const auto& type : record_.noteTypes)
      if (type.usNoteID == noteIds[i] || cassette.forAllNotes)
        unit.noteNumbers.append({type.usNoteID, type.usNoteID == noteIds[i] ? cassette.notes : 0, 0});
  }
}

// A cassette with another note set is another cassette: the notes in it are of that set.
void CMarskSimulator::readUnitKeys() {
  for (auto& unit : record_.physicalUnits) {
    const std::string position(unit.szPositionName.view());
    unit.szUnitID = text(position, "UnitID", unit.szUnitID);
    unit.serialNumber = text(position, "SerialNum", unit.serialNumber);
    if (!(unit.fwType & kDispenses)) continue;
    const Currency currency(text(position, "Currency", kCurrency));
    TraceNormal(kTag, "CurrencyID: %s", currency.view());
    const auto ids = notesBySwitches(record_.noteTypes, unit.szUnitID, currency);
    if (ids.empty()) TraceNormal(kTag, "--> usNoteNumbers is zero");
    if (ids.empty() || unit.noteNumbers[0].usNoteID == ids[0]) continue;
    unit.ulValues = commonValue(record_.noteTypes, ids);
    unit.noteNumbers = {};
    for (const int id : ids) unit.noteNumbers.append({id, id == ids[0] ? counted(unit.ulCount) : 0, 0});
  }
}

void CMarskSimulator::mapAnew() {
  record_.cdmUnits = record_.cimUnits = {};
  mapUnits();
  locks_.restore(record_);
}

void CMarskSimulator::settle() {
  updateUnitStatus();
  file_.Flush(0);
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
    const bool cassette = (unit.fwType & kRecycles) != 0;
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
  NoteTypes types;
  GetAllNoteType(types);
  Notes notes;
  for (const auto& type : types)
    if (type.usNoteID != 0)
      notes[type.usNoteID] = static_cast<int>(setting("CashIn", std::to_string(int{type.usNoteID}), 1));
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
  for (auto& unit : record_.physicalUnits) unit.bINOP = 0;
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
  return {notesInUnits(), escrow_, slot_, customer_, shutterOpen_, operator_};
}

CMarskSimulator::Notes CMarskSimulator::notesInUnits() const {
  Notes notes;
  for (const auto& unit : record_.physicalUnits)
    for (const auto& note : unit.noteNumbers) notes[note.usNoteID] += counted(note.ulCount);
  return notes;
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
  if (memory_) {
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
  if (setup_.safeDoor) status.safeDoor = safeDoorOpen_ ? kSafeDoorIsOpen : kSafeDoorIsClosed;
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
  capabilities.safeDoor = setup_.safeDoor;
}

void CMarskSimulator::GetOperationInfo(OPERATIONINFO& record) {
  const std::lock_guard lock(state_);
  mapUnits();
  record = record_;
}

int CMarskSimulator::GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) {
  if (!host_.options.IsEnableChangeCashUnitInfo()) return 0;  // a unit that has come back waits for an exchange
  {
    const std::lock_guard lock(state_);
    bool back = false;
    for (auto& unit : record_.physicalUnits)
      if (unit.usPStatus == kUnitManipulated) back = true, unit.bManipulated = 0;
    if (!back || status.devicePosition != kInPosition) return 0;
    updateUnitStatus();
    mapAnew();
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
  delivered = {.currency = Currency(kCurrency)};
  laterBundle_.reset();
  if (!next.moves) return next.result;
  bool isShort = false;
  std::array<int, kCassettes> byCassette{};
  for (std::size_t i = 0; i < record_.cdmUnits.units.size(); ++i) {
    int left = static_cast<int>(requested[i]);
    for (const auto& physical : record_.cdmUnits.units[i].physicalUnits) {
      const auto place = unitAtPosition(record_.physicalUnits, physical.szPositionName);
      if (left == 0 || !place || *place >= kCassettes) continue;
      const int given = give(record_.physicalUnits[*place], *place, left);
      delivered.currency = record_.cdmUnits.units[i].szCurrencyID.view();
      left -= given, byCassette[*place] += given;
      delivered.counts[i] += static_cast<std::uint32_t>(given);
      delivered.amount += static_cast<std::uint64_t>(given * physical.ulValues);
    }
    isShort = isShort || left != 0;
  }
  const int result = next.result == 0 && isShort ? xfs::kCashUnitError : next.result;
  if (continuation) {
    laterBundle_ = delivered;
    isLaterBundleBooked_ = false;
  } else {
    record_.presented = {};
    bookPresented(delivered, 1);
  }
  settle();
  const auto& notes = byCassette;
  Qel_SetRegStringValue(keys::kVorn, "LastDispNotes",
                        formatted("%d,%d,%d,%d,%d", notes[0], notes[1], notes[2], notes[3], notes[4]));
  return result;
}

void CMarskSimulator::bookLaterBundle(bool presented) {
  if (laterBundle_ && std::exchange(isLaterBundleBooked_, presented) != presented)
    bookPresented(*laterBundle_, presented ? 1 : -1);
}

void CMarskSimulator::bookPresented(const Delivered& delivered, int sign) {
  auto& presented = record_.presented;
  presented.currency = delivered.currency;
  presented.amount += sign * static_cast<std::int64_t>(delivered.amount);
  presented.counts.count = record_.cdmUnits.units.size();
  for (std::size_t i = 0; i < presented.counts.size(); ++i)
    presented.counts[i] += sign * std::int64_t{delivered.counts[i]};
}

int CMarskSimulator::Present() {
  const std::lock_guard link(link_);
  move("presenting");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Present);
  bookLaterBundle(next.moves);
  if (!next.moves) return next.result;
  laterBundle_.reset();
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
  for (auto& unit : std::span(record_.physicalUnits.rows).first(kCassettes))
    for (const auto& kind : unit.noteNumbers)
      if (const auto note = notes.extract(kind.usNoteID)) store(unit, {{note.key(), note.mapped()}});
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
  laterBundle_.reset();
  settle();
  return next.result;
}

int CMarskSimulator::Retract(const RetractRequest& request) {
  const std::lock_guard link(link_);
  move("retracting");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Retract);
  if (!next.moves) return next.result;
  takeBack(request.area);
  return next.result;
}

void CMarskSimulator::takeBack(std::uint16_t area) {
  pour(slot_, escrow_);
  notPresented_ = {};
  laterBundle_.reset();
  if (area == kToCassette)
    storeInRecyclers(std::exchange(escrow_, {}));
  else if (area != kToEscrow)
    store(record_.physicalUnits[area == kToRejectUnit ? kRejectUnit : kRetractUnit], std::exchange(escrow_, {}));
  else if (host_.options.IsRetractToCSM())
    pour(escrow_, slot_);  // the escrow is only their way back
  settle();
}

int CMarskSimulator::Reset(std::uint8_t, std::uint16_t targetUnit, const RetractRequest& request) {
  const std::lock_guard link(link_);
  move("initializing");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Reset);
  if (!next.moves) return next.result;
  shutterOpen_ = false;
  if (targetUnit != 0)
    takeBack(request.area);
  else
    pour(escrow_, slot_);
  if (next.result != 0) return next.result;
  statusFlags_ = 0;
  host_.errors.report(xfs::kCdmStatus, kNoError, "System OK!");
  return 0;
}

int CMarskSimulator::ExecuteAutoRecovery4CashIn() { return Reset(0, 0, {}); }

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
    const bool isOn = std::ranges::any_of(
        record_.noteTypes, [id = id](const auto& type) { return type.usNoteID == id && type.configured; });
    const int good = id == 0 || !isOn ? 0 : std::max(0, count - (refused == refused_.end() ? 0 : refused->second));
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
  settle();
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

void CMarskSimulator::GetAllNoteType(NoteTypes& types) {
  const std::lock_guard lock(state_);
  types = record_.noteTypes;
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

int CMarskSimulator::SetAllNoteType(const NoteTypes& types) {
  const std::lock_guard lock(state_);
  for (std::size_t i = 0; i < record_.noteTypes.size(); ++i) record_.noteTypes[i].configured = types[i].configured;
  settle();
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
  mapAnew();
  settle();
  return 0;
}

bool CMarskSimulator::SetCashInLimit(int type, const Currency& currency, std::uint32_t value) {
  const std::lock_guard lock(state_);
  return limitOf(type, currency, value, record_.noteTypes).mode != CashInLimit::kNone;
}

// The note comes back into the slot. Notes of one kind have one signature.
int CMarskSimulator::CreateP6Signature(P6Signature& signature) {
  constexpr std::size_t kBytes = 121'700;
  const std::lock_guard link(link_);
  move("counting");
  const std::lock_guard lock(state_);
  signature = {};
  if (slot_.empty() || slot_.begin()->first == 0) return 0;
  signature = {static_cast<std::uint16_t>(slot_.begin()->first), 1, std::vector<Byte>(kBytes)};
  for (std::size_t i = 0; i < kBytes; ++i) signature.data[i] = static_cast<Byte>(i * signature.noteId);
  return total(slot_) == 1 ? 0 : xfs::kCimTooManyItems;
}

// The operator.

int CMarskSimulator::SetCashUnitInformation(Service service, const LogicalUnits& units, bool exchange) {
  if (!countsFit(units, false)) return xfs::kInvalidData;
  const std::lock_guard link(link_);
  move(exchange ? "exchaning" : "setting count");
  const std::lock_guard lock(state_);
  const auto before = notesInUnits();
  if (exchange) readUnitKeys();
  const SettingOptions options{
      .service = service, .exchange = exchange, .countsOperations = host_.options.GetNumberOfRetractOperations() != 0};
  ApplyLCUToPCU(planSetting(units, record_, options), record_);
  bookOperator(before);
  shutterOpen_ = false;
  if (exchange) {
    for (auto& unit : record_.physicalUnits)
      if (unit.usPStatus == kUnitManipulated) clearMarks(unit);
    updateUnitStatus();
    mapAnew();
  }
  locks_.set(service, units, record_);
  settle();
  return 0;
}

void CMarskSimulator::bookOperator(const Notes& unitsBefore) {
  for (const auto& [id, count] : unitsBefore) operator_[id] += count;
  for (const auto& [id, count] : notesInUnits()) operator_[id] -= count;
}

bool CMarskSimulator::UpdateCashUnitChangeMask(Service service, const LogicalUnits& units) {
  const std::lock_guard lock(state_);
  const int before = lockedBits(record_);
  locks_.set(service, units, record_);
  settle();
  return lockedBits(record_) != before;
}

int CMarskSimulator::EndExchange(Service service, const LogicalUnits& units) {
  return SetCashUnitInformation(service, units, true);
}

int CMarskSimulator::Calibrate(std::uint16_t) { return ReadyDirect(0); }

int CMarskSimulator::TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed) {
  const std::lock_guard link(link_);
  move("testing");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::Test);
  if (!next.moves) return next.result;
  auto flag = tested.begin();
  for (const auto& logical : record_.cdmUnits.units) {
    for (const auto& copy : logical.physicalUnits) {
      if (flag == tested.end()) break;
      bool& done = *flag++;
      const auto place = *unitAtPosition(record_.physicalUnits, copy.szPositionName);
      auto& unit = record_.physicalUnits[place];
      if (done || !(unit.fwType & kDispenses)) continue;
      const bool tries = !logical.bAppLock && unit.usPStatus < kUnitEmpty;
      completed = completed || tries;
      done = !tries || give(unit, place, 1) == 0;
    }
  }
  if (!completed) return xfs::kNotDispensable;
  takeBack(request.area);
  return next.result;
}

int CMarskSimulator::Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool) {
  const std::lock_guard link(link_);
  move("taking up");
  const std::lock_guard lock(state_);
  const Fault next = fault(Movement::TakeUp);
  if (!next.moves) return next.result;
  const auto before = taken;
  for (std::size_t i = 0; i < record_.cimUnits.units.size(); ++i) {
    for (const auto place : cassettesOf(record_.cimUnits.units[i], record_.physicalUnits)) {
      auto& cassette = record_.physicalUnits[place];
      if (cassette.usPStatus > kUnitEmpty) continue;
      for (auto& kind : cassette.noteNumbers) {
        const auto given = std::min(requested[i], static_cast<std::uint32_t>(kind.ulCount));
        if (given == 0) continue;
        kind.ulCount -= given;
        cassette.ulCount -= given;
        requested[i] -= given;
        taken[i] += given;
        slot_[kind.usNoteID] += static_cast<int>(given);
        notes.notes.add(kind.usNoteID, given);
      }
    }
  }
  settle();
  return taken == before ? xfs::kNotDispensable : next.result;
}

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
