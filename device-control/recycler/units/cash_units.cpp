#include "device-control/recycler/units/cash_units.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/recycler/units/unit_builder.h"
#include "device-control/support/vorn_trace.h"

CashUnits::CashUnits(CQelVornProperty& options, OperationRecord& record, const DeviceFacts& device,
                     const InfoFiles& files)
    : options_(options), record_(record), device_(device), files_(files), inoperable_(options) {}

void CashUnits::noteReport(const OperationReply& reply, CountKind kind) {
  constexpr Byte kInoperativeBit = 0x80;
  const auto record = record_.access();
  received_ = reply.unitStatus();
  auto accepted = received_;
  for (std::size_t i = 0; i < record->physicalUnits.size(); ++i) {
    const int status = i < kCassettes ? statusOfCassette(received_[i]) : statusOfOtherUnit(received_[i]);
    if (status != kUnitInoperative) continue;
    if (inoperable_.accept(*record, i, kind, accepted_[i] & kInoperativeBit)) {
      TraceAlways("CMarsk::UpdateCommonInfo", "Set INOP flag");
      record->physicalUnits[i].bINOP = 1;
      record->physicalUnits[i].usInopMark = 1;
    } else {
      accepted[i] &= static_cast<Byte>(~kInoperativeBit);
    }
  }
  accepted_ = accepted;
  told_ = true;
}

void CashUnits::book(const OperationReply& reply, const Change& more) {
  const auto record = record_.access();
  auto& units = record->physicalUnits;
  std::array<std::int64_t, kUnits> before;
  for (std::size_t i = 0; i < kUnits; ++i) before[i] = units[i].ulCount;
  bookCounts(*record, reply, countOptions(options_));
  inoperable_.clearWorking(units, before, received_);
  if (more) more(*record);
  mapUnits(*record);
  TraceCdmCashUnitInfo("CMarsk::UpdateCashUnitCount", "## PCUInfo", units);
  record.commit();
}

void CashUnits::updateStatus(const SensorRecord& sensors) {
  const auto record = record_.access();
  const auto statuses = [&] {
    std::array<int, kUnits> all;
    for (std::size_t i = 0; i < kUnits; ++i) all[i] = record->physicalUnits[i].usPStatus;
    return all;
  };
  const auto before = statuses();
  ::updateStatus(record->physicalUnits, sensors, told_ ? std::optional(accepted_) : std::nullopt, maxima_,
                 statusOptions(options_));
  if (statuses() != before) record.commit();
}

void CashUnits::releaseManipulated() {
  const auto record = record_.access();
  auto& units = record->physicalUnits;
  for (std::size_t i = 0; i < units.size(); ++i) {
    if (units[i].usPStatus > kUnitEmpty || units[i].bManipulated == 0) continue;
    TraceInformation("CMarsk::_Ready", "## m_PCUInfo.PCU[%d].bManipulated [1] -> [0]", i);
    units[i].bManipulated = 0;
  }
}

void CashUnits::mapUnits(OPERATIONINFO& record) const {
  if (record.physicalUnits.size() != kUnits) return;
  const auto options = mappingOptions(options_, device_);
  ::mapUnits(Service::Cim, record.physicalUnits, record.noteTypes, options, record.cimUnits);
  ::mapUnits(Service::Cdm, record.physicalUnits, record.noteTypes, options, record.cdmUnits);
}

OPERATIONINFO CashUnits::mappedRecord() const {
  const auto record = record_.access();
  mapUnits(*record);
  return *record;
}

void CashUnits::setRetractArea(std::uint32_t area) {
  const auto record = record_.access();
  inoperable_.setRetractArea(area);
}

void CashUnits::build(OPERATIONINFO& record, const SystemReply& system, std::size_t currencies) {
  UnitBuilder(options_, device_, record.noteTypes, currencies).build(record.physicalUnits, system);
  record.recycleMode = options_.GetRecycleMode();
  record.unitMapping = options_.GetConvPCU2LCU();
  record.p6Control = options_.GetP6Control();
  record.currencies = currencies;
  record.serviceVersion = options_.GetServiceVersion() & 0xFF;
  finishTable(record, system.sensors);
}

void CashUnits::refresh(OPERATIONINFO& record, const SystemReply& system, std::size_t currencies) {
  const auto before = record.physicalUnits;
  const auto changed =
      UnitBuilder(options_, device_, record.noteTypes, currencies).refresh(record.physicalUnits, system);
  if (!changed.empty() && options_.IsEnableChangeCashUnitInfo()) {
    const auto totals = files_.totals();
    for (const auto place : changed) {
      auto& unit = record.physicalUnits[place];
      for (std::size_t i = 0; i < kCassettes; ++i) {
        if (before[i].serialNumber != unit.serialNumber) continue;
        unit.ulMaximum = before[i].ulMaximum;
        unit.ulInitialCount = before[i].ulInitialCount;
        unit.ulMinimum = before[i].ulMinimum;
        unit.usInopMark = before[i].usInopMark;
        files_.restore(place, totals.picked[i], totals.presented[i]);
        break;
      }
    }
  }
  finishTable(record, system.sensors);
}

void CashUnits::finishTable(OPERATIONINFO& record, const SensorRecord& sensors) {
  maxima_ = UnitBuilder::maxima(options_);
  ::updateStatus(record.physicalUnits, sensors, told_ ? std::optional(accepted_) : std::nullopt, maxima_,
                 statusOptions(options_));
  mapUnits(record);
  constexpr std::string_view kTag = "CMarsk::UpdateCashUnitInfo";
  TraceCdmCashUnitInfo(kTag, "## PCUInfo", record.physicalUnits);
  TraceCimCashInfo(kTag, "## CIM CUInfo:", record.cimUnits);
  TraceCimCashInfo(kTag, "## CDM CUInfo:", record.cdmUnits);
}
