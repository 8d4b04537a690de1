#include "QelUSBDevCommDLL30/shutter_link.h"

#include <cerrno>
#include <cstring>
#include <utility>

#include "QelUSBDevCommDLL30/device_profile.h"
#include "QelUSBDevCommDLL30/waits.h"
#include "device-control/support/qel_registry.h"
#include "platform/serial_frame.h"

namespace {

constexpr std::size_t kLongestData = 1024, kLengthSize = 2;
constexpr int kSends = 4, kRefusals = 6;
constexpr Byte kOnlineTest = 'S';  // also the sensor poll: it comes every few seconds and isn't traced

// The shutter's own number for a command, 0: none.
int driverCommand(Byte command) {
  switch (command) {
    case 'C':
    case 'c': return 0x52;
    case 'O': return 0x51;
    case 'V': return 0;
    default: return 0x53;
  }
}

// For the trace. `kind`: "Command" or "Response".
std::string described(const char* kind, Byte command) {
  std::string text = formatted("Device %s : '%c'", kind, char(command));
  if (const int number = driverCommand(command)) text += formatted(", Driver %s : (0x%02X)", kind, number);
  return text;
}

// The shutter's answer: status, five characters of error code, a state byte. Versions follow the status 'V'.
std::int32_t readAnswer(std::span<const Byte> payload, DEV_RESP& response) {
  constexpr std::size_t kCode = 5, kState = 6;
  const char status = static_cast<char>(payload[0]);
  const bool isGood = status == 'O' || status == 'V';
  response.result = isGood ? kResultSuccess : kResultDeviceError;
  response.errorCode = isGood ? "000000" : textOf(payload.subspan(1, std::min(kCode, payload.size() - 1)));
  if (status == 'V')
    response.data.assign(payload.begin(), payload.end());
  else if (payload.size() > kState)
    response.data = {payload[kState], 0};
  response.declaredLength = static_cast<std::uint32_t>(response.data.size());
  return isGood ? kDevDone : kDevControlFailed;
}

}  // namespace

ShutterLink::ShutterLink(std::string_view name) : name_(name), trace_(name, "CQelSerialShutter") {}

bool ShutterLink::open(const char* failure) {
  const std::string key = deviceKey(name_);
  SerialPort::Line line;
  std::string port = "COM3";
  Qel_GetRegIntValueEx(key, "dwBaudRate", line.baud);
  Qel_GetRegIntValueEx(key, "dwByteSize", line.dataBits);
  Qel_GetRegIntValueEx(key, "dwParity", line.parity);
  Qel_GetRegIntValueEx(key, "dwStopBits", line.stopBits);
  Qel_GetRegStringValueEx(key, "PortNumber", port);
  trace_(DevCommTraceNormal, "Connect", "DeviceName[%s] BaudRate[%d] ByteSize[%d] Parity[%d] Stopbit[%d] PortName[%s]",
         name_, line.baud, line.dataBits, line.parity, line.stopBits, port);
  if (port_.open(port, line)) {
    isAbsent_ = false;
    return isOnline_ = true;
  }
  if (!std::exchange(isAbsent_, true))
    trace_(DevCommTraceError, "Connect", "%s %s: %s", failure, SerialPort::pathOf(port).string(), std::strerror(errno));
  return false;
}

bool ShutterLink::connect() {
  if (!open("Failed to connect serial!!")) return false;
  const bool isSent = send(kOnlineTest, {});
  if (isSent && receive(waits.onlineTest)) {
    trace_(DevCommTraceAlways, "Connect", "## Device is Online");
    return true;
  }
  trace_(DevCommTraceError, "Connect",
         isSent ? "<=Failed to Communication (Receive) Error" : "=>Failed to Communication (Send) Error");
  port_.close();
  return false;
}

std::int32_t ShutterLink::execute(const DEV_CMD& command, DEV_RESP& response) {
  // The recycler names its command in the bulk MI; the class is the same for all of them.
  const Byte code = command.bulkMi ? command.bulkMi : static_cast<Byte>(command.commandClass);
  const bool isTraced = code != kOnlineTest;
  if (isTraced) {
    trace_(DevCommTraceNormal, "ExecuteSend", "Command send data(%s)", described("Command", code));
    trace_.data("ExecuteSend", "=>", command.data);
  }
  const bool isSent = (port_.isOpen() || open("Failed to connect Device")) && send(code, command.data);
  if (!std::exchange(sendFailed_, !isSent) && !isSent)
    trace_(DevCommTraceError, "ExecuteSend", "=> Failed to send command data");
  if (!isSent) return kDevControlFailed;
  response.result = kResultCommunication;
  if (command.bulkMi == 0) return kDevDone;

  if (isTraced) trace_(DevCommTraceNormal, "ExecuteReceive", "Receive data(%s)", described("Response", code));
  const auto payload = receive(waits.shutterAnswer);
  if (!std::exchange(receiveFailed_, !payload) && !payload)
    trace_(DevCommTraceError, "ExecuteReceive", "Failed to Receive Data!!");
  if (!payload) return kDevAnswerLost;
  if (isTraced) trace_.data("ExecuteReceive", "<=", *payload);
  const std::int32_t result = readAnswer(*payload, response);
  if (result != kDevDone) traceFailure(payload->front(), printable(response.errorCode));
  return result;
}

void ShutterLink::traceFailure(Byte status, const std::string& code) const {
  constexpr auto kOperation = "ExecuteReceive";
  if (status == 'F') {
    trace_(DevCommTraceError, kOperation, "Execution Failure : Error Code - %s", code);
    trace_(DevCommTraceError, kOperation, "<= Negative Response ErrorCode(%s)", code);
  } else {
    trace_(DevCommTraceError, kOperation, "Unknown Situation : Status - %02X, ErrCode - %s", int(status), code);
    trace_(DevCommTraceError, kOperation, "# ErrorCode(%s) #", code);
  }
}

