// The firmware of the recycler's parts, as one value that an update pass compares with its files and with the value
// before.
#pragma once

#include <array>
#include <span>
#include <string>

#include "device-control/recycler/data/system_reply.h"

// What decides which pictures a bill checker has and which files fit it.
struct CheckerModel {
  std::string board;        // "00540001": its FPGA
  std::string application;  // "V010015"

  std::string model() const;                                                                   // "54"
  bool IsBcVersion548() const { return board.size() > 4 && board.compare(2, 3, "548") == 0; }  // it has a UV sensor
};

struct Versions {
  struct Database {
    static constexpr std::string_view kNoName = "XXX-XXXX";  // the trace shows it where no database is

    std::string name{kNoName};  // "USD-REAL"; also that of a configured currency which the checker lacks
    std::string version{};      // "V010203"; with a 'T' for test notes
    bool isUnusable = false;    // it is to be deleted
  };
  using Databases = std::array<Database, 10>;

  // The main unit tells these.
  std::string main{}, recyclingUnit{}, algorithm{}, extra{}, mainBoard{}, recyclingUnitBoard{};
  CheckerModel checker{};
  Byte mainCpu = 0, recyclingCpu = 0;  // 0 the first kind, 2 the second, 1 it takes the images of both
  bool allowsFpgaDownload = false;
  Databases databases{};

  // Their own devices tell these.
  std::string boot{}, preLoader{}, shutter{};

  // `currencies`: the configured ones, none for all. `checkerMode`: the setting dwBCMode.
  static Versions of(const SystemReply& system, std::span<const Currency> currencies, std::uint32_t checkerMode);
  // An answer with an error tells only the three applications and the processors, and voids the databases.
  void takeRefusal(const SystemReply& system);
};
