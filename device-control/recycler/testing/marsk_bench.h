// For tests of the recycler: a simulated Marsk in the same process, with its settings, and a record of what the host
// asked it.
#pragma once

#include <functional>
#include <mutex>
#include <string>

#include "device-control/recycler/link/device_link.h"
#include "platform/testing/test_root.h"
#include "simulator/in_process.h"
#include "simulator/marsk/marsk.h"

class MarskBench {
 public:
  // With 40 or 128 note codes in a list. Cassettes A to E hold 1,000 notes each.
  explicit MarskBench(int codes);

  TestRoot root;
  SimulatedMarsk machine;
  UsbEndpoint endpoint{machine};
  DevCommEntries entries() const;

  // The commands since the last call, a letter each; 's' is a look at the sensors.
  std::string takeCommands();
  // Runs behind each command, before the host sees its answer.
  std::function<void(char mi, DEV_RESP& response)> afterCommand = [](char, DEV_RESP&) {};

  int notesIn(std::size_t unit);
  int booksOf(std::size_t unit);  // what the device believes it to hold
  int notesInSlot();
  int notesInEscrow();
  int notesOnTheirWay();  // in slot, escrow and path
  bool isShutterOpen();

  void loseAnswer(char mi);  // the command runs, nobody hears of it
  void unplug(bool away) { away ? endpoint.leave() : endpoint.comeBack(); }

 private:
  void note(const DEV_CMD& command, DEV_RESP& response);

  InProcessDevice inProcess_{"qel GVorn", endpoint};
  std::mutex mutex_;
  std::string commands_;
};
