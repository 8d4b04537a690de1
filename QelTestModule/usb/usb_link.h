// The way to one device: its port on the bus, and the parts of an exchange as the device sees them.
//
// It only carries bytes. The unit's `FrameRules` say when an answer is whole. Whose it is tells its number; where units
// give none, an `AnswerLedger` does.
#pragma once

#include <array>
#include <chrono>
#include <memory>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <vector>

#include "QelTestModule/usb/frame_rules.h"
#include "QelTestModule/usb/qel_usb.h"
#include "platform/answer_ledger.h"
#include "platform/bytes.h"
#include "platform/usb_port.h"

class UsbLink {
 public:
  static constexpr auto kAnswerLimit = std::chrono::milliseconds(60'000);  // longer than any client waits
  struct Limits {
    std::size_t transfer = std::size_t{256} << 20;  // far more than any unit has to tell
    AnswerLedger::Waits waits = {};
  };

  UsbLink(std::string device, IQelUsbLog* log, const Limits& limits)
      : device_(std::move(device)),
        rules_(frameRulesOf(device_)),
        log_(log),
        limits_(limits),
        ledger_(rules_.namesCode, limits.waits) {}
  UsbLink(std::string device, IQelUsbLog* log) : UsbLink(std::move(device), log, Limits()) {}

  const std::string& device() const { return device_; }
  const FrameRules& rules() const { return rules_; }

  bool open();  // false: the device is not on the bus, and `failure` tells what was looked for
  void close() { port_.reset(); }
  // False also when the device is back already: it came back as a new one.
  bool present() const { return port_ && !lost_ && port_->present(); }
  unsigned openings() const { return openings_; }
  bool useCrc() const { return settings_.useCrc; }

  // One exchange for a command. The bulk pipes are shared with other processes: a command of class 'A' has them until
  // `end`. `stop` ends the waits of all parts.
  bool begin(const QelUSB_DLL_DATA_EX& command, std::stop_token stop);
  void end();
  bool stopped() const { return stop_.stop_requested(); }

  // Each of these gives nothing, or false, and then `failure` tells why.
  //
  // `bulkLength` is the length of the frame that follows, 0 for none. `mode` is for class 'B' only.
  std::optional<std::vector<Byte>> control(Byte controlClass, std::size_t bulkLength, Byte mode = 0);
  bool write(std::span<const Byte> frame);
  // One whole answer to a command with this code, to the end of the device's transfer. Answers to others are dropped.
  std::optional<std::vector<Byte>> read(Byte code);
  static constexpr Byte kAnyCode = 0;  // also that of a command that was given up: it was asked for again
  const std::string& failure() const { return failure_; }

  Byte nextSequenceId();
  void pad(std::vector<Byte>& frame) const;  // to whole packets, when the settings ask for it

  using LogSlot = int (IQelUsbLog::*)(Byte, Byte, const Byte*, const Byte*, int);
  void log(LogSlot slot, std::span<const Byte> frame) const;  // control frames are logged by themselves

 private:
  using Time = AnswerLedger::Time;

  std::optional<std::vector<Byte>> request(Byte controlClass, std::size_t bulkLength, Byte mode);
  std::optional<std::vector<Byte>> readAnswer(Byte code, Time beginsBy);
  AnswerLedger::Verdict judge(std::span<const Byte> answer, Byte code, bool isCopy);
  bool isOfAnother(std::span<const Byte> answer, Byte code) const;
  void dropOlder(std::vector<Byte>& answers, std::size_t& count, std::size_t before, Byte code);
  bool dropOldAnswers(std::chrono::milliseconds glance);
  bool isDownload() const;
  void readSettings();
  std::nullopt_t fail(std::string why, bool lost = false);

  const std::string device_;
  const FrameRules& rules_;
  IQelUsbLog* const log_;
  const Limits limits_;
  std::shared_ptr<UsbPort> port_;
  unsigned openings_ = 0;
  bool lost_ = false;
  bool claimed_ = false;
  std::stop_token stop_;
  Byte CtrlMI_ = 0, BulkMI_ = 0;  // of the present command, for the log
  std::array<Byte, 3> SC_{};
  std::string failure_;

  // From QelUsbConfig.ini, read with each opening.
  struct {
    Byte timeout = 0;  // of the bulk phase, for the device
    std::size_t controlAnswer = 64;
    std::size_t packet = 1;  // bulk frames are filled up to a multiple
    bool useCrc = false;
  } settings_;

  Byte sequenceId_ = 0;
  bool awaited_ = false;  // an answer that was not read yet

  AnswerLedger ledger_;  // for answers without numbers
};
