// Categories and commands, one row each, and what surrounds every command.
#include <algorithm>

#include "device-control/front/device.h"
#include "device-control/front/monitor/transaction_counters.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

enum Mark {
  kPlain,
  kNormalMode,  // a command that is refused while the device is in a mode for technicians
  kInstant,     // a category that applications poll, and that waits for nothing
  kSlow,        // a category that asks the bill checker or the database: no other question waits behind it
};

// While a command runs the device may be shown as busy. However the command ends, that ends too, and its events go out
// before its answer.
class BusyScope {
 public:
  BusyScope(EventQueue& events, const DeviceView& view, bool shown) : events_(events), view_(view) {
    if (!shown) return;
    events_.beginBusy(view_.now().status.device);
    events_.post();
  }
  ~BusyScope() {
    events_.endBusy(view_.now().status.device);
    events_.post();
  }
  BusyScope(const BusyScope&) = delete;
  BusyScope& operator=(const BusyScope&) = delete;

 private:
  EventQueue& events_;
  const DeviceView& view_;
};

// Whether this command may have brought notes into the escrow, besides those that a retract was told to leave there.
// Only one that has failed on its way can; a payout that finds no mix has moved none.
bool mayHaveLeftNotesInEscrow(const ServiceReply& answer, bool hasMovedNotes) {
  const bool foundNoMix = answer.result == xfs::kNotDispensable && !answer.out;
  return answer.result != 0 && hasMovedNotes && !foundNoMix;
}

}  // namespace

struct Dispatch {
  using Handler = ServiceReply (*)(CQelVornDev&, const JsonIn*);
  struct Row {
    std::uint32_t code;
    const char* name;
    Handler handler = nullptr;  // none: not supported
    Mark mark = kPlain;
  };

  static const Row* find(std::span<const Row> rows, std::uint32_t code) {
    const auto row = std::ranges::find(rows, code, &Row::code);
    return row == rows.end() ? nullptr : &*row;
  }

  // The parameter of a handler says what input it needs: a structure, an optional one, or none. One that takes the
  // request itself reads it when it is ready to.
  template <class Input>
  static ServiceReply callWith(CQelVornDev& device, ServiceReply (CQelVornDev::*handler)(const Input&),
                               const JsonIn* in) {
    Input input;
    if constexpr (json_fields::isOptional<Input>) {
      if (in && !isReadable(*in, input.emplace())) return xfs::kInvalidData;
    } else {
      if (!in || !isReadable(*in, input)) return xfs::kInvalidData;
    }
    return (device.*handler)(input);
  }
  static ServiceReply callWith(CQelVornDev& device, ServiceReply (CQelVornDev::*handler)(), const JsonIn*) {
    return (device.*handler)();
  }
  static ServiceReply callWith(CQelVornDev& device, ServiceReply (CQelVornDev::*handler)(const JsonIn*),
                               const JsonIn* in) {
    return (device.*handler)(in);
  }
  template <auto handler>
  static ServiceReply call(CQelVornDev& device, const JsonIn* in) {
    return callWith(device, handler, in);
  }

  static const Row kCategories[], kCommands[];
};

