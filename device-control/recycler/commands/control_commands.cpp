#include "device-control/recycler/commands/control_commands.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/serials/serial_settings.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/local_time.h"

namespace {

std::string timeText() { return LocalTime::now().text("%04d%02d%02d%02d%02d%02d"); }

// What the settings say about limits and bill checker; units and notes come with each configuration.
InitialInfo settingsOf(const CQelVornProperty& options) {
  InitialInfo info;
  auto& head = info.head;
  auto& tail = info.tail;
  head.always1 = 1;
  for (std::size_t i = 0; i < kCassettes; ++i) {
    const auto name = formatted("Cassette%c", static_cast<char>('A' + i));
    head.cassetteLimits[i] = {options.GetMaxValue(name), options.GetMinValue(name)};
  }
  head.rejectMaximum = options.GetMaxValue("RejectCassette");
  head.retractMaximum = options.GetMaxValue("RetractCassette");
  head.forgeryMaximum = options.GetMaxValue("ForgeryCassette");

  const auto checker = [&](std::string_view name, int otherwise) {
    return static_cast<Byte>(options.GetBCConfigValue(name, otherwise));
  };
  tail.maxRejectCount = static_cast<Byte>(options.GetSysConfigValue("MaxRejectCount", 40));
  tail.setBcInfo = checker("SetBCInfo", 0);
  tail.checkerKind = checker("BCMode", 1) == 2 ? 2 : 1;
  tail.level = checker("Level", 1);
  tail.imageSaveMode = checker("ImageSaveMode", 0) > 2 ? 1 : checker("ImageSaveMode", 0);
  tail.ecbTest = options.GetSysConfigValue("ECBTEST", 0) == 1;
  tail.checksInitialCount = options.IsCheckInitCount();
  tail.level2Position = options.GetP6Level2StackPosition();
  tail.checkerLevels = {{checker("CashInBCLevel", 1), checker("CashEndBCLevel", 4), checker("RollBackBCLevel", 2),
                         checker("DispenseBCLevel", 3), checker("DispenseRejectBCLevel", 2),
                         checker("CSM2TEBCLevel", 3), checker("TE2BoxBCLevel", 3), checker("AccountBCLevel", 2)}};
  tail.doubleNotes = static_cast<Byte>(options.GetDoubleNoteValue4CSM());
  tail.sensorCount = static_cast<Byte>(options.GetSensorCount4CSM());
  tail.cassettesFromHost = !options.IsCreateCSTFromEP();
  tail.disablesRejectButton = options.IsDisableTERejectButton();
  tail.serialNumbers = GetInitialSerialNumbers(options);
  tail.abnormalSerialPosition = options.GetStackPos4AbnormalSerialNo();
  tail.abnormalSerialOnRollBack = static_cast<Byte>(options.GetControlAbnormalSN4RollBack());
  tail.unreadSerial = static_cast<Byte>(options.GetControl4FailedReadSN());
  const auto& character = options.GetReplaceChar4FailedReadSN();
  tail.unreadSerialCharacter = character.empty() ? 0 : static_cast<Byte>(character[0]);
  return info;
}

}  // namespace

ControlCommands::ControlCommands(const Context& context, const CQelDevCommWrapper& link)
    : host_(context.host),
      runner_(context.runner),
      device_(context.facts),
      units_(context.units),
      state_(context.state),
      link_(link),
      sensorLog_(host_),
      info_(settingsOf(host_.options)) {}

int ControlCommands::readSensors(SensorRecord& sensors) {
  if (!runner_.poll(sensors)) return xfs::kHardwareError;
  sensorLog_.note(sensors);
  return 0;
}

int ControlCommands::readHeldInfo(InitialInfo& held) {
  const auto answer = runner_.run(commands::kGetInitialInfo, {.always1 = 1});
  if (answer.code != 0) return answer.code;
  held = InitialInfo::decode(answer.from(12), answer.form.codes);
  held.namesUnits = answer.from(12).size() >= held.encode(answer.form.codes).size();
  TraceInitialInfo("CMarsk::_GetInitialInfo", "#INITIALINFO:", held);
  return 0;
}

