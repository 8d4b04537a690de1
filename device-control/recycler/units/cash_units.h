// The physical units with all that the device says about them: its reports, its counts, its sensors.
//
// Each call takes the record lock for itself and commits what it has changed.
#pragma once

#include <atomic>
#include <functional>

#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/record/info_files.h"
#include "device-control/recycler/record/operation_record.h"
#include "device-control/recycler/units/inoperable_counts.h"

class CashUnits {
 public:
  CashUnits(CQelVornProperty& options, OperationRecord& record, const DeviceFacts& device, const InfoFiles& files);

  // The device has told its units in this run of the process; before that the record shows old ones.
  bool areTold() const { return told_; }

  // First for each operation reply: marks units that have reported themselves inoperative often enough.
  void noteReport(const OperationReply& reply, CountKind kind);
  // Then for those that move notes. `more` changes the record in the same commit.
  using Change = std::function<void(OPERATIONINFO&)>;
  void book(const OperationReply& reply, const Change& more = {});
  void updateStatus(const SensorRecord& sensors);
  // A usable unit stops counting as manipulated.
  void releaseManipulated();

  // With the answer of a system information. A new table sets the counts of units back.
  void build(OPERATIONINFO& record, const SystemReply& system, std::size_t currencies);
  void refresh(OPERATIONINFO& record, const SystemReply& system, std::size_t currencies);

  void mapUnits(OPERATIONINFO& record) const;  // physical to logical, both tables
  void setRetractArea(std::uint32_t area);     // where the next reply's notes went

  OperationRecord& record() const { return record_; }
  OPERATIONINFO mappedRecord() const;  // a copy, its logical tables up to date
  PhysicalUnits table() const { return record_.access()->physicalUnits; }

 private:
  void finishTable(OPERATIONINFO& record, const SensorRecord& sensors);

  CQelVornProperty& options_;
  OperationRecord& record_;
  const DeviceFacts& device_;
  const InfoFiles& files_;

  std::atomic<bool> told_ = false;
  // Guarded by the record lock.
  InoperableCounts inoperable_;
  UnitStatusBytes received_;  // by the last reply; `accepted_` without the reports that don't count yet
  UnitStatusBytes accepted_;
  UnitMaxima maxima_{};
};
