// Images and firmware commands. The device starts its USB side anew after each of them, so they are sent once, and
// the device is looked for again afterwards.
#include <cstdlib>
#include <thread>

#include "QelUSBDevCommDLL30/command_driver.h"

namespace {

constexpr std::string_view kOperation = "UpdateFirmware";

}  // namespace

std::int32_t updateFirmware(UsbDevice& device, const DEV_CMD& command, UsbDevice::Time timeout,
                            const ExecOptions& options, DEV_RESP& response) {
  if (command.data.size() > kLongestFirmware) {
    device.trace()(DevCommTraceError, kOperation, "Invalid data size=%d", command.data.size());
    return kDevDataTooLong;
  }
  if (!device.resynchronise(command) || !device.control(command, response)) return kDevControlFailed;
  response = {};
  return device.updateFirmware(command, response, timeout, options) ? kDevDone : kDevAnswerLost;
}

bool UsbDevice::updateFirmware(const DEV_CMD& command, DEV_RESP& response, Time timeout, const ExecOptions& options) {
  bool isAnswered = true;
  if (command.bulkMi == 0) {
    response = {.result = kResultSuccess, .errorCode = "000000"};
  } else {
    const Deadline end(timeout.count() > 0 ? timeout : settings_.timeout);
    if (send(command, options, end) != Sent::Whole) return false;
    response.result = kResultCommunication;
    isAnswered = collectFirmwareAnswer(command, response, end, options);
  }

  std::this_thread::sleep_for(settings_.afterFirmware);
  const Deadline end(timeout);
  while (!reconnect()) {
    if (end.passed()) {
      trace_(DevCommTraceError, kOperation, "Timeout error");
      return false;
    }
    std::this_thread::sleep_for(waits.betweenTries);
  }
  trace_(DevCommTraceNormal, kOperation, "Success");
  return isAnswered;
}

bool UsbDevice::collectFirmwareAnswer(const DEV_CMD& command, DEV_RESP& response, const Deadline& end,
                                      const ExecOptions& options) {
  AnswerReader answers = reader(command);
  while (const auto head = answers.next(end)) {
    if (fits(*head, answers, command.bulkMi)) {
      if (isOfLastCommand(*head)) return take(answers, *head, end, response, options) == Taken::Yes;
      // This device may have counted its restart; its verdict stays unknown then.
      if (profile_.firmwareCrc && std::abs(head->sequenceId - sequence_.lastSent()) == 2) return true;
    }
    answers.skip(end);
  }
  if (answers.timedOut()) response.result = kResultTimeOut;
  trace_(DevCommTraceError, kOperation, "Failed to receive bulk header. error=%d.", answers.error());
  return false;
}