const Dispatch::Row Dispatch::kCategories[] = {
    {301, "WFS_INF_CDM_STATUS", call<&CQelVornDev::OnCdmGetStatus>, kInstant},
    {302, "WFS_INF_CDM_CAPABILITIES", call<&CQelVornDev::OnCdmGetCapabilities>},
    {303, "WFS_INF_CDM_CASH_UNIT_INFO", call<&CQelVornDev::OnCdmGetCashUnitInfo>},
    {304, "WFS_INF_CDM_TELLER_INFO", call<&CQelVornDev::OnCdmGetTellerInfo>},
    {306, "WFS_INF_CDM_CURRENCY_EXP", call<&CQelVornDev::OnCdmGetCurrencyExp>},
    {307, "WFS_INF_CDM_MIX_TYPES", call<&CQelVornDev::OnCdmGetMixTypes>},
    {308, "WFS_INF_CDM_MIX_TABLE", call<&CQelVornDev::OnCdmGetMixTable>},
    {309, "WFS_INF_CDM_PRESENT_STATUS", call<&CQelVornDev::OnCdmGetPresentStatus>},
    {351, "WFS_INF_CDM_CASHINFO_TRANSINFO", call<&CQelVornDev::OnCdmGetCashinfoTransinfo>, kSlow},
    {352, "WFS_INF_CDM_CASHINFO_SN", call<&CQelVornDev::OnCdmGetCashinfoSn>, kSlow},
    {1301, "WFS_INF_CIM_STATUS", call<&CQelVornDev::OnCimGetStatus>, kInstant},
    {1302, "WFS_INF_CIM_CAPABILITIES", call<&CQelVornDev::OnCimGetCapabilities>},
    {1303, "WFS_INF_CIM_CASH_UNIT_INFO", call<&CQelVornDev::OnCimGetCashUnitInfo>},
    {1304, "WFS_INF_CIM_TELLER_INFO", call<&CQelVornDev::OnCimGetTellerInfo>},
    {1305, "WFS_INF_CIM_CURRENCY_EXP", call<&CQelVornDev::OnCimGetCurrencyExp>},
    {1306, "WFS_INF_CIM_BANKNOTE_TYPES", call<&CQelVornDev::OnCimGetBankNoteTypes>},
    {1307, "WFS_INF_CIM_CASH_IN_STATUS", call<&CQelVornDev::OnCimGetCashInStatus>},
    {1308, "WFS_INF_CIM_GET_P6_INFO", call<&CQelVornDev::OnCimGetP6Info>},
    {1309, "WFS_INF_CIM_GET_P6_SIGNATURE", call<&CQelVornDev::OnCimGetP6Signature>, kSlow},
    {1310, "WFS_INF_CIM_GET_ITEM_INFO", call<&CQelVornDev::OnCimGetItemInfo>, kSlow},
    {1311, "WFS_INF_CIM_POSITION_CAPABILITIES", call<&CQelVornDev::OnCimGetPositionCapabilities>},
    {1351, "WFS_INF_CIM_CASHINFO_TRANSINFO", call<&CQelVornDev::OnCimGetCashinfoTransinfo>, kSlow},
    {1352, "WFS_INF_CIM_CASHINFO_SN", call<&CQelVornDev::OnCimGetCashinfoSn>, kSlow},
};

