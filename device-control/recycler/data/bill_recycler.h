// The interface of the recycler: all that the service front asks of it. CMarsk drives the device; tests of the
// front use a simulated recycler behind the same interface.
//
// Operations that return int give 0 for success or an XFS result code (device-control/support/xfs_codes.h).
// The front calls ConnectDevice once, then Initialize(true, false); all else only after a successful connect.
// GetOperationInfo and GetErrorCode never wait for the device.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "device-control/recycler/data/records.h"

enum class Service { Cim, Cdm };  // cash-in service, dispenser

inline LogicalUnits& tableOf(Service service, OPERATIONINFO& record) {
  return service == Service::Cdm ? record.cdmUnits : record.cimUnits;
}
inline const LogicalUnits& tableOf(Service service, const OPERATIONINFO& record) {
  return service == Service::Cdm ? record.cdmUnits : record.cimUnits;
}

enum class Shutter { Inner, Outer, Both };

// The numbers of all states are the XFS status codes that the front passes on.
enum DeviceState : std::uint16_t {
  kDeviceOnline = 0,
  kDeviceOffline = 1,
  kDeviceMissing = 3,
  kDeviceError = 4,
  kDeviceBusy = 6,  // only the front says so, while a command runs
};
enum SafeDoorState : std::uint16_t { kSafeDoorNotSupported = 1, kSafeDoorIsOpen = 2, kSafeDoorIsClosed = 3 };
// Whether the acceptor or the dispenser can work: with all its cash units, with some of them, or not at all.
enum ServiceState : std::uint16_t { kServiceOk = 0, kServiceLimited = 1, kServiceStopped = 2, kServiceUnknown = 3 };
enum StackerState : std::uint16_t { kStackerEmpty = 0, kStackerNotEmpty = 1, kStackerFull = 2, kStackerUnknown = 4 };
enum StackerItems : std::uint16_t { kItemsOutOfReach = 1, kItemsUnknown = 2, kItemsNone = 4 };
enum ReaderState : std::uint16_t { kReaderOk = 0, kReaderInoperative = 1, kReaderUnknown = 2 };
enum ShutterState : std::uint16_t { kShutterClosed = 0, kShutterOpen = 1, kShutterJammed = 2, kShutterUnknown = 3 };
enum SlotState : std::uint16_t { kSlotEmpty = 0, kSlotNotEmpty = 1, kSlotUnknown = 2 };
enum TransportState : std::uint16_t { kTransportOk = 0, kTransportInoperative = 1, kTransportUnknown = 2 };
enum PathState : std::uint16_t { kPathEmpty = 0, kPathNotEmpty = 1, kPathUnknown = 3 };  // notes in the transport
enum DevicePosition : std::uint16_t { kInPosition = 0, kNotInPosition = 1, kPositionUnknown = 2 };

struct DEVICESTATUS {
  struct Position {
    ShutterState shutter = kShutterClosed;
    SlotState status = kSlotEmpty;
    TransportState transport = kTransportOk;
    PathState transportStatus = kPathEmpty;
    bool hand = false;  // something is in the slot
    bool operator==(const Position&) const = default;
  };

  DeviceState device = kDeviceOnline;
  SafeDoorState safeDoor = kSafeDoorNotSupported;
  ServiceState acceptor = kServiceOk;  // both unknown while offline, else computed by the front
  ServiceState dispenser = kServiceOk;
  StackerState cashInStacker = kStackerEmpty;    // the escrow
  StackerState dispenseStacker = kStackerEmpty;  // the slot behind the shutter; it is never full
  StackerItems stackerItems = kItemsNone;
  ReaderState billReader = kReaderOk;
  Position input, output;
  DevicePosition devicePosition = kInPosition;
  std::uint16_t powerSaveRecoveryTime = 0;

  bool operator==(const DEVICESTATUS&) const = default;
};

