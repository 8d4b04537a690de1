// The configuration of the device: what the host sets with 'W' and reads back with 'R'.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "device-control/recycler/data/records.h"

struct InitialInfo {
  struct Limits {
    U16 maximum, minimum;
  };

  // Until the note lists the record is the same for every device.
  struct Head {
    Byte billCheckerType;
    Byte p6Control;
    Byte testMode;
    Bytes<4> unused3;
    U16 inhibited;  // two bits for each cassette: deposit, dispense
    Byte noRetractUnit;
    Byte handlesRetractedNotes;
    Byte always1;
    Byte standInUnit;
    Bytes<2> unused13;
    Byte checksFoldedNotes;
    std::array<Limits, kCassettes> cassetteLimits;
    Bytes<4> unused36;
    U16 rejectMaximum, retractMaximum, forgeryMaximum;
    Bytes<2> unused46;
    Byte currencies;
    Bytes<10> nations;  // one for each currency
    Bytes<2> unused59;
  } head;

  // What each cassette and the reject unit may take.
  std::array<std::vector<NoteCode>, 6> accepted;

  // Whether serial numbers are read, and what becomes of a note whose number comes twice. 0 is off; the device gives 1
  // and 2 their meaning.
  struct SerialModes {
    Byte cashIn{};
    Bytes<2> unused833{};
    Byte dispense{}, retract{};
    Bytes<3> unused837{};
    Byte checksRegister{};
    Bytes<3> unused841{};
    Byte overlapCashIn{}, overlapEnd{}, overlapRollBack{}, overlapDispense{}, overlapFromSlot{}, overlapRetract{};
    Bytes<2> unused850{};
  };

  // Behind the note lists.
  struct Tail {
    Bytes<kCassettes> modes;  // 0 off, 1 deposit, 2 dispense, 3 both
    Byte maxRejectCount;
    Byte setBcInfo;
    Byte checkerKind;  // 1 real notes, else test notes
    Byte level;
    Byte imageSaveMode;
    Byte ecbTest;
    Text<14> time;  // of the last set
    Byte checksDispenseRejects;
    Byte checksInitialCount;
    U16 level2Position;
    // Cash-in, store, roll-back, dispense, dispense reject, slot to escrow, escrow to unit, account.
    Bytes<8> checkerLevels;
    Bytes<2> unused824;
    Byte doubleNotes;
    Byte unused827;
    Byte sensorCount;
    Byte cassettesFromHost;
    Byte disablesRejectButton;
    Byte unused831;
    SerialModes serialNumbers;
    U16 abnormalSerialPosition;
    Byte abnormalSerialOnRollBack;
    Byte unreadSerial;
    Byte unreadSerialCharacter;
    Bytes<39> unused857;
  } tail;

  // Its notes and modes are those of the units. Before that it would switch all cassettes off.
  bool namesUnits = false;

  std::vector<Byte> encode(int codes) const;  // 896 or 2,480 bytes
  static InitialInfo decode(std::span<const Byte> record, int codes);
  // The same settings in a device with lists of so many codes; the time doesn't count.
  bool sameAs(const InitialInfo& other, int codes) const;
};

// The bits of a cassette in `inhibited`.
constexpr int depositBit(std::size_t cassette) { return 0x1 << (2 * cassette); }
constexpr int dispenseBit(std::size_t cassette) { return 0x2 << (2 * cassette); }
// Both bits of a cassette; none for the other units.
constexpr int inhibitBits(std::size_t unit) { return unit < kCassettes ? depositBit(unit) | dispenseBit(unit) : 0; }
