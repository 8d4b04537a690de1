// One device on the USB bus: its connection, and the phases of an exchange with it.
//
// A control request announces a command and learns whether the device is ready. A command with a bulk message then
// goes out as one frame, and its answer comes back on the bulk pipe. A frame that the device may have taken is never
// sent again: only its answer is asked for again. Everything here runs under the device's lock, but for `cancel`.
//
// usb_device.cpp: the control phase. bulk_phase.cpp: the frame and its answer. recovery.cpp: lost answers.
// firmware.cpp: images. The way to the device, and back to it after trouble, is UsbConnection's.
#pragma once

#include <atomic>
#include <optional>
#include <string>

#include "QelUSBDevCommDLL30/answer_reader.h"
#include "QelUSBDevCommDLL30/comm_log.h"
#include "QelUSBDevCommDLL30/comm_trace.h"
#include "QelUSBDevCommDLL30/dev_comm.h"
#include "QelUSBDevCommDLL30/device_profile.h"
#include "QelUSBDevCommDLL30/frames.h"
#include "QelUSBDevCommDLL30/usb_connection.h"
#include "QelUSBDevCommDLL30/waits.h"
#include "platform/answer_ledger.h"
#include "secure-channel/handshake.h"

// How a command goes out and its answer comes back.
struct ExecOptions {
  bool askForAnswer = false;  // with a read-previous request, at once
  bool mayAskAgain = true;    // the device may ask for the command once more
  bool isFirmware = false;
  // Of the secure channel: gives the data in place of the command's. Its answer is handed over whole, head first.
  const SecureMessage* message = nullptr;

  std::size_t sizeOf(const DEV_CMD& command) const { return message ? message->size : command.data.size(); }
};

enum class BulkEnd {
  Answered,
  NotSent,    // the device never had the whole frame: it may be sent again
  Lost,       // the command may have run; only its answer may be asked for
  SendAgain,  // the device asks for the command once more
  Outdated,   // not sent: the message belongs to a secure session that ended with its connection
};

class UsbDevice {
 public:
  using Time = std::chrono::milliseconds;

  UsbDevice(std::string_view name, const DeviceProfile& profile, DeviceClass deviceClass);

  // When the device is absent, each later command looks for it again.
  bool connect();
  void disconnect();
  bool isWanted() const { return wanted_; }  // connected and not disconnected, present or not
  void wasUsedElsewhere();
  void startLog();  // once, before the first connect

  // Stops a running command of another thread, with control requests alone.
  bool cancel(const DEV_CMD& command) const;

  // Where answers have no ids, or none are checked, one that came late or twice would pass for that of the next
  // command, and so on for good. So what lies in the pipe goes before a command is announced.
  void dropStrayAnswers(const DEV_CMD& command, bool isFirmware);

  bool control(const DEV_CMD& command, const ExecOptions& options, DEV_RESP& response);
  BulkEnd bulk(const DEV_CMD& command, const ExecOptions& options, Time timeout, DEV_RESP& response);
  bool readPrevious(const DEV_CMD& command, const ExecOptions& options, Time timeout, PreviousAnswer which,
                    DEV_RESP& response);
  // Sends an image, waits until the device has restarted, and finds it again.
  bool updateFirmware(const DEV_CMD& command, const ExecOptions& options, Time timeout, DEV_RESP& response);

  // Learns the device's last sequence id, unless it is known. False: the device doesn't tell.
  bool resynchronise(const DEV_CMD& command);
  CSequenceCounter& sequence() { return sequence_; }

  void setExpandByte(Byte configuration) { expandByte_ = configuration; }

  std::int32_t resultOf(char status) const;
  UsbConnection& connection() { return connection_; }
  const std::string& name() const { return connection_.name(); }
  const DeviceProfile& profile() const { return profile_; }
  const DeviceSettings& settings() const { return settings_; }
  const DeviceTrace& trace() const { return trace_; }
  CommLog* log() { return log_ ? &*log_ : nullptr; }

