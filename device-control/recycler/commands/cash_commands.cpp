#include "device-control/recycler/commands/cash_commands.h"

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kCashIn = "CMarsk::CashIn", kStore = "CMarsk::_Store", kRollBack = "CMarsk::_Rollback";
constexpr std::uint32_t kSerialNumbersOfCashIn = 0x11;  // bits of dwSerialNumber
constexpr std::size_t kSummaryAt = 12;                  // in the answer of a count

std::string_view countTag(const Answer& answer) {
  return answer.form.codes == 128 ? "CMarsk::_CountEx" : "CMarsk::_Count";
}

int totalTold(const Answer& answer) { return static_cast<int>(numberAt(answer.from(kSummaryAt), 0, 2)); }

// The amount and the second total overlap; nothing is decided by them.
void traceCount(const Answer& answer) {
  const auto summary = answer.from(kSummaryAt);
  TraceInformation(kCashIn, "# Total Count: %d, Amount: %d, L3: %d, L2: %d", numberAt(summary, 4, 2),
                   numberAt(summary, 2, 4), numberAt(summary, 7, 1), numberAt(summary, 6, 1));
  TraceDump(kCashIn, "# Note type:", answer.reply().lists());
  TraceDump(kCashIn, "# Escrow:", answer.reply().escrow().bytes());
}

void refuseAll(NotePass& pass, std::string_view tag) {
  for (auto& note : pass.notes) {
    if (note.record.reason() == NoteRecord::kRefused) continue;
    TraceAlways(tag, "index : [%d] change bRejectReason[%d] -> [%d]", note.position - 1, note.record.reason(), 1);
    note.record.information[0] = NoteRecord::kRefused;
  }
}

}  // namespace

CashCommands::CashCommands(const Context& context, const ControlCommands& control, const SystemInfo& system,
                           SerialNumbers& serials, Collector& collector, const InfoFiles& files)
    : host_(context.host),
      device_(context.facts),
      runner_(context.runner),
      units_(context.units),
      state_(context.state),
      rotation_(context.rotation),
      control_(control),
      system_(system),
      serials_(serials),
      collector_(collector),
      files_(files) {}

int CashCommands::readyCashIn(Byte mode) {
  state_.cashIn.readyMode = mode;
  return runner_.run(commands::kReadyCashIn, {.motion = runner_.motion(), .mode = mode}).code;
}

CountOutcome CashCommands::count(Byte mode, CountFor purpose) {
  auto row = commands::kCount;
  const bool recovers = mayRecover(mode, purpose);
  if (recovers) row.marks &= ~kErrorMarks;
  state_.recovery &= ~OperationState::kPathCleared;
  state_.cashIn.hasUntold = true;
  const auto answer = runner_.run(row, countRequest(mode));
  const bool deviceError = answer.response.result == kResultDeviceError;
  state_.cashIn.awaitsRecovery = recovers && deviceError;
  CountOutcome outcome;
  outcome.code = answer.code;
  if (!answer.arrived) return outcome;

  const auto reply = answer.reply();
  if (reply.codes() == ShortBlock::kCodes) std::ranges::copy(reply.escrow().bytes(), state_.cashIn.escrowCopy.begin());
  traceCount(answer);
  auto pass = readNotes(reply, kCashIn);
  TraceAlways(countTag(answer), "RetryMode [%x] CreateP6[%d] [%s]", mode, purpose == CountFor::Signature,
              deviceError ? "ERROR" : "NORMAL");
  if (state_.cashIn.awaitsRecovery) refuseAll(pass, countTag(answer));
  outcome.firstPosition = bookLevels(pass);
  const auto heldBefore = amountOf(state_.cashIn.accepted);

  const bool isDeposit = purpose == CountFor::Deposit;
  if (isAbnormal(answer) || (isDeposit && !deviceError && hasUnseenNotes(reply, pass))) {
    outcome.code = xfs::kHardwareError;
  } else {
    if (!state_.cashIn.awaitsRecovery)
      outcome.escrow = noteListOf(reply, reply.escrow(), units_.record().access()->noteTypes);
    // An error that names no notes while the escrow holds some says nothing about those of earlier counts.
    const bool tellsNothing = deviceError && outcome.escrow.empty() && runner_.notePlaces().escrow == Notes::Some;
    if (purpose == CountFor::Deposit && !state_.cashIn.awaitsRecovery && !tellsNothing) {
      const auto refused = reply.delivered();
      bookEscrow(outcome.escrow, refused.totalOfLists() + refused.level3() + refused.level2() + refused.unknown());
      state_.cashIn.toldByError = deviceError;
    }
    files_.addRejects(pass.seen(), reply.rejectStatistics());
  }
  if (purpose == CountFor::Deposit)
    recordCounted(answer, pass, std::max<std::int64_t>(amountOf(outcome.escrow) - heldBefore, 0));
  collector_.collect(row, answer, purpose == CountFor::Deposit ? &pass : nullptr);
  return outcome;
}

