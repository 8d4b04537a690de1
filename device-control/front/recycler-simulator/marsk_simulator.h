// A recycler without a device, for tests of the service front. It knows where every note is: in a cash unit, in the
// escrow, in the slot or with the customer. Movements carry notes from one place to another, so they always add up.
//
// Technicians' settings steer it as well: below SOFTWARE\ATM\DevInfo\Vorn\SIMULATOR, DEVICE_STATUS has dwOffline, each
// cash unit (CassetteA ...) dwMissing, and CashIn the notes that a customer puts in, by note ID.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/data/host.h"
#include "platform/worker.h"

class CMarskSimulator : public IBillRecycler {
 public:
  using Notes = std::map<int, int>;  // by note ID; 0 are notes of no known type
  using Milliseconds = std::chrono::milliseconds;

  struct Cassette {
    int value;
    int notes;
  };
  struct Setup {
    std::vector<Cassette> cassettes{{100, 1000}, {50, 1000}, {20, 1000}, {10, 1000}, {5, 1000}};  // A to E, in CNY
    Milliseconds movement{0};
    Milliseconds signature{0};  // the bill checker is slow to hand one out
    // How long the customer needs to put notes in or take them. Without it he does so only when the test says so.
    std::optional<Milliseconds> customer{};
  };

  enum class Movement { Dispense, Present, Reject, Retract, OpenShutter, CloseShutter, CashIn, CashInEnd, RollBack };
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

  // What goes wrong next. Faults of one movement queue up.
  void failNext(Movement movement, const Fault& fault, int times = 1);
  void failCassette(int cassette, int notesLeft);  // it gives only so many more and is inoperative then
  void refuseNext(const Notes& notes);             // when they are counted
  void showSkewedNote(int looks);
  void heal();  // nothing of all this any more

  struct Places {
    Notes units, escrow, slot, customer;
    bool shutterOpen = false;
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
  bool IsReplenishSupported() override { return false; }
  bool IsExtendedInputSupported(bool) override { return false; }
  bool IsCommandBlocked() override { return false; }
  bool IsFirmwareVersionAtLeast(std::string_view version) override { return facts_.isAtLeast(version); }
  bool IsSupportCheckShutter4Count() override { return false; }
  bool GetRecoveryState() override { return false; }
  bool UpdateCashUnitChangeMask(Service, const LogicalUnits&) override { return false; }
  bool SetCashInLimit(int, const Currency&, std::uint32_t) override { return false; }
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
  int Calibrate(std::uint16_t) override;
  int SetCashUnitInformation(Service, const LogicalUnits&, bool) override;
  int Reset(std::uint8_t, std::uint16_t, const RetractRequest&) override;
  int TestCashUnit(const RetractRequest&, std::span<bool>, bool&) override;
  int StartExchange(std::span<const std::uint16_t>) override;
  int EndExchange(Service, const LogicalUnits&) override;
  int SetAllNoteType(const NoteTypes&) override;
  int GetP6Signature(int, int, P6Signature&) override;
  int GetItemInfo(const ItemRequest&, std::uint16_t&, std::string&, P6Signature&) override;
  int ConfigureCashInUnit(int, int, std::span<const std::uint16_t>) override;
  int CreateP6Signature(P6Signature&) override;
  int Takeup(NoteCounts&, NoteCounts&, TakenNotes&, bool) override;
  int GetCashinfoTransinfo(const CashInfoTransQuery&, std::vector<CashInfoRow>&) override;
  int GetCashinfoSn(const CashInfoSnQuery&, std::vector<CashInfoRow>&) override;
  int SetTransInfo(const TransactionInfo&) override;
  int ExecuteAutoRecovery4CashIn() override;

 private:
  void buildUnits();
  void mapUnits();
  void updateUnitStatus();
  void store(PCUINFO& unit, const Notes& notes);
  void storeInRecyclers(Notes notes);
  int give(PCUINFO& unit, std::size_t place, int wanted);
  void bookPresented(const Delivered& delivered, bool continuation);

  void move(const char* what) const;  // the time it takes; nobody else moves meanwhile
  Fault fault(Movement movement);     // the next one that was asked for
  void customerActs(void (CMarskSimulator::*action)());
  void insertUsualNotes();

  Host& host_;
  const Setup setup_;
  DeviceFacts facts_;

  std::mutex link_;           // held by each movement and each look at the sensors, as by the link to a real device
  mutable std::mutex state_;  // for all below
  OPERATIONINFO record_;
  Notes escrow_, slot_, customer_, refused_;
  std::array<int, kCassettes> notPresented_{};  // notes of each cassette that lie behind the shutter
  bool shutterOpen_ = false;
  std::uint8_t statusFlags_ = 0;
  int skewedLooks_ = 0, configurations_ = 0;
  bool dropsNote_ = false, snatches_ = false;
  std::map<Movement, std::deque<Fault>> faults_;
  std::map<int, int> failingCassettes_;  // notes that they still give

  Worker hands_;  // of the customer; last, since they reach for all the others
};
