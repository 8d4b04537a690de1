// The border of the library: arguments are checked here once, and nothing that fails inside passes it.
#include <exception>

#include "QelUSBDevCommDLL30/command_driver.h"
#include "QelUSBDevCommDLL30/secure_path.h"
#include "QelUSBDevCommDLL30/session.h"

using std::chrono::milliseconds;

namespace {

constexpr ExecOptions kExecuteCommand;
constexpr ExecOptions kExecuteCommandEx{.askForAnswer = true};
constexpr ExecOptions kUpdateFirmware{.isFirmware = true};

bool isEmpty(const char* name) { return !name || !*name; }

template <class Work>
std::int32_t guarded(const char* operation, Work work) noexcept try {
  return work();
} catch (const std::exception& exception) {
  DevCommTraceError("DevCoMM", operation, "Exception! %s", exception.what());
  return kDevException;
} catch (...) {
  DevCommTraceError("DevCoMM", operation, "Exception!");
  return kDevException;
}

// Lengths that the device's frames can't have, and that no buffer here is made for.
bool isPossible(const DEV_CMD& command, const DeviceProfile& profile) {
  const auto within = [](std::uint16_t length, std::size_t least, std::size_t most) {
    return length == 0 || (length >= least && length <= most);
  };
  return within(command.controlAnswerLength, kControlHead, profile.longestControl) &&
         within(command.bulkHeadReadLength, sizeof(AnswerHead), kLongestHeadRead);
}

// What all command exports share. `work` runs with the device's lock held.
template <class Work>
std::int32_t onSession(const char* operation, const char* name, const DEV_CMD* command, DEV_RESP* response, Work work) {
  return guarded(operation, [&]() -> std::int32_t {
    if (isEmpty(name) || !command || !response) return kDevBadArgument;
    *response = {};
    const auto session = Sessions::instance().find(name);
    if (!session) return kDevNotConnected;
    if (session->usb && !isPossible(*command, session->usb->profile())) return kDevBadArgument;
    const SessionHold hold(*session);
    return work(*session);
  });
}

std::int32_t run(const char* operation, Session& session, const DEV_CMD& command, std::int32_t timeout,
                 const ExecOptions& options, DEV_RESP& response) {
  if (session.serial) return session.serial->execute(command, response);
  UsbDevice& device = *session.usb;
  if (command.data.size() > kLongestData) {
    device.trace()(DevCommTraceError, operation, "Invalid data size=%d", command.data.size());
    return kDevDataTooLong;
  }
  if (!device.isWanted()) return kDevNotConnected;
  return executeCommand(device, command, milliseconds(timeout), options, response);
}

std::int32_t execute(const char* operation, const char* name, const DEV_CMD* command, std::int32_t timeout,
                     DEV_RESP* response, const ExecOptions& options) {
  return onSession(operation, name, command, response,
                   [&](Session& session) { return run(operation, session, *command, timeout, options, *response); });
}

// Stops a command that another thread may be running, so it waits for no lock.
std::int32_t stop(const char* operation, const char* name, std::uint8_t parameter) {
  return guarded(operation, [&]() -> std::int32_t {
    if (isEmpty(name)) return kDevBadArgument;
    const auto session = Sessions::instance().find(name);
    if (!session) return kDevNotConnected;
    if (session->serial) return kDevNotSupported;
    if (!session->usb->isWanted()) return kDevNotConnected;
    const DEV_CMD command{.commandClass = kStop, .parameter = {0, parameter, 0, 0}};
    return session->usb->cancel(command) ? kDevDone : kDevControlFailed;
  });
}

std::int32_t secure(const char* operation, const char* name, const DEV_CMD* command, std::int32_t timeout,
                    DEV_RESP* response, const SecureExport& how) {
  return onSession(operation, name, command, response, [&](Session& session) -> std::int32_t {
    // Control requests and serial lines go in the clear.
    const bool isPlain = session.serial || (command->bulkMi == 0 && !how.isFirmware);
    if (isPlain)
      return run(operation, session, *command, timeout, {.askForAnswer = how.askForAnswer && !how.hostIdentity},
                 *response);
    if (command->bulkMi == 0) return kDevDataTooLong;  // documented for firmware without a message id
    if (!session.usb->isWanted()) return kDevNotConnected;
    return executeSecurely(*session.usb, session.secure, *command, milliseconds(timeout), how, *response);
  });
}

}  // namespace

std::int32_t GetDllInformation(DllInformation* information) {
  return guarded("GetDllInformation", [&]() -> std::int32_t {
    if (!information) return kDevBadArgument;
    *information = {
        .version = kLibraryVersion, .description = "Qel USB communication DLL", .devices = usbDeviceTable()};
    return kDevDone;
  });
}

