// An outer shutter on a serial line. The host sends a command frame, which the shutter acknowledges (ACK) or refuses
// (NAK); then the host asks for the answer (ENQ) until it comes, and acknowledges it.
//
//   frame: 02, length (16 bit) = 1 + data, command, data, 03, XOR of all bytes from the length to the 03
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "QelUSBDevCommDLL30/comm_trace.h"
#include "QelUSBDevCommDLL30/dev_comm.h"
#include "platform/serial_port.h"

class ShutterLink {
 public:
  using Time = std::chrono::milliseconds;

  explicit ShutterLink(std::string_view name);

  bool connect();  // opens the line and asks the shutter for a sign of life
  void disconnect() { port_.close(); }
  std::int32_t execute(const DEV_CMD& command, DEV_RESP& response);  // gives the code of the exports

 private:
  enum class Reply { Data, Ack, Nak, Invalid, Unknown, Nothing, Error };

  bool open(const char* failure);  // the text that a failure is traced with
  bool send(Byte command, std::span<const Byte> data);
  std::optional<std::vector<Byte>> receive(Time limit);
  Reply readReply(std::vector<Byte>& payload);
  bool readFrame(std::vector<Byte>& payload);
  void traceFailure(Byte status, const std::string& code) const;
  bool write(std::span<const Byte> bytes);

  const std::string name_;
  const DeviceTrace trace_;
  SerialPort port_;
  // What stays the same is traced once.
  bool isOnline_ = false, isAbsent_ = false, sendFailed_ = false, receiveFailed_ = false;
};
