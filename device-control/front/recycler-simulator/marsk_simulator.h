// A recycler without a device, for tests of the service front. It knows where every note is: in a cash unit, in the
// escrow, in the slot, with the customer or with the operator. Movements carry notes from one place to another, so they
// always add up. marsk_simulator.cpp: all but the movements. movements.cpp: these.
//
// Technicians' settings steer it as well. Below SOFTWARE\ATM\DevInfo\Vorn\SIMULATOR, DEVICE_STATUS has dwOffline; each
// cash unit (CassetteA ...) has dwMissing, SerialNum, Currency and UnitID, whose last four digits may name a note set;
// CashIn has the notes that a customer puts in, by note ID.
#pragma once

#include <chrono>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "device-control/front/recycler-simulator/simulated_units.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/host.h"
#include "device-control/support/cash_info.h"
#include "platform/worker.h"

class CMarskSimulator : public IBillRecycler {
 public:
  using Notes = SimulatedUnits::Notes;
  using Milliseconds = std::chrono::milliseconds;

  struct Setup {
    std::vector<SimulatedUnits::Cassette> cassettes{
        {100, 1000}, {50, 1000}, {20, 1000}, {10, 1000}, {5, 1000}};  // A to E, if the record is new
    Milliseconds movement{0};
    Milliseconds signature{0};  // the bill checker is slow to hand one out
    // How long the customer needs to put notes in or take them. Without it he does so only when the test says so.
    std::optional<Milliseconds> customer{};
    bool safeDoor = false, cashInLimit = false;  // it has them
  };

  enum class Movement {
    Dispense,
    Present,
    Reject,
    Retract,
    OpenShutter,
    CloseShutter,
    CashIn,
    CashInEnd,
    RollBack,
    Reset,
    Test,
    TakeUp
  };
  struct Fault {
    int result = 0;
    bool moves = false;        // the notes, or the shutter, move all the same
    bool deviceError = false;  // and the device stays in its error state
    bool throws = false;
  };

  CMarskSimulator(Host& host, Setup setup);
  explicit CMarskSimulator(Host& host) : CMarskSimulator(host, Setup()) {}
  ~CMarskSimulator() override;

  // What the outside world does.
  void takeNotes();                      // out of an open slot
  void insertNotes(const Notes& notes);  // into it
  void dropNoteWhenClosing();            // one of those just taken falls back as the shutter closes
  void takeNotesWhenClosing();           // in the last moment
  void setAbnormalMode(bool on);         // the mode in which technicians work on the device
  void moveSafeDoor(bool open);
  void addRows(const std::vector<CashInfoRow>& rows);  // to the database

  // What goes wrong next. Faults of one movement queue up. One with the result 0 that doesn't move is a test that
  // doesn't finish, or a take-up that brings nothing.
  void failNext(Movement movement, const Fault& fault, int times = 1);
  void failCassette(int cassette, int notesLeft);  // it gives only so many more and is inoperative then
  void refuseNext(const Notes& notes);             // when they are counted
  void showSkewedNote(int looks);                  // after so many it has slipped into place
  void heal();                                     // nothing of all this any more

  struct Places {
    Notes units, escrow, slot, customer;
    bool shutterOpen = false;
    Notes operators{};  // less what they have put in
  };
  Places places() const;
  int configurations() const;  // calls of ConfigureCashUnit
  int noteIdOf(int value) const;

