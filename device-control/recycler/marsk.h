// The Marsk recycler behind its interface. This class owns the parts and keeps operations apart; every rule is in one
// of the parts.
//
// An operation that moves notes or configures the device holds the gate for its whole length. Status, record and error
// code never wait for the gate; the record and the error code don't wait for the device either.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/movements/cash_in.h"
#include "device-control/recycler/movements/dispense.h"
#include "device-control/recycler/movements/present_status.h"
#include "device-control/recycler/movements/reset.h"
#include "device-control/recycler/movements/take_up.h"
#include "device-control/recycler/movements/unit_tester.h"
#include "device-control/recycler/operations/capabilities.h"
#include "device-control/recycler/operations/connection.h"
#include "device-control/recycler/operations/exchange.h"
#include "device-control/recycler/operations/initialise.h"
#include "device-control/recycler/operations/note_reports.h"
#include "device-control/recycler/operations/note_type_list.h"

class CMarsk : public IBillRecycler {
 public:
  CMarsk(CQelVornProperty& options, ExtraValues& extraValues);  // with the communication library
  CMarsk(CQelVornProperty& options, ExtraValues& extraValues, const DevCommEntries& entries);
  ~CMarsk() override;

  // Connection, start and status.
  int ConnectDevice() override;
  int DisconnectDevice() override;
  int Initialize(bool update, bool toStacker) override;
  int ConfigureCashUnit(bool toStacker) override;
  void SetFullInitialize() override;
  int GetDeviceStatus(DEVICESTATUS& status) override;
  std::string GetErrorCode() override;
  bool IsCommandBlocked() override;
  void AddStatusFlags(std::uint8_t bits) override;
  std::uint8_t GetStatusFlags() override;
  void GetConfiguration(DEVICECAPS& capabilities) override;
  bool IsFirmwareVersionAtLeast(std::string_view version) override;
  void GetOperationInfo(OPERATIONINFO& record) override;
  void GetAllNoteType(NoteTypes& types) override;
  int SetAllNoteType(const NoteTypes& types) override;
  void EmptyOperation() override;

  // Payout.
  int Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) override;
  int Present() override;
  int Calibrate(std::uint16_t step) override;
  int PrepareDispense() override;
  int Ready() override;
  int ReadyDirect(std::uint8_t option) override;
  void BeginCommand(int command) override;
  bool SetPresentStatus(PresentState state, bool clear) override;
  void SetTransactionValues(const Currency& currency) override;
  int Count() override;
  int OpenSafeDoor() override;

  // Shutters.
  int OpenShutter(std::uint16_t position, bool adjustError) override;
  int CloseShutter(std::uint16_t position, bool closeByMode, bool checkOuter) override;
  int OpenShutterCheck() override;
  int OpenOutterShutterCheck() override;
  int ResetOutterShutter() override;
  ShutterState GetShutterStatus(Shutter shutter) override;
  bool IsShutterCloseRequired() override;
  bool CashInSkewNote(int type) override;

  // Recovery.
  int Reject() override;
  int Retract(const RetractRequest& request) override;
  int Reset(std::uint8_t mode, std::uint16_t targetUnit, const RetractRequest& request) override;
  bool SetNotSaveFsnIfError(bool flag) override;

  // Cash-in.
  int CashInStart(bool useRecycleUnits) override;
  int CashIn(NOTENUMBERLIST& newNotes, bool closeRequired) override;
  int CashInEnd() override;
  int CashInRollBack() override;
  bool SetCashInStatus(CashInState status, int command) override;
  bool SetCashInLimit(int type, const Currency& currency, std::uint32_t value) override;
  void SetOperationState(std::uint16_t refusedNotes) override;
  bool GetRecoveryState() override;
  bool GetP6EventState() override;
  int GetP6Info(std::vector<LevelNotes>& levels) override;
  int ExecuteAutoRecovery4CashIn() override;
  void RequestReady() override;
  bool IsSupportCheckShutter4Count() override;

  // Units.
  bool HasUnitTables() override;
  int GetCashUnitInformation() override;
  int GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) override;
  bool IsReplenishSupported() override;
  bool IsExtendedInputSupported(bool anyFirmware) override;
  int SetCashUnitInformation(Service service, const LogicalUnits& units, bool exchange) override;
  bool UpdateCashUnitChangeMask(Service service, const LogicalUnits& units) override;
  int StartExchange(std::span<const std::uint16_t> unitNumbers) override;
  int EndExchange(Service service, const LogicalUnits& units) override;
  int TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed) override;
  int ConfigureCashInUnit(int logicalUnit, int mode, std::span<const std::uint16_t> noteIds) override;
  int Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool continuation) override;
  // No service asks for these two.
  AccountOutcome Account(const AccountOrder& order);
  int SetVdmTestMode(bool on);

  // Serial numbers.
  void ResetSerialInfoFile(int kind) override;
  int GetItemInfo(const ItemRequest& request, std::uint16_t& noteId, std::string& serialNumber,
                  P6Signature& signature) override;
  int GetItemInfoLevels(std::vector<LevelNotes>& levels) override;
  int GetCashinfoTransinfo(const CashInfoTransQuery& query, std::vector<CashInfoRow>& rows) override;
  int GetCashinfoSn(const CashInfoSnQuery& query, std::vector<CashInfoRow>& rows) override;
  int SetTransInfo(const TransactionInfo& information) override;
  int ReadEEPROM(std::string& serialNumber, std::string& recyclingUnitSerialNumber) override;
  int WriteSerialNo(std::string_view serialNumber, bool ofRecycler);  // else of the recycling unit; no service asks

  // Bill checker and firmware.
  int GetP6Signature(int level, int index, P6Signature& signature) override;
  int CreateP6Signature(P6Signature& signature) override;
  int GetTibrantSerialNo(std::string& serialNumber) override;

 private:
  // Takes the gate, traces the call and gives what `operation` gives.
  template <class Operation>
  auto gated(std::string_view name, Operation operation);
  void readyIfRequested();
  void sendRequestedReady();  // behind the gate

  Host host_;
  OperationRecord record_;
  DeviceFacts device_;
  InfoFiles files_;
  CashUnits units_;
  CQelDevCommWrapper link_;
  CommandRunner runner_;
  OperationState state_;
  Rotation rotation_;
  const Context context_{host_, device_, units_, runner_, state_, rotation_};
  CommandSet commands_{context_, link_, files_};

  Ticker ticker_;
  Connection connection_{context_, commands_, ticker_};
  Capabilities capabilities_{context_};
  NoteTypeList noteTypes_{context_};
  PresentStatus presentStatus_{context_};
  DeviceStatus status_{context_, commands_};
  UnitChecks checks_{context_, commands_.control};
  Shutters shutters_{context_, commands_, status_};
  Recovery recovery_{context_, commands_, checks_};
  Initialiser initialiser_{context_, commands_, checks_, status_};
  Dispenser dispenser_{context_, commands_, recovery_, shutters_, checks_};
  Resetter resetter_{context_, commands_, initialiser_, recovery_, shutters_, checks_};
  Depositor depositor_{context_, commands_, recovery_, checks_};
  NoteReports reports_{context_, commands_};
  Exchange exchange_{context_, commands_, initialiser_, checks_};
  UnitTester tester_{context_, commands_.dispense, recovery_};
  TakeUp takeUp_{context_, commands_.account, recovery_};

  std::atomic<bool> readyRequested_ = false;
  std::mutex gate_;
};
