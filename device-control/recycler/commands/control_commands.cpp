#include "device-control/recycler/commands/control_commands.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/local_time.h"

namespace {

std::string timeText() { return LocalTime::now().text("%04d%02d%02d%02d%02d%02d"); }

// What the settings say about limits and bill checker; units and notes come with each configuration.
InitialInfo settingsOf(const CQelVornProperty& options) {
  InitialInfo info;
  auto& [head, accepted, tail] = info;
  head.always1 = 1;
  head.handlesRetractedNotes = options.GetP6Control() == 0 && options.GetHandleEpRetractNotes() != 0;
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
  tail.checkerLevels = {{checker("CashInBCLevel", 1), checker("CashEndBCLevel", 4), checker("RollBackBCLevel", 2),
                         checker("DispenseBCLevel", 3), checker("DispenseRejectBCLevel", 2),
                         checker("CSM2TEBCLevel", 3), checker("TE2BoxBCLevel", 3), checker("AccountBCLevel", 2)}};
  tail.doubleNotes = static_cast<Byte>(options.GetDoubleNoteValue4CSM());
  tail.sensorCount = static_cast<Byte>(options.GetSensorCount4CSM());
  tail.cassettesFromHost = !options.IsCreateCSTFromEP();
  tail.disablesRejectButton = options.IsDisableTERejectButton();
  tail.abnormalSerialPosition = options.GetStackPos4AbnormalSerialNo();
  tail.abnormalSerialOnRollBack = static_cast<Byte>(options.GetControlAbnormalSN4RollBack());
  tail.unreadSerial = static_cast<Byte>(options.GetControl4FailedReadSN());
  const auto& character = options.GetReplaceChar4FailedReadSN();
  tail.unreadSerialCharacter = character.empty() ? 0 : static_cast<Byte>(character[0]);
  return info;
}

}  // namespace

ControlCommands::ControlCommands(const Context& context)
    : host_(context.host),
      runner_(context.runner),
      device_(context.facts),
      units_(context.units),
      sensorLog_(host_),
      info_(settingsOf(host_.options)) {}

int ControlCommands::readSensors(SensorRecord& sensors) {
  if (!runner_.poll(sensors)) return xfs::kHardwareError;
  sensorLog_.note(sensors);
  return 0;
}

int ControlCommands::getInitialInfo() {
  CommandBody body(commands::kGetInitialInfo);
  body[4] = 1;
  const auto answer = runner_.run(commands::kGetInitialInfo, body);
  if (answer.code != 0) return answer.code;
  const auto codes = answer.form.codes;
  const auto held = InitialInfo::decode(answer.from(12), codes);
  TraceInitialInfo("CMarsk::_GetInitialInfo", "#INITIALINFO:", held);
  if (info_.sameAs(held, codes)) return 0;
  TraceNormal("CMarsk::_GetInitialInfo", "Initial Infomation required.");
  return xfs::kInvalidData;
}

int ControlCommands::setInitialInfo(const InitialInfo& info) {
  constexpr std::string_view kTag = "CMarsk::_SetInitialInfo";
  const auto& options = host_.options;
  const auto device = device_.get();
  info_ = info;
  info_.tail.time = timeText();
  if (device_.isAtLeast("011014") &&
      (options.GetSysConfigValue("OutterShutter", 1) == 4 || options.GetUseNoteFoldingCheck() == 1)) {
    TraceAlways(kTag, ">> Check Note <<");
    info_.head.checksFoldedNotes = 1;
  }
  info_.head.billCheckerType = device.billCheckerType;
  info_.tail.level2Position = options.GetP6Level2StackPosition();
  if (device.form.codes == 128) info_.tail.checksDispenseRejects = static_cast<Byte>(options.GetCheckDispReject());
  TraceInitialInfo(kTag, "#INITIALINFO:", info_);

  const auto record = info_.encode(device.form.codes);
  auto row = commands::kSetInitialInfo;
  row.size = 9 + record.size();
  CommandBody body(row);
  body[4] = 1;
  body.put(5, record);
  const auto answer = runner_.run(row, body);
  infoTaken_ = answer.code == 0;
  if (answer.code != 0) return answer.code;

  const auto held = InitialInfo::decode(answer.from(12), answer.form.codes);
  if (!info_.sameAs(held, answer.form.codes)) {
    TraceWarning(kTag, "Retrieved data(Initial information) mismatch with setting data");
    TraceInitialInfo(kTag, "#INITIALINFO of res:", held);
  }
  host_.options.SetInitialInfoRequired(false);
  return 0;
}

