// The device is asked once more for an answer that got lost.
#include <algorithm>
#include <array>
#include <thread>

#include "QelUSBDevCommDLL30/usb_device.h"

namespace {

constexpr int kLastIdPlace = 3;      // in the control answer
constexpr int kPreviousTries = 100;  // in a row without a good control answer
constexpr int kDamagedAnswers = 3;
constexpr int kUnreadAnswers = 4;  // of a device that resets its endpoint in between

}  // namespace

bool UsbDevice::resynchronise(const DEV_CMD& command) {
  if (!knowsLastId()) dropAnswer(command, waits.resynchronisation);
  return knowsLastId();
}

bool UsbDevice::dropAnswer(const DEV_CMD& command, Time timeout) {
  DEV_RESP dropped;
  return readPrevious({.commandClass = kAskForLastAnswer,
                       .timeout = static_cast<std::int32_t>(timeout.count()),
                       .controlAnswerLength = command.controlAnswerLength,
                       .bulkHeadReadLength = command.bulkHeadReadLength},
                      {}, timeout, PreviousAnswer::Same, dropped);
}

// The next answer, whatever it belongs to. After a handshake that broke off one lies in the device, which knows of no
// last command.
void UsbDevice::dropUnnamedAnswer(const DEV_CMD& command) {
  if (!connection_.claim()) return;
  const Deadline end(waits.uncollected);
  AnswerReader answers = reader(command);
  if (answers.next(end)) answers.skip(end);
}

void UsbDevice::dropStrayAnswers(const DEV_CMD& command, bool isFirmware) {
  constexpr std::size_t kPiece = 64 * 1024;
  constexpr Time kGlanceInSeries(1);
  UsbPort* const port = settings_.checkSequenceId ? nullptr : connection_.claim();
  if (!port) return;
  const Time glance = ledger_.isSeries(now()) ? kGlanceInSeries : kGlance;
  std::vector<Byte> piece(kPiece);
  std::size_t dropped = 0;
  auto last = Transfer::End::OfTransfer;
  const Deadline limit(command.timeout > 0 ? Time(command.timeout) : settings_.timeout);
  for (const Deadline end(waits.uncollected);;) {
    const bool isOwed = !limit.passed() && now() < ledger_.clearAt({command.bulkMi, isFirmware});
    if (end.passed() && !isOwed) break;
    const auto got = port->read(piece, dropped == 0 ? glance : waits.betweenTries);
    if (got.end == Transfer::End::Gone || (got.count == 0 && !isOwed)) break;
    if (got.count > 0 && last == Transfer::End::OfTransfer) ledger_.dropped(piece.front(), now());
    if (got.count > 0) last = got.end;
    dropped += got.count;
  }
  if (dropped != 0) trace_(DevCommTraceError, "SendBulkData", "Dropped %d bytes of an earlier answer.", dropped);
}

bool UsbDevice::readPrevious(const DEV_CMD& command, const ExecOptions& options, Time timeout, PreviousAnswer which,
                             DEV_RESP& response) {
  if (deviceClass_ == DeviceClass::Usb1) return false;
  const bool isSlow = which == PreviousAnswer::Same && command.bulkMi &&
                      profile_.slowAnswers.find(static_cast<char>(command.bulkMi)) != std::string_view::npos;
  if (isSlow) {
    timeout = settings_.slowAnswer;
    trace_(DevCommTraceNormal, "ReadPrevData", "BulkMI=[%c], Timeout=[%d]", char(command.bulkMi), timeout.count());
  }
  const Exchange exchange{command, options, response, Deadline(timeout.count() > 0 ? timeout : kNoLimit)};

  for (int damaged = 0, unread = 0;;) {
    switch (fetchPrevious(exchange, which)) {
      case Taken::Yes:
        if (damaged) trace_.recovered("ReadPrevData", "CRC16 [0x%X] Result Ok. ", crc16(response.data));
        return true;
      case Taken::Damaged:
        if (++damaged == kDamagedAnswers) return false;
        break;
      case Taken::No:
        if (!connection_.resetsItself() || ++unread == kUnreadAnswers) return false;
        connection_.awaitEndpointReset();
        break;
      case Taken::None: return false;
    }
  }
}

// Whether the last frame surely didn't reach the device, so that it may be sent again. Id 0 comes after a restart: the
// frame may have run before.
bool UsbDevice::neverArrived(const Exchange& exchange) {
  if (deviceClass_ == DeviceClass::Usb1) return true;  // it tells no ids, but moves no notes: it may run one twice
  if (!settings_.readPrevious || !settings_.checkSequenceId) return false;
  const Byte lastId = askForAnswer(exchange, PreviousAnswer::Same).value_or(0);
  if (lastId == 0 || lastId == sequence_.lastSent()) return false;
  dropUnnamedAnswer(exchange.command);
  return true;
}

