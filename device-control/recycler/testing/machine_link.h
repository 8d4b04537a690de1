// For tests: the communication library's entries over a simulated device in the same process. One such link at a time.
#pragma once

#include <functional>
#include <mutex>
#include <string>

#include "device-control/recycler/device_link.h"
#include "simulator/machine.h"

class MachineLink {
 public:
  explicit MachineLink(Machine& machine) : machine_(machine) { current_ = this; }
  ~MachineLink() { current_ = nullptr; }
  MachineLink(const MachineLink&) = delete;
  MachineLink& operator=(const MachineLink&) = delete;

  DevCommEntries entries() const {
    DevCommEntries entries;
    entries.GetDllInformation = [](DllInformation*) { return 0; };
    entries.ConnectDevice = [](const char*, const char*) { return current_->down_ ? int(kDevNotConnected) : 0; };
    entries.DisconnectDevice = [](const char*) { return 0; };
    entries.CancelCommand = [](const char*) { return 0; };
    entries.ExecuteCommand = entries.SecureExecuteCommand = entries.UpdateFirmware =
        entries.SecureUpdateFirmware = [](const char*, const DEV_CMD* command, std::int32_t, DEV_RESP* response) {
          return current_->execute(*command, *response);
        };
    entries.ExecuteCommand2 = entries.SecureExecuteCommandEx =
        entries.SecureUpdateFirmwareEx = [](const char*, const DEV_CMD* command, std::int32_t, std::int32_t,
                                            DEV_RESP* response) { return current_->execute(*command, *response); };
    return entries;
  }

  // The commands since the last call, a letter each; 's' is a look at the sensors.
  std::string takeCommands() {
    const std::lock_guard lock(mutex_);
    return std::exchange(commands_, {});
  }

  // Faults. A lost answer belongs to a command that was run.
  void loseAnswer(char mi) { lost_ = mi; }
  void cut(bool down) { down_ = down; }
  std::function<void(char mi)> beforeCommand = [](char) {}, afterCommand = [](char) {};

 private:
  int execute(const DEV_CMD& command, DEV_RESP& response) {
    const std::lock_guard lock(mutex_);
    const char mi = command.commandClass == 'P' ? 's' : static_cast<char>(command.bulkMi);
    if (down_) {
      response.result = kResultTimeOut;
      return kDevControlFailed;
    }
    commands_ += mi;
    if (mi == 's') {
      response.result = kResultSuccess;
      response.data = machine_.sensors();
      return kDevDone;
    }
    beforeCommand(mi);
    const auto answer = machine_.command(command.bulkMi, command.parameter, command.data);
    afterCommand(mi);
    if (lost_ == mi) {
      lost_ = 0;
      response.result = kResultCommunication;
      return kDevAnswerLost;
    }
    response.result = answer.status == 'O'   ? kResultSuccess
                      : answer.status == 'N' ? kResultNegative
                                             : kResultDeviceError;
    response.errorCode = answer.code;
    response.data = answer.data;
    return kDevDone;
  }

  static inline MachineLink* current_ = nullptr;
  Machine& machine_;
  std::mutex mutex_;  // one command at a time, as in the library
  std::string commands_;
  char lost_ = 0;
  std::atomic<bool> down_ = false;
};