int ControlCommands::resetUnits(std::uint16_t units, std::uint16_t cashIn) {
  CommandBody body(commands::kResetUnits);
  body.put(4, 2, units | 0xC0u);
  body.put(6, 2, cashIn);
  return runner_.run(commands::kResetUnits, body).code;
}

int ControlCommands::initialise(InitialiseKind kind, bool toStacker) {
  if (kind == InitialiseKind::Full) TraceAlways("CMarsk::_Initialize", "## Forgery Initialize ##");
  auto row = commands::kInitialise;
  // Its first answer tells nothing about movements: who moved the notes is unknown.
  if (!initialised_) row.booking = Booking::OnError;
  auto body = runner_.bodyWithSpeed(row);
  body[6] = static_cast<Byte>(kind);
  body.put(7, bytesOf(std::string_view(timeText())));
  body[21] = toStacker;
  body[22] = 1;
  const auto answer = runner_.run(row, body);
  if (!answer.arrived) return answer.code;
  units_.updateStatus(answer.reply().sensors());
  initialised_ = true;
  return answer.code;
}

int ControlCommands::ready(Byte mode) {
  auto body = runner_.bodyWithSpeed(commands::kReady);
  body[6] = mode;
  if (device_.isAtLeast("011111")) body[8] = static_cast<Byte>(host_.options.GetNonPressRC());
  const auto answer = runner_.run(commands::kReady, body);
  if (answer.arrived && answer.form.codes == 128 && hasExtendedInput(host_.options, device_) &&
      !host_.options.GetCuMANIPIfPCUMiss())
    units_.releaseManipulated();
  return answer.code;
}

int ControlCommands::stopReady() { return runner_.run(commands::kStopReady, CommandBody(commands::kStopReady)).code; }

int ControlCommands::openShutter(bool cashInSide, bool outer, Byte readyByte, bool failureIsError) {
  auto row = commands::kOpenShutter;
  if (!failureIsError) row.marks &= ~(kErrorMarks | kLinkMarks);
  CommandBody body(row);
  body[4] = cashInSide;
  body[5] = outer;
  body[6] = readyByte;
  body.put(7, 2, host_.options.GetCSMLampBlinkInterval());
  const auto answer = moveShutter(row, body);
  mayHaveOpened_ = !answer.arrived || runner_.lastWords().shutterMoved();
  return answer.code;
}

int ControlCommands::closeShutter(std::uint16_t position, Byte openCheck, bool failureIsError) {
  const auto& options = host_.options;
  const bool afterError = !options.GetCloseShutter4HWErrorDone();
  auto row = commands::kCloseShutter;
  if (!failureIsError) row.marks &= ~(kErrorMarks | kLinkMarks);
  if (afterError) row.marks &= ~kErrorMarks;
  CommandBody body(row);
  body[4] = static_cast<Byte>(afterError ? 1 : options.GetShutterRetryCount());
  body[5] = static_cast<Byte>(options.GetShutterWaitTime());
  body[7] = static_cast<Byte>(options.GetStepOperation4VornShutter());
  body.put(8, 2, options.GetStepWaitTime4VornShutter());
  body[10] = device_.get().extendedClose && position > 0xFF;
  body[11] = static_cast<Byte>(options.GetEnableHandCheck4EP());
  body[12] = openCheck;
  return moveShutter(row, body).code;
}

Answer ControlCommands::moveShutter(const CommandRow& row, const CommandBody& body) {
  auto answer = runner_.run(row, body);
  const bool deviceError = answer.response.result == kResultDeviceError;
  if (answer.arrived || deviceError) shutterFailed_ = deviceError;
  return answer;
}

int ControlCommands::adjustSensors(Byte mode) {
  CommandBody body(commands::kAdjustSensor);
  body[4] = mode;
  body[5] = static_cast<Byte>(host_.options.GetSysConfigValue("AutoAdjustSensor", 1));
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
  CommandBody body(commands::kOperationLog);
  body[4] = 'R';
  body[5] = kind;
  const auto answer = runner_.run(commands::kOperationLog, body);
  const auto log = answer.from(12);
  if (answer.code == 0 && kind == 2 && log.size() >= kLifeCycle)
    host_.extraValues.publish(xfs::kCdmStatus, "MarskLifeCycle", upperCase(hexText(log.first(kLifeCycle))));
  return answer.code;
}

int ControlCommands::unitTest(std::span<const Byte, 4> parameters) {
  CommandBody body(commands::kUnitTest);
  body[4] = host_.options.IsRecoveryMode();
  body.put(6, parameters);
  return runner_.run(commands::kUnitTest, body).code;
}