UsbDevice::Taken UsbDevice::fetchPrevious(const Exchange& exchange, PreviousAnswer which) {
  constexpr auto kOperation = "ReadPrevData";
  const DEV_CMD& command = exchange.command;
  const auto lastId = askForAnswer(exchange, which);
  if (!lastId) return Taken::None;
  resynchronised_ = true;
  if (command.bulkMi == 0) sequence_.setNext(*lastId + 1);
  if (*lastId == 0) {
    trace_(DevCommTraceAlways, kOperation, "## EP reset");
    return Taken::None;
  }
  if (which == PreviousAnswer::Ask) {
    lostId_ = sequence_.lastSent();
    return *lastId == lostId_ || !settings_.checkSequenceId ? Taken::Yes : Taken::None;
  }
  const bool isOfLost = *lastId == sequence_.lastSent() || which == PreviousAnswer::NewSession;
  if (command.bulkMi && settings_.checkSequenceId && !isOfLost) {
    trace_(DevCommTraceError, kOperation, "Invalid Sequnce ID(send=%d, recv=%d)", int(sequence_.lastSent()),
           int(*lastId));
    dropUnnamedAnswer(command);  // the command never arrived, and no other answer will come
    return Taken::None;
  }

  if (!connection_.claim()) return Taken::None;
  AnswerReader answers = reader(command);
  while (const auto head = answers.next(exchange.end)) {
    if (fits(*head, answers, command.bulkMi)) {
      trace_(DevCommTraceNormal, kOperation, "Last Sequence ID of Bulk:%d", int(head->sequenceId));
      ledger_.dropped(head->mi, now());
      if (isWanted(*head, command, which)) return take(answers, *head, exchange);
      answers.skip(exchange.end);
      return Taken::No;
    }
    answers.skip(exchange.end);
    if (connection_.resetsItself()) return Taken::No;
  }
  trace_(DevCommTraceError, kOperation, "Failed to receive bulk header. error=%d.", answers.error());
  return Taken::No;
}

// The sequence id that the device gave its last answer, 0 after a restart. Nothing: it doesn't say.
std::optional<Byte> UsbDevice::askForAnswer(const Exchange& exchange, PreviousAnswer which) {
  constexpr auto kOperation = "ReadPrevData";
  const auto& [command, options, response, end] = exchange;
  ControlFrame frame = controlFrame(command);
  frame.commandClass = kAskForLastAnswer;
  if (command.timeout <= 0) frame.seconds = 255;
  frame.detail = Bytes<3>({static_cast<Byte>(which), 0, 0});
  frame.answerLength = std::max<int>(frame.answerLength, kLastIdPlace + 1);  // whatever the command asks for
  std::array<Byte, 128> buffer{};
  const auto answer = std::span(buffer).first(frame.answerLength);

  const bool isQuiet = !knowsLastId();
  if (!isQuiet) trace_.data(kOperation, "->", bytesOf(frame));
  Fault traced = Fault::None;
  for (int attempt = 0; attempt < kPreviousTries && !end.passed(); ++attempt) {
    const Fault fault = connection_.request(frame, answer);
    if (fault != Fault::None) {
      if (fault != traced) connection_.explain(traced = fault, frame, answer);
      connection_.repair(fault, fault == Fault::DriverError ? waits.driverError : waits.betweenTries);
      continue;
    }
    connection_.noteGoodAnswer();
    const char status = static_cast<char>(answer[1]);
    const Byte lastId = answer[kLastIdPlace];
    if (profile_.busy.find(status) != std::string_view::npos) {
      trace_(DevCommTraceNormal, kOperation, "Device busy. status code=%c", status);
      std::this_thread::sleep_for(settings_.beforeAskingAgain);
      attempt = 0;
      continue;
    }
    trace_(DevCommTraceNormal, kOperation, "Last Sequence ID of Control:%d", int(lastId));
    if (which == PreviousAnswer::Same || status != 'F') return lastId;
    trace_(DevCommTraceError, kOperation, "[Last Sequence ID of Control:%d] Device error. status code=%c", int(lastId),
           status);
    return std::nullopt;
  }
  if (!isQuiet) trace_(DevCommTraceError, kOperation, "Application Timeout error.");
  return std::nullopt;
}

bool UsbDevice::isWanted(const ReadHead& head, const DEV_CMD& command, PreviousAnswer which) {
  const int sent = which == PreviousAnswer::NewSession ? lostId_ : sequence_.lastSent();
  if (command.bulkMi && settings_.checkSequenceId && head.sequenceId != sent) {
    trace_(DevCommTraceError, "ReadPrevData", "Invalid Sequnce ID(send=%d, recv=%d)", sent, int(head.sequenceId));
    return false;
  }
  if (command.bulkMi && which == PreviousAnswer::Same) return true;
  if (which == PreviousAnswer::NewSession)
    trace_(DevCommTraceNormal, "ReadPrevDataEx", "Run the synchronization Session(Sequnce ID Changed : %d -> %d)",
           int(sequence_.peek()), head.sequenceId + 1);
  sequence_.setNext(head.sequenceId + 1);
  return true;
}
