#include "QelTestModule/usb/usb_link.h"

#include <algorithm>
#include <array>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/text.h"
#include "platform/worker.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto kClaimLimit = milliseconds(10'000);  // another process may have a long exchange
constexpr auto kWriteLimit = milliseconds(30'000);  // of a whole image
constexpr auto kOldAnswerLimit = milliseconds(1'000);
constexpr auto kSlice = milliseconds(50);  // a wait looks so often whether it should end
constexpr auto kWhatLiesReady = milliseconds(0);
constexpr std::size_t kFirstRoom = 64 * 1024, kLargestRoom = 4 * 1024 * 1024;
constexpr Byte kLastSequenceId = 127, kSequencePlace = 7;
constexpr Byte kSealed = 0xEE;  // how a device with a session of an earlier host answers a plain command
constexpr const char *kEndless = "the device sends without end", *kGivenUp = "the command was given up";

// "1fc9", also with 0x before it; 0 for other text.
std::uint16_t idFrom(std::string_view text) {
  const bool prefixed = text.starts_with("0x") || text.starts_with("0X");
  return static_cast<std::uint16_t>(numberFrom((prefixed ? "" : "0x") + std::string(text)).value_or(0));
}

}  // namespace

bool UsbLink::open() {
  const auto& settings = CTmDataModel::GetInstance()->usbSettings;
  const UsbId id{idFrom(settings.GetVID(device_)), idFrom(settings.GetPID(device_))};
  port_ = UsbPort::open(device_, {&id, id.vendor != 0 ? 1u : 0u}, failure_);
  if (!port_) {
    if (id.vendor == 0 && !UsbPort::isSimulated())
      fail("QelUsbConfig.ini has no VID and PID in its first section [" + device_ + "]");
    return false;
  }
  failure_.clear();
  readSettings();
  ++openings_;
  lost_ = false;
  awaited_ = true;  // by a program that was killed, or before the cable was pulled
  ledger_.opened();
  return true;
}

void UsbLink::readSettings() {
  const auto& settings = CTmDataModel::GetInstance()->usbSettings;
  const int answer = settings.GetCtrlRecvPacketSize(device_), packet = settings.GetBulkSendPacketSize(device_);
  settings_.timeout = static_cast<Byte>(std::clamp(settings.GetBulkTimeout(device_), 0, 255));
  settings_.controlAnswer = answer > 0 ? std::min(answer, 0xFFFF) : 64;
  settings_.packet = packet > 0 ? packet : 1;
  settings_.useCrc = settings.GetUseCRC16(device_) != 0;
}

bool UsbLink::begin(const QelUSB_DLL_DATA_EX& command, std::stop_token stop) {
  stop_ = std::move(stop);
  CtrlMI_ = command.CtrlMI, BulkMI_ = command.BulkMI, SC_ = command.SC;
  failure_.clear();
  if (CtrlMI_ != 'A') return true;
  for (const auto end = Clock::now() + kClaimLimit; !port_->claim();) {
    if (!port_->present()) return fail("the device has left the bus", true), false;
    if (Clock::now() > end || !pause(stop_, kSlice)) return fail("another program uses the device"), false;
  }
  claimed_ = true;
  if (!awaited_ && rules_.numbersAnswers) return true;
  const bool isSeries = !awaited_ && !isDownload() && ledger_.isSeries(Clock::now());
  if (dropOldAnswers(isSeries ? kWhatLiesReady : kEmptyPipe)) return true;
  return end(), false;
}

void UsbLink::end() {
  if (std::exchange(claimed_, false)) port_->release();
}

void UsbLink::pad(std::vector<Byte>& frame) const {
  frame.resize((frame.size() + settings_.packet - 1) / settings_.packet * settings_.packet);
}

void UsbLink::log(LogSlot slot, std::span<const Byte> frame) const {
  if (log_) (log_->*slot)(CtrlMI_, BulkMI_, SC_.data(), frame.data(), static_cast<int>(frame.size()));
}

Byte UsbLink::nextSequenceId() {
  sequenceId_ = sequenceId_ % kLastSequenceId + 1;
  return sequenceId_;
}

// The device holds an older answer when it says 'F': that one is fetched and dropped, and the request is repeated.
std::optional<std::vector<Byte>> UsbLink::control(Byte controlClass, std::size_t bulkLength, Byte mode) {
  auto answer = request(controlClass, bulkLength, mode);
  if (!answer || !rules_.common || bulkLength == 0 || answer->size() < 2 || (*answer)[1] != 'F') return answer;
  if (!request('B', 0, 0)) return std::nullopt;
  const auto old = readAnswer(kAnyCode, Clock::now() + kOldAnswerLimit);
  if (!old) return std::nullopt;
  if (old->empty()) return fail("the device holds an answer, and doesn't give it");
  return request(controlClass, bulkLength, mode);
}

// Set-up packet: c0, class, time-out, length of the bulk frame (3), length of the answer (2).
std::optional<std::vector<Byte>> UsbLink::request(Byte controlClass, std::size_t bulkLength, Byte mode) {
  std::vector<Byte> answer(settings_.controlAnswer);
  std::array<Byte, 8> frame{0xC0, controlClass, settings_.timeout};
  putNumber(frame, 3, 3, static_cast<std::uint32_t>(bulkLength));
  if (controlClass == 'B') frame[3] = mode;
  putNumber(frame, 6, 2, static_cast<std::uint32_t>(answer.size()));

  log(&IQelUsbLog::LogSendCtrl, frame);
  const auto result = port_->control(frame, answer);
  if (result.state == ControlResult::State::Refused) return fail("the device has left the bus", true);
  if (result.state == ControlResult::State::Failed || result.count == 0) return fail("the control request failed");
  answer.resize(result.count);
  log(&IQelUsbLog::LogRecvCtrl, answer);
  if (rules_.common && (answer.size() < 3 || answer[2] != controlClass))
    return fail("the control answer belongs to another request");
  return answer;
}

bool UsbLink::write(std::span<const Byte> frame) {
  if (stopped()) return fail(kGivenUp), false;
  const auto written = port_->write(frame, kWriteLimit);
  awaited_ = true;  // the device may have taken a frame of which the bus says that no byte went out
  const Byte code = frame.front();
  if (!rules_.numbersAnswers) ledger_.sent({code, code == BulkMI_ && isDownload()}, Clock::now());
  if (written.count == frame.size() && written.end == Transfer::End::Full) return true;
  const bool whole = written.count == frame.size();
  fail(whole ? "the device took all bytes, but the bus reports a failure"
             : formatted("the device took %d of %d bytes", written.count, frame.size()),
       written.end == Transfer::End::Gone);
  return false;
}

std::optional<std::vector<Byte>> UsbLink::read(Byte code) {
  using Verdict = AnswerLedger::Verdict;
  std::vector<Byte> own, dropped;
  for (Time beginsBy = Clock::now() + kAnswerLimit; own.empty() || awaited_;) {
    auto answer = readAnswer(code, beginsBy);
    if (!answer && (own.empty() || !lost_)) return std::nullopt;
    if (!answer || answer->empty()) {  // a unit restarts as soon as it has answered a download
      awaited_ = own.empty();
      break;
    }
    const auto [verdict, until] = judge(*answer, code, *answer == own || *answer == dropped);
    (verdict == Verdict::DropIt ? dropped : own) = std::move(*answer);
    if (!own.empty()) beginsBy = until;
    awaited_ = verdict != Verdict::Yours;
  }
  if (own.empty()) return fail("no answer came");
  const auto told = rules_.toldLength(own, code);
  if (own.size() >= told) return own;
  if (!rules_.numbersAnswers) ledger_.brokeOff(Clock::now());
  return fail(formatted("the answer ended after %d of %d bytes", own.size(), told));
}

AnswerLedger::Verdict UsbLink::judge(std::span<const Byte> answer, Byte code, bool isCopy) {
  using Verdict = AnswerLedger::Verdict;
  const bool isForeign = isOfAnother(answer, code);
  if (rules_.numbersAnswers) return {isForeign ? Verdict::DropIt : Verdict::Yours};
  const auto verdict = ledger_.heard(isForeign ? std::optional(answer.front()) : std::nullopt, Clock::now(), isCopy);
  if (verdict.what == Verdict::DropIt)
    CTmDataModel::GetInstance()->log.Log("%s: an answer came, but it may be that of an earlier command", device_);
  return verdict;
}

// It says so itself: the answer to a command that was given up, or to one of an earlier program.
bool UsbLink::isOfAnother(std::span<const Byte> answer, Byte code) const {
  if (code == kAnyCode) return false;
  if (rules_.numbersAnswers && answer.size() > kSequencePlace && answer[kSequencePlace] != sequenceId_) return true;
  const bool sealed = rules_.common && (answer.front() == kSealed || answer.front() == rules_.sealedAlsoWith);
  return rules_.namesCode && answer.front() != code && !sealed;
}

bool UsbLink::isDownload() const { return rules_.downloads.find(static_cast<char>(BulkMI_)) != std::string_view::npos; }

// Empty when none has begun by then.
std::optional<std::vector<Byte>> UsbLink::readAnswer(Byte code, Time beginsBy) {
  std::vector<Byte> answer;
  std::size_t count = 0;
  auto end = Transfer::End::TimeOut;
  for (Clock::duration silence{}; !stopped();) {
    if (count >= limits_.transfer) return fail(kEndless);
    if (count == answer.size()) answer.resize(std::clamp(2 * count, kFirstRoom, count + kLargestRoom));
    const auto room = std::span(answer).subspan(count);
    const bool mayBeWhole = rules_.isWhole(std::span(answer).first(count), end, kEmptyPipe, code);
    const auto toBegin = std::clamp(std::chrono::ceil<milliseconds>(beginsBy - Clock::now()), kEmptyPipe, kSlice);
    const milliseconds limit = mayBeWhole ? kEmptyPipe : count == 0 ? toBegin : kSlice;
    const auto begin = Clock::now();
    const auto got = port_->read(room, limit);
    if (got.end == Transfer::End::Gone) return fail("the device has left the bus", true);

    const auto now = Clock::now();
    end = got.end;
    silence += std::min<Clock::duration>(now - begin, limit);  // more was the host's own pause, on a busy machine
    if (got.count > 0) {
      count += got.count;
      silence = {};
      dropOlder(answer, count, count - got.count, code);
    }
    const auto quiet = std::chrono::floor<milliseconds>(silence);
    const bool isWhole = count > 0 && rules_.isWhole(std::span(answer).first(count), end, quiet, code);
    if (isWhole || (count == 0 && now >= beginsBy)) return answer.resize(count), answer;
    if (count > 0 && quiet > kAnswerLimit) return fail("the answer broke off");
  }
  return fail(kGivenUp);
}

// Where no short packet parts them, an older answer and the right one may come as one. `before` so many bytes there was
// a pause: the answer to a download is short and has none.
void UsbLink::dropOlder(std::vector<Byte>& answers, std::size_t& count, std::size_t before, Byte code) {
  const bool lastCounts = isDownload() && !rules_.numbersAnswers;
  const auto first = [&](std::size_t size) { return std::span<const Byte>(answers).first(size); };
  std::size_t next = lastCounts && before >= rules_.toldLength(first(before)) ? before : 0;
  while (next > 0 || (next = rules_.secondBegin(first(count))) > 0) {
    const bool isForeign = isOfAnother(first(count), code) && !isOfAnother(first(count).subspan(next), code);
    if (!lastCounts && !isForeign && !ledger_.owesEarlier()) return;
    ledger_.dropped(answers.front(), Clock::now());
    answers.erase(answers.begin(), answers.begin() + static_cast<std::ptrdiff_t>(next));
    count -= std::exchange(next, 0);
  }
}

// Before a download it also waits for those that are still owed, if the unit has shown that it answers at all.
bool UsbLink::dropOldAnswers(milliseconds glance) {
  std::vector<Byte> dropped(kFirstRoom);
  auto end = Transfer::End::OfTransfer;
  for (std::size_t all = 0; all < limits_.transfer;) {
    if (stopped()) return fail(kGivenUp), false;
    const bool waits = !rules_.numbersAnswers && Clock::now() < ledger_.clearAt({BulkMI_, isDownload()});
    const bool mayGoOn = end != Transfer::End::OfTransfer;  // the one before, behind a pause
    const auto got = port_->read(dropped, waits || mayGoOn ? kSlice : glance);
    if (got.end == Transfer::End::Gone) return fail("the device has left the bus", true), false;
    if (got.count == 0 && !waits) return awaited_ = false, true;
    if (got.count == 0) continue;
    if (!mayGoOn) ledger_.dropped(dropped.front(), Clock::now());
    end = got.end;
    all += got.count;
    if (end == Transfer::End::Full) dropped.resize(kLargestRoom);
  }
  return fail(kEndless), false;
}

std::nullopt_t UsbLink::fail(std::string why, bool lost) {
  failure_ = std::move(why);
  lost_ = lost_ || lost;
  return std::nullopt;
}
