// For tests of the recycler: a simulated Marsk in the same process, with its settings, and a record of what the host
// asked it. The simulator's own names stay behind this header: host and device each have their idea of a note.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "device-control/recycler/device_link.h"
#include "platform/testing/test_root.h"

class MarskBench {
 public:
  // With 40 or 128 note codes in a list. Cassettes A to E hold 1,000 notes each.
  explicit MarskBench(int codes);
  ~MarskBench();

  TestRoot root;
  DevCommEntries entries() const;

  // The commands since the last call, a letter each; 's' is a look at the sensors.
  std::string takeCommands();
  // Runs behind each command, before the host sees its answer.
  std::function<void(char mi)> afterCommand = [](char) {};

  int notesIn(std::size_t unit) const;
  int notesInSlot() const;
  bool isShutterOpen() const;
  int takeNotes();
  void rejectNext(int notes);                                     // from cassette A
  void jamAfter(int notes, const std::string& code = "");         // with a code the command fails, too
  void failNext(char mi, const std::string& code);                // the next such command does nothing
  enum class Shutter { Works, StaysShut, FallsShut, StaysOpen };  // each but the first gives an error
  void setShutter(Shutter shutter);
  void fill(std::size_t unit, int notes);
  void swapCassette(std::size_t cassette, const std::string& serial);

  void loseAnswer(char mi);     // the command runs, nobody hears of it
  void delay(char mi, int ms);  // its answer comes later
  void unplug(bool away);
  void clearFaults();

 private:
  struct Device;
  std::unique_ptr<Device> device_;
};
