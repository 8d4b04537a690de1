// Plays any unit from its sheet: versions, its own log, firmware, note databases and module memory. It moves no notes.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <vector>

#include "simulator/machine.h"
#include "simulator/units/unit_sheet.h"

class UnitMachine : public Machine {
 public:
  struct State {
    HeldDatabases databases = databasesAtFirst();
    std::map<Byte, std::vector<Byte>> images;            // the last one downloaded with each code
    std::map<Byte, std::vector<sheet::Placed>> changes;  // by code: written over the texts of the sheet
    std::vector<Byte> noteTable;                         // of a dispenser, as it was downloaded
  };

  explicit UnitMachine(const UnitSheet& sheet);

  MachineAnswer command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) override;
  bool restartsOn(Byte controlClass) override { return controlClass != 0 && controlClass == sheet_.restartRequest; }

  template <class Change>
  auto with(Change change) {
    const std::lock_guard lock(mutex_);
    return change(state_);
  }

 private:
  void place(std::span<const sheet::Placed> texts, std::vector<Byte>& data) const;
  void download(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> image, MachineAnswer& answer);
  void useModuleMemory(std::span<const Byte> body, std::vector<Byte>& data);

  const UnitSheet& sheet_;
  const Framing& framing_;
  std::mutex mutex_;
  State state_;
  std::optional<ModuleMemory> memory_;
};
