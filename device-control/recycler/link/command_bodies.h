// What the commands of the main unit carry, field by field. On the wire a head of 4 bytes goes before each body, so its
// first field is byte 4; bytes without a meaning are named by that place. Each field has an initialiser, so that a
// sender names only those that it sets.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/reply_view.h"

// How the device moves notes: the first fields of most commands.
struct Motion {
  Byte recoveryMode{};
  Byte countSpeed{};
};

struct EmptyBody {
  Bytes<8> unused4{};
};

// Control.

struct SystemInfoBody {
  Byte csmStatus{};
  Byte dispenseStatus{};
  Byte cleaningStatus{};
  Byte counterStatus{};
  Byte inopStatus{};
  Byte always1{};
  Byte downgrade{};
  Byte autoCheckStatus{};
  Bytes<8> unused12{};

  static constexpr Byte kStopsAtZero = 0x08;   // of dispenseStatus: a cassette whose count is 0 gives nothing
  static constexpr Byte kSignedCounts = 0x80;  // of counterStatus
  bool hasSignedCounts() const { return counterStatus & kSignedCounts; }
};

struct GetInitialInfoBody {
  Byte always1{};
  Bytes<8> unused5{};
};

struct SetInitialInfoBody {  // the configuration follows as a list, and 8 zeros end it
  Byte always1{};
};

struct AdjustSensorBody {
  Byte mode{};
  Byte automatic{};
  Bytes<8> unused6{};
};

struct OperationLogBody {
  Byte action{};  // 'R' reads
  Byte kind{};
  Bytes<10> unused6{};
};

struct LogBody {
  Byte kind{};
  Byte full{};
  Bytes<8> unused6{};
};

struct UnitTestBody {
  Byte recoveryMode{};
  Byte unused5{};
  Bytes<4> parameters{};
  Bytes<8> unused10{};
};

struct InitialiseBody {
  Motion motion{};
  Byte kind{};
  Text<14> time{};
  Byte toStacker{};
  Byte always1{};
  Bytes<7> unused23{};
};

struct ReadyBody {
  Motion motion{};
  Byte mode{};
  Byte unused7{};
  Byte unpressedCassettes{};
  Bytes<6> unused9{};
};

struct OpenShutterBody {
  Byte cashInSide{};
  Byte outer{};
  Byte ready{};
  U16 lampBlinkInterval{};
  Byte liftUpDelay{};  // tens of milliseconds, for the outer shutter to open
  Bytes<5> unused10{};
};

struct CloseShutterBody {
  Byte retries{};
  Byte waitTime{};
  Byte unused6{};
  Byte stepOperation{};
  U16 stepWaitTime{};
  Byte checksFoldedNotes{};
  Byte checksForHand{};
  Byte openCheck{};
  Bytes<2> unused13{};
  Byte lastPosition{};
  Bytes<2> unused16{};
};

// Units.

struct ResetUnitsBody {
  U16 units{};   // whose counts begin at zero
  U16 cashIn{};  // whose cash-in counters
  Bytes<8> unused8{};
};

struct CodeCount {
  NoteCode code{};
  U16 notes{};
};

// The places of the counters are inferred: from the size of this record as the service tool has it, and from their
// order in every answer.
struct SetCountsBody {
  Byte boxes{};  // a bit for each cassette and for the reject unit
  std::array<CodeCount, kUnits> counts{};
  Bytes<3> unused45{};
  std::array<OperationReply::Counters, kCassettes> counters{};
  Bytes<8> unused148{};
};

struct SetByNoteIdBody {  // a CodeCount for each code follows, then the unit's counters
  Byte always32{};
  Byte unit{};  // 1 << its place
  Byte unused6{};
  U16 codes{};
};

struct EepromBody {
  struct Module {
    Byte country{};
    Bytes<3> unused1{};
    Text<10> serialNumber{};
    Bytes<14> unused14{};
    Byte letter{};  // a cassette's ID
  };

