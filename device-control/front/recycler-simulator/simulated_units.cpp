#include "device-control/front/recycler-simulator/simulated_units.h"

#include <algorithm>

#include "device-control/config/unit_mapping.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/recycler/units/unit_table.h"
#include "device-control/support/keys.h"
#include "device-control/support/vorn_trace.h"
#include "platform/settings.h"
#include "platform/text.h"

namespace {

constexpr auto kTag = "CMarskSimulator";

std::string keyOf(const std::string& below) { return std::string(keys::kVorn) + "\\SIMULATOR\\" + below; }
std::string cassetteName(std::size_t place) { return formatted("Cassette%c", 'A' + static_cast<int>(place)); }

std::string text(const std::string& below, const std::string& name, std::string_view otherwise) {
  return Settings::ofInstallation().text(keyOf(below), name).value_or(std::string(otherwise));
}

}  // namespace

std::uint32_t simulatorSetting(const std::string& below, const std::string& name, std::uint32_t otherwise) {
  return Settings::ofInstallation().number(keyOf(below), name).value_or(otherwise);
}

int totalOf(const SimulatedUnits::Notes& notes) {
  int sum = 0;
  for (const auto& [id, count] : notes) sum += count;
  return sum;
}

void pour(SimulatedUnits::Notes& from, SimulatedUnits::Notes& to) {
  for (const auto& [id, count] : from) to[id] += count;
  from.clear();
}

SimulatedUnits::SimulatedUnits(const CQelVornProperty& options, const std::vector<Cassette>& cassettes)
    : options_(options), file_(options.GetConfigDir()), record_(openRecord()), locks_(options.IsUseAppLock()) {
  DeviceFacts::Facts facts;
  facts.mainVersion = "D011112";
  device_.set(facts);
  if (options.GetConvPCU2LCU() & (unit_mapping::kRejectAsRetract | unit_mapping::kSharedRetract))
    TraceAlways(kTag, ">>> Not Available UTC Mode");
  constexpr std::string_view kMagic = "SMarsk";
  if (record_.size != sizeof record_ || record_.magic != kMagic) {
    TraceAlways(kTag, "New operation infomation created");
    record_ = {};
    record_.size = sizeof record_;
    record_.magic = kMagic;
    record_.created = SystemTime::now();
    record_.presentState = kPresentUnknown;
    record_.cashIn.status = kCashInUnknown;
    create(cassettes);
  }
  for (const auto& [name, time] :
       {std::pair("CreateDate", record_.created), std::pair("LastAccessDate", record_.lastAccess)})
    TraceAlways(kTag, "#%s:%04hu%02hu%02hu%02hu%02hu%02hu", name, time.year, time.month, time.day, time.hour,
                time.minute, time.second);
  record_.lastAccess = SystemTime::now();
  locks_.load(record_);
  readSettings();
  mapAnew();
}

OPERATIONINFO& SimulatedUnits::openRecord() {
  const auto bytes = file_.Open("VornOPERATIONINFOSIM", sizeof(OPERATIONINFO), 0);
  if (!bytes.empty()) return *reinterpret_cast<OPERATIONINFO*>(bytes.data());
  memory_ = std::make_unique<OPERATIONINFO>();
  return *memory_;
}

// Gives the note ID of each cassette.
std::vector<int> SimulatedUnits::createNoteTypes(const std::vector<Cassette>& cassettes) {
  auto& types = record_.noteTypes;
  std::vector<int> noteIds;
  for (const auto& cassette : cassettes) {
    const Currency currency(text(cassetteName(noteIds.size()), "Currency", kCurrency));
    const auto known = std::ranges::find_if(
        types, [&](const NOTETYPEINFO& type) { return type.ulValues == cassette.value && type.currency == currency; });
    const auto id = static_cast<Byte>(known - types.begin() + 1);
    noteIds.push_back(id);
    if (known != types.end()) continue;
    NOTETYPEINFO type;
    type.usNoteID = id;
    type.currency = currency;
    type.ulValues = cassette.value;
    type.configured = 1;
    type.device.code = NoteCode({1, id, 1});
    types.append(type);
  }
  types.append({});  // notes of no known type
  return noteIds;
}

