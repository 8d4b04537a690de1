// CQelVornDev: the recycler as the terminal's programs see it, a dispenser (CDM) and a cash-in service (CIM).
//
// Commands run one after another under the command lock. Beside them a monitor watches the device, tells what has
// changed, and closes the shutter when a customer has taken his notes. Information requests read the last view.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "device-control/front/commands/insertion.h"
#include "device-control/front/host/service_host.h"
#include "device-control/front/mix/denomination.h"
#include "device-control/front/mix/mix.h"
#include "device-control/front/monitor/customer_position.h"
#include "device-control/front/monitor/device_view.h"
#include "device-control/front/monitor/error_reports.h"
#include "device-control/front/monitor/events.h"
#include "device-control/front/types/cdm_types.h"
#include "device-control/front/types/cim_types.h"

class CQelVornDev : public ServedDevice {
 public:
  CQelVornDev(ServiceHost& programs, Host& host, std::unique_ptr<IBillRecycler> recycler, const FrontWaits& waits = {});
  ~CQelVornDev() override;

  int Open() override;
  int Close() override;
  ServiceReply GetInfo(std::uint32_t category, const JsonIn* in) override;
  ServiceReply Execute(std::uint32_t command, const JsonIn* in) override;
  bool isSlow(std::uint32_t category) const override { return category == 1309; }  // reads from the bill checker

 private:
  friend struct Dispatch;  // the tables of categories and commands

  // device.cpp
  void Run(const std::stop_token& stop);  // the monitor
  void watch();
  void configureCashUnits();
  void publishSerialNumbers();
  void publishBCSerialNo();
  void FireErrorEvents(int result);

  // information.cpp
  ServiceStatus serviceStatus(const DEVICESTATUS& status, int category) const;
  ServiceReply OnCdmGetStatus();
  ServiceReply OnCdmGetCapabilities();
  ServiceReply OnCdmGetCashUnitInfo();
  ServiceReply OnCdmGetTellerInfo(const WFSCDMTELLERINFO& request);
  ServiceReply OnCdmGetCurrencyExp();
  ServiceReply OnCdmGetMixTypes();
  ServiceReply OnCdmGetMixTable();
  ServiceReply OnCdmGetPresentStatus(const PositionInput& position);

  ServiceReply OnCimGetStatus();
  ServiceReply OnCimGetCapabilities();
  ServiceReply OnCimGetCashUnitInfo();
  ServiceReply OnCimGetTellerInfo(const WFSCDMTELLERINFO& request);
  ServiceReply OnCimGetCurrencyExp();
  ServiceReply OnCimGetBankNoteTypes();
  ServiceReply OnCimGetCashInStatus();
  ServiceReply OnCimGetP6Info();
  ServiceReply OnCimGetP6Signature(const WFSCIMGETP6SIGNATURE& request);
  ServiceReply OnCimGetItemInfo(const WFSCIMGETITEMINFO& request);
  ServiceReply OnCimGetPositionCapabilities();

  // dispense.cpp; the choice of notes is denomination.h
  ServiceReply OnCdmDenominate(const WFSCDMDENOMINATE& request);
  ServiceReply OnCdmDipsense(const JsonIn* in);
  Denomination choose(std::uint16_t mixNumber, const std::optional<WFSCDMDENOMINATION>& wanted, bool checkCounts);
  int prepareDispense();
  int dispense(const WFSCDMDISPENSE& request, std::optional<WFSCDMDENOMINATION>& delivered);
  int dispenseOnce(const WFSCDMDENOMINATION& notes, std::optional<WFSCDMDENOMINATION>& delivered);
  bool takesFromLowUnit(const WFSCDMDENOMINATION& notes) const;
  bool rejectLeftNotes();
  void tellUnitError(const OPERATIONINFO& record, std::size_t unit, UnitFailure failure);

  // present_retract.cpp
  ServiceReply OnCdmPresent(const PositionInput& request);
  ServiceReply OnCdmReject();
  ServiceReply OnCdmRetract(const WFSCDMRETRACT& request);
  ServiceReply OnCdmCount(const WFSCDMCOUNT& request);
  int presentNotes();
  ServiceReply OnCimRetract(const WFSCDMRETRACT& request);
  int closeBeforeTakingBack(const DeviceView::Picture& picture, int failure);
  int outcomeOfRetract(const Side& side, int area, const DeviceView::Picture& before, const DeviceView::Picture& after,
                       bool seen);
  int refusedArea(const Side& side, int area, const DeviceView::Picture& before) const;

  // shutters.cpp
  ServiceReply OnCdmOpenShutter(const std::optional<PositionInput>& request);
  ServiceReply OnCdmCloseShutter(const std::optional<PositionInput>& request);
  int openForCashIn(const DeviceView::Picture& picture);
  std::optional<int> alreadyThere(const DeviceView::Picture& picture, int refused) const;

  ServiceReply OnCimOpenShutter(const std::optional<PositionInput>& request);
  ServiceReply OnCimCloseShutter(const std::optional<PositionInput>& request);

  // cash_in.cpp
  ServiceReply OnCimCashInStart(const WFSCIMCASHINSTART& request);
  ServiceReply OnCimCashIn();
  ServiceReply OnCimCashInEnd();
  ServiceReply OnCimCashInRollback();
  int refusalOfCashIn(const DeviceView::Picture& picture) const;
  std::optional<int> checkApplicationsShutter(Insertion& insertion);
  ServiceReply count(Insertion& insertion);
  int handBack();
  int giveRefusedBack(Insertion& insertion, bool full);
  int closeForgottenShutter(bool always = false);
  int getReady();
  void tellItemInfo();
  void tellP6(const NOTENUMBERLIST& notes);

  // What every handler asks first: 0, or that an exchange is active or the position isn't there.
  int refusal(const Side& side, int position = 0) const;

  ServiceHost& programs_;
  Host& host_;
  CQelVornProperty& options_;
  const FrontWaits waits_;
  const std::unique_ptr<IBillRecycler> recycler_;
  const CSimpleMix mix_;
  EventQueue events_;
  ErrorReports errors_;
  DeviceView view_;
  CustomerPosition position_;

  std::string serialNumber_, bcSerialNumber_;

  std::mutex command_;  // held by what moves notes or the shutter; the four below belong to it
  bool exchange_ = false;
  bool unitErrorTold_ = false;  // the running command has told which cash unit failed
  int failedResets_ = 0;

  std::jthread monitor_;  // last: it uses all the others
};
