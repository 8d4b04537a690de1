// One pass over all firmware units: deletes the databases that mustn't be there, and sends each unit its newest file.
// A failure ends no pass. The caller reads the versions anew and repeats it, until one finds nothing to do.
#pragma once

#include "device-control/recycler/commands/command_set.h"
#include "device-control/recycler/firmware/download.h"

class UpdatePass {
 public:
  struct Outcome {
    bool hasTried = false;  // to delete or send anything
    bool checkerMustReboot = false;
    bool mustConfigure = false;
    std::vector<FirmwareUnit> updated;  // with their old versions
  };

  UpdatePass(const Context& context, CommandSet& commands)
      : options_(context.host.options),
        link_(commands.link),
        checker_(commands.collector.checker()),
        download_(context, commands.link, commands.collector) {}

  // `updated`: by the pass before. A version that has fallen after a failed download is no fault of the file.
  Outcome UpdateFirmware(const Versions& versions, std::span<const FirmwareUnit> updated, bool isLast);

 private:
  void deleteDatabase(int number, Outcome& outcome);
  std::optional<std::filesystem::path> fileToSend(const FirmwareUnit& unit, std::span<const FirmwareUnit> updated,
                                                  const Versions& versions) const;
  bool send(const FirmwareUnit& unit, const std::filesystem::path& file, Outcome& outcome);

  CQelVornProperty& options_;
  CQelDevCommWrapper& link_;
  BillChecker& checker_;
  Download download_;
};

// A line for each part: its version, or with `before` the old and the new one.
void traceVersions(std::string_view tag, const Versions& versions, const Versions* before);