std::int32_t ConnectDevice(const char* name, const char* type) {
  return guarded("ConnectDevice", [&]() -> std::int32_t {
    if (isEmpty(name)) return kDevBadArgument;
    const auto session = Sessions::instance().findOrCreate(name, type);
    const SessionHold hold(*session);
    if (session->serial) return session->serial->connect() ? kDevDone : kDevNotOpened;
    session->usb->startLog();
    session->usb->disconnect();
    return session->usb->connect() ? kDevDone : kDevNotOpened;
  });
}

std::int32_t DisconnectDevice(const char* name) {
  return guarded("DisconnectDevice", [&]() -> std::int32_t {
    if (isEmpty(name)) return kDevBadArgument;
    const auto session = Sessions::instance().find(name);
    if (!session) return kDevNotConnected;
    const SessionHold hold(*session);
    if (session->serial) session->serial->disconnect();
    if (session->usb) session->usb->disconnect();
    session->secure.reset();
    return kDevDone;
  });
}

std::int32_t CancelCommand(const char* name) { return stop("CancelCommand", name, 0); }
std::int32_t StopCommand(const char* name) { return stop("StopCommand", name, 1); }

std::uint8_t GetSequenceID(const char* name, const DEV_CMD* command) {
  DEV_RESP unused;
  std::uint8_t id = 0;
  onSession("GetSequenceID", name, command, &unused, [&](Session& session) -> std::int32_t {
    if (session.usb && session.usb->isWanted() && session.usb->resynchronise(*command))
      id = session.usb->sequence().peek();
    return kDevDone;
  });
  return id;
}

std::int32_t SetExpandConfig(const char* name, std::uint8_t configuration) {
  return guarded("SetExpandConfig", [&]() -> std::int32_t {
    if (isEmpty(name)) return kDevBadArgument;
    const auto session = Sessions::instance().find(name);
    if (!session) return kDevNotConnected;
    DevCommTraceNormal(session->name, "SetExpandConfig", "## bExpandConfig : [%02x] ##", int(configuration));
    if (session->usb) session->usb->setExpandByte(configuration);
    return kDevDone;
  });
}

std::int32_t ExecuteCommand(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  return execute("ExecuteCommand", name, command, timeout, response, kExecuteCommand);
}

std::int32_t ExecuteCommandEx(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  return execute("ExecuteCommandEx", name, command, timeout, response, kExecuteCommandEx);
}

std::int32_t ExecuteCommand2(const char* name, const DEV_CMD* command, std::int32_t timeout, std::int32_t readPrevious,
                             DEV_RESP* response) {
  return execute("ExecuteCommand2", name, command, timeout, response,
                 {.askForAnswer = readPrevious != 0, .mayAskAgain = false});
}

std::int32_t ReadNextData(const char* name, const DEV_CMD* command, std::int32_t, DEV_RESP* response) {
  return onSession("ReadNextData", name, command, response, [&](Session& session) -> std::int32_t {
    response->result = kResultCommunication;
    if (session.serial) return kDevNotSupported;
    return session.usb->isWanted() ? kDevAnswerLost : kDevNotConnected;
  });
}

std::int32_t UpdateFirmware(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  return onSession("UpdateFirmware", name, command, response, [&](Session& session) -> std::int32_t {
    if (session.serial) return session.serial->execute(*command, *response);
    if (!session.usb->isWanted()) return kDevNotConnected;
    return updateFirmware(*session.usb, *command, milliseconds(timeout), kUpdateFirmware, *response);
  });
}

std::int32_t SecureExecuteCommand(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  return secure("SecureExecuteCommand", name, command, timeout, response, {});
}

std::int32_t SecureResendExecuteCommand(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                        DEV_RESP* response) {
  return secure("SecureResendExecuteCommand", name, command, timeout, response, {.askForAnswer = true});
}

std::int32_t SecureExecuteCommandEx(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                    std::int32_t readPrevious, DEV_RESP* response) {
  return secure("SecureExecuteCommandEx", name, command, timeout, response,
                {.hostIdentity = true, .askForAnswer = readPrevious != 0});
}

std::int32_t SecureUpdateFirmware(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  return secure("SecureUpdateFirmware", name, command, timeout, response, {.isFirmware = true});
}

std::int32_t SecureResendUpdateFirmware(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                        DEV_RESP* response) {
  return secure("SecureResendUpdateFirmware", name, command, timeout, response,
                {.isFirmware = true, .askForAnswer = true});
}

std::int32_t SecureUpdateFirmwareEx(const char* name, const DEV_CMD* command, std::int32_t timeout,
                                    std::int32_t readPrevious, DEV_RESP* response) {
  return secure("SecureUpdateFirmwareEx", name, command, timeout, response,
                {.hostIdentity = true, .isFirmware = true, .askForAnswer = readPrevious != 0});
}