// A place of which nothing is known neither holds notes nor is empty.
constexpr bool holdsNotes(const DEVICESTATUS::Position& slot) { return slot.status == kSlotNotEmpty; }
constexpr bool holdsNotes(StackerState stacker) { return stacker == kStackerNotEmpty || stacker == kStackerFull; }
constexpr bool isEmpty(const DEVICESTATUS::Position& slot) { return slot.status == kSlotEmpty; }
constexpr bool isEmpty(StackerState stacker) { return stacker == kStackerEmpty; }
constexpr bool isFree(const DEVICESTATUS::Position& slot) { return isEmpty(slot) && !slot.hand; }
constexpr bool canWork(ServiceState service) { return service == kServiceOk || service == kServiceLimited; }

// Of a device that doesn't answer.
constexpr DEVICESTATUS unknownStatus(DeviceState device) {
  constexpr DEVICESTATUS::Position kUnknown{kShutterUnknown, kSlotUnknown, kTransportUnknown, kPathUnknown, false};
  return {.device = device,
          .acceptor = kServiceUnknown,
          .dispenser = kServiceUnknown,
          .cashInStacker = kStackerUnknown,
          .dispenseStacker = kStackerUnknown,
          .stackerItems = kItemsUnknown,
          .billReader = kReaderUnknown,
          .input = kUnknown,
          .output = kUnknown,
          .devicePosition = kPositionUnknown};
}

// What a shutter is moved for. The low byte addresses the cash-in side, the high byte the outer shutter.
constexpr std::uint16_t kPlainMove = 0, kForInsertion = 1, kCashInSide = 4, kForSignatureNote = 128, kHandBack = 512;
constexpr int kReadyFailed = -100;  // result of an open: the device couldn't get ready to take notes

// Bits of the status flags. While one is set the device counts as broken.
constexpr std::uint8_t kCommandFailed = 0x01, kOutOfPosition = 0x04, kUtcError = 0x10, kCassettesChanged = 0x20;

struct DEVICECAPS {
  std::uint16_t type = 1;
  std::uint16_t maxCashInItems = 0;
  std::uint16_t maxDispenseItems = 0;
  bool compound = true;
  bool shutter = true;
  bool cimShutterControl = false;
  bool cdmShutterControl = false;
  bool safeDoor = false;
  bool cashBox = false;
  bool refill = false;
  std::uint16_t cimIntermediateStacker = 0;  // notes that it holds
  bool cdmIntermediateStacker = true;
  bool itemsTakenSensor = true;
  bool itemsInsertedSensor = true;
  std::uint16_t positions = 0x204;
  std::uint16_t moveItems = 2;
  std::uint16_t exchangeType = 1;
  std::uint16_t cimRetractAreas = 9;
  std::uint16_t cdmRetractAreas = 9;
  std::uint16_t cimTransportActions = 4;
  std::uint16_t cdmTransportActions = 8;
  std::uint16_t cimStackerActions = 4;
  std::uint16_t cdmStackerActions = 8;
  std::uint32_t itemInfoTypes = 0;
  bool compareSignatures = false;
  bool powerSaveControl = false;
  bool prepareDispense = false;
  bool replenish = false;
  std::uint16_t cashInLimit = 0;
};

using NoteCounts = std::array<std::uint32_t, kUnits>;  // one for each logical unit, in table order

// What one dispense has moved to the stacker and what still lies there, also when the dispense failed. Notes that it
// has cleared away itself don't count.
struct Delivered {
  Currency currency;
  std::uint64_t amount = 0;
  NoteCounts counts{};
};

constexpr std::uint16_t kToRetractUnit = 1, kToTransport = 2, kToEscrow = 4, kToCassette = 8, kToRejectUnit = 32;
struct RetractRequest {
  std::uint16_t position = 0;
  std::uint16_t area = 0;  // one of the above
  std::uint32_t index = 0;
  bool ofPayIn = true;  // false: the notes in the slot are from the cassettes, and no pay-in's list may name them
};

// Bits of a reset's mode; 0 is that of the cash-in service. "Default": the terminal hasn't said where the notes go.
constexpr std::uint8_t kResetByDispenser = 0x01, kResetDispenserDefault = 0x10, kResetCashInDefault = 0x20;

