#include "device-control/recycler/record/operation_record.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kName = "VornOPERATIONINFO", kMagic = "GMarsk", kTag = "CMarsk::_LoadOperationInfo";

// The record of earlier versions: the same header, smaller tables, nothing behind them.
struct OldUnit {
  Text<32> szPositionName;
  Text<6> szUnitID;
  Bytes<4> unused38;
  U16 ulCount;  // signed
  Bytes<2> unused44;
  U32 ulMaximum;
  U16 usPStatus;
  U32 bHardwareSensors, ulInitialCount, ulDispensedCount, ulPresentedCount, ulRetractedCount, ulRejectCount, ulValues;
  Table<NoteNumber, 60> noteNumbers;
  U32 fwType, fwItemType, ulMinimum, bManipulated, bINOP, bNotConfiged;
  Text<6> CstType;
  Text<10> serialNumber;
  U16 usInopMark;
  U32 ulInterCashInCount;
};
struct OldRecord {
  U32 size;
  Text<6> magic;
  Bytes<32> times;
  Bytes<43> header;  // from the recycle mode to the present currency
  Bytes<738> unused85;
  Table<OldUnit, kUnits> physicalUnits;
  Bytes<87176> unused5689;
  Table<NOTETYPEINFO, 60> noteTypes;
};
static_assert(sizeof(OldUnit) == 608 && sizeof(OldRecord) == 95207);
static_assert(offsetof(OldRecord, physicalUnits) == 823 && offsetof(OldRecord, noteTypes) == 92865);

template <class Row, std::size_t room, std::size_t oldRoom>
void carryOver(Table<Row, room>& to, const Table<Row, oldRoom>& from) {
  for (const auto& row : from) to.append(row);
}

PCUINFO renewed(const OldUnit& old) {
  PCUINFO unit;
  unit.szPositionName = old.szPositionName;
  unit.szUnitID = old.szUnitID;
  unit.ulCount = static_cast<std::int16_t>(old.ulCount);
  unit.ulMaximum = old.ulMaximum;
  unit.usPStatus = old.usPStatus;
  unit.bHardwareSensors = old.bHardwareSensors;
  unit.ulInitialCount = old.ulInitialCount;
  unit.ulDispensedCount = old.ulDispensedCount;
  unit.ulPresentedCount = old.ulPresentedCount;
  unit.ulRetractedCount = old.ulRetractedCount;
  unit.ulRejectCount = old.ulRejectCount;
  unit.ulValues = old.ulValues;
  carryOver(unit.noteNumbers, old.noteNumbers);
  unit.fwType = old.fwType;
  unit.fwItemType = old.fwItemType;
  unit.ulMinimum = old.ulMinimum;
  unit.bManipulated = old.bManipulated;
  unit.bINOP = old.bINOP;
  unit.bNotConfiged = old.bNotConfiged;
  unit.CstType = old.CstType;
  unit.serialNumber = old.serialNumber;
  unit.usInopMark = old.usInopMark;
  unit.ulInterCashInCount = old.ulInterCashInCount;
  return unit;
}

void create(OPERATIONINFO& record) {
  record = {};
  record.size = sizeof record;
  record.magic = kMagic;
  record.created = SystemTime::now();
  record.cashIn.status = kCashInUnknown;
  record.presentState = kPresentUnknown;
  TraceAlways(kTag, "#size:%d", sizeof record);
}

void migrate(OPERATIONINFO& record) {
  TraceAlways(kTag, "## Match the back up file!!");
  const auto old = std::make_unique<OldRecord>();
  std::copy_n(bytesOf(record).begin(), sizeof *old, reinterpret_cast<Byte*>(old.get()));
  create(record);
  std::copy(old->header.begin(), old->header.end(), reinterpret_cast<Byte*>(&record.recycleMode));
  for (const auto& unit : old->physicalUnits) record.physicalUnits.append(renewed(unit));
  carryOver(record.noteTypes, old->noteTypes);
  TraceCdmCashUnitInfo(kTag, "## PCUInfo", record.physicalUnits);
}

// Whoever wrote the file: no count reaches beyond its room from here on.
void clampCounts(OPERATIONINFO& record) {
  const auto clamp = [](auto& table) { table.count = table.size(); };
  const auto clampUnits = [&](PhysicalUnits& units) {
    clamp(units);
    for (auto& unit : units.rows) clamp(unit.noteNumbers);
  };
  clamp(record.presented.counts);
  clamp(record.cashIn.notes);
  clamp(record.noteTypes);
  clampUnits(record.physicalUnits);
  for (auto* logical : {&record.cdmUnits, &record.cimUnits}) {
    clamp(logical->units);
    for (auto& unit : logical->units.rows) {
      clamp(unit.noteNumbers);
      clampUnits(unit.physicalUnits);
    }
  }
}

void traceDate(std::string_view name, const SystemTime& time) {
  TraceAlways(kTag, "#%s:%04hu%02hu%02hu%02hu%02hu%02hu", name, time.year, time.month, time.day, time.hour, time.minute,
              time.second);
}

std::uintmax_t lengthOf(const std::filesystem::path& file) {
  std::error_code missing;
  const auto length = std::filesystem::file_size(file, missing);
  return missing ? 0 : length;
}

}  // namespace

OperationRecord::OperationRecord(const std::filesystem::path& folder)
    : lengthFound_(lengthOf(folder / (std::string(kName) + ".dat"))), file_(folder) {
  const auto bytes = file_.Open(kName, sizeof(OPERATIONINFO), 0,
                                [](Byte* record) { create(*reinterpret_cast<OPERATIONINFO*>(record)); });
  if (bytes.empty()) memory_ = std::make_unique<OPERATIONINFO>();
  record_ = memory_ ? memory_.get() : reinterpret_cast<OPERATIONINFO*>(bytes.data());
  // When the service ends before any program has opened it, the next start finds a file of full length. Only what it
  // says itself can tell then that it had been cut off. 0 is a new record, or an empty file, which has no magic anyway.
  if (lengthFound_ > 0 && record_->size > static_cast<std::int64_t>(lengthFound_)) record_->magic = Text<6>();
}

OperationRecord::Load OperationRecord::load() {
  if (memory_) {
    TraceError(kTag, "Failed to load operation infomation.");
    return Load::kUnavailable;
  }
  const auto record = access();
  auto result = Load::kKept;
  const bool ours = record->magic == kMagic, ofThisForm = ours && record->size == sizeof(OPERATIONINFO);
  if (ofThisForm && !record->isNew()) {
    traceDate("CreateDate", record->created);
    traceDate("LastAccessDate", record->lastAccess);
    if (record->cashIn.status == kCashInActive) record->cashIn.status = kCashInUnknown;  // it was interrupted
  } else if (ours && record->size == sizeof(OldRecord)) {
    migrate(*record);
  } else {
    result = ofThisForm ? Load::kNew : Load::kDamaged;
    if (result == Load::kDamaged)
      TraceError(kTag, "The operation record is damaged (%d bytes, size field %d). Its tables are built anew.",
                 lengthFound_, record->size);
    TraceAlways(kTag, "New operation infomation created");
    create(*record);
  }
  if (result != Load::kNew) record->lastAccess = SystemTime::now();

  clampCounts(*record);
  record.commit();
  return result;
}