Answer ControlCommands::sendInfo(const InitialInfo& info) {
  auto list = info.encode(device_.form().codes);
  list.resize(list.size() + sizeof(EmptyBody));
  return runner_.run(commands::kSetInitialInfo, {.always1 = 1}, list);
}

int ControlCommands::renewInitialInfo() {
  InitialInfo held;
  if (const int result = readHeldInfo(held)) return result;
  if (info_.namesUnits)
    setInitialInfo(info_);
  else if (held.namesUnits)
    sendInfo(held);
  return 0;
}

int ControlCommands::getInitialInfo() {
  InitialInfo held;
  if (const int result = readHeldInfo(held)) return result;
  if (info_.sameAs(held, device_.form().codes)) return 0;
  TraceNormal("CMarsk::_GetInitialInfo", "Initial Infomation required.");
  return xfs::kInvalidData;
}

int ControlCommands::setInitialInfo(const InitialInfo& info) {
  constexpr std::string_view kTag = "CMarsk::_SetInitialInfo";
  if (!info.namesUnits) {
    TraceError(kTag, "The units aren't known yet: the device keeps the configuration that it has");
    return xfs::kHardwareError;
  }
  const auto& options = host_.options;
  const auto device = device_.get();
  const bool longLists = device.form.codes == 128;
  info_ = info;
  info_.tail.time = timeText();
  if (device_.isAtLeast("011014") &&
      (options.GetSysConfigValue("OutterShutter", 1) == 4 || options.GetUseNoteFoldingCheck() == 1)) {
    TraceAlways(kTag, ">> Check Note <<");
    info_.head.checksFoldedNotes = 1;
  }
  info_.head.billCheckerType = device.billCheckerType;
  if (longLists) info_.tail.checksDispenseRejects = static_cast<Byte>(options.GetCheckDispReject());
  TraceInitialInfo(kTag, longLists ? "#INITIALINFOEX:" : "#INITIALINFO:", info_);
  TraceAlways(kTag, longLists ? "## Device Type Multi %X" : "## Device Type %X", units_.record().access()->deviceType);

  const auto answer = sendInfo(info_);
  infoTaken_ = answer.code == 0;
  if (answer.code != 0) return answer.code;

  const auto held = InitialInfo::decode(answer.from(12), answer.form.codes);
  if (!info_.sameAs(held, answer.form.codes)) {
    TraceWarning(kTag, "Retrieved data(Initial information) mismatch with setting data");
    TraceInitialInfo(kTag, longLists ? "#INITIALINFOEX of res:" : "#INITIALINFO of res:", held);
  }
  host_.options.SetInitialInfoRequired(false);
  return 0;
}

int ControlCommands::initialise(InitialiseKind kind, bool toStacker) {
  if (kind == InitialiseKind::Full) TraceAlways("CMarsk::_Initialize", "## Forgery Initialize ##");
  auto row = commands::kInitialise;
  if (!initialised_) row.movement.purpose = Movement::Purpose::Unknown;
  const InitialiseBody body{.motion = runner_.motion(),
                            .kind = static_cast<Byte>(kind),
                            .time = Text<14>(timeText()),
                            .toStacker = toStacker,
                            .always1 = 1};
  const auto answer = runner_.run(row, body);
  if (!answer.arrived) return answer.code;
  units_.updateStatus(answer.reply().sensors());
  initialised_ = true;
  state_.fullInitialise = state_.initialiseRequired = false;
  if (answer.code == 0) state_.recovery &= ~OperationState::kOutOfPosition;
  return answer.code;
}

int ControlCommands::ready(Byte mode) {
  ReadyBody body{.motion = runner_.motion(), .mode = mode};
  if (device_.isAtLeast("011111")) body.unpressedCassettes = static_cast<Byte>(host_.options.GetNonPressRC());
  const auto answer = runner_.run(commands::kReady, body);
  if (answer.arrived && answer.form.codes == 128 && hasExtendedInput(host_.options, device_) &&
      !host_.options.GetCuMANIPIfPCUMiss())
    units_.releaseManipulated();
  return answer.code;
}