const Dispatch::Row Dispatch::kCommands[] = {
    {301, "WFS_CMD_CDM_DENOMINATE", call<&CQelVornDev::OnCdmDenominate>},
    {302, "WFS_CMD_CDM_DISPENSE", call<&CQelVornDev::OnCdmDipsense>, kNormalMode},
    {303, "WFS_CMD_CDM_PRESENT", call<&CQelVornDev::OnCdmPresent>, kNormalMode},
    {304, "WFS_CMD_CDM_REJECT", call<&CQelVornDev::OnCdmReject>, kNormalMode},
    {305, "WFS_CMD_CDM_RETRACT", call<&CQelVornDev::OnCdmRetract>, kNormalMode},
    {307, "WFS_CMD_CDM_OPEN_SHUTTER", call<&CQelVornDev::OnCdmOpenShutter>},
    {308, "WFS_CMD_CDM_CLOSE_SHUTTER", call<&CQelVornDev::OnCdmCloseShutter>},
    {309, "WFS_CMD_CDM_SET_TELLER_INFO"},
    {310, "WFS_CMD_CDM_SET_CASH_UNIT_INFO", call<&CQelVornDev::OnCdmSetCashUnitInfo>, kNormalMode},
    {311, "WFS_CMD_CDM_START_EXCHANGE", call<&CQelVornDev::OnCdmStartExchange>, kNormalMode},
    {312, "WFS_CMD_CDM_END_EXCHANGE", call<&CQelVornDev::OnCdmEndExchange>, kNormalMode},
    {313, "WFS_CMD_CDM_OPEN_SAFE_DOOR", call<&CQelVornDev::OnCdmOpenSafeDoor>},
    {315, "WFS_CMD_CDM_CALIBRATE_CASH_UNIT", call<&CQelVornDev::OnCdmCalibrateCashUnit>},
    {320, "WFS_CMD_CDM_SET_MIX_TABLE", call<&CQelVornDev::OnCdmSetMixTable>, kNormalMode},
    {321, "WFS_CMD_CDM_RESET", call<&CQelVornDev::OnCdmReset>, kNormalMode},
    {322, "WFS_CMD_CDM_TEST_CASH_UNITS", call<&CQelVornDev::OnCdmTestCashUnits>, kNormalMode},
    {323, "WFS_CMD_CDM_COUNT", call<&CQelVornDev::OnCdmCount>},
    {324, "WFS_CMD_CDM_SET_GUIDANCE_LIGHT"},
    {325, "WFS_CMD_CDM_POWER_SAVE_CONTROL"},
    {326, "WFS_CMD_CDM_PREPARE_DISPENSE"},
    {351, "vendor CDM set transaction information", call<&CQelVornDev::OnCdmSetTransifno>},
    {1301, "WFS_CMD_CIM_CASH_IN_START", call<&CQelVornDev::OnCimCashInStart>, kNormalMode},
    {1302, "WFS_CMD_CIM_CASH_IN", call<&CQelVornDev::OnCimCashIn>, kNormalMode},
    {1303, "WFS_CMD_CIM_CASH_IN_END", call<&CQelVornDev::OnCimCashInEnd>, kNormalMode},
    {1304, "WFS_CMD_CIM_CASH_IN_ROLLBACK", call<&CQelVornDev::OnCimCashInRollback>, kNormalMode},
    {1305, "WFS_CMD_CIM_RETRACT", call<&CQelVornDev::OnCimRetract>, kNormalMode},
    {1306, "WFS_CMD_CIM_OPEN_SHUTTER", call<&CQelVornDev::OnCimOpenShutter>},
    {1307, "WFS_CMD_CIM_CLOSE_SHUTTER", call<&CQelVornDev::OnCimCloseShutter>},
    {1308, "WFS_CMD_CIM_SET_TELLER_INFO"},
    {1309, "WFS_CMD_CIM_SET_CASH_UNIT_INFO", call<&CQelVornDev::OnCimSetCashUnitInfo>, kNormalMode},
    {1310, "WFS_CMD_CIM_START_EXCHANGE", call<&CQelVornDev::OnCimStartExchange>, kNormalMode},
    {1311, "WFS_CMD_CIM_END_EXCHANGE", call<&CQelVornDev::OnCimEndExchange>, kNormalMode},
    {1312, "WFS_CMD_CIM_OPEN_SAFE_DOOR", call<&CQelVornDev::OnCimOpenSafeDoor>},
    {1313, "WFS_CMD_CIM_RESET", call<&CQelVornDev::OnCimReset>, kNormalMode},
    {1314, "WFS_CMD_CIM_CONFIGURE_CASH_IN_UNITS", call<&CQelVornDev::OnCimConfigureCashInUnits>, kNormalMode},
    {1315, "WFS_CMD_CIM_CONFIGURE_NOTETYPES", call<&CQelVornDev::OnCimConfigureNoteTypes>, kNormalMode},
    {1316, "WFS_CMD_CIM_CREATE_P6_SIGNATURE", call<&CQelVornDev::OnCimCreateP6Signature>, kNormalMode},
    {1317, "WFS_CMD_CIM_SET_GUIDANCE_LIGHT"},
    {1318, "WFS_CMD_CIM_CONFIGURE_NOTE_READER"},
    {1319, "WFS_CMD_CIM_COMPARE_P6_SIGNATURE", call<&CQelVornDev::OnCimCompareP6Signature>},
    {1320, "WFS_CMD_CIM_POWER_SAVE_CONTROL"},
    {1321, "WFS_CMD_CIM_REPLENISH", call<&CQelVornDev::OnCimReplenish>},
    {1322, "WFS_CMD_CIM_SET_CASH_IN_LIMIT", call<&CQelVornDev::OnCimSetCashInLimit>},
    {1351, "vendor CIM set transaction information", call<&CQelVornDev::OnCimSetTransifno>},
};

