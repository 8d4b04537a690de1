// The Marsk recycler behind its interface. This class owns the parts and keeps operations apart; every rule is in one
// of the parts.
//
// An operation that moves notes or configures the device holds the gate for its whole length. Status, record and error
// code never wait for the gate; the record and the error code don't wait for the device either.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/operations/dispense.h"
#include "device-control/recycler/operations/initialise.h"

class CMarsk : public IBillRecycler {
 public:
  CMarsk(CQelVornProperty& options, ExtraValues& extraValues);  // with the communication library
  CMarsk(CQelVornProperty& options, ExtraValues& extraValues, const DevCommEntries& entries);
  ~CMarsk() override;

  int ConnectDevice() override;
  int DisconnectDevice() override;
  int Initialize(bool update, bool toStacker) override;
  int GetDeviceStatus(DEVICESTATUS& status) override;
  void GetConfiguration(DEVICECAPS& capabilities) override;
  void GetOperationInfo(OPERATIONINFO& record) override;
  int GetCheckChangedCashUnitInfo(const DEVICESTATUS& status) override;
  int GetCashUnitInformation() override;
  int SetCashUnitInformation(Service, const LogicalUnits&, bool) override;
  bool UpdateCashUnitChangeMask(Service, const LogicalUnits&) override;

  int Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) override;
  int Count() override;
  int Present() override;
  int Reject() override;
  int Retract(const RetractRequest&) override;
  int OpenShutter(std::uint16_t position, bool adjustError) override;
  int CloseShutter(std::uint16_t position, bool closeByMode, bool checkOuter) override;
  int OpenOutterShutterCheck() override;
  int OpenShutterCheck() override;
  int OpenSafeDoor() override;
  int Calibrate(std::uint16_t step) override;
  int Reset(std::uint8_t, std::uint16_t, const RetractRequest&) override;
  int TestCashUnit(const RetractRequest&, std::span<bool>, bool&) override;
  int StartExchange(std::span<const std::uint16_t>) override;
  int EndExchange(Service, const LogicalUnits&) override;

  int CashInStart(bool) override;
  int CashIn(NOTENUMBERLIST&, bool) override;
  int CashInEnd() override;
  int CashInRollBack() override;
  bool CashInSkewNote(int type) override;

  bool GetP6EventState() override;
  bool IsShutterCloseRequired() override;
  bool IsReplenishSupported() override;
  bool IsExtendedInputSupported(bool anyFirmware) override;
  bool IsCommandBlocked() override;

  void GetAllNoteType(NoteTypes& types) override;
  int SetAllNoteType(const NoteTypes& types) override;
  int GetP6Info(std::vector<LevelNotes>&) override;
  int GetP6Signature(int, int, P6Signature&) override;
  int GetItemInfo(const ItemRequest&, std::uint16_t&, std::string&, P6Signature&) override;
  int GetItemInfoLevels(std::vector<LevelNotes>&) override;
  int ConfigureCashInUnit(int, int, std::span<const std::uint16_t>) override;
  int CreateP6Signature(P6Signature&) override;

  int PrepareDispense() override;
  int Ready() override;
  int ReadyDirect(std::uint8_t option) override;
  int Takeup(NoteCounts&, NoteCounts&, TakenNotes&, bool) override;

  void SetCashInStatus(int, int) override;
  void SetPresentStatus(int state, bool clear) override;
  void SetTransactionValues(const Currency& currency) override;
  std::string GetErrorCode() override;
  void EmptyOperation() override {}
  int ConfigureCashUnit(bool toStacker) override;
  bool SetCashInLimit(int, const Currency&, std::uint32_t) override;
  void BeginCommand(int command) override;

  int GetCashinfoTransinfo(const CashInfoTransQuery&, std::vector<CashInfoRow>&) override;
  int GetCashinfoSn(const CashInfoSnQuery&, std::vector<CashInfoRow>&) override;
  int SetTransInfo(const TransactionInfo&) override;
  void SetOperationState(std::uint16_t refusedNotes) override;
  bool SetNotSaveFsnIfError(bool flag) override;
  bool IsFirmwareVersionAtLeast(std::string_view version) override;
  int ReadEEPROM(std::string&, std::string&) override;
  int GetTibrantSerialNo(std::string&) override;
  void AddStatusFlags(std::uint8_t bits) override;
  std::uint8_t GetStatusFlags() override;
  int ResetOutterShutter() override;
  bool GetRecoveryState() override;
  int ExecuteAutoRecovery4CashIn() override;
  bool IsSupportCheckShutter4Count() override;

  ShutterState GetShutterStatus(Shutter shutter) override;
  void ResetSerialInfoFile(int kind) override;
  void SetFullInitialize() override;
  bool HasUnitTables() override;
  void RequestReady() override;

 private:
  int unavailable(std::string_view operation) const;
  bool isRefused(std::string_view operation) const;

  Host host_;
  OperationRecord record_;
  DeviceFacts device_;
  InfoFiles files_;
  CashUnits units_;
  CQelDevCommWrapper link_;
  CommandRunner runner_;
  ControlCommands control_;
  SystemInfo system_;
  DispenseCommands dispenseCommands_;

  OperationState state_;
  DeviceStatus status_;
  UnitChecks checks_;
  Shutters shutters_;
  Recovery recovery_;
  Initialiser initialiser_;
  Dispenser dispenser_;

  std::mutex gate_;
};