// With the reasons of the pass: before a recovery all notes count as refused.
void CashCommands::recordCounted(const Answer& answer, const NotePass& pass, std::int64_t amount) {
  auto passed = serials_.passedNotes(Passage::Count, answer, amount);
  for (const auto& note : pass.notes) passed.notes[static_cast<std::size_t>(note.position - 1)].record = note.record;
  const auto booked = state_.levels.copy().lastOperation;
  for (const auto level : {kCounterfeit, kSuspect})
    for (const auto& note : booked.of(level))
      if (note.position <= std::ssize(passed.notes))
        passed.notes[static_cast<std::size_t>(note.position - 1)].isDoubted = true;
  serials_.step(std::move(passed));
}

std::int64_t CashCommands::amountOf(const NOTENUMBERLIST& notes) const {
  return ::amountOf(units_.record().access()->noteTypes, notes);
}

CountBody CashCommands::countRequest(Byte mode) const {
  constexpr std::uint32_t kDepositsIntoRejectUnit = 0x2;  // of dwCompoundOptions
  const auto& options = host_.options;
  const auto& limit = state_.cashIn.limit;
  const auto most =
      options.GetEnableRealAcceptCount() == 1 ? options.GetRealMaxAcceptCount() : options.GetMaxAcceptCount();
  CountBody body{.always1 = 1,
                 .countSpeed = runner_.motion().countSpeed,
                 .mode = mode,
                 .mostNotes = limit.isOneNote() ? 1 : most,
                 .mostAmount = options.GetSysConfigValue("LimitAmountOfBills", -1),
                 .limitMode = limit.mode,
                 .limitCodes = limit.isOneNote(),
                 .limitCode = limit.code};
  {
    const auto record = units_.record().access();
    const Acceptance acceptance{.lockedBits = lockedBits(*record),
                                .intoRejectUnit = (options.GetCompoundOptions() & kDepositsIntoRejectUnit) != 0};
    for (const auto& code : refusedCodes(*record, acceptance)) body.refused.at(body.refusedCodes++) = code;
  }
  for (const auto& note : system_.rejectNotes())
    if (body.rejectNoteCount < body.rejectNotes.size())
      body.rejectNotes[body.rejectNoteCount++] = {note.code, note.number};
  return body;
}

// Only while all notes that are inside can go back without anybody having been told of them.
bool CashCommands::mayRecover(Byte mode, CountFor purpose) const {
  const auto& options = host_.options;
  if (options.GetAutoRecoveryCashInbySP() != 1 || mode != kFirstCount || purpose != CountFor::Deposit ||
      options.GetCurrentCommand() != xfs::kCimCashIn || runner_.notePlaces().escrow == Notes::Some)
    return false;
  const auto record = units_.record().access();
  return record->cashIn.notes.empty() && record->cashIn.refused == 0;
}

