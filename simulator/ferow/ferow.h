// The simulated bill checker of a recycler: versions, note databases, pictures, logs and firmware.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "simulator/machine.h"
#include "simulator/units/note_databases.h"

class SimulatedFerow : public Machine {
 public:
  using Database = HeldDatabase;
  struct Note {
    std::string serial;
    bool isRejected = false;
  };
  struct State {
    std::string application = "D010305", board = "01020304", boot = "D010101", algorithm = "D010102";
    std::string preLoader = "D010100";
    HeldDatabases databases = databasesAtFirst();
    std::uint16_t pictures = 1;              // of the last operation
    std::optional<std::vector<Note>> notes;  // as a recycler has told them; without one a note is a small picture
    std::size_t planes = 2;                  // of a note
    bool colour = false;                     // of the pictures of serial numbers, as their size
    std::uint16_t imageWidth = 200, imageHeight = 48;
    std::map<Byte, std::vector<Byte>> images;  // the last one downloaded for each program code
  };

  MachineAnswer command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) override;
  bool restartsOn(Byte controlClass) override { return controlClass == 'Q'; }

  void see(std::vector<Note> notes);  // of the recycler's last command

  template <class Change>
  auto with(Change change) {
    const std::lock_guard lock(mutex_);
    return change(state_);
  }

 private:
  MachineAnswer download(Byte program, Byte database, std::span<const Byte> image);
  MachineAnswer picture(Byte kind, Byte position) const;
  std::vector<Byte> versions() const;

  std::mutex mutex_;
  State state_;
};