struct LevelNotes {  // notes of one level of the last operation
  std::uint16_t level = 0;
  NOTENUMBERLIST notes;
};
struct P6Signature {
  std::uint16_t noteId = 0;
  std::uint32_t orientation = 5;  // 5: unknown
  std::vector<Byte> data;
};
struct ItemRequest {
  std::uint16_t level = 0;
  std::uint16_t index = 0;
  std::uint32_t kind = 0;  // 1: serial number
};
struct TakenNotes {
  NOTENUMBERLIST notes;
  std::uint32_t rejected = 0;
};

// Of the cash-information database.
struct CashInfoSnQuery;
struct CashInfoTransQuery;
struct CashInfoRow;
struct TransactionInfo {
  std::string journalNo;
  std::string accountNo;
};

class IBillRecycler {
 public:
  virtual ~IBillRecycler() = default;

  // Connection, start and status.

  virtual int ConnectDevice() = 0;
  virtual int DisconnectDevice() = 0;
  // `update`: with the firmware check and the ready step. `toStacker`: notes on the path are rejected.
  // kConnectionLost, only with `update`: the device fell silent. Whoever asks it more waits for a whole time-out again.
  virtual int Initialize(bool update, bool toStacker) = 0;
  virtual int ConfigureCashUnit(bool toStacker) = 0;
  virtual void SetFullInitialize() = 0;  // the next initialise also looks for forgeries
  virtual int GetDeviceStatus(DEVICESTATUS& status) = 0;
  virtual std::string GetErrorCode() = 0;  // seven characters, "0000000" for none
  virtual bool IsCommandBlocked() = 0;     // notes of an unknown type have stopped the device
  virtual void AddStatusFlags(std::uint8_t bits) = 0;
  virtual std::uint8_t GetStatusFlags() = 0;
  virtual void GetConfiguration(DEVICECAPS& capabilities) = 0;
  virtual bool IsFirmwareVersionAtLeast(std::string_view version) = 0;
  virtual void GetOperationInfo(OPERATIONINFO& record) = 0;
  virtual int SetAllNoteType(const NoteTypes& types) = 0;

  // Payout.

