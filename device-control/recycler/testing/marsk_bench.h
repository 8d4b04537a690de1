// For tests of the recycler: a simulated Marsk in the same process, with its settings, and a record of what the host
// asked it.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "device-control/recycler/link/device_link.h"
#include "platform/testing/test_root.h"
#include "simulator/in_process.h"
#include "simulator/marsk/marsk.h"
#include "simulator/shutter/shutter.h"

class MarskBench {
 public:
  // With 40 or 128 note codes in a list. Cassettes A to E hold 1,000 notes each.
  explicit MarskBench(int codes);

  TestRoot root;
  SimulatedFerow checker;  // always there; the settings say that none is fitted
  UsbEndpoint checkerEndpoint{checker, kCheckerFraming};
  SimulatedMarsk machine;
  UsbEndpoint endpoint{machine};
  DevCommEntries entries() const;

  struct Outer {
    Outer(SimulatedShutter::Face face, std::string_view name) : machine(face), inProcess(std::string(name), endpoint) {}
    SimulatedShutter machine;
    UsbEndpoint endpoint{machine};
    InProcessDevice inProcess;
  };
  std::optional<Outer> outer;
  void fit(OuterKind kind);  // a new outer shutter of the kinds 1 to 3, also in the settings

  // The commands since the last call, a letter each; 's' is a look at the sensors. Those of the outer shutter are small
  // letters, and 'p' is a look at its sensors.
  std::string takeCommands();
  // Those of the bill checker: a letter, and its parameters unless both are 0. "J U1.0 F3.2 Q "
  std::string takeCheckerCommands();
  std::function<void(const DEV_CMD& command, DEV_RESP& response)> afterCheckerCommand = [](auto&, auto&) {};
  struct Sent {
    DEV_CMD command;  // without its data
    std::vector<Byte> data;
  };
  Sent lastSent(char letter);
  // A number in its data; places count from its head on.
  std::uint32_t sent(char letter, std::size_t place, std::size_t size = 1) {
    return numberAt(lastSent(letter).data, place, size);
  }
  std::function<void()> beforeCommand = [] {};
  // Runs behind each command, before the host sees its answer.
  std::function<void(char mi, DEV_RESP& response)> afterCommand = [](char, DEV_RESP&) {};

  int notesIn(std::size_t unit);
  int booksOf(std::size_t unit);  // what the device believes it to hold
  int notesInSlot();
  int notesInEscrow();
  int notesOnTheirWay();  // in slot, escrow and path
  bool isShutterOpen();

  void loseAnswer(char letter);  // the command runs, nobody hears of it
  void failNext(char letter);    // a device error, and nothing moves
  void heal();                   // none of these faults any more
  void unplug(bool away);        // the outer shutter too

 private:
  void note(std::string_view device, const DEV_CMD& command, DEV_RESP& response);

  void noteOfChecker(const DEV_CMD& command, DEV_RESP& response);
  bool isOuter(char letter) const;

  InProcessDevice inProcess_{"qel GVorn", endpoint}, checkerInProcess_{"qel Pindrel", checkerEndpoint};
  std::mutex mutex_;
  std::string commands_, checkerCommands_;
  std::map<char, Sent> sent_;
};
