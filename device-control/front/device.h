// CQelVornDev: the recycler as the terminal's programs see it, a dispenser (CDM) and a cash-in service (CIM).
//
// Commands run one after another under the command lock. Beside them a monitor watches the device, tells what has
// changed, and closes the shutter when a customer has taken his notes. Information requests read the last view.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "device-control/front/commands/front_parts.h"
#include "device-control/front/commands/signature_library.h"
#include "device-control/front/host/service_host.h"
#include "device-control/front/mix/mix.h"
#include "device-control/front/monitor/customer_position.h"
#include "device-control/front/monitor/device_view.h"
#include "device-control/front/monitor/error_reports.h"
#include "device-control/front/monitor/events.h"
#include "device-control/front/types/cash_info_types.h"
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
  Pace paceOf(std::uint32_t category) const override;

 private:
  friend struct Dispatch;  // the tables of categories and commands

  // device.cpp
  void Run(const std::stop_token& stop);  // the monitor
  bool watch();
  void lookAtSlot();
  bool resume();
  void disconnect();
  void readCapabilities();
  void configureCashUnits();
  void publishSerialNumbers();
  void publishBCSerialNo();
  void noteReset(int result);
  void FireErrorEvents(int result);

  // information.cpp
  ServiceReply OnCdmGetStatus();
  ServiceReply OnCdmGetCapabilities();
  ServiceReply OnCdmGetCashUnitInfo();
  ServiceReply OnCdmGetTellerInfo(const WFSCDMTELLERINFO& request);
  ServiceReply OnCdmGetCurrencyExp();
  ServiceReply OnCdmGetMixTypes();
  ServiceReply OnCdmGetMixTable(const std::optional<MixNumberInput>& request);
  ServiceReply OnCdmGetPresentStatus(const PositionInput& position);
  ServiceReply OnCdmGetCashinfoTransinfo(const RowsOfTransaction& request);
  ServiceReply OnCdmGetCashinfoSn(const RowsOfSerialNumber& request);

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
  ServiceReply OnCimGetCashinfoTransinfo(const RowsOfTransaction& request);
  ServiceReply OnCimGetCashinfoSn(const RowsOfSerialNumber& request);

  // The files of commands/. Their helpers are functions over `parts_`.

  // dispense.cpp, split_dispense.cpp
  ServiceReply OnCdmDenominate(const WFSCDMDENOMINATE& request);
  ServiceReply OnCdmDipsense(const JsonIn* in);
  ServiceReply OnCdmSubDipsense(const WFSCDMDISPENSE& request);

  // present_retract.cpp
  ServiceReply OnCdmPresent(const PositionInput& request);
  ServiceReply OnCdmReject();
  ServiceReply OnCdmRetract(const RetractInput& request);
  ServiceReply OnCimRetract(const RetractInput& request);
  ServiceReply OnCdmCount(const WFSCDMCOUNT& request);

  // shutters.cpp
  ServiceReply OnCdmOpenShutter(const std::optional<PositionInput>& request);
  ServiceReply OnCimOpenShutter(const std::optional<PositionInput>& request);
  ServiceReply OnCdmCloseShutter(const std::optional<PositionInput>& request);
  ServiceReply OnCimCloseShutter(const std::optional<PositionInput>& request);

  // cash_in.cpp
  ServiceReply OnCimCashInStart(const WFSCIMCASHINSTART& request);
  ServiceReply OnCimCashIn();
  ServiceReply OnCimCashInEnd();
  ServiceReply OnCimCashInRollback();

  // exchange.cpp
  ServiceReply OnCdmSetCashUnitInfo(const WFSCDMCUINFO& request);
  ServiceReply OnCimSetCashUnitInfo(const std::vector<WFSCIMCASHIN>& request);
  ServiceReply OnCdmStartExchange(const ExchangeStart& request);
  ServiceReply OnCimStartExchange(const WFSCIMSTARTEX& request);
  ServiceReply OnCdmEndExchange(const JsonIn* in);
  ServiceReply OnCimEndExchange(const JsonIn* in);
  ServiceReply OnCdmOpenSafeDoor();
  ServiceReply OnCimOpenSafeDoor();

  // reset.cpp, test_units.cpp
  ServiceReply OnCdmReset(const std::optional<ItemPosition>& request);
  ServiceReply OnCimReset(const std::optional<ItemPosition>& request);
  ServiceReply OnCdmTestCashUnits(const std::optional<ItemPosition>& request);
  ServiceReply OnCdmCalibrateCashUnit(const WFSCDMCALIBRATE& request);

  // configuration.cpp
  ServiceReply OnCdmSetMixTable(const WFSCDMMIXTABLE& table);
  ServiceReply OnCimConfigureCashInUnits(const std::vector<WFSCIMCASHINTYPE>& request);
  ServiceReply OnCimConfigureNoteTypes(const std::vector<std::uint16_t>& noteIds);
  ServiceReply OnCimSetCashInLimit(const WFSCIMCASHINLIMIT& request);
  ServiceReply OnCdmSetTransifno(const TransactionInput& request);
  ServiceReply OnCimSetTransifno(const TransactionInput& request);

  // signatures.cpp, replenish.cpp
  ServiceReply OnCimCreateP6Signature();
  ServiceReply OnCimCompareP6Signature(const WFSCIMP6COMPARESIGNATURE& request);
  ServiceReply OnCimReplenish(const WFSCIMREP& request);

  ServiceHost& programs_;
  Host& host_;
  CQelVornProperty& options_;
  const FrontWaits waits_;
  const std::unique_ptr<IBillRecycler> recycler_;
  CSimpleMix mix_;
  const SignatureLibrary signatures_;
  EventQueue events_;
  ErrorReports errors_;
  DeviceView view_;
  CustomerPosition position_;

  std::string serialNumber_, bcSerialNumber_;

  std::mutex command_;  // held by what moves notes or the shutter; the state belongs to it
  CommandState state_;
  bool leaves_ = false;  // nobody uses the device any more, but a customer
  const FrontParts parts_{programs_, host_, options_, *recycler_, mix_, events_, view_, position_, waits_, state_};

  std::jthread monitor_;  // last: it uses all the others
};