  // Moves notes to the stacker. `continuation`: the next part of a payout whose presented cash adds up.
  // Such a part stays in it only if it is whole, and only if Present gives it.
  virtual int Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) = 0;
  virtual int Present() = 0;
  virtual int Calibrate(std::uint16_t step) = 0;     // 1 makes ready for a dispense, 2 ends that
  virtual int Ready() = 0;                           // ends a payout
  virtual int ReadyDirect(std::uint8_t option) = 0;  // the same command alone: the payout goes on
  virtual void BeginCommand(int command) = 0;        // 300 to 399: no payout is under way any more
  // False: it isn't on the disk, and a new start would tell the state before.
  virtual bool SetPresentStatus(PresentState state, bool clear) = 0;
  virtual int Count() = 0;
  virtual int OpenSafeDoor() = 0;

  // Shutters.

  // `position`: kPlainMove and its like. `adjustError`: a failure is judged by where shutter and notes are then.
  virtual int OpenShutter(std::uint16_t position, bool adjustError) = 0;
  virtual int CloseShutter(std::uint16_t position, bool closeByMode, bool checkOuter) = 0;
  virtual int OpenShutterCheck() = 0;  // that it could open
  virtual int OpenOutterShutterCheck() = 0;
  virtual int ResetOutterShutter() = 0;
  virtual ShutterState GetShutterStatus(Shutter shutter) = 0;  // closed, open, or unknown: a sensor failed
  virtual bool IsShutterCloseRequired() = 0;
  virtual bool CashInSkewNote(int type) = 0;  // false also when the sensors can't be read

  // Recovery.

  virtual int Reject() = 0;
  virtual int Retract(const RetractRequest& request) = 0;
  // With target 0 the notes that it finds go into the slot, else where the request says.
  virtual int Reset(std::uint8_t mode, std::uint16_t targetUnit, const RetractRequest& request) = 0;
  virtual bool SetNotSaveFsnIfError(bool flag) = 0;  // against its name, it is false that leaves no records

  // Cash-in.

  virtual int CashInStart(bool useRecycleUnits) = 0;
  // `newNotes`: what the escrow has gained, also after a failure.
  virtual int CashIn(NOTENUMBERLIST& newNotes, bool closeRequired) = 0;
  virtual int CashInEnd() = 0;
  virtual int CashInRollBack() = 0;
  // False: it isn't on the disk. A pay-in that was to begin hasn't then, and the state is what it was.
  virtual bool SetCashInStatus(CashInState status, int command) = 0;
  virtual bool SetCashInLimit(int type, const Currency& currency, std::uint32_t value) = 0;
  virtual bool GetP6EventState() = 0;  // doubted notes were found
  virtual int GetP6Info(std::vector<LevelNotes>& levels) = 0;
  virtual bool GetRecoveryState() = 0;           // a count has failed, and all of its notes can go back
  virtual int ExecuteAutoRecovery4CashIn() = 0;  // they go into the slot
  virtual void RequestReady() = 0;               // the ready step after a cash-in, left to the recycler's own thread
  virtual bool IsSupportCheckShutter4Count() = 0;

  // Units.

  virtual bool HasUnitTables() = 0;  // false: the device hasn't told its units yet, the record holds old ones
  // Takes the status just read. Configures the cash units again when a missing one has come back.
  virtual int GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) = 0;
  virtual bool IsReplenishSupported() = 0;
  virtual bool IsExtendedInputSupported(bool anyFirmware) = 0;
  virtual int SetCashUnitInformation(Service service, const LogicalUnits& units, bool exchange) = 0;
  virtual bool UpdateCashUnitChangeMask(Service service,
                                        const LogicalUnits& units) = 0;  // locks only; true: others hold now
  virtual int StartExchange(std::span<const std::uint16_t> unitNumbers) = 0;
  virtual int EndExchange(Service service, const LogicalUnits& units) = 0;
  // `tested` runs over the physical units of all logical units of the dispenser, as far as it reaches. A cassette whose
  // flag is set is left out; one that can't give a note gets it.
  virtual int TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed) = 0;
  // `logicalUnit`: its place in the cash-in table, from 0.
  virtual int ConfigureCashInUnit(int logicalUnit, int mode, std::span<const std::uint16_t> noteIds) = 0;
  // `requested` keeps what no unit could give; `taken` and `notes` add up over calls.
  virtual int Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool continuation) = 0;

  // Serial numbers.

  // Empties SNRInfo.ini: kind 0 before any operation, 1 before a retract, 2 before a store.
  virtual void ResetSerialInfoFile(int kind) = 0;
  virtual int GetItemInfo(const ItemRequest& request, std::uint16_t& noteId, std::string& serialNumber,
                          P6Signature& signature) = 0;
  virtual int GetItemInfoLevels(std::vector<LevelNotes>& levels) = 0;
  // Both searches give no XFS code: 1 when rows were found, else 0. They never wait for an operation.
  virtual int GetCashinfoTransinfo(const CashInfoTransQuery& query, std::vector<CashInfoRow>& rows) = 0;
  virtual int GetCashinfoSn(const CashInfoSnQuery& query, std::vector<CashInfoRow>& rows) = 0;
  virtual int SetTransInfo(const TransactionInfo& information) = 0;
  virtual int ReadEEPROM(std::string& serialNumber, std::string& recyclingUnitSerialNumber) = 0;

  // Bill checker and firmware.

  virtual int GetP6Signature(int level, int index, P6Signature& signature) = 0;
  virtual int CreateP6Signature(P6Signature& signature) = 0;
  virtual int GetTibrantSerialNo(std::string& serialNumber) = 0;

  // No request of an application needs these.

  virtual void EmptyOperation() = 0;
  virtual void GetAllNoteType(NoteTypes& types) = 0;
  virtual int GetCashUnitInformation() = 0;
  virtual int PrepareDispense() = 0;
  virtual void SetOperationState(std::uint16_t refusedNotes) = 0;
  virtual void SetTransactionValues(const Currency& currency) = 0;
};
