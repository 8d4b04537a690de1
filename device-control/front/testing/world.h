// For stories: a running service, and all that happens outside it. A story is told once and runs in each
// world: with the recycler that needs no device, or with a simulated Marsk behind `CMarsk`.
#pragma once

#include <memory>
#include <optional>
#include <ostream>
#include <string>

#include "device-control/front/testing/hosted_recycler.h"

// How a recycler differs from the usual one before the service first sees it.
struct Fittings {
  std::optional<int> cashInNotes{};  // cassette E is for all notes, and holds so many of one kind
  bool cashInLimit = false;
  bool billChecker = false;  // of a Marsk on the bus
};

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
  static std::unique_ptr<World> of(Kind kind, const std::vector<Setting>& settings, const Fittings& fittings = {});
  virtual ~World() = default;

  // The customer. Both are false when he couldn't, for want of reach or of notes.
  virtual bool putIn(const Notes& notes) = 0;
  virtual bool take() = 0;

  // The operator. Units are numbered by their places: 0 to 4 the cassettes, 5 the reject and 6 the retract unit.
  virtual void pull(int unit) = 0;                // the device, and the unit out of it
  virtual void putBack(int unit, int notes) = 0;  // with so many notes in it, which nobody has counted yet

  virtual void shorten(int notes) = 0;          // the next payout from cassette A ends after so many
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

  virtual std::string currency() const = 0;
  virtual void endService() = 0;
  virtual void restartService() = 0;
};

void PrintTo(World::Kind kind, std::ostream* out);

// A Marsk obeys the words of docs/simulated-usb.md.
class MarskWorld : public World {
 public:
  static std::unique_ptr<MarskWorld> of(Kind kind, const std::vector<Setting>& settings, int codes = 128,
                                        const Fittings& fittings = {});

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
  void pull(int unit) override;
  void putBack(int unit, int notes) override;
  void shorten(int notes) override;
  std::string currency() const override { return "USD"; }
  void restartService() override;

 protected:
  void fit(const Fittings& fittings);

 private:
  int customer_ = 0;
};
