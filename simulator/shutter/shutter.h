// The simulated outer shutter: one machine with three faces, which differ in what they tell of it. In front of a
// recycler it keeps the customer away while it is shut, and a hand in the slot keeps it from closing.
#pragma once

#include <mutex>

#include "simulator/marsk/marsk.h"

class SimulatedShutter : public Machine {
 public:
  enum class Face { Usb, Serial, Tessly };
  using Trouble = SimulatedMarsk::Shutter;

  explicit SimulatedShutter(Face face);
  void standBefore(SimulatedMarsk& recycler);  // which outlives its last command

  MachineAnswer command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) override;
  std::vector<Byte> sensors() override;

  void setTrouble(Trouble trouble);
  void forceOpen();  // by a crowbar
  bool isOpen() const;
  std::vector<Byte> image() const;  // the last firmware that came whole

 private:
  MachineAnswer open();
  MachineAnswer close();
  MachineAnswer version() const;
  MachineAnswer takeBlock(std::span<const Byte, 4> parameters, std::span<const Byte> body);
  MachineAnswer install(std::span<const Byte> image);
  MachineAnswer failure(bool moved) const;
  std::vector<Byte> sensorBytes() const;
  bool hasHand() const;
  void moveTo(bool open);

  const Face face_;
  mutable std::mutex mutex_;  // guards what follows; taken before the recycler's
  SimulatedMarsk* recycler_ = nullptr;
  Trouble trouble_ = Trouble::Works;
  bool open_ = false;
  std::string version_;
  std::vector<Byte> image_, blocks_;
  std::size_t announced_ = 0;  // size of the image whose blocks are coming
};
