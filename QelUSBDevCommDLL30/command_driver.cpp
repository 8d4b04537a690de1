#include "QelUSBDevCommDLL30/command_driver.h"

#include <thread>

namespace {

constexpr int kTries = 5;
constexpr std::string_view kOperation = "ExecuteCommand";

// The device may hold the answer already. Its `result` stays 3 when it doesn't.
std::int32_t fetchAnswer(UsbDevice& device, const DEV_CMD& command, UsbDevice::Time timeout, DEV_RESP& response) {
  if (!device.readPrevious(command, {}, timeout, PreviousAnswer::Same, response)) {
    response = {.result = kResultCommunication};
    return kDevAnswerLost;
  }
  device.trace().recovered(kOperation, "ReadPrevData(Ex). ");
  return kDevDone;
}

}  // namespace

std::int32_t executeCommand(UsbDevice& device, const DEV_CMD& command, UsbDevice::Time timeout,
                            const ExecOptions& options, DEV_RESP& response) {
  if (command.commandClass == kAskForLastAnswer) return fetchAnswer(device, command, timeout, response);
  std::int32_t code = kDevControlFailed;
  if (device.connection().isStillAbsent()) return code;
  // In vain, the ids count on: with the same one again, this command could take a late answer to the one before.
  device.resynchronise(command);
  if (command.bulkMi) device.dropStrayAnswers(command, false);

  for (int attempt = 1; attempt <= kTries; ++attempt) {
    if (attempt == kTries && response.result != kResultSendAgain) device.connection().awaitEndpointReset();
    const bool isAnnounced = device.control(command, options, response);
    BulkEnd end = isAnnounced ? BulkEnd::Answered : BulkEnd::NotSent;
    if (isAnnounced && command.bulkMi) {
      response.result = kResultNone;
      end = device.bulk(command, options, timeout, response);
      if (end != BulkEnd::Answered && (isHandshake(command.bulkMi) || end == BulkEnd::Outdated)) return code;
    }
    if (end == BulkEnd::Answered) {
      if (attempt > 1) device.trace().recovered(kOperation, "NormalCommand. ");
      return kDevDone;
    }
    if (end == BulkEnd::Lost) {
      device.connection().awaitEndpointReset();
      // A secure session asks for its answer itself.
      const bool mayAsk = device.settings().readPrevious && !options.message;
      return mayAsk ? fetchAnswer(device, command, timeout, response) : kDevAnswerLost;
    }
    if (end == BulkEnd::SendAgain) {
      code = kDevAnswerLost;
      device.trace()(DevCommTraceNormal, kOperation, "## Re-send the command of contorl and bulk(%d) ##", attempt + 1);
    } else if (device.profile().pausesBetweenTries && command.commandClass == 'A') {
      std::this_thread::sleep_for(device.settings().betweenTries);
    }
  }
  device.connection().noteFailure();
  return code;
}
