// Images and firmware commands. The device starts its USB side anew after each of them, so they are sent once, and
// the device is looked for again afterwards.
#include <algorithm>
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
  if (device.connection().isStillAbsent() || !device.resynchronise(command)) return kDevControlFailed;
  device.dropStrayAnswers(command, true);
  if (!device.control(command, options, response)) return kDevControlFailed;
  response = {};
  return device.updateFirmware(command, options, timeout, response) ? kDevDone : kDevAnswerLost;
}

bool UsbDevice::updateFirmware(const DEV_CMD& command, const ExecOptions& options, Time timeout, DEV_RESP& response) {
  bool isAnswered = true;
  if (command.bulkMi == 0) {
    response = {.result = kResultSuccess, .errorCode = "000000"};
  } else {
    const Exchange exchange{command, options, response, Deadline(timeout.count() > 0 ? timeout : settings_.timeout)};
    if (send(exchange) != Sent::Whole) return false;
    response.result = kResultCommunication;
    isAnswered = collectFirmwareAnswer(exchange);
  }

  std::this_thread::sleep_for(settings_.afterFirmware);
  const Deadline end(std::max(timeout, Time(0)));
  while (!connection_.reopen()) {
    if (end.passed()) {
      trace_(DevCommTraceError, kOperation, "Timeout error");
      return false;
    }
    std::this_thread::sleep_for(waits.betweenTries);
  }
  trace_(DevCommTraceNormal, kOperation, "Success");
  return isAnswered;
}

bool UsbDevice::collectFirmwareAnswer(const Exchange& exchange) {
  AnswerReader answers = reader(exchange.command);
  while (const auto head = answers.next(exchange.end)) {
    if (fits(*head, answers, exchange.command.bulkMi)) {
      if (const auto taken = takeOwn(answers, *head, exchange)) {
        if (taken == Taken::No)
          trace_(DevCommTraceError, kOperation, "Failed to receive bulk data. error=%d.", answers.error());
        return taken == Taken::Yes;
      }
      // This device may have counted its restart; its verdict stays unknown then.
      if (profile_.firmwareCrc && std::abs(head->sequenceId - sequence_.lastSent()) == 2) return true;
    }
    answers.skip(exchange.end);
  }
  if (answers.timedOut()) exchange.response.result = kResultTimeOut;
  trace_(DevCommTraceError, kOperation, "Failed to receive bulk header. error=%d.", answers.error());
  return false;
}
