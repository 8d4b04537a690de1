// The bulk phase of an exchange: one frame goes out, and the answer that belongs to it is picked from what comes.
#include <algorithm>
#include <thread>

#include "QelUSBDevCommDLL30/usb_device.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kBulk = "SendBulkData";

}  // namespace

UsbDevice::Sent UsbDevice::send(const Exchange& exchange) {
  const auto& [command, options, response, end] = exchange;
  UsbPort* const port = connection_.claim();
  if (!port) {
    trace_.retried(kBulk, "WriteFile failed. The device is absent, or another process uses it.");
    return Sent::No;
  }
  // A secure message is made last, for the very id that its head will have.
  const auto data = options.message ? options.message->bytes(sequence_.peek()) : command.data;
  if (options.message && data.empty()) return Sent::Outdated;

  const std::vector<Byte> head = commandHead(exchange, data);
  const std::size_t size = head.size() + data.size();
  trace_.data(kBulk, "=>", head, isHandshake(command.bulkMi) ? std::span<const Byte>() : data);
  const Transfer written = port->write(head, data, end.left());
  lastAnswer_.clear();
  if (!settings_.checkSequenceId) ledger_.sent({command.bulkMi, options.isFirmware}, now());
  if (written.count == size) {
    if (log_ && isHandshake(command.bulkMi)) log_->record("BULK", "SEND", head);
    if (log_ && !options.message && !options.isFirmware) log_->sent(head, data);
    return Sent::Whole;
  }
  trace_.retried(kBulk, "Failed to send whole data. BytesToWrite=%d, BytesWritten=%d", size, written.count);
  return written.end == Transfer::End::Gone || !port->present() ? Sent::Perhaps : Sent::Cut;
}

std::vector<Byte> UsbDevice::commandHead(const Exchange& exchange, std::span<const Byte> data) {
  const auto bytes = [](const auto& head) { return std::vector<Byte>(bytesOf(head).begin(), bytesOf(head).end()); };
  const auto& [command, options, response, end] = exchange;
  const auto& parameter = command.parameter;
  if (deviceClass_ == DeviceClass::Usb1)
    return bytes(
        ShortCommandHead{.mi = command.bulkMi, .parameter = {{parameter[1], parameter[2]}}, .length = data.size()});

  CommandHead head{.mi = command.bulkMi, .length = data.size() + 12, .sequenceId = sequence_.take()};
  head.secureFlag = options.message && options.message->hostIdentity;
  head.parameter[0] = parameter[0];
  if (!options.isFirmware) {
    head.parameter = parameter;
    if (profile_.expandByte) head.expand = expandByte_;
  }
  if (checksCrc(options)) head.crc = crc16(data);
  trace_(DevCommTraceNormal, kBulk, "Sent Seq:%d", int(head.sequenceId));
  if (head.expand) trace_(DevCommTraceNormal, kBulk, "Use Expand Configuration : [%02x]", int(head.expand));
  return bytes(head);
}

bool UsbDevice::checksCrc(const ExecOptions& options) const {
  return settings_.crc && (profile_.firmwareCrc || !options.isFirmware);
}

AnswerReader UsbDevice::reader(const DEV_CMD& command) {
  return {*connection_.claim(), deviceClass_ == DeviceClass::Usb1 ? shortAnswerHead : answerHead,
          lengthOr64(command.bulkHeadReadLength)};
}

BulkEnd UsbDevice::bulk(const DEV_CMD& command, const ExecOptions& options, Time timeout, DEV_RESP& response) {
  const Exchange exchange{command, options, response, Deadline(timeout.count() > 0 ? timeout : settings_.timeout)};
  switch (send(exchange)) {
    case Sent::Outdated: return BulkEnd::Outdated;
    case Sent::No:
      std::this_thread::sleep_for(waits.betweenTries);
      connection_.reopen();
      return BulkEnd::NotSent;
    case Sent::Cut:
      std::this_thread::sleep_for(waits.betweenTries);
      connection_.reopen();
      if (mayWriteAgain(options) && neverArrived(exchange)) return BulkEnd::NotSent;
      [[fallthrough]];
    case Sent::Perhaps:
      response.result = kResultCommunication;
      connection_.awaitReturn(exchange.end);
      return BulkEnd::Lost;
    case Sent::Whole: break;
  }
  response.result = kResultCommunication;
  const bool asksAtOnce =
      deviceClass_ != DeviceClass::Usb1 && deviceClass_ != DeviceClass::Usb3 && !connection_.resetsItself();
  if (!options.askForAnswer || !asksAtOnce) return collect(exchange);
  std::this_thread::sleep_for(settings_.beforeAskingAgain);
  const bool came = readPrevious(command, options, timeout, PreviousAnswer::Same, response);
  return came ? BulkEnd::Answered : BulkEnd::Lost;
}

