// The service in this process, in front of a simulated Marsk, with troubles and a sudden death.
#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <random>

#include "device-control/front/testing/hosted_recycler.h"
#include "device-control/recycler/testing/marsk_bench.h"

struct Site {
  const char* name;
  int codes = 128;
  bool hasOuterShutter = false;
  bool jamWordNamesNotes = true;
  std::vector<Setting> settings = {};

  friend void PrintTo(const Site& site, std::ostream* out) { *out << site.name; }
};

class MortalService {
 public:
  explicit MortalService(const Site& site);

  SimulatedMarsk& machine() { return bench_.machine; }
  int notesIn(std::size_t unit) { return bench_.notesIn(unit); }
  std::function<void()> afterMovement = [] {};  // behind each command but a look at the sensors
  void start();                                 // also again, after a death: on the files as they were then
  void stop() { service_.reset(); }

  // Something goes wrong soon, most likely with one of these commands of the device. Tells what.
  std::string makeTrouble(std::mt19937& random, std::string_view commands);
  void refuseNext(char command) { bench_.failNext(command); }
  void mend();

  // Killed: the device does nothing more for it, and what it still says doesn't count.
  bool isDead() const { return dead_; }

 private:
  void dieIfDue();
  void restoreFiles();

  MarskBench bench_;
  std::optional<HostedService> service_;
  std::mutex step_;
  std::atomic<int> stepsToLive_ = 0;  // 0: it isn't about to die
  std::atomic<bool> dead_ = false;
  std::map<std::filesystem::path, std::string> left_;  // its files, as they were when it died
};
