// The twenty parts of the recycler that take an image of their own, and whether a file is sent to one. Pure rules.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "device-control/recycler/data/outer_kind.h"
#include "device-control/recycler/data/versions.h"

enum class FirmwarePart { Fpga, Database, Application, Loader, UsbShutter, SerialShutter, RecyclingUnit, MainBoard };

struct FirmwareUnit {
  FirmwarePart part;
  std::string prefix;   // which the name of its file holds
  std::string version;  // that it runs
  int database = 0;     // its number, from 1
  bool forSecondCpu = false;

  std::string_view device() const;
  std::string_view extension() const { return part == FirmwarePart::Database ? "dat" : "bin"; }
  char mi() const;
  bool isFitted(bool hasChecker, OuterKind shutter) const;
  bool fitsCpu(const Versions& versions) const;
};

// In the order of their downloads: the main board comes last, since it runs the others.
std::vector<FirmwareUnit> firmwareUnits(const Versions& versions);

// "V010203" with 'D', 'T' or 'V'; an FPGA has eight digits. Versions are compared as text.
bool IsValidVersion(std::string_view version, bool ofFpga);

enum class DownloadOption : std::uint32_t { None, Newer, Different };  // EPDownloadOption

struct Verdict {
  enum Action { kSend, kSkip, kRetire };  // the last: it has made the device older, and mustn't be offered again
  Action action;
  std::string_view warning = "";
};

// `before`: the same unit before it took this file in the last pass; null when it hasn't.
Verdict judgeFile(std::string_view fileVersion, const FirmwareUnit& unit, const FirmwareUnit* before,
                  const Versions& versions, DownloadOption option);