// Whether a frame has arrived is told in the clear, over the secure channel too. Somebody at the cable who has let a
// payout through could say that it never came, and get it a second time.
bool UsbDevice::mayWriteAgain(const ExecOptions& options) const {
  return !options.message ||
         profile_.sealedOnce.find(static_cast<char>(options.message->command)) == std::string_view::npos;
}

BulkEnd UsbDevice::collect(const Exchange& exchange) {
  const auto& [command, options, response, end] = exchange;
  AnswerReader answers = reader(command);
  bool hasHead = false;
  while (const auto head = answers.next(end)) {
    // A secure device may report in a message of its own to a command that came in the clear.
    const bool isReport = !options.mayAskAgain && head->mi == kSecureMessage && command.bulkMi != kSecureMessage;
    const bool isAnswer = fits(*head, answers, isReport ? kSecureMessage : command.bulkMi);
    if (!isAnswer && options.mayAskAgain && asksForCommand(*head)) {
      trace_(DevCommTraceNormal, kBulk, "Re-send the command of bulk(%02x) for error recovery(%02x:%s)",
             int(command.bulkMi), int(head->mi), printable(head->errorCode.substr(0, 3)));
      answers.skip(end);
      ledger_.dropped(command.bulkMi, now());
      response.result = kResultSendAgain;
      return BulkEnd::SendAgain;
    }
    if (const auto taken = isAnswer ? takeOwn(answers, *head, exchange) : std::nullopt) {
      if (isReport) trace_(DevCommTraceNormal, kBulk, "## No check MI ##");
      hasHead = true;
      if (taken == Taken::No) break;
      return taken == Taken::Yes ? BulkEnd::Answered : BulkEnd::Lost;
    }
    if (!isAnswer) ledger_.dropped(head->mi, now());
    answers.skip(end);
    if (connection_.resetsItself()) return BulkEnd::Lost;
  }
  if (answers.timedOut()) response.result = kResultTimeOut;
  trace_(DevCommTraceError, kBulk, "Failed to receive bulk %s. error=%d.", hasHead ? "data" : "header",
         answers.error());
  connection_.awaitReturn(end);
  return BulkEnd::Lost;
}

// Whether the head belongs to an answer to `mi` (0: to any) and its length can be true.
bool UsbDevice::fits(const ReadHead& head, const AnswerReader& answers, Byte mi) const {
  if (mi && head.mi != mi) {
    trace_(DevCommTraceError, kBulk, "Invalid MI (send=0x%02X, recv=0x%02X)", int(mi), int(head.mi));
    return false;
  }
  const bool isLength = head.total >= head.size && head.total >= answers.firstBytes().size();
  trace_(isLength ? DevCommTraceNormal : DevCommTraceError, kBulk,
         isLength ? "Bulk Length: %d" : "Invalid Bulk Length: %d", head.total);
  return isLength;
}

bool UsbDevice::isOfLastCommand(const ReadHead& head) const {
  if (!settings_.checkSequenceId || head.sequenceId == sequence_.lastSent()) return true;
  trace_(DevCommTraceError, kBulk, "Invalid Sequnce ID(send=0x%02X, recv=0x%02X)", int(sequence_.lastSent()),
         int(head.sequenceId));
  return false;
}

bool UsbDevice::asksForCommand(const ReadHead& head) const {
  const std::string_view code = profile_.sendAgainCode;
  return !code.empty() && head.status == 'F' && sameText(head.errorCode.substr(0, code.size()), code);
}