void SimulatedUnits::create(const std::vector<Cassette>& cassettes) {
  const auto noteIds = createNoteTypes(cassettes);
  auto& units = record_.physicalUnits;
  units.count = kUnits;
  for (std::size_t i = 0; i < kCassettes; ++i) {
    PCUINFO& unit = units[i];
    unit.szPositionName = cassetteName(i);
    unit.szUnitID = "_____";
    if (i >= cassettes.size()) continue;
    const auto& cassette = cassettes[i];
    unit.fwType = cassette.forAllNotes ? kTakesCashIn : kRecycles;
    unit.fwItemType = cassette.forAllNotes ? kAllNotes : kOwnNotes;
    unit.ulValues = cassette.forAllNotes ? 0 : cassette.value;
    unit.ulCount = unit.ulInitialCount = cassette.notes;
    for (const auto& type : record_.noteTypes)
      if (type.usNoteID == noteIds[i] || cassette.forAllNotes)
        unit.noteNumbers.append({type.usNoteID, type.usNoteID == noteIds[i] ? cassette.notes : 0, 0});
  }

  constexpr struct {
    std::size_t place;
    const char *name, *id;
    int type;
  } kOthers[] = {{kRejectUnit, "RejectCassette", "RJCST", kTakesRejects},
                 {kRetractUnit, "RetractCassette", "RTCST", kTakesRetracts},
                 {kForgeryUnit, "ForgeryCassette", "P6CST", kTakesCashIn}};
  for (const auto& [place, name, id, type] : kOthers) {
    PCUINFO& unit = units[place];
    unit.szPositionName = name;
    unit.szUnitID = id;
    unit.fwType = type;
    unit.fwItemType = kAllNotes;
    for (const auto& each : record_.noteTypes) unit.noteNumbers.append({each.usNoteID, 0, 0});
  }
}

// A cassette with another note set is another cassette: the notes in it are of that set.
void SimulatedUnits::readSettings() {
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

void SimulatedUnits::updateStatus() {
  for (auto& unit : record_.physicalUnits) {
    const bool missing = simulatorSetting(std::string(unit.szPositionName.view()), "dwMissing", 0) != 0;
    if (missing) OutOfService::pulled(unit);
    const auto reason = OutOfService().statusOf(unit);
    const auto count = unit.ulCount;
    const bool cassette = (unit.fwType & kRecycles) != 0;
    unit.usPStatus = missing                           ? kUnitMissing
                     : reason                          ? *reason
                     : unit.fwType == kNotFitted       ? kUnitNoValue
                     : count <= 0                      ? kUnitEmpty
                     : count > (cassette ? 3000 : 200) ? kUnitFull
                     : cassette && count > 2500        ? kUnitHigh
                     : cassette && count < 500         ? kUnitLow
                                                       : kUnitOk;
  }
}

void SimulatedUnits::map() {
  record_.unitMapping = options_.GetConvPCU2LCU();
  record_.p6Control = options_.GetP6Control();
  const auto options = mappingOptions(options_, device_, record_);
  mapUnits(Service::Cim, record_.physicalUnits, record_.noteTypes, options, record_.cimUnits);
  mapUnits(Service::Cdm, record_.physicalUnits, record_.noteTypes, options, record_.cdmUnits);
}

void SimulatedUnits::mapAnew() {
  updateStatus();
  record_.cdmUnits = record_.cimUnits = {};
  map();
  locks_.restore(record_);
}

void SimulatedUnits::lock(Service service, const LogicalUnits& request) { locks_.set(service, request, record_); }

void SimulatedUnits::settle() {
  updateStatus();
  file_.Flush(0);
}

SimulatedUnits::Notes SimulatedUnits::notes() const {
  Notes notes;
  for (const auto& unit : record_.physicalUnits)
    for (const auto& note : unit.noteNumbers) notes[note.usNoteID] += counted(note.ulCount);
  return notes;
}

void SimulatedUnits::store(std::size_t place, const Notes& notes) {
  const int count = totalOf(notes);
  if (count == 0) return;
  PCUINFO& unit = record_.physicalUnits[place];
  for (const auto& [id, number] : notes) unit.noteNumbers.add(id, number, kGenuine);
  unit.ulCashInCount += count;
  unit.ulInterCashInCount += count;
  const bool countsOperations = unit.fwType == kTakesRetracts && options_.GetNumberOfRetractOperations() != 0;
  unit.ulCount += countsOperations ? 1 : count;
}

void SimulatedUnits::storeInRecyclers(Notes notes) {
  for (std::size_t place = 0; place < kCassettes; ++place)
    for (const auto& kind : record_.physicalUnits[place].noteNumbers)
      if (const auto note = notes.extract(kind.usNoteID)) store(place, {{note.key(), note.mapped()}});
  store(kRejectUnit, notes);
}
