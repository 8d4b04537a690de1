// Takes notes back from the slot, the escrow and the path. A result of 0 says that none is left where they were to be
// taken from.
#pragma once

#include "device-control/recycler/booking/retract_plan.h"
#include "device-control/recycler/commands/command_set.h"
#include "device-control/recycler/operations/unit_checks.h"

// Two options that an operation may overrule for its own recovery. It hands them down; the settings stay as they are.
struct RecoveryOptions {
  // As the settings have them for the XFS command that runs.
  static RecoveryOptions of(const CQelVornProperty& options);

  // dwBetterNoteInfoThanErrRate. Not 0: after an error notes go by the slot, so that the bill checker reads them all.
  std::uint32_t readsNotes = 0;
  bool stopsAtUnknown = false;  // dwDeviceStopIfUnknownDetected4RT

  static constexpr std::uint32_t kAlways = 1, kAfterError = 2;  // for a reset
  static constexpr std::uint32_t kExceptOwnNotes = 3;           // as stored; it counts as 1 for notes of customers
};

class Recovery {
 public:
  Recovery(const Context& context, CommandSet& commands, UnitChecks& checks);

  int Reject(const RecoveryOptions& options);
  // `wasCleared`: a reset calls, and had found the path cleared when it began.
  int Retract(const RetractRequest& request, const RecoveryOptions& options, bool wasCleared = false);

  // By an operation that has failed, for its own notes: its transaction goes on, and they leave no records.
  int rejectAfterFailure(const RecoveryOptions& options);
  int retractAfterFailure(std::uint16_t code, const RecoveryOptions& options);

  // By an operation whose own notes will come back along with a payout that waits, before it moves any.
  void beginTries();

  // The last of all these that worked has brought back fewer notes than a payout had left behind a failed shutter.
  bool isNoteMissing() const { return isNoteMissing_; }

  bool isReadySkipped() const;  // dwReduceSettingCstInfoTime, and the terminal's reset runs

 private:
  RetractOptions retractOptions() const;
  int rejectNotes(const RecoveryOptions& options);
  int planFor(std::uint16_t code, RetractPlan& plan);
  int takeBack(std::uint16_t code, const RetractPlan& plan, const RecoveryOptions& options, bool wasCleared);
  int clearPath(const RetractPlan& plan, const RecoveryOptions& options, bool& initialised);
  int clearEscrow(std::uint16_t code, const RetractPlan& plan, const RecoveryOptions& options);
  int retractFromEscrow(const RetractPlan& plan);
  int clearSlot(std::string_view tag, const RetractPlan& plan, const RecoveryOptions& options);
  int retractFromSlot(std::string_view tag, const RecoveryOptions& options);
  int putAway(const RetractPlan& plan);
  int look(std::string_view tag);
  std::optional<std::int64_t> countedInEscrow() const;  // nothing: some lie there that no count has told
  void expectWaiting();
  void judgeWaiting(std::int64_t back);
  void forgetWaiting(std::int64_t back);

  const Context& context_;
  const CQelVornProperty& options_;
  CommandRunner& runner_;
  CashUnits& units_;
  OperationState& state_;
  ControlCommands& control_;
  SystemInfo& system_;
  RetractCommands& commands_;
  UnitChecks& checks_;
  SerialNumbers& serials_;
  Signatures& signatures_;
  std::optional<NOTENUMBERLIST> seenInEscrow_;  // by the last retract from the slot
  bool isNoteMissing_ = false;
};