// Where no id tells whose answer it is, a right one may come behind a late one, and looks the same.
std::optional<UsbDevice::Taken> UsbDevice::takeOwn(AnswerReader& answers, const ReadHead& head,
                                                   const Exchange& exchange) {
  if (settings_.checkSequenceId)
    return isOfLastCommand(head) ? std::optional(take(answers, head, exchange)) : std::nullopt;
  const auto& [command, options, response, end] = exchange;
  auto verdict = judge(answers);
  if (verdict.what == AnswerLedger::Verdict::DropIt) return std::nullopt;
  Taken taken = take(answers, head, exchange);
  while (taken != Taken::No && verdict.what == AnswerLedger::Verdict::WaitUntil) {
    const Deadline wait(std::max(kGlance, std::chrono::ceil<Time>(verdict.until - now())));  // at least one look
    const auto later = answers.next(wait);
    if (!later && answers.firstBytes().empty()) break;
    if (!later) {  // a piece of the right one
      response = {.result = kResultCommunication};
      return Taken::Damaged;
    }
    if (end.passed()) {  // and it still sends: nobody knows which of them is the right one
      response = {.result = kResultTimeOut};
      return Taken::Damaged;
    }
    if (!fits(*later, answers, head.mi)) {
      verdict.until = ledger_.heard(later->mi, now()).until;
      answers.skip(end);
      continue;
    }
    trace_(DevCommTraceError, kBulk, "Dropped the answer to an earlier command.");
    verdict = judge(answers);
    response = {.result = kResultCommunication};
    taken = take(answers, *later, exchange);
  }
  return taken;
}

AnswerLedger::Verdict UsbDevice::judge(const AnswerReader& answers) {
  const auto bytes = answers.firstBytes();
  const bool isCopy = std::ranges::equal(bytes, lastAnswer_);
  lastAnswer_.assign(bytes.begin(), bytes.end());
  return ledger_.heard(std::nullopt, now(), isCopy);
}

UsbDevice::Taken UsbDevice::take(AnswerReader& answers, const ReadHead& head, const Exchange& exchange) {
  const auto& [command, options, response, end] = exchange;
  trace_(DevCommTraceNormal, kBulk, "Data Length: %d", head.declared);
  const bool isWhole = answers.takeRest(response.data, end);
  const auto first = answers.firstBytes(), headBytes = first.first(head.size);
  if (isHandshake(head.mi)) {
    trace_.data(kBulk, "<=", headBytes);
  } else {
    trace_.data(kBulk, "<=", first);
    if (head.total > first.size())
      trace_.data(kBulk, "<==", std::span(response.data).subspan(first.size() - head.size));
  }
  if (!isWhole || !isIntact(headBytes, response.data, checksCrc(options))) {
    response = {.result = kResultCommunication};
    return isWhole ? Taken::Damaged : Taken::No;
  }
  response.result = resultOf(head.status);
  response.errorCode = head.errorCode;
  response.declaredLength = head.declared;
  logAnswer(headBytes, exchange);
  // Messages of the secure channel are handed over whole.
  if (options.message || (head.mi == kSecureMessage && command.bulkMi))
    response.data.insert(response.data.begin(), headBytes.begin(), headBytes.end());
  return Taken::Yes;
}

// What came sealed is logged once it is open; of a handshake only the heads are.
void UsbDevice::logAnswer(std::span<const Byte> head, const Exchange& exchange) {
  if (!log_ || exchange.options.isFirmware || exchange.command.bulkMi == 0) return;
  if (isHandshake(exchange.command.bulkMi)) log_->record("BULK", "RECV", head);
  if (!exchange.options.message) log_->received(head, exchange.response.data);
}

bool UsbDevice::isIntact(std::span<const Byte> head, std::span<const Byte> data, bool checksCrc) const {
  if (head.size() != sizeof(AnswerHead)) return true;
  const auto told = AnswerHead::of(head);
  const auto damage = whyDamaged(told, data, checksCrc);
  if (!damage.empty())
    trace_.retried(kBulk, "%s", damage);
  else if (checksCrc && told.crc != 0)
    trace_(DevCommTraceNormal, kBulk, "CRC16 [0x%X] Result Ok.", told.crc);
  return damage.empty();
}