ServedDevice::Pace CQelVornDev::paceOf(std::uint32_t category) const {
  const auto* row = Dispatch::find(Dispatch::kCategories, category);
  const Mark mark = row ? row->mark : kPlain;
  return mark == kSlow ? Pace::Slow : mark == kInstant ? Pace::Instant : Pace::Plain;
}

ServiceReply CQelVornDev::GetInfo(std::uint32_t category, const JsonIn* in) {
  constexpr auto kTag = "CQelVornDev::GetInfo";
  const auto* row = Dispatch::find(Dispatch::kCategories, category);
  if (!row) return xfs::kInvalidCategory;
  TraceInformation(kTag, "call %s", row->name);
  ServiceReply answer = row->handler(*this, in);
  TraceInformation(kTag, "return %d", answer.result);
  return answer;
}

ServiceReply CQelVornDev::Execute(std::uint32_t command, const JsonIn* in) {
  constexpr auto kTag = "CQelVornDev::Execute";
  const std::lock_guard lock(command_);
  if (position_.isWatching()) {  // the customer may have acted just now: that is told first
    view_.refresh();
    lookAtSlot();
    events_.post();
  }
  struct Registered {  // as long as the command runs, whatever way it ends
    CQelVornProperty& options;
    ~Registered() { options.SetCurrentCommand(0); }
  } registered{options_};
  options_.SetCurrentCommand(command);
  state_.unitErrorTold = state_.resetsIntoCassettes = false;
  if (command > 1300) events_.setDispensing(false);
  const int code = static_cast<int>(command);
  if (recycler_->IsCommandBlocked()) {
    errors_.commandFailed(code, xfs::kHardwareError);
    return xfs::kHardwareError;
  }

  const auto before = view_.now();
  const auto* row = Dispatch::find(Dispatch::kCommands, command);
  if (row && row->mark == kNormalMode && before.isAbnormal()) {
    TraceNormal(kTag, "%s", row->name);
    FireErrorEvents(xfs::kHardwareError);
    events_.post();
    return xfs::kHardwareError;
  }
  const BusyScope busy(events_, view_, options_.IsUseDeviceStatusBusy());
  const bool endsNothing = !state_.exchange && (command == xfs::kCdmEndExchange || command == xfs::kCimEndExchange);
  if (row) TraceNormal(kTag, "call %s", row->name);
  position_.commandBegins(code);
  ServiceReply answer =
      row && row->handler ? row->handler(*this, in) : refuse(kTag, xfs::kUnsupportedCommand, "Not supported command.");
  if (xfs::isReset(command)) noteReset(answer.result);
  if (command != xfs::kCdmDenominate) view_.refresh();
  if (view_.isConfigurationDue()) configureCashUnits();  // the next command may come before the monitor has its turn
  if (mayHaveLeftNotesInEscrow(answer, position_.hasTakenOver()) || isEmpty(view_.now().status.cashInStacker))
    state_.isMeantForEscrow = false;
  position_.commandEnded();
  if (command == xfs::kCdmReject || command == xfs::kCdmRetract || command == xfs::kCdmReset) {
    events_.setDispensing(false);
    recycler_->BeginCommand(300);
  }
  if (answer.result != 0) {
    errors_.commandFailed(code, answer.result);
    view_.publishErrorAgain();
    FireErrorEvents(answer.result);
    if (answer.result == kReadyFailed) answer.result = xfs::kHardwareError;
  }
  if (options_.IsEnableTranInfo() && !endsNothing)
    UpdateTranInfo(options_.GetDispInfoDir(), code, *before.record, *view_.now().record,
                   {options_.GetConvPCU2LCU(), state_.resetsIntoCassettes});
  if (xfs::isReset(command)) publishBCSerialNo();
  TraceNormal(kTag, "return %d", answer.result);
  return answer;
}