  int ConnectDevice() override;
  int DisconnectDevice() override;
  int Initialize(bool update, bool toStacker) override;
  int GetDeviceStatus(DEVICESTATUS& status) override;
  void GetConfiguration(DEVICECAPS& capabilities) override;
  void GetOperationInfo(OPERATIONINFO& record) override;
  int GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) override;

  int Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) override;
  int Present() override;
  int Reject() override;
  int Retract(const RetractRequest& request) override;
  int OpenShutter(std::uint16_t position, bool adjustError) override;
  int CloseShutter(std::uint16_t position, bool closeByMode, bool checkOuter) override;

  int CashInStart(bool useRecycleUnits) override;
  int CashIn(NOTENUMBERLIST& newNotes, bool closeRequired) override;
  int CashInEnd() override;
  int CashInRollBack() override;
  bool CashInSkewNote(int type) override;

  void GetAllNoteType(NoteTypes& types) override;
  int GetP6Info(std::vector<LevelNotes>& levels) override;
  int GetItemInfoLevels(std::vector<LevelNotes>& levels) override;

  bool SetCashInStatus(CashInState status, int command) override;
  bool SetPresentStatus(PresentState state, bool clear) override;
  void SetTransactionValues(const Currency& currency) override;
  std::string GetErrorCode() override;
  int ConfigureCashUnit(bool toStacker) override;
  int ReadEEPROM(std::string& serialNumber, std::string& recyclingUnitSerialNumber) override;
  int GetTibrantSerialNo(std::string& serialNumber) override;
  void AddStatusFlags(std::uint8_t bits) override;
  std::uint8_t GetStatusFlags() override;
  ShutterState GetShutterStatus(Shutter shutter) override;
  bool HasUnitTables() override { return true; }

  int Reset(std::uint8_t mode, std::uint16_t targetUnit, const RetractRequest& request) override;
  int ExecuteAutoRecovery4CashIn() override;
  int Calibrate(std::uint16_t step) override;
  int TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed) override;
  int Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool continuation) override;
  int SetCashUnitInformation(Service service, const LogicalUnits& units, bool exchange) override;
  bool UpdateCashUnitChangeMask(Service service, const LogicalUnits& units) override;
  int EndExchange(Service service, const LogicalUnits& units) override;

  int SetAllNoteType(const NoteTypes& types) override;
  int ConfigureCashInUnit(int logicalUnit, int mode, std::span<const std::uint16_t> noteIds) override;
  bool SetCashInLimit(int type, const Currency& currency, std::uint32_t value) override;
  int CreateP6Signature(P6Signature& signature) override;
  int GetP6Signature(int level, int index, P6Signature& signature) override;
  // They ask for numbers only, not for times.
  int GetCashinfoTransinfo(const CashInfoTransQuery& query, std::vector<CashInfoRow>& rows) override;
  int GetCashinfoSn(const CashInfoSnQuery& query, std::vector<CashInfoRow>& rows) override;

  // Movements without notes, and questions that this recycler answers with no.
  int OpenOutterShutterCheck() override { return 0; }
  int OpenShutterCheck() override { return 0; }
  int PrepareDispense() override { return 0; }
  int Ready() override { return ReadyDirect(129); }
  int ReadyDirect(std::uint8_t option) override;
  int ResetOutterShutter() override { return 0; }
  int GetCashUnitInformation() override { return 0; }
  bool GetP6EventState() override { return false; }
  bool IsShutterCloseRequired() override { return false; }
  bool IsReplenishSupported() override { return true; }
  bool IsExtendedInputSupported(bool) override { return false; }
  bool IsCommandBlocked() override { return false; }
  bool IsFirmwareVersionAtLeast(std::string_view version) override { return units_.device().isAtLeast(version); }
  bool IsSupportCheckShutter4Count() override { return false; }
  bool GetRecoveryState() override { return false; }
  int StartExchange(std::span<const std::uint16_t>) override { return 0; }
  int SetTransInfo(const TransactionInfo&) override { return 0; }
  int GetItemInfo(const ItemRequest&, std::uint16_t&, std::string&, P6Signature&) override { return 0; }
  bool SetNotSaveFsnIfError(bool flag) override { return flag; }
  void EmptyOperation() override {}
  void BeginCommand(int) override {}
  void SetOperationState(std::uint16_t) override {}
  void ResetSerialInfoFile(int) override {}
  void SetFullInitialize() override {}
  void RequestReady() override {}

  // Not supported.
  int Count() override;
  int OpenSafeDoor() override;

 private:
  // One movement: the link is held while it lasts, the state when it has come to its end.
  class Turn {
   public:
    Turn(CMarskSimulator& recycler, const char* what)
        : link_(recycler.link_), state_(recycler.state_, std::defer_lock) {
      recycler.move(what);
      state_.lock();
    }

   private:
    const std::lock_guard<std::mutex> link_;
    std::unique_lock<std::mutex> state_;
  };

  int give(PCUINFO& unit, std::size_t place, int wanted);
  void takeBack(std::uint16_t area);
  void bookLaterBundle(bool presented);
  void bookPresented(const Delivered& delivered, int sign);
  void bookOperator(const Notes& unitsBefore);

  void move(const char* what) const;  // the time it takes; nobody else moves meanwhile
  Fault fault(Movement movement);     // the next one that was asked for
  bool showsSkewedNote();             // each look counts
  void customerActs(void (CMarskSimulator::*action)());
  void insertUsualNotes();

  Host& host_;
  const Setup setup_;

  std::mutex link_;           // held by each movement and each look at the sensors, as by the link to a real device
  mutable std::mutex state_;  // for all below
  SimulatedUnits units_;
  OPERATIONINFO& record_ = units_.record();
  std::vector<CashInfoRow> rows_;
  Notes escrow_, slot_, customer_, operator_, refused_;
  std::optional<Delivered> laterBundle_;        // of a split payout, behind the shutter
  bool isLaterBundleBooked_ = false;            // as presented cash
  std::array<int, kCassettes> notPresented_{};  // notes of each cassette that lie behind the shutter
  bool shutterOpen_ = false, safeDoorOpen_ = false;
  std::uint8_t statusFlags_ = 0;
  int skewedLooks_ = 0, configurations_ = 0;
  bool dropsNote_ = false, snatches_ = false;
  std::map<Movement, std::deque<Fault>> faults_;
  std::map<int, int> failingCassettes_;  // notes that they still give

  Worker hands_;  // of the customer; last, since they reach for all the others
};
