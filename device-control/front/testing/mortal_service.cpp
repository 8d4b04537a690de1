#include "device-control/front/testing/mortal_service.h"

#include <fstream>

#include "device-control/recycler/marsk.h"

namespace fs = std::filesystem;

namespace {

// All that a killed service leaves behind, but its traces.
std::map<fs::path, std::string> filesBelow(const fs::path& root) {
  std::map<fs::path, std::string> files{{root / "settings.ini", readFile(root / "settings.ini").value_or("")}};
  for (const auto& entry : fs::recursive_directory_iterator(root / "Oscavel/Exe"))
    if (entry.is_regular_file()) files[entry.path()] = readFile(entry.path()).value_or("");
  return files;
}

}  // namespace

MortalService::MortalService(const Site& site) : bench_(site.codes) {
  HostedRecycler::set({keys::kCommon, "dwStatusPollingTime", 5});
  for (const auto& setting : site.settings) HostedRecycler::set(setting);
  machine().with([&](marsk::State& state) { state.namesNotes = site.jamWordNamesNotes; });
  if (site.hasOuterShutter) bench_.fit(OuterKind::Usb);
  bench_.beforeCommand = [this] { dieIfDue(); };
  bench_.afterCommand = [this](char mi, DEV_RESP&) {
    if (mi == 's' || mi == 'p') return;
    afterMovement();
    dieIfDue();
  };
}

void MortalService::start() {
  service_.reset();
  if (dead_) restoreFiles();
  bench_.unplug(false);
  dead_ = false;
  service_.emplace(
      [this](Host& host) { return std::make_unique<CMarsk>(host.options, host.extraValues, bench_.entries()); });
}

// Each command is two steps: a service may die before it and behind it.
void MortalService::dieIfDue() {
  const std::lock_guard lock(step_);  // no other thread gets to the device any more
  if (stepsToLive_ == 0 || --stepsToLive_ != 0) return;
  left_ = filesBelow(bench_.root.path());
  dead_ = true;
  bench_.unplug(true);
}

void MortalService::restoreFiles() {
  fs::remove_all(bench_.root / "Oscavel/Exe");
  for (const auto& [path, content] : left_) {
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
  }
}

std::string MortalService::makeTrouble(std::mt19937& random, std::string_view commands) {
  using Stuck = SimulatedMarsk::Shutter;
  constexpr int kAsks = 4, kMostSteps = 24;
  const auto below = [&](auto limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
  const auto set = [this](bool outer, Stuck trouble) {
    outer ? bench_.outer->machine.setTrouble(trouble) : machine().setShutter(trouble);
  };
  const char mi = commands[static_cast<std::size_t>(below(commands.size()))];
  const int few = below(4);
  switch (below(13)) {
    case 0:
    case 1:
      bench_.endpoint.fault({.kind = FaultKind::CutAnswer, .argument = 30, .times = kAsks, .mi = mi});
      return formatted("the answer to %c is lost", mi);
    case 2: bench_.failNext(mi); return formatted("%c fails", mi);
    case 3: machine().jamAfter(few); return formatted("short after %d", few);
    case 4: machine().jamAfter(few, "123456"); return formatted("jam after %d", few);
    case 5:
    case 6: {
      constexpr const char* kWords[] = {"", "stays shut", "falls shut", "stays open", "won't close"};
      const int trouble = 1 + below(4);
      const bool outer = bench_.outer && below(2) == 0;
      set(outer, static_cast<Stuck>(trouble));
      return formatted("the %s shutter %s", outer ? "outer" : "inner", kWords[trouble]);
    }
    case 7: machine().dropNote(); return "a note falls back";
    case 8: machine().rejectNext(2); return "two notes are rejected";
    case 9:
      set(bench_.outer.has_value(), Stuck::FallsShut);
      machine().holdNotes(1);
      return "the shutter falls shut, and a note is held fast";
    case 10:
      set(bench_.outer.has_value(), Stuck::FallsShut);
      machine().grabNotes(1 + 3 * few);
      return formatted("%d notes are grabbed, and the shutter falls shut", 1 + 3 * few);
    default: stepsToLive_ = 1 + below(kMostSteps); return formatted("killed %d steps later", stepsToLive_.load());
  }
}

void MortalService::mend() {
  stepsToLive_ = 0;
  bench_.heal();
  machine().mend();
  if (bench_.outer) bench_.outer->machine.setTrouble(SimulatedMarsk::Shutter::Works);
}
