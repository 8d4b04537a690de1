// Sends one image to its device, and waits until that is back from its restart.
#pragma once

#include <span>

#include "device-control/recycler/checker/collector.h"
#include "device-control/recycler/firmware/firmware_units.h"
#include "device-control/recycler/link/context.h"

class Download {
 public:
  Download(const Context& context, CQelDevCommWrapper& link, Collector& collector)
      : options_(context.host.options), runner_(context.runner), link_(link), collector_(collector) {}

  // 0 or an XFS code. The bill checker's link can't tell a refusal: only its next version shows one.
  int UpdateDownload(const FirmwareUnit& unit, std::span<const Byte> file);

 private:
  DEV_CMD commandOf(const FirmwareUnit& unit, std::span<const Byte> data) const;
  int sendInBlocks(const FirmwareUnit& unit, std::span<const Byte> file);
  int finish(const FirmwareUnit& unit, const DEV_CMD& command);
  int judge(int returned, const DEV_RESP& response);

  const CQelVornProperty& options_;
  CommandRunner& runner_;
  CQelDevCommWrapper& link_;
  Collector& collector_;
};

// The bill checker takes two zero bytes ahead of each file.
inline std::size_t headSizeOf(const FirmwareUnit& unit) {
  return unit.device() == CQelDevCommWrapper::kBillChecker ? 2 : 0;
}
