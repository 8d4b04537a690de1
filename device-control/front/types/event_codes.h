// The events that the programs of the terminal hear, by their XFS numbers, and the numbers in their data.
#pragma once

enum EventCode {
  // Dispenser.
  kSafeDoorOpened = 301,
  kSafeDoorClosed = 302,
  kUnitThreshold = 303,
  kUnitChanged = 304,
  kTellerChanged = 305,
  kDelayedDispense = 306,
  kDispenseStarted = 307,
  kUnitFailed = 308,
  kNotesTaken = 309,
  kPartialDispense = 310,
  kBundleDispensed = 311,
  kNotesPresented = 313,
  kCountsChanged = 314,
  kIncompleteDispense = 315,
  kNoteError = 316,
  kMediaDetected = 317,
  kSuspectNotes = 318,
  kDeviceMoved = 319,
  kPowerSaveChanged = 320,

  // Cash-in service.
  kCimSafeDoorOpened = 1301,
  kCimSafeDoorClosed = 1302,
  kCimUnitThreshold = 1303,
  kCimUnitChanged = 1304,
  kCimTellerChanged = 1305,
  kCimUnitFailed = 1306,
  kCimNotesTaken = 1307,
  kCimCountsChanged = 1308,
  kCimInputRefused = 1309,
  kCimNotesPresented = 1310,
  kCimNotesInserted = 1311,
  kCimNoteError = 1312,
  kCimPartialCashIn = 1313,
  kCimMediaDetected = 1314,
  kCimSuspectNotes = 1315,
  kCimItemInfoAvailable = 1316,
  kCimInsertNotes = 1317,
  kCimDeviceMoved = 1318,
  kCimPowerSaveChanged = 1319,
  kCimPartialReplenish = 1398,
  kCimBundleReplenished = 1399,
};

// wFailure of a unit that failed.
enum UnitFailure { kFailureEmpty = 1, kFailureError = 2, kFailureLocked = 5, kFailureNotConfigured = 8 };
enum RefusalReason { kRefusedInvalidNote = 2, kRefusedDepositFailed = 4, kRefusedStackerFull = 6 };
enum NoteErrorReason { kNoteSkewed = 3 };

enum SystemEventKind { kSystemHardwareError = 2 };
enum SystemAction { kAsksForReset = 1, kAsksForMaintenance = 16 };