 private:
  using Fault = UsbConnection::Fault;
  enum class Sent {
    Whole,
    Perhaps,  // the device left meanwhile
    Cut,      // or whole, when only the device's acknowledgement got lost
    No,
    Outdated,
  };
  enum class Taken {
    Yes,
    Damaged,  // its count or checksum is wrong
    No,       // its bytes didn't come
    None,     // the device has no answer, or says nothing
  };
  struct Exchange {
    const DEV_CMD& command;
    const ExecOptions& options;
    DEV_RESP& response;
    const Deadline end;
  };

  static constexpr Time kGlance{5};  // an empty pipe stays so for this time
  static AnswerLedger::Time now() { return std::chrono::steady_clock::now(); }
  bool learnsLastId() const { return settings_.readPrevious && profile_.resynchronises; }
  bool knowsLastId() const { return resynchronised_ || !learnsLastId(); }

  Bytes<3> controlDetail(const DEV_CMD& command, std::size_t dataSize) const;
  ControlFrame controlFrame(const DEV_CMD& command, std::size_t dataSize = 0) const;
  bool answered(const DEV_CMD& command, std::span<const Byte> answer, DEV_RESP& response);

  Sent send(const Exchange& exchange);
  std::vector<Byte> commandHead(const Exchange& exchange, std::span<const Byte> data);
  AnswerReader reader(const DEV_CMD& command);
  bool mayWriteAgain(const ExecOptions& options) const;
  BulkEnd collect(const Exchange& exchange);
  bool fits(const ReadHead& head, const AnswerReader& answers, Byte mi) const;
  bool isOfLastCommand(const ReadHead& head) const;
  bool asksForCommand(const ReadHead& head) const;
  // Nothing: the answer belongs to an earlier command, and is still to be skipped.
  std::optional<Taken> takeOwn(AnswerReader& answers, const ReadHead& head, const Exchange& exchange);
  AnswerLedger::Verdict judge(const AnswerReader& answers);
  Taken take(AnswerReader& answers, const ReadHead& head, const Exchange& exchange);
  bool isIntact(std::span<const Byte> head, std::span<const Byte> data, bool checksCrc) const;
  bool checksCrc(const ExecOptions& options) const;
  void logAnswer(std::span<const Byte> head, const Exchange& exchange);

  bool dropAnswer(const DEV_CMD& command, Time timeout);  // the one that lies in the device; learns its id
  void dropUnnamedAnswer(const DEV_CMD& command);
  bool neverArrived(const Exchange& exchange);
  Taken fetchPrevious(const Exchange& exchange, PreviousAnswer which);
  std::optional<Byte> askForAnswer(const Exchange& exchange, PreviousAnswer which);
  bool isWanted(const ReadHead& head, const DEV_CMD& command, PreviousAnswer which);
  bool collectFirmwareAnswer(const Exchange& exchange);

  UsbConnection connection_;
  const DeviceProfile& profile_ = connection_.profile();
  const DeviceClass deviceClass_ = connection_.deviceClass();
  const DeviceSettings& settings_ = connection_.settings();
  const DeviceTrace& trace_ = connection_.trace();
  std::optional<CommLog> log_;
  std::atomic<bool> wanted_ = false;

  // Where no ids are checked. Only the pictures of a bill checker are worth a series.
  AnswerLedger ledger_{true, {.series = Time(deviceClass_ == DeviceClass::Usb1 ? 50 : 0), .late = waits.rightAnswer}};
  std::vector<Byte> lastAnswer_;  // during this command: its first bytes
  CSequenceCounter sequence_;
  bool resynchronised_ = false;
  Byte lostId_ = 0;  // of the command whose answer a new secure session fetches
  std::atomic<Byte> expandByte_ = 0;

  // Sensor polls come many times a second. After a good one only failures are traced, after a failed one only
  // answers, until another command restores both.
  enum PollTrace : unsigned { kAnswers = 1, kFailures = 2, kAll = 3 };
  unsigned pollTrace_ = kAll;
};
