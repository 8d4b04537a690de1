#include "device-control/recycler/link/device_link.h"

#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::size_t kDumpRoom = 512;  // characters of a traced command or answer
constexpr std::string_view kConnect = "CQelDevCommWrapper::ConnectDevice";
constexpr std::string_view kOffline = "9513300", kNoSession = "9513400", kShutterOffline = "9513500";

int xfsCode(int returned) {
  if (returned == kDevDone) return 0;
  return returned == kDevException ? xfs::kInternalError : xfs::kHardwareError;
}

// The device's own code, unless it sent none.
std::string deviceCode(const DEV_RESP& response, std::string_view otherwise) {
  const bool named = !response.errorCode.empty() && response.errorCode[0] != '0';
  return named ? "5" + response.errorCode : std::string(otherwise);
}

}  // namespace

DevCommEntries DevCommEntries::of(DynamicLibrary& library) {
  constexpr std::string_view kTag = "CQelDevCommWrapper::CQelDevCommWrapper";
  if (!library) {
    TraceError(kTag, "Failed to LoadLibrary with error=%s", library.why());
    return {};
  }
  DevCommEntries entries;
  bool all = true;
  const auto bind = [&](auto& entry, const char* name) {
    entry = library.symbol<std::remove_pointer_t<std::remove_reference_t<decltype(entry)>>>(name);
    if (!entry) TraceError(kTag, "Failed to GetProcAddress with error=%s", library.why());
    all = all && entry;
  };
#define BIND(name) bind(entries.name, #name)
  BIND(GetDllInformation);
  BIND(ConnectDevice);
  BIND(DisconnectDevice);
  BIND(CancelCommand);
  BIND(ExecuteCommand);
  BIND(UpdateFirmware);
  BIND(SecureExecuteCommand);
  BIND(SecureUpdateFirmware);
  BIND(SecureExecuteCommandEx);
  BIND(SecureUpdateFirmwareEx);
  BIND(ExecuteCommand2);
#undef BIND
  return all ? entries : DevCommEntries();
}

CQelDevCommWrapper::CQelDevCommWrapper(CQelVornProperty& options, ErrorCodes& errors, ExtraValues& extraValues,
                                       const DevCommEntries& entries)
    : options_(options),
      errors_(errors),
      extraValues_(extraValues),
      entries_(entries),
      checkerFitted_(options.GetSysConfigValue("BillChecker", 1) != 0),
      outerShutter_(outerShutterOf(options.GetSysConfigValue("OutterShutter", 1))) {
  Qel_SetRegIntValue(keyOf(kMainUnit), "SecureSession", 1);
}

CQelDevCommWrapper::~CQelDevCommWrapper() {
  TraceInformation("CQelDevCommWrapper::~CQelDevCommWrapper", "call DisconnectDevice");
  DisconnectDevice();
}

// The serial ones have a secure session only when their settings say so.
CQelDevCommWrapper::OuterDevice CQelDevCommWrapper::outerShutterOf(std::uint32_t kind) {
  if (kind > 255) kind = 1;
  OuterDevice shutter{kind, std::string(kUsbShutter), true};
  if (kind == 2 || kind == 3) {
    shutter.name = kind == 2 ? kSerialShutter : kSecondSerialShutter;
    shutter.secure = Qel_GetRegIntValue(keyOf(shutter.name), "SecureSession", 0, false) != 0;
  } else {
    Qel_SetRegIntValue(keyOf(shutter.name), "SecureSession", 1);
  }
  return shutter;
}

CQelDevCommWrapper::OuterDevice CQelDevCommWrapper::outerShutter() const {
  const std::lock_guard lock(mutex_);
  return outerShutter_;
}

// A number that names no kind is tried as the first one.
OuterKind CQelDevCommWrapper::outerKind() const {
  const auto kind = static_cast<OuterKind>(outerShutter().kind);
  return kind > OuterKind::Library ? OuterKind::Usb : kind;
}

void CQelDevCommWrapper::dropOuterShutter() {
  const std::lock_guard lock(mutex_);
  outerShutter_.kind = 0;
}

