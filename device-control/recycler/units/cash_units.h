// The physical units with all that the device says about them: its reports, its counts, its sensors.
//
// A call that is handed the record runs under its caller's hold of the record lock. Each other one takes the lock for
// itself and commits what it has changed.
#pragma once

#include <atomic>
#include <bitset>
#include <functional>

#include "device-control/recycler/booking/count_setting.h"
#include "device-control/recycler/booking/count_update.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/record/info_files.h"
#include "device-control/recycler/record/operation_record.h"
#include "device-control/recycler/units/application_locks.h"
#include "device-control/recycler/units/inoperable_counts.h"
#include "device-control/recycler/units/unit_table.h"

class CashUnits {
 public:
  CashUnits(CQelVornProperty& options, OperationRecord& record, const DeviceFacts& device, const InfoFiles& files);

  OperationRecord::Load load();
  // The device has told its units in this run of the process; before that the record shows old ones.
  bool areTold() const { return told_; }

  OperationRecord& record() const { return record_; }
  PhysicalUnits table() const { return record_.access()->physicalUnits; }
  UnitRoles roles() const { return UnitRoles(*record_.access()); }
  void copyRecord(OPERATIONINFO& copy);  // with its logical tables up to date
  // The device's counts are this terminal's own from here on, and never cleared as those of another one.
  void takeIntoUse();

  // Before a command: where notes go that are meant for this area, and for a store where refused ones do.
  Movement movementTo(std::uint32_t area, Movement::Purpose purpose) const;
  Byte rejectControl() const;

  // First for each operation reply: marks units that have reported themselves inoperative often enough.
  void noteReport(const OperationReply& reply, CountKind kind, const Movement& movement);
  // Then, and only once, for those that move notes. `more` changes the record in the same commit.
  using Change = std::function<void(OPERATIONINFO&)>;
  void book(const OperationReply& reply, const Movement& movement, const Change& more = {});
  // All notes that movements have brought into the units, less those that have left them; an operator's don't count.
  std::int64_t takenIn() const { return takenIn_; }
  void updateStatus(const SensorRecord& sensors) { updateStatus(record_.access(), sensors); }
  void updateStatus(const OperationRecord::Access& record, const SensorRecord& sensors);  // commits, too
  // A cassette is back, and the device hasn't told yet which one it is.
  bool hasUnidentified() const { return hasUnidentified_; }
  bool isUnidentified(std::size_t place) const { return unidentified_[place]; }  // under the record lock
  // A usable unit stops counting as manipulated.
  void releaseManipulated();

  // After each system information. The record still holds the tables and the note types as they were.
  void follow(OPERATIONINFO& record, const UnitNews& news);
  bool checkCassetteIds();  // false: the error holds until a later check
  bool hasCassetteIdError() const { return cassetteIdError_; }

  void mapUnits(OPERATIONINFO& record);  // physical to logical, both tables
  // A logical unit follows only the cassette that it was made for. After this they are made for those that are there.
  void mapAnew(OPERATIONINFO& record, bool dispenserToo);

  // An operator's counts: planned, sent to the device by the caller, then applied. False: the file doesn't have them.
  CountSetting planSetting(const LogicalUnits& input, SettingOptions options);
  CountSetting planReapply() const;
  bool apply(const CountSetting& setting, bool exchange);
  void endExchange();
  ApplicationLocks& locks() { return locks_; }  // under the record lock
  void setCassetteOption(std::size_t place, const CassetteOption& option) { cassetteOptions_[place] = option; }

  void checkStandInShares(OPERATIONINFO& record);
  void clearInoperableCounts(std::bitset<kUnits> exchanged);
  void clearInoperableCountsInReset(std::size_t place) { inoperable_.clearInReset(place); }  // under the record lock

 private:
  void judgeStatus(OPERATIONINFO& record, const SensorRecord& sensors);
  bool isRejectUnitFull() const { return statusOfOtherUnit(accepted_[kRejectUnit]) == kUnitFull; }

  CQelVornProperty& options_;
  OperationRecord& record_;
  const DeviceFacts& device_;
  const InfoFiles& files_;

  std::atomic<bool> told_ = false;
  std::atomic<bool> cassetteIdError_ = false;
  std::atomic<bool> hasUnidentified_ = false;
  // Guarded by the record lock.
  InoperableCounts inoperable_;
  ApplicationLocks locks_;
  BookingState booking_;
  std::atomic<std::int64_t> takenIn_ = 0;
  CassetteOptions cassetteOptions_;
  std::bitset<kUnits> unidentified_;  // out since the device last told its cassettes
  bool mapsAnew_ = false;             // at the next refresh
  UnitStatusBytes received_;          // by the last reply; `accepted_` without the reports that don't count yet
  UnitStatusBytes accepted_;
  UnitMaxima maxima_{};
};
