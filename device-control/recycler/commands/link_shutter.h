// An outer shutter that is a device of the communication library. Its commands have no body head and its answers no
// operation reply, so they pass the runner by; their failures leave the same marks.
#pragma once

#include <atomic>
#include <span>

#include "device-control/recycler/commands/outer_shutter.h"

class LinkShutter final : public OuterShutter {
 public:
  LinkShutter(const Context& context, CQelDevCommWrapper& link, OuterKind kind);

  OuterKind kind() const override;
  int open(bool failureIsError) override;
  int close() override;
  int check() override;
  std::optional<OuterSensors> sensors() override;
  int reset(bool enable) override;
  int readVersion() override;

  std::string version() const override;
  bool hasFailed() const override { return failed_; }
  bool hasNeverOpened() const override { return neverOpened_; }
  std::uint32_t resetSetting() const override { return resetSetting_; }

 private:
  struct Row;  // what differs between the kinds
  struct Command {
    char mi;
    std::string_view timeout;  // the setting "dw...Timeout"
    std::string_view name;     // in trace lines
    std::array<Byte, 4> parameters = {};
    std::span<const Byte> data = {};
  };
  struct Reply {
    int returned;
    DEV_RESP response;
    bool isGood() const { return response.result == kResultSuccess || response.result == kResultNegative; }
    bool isError() const { return response.result == kResultDeviceError; }
  };

  static const Row& rowOf(OuterKind kind);
  Reply send(const Command& command);
  int move(const Command& command, int attempts, bool failureIsError);
  int moveAttempts() const;
  void noteChanges(const OuterSensors& sensors);
  void followVersion(std::string_view version, std::span<const Byte> answer);
  void setDuties(int mode);

  const CQelVornProperty& options_;
  CommandRunner& runner_;
  CQelDevCommWrapper& link_;
  const Row& row_;
  const std::uint32_t resetSetting_;

  std::atomic<bool> failed_ = false;
  // Behind the gate.
  bool isChecked_ = false;
  bool neverOpened_ = false;
  std::string lastError_;

  mutable std::mutex mutex_;  // guards what follows
  std::string version_;
  std::optional<std::uint32_t> lastSensors_;
};
