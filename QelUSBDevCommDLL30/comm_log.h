// The communication log of one device: every command and answer, and typed records of what the device's own logs,
// sensors and pictures bring. docs/record-log.md shows the files.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "QelUSBDevCommDLL30/device_profile.h"
#include "platform/bytes.h"
#include "platform/record_log.h"

// What is kept from frame to frame, so that an answer can be typed by its command.
struct CommLogState {
  char letter = 0;             // of the present command
  int subType = 0;             // what a log command asks for
  std::string lastError = {};  // of the last command that was no log command, and its letter
  char lastLetter = 0;
  bool afterIndex = false;  // log Yandro: the next picture block is data
};

struct CommLogRecord {
  char type = 'C';
  std::size_t headSize = 0;
  std::string name = {};
  std::span<const Byte> bytes = {};  // of the frame
};

// Remembers a command, which is a record of type 'C' itself. `wasSealed`: it goes out in a secure message.
void noteCommand(const LogRules& rules, std::span<const Byte> frame, bool wasSealed, CommLogState& state);
// The records that an answer makes: one as a rule, three for a picture of three parts, none for what isn't kept.
std::vector<CommLogRecord> classify(const LogRules& rules, std::span<const Byte> answer, CommLogState& state);

class CommLog {
 public:
  explicit CommLog(std::string_view device);  // reads the settings

  bool isOn() const { return log_ && suspension_ == 0; }
  void suspend(bool suspended) { suspension_ = suspended; }  // while secure firmware goes out; either ends a pause
  void EPCommLogSetPauseBit() { suspension_ |= kPaused; }
  void EPCommLogClearPauseBit() { suspension_ &= ~kPaused; }  // a suspended log stays so

  void record(std::string_view transfer, std::string_view direction, std::span<const Byte> bytes);
  void sent(std::span<const Byte> head, std::span<const Byte> data, bool wasSealed = false);
  void received(std::span<const Byte> head, std::span<const Byte> data);

 private:
  static constexpr unsigned kPaused = 0x10;

  void write(std::string_view transfer, std::string_view direction, const CommLogRecord& entry);

  LogRules rules_;
  std::optional<RecordLog> log_;
  CommLogState state_;
  unsigned suspension_ = 0;
  bool isRefused_ = false;  // traced once, until a record is written again
};