std::string CQelDevCommWrapper::keyOf(std::string_view device) {
  return std::string("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\").append(device);
}

int CQelDevCommWrapper::connect(std::string_view device) {
  TraceInformation(kConnect, "call ConnectDevice(%s)", device);
  const int returned = entries_.ConnectDevice(std::string(device).c_str(), nullptr);
  TraceInformation(kConnect, "ConnectDevice return=%d", returned);
  return returned;
}

int CQelDevCommWrapper::ConnectDevice() {
  int returned = kDevException;
  if (entries_.ConnectDevice) {
    returned = connect(kMainUnit);
    if (const auto shutter = outerShutter(); shutter.kind != 0 && shutter.kind != 4) {
      TraceInformation(kConnect, "call ConnectDevice(%s)", shutter.name);
      returned = AutoDetectOutterShutter();
      TraceInformation(kConnect, "ConnectDevice return=%d", returned);
    }
    if (checkerFitted_) {
      returned = connect(kBillChecker);
      checkerState_ = returned == kDevDone ? 0 : 1;
      extraValues_.publish(xfs::kCdmStatus, "BCStatus", std::to_string(checkerState_));
    }
  }
  const std::lock_guard lock(mutex_);
  extraValues_.publish(xfs::kCdmStatus, "RCErrorCode", cassetteErrorCode_);
  return xfsCode(returned);
}

// Tries the configured kind first, then the others. What answers is kept in the settings.
int CQelDevCommWrapper::AutoDetectOutterShutter() {
  constexpr std::string_view kTag = "CQelDevCommWrapper::AutoDetectOutterShutter";
  auto kind = outerShutter().kind;
  if (kind > 3) kind = 1;
  int returned = kDevNotConnected;
  for (int attempt = 0; attempt < 3; ++attempt, kind = kind % 3 + 1) {
    const auto candidate = outerShutterOf(kind);
    TraceInformation(kTag, "call AutoDetectOutterShutter(%s)", candidate.name);
    returned = entries_.ConnectDevice(candidate.name.c_str(), nullptr);
    TraceInformation(kTag, "AutoDetectOutterShutter return=%d", returned);
    if (returned != kDevDone) continue;
    options_.SetOutterShutter(kind);
    const std::lock_guard lock(mutex_);
    outerShutter_ = candidate;
    break;
  }
  return returned;
}

int CQelDevCommWrapper::DisconnectDevice() {
  constexpr std::string_view kTag = "CQelDevCommWrapper::DisconnectDevice";
  if (!entries_.DisconnectDevice) return xfs::kInternalError;
  int returned = kDevDone;
  const auto disconnect = [&](std::string_view device) {
    TraceInformation(kTag, "call DisconnectDevice(%s)", device);
    returned = entries_.DisconnectDevice(std::string(device).c_str());
    TraceInformation(kTag, "DisconnectDevice return=%d", returned);
  };
  disconnect(kMainUnit);
  if (const auto shutter = outerShutter(); shutter.kind != 0) disconnect(shutter.name);
  if (checkerFitted_) disconnect(kBillChecker);
  return xfsCode(returned);
}

CQelDevCommWrapper::Device CQelDevCommWrapper::deviceOf(std::string_view name) const {
  if (name == outerShutter().name) return Device::OuterShutter;
  return name == kBillChecker ? Device::BillChecker : Device::MainUnit;
}

bool CQelDevCommWrapper::usesSecureEntry(Device device) const {
  if (device == Device::MainUnit) return secureChannel_ != SecureChannel::None;
  return device == Device::OuterShutter && outerShutter().secure;
}

int CQelDevCommWrapper::ExecuteCommand(std::string_view name, const DEV_CMD& command, DEV_RESP& response,
                                       bool plainSystemInfo) {
  response = {};
  if (!entries_.ExecuteCommand) return xfs::kInternalError;
  const auto device = deviceOf(name);
  const std::string text(name);
  const int mi = command.bulkMi;
  const bool traced =
      mi != 0 && !(name == kSerialShutter && mi == 'S') && GetTraceViewer().level >= 2;  // 'S' is its status poll
  if (traced)
    TraceNormal("DEV_CMD", "call ExecuteCommand(%s, 0x%02X, 0x%02X(%c), %d)\r\n%s", name, command.commandClass, mi, mi,
                command.timeout, FormatHexDump(command.data, kDumpRoom));

  int returned;
  if (mi == 'V' && plainSystemInfo)
    returned = entries_.ExecuteCommand2(text.c_str(), &command, command.timeout, 0, &response);
  else if (!usesSecureEntry(device))
    returned = entries_.ExecuteCommand(text.c_str(), &command, command.timeout, &response);
  else if (device == Device::MainUnit && secureChannel_ == SecureChannel::New)
    returned = entries_.SecureExecuteCommandEx(text.c_str(), &command, command.timeout, 0, &response);
  else
    returned = entries_.SecureExecuteCommand(text.c_str(), &command, command.timeout, &response);

  if (traced)
    TraceNormal("DEV_RESP", "ExecuteCommand(%s) return=%d, Result=[%d] Errorcode=[%s] Data:%s", name, returned,
                response.result, printable(response.errorCode), FormatHexDump(response.data, kDumpRoom));

  if (device == Device::MainUnit) noteCassetteError(response.errorCode);
  if (device == Device::BillChecker)
    noteCheckerState(response.result);
  else
    noteError(name, returned, response);
  return returned == kDevException ? xfs::kInternalError : returned;
}

int CQelDevCommWrapper::takeAsLost(DEV_RESP& response) {
  response.result = kResultCommunication;
  noteError(kMainUnit, kDevAnswerLost, response);
  return kDevAnswerLost;
}

void CQelDevCommWrapper::noteCassetteError(const std::string& code) {
  if (code.size() < 2 || code[0] == '0' || std::string_view("12345CD").find(code[1]) == std::string_view::npos) return;
  const std::lock_guard lock(mutex_);
  cassetteErrorCode_ = "5" + printable(code);
  extraValues_.publish(xfs::kCdmStatus, "RCErrorCode", cassetteErrorCode_);
}

void CQelDevCommWrapper::noteCheckerState(int result) {
  const bool noAnswer = result == kResultCommunication || result == kResultTimeOut || result == kResultNone;
  const int state = result == kResultDeviceError ? 4 : noAnswer ? 1 : 0;
  if (checkerState_.exchange(state) != state) extraValues_.publish(xfs::kCdmStatus, "BCStatus", std::to_string(state));
}

void CQelDevCommWrapper::noteError(std::string_view name, int returned, DEV_RESP& response) {
  const auto offline = deviceOf(name) == Device::OuterShutter ? kShutterOffline : kOffline;
  switch (response.result) {
    case kResultDeviceError:
      reportError(name == kSerialShutter ? response.errorCode + "00" : "5" + response.errorCode);
      break;
    case kResultCommunication:
    case kResultTimeOut:
    case kResultNone:
      options_.SetInitialInfoRequired(true);
      if (response.result == kResultCommunication) response.result = kResultSecureRenewed;
      if (offline == kOffline && returned == kDevNotAuthenticated)
        reportError(deviceCode(response, kNoSession));
      else
        reportError(offline);
      break;
    case kResultAuthentication: reportError(deviceCode(response, kNoSession)); break;
    case kResultSecureRenewed: reportError(offline); break;
    default: break;
  }
}

int CQelDevCommWrapper::UpdateFirmware(std::string_view name, const DEV_CMD& command, DEV_RESP& response) {
  constexpr std::string_view kTag = "CQelDevCommWrapper::UpdateFirmware";
  response = {};
  if (!entries_.UpdateFirmware) return xfs::kInternalError;
  const auto device = deviceOf(name);
  const std::string text(name);
  const auto channel = secureChannel();
  TraceNormal(kTag, "call UpdateFirmware(%s, 0x%02X, 0x%02X, %d, %d)", name, command.commandClass, command.bulkMi,
              command.timeout, static_cast<int>(channel));
  int returned;
  if (!usesSecureEntry(device))
    returned = entries_.UpdateFirmware(text.c_str(), &command, command.timeout, &response);
  else if (device == Device::MainUnit && channel == SecureChannel::New)
    returned = entries_.SecureUpdateFirmwareEx(text.c_str(), &command, command.timeout, 0, &response);
  else
    returned = entries_.SecureUpdateFirmware(text.c_str(), &command, command.timeout, &response);
  TraceNormal(kTag, "UpdateFirmware(%s) return=%d result=%d ErrorCode=%s", name, returned, response.result,
              printable(response.errorCode));

  switch (response.result) {
    case kResultDeviceError: reportError("5" + response.errorCode); break;
    case kResultCommunication:
    case kResultTimeOut:
    case kResultNone: reportError(kOffline); break;
    case kResultAuthentication:
    case kResultSecureRenewed:
      reportError(response.result == kResultAuthentication ? deviceCode(response, kNoSession) : std::string(kOffline));
      response.result = kResultDeviceError;
      break;
    default: break;
  }
  return returned == kDevException ? xfs::kInternalError : returned;
}

void CQelDevCommWrapper::reportError(std::string_view code) {
  const auto shown = printable(code);
  SetErrorCode(shown);
  errors_.store(shown);
}

std::string CQelDevCommWrapper::GetErrorCode() const {
  const std::lock_guard lock(mutex_);
  return errorCode_;
}

void CQelDevCommWrapper::SetErrorCode(std::string_view code) {
  const std::lock_guard lock(mutex_);
  errorCode_ = code;
}
