// A device that answers what a test told it to.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <vector>

#include "platform/bytes.h"
#include "simulator/machine.h"

class ScriptedMachine : public Machine {
 public:
  using Action = std::function<MachineAnswer(std::span<const Byte, 4> parameters, std::span<const Byte> body)>;

  void on(Byte mi, Action action) {
    const std::lock_guard lock(mutex_);
    actions_[mi] = std::move(action);
  }
  void answer(Byte mi, MachineAnswer answer) {
    on(mi, [answer = std::move(answer)](auto, auto) { return answer; });
  }
  void setSensors(std::vector<Byte> sensors) {
    const std::lock_guard lock(mutex_);
    sensors_ = std::move(sensors);
  }

  // A command without a script is a device error.
  MachineAnswer command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) override {
    std::unique_lock lock(mutex_);
    const auto found = actions_.find(mi);
    if (found == actions_.end()) return {'E', "NO-CMD"};
    const Action action = found->second;
    lock.unlock();
    return action(parameters, body);
  }
  std::vector<Byte> sensors() override {
    const std::lock_guard lock(mutex_);
    return sensors_;
  }

 private:
  std::mutex mutex_;
  std::map<Byte, Action> actions_;
  std::vector<Byte> sensors_;
};
