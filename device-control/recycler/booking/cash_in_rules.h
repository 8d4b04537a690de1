// What decides a pay-in: which notes the device is to refuse, what its answers say the customer has given, and what
// the record lists of that.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "device-control/recycler/booking/note_pass.h"
#include "device-control/recycler/data/cash_in_state.h"
#include "device-control/recycler/rules/note_places.h"

// An active state follows every command. Any other is only changed by those that clear the device.
bool setsCashInStatus(int stored, CashInState status, int command, bool byRollBackToo);
std::int64_t GetCashInNoteTotal(const OPERATIONINFO& record);  // 0 unless the pay-in is active

// Before a count.

// Type 1 takes a single note of that value, if such a note type is switched on.
CashInLimit limitOf(int type, const Currency& currency, std::uint32_t value, const NoteTypes& types);

struct Acceptance {
  int lockedBits = 0;           // of the inhibit mask, as the application's locks ask for them
  bool intoRejectUnit = false;  // dwCompoundOptions: it takes what no cassette does
};
bool IsAcceptableNoteID(const OPERATIONINFO& record, int noteId, const Acceptance& acceptance);

constexpr std::size_t kMostRefusedCodes = 40;
// Of the note types that are switched off, or that no unit can take now.
std::vector<NoteCode> refusedCodes(const OPERATIONINFO& record, const Acceptance& acceptance);

// The sensors show a note that lies in the slot, not just a hand or the edge of one.
bool seesNoteInSlot(const SensorRecord& sensors);

// After it.

// The rows of a block, summed by note ID: a code may stand in several of them. All count as genuine.
NOTENUMBERLIST noteListOf(const OperationReply& reply, const CountBlock& block, const NoteTypes& types);
// Entries that fall to 0 or below are left out.
NOTENUMBERLIST notesLess(const NOTENUMBERLIST& notes, const NOTENUMBERLIST& others);

struct CountTotals {
  int inEscrow = 0;  // the sum of the escrow block
  int told = 0;      // by the summary
  bool escrowHoldsNotes = false;
};
// The error code of totals that can't be believed, with a line in the trace.
std::optional<std::string_view> CheckAbnormalCount(const CountTotals& totals, int mostNotes, bool checksEscrowStatus);

struct LevelOptions {
  std::uint32_t p6Control = 0;
  bool keepsNotesBySerialNumber = false;  // also those that the device has marked for their serial number
};
std::optional<NoteLevel> levelOfCounted(const NoteRecord& note, const LevelOptions& options);  // nothing: not kept
struct KeptNote {
  NoteLevel level;
  int noteId;
  int position;
};
std::vector<KeptNote> keptNotes(const NotePass& pass, const LevelOptions& options, std::int64_t room);
NoteLevel levelOfRetracted(const NoteRecord& note);

// After a store, a roll-back or a retract.

// What a command that was to empty the escrow has done, as far as it tells no error.
struct EscrowEnd {
  Notes left = Notes::None;
  bool cameOut = false;  // there are signs that notes have left the escrow
  std::int64_t listed = 0;
};
std::optional<std::string_view> failureOf(const EscrowEnd& end);  // why it has failed all the same

// What the units have gained since `before`, each note once. Only in P6 mode the forgery unit can be left out.
NOTENUMBERLIST notesGained(const OPERATIONINFO& record, const PhysicalUnits& before, bool withForgeryUnit = true);

std::int64_t notesInUnits(const OPERATIONINFO& record);  // all that their lists name

struct RetractedOptions {
  bool showsDoubted = false;       // dwCashInStatusWithP6
  bool unknownAreRefused = false;  // dwUpdateUnknownNoteToRefused
};
// List and refused count of the cash-in status become what the units have gained since `before`. In P6 mode the
// `doubted` notes don't show, unless the options say so.
void UpdateCashInNotesFromUnits(OPERATIONINFO& record, const PhysicalUnits& before, const NOTENUMBERLIST& doubted,
                                const RetractedOptions& options);

// After a store. A count that has failed may have taken notes in that no answer has told. They are in the units now,
// and the customer's like the others.
void listStoredNotes(OPERATIONINFO& record, const PhysicalUnits& before, const NotePass& pass, NOTENUMBERLIST doubted,
                     bool showsDoubted);
