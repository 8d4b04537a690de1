// Asks the main unit what it is, and follows the answer: secure channel, versions, note types, unit tables.
#pragma once

#include <atomic>

#include "device-control/recycler/commands/eeprom.h"
#include "device-control/recycler/data/versions.h"
#include "device-control/recycler/link/context.h"
#include "device-control/recycler/rules/configured_lists.h"

// Why the units are read.
enum class Occasion {
  Usual,
  ChangedUnits,  // an operator has had the cassettes in hand
  TestMode,      // the vendor's begins or ends
};

class SystemInfo {
 public:
  SystemInfo(const Context& context, CQelDevCommWrapper& link);

  void begin();  // once the record is loaded

  int negotiate();                                // which secure channel the device speaks; asks it once
  int read(Occasion occasion = Occasion::Usual);  // 0 or an XFS code
  // As the secure channel tells them; those of a poll come in the clear. Nothing: no answer, or no such channel.
  std::optional<SensorRecord> sealedSensors();
  bool isSealed() const { return link_.secureChannel() != SecureChannel::None; }
  void checkCassetteIds();
  // The device has lost its state, as after a power cut.
  bool needsInitialise() const { return needsInitialise_; }
  // Both as of the last answer; behind the gate.
  const Versions& versions() const { return versions_; }
  bool haveNoteTypesChanged() const { return otherNoteTypes_; }
  // Once the device has its configuration. Due until it has worked, or the counts are in use.
  void clearOldCounts();
  const std::vector<DeviceNote>& rejectNotes() const { return rejectNotes_; }  // as configured

 private:
  SystemInfoBody request() const;
  SecureChannel channelOf(const SystemReply& system) const;
  bool learn(const SystemReply& system, bool signedCounts, bool isRefusal);
  void storeVersions(const SystemReply& system) const;
  void storeDatabases(const SystemReply& system) const;
  void adjustMapping(const SystemReply& system) const;
  NoteTypes noteTypesOf(const SystemReply& system) const;
  SystemReply withCassetteIds(const SystemReply& system);
  void followUnits(const SystemReply& system, Occasion occasion);
  void forgetOldCounts();
  bool isConfigured(const OPERATIONINFO& record, const SystemReply& system, std::size_t noteTypes) const;

  Host& host_;
  CommandRunner& runner_;
  CQelDevCommWrapper& link_;
  DeviceFacts& device_;
  CashUnits& units_;
  Eeprom eeprom_;
  const std::vector<Currency> currencies_;
  const std::vector<DeviceNote> rejectNotes_;

  Versions versions_;
  std::optional<SystemReply> told_;  // what the units have followed last
  bool otherNoteTypes_ = false;
  bool isToldSealed_ = false;  // what is known of the device
  bool channelSettled_ = false, otherCurrencies_ = false;
  std::atomic<bool> needsInitialise_ = false;
};