// Until the shutter has acknowledged the command.
bool ShutterLink::send(Byte command, std::span<const Byte> data) {
  if (data.size() > kLongestData) {
    trace_(DevCommTraceError, "ExecuteSend", "Buffer Exceeds the Maximum Limit of Write Buffer Size");
    return false;
  }
  const auto frame = serialFrame(command, data);
  const Deadline end(waits.shutterSend);
  for (int sends = 0; sends < kSends && !end.passed(); ++sends) {
    // A late answer to an earlier command would be taken for a refusal of this one.
    port_.dropInput();
    trace_(DevCommTraceDetail, "ExecuteSend", "--> Command");
    std::vector<Byte> unused;
    if (!write(frame)) break;
    if (readReply(unused) == Reply::Ack) {
      trace_(DevCommTraceDetail, "ExecuteSend", "<-- ACK Receive");
      return isOnline_ = true;
    }
  }
  if (isOnline_ && end.passed()) trace_(DevCommTraceError, "ExecuteSend", "Send command is time over!!");
  if (std::exchange(isOnline_, false)) trace_(DevCommTraceError, "ExecuteSend", "Device Offline");
  return false;
}

// Asks for the answer until it is there.
std::optional<std::vector<Byte>> ShutterLink::receive(Time limit) {
  constexpr auto kOperation = "ExecuteReceive";
  constexpr const char* kReplies[] = {"STX",      "ACK",       "NAK", "invalid frame", "unknown first byte",
                                      "time-out", "read error"};
  const Deadline end(limit);
  Reply last = Reply::Data;
  for (int inARow = 0; !end.passed();) {
    trace_(DevCommTraceDetail, kOperation, "--> ENQ ##");
    if (!write({&kEnq, 1})) break;
    std::vector<Byte> payload;
    const Reply reply = readReply(payload);
    trace_(DevCommTraceDetail, kOperation, "<-- %s", kReplies[static_cast<std::size_t>(reply)]);
    if (reply == Reply::Error) break;
    if (reply == Reply::Data) {
      trace_(DevCommTraceDetail, kOperation, "--> ACK ##");
      if (write({&kAck, 1})) return payload;
      break;
    }
    inARow = reply == last ? inARow + 1 : 1;
    last = reply;
    if (inARow == kRefusals && (reply == Reply::Nak || reply == Reply::Nothing)) break;
  }
  if (end.passed()) trace_(DevCommTraceError, kOperation, "Response is time over!!");
  isOnline_ = false;
  return std::nullopt;
}

ShutterLink::Reply ShutterLink::readReply(std::vector<Byte>& payload) {
  Byte first = 0;
  errno = 0;
  if (port_.read({&first, 1}, waits.shutterReply) == 0) {
    if (errno == 0) {
      if (isOnline_) trace_(DevCommTraceError, "Receive", "TimeOut in the Whole Read Operation");
      return Reply::Nothing;
    }
    trace_(DevCommTraceError, "Receive", "Error in the Whole Read Operation: %s", std::strerror(errno));
    port_.close();
    return Reply::Error;
  }
  if (first == kAck) return Reply::Ack;
  if (first == kNak) return Reply::Nak;
  if (first == kStx && readFrame(payload)) return Reply::Data;

  // What still comes of it must not be taken for the next reply. On a disturbed line it never ends.
  const Deadline end(waits.shutterReply);
  Byte rest[64];
  while (!end.passed() && port_.read(rest, waits.betweenBytes) > 0) {
  }
  if (first == kStx) return Reply::Invalid;
  trace_(DevCommTraceError, "Receive", "Invalid Transmission Control Character");
  return Reply::Unknown;
}

// Behind the STX. The frame says how long it is, so it may come in pieces.
bool ShutterLink::readFrame(std::vector<Byte>& payload) {
  std::vector<Byte> frame(kLengthSize);
  const auto fill = [&](std::size_t from) {
    while (from < frame.size()) {
      const std::size_t count = port_.read(std::span(frame).subspan(from), waits.betweenBytes);
      if (count == 0) return false;
      from += count;
    }
    return true;
  };
  const auto refuse = [&](const char* why) {
    trace_(DevCommTraceError, "Receive", why);
    return false;
  };
  if (!fill(0)) return refuse("Invalid Length at STX Message");
  const std::size_t length = numberAt(frame, 0, kLengthSize);
  if (length > 1 + kLongestData) return refuse("Not Enough Receive Buffer");
  if (length < 1) return refuse("Invalid Length at STX Message");
  frame.resize(kLengthSize + length + 2);
  if (!fill(kLengthSize)) return refuse("Invalid Length at STX Message");
  if (xorOf(std::span(frame).first(frame.size() - 1)) != frame.back()) return refuse("Invalid BCC at STX Message");
  if (frame[frame.size() - 2] != kEtx) return refuse("Invalid ETX at STX Message");
  payload.assign(frame.begin() + kLengthSize, frame.end() - 2);
  return true;
}

bool ShutterLink::write(std::span<const Byte> bytes) {
  if (port_.write(bytes, waits.shutterReply)) return true;
  if (errno != 0)
    trace_(DevCommTraceError, "Send", "Error in the Whole Write Operation: %s", std::strerror(errno));
  else if (isOnline_)
    trace_(DevCommTraceError, "Send", "TimeOut in the Whole Write Operation");
  port_.close();
  return false;
}
