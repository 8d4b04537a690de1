// What the commands and operations of the recycler remember between each other. Status requests read along, so all is
// atomic but for what only operations behind the gate touch.
#pragma once

#include <atomic>

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/cash_in_state.h"
#include "device-control/recycler/data/item_information.h"
#include "device-control/recycler/data/unknown_notes.h"
#include "device-control/recycler/data/waiting_payout.h"

struct OperationState {
  explicit OperationState(CQelVornProperty& options) : unknownNotes(options), levels(options) {}

  // Bits of `recovery`.
  static constexpr unsigned kPathCleared = 0x01;    // by an initialise, and no note has set out since
  static constexpr unsigned kConfigured = 0x02;     // after an initialise or exchange
  static constexpr unsigned kUnitsMatch = 0x04;     // the exchanged units are those of the tables
  static constexpr unsigned kOutOfPosition = 0x08;  // the device stands outside its housing
  std::atomic<unsigned> recovery = 0;

  std::atomic<bool> initialiseRequired = true;
  std::atomic<bool> fullInitialise = false;  // the next initialise also looks for forgeries
  std::atomic<bool> opensShutter = false;    // an open that the terminal asked for, or one that succeeded

  // The transaction.
  std::atomic<bool> cashInOpen = false;
  std::atomic<bool> dispensing = false;  // until the next Ready or command of the dispenser
  // False while a failed operation clears its own notes away: the transaction goes on, and they leave no record.
  std::atomic<bool> recordsSerials = true;

  UnknownNotes unknownNotes;
  LevelLists levels;
  ItemInformation items;

  // Behind the gate.
  static constexpr unsigned kStoreFailed = 0x02, kRollBackFailed = 0x04, kDispenseFailed = 0x08, kRetractFailed = 0x10;
  unsigned lastFailures = 0;  // these bits; a reset chooses by them where notes go
  CashInProgress cashIn;
  bool dispensePrepared = false;
  WaitingPayout waiting;  // whoever takes it back forgets it
};
