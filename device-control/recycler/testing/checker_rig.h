// For tests of logs and pictures: a recycler with its bill checker, and the files that the two leave.
#pragma once

#include <set>
#include <thread>

#include "device-control/recycler/testing/serials_rig.h"
#include "platform/deadline.h"

struct CheckerRig : SerialsRig {
  using Paths = std::vector<std::filesystem::path>;
  static constexpr std::size_t kNoteFile = 313'480;  // of a note with two planes

  CheckerRig() : SerialsRig(128) { Qel_SetRegIntValue(keys::kSysConfig, "dwBillChecker", 1); }

  static void set(std::string_view key, std::string_view name, std::uint32_t value) {
    Qel_SetRegIntValue(key, name, static_cast<int>(value));
  }
  void startWith(std::uint32_t epLog) {
    set(keys::kSysConfig, "dwEPLog", epLog);
    startReady();
    bench.takeCheckerCommands();
  }
  template <class Change>
  void changeChecker(Change change) {
    bench.checker.with([&](SimulatedFerow::State& state) { change(state); });
  }
  void handOut() {
    EXPECT_EQ(recycler->Present(), 0);
    bench.machine.takeNotes();
    EXPECT_EQ(recycler->CloseShutter(kPlainMove, true, false), 0);
  }

  // Waits until the bill checker has been asked `last`, and ends the recycler, so that its files are complete. Gives
  // all that the checker was asked.
  std::string endAfter(std::string_view last) {
    std::string asked;
    for (const Deadline deadline(std::chrono::seconds(30)); !deadline.passed();) {
      asked += bench.takeCheckerCommands();
      if (asked.ends_with(last)) break;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    recycler.reset();
    return asked + bench.takeCheckerCommands();
  }

  // Those whose path matches, in its order.
  Paths files(const std::string& pattern) const {
    const std::regex wanted(pattern);
    Paths found;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(bench.root.path()))
      if (entry.is_regular_file() && std::regex_search(entry.path().native(), wanted)) found.push_back(entry);
    std::ranges::sort(found);
    return found;
  }
  // The same from the log folder or the root on, with "DAY" and "TIME" in place of their digits.
  std::set<std::string> names(const std::string& pattern) const {
    static const std::regex top("^Oscavel/Exe/"), day(R"(20\d\d/?[01]\d/?[0-3]\d(?=/|_?\d{6}))"), time(R"(\d{6})");
    std::set<std::string> all;
    for (const auto& file : files(pattern)) {
      const auto name = std::regex_replace(file.lexically_relative(bench.root.path()).string(), top, "");
      all.insert(std::regex_replace(std::regex_replace(name, day, "DAY"), time, "TIME"));
    }
    return all;
  }
  void removeFiles(const std::string& pattern) const {
    for (const auto& file : files(pattern)) std::filesystem::remove(file);
  }

  // The JPEG file within a ".gsn" file; empty unless the sum behind it is right.
  static std::string jpegIn(const std::filesystem::path& gsn) {
    constexpr std::size_t kHead = 256;
    const auto file = readFile(gsn).value_or("");
    if (file.size() < kHead + 2) return "";
    const auto jpeg = file.substr(kHead, file.size() - kHead - 2);
    std::uint16_t sum = 0;
    for (const char each : jpeg) sum += static_cast<Byte>(each);
    return sum == numberAt(bytesOf(std::string_view(file)), file.size() - 2, 2) ? jpeg : "";
  }
};
