// For tests of a pay-in: a running service, and all that happens outside it. A story is told once and runs in each
// world: with the recycler that needs no device, or with a simulated Marsk behind `CMarsk`.
#pragma once

#include <memory>
#include <ostream>

#include "device-control/front/testing/hosted_recycler.h"

class World {
 public:
  using Notes = CMarskSimulator::Notes;  // the note IDs 1 to 5 have the values 100, 50, 20, 10 and 5
  using Movement = CMarskSimulator::Movement;

  enum Kind {
    kWithoutDevice,
    kMarskInProcess,
    kMarskOnBus,          // `QelVorn` and `simulator` as programs
    kMarskBehindShutter,  // the same, with the default outer shutter
  };
  static std::unique_ptr<World> of(Kind kind, const std::vector<Setting>& settings);
  virtual ~World() = default;

  // The customer. Both are false when he couldn't, for want of reach or of notes.
  virtual bool putIn(const Notes& notes) = 0;
  virtual bool take() = 0;

  virtual void refuse(const Notes& notes) = 0;  // in the next count
  // A note of the next bundle lies askew until it is taken. Without a device it also slips into place after so many
  // looks.
  virtual void skew(int looks = 1'000'000) = 0;
  virtual void fail(Movement movement, bool movesNotes = false) = 0;
  virtual void stickShutter(int closes) = 0;  // a Marsk's stays stuck until it is healed
  virtual void heal() = 0;                    // no fault waits any more, and a device in error is reset

  struct Places {
    int units = 0, escrow = 0, slot = 0, customer = 0;  // the customer's notes count from 0 at the beginning
    bool shutterOpen = false;
    int all() const { return units + escrow + slot + customer; }
  };
  virtual Places places() = 0;

  virtual void endService() = 0;
};

void PrintTo(World::Kind kind, std::ostream* out);

// A Marsk obeys the words of docs/simulated-usb.md.
class MarskWorld : public World {
 public:
  static std::unique_ptr<MarskWorld> of(Kind kind, const std::vector<Setting>& settings, int codes = 128);

  virtual std::string tell(const std::string& words) = 0;
  virtual void startService() = 0;
  virtual void killService() = 0;  // in this process it only ends

  bool putIn(const Notes& notes) override;
  bool take() override;
  void refuse(const Notes& notes) override;
  void skew(int looks) override;
  void fail(Movement movement, bool movesNotes) override;
  void stickShutter(int closes) override;
  void heal() override;
  Places places() override;

 private:
  int customer_ = 0;
};
