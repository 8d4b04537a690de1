#include "device-control/recycler/firmware/download.h"

#include <numeric>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::UpdateDownload";

}  // namespace

int Download::UpdateDownload(const FirmwareUnit& unit, std::span<const Byte> file) {
  collector_.stop();
  if (unit.part == FirmwarePart::UsbShutter) return sendInBlocks(unit, file);
  std::vector<Byte> image(headSizeOf(unit));
  image.insert(image.end(), file.begin(), file.end());
  return finish(unit, commandOf(unit, image));
}

DEV_CMD Download::commandOf(const FirmwareUnit& unit, std::span<const Byte> data) const {
  constexpr Byte kFirmware = 0, kDatabase = 0x80;
  DEV_CMD command{.bulkMi = static_cast<Byte>(unit.mi()), .data = data};
  if (unit.device() == CQelDevCommWrapper::kBillChecker)
    command = BillChecker::commandOf(unit.mi(), unit.part == FirmwarePart::Database ? kDatabase : kFirmware, 0, data);
  if (unit.part == FirmwarePart::UsbShutter) command.controlAnswerLength = 15;
  command.timeout = static_cast<std::int32_t>(options_.GetTimeout("Download"));
  return command;
}

// The size, the blocks, the sum. The parameters are the step, the number of blocks and that of this one.
int Download::sendInBlocks(const FirmwareUnit& unit, std::span<const Byte> file) {
  constexpr std::size_t kBlockSize = 4096, kMostBlocks = 255;
  enum Step : Byte { kBegin, kBlock, kEnd };
  const auto blocks = (file.size() + kBlockSize - 1) / kBlockSize;
  if (blocks > kMostBlocks) {
    TraceError(kTag, "The shutter takes at most %d bytes, and this image has %d", kMostBlocks * kBlockSize,
               file.size());
    return xfs::kHardwareError;
  }
  const auto message = [&](Step step, std::size_t block, std::span<const Byte> data) {
    auto command = commandOf(unit, data);
    command.parameter = {step, static_cast<Byte>(blocks), static_cast<Byte>(block), 0};
    return command;
  };
  const auto send = [&](const DEV_CMD& command) {
    DEV_RESP response;
    const int returned = link_.ExecuteCommand(unit.device(), command, response);
    return judge(returned, response);
  };

  const U24 size = file.size();
  if (const int result = send(message(kBegin, 0, bytesOf(size)))) return result;
  for (std::size_t block = 0; block < blocks; ++block) {
    const auto rest = file.subspan(block * kBlockSize);
    if (const int result = send(message(kBlock, block + 1, rest.first(std::min(rest.size(), kBlockSize)))))
      return result;
  }
  const U16 sum = std::accumulate(file.begin(), file.end(), 0u);
  return finish(unit, message(kEnd, 0, bytesOf(sum)));
}

int Download::finish(const FirmwareUnit& unit, const DEV_CMD& command) {
  DEV_RESP response;
  const int returned = link_.UpdateFirmware(unit.device(), command, response);
  // The link passes a session that hasn't come about for an error of the device. There is no log to be read without
  // one.
  if (response.result == kResultDeviceError &&
      (returned == kDevNoSecureChannel || returned == kDevNotAuthenticated || returned == kDevNotEncrypted)) {
    TraceError(kTag, "AuthFailure UpdateDownload with return=[%d]", returned);
    runner_.addStatusFlags(kCommandFailed);
    return xfs::kHardwareError;
  }
  if (response.result == kResultDeviceError)
    collector_.afterFailedDownload(unit.device(), {.command = unit.mi(), .errorCode = response.errorCode});
  if (returned == kDevAnswerLost || returned == kDevNotAuthenticated || returned == kDevNotDecrypted)
    runner_.addStatusFlags(kCommandFailed);
  return judge(returned, response);
}

// A device that says yes and then stays away isn't updated.
int Download::judge(int returned, const DEV_RESP& response) {
  if ((response.result == kResultSuccess || response.result == kResultNegative) && returned == kDevDone) return 0;
  if (response.result == kResultDeviceError) {
    TraceError(kTag, "Failed to UpdateDownload with error=[%s]", printable(response.errorCode));
    runner_.addStatusFlags(kCommandFailed);
  } else {
    TraceError(kTag, "Failed to UpdateDownload with return=[%d]", returned);
  }
  return xfs::kHardwareError;
}