// Gives the position of the first note that was kept.
int CashCommands::bookLevels(const NotePass& pass) {
  if (!device_.get().readsSerialNumbers) return 0;
  const auto& options = host_.options;
  const auto& modes = control_.initialInfo().tail.serialNumbers;
  const LevelOptions kept{.p6Control = options.GetP6Control(),
                          .keepsNotesBySerialNumber =
                              options.GetSerialNumber() & kSerialNumbersOfCashIn &&
                              (modes.cashIn == 2 || (modes.cashIn == 1 && (modes.overlapCashIn == 1 ||
                                                                           options.GetRegister4SerialNumber() & 0x1)))};
  const auto notes = keptNotes(pass, kept, options.GetMaxAcceptCount() - GetCashInNoteTotal(*units_.record().access()));
  for (const auto& note : notes) {
    state_.levels.AddLevelNoteCount(note.level, {note.noteId, note.position});
    if (note.level != kGenuine) state_.levels.setP6Event(true);
  }
  return notes.empty() ? 0 : notes[0].position;
}

// The code of a device error goes before ours.
bool CashCommands::isAbnormal(const Answer& answer) {
  const auto& options = host_.options;
  const bool deviceError = answer.response.result == kResultDeviceError;
  const CountTotals totals{.inEscrow = answer.reply().escrow().totalOfLists(),
                           .told = totalTold(answer),
                           .escrowHoldsNotes = runner_.notePlaces().escrow == Notes::Some};
  if (totals.inEscrow != 0 || totals.told != 0) runner_.expectNotesInEscrow();
  const auto code = CheckAbnormalCount(totals, static_cast<int>(options.GetMaxAcceptCount()),
                                       options.GetCheckTEStatusWhenCount() == 1 && !deviceError);
  if (!code) return false;
  if (!deviceError) host_.errors.report(xfs::kCimStatus, *code);
  runner_.addStatusFlags(kCommandFailed);
  return true;
}

// In P6 mode a note tells its level only as it passes. Somebody at the cable can have a count run twice: the second one
// sees no notes, and finds counterfeits in the escrow that would pass for good ones. So would those of a lost count.
bool CashCommands::hasUnseenNotes(const OperationReply& reply, const NotePass& pass) {
  if (host_.options.GetP6Control() == 0 || !device_.get().readsSerialNumbers) return false;
  const auto kept =
      std::ranges::count_if(pass.notes, [](const auto& note) { return note.record.reason() != NoteRecord::kRefused; });
  const auto gained = reply.escrow().totalOfLists() - state_.cashIn.accepted.total();
  if (gained <= kept || pass.seen() == static_cast<int>(OperationReply::kNotes)) return false;
  TraceError(kCashIn, "The escrow has gained %d notes, and %d have passed", gained, kept);
  host_.errors.report(xfs::kCimStatus, "9590800");
  runner_.addStatusFlags(kCommandFailed);
  return true;
}

// In P6 mode the customer isn't credited with counterfeit and suspect notes.
void CashCommands::bookEscrow(const NOTENUMBERLIST& escrow, int refused) {
  const auto doubted = host_.options.GetCashInStatusWithP6() ? NOTENUMBERLIST() : state_.levels.copy().doubted;
  const auto record = units_.record().access();
  if (record->cashIn.status != kCashInActive) return;
  state_.cashIn.accepted = escrow;
  state_.cashIn.hasUntold = false;
  record->cashIn.notes = notesLess(escrow, doubted);
  record->cashIn.refused += refused;
  record.commit();
}

int CashCommands::store() {
  state_.items.clear();
  const auto before = units_.table();
  const auto answer = runner_.run(commands::kStore, storeRequest());
  if (!answer.arrived) return judgeEnd(answer.code, false, kStore);
  const auto pass = readNotes(answer.reply(), kStore);
  files_.addRejects(pass.seen(), answer.reply().rejectStatistics());
  const auto stored = notesGained(*units_.record().access(), before);
  const bool cameOut = pass.seen() != 0 || !stored.empty() || answer.reply().pickedFromEscrow() != 0;
  const int result = judgeEnd(answer.code, cameOut, kStore);
  if (!isListBelieved(stored, result == 0)) {
    TraceWarning(kStore, "Other notes were stored than counted: the list follows the units");
    auto doubted = state_.levels.copy().doubted;
    const auto record = units_.record().access();
    listStoredNotes(*record, before, pass, doubted, host_.options.GetCashInStatusWithP6() != 0);
    record.commit();
  }
  serials_.step(serials_.passedNotes(Passage::Store, answer, amountOf(stored)),
                {.textFiles = (host_.options.GetSaveSerialInfo4INIFile() & 0x1) != 0});
  collector_.collect(commands::kStore, answer, &pass);
  return result;
}