int ControlCommands::stopReady() { return runner_.run(commands::kStopReady, {}).code; }

int ControlCommands::openShutter(bool cashInSide, bool outer, Byte readyByte, bool failureIsError) {
  auto row = commands::kOpenShutter;
  if (!failureIsError) row.marks &= ~(kErrorMarks | kLinkMarks);
  const bool waitsForOuter = readyByte == 1 && isOnLink(link_.outerKind());
  const OpenShutterBody body{.cashInSide = cashInSide,
                             .outer = outer,
                             .ready = readyByte,
                             .lampBlinkInterval = host_.options.GetCSMLampBlinkInterval(),
                             .liftUpDelay = static_cast<Byte>(waitsForOuter ? host_.options.GetLiftUpDelayTime() : 0)};
  const auto answer = noteShutter(runner_.run(row, body));
  isOpenAnswered_ = answer.arrived;
  mayHaveOpened_ = !answer.arrived || runner_.lastWords().shutterMoved();
  return answer.code;
}

int ControlCommands::closeShutter(std::uint16_t position, Byte openCheck, bool failureIsError) {
  const auto& options = host_.options;
  const bool afterError = !options.GetCloseShutter4HWErrorDone();
  auto row = commands::kCloseShutter;
  if (!failureIsError) row.marks &= ~(kErrorMarks | kLinkMarks);
  if (afterError) row.marks &= ~kErrorMarks;
  const CloseShutterBody body{.retries = static_cast<Byte>(afterError ? 1 : options.GetShutterRetryCount()),
                              .waitTime = static_cast<Byte>(options.GetShutterWaitTime()),
                              .stepOperation = static_cast<Byte>(options.GetStepOperation4VornShutter()),
                              .stepWaitTime = options.GetStepWaitTime4VornShutter(),
                              .checksFoldedNotes = device_.get().extendedClose && position > 0xFF,
                              .checksForHand = static_cast<Byte>(options.GetEnableHandCheck4EP()),
                              .openCheck = openCheck,
                              .lastPosition = isOnLink(link_.outerKind()) && options.GetLastPosition() != 0};
  return noteShutter(runner_.run(row, body)).code;
}

Answer ControlCommands::noteShutter(Answer answer) {
  const bool deviceError = answer.response.result == kResultDeviceError;
  if (answer.arrived || deviceError) shutterFailed_ = deviceError;
  return answer;
}

int ControlCommands::adjustSensors(Byte mode) {
  const AdjustSensorBody body{.mode = mode,
                              .automatic = static_cast<Byte>(host_.options.GetSysConfigValue("AutoAdjustSensor", 1))};
  const auto answer = runner_.run(commands::kAdjustSensor, body);
  if (answer.code != 0 || mode != 1) return answer.code;
  const auto hex = [&](std::size_t place) {
    const auto rest = answer.from(place);
    return upperCase(hexText(rest.first(std::min<std::size_t>(rest.size(), 64))));
  };
  host_.extraValues.publish(xfs::kCdmStatus, "MarskSensorInfo", hex(76) + hex(396));
  return 0;
}

int ControlCommands::readOperationLog(Byte kind) {
  constexpr std::size_t kLifeCycle = 56;
  const auto answer = runner_.run(commands::kOperationLog, {.action = 'R', .kind = kind});
  const auto log = answer.from(12);
  if (answer.code == 0 && kind == 2 && log.size() >= kLifeCycle)
    host_.extraValues.publish(xfs::kCdmStatus, "MarskLifeCycle", upperCase(hexText(log.first(kLifeCycle))));
  return answer.code;
}

int ControlCommands::unitTest(std::span<const Byte, 4> parameters) {
  UnitTestBody body{.recoveryMode = host_.options.IsRecoveryMode()};
  std::ranges::copy(parameters, body.parameters.begin());
  return runner_.run(commands::kUnitTest, body).code;
}