  Byte action{};
  Byte fields{};
  U16 selected{};                    // modules; cassettes by their areas
  std::array<Module, 11> modules{};  // the cassettes come first
  Bytes<29> unused327{};
  Byte writesLetters{};
  Bytes<7> unused357{};

  static constexpr Byte kRead = 'R', kWrite = 'W';              // actions
  static constexpr Byte kCountry = 0x01, kSerialNumber = 0x02;  // fields
};

// Serial numbers.

struct RegisterBody {  // the entries follow as a list, then their sum and 8 zeros
  Byte mode{};
  U16 count{};
};

// Cash-in.

struct ReadyCashInBody {
  Motion motion{};
  Byte mode{};
  Bytes<8> unused7{};
};

struct CountBody {
  struct RejectNote {
    NoteCode code{};
    Byte count{};  // so many rejects of this note end a count
  };

  Byte always1{};
  Byte countSpeed{};
  Byte mode{};
  U16 mostNotes{};
  U32 mostAmount{};
  Byte refusedCodes{};
  std::array<NoteCode, 40> refused{};
  Bytes<2> unused134{};
  Byte rejectNoteCount{};
  std::array<RejectNote, 40> rejectNotes{};
  Byte limitMode{};
  Byte limitCodes{};
  NoteCode limitCode{};
  Bytes<157> unused302{};
};

struct StoreBody {
  Motion motion{};
  ShortBlock escrow{};
  Byte errorMode{};
  Byte rejectControl{};
  Byte storeType{};
  Byte limitCodes{};
  NoteCode limitCode{};
  Byte cassettes{};  // the areas of those whose turn it is
  Bytes<2> unused500{};
};

struct RollBackBody {
  Motion motion{};
  Byte allLevels{};  // counterfeit and suspect notes come back, too
  Bytes<8> unused7{};
};

// Payout and retract.

struct ReadyDispenseBody {
  Motion motion{};
  Byte unused6{};
  Byte usesBmMotor{};
  Bytes<8> unused8{};
};

struct RequestedNotes {
  using Notes = std::array<U16, kCassettes>;
  static RequestedNotes of(const NoteCounts& counts) {
    const Notes notes{counts[0], counts[1], counts[2], counts[3], counts[4]};
    return {.notes = notes, .notesAgain = notes};
  }

  Notes notes{};
  Bytes<54> unused18{};
  Notes notesAgain{};
  Bytes<54> unused82{};
};

struct DispenseBody {
  Motion motion{};
  Byte invalidNoteArea{};
  Byte byUnit{};
  RequestedNotes requested{};
  Byte takesUp{};
  Byte makesReady{};  // 0: a command of its own has done that
  Byte continuation{};
  Byte unused139{};
  Byte takesUpAgain{};
  Bytes<5> unused141{};

  static constexpr Byte kNextBundle = 0x81;  // of continuation
};

struct AccountBody {
  Motion motion{};
  Bytes<2> unused6{};
  RequestedNotes requested{};
  Bytes<2> unused136{};
  Byte option{};
  Byte secondOption{};
  U32 amount{};
  Bytes<8> unused144{};

  static constexpr Byte kTest = 2;  // as both options
};

struct DispenseRejectBody {
  Motion motion{};
  U32 area{};  // 0: the device's own reject unit
  Bytes<8> unused10{};
};

struct PresentBody {
  Byte recoveryMode{};
  Byte option{};
  Bytes<8> unused6{};
};

struct RetractFromSlotBody {
  Motion motion{};
  Byte firstAttempt{};
  Byte forgeryControl{};
  Bytes<7> unused8{};
};

struct RetractBody {
  Motion motion{};
  U32 area{};
  Byte storeType{};
  Byte toStacker{};
  Byte level1Position{};  // of notes without a type, when the others go into the cassettes
  Byte unused13{};
  Byte forgeryControl{};
  Bytes<6> unused15{};
};