// A count may have failed to tell notes, or have told them in a device error. That one comes in the clear even over the
// secure channel, so that somebody at the cable could have named any notes; what a good store has moved is sealed.
bool CashCommands::isListBelieved(const NOTENUMBERLIST& stored, bool isWhole) const {
  const auto& cashIn = state_.cashIn;
  if (cashIn.hasUntold && stored.total() > cashIn.accepted.total()) return false;
  const bool agrees = notesLess(stored, cashIn.accepted).empty() && notesLess(cashIn.accepted, stored).empty();
  return agrees || !cashIn.toldByError || !isWhole;
}

StoreBody CashCommands::storeRequest() {
  constexpr Byte kByPriority = 2;
  const auto option = [&](std::string_view name, int otherwise) {
    return static_cast<Byte>(host_.options.GetSysConfigValue(name, otherwise));
  };
  const auto& cashIn = state_.cashIn;
  StoreBody body{.motion = runner_.motion(),
                 .escrow = cashIn.escrowCopy,
                 .errorMode = option("ErrorRCMode", 3),
                 .rejectControl = units_.rejectControl(),
                 .storeType = option("StoreType", 0),
                 .limitCodes = cashIn.limit.isOneNote(),
                 .limitCode = cashIn.limit.code};
  TraceAlways(device_.form().codes == 128 ? "CMarsk::_Storeex" : kStore, "RejectControl : [%d]", body.rejectControl);
  if (rotation_.isForStores()) {
    body.storeType = kByPriority;
    body.cassettes = rotation_.selectStoreCassettes(*units_.record().access());
  }
  return body;
}

int CashCommands::rollBack(CountFor purpose) {
  const auto before = units_.table();
  SensorRecord sensors;
  if (!runner_.poll(sensors)) sensors = runner_.lastSensors();  // without an answer the escrow isn't empty
  const auto answer =
      runner_.run(commands::kRollBack, {.motion = runner_.motion(), .allLevels = purpose == CountFor::Signature});
  if (answer.arrived && tracksRolledBackNotes()) {
    const auto pass = readNotes(answer.reply(), kRollBack);
    files_.addRejects(pass.seen(), answer.reply().rejectStatistics());
    if (purpose == CountFor::Deposit) serials_.step(serials_.passedNotes(Passage::RollBack, answer, pass.amount));
  }
  // Notes in the slot prove nothing: refused ones lie there, too.
  const bool cameOut = sensors.notesInEscrow() || answer.reply().pickedFromEscrow() != 0 ||
                       !notesGained(*units_.record().access(), before).empty();
  return judgeEnd(answer.code, cameOut, kRollBack);
}

// They pass the bill checker again when some of them have to go elsewhere than into the retract box.
bool CashCommands::tracksRolledBackNotes() const {
  constexpr std::uint32_t kBox = kAreaRetract | kAreaForgery, kOverlapChecks = 0x600;
  const auto& options = host_.options;
  if (options.GetP6Control() != 0 && !(options.GetP6Level2StackPosition() & kBox)) return true;
  return !(options.GetStackPos4AbnormalSerialNo() & kBox) && options.GetSerialNumber() & kSerialNumbersOfCashIn &&
         options.GetRegister4SerialNumber() & 0x1 && options.GetControlOverlapSerialNumber() & kOverlapChecks;
}

NotePass CashCommands::readNotes(const OperationReply& reply, std::string_view tag) const {
  return passNotes(reply, units_.record().access()->noteTypes, tag);
}

int CashCommands::judgeEnd(int code, bool cameOut, std::string_view tag) const {
  const auto failure = failureOf({runner_.notePlaces().escrow, cameOut, GetCashInNoteTotal(*units_.record().access())});
  if (code != 0 || !failure) return code;
  TraceError(tag, *failure);
  return xfs::kHardwareError;
}
