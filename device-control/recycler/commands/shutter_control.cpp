#include "device-control/recycler/commands/shutter_control.h"

#include <cstring>
#include <utility>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr int kNotConnected = -39, kConnectionLost = -54;  // results of the library
enum Status { kClosed = 0, kOpen = 1, kPartlyOpen = 2 };

std::string tagOf(std::string_view name) { return std::string("CQelShutterControl::").append(name); }

}  // namespace

template <class Operation>
int CQelShutterControl::guarded(std::string_view name, Operation operation) {
  if (!bound_) return xfs::kInternalError;
  const std::lock_guard lock(mutex_);
  try {
    return operation();
  } catch (...) {  // whatever a foreign library throws
    TraceError(tagOf(name), "Exception! %s(%d)", __FILE_NAME__, __LINE__);
    return xfs::kInternalError;
  }
}

template <class Call>
int CQelShutterControl::reconnecting(Call call) {
  const int result = call();
  if (result != kNotConnected && result != kConnectionLost) return result;
  CloseShutterConnection();
  const int connected = OpenShutterConnection();
  return connected != 0 ? connected : call();
}

CQelShutterControl::CQelShutterControl(const CQelVornProperty& options, std::string_view library) : options_(options) {
  TraceNormal(tagOf("CQelShutterControl"), "Create !!! [%s]", library);
  LoadDLLFile(library);
}

CQelShutterControl::~CQelShutterControl() {
  TraceNormal(tagOf("~CQelShutterControl"), "Delete !!!");
  guarded("CloseShutterConnection", [&] { return CloseShutterConnection(); });
}

void CQelShutterControl::LoadDLLFile(std::string_view name) {
  const auto tag = tagOf("LoadDLLFile");
  TraceNormal(tag, "LoadLibrary(%s)", name);
  library_ = DynamicLibrary(name);
  if (!library_) return TraceError(tag, "Failed to LoadLibrary with error=%s", library_.why());
#define BIND(entry) (entries_.entry = library_.symbol<std::remove_pointer_t<decltype(entries_.entry)>>(#entry))
  bound_ = BIND(SHUTTER_OpenConnection) && BIND(SHUTTER_CloseConnection) && BIND(SHUTTER_Initialize) &&
           BIND(SHUTTER_GetFirmwareVersion) && BIND(SHUTTER_GetDllVersion) && BIND(SHUTTER_OpenShutter) &&
           BIND(SHUTTER_CloseShutter) && BIND(SHUTTER_GetStatus);
#undef BIND
  if (bound_)
    TraceNormal(tag, "Success to GetProcAddress!!");
  else
    TraceError(tag, "Failed to GetProcAddress with error=%s", library_.why());
}

int CQelShutterControl::OpenShutterConnection() {
  const auto tag = tagOf("OpenShutterConnection");
  const auto port = static_cast<int>(options_.GetPortNumber()), baudRate = static_cast<int>(options_.GetBaudrate());
  if (active_) TraceNormal(tag, "OpenShutterConnection(%d,%d)", port, baudRate);
  if (const int result = entries_.SHUTTER_OpenConnection(port, baudRate)) {
    if (std::exchange(active_, false))
      TraceError(tag, "Failed to Connect to Shutter (Port:%d, Baudrate:%d) error=%d", port, baudRate, result);
    return result;
  }
  int status = kClosed;
  active_ = entries_.SHUTTER_GetStatus(&status) == 0;
  const int initialised = entries_.SHUTTER_Initialize();
  if (active_) TraceFailure(tag, "Failed to Initialze Shutter=%d", initialised);
  return 0;
}

int CQelShutterControl::CloseShutterConnection() {
  if (active_) TraceNormal(tagOf("CloseShutterConnection"), "CloseShutterConnection");
  return entries_.SHUTTER_CloseConnection();
}

int CQelShutterControl::readStatus(int& status) {
  return reconnecting([&] { return entries_.SHUTTER_GetStatus(&status); });
}

// What counts is where the shutter stands afterwards, not what its move has answered.
int CQelShutterControl::move(std::string_view name, int (*entry)(), int& status) {
  TraceNormal(tagOf(name), "%s Start", name);
  if (!active_) {
    CloseShutterConnection();
    if (OpenShutterConnection() != 0 || !active_) {
      TraceError(tagOf(name), "The shutter isn't connected");
      return xfs::kHardwareError;
    }
  }
  TraceFailure(tagOf(name), "Error (%d)", reconnecting(entry));
  return readStatus(status);
}

int CQelShutterControl::OpenOutterShutter() {
  return guarded("OpenOutterShutter", [&] {
    int status = kClosed;
    const int result = move("OpenOutterShutter", entries_.SHUTTER_OpenShutter, status);
    return result == 0 && status == kOpen ? 0 : xfs::kHardwareError;
  });
}

int CQelShutterControl::CloseOutterShutter() {
  return guarded("CloseOutterShutter", [&] {
    int status = kOpen;
    if (const int result = move("CloseOutterShutter", entries_.SHUTTER_CloseShutter, status)) return result;
    return status == kClosed ? 0 : xfs::kHardwareError;
  });
}

// As the USB shutter would send them.
int CQelShutterControl::OutterShutterSensor(OuterSensors& sensors) {
  return guarded("OutterShutterSensor", [&] {
    int status = kClosed;
    const int result = readStatus(status);
    if (const int before = std::exchange(lastSensorResult_, result); before != result)
      TraceNormal(tagOf("OutterShutterSensor"), "OutterShutterSensor Changed [%d] -> [%d]", before, result);
    if (result != 0) return result;
    sensors = {};
    sensors[0] = status == kOpen || status == kPartlyOpen ? 0x03 : 0;
    return 0;
  });
}

std::optional<OuterSensors> CQelShutterControl::sensors() {
  OuterSensors read{};
  return OutterShutterSensor(read) == 0 ? std::optional(read) : std::nullopt;
}

int CQelShutterControl::OutterShutterReset() {
  return guarded("OutterShutterReset", [&] {
    TraceNormal(tagOf("OutterShutterReset"), "OutterShutterReset Start");
    return reconnecting(entries_.SHUTTER_Initialize);
  });
}

int CQelShutterControl::OutterShutterVersion() {
  return guarded("OutterShutterVersion", [&] {
    TraceNormal(tagOf("OutterShutterVersion"), "OutterShutterVersion Start");
    char version[20] = {};
    const int result = reconnecting([&] { return entries_.SHUTTER_GetFirmwareVersion(version); });
    storeShutterVersion(printable(std::string_view(version, ::strnlen(version, sizeof version))));
    return result;
  });
}
