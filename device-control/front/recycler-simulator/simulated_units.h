// The cash units of the recycler without a device: what the settings make of them, and what they hold. They survive a
// restart, in a record of their own. The caller holds the lock that guards them.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/units/application_locks.h"
#include "device-control/support/shared_memory_file.h"

class SimulatedUnits {
 public:
  using Notes = std::map<int, int>;  // by note ID; 0 are notes of no known type
  struct Cassette {
    int value;
    int notes;
    bool forAllNotes = false;  // then it takes notes in and gives none out
  };

  static constexpr std::string_view kCurrency = "CNY";  // of notes whose cassette has no other in its settings

  // `cassettes`: A to E, if the record is new.
  SimulatedUnits(const CQelVornProperty& options, const std::vector<Cassette>& cassettes);

  OPERATIONINFO& record() { return record_; }
  bool isKept() const { return !memory_; }  // false: its file can't be used
  const DeviceFacts& device() const { return device_; }

  // The settings of SIMULATOR\CassetteA and so on may name another cassette.
  void readSettings();
  void updateStatus();
  void map();      // the tables of both services
  void mapAnew();  // the same, when units have become other ones
  void lock(Service service, const LogicalUnits& request);
  void settle();  // after each change

  Notes notes() const;  // in all of them
  void store(std::size_t place, const Notes& notes);
  void storeInRecyclers(Notes notes);  // what no cassette takes goes into the reject unit

 private:
  OPERATIONINFO& openRecord();
  void create(const std::vector<Cassette>& cassettes);
  std::vector<int> createNoteTypes(const std::vector<Cassette>& cassettes);

  const CQelVornProperty& options_;
  DeviceFacts device_;
  CSharedMemoryFile file_;
  std::unique_ptr<OPERATIONINFO> memory_;  // in place of a file that can't be used
  OPERATIONINFO& record_;
  ApplicationLocks locks_;
};

int totalOf(const SimulatedUnits::Notes& notes);
void pour(SimulatedUnits::Notes& from, SimulatedUnits::Notes& to);  // all of them

// A number below SOFTWARE\ATM\DevInfo\Vorn\SIMULATOR.
std::uint32_t simulatorSetting(const std::string& below, const std::string& name, std::uint32_t otherwise);
