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
constexpr auto kInheritedLimit = milliseconds(200);  // from an answer for an earlier program to our own
constexpr auto kSlice = milliseconds(50);            // a wait looks so often whether it should end
constexpr auto kQuiet = milliseconds(5);             // an empty pipe stays so for this time
constexpr auto kLongestPause = milliseconds(1'000);
constexpr std::size_t kFirstRoom = 64 * 1024, kLargestRoom = 4 * 1024 * 1024;
constexpr Byte kLastSequenceId = 127, kSequencePlace = 7;
constexpr Byte kSealed = 0xEE;  // how a device with a session of an earlier host answers a plain command
constexpr const char* kEndless = "the device sends without end";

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
    if (id.vendor == 0 && !UsbPort::isSimulated()) fail("QelUsbConfig.ini has no VID and PID for " + device_);
    return false;
  }
  failure_.clear();
  readSettings();
  ++openings_;
  lost_ = false;
  awaited_ = inherited_ = true;  // by a program that was killed, or before the cable was pulled
  owed_.clear();
  slowest_ = {};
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
  const bool mayHoldOne = awaited_ || (!rules_.numbersAnswers && isDownload());
  if (!mayHoldOne || dropOldAnswers()) return true;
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
  if (!request('B', 0, 0) || !readTransfer(kOldAnswerLimit)) return std::nullopt;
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
  const auto written = port_->write(frame, kWriteLimit);
  awaited_ = true;  // the device may have taken a frame of which the bus says that no byte went out
  if (!rules_.numbersAnswers) {
    overtakes_ = !std::exchange(heard_, std::nullopt) && !owed_.empty();
    owed_.push_back({frame.front(), Clock::now()});
  }
  if (written.count == frame.size() && written.end == Transfer::End::Full) return true;
  const bool whole = written.count == frame.size();
  fail(whole ? "the device took all bytes, but the bus reports a failure"
             : formatted("the device took %d of %d bytes", written.count, frame.size()),
       written.end == Transfer::End::Gone);
  return false;
}

std::optional<std::vector<Byte>> UsbLink::read(Byte code) {
  auto answer = nextAnswer(code);
  if (!answer) return std::nullopt;
  const bool isOwn = isBeyondDoubt();
  if (!isOwn && !takeLastAnswer(*answer, code)) return std::nullopt;
  awaited_ = !isOwn;  // nothing shows that this one was the last
  inherited_ = false;
  if (answer->size() >= rules_.toldLength(*answer)) return answer;
  return fail(formatted("the answer ended after %d of %d bytes", answer->size(), rules_.toldLength(*answer)));
}

// Empty when none has begun within `toBegin`.
std::optional<std::vector<Byte>> UsbLink::nextAnswer(Byte code, std::optional<milliseconds> toBegin) {
  for (;;) {
    auto answer = readTransfer(kAnswerLimit, toBegin);
    if (!answer || answer->empty()) return answer;
    const bool foreign = code != kAnyCode && isOfAnother(*answer, code);
    tickOff(foreign || code == kAnyCode ? answer->front() : code);
    if (!foreign) return answer;
  }
}

// Answers to earlier commands come before the right one, so the last is taken; else each later command would be judged
// by the answer to the one before it. A download may take long, so no silence shows that its answer was the last.
bool UsbLink::takeLastAnswer(std::vector<Byte>& answer, Byte code) {
  if (downloadIsInDoubt())
    CTmDataModel::GetInstance()->log.Log("%s: an answer came, but it may be that of an earlier command", device_);
  while (downloadIsInDoubt()) {
    auto next = nextAnswer(code);
    if (!next) return false;
    answer = std::move(*next);
  }
  const auto patience = [&] {
    if (overtakes_ && !owed_.empty()) return kOldAnswerLimit;
    if (!inherited_ || rules_.namesCode) return kQuiet;
    // A slow first answer may be one for an earlier program, and our own may be as slow.
    return std::clamp(std::chrono::ceil<milliseconds>(slowest_), kInheritedLimit, kOldAnswerLimit);
  };
  while (auto next = nextAnswer(code, patience())) {
    if (next->empty()) return true;
    answer = std::move(*next);
  }
  return lost_;  // a unit restarts as soon as it has answered a download
}

// What was owed before the answer that came will not come any more.
void UsbLink::tickOff(Byte code) {
  const auto own = rules_.namesCode ? std::ranges::find(owed_, code, &Owed::code) : owed_.begin();
  heard_ = Clock::now();
  if (own == owed_.end()) return;
  slowest_ = std::max(slowest_, *heard_ - own->since);
  owed_.erase(owed_.begin(), own + 1);
}

bool UsbLink::isDownload() const { return rules_.downloads.find(static_cast<char>(BulkMI_)) != std::string_view::npos; }

// The answer that has just come needs no wait for a later one. The code alone shows that only while nothing else is
// owed, and never for a download, where an answer that nobody asked for would hide a refusal.
bool UsbLink::isBeyondDoubt() const {
  return rules_.numbersAnswers || (rules_.namesCode && owed_.empty() && !inherited_ && !isDownload());
}

// The present command is a download, and an answer is owed that would look like its own.
bool UsbLink::downloadIsInDoubt() const {
  if (!isDownload()) return false;
  return rules_.namesCode ? std::ranges::count(owed_, BulkMI_, &Owed::code) > 0 : !owed_.empty();
}

// The first answer may have been one for an earlier program, since it named no command. Then the right one to the last
// command is still on its way, and would pass for that of the download. `takeLastAnswer` has waited for it already, but
// only as long as any command may be held up; a download has more time.
bool UsbLink::mayLagBehind() const {
  if (rules_.namesCode || !isDownload() || settled_ == openings_) return false;
  const auto enough = std::max<Clock::duration>(2 * slowest_, kOldAnswerLimit);
  return Clock::now() < *heard_ + std::min<Clock::duration>(enough, limits_.silence);
}

// The answer to a command that was given up, or to one of an earlier program.
bool UsbLink::isOfAnother(std::span<const Byte> answer, Byte code) const {
  if (rules_.numbersAnswers && answer.size() > kSequencePlace && answer[kSequencePlace] != sequenceId_) return true;
  const bool sealed =
      rules_.common && !answer.empty() && (answer.front() == kSealed || answer.front() == rules_.sealedAlsoWith);
  return rules_.namesCode && !answer.empty() && answer.front() != code && !sealed;
}

// To the end of the device's own transfer. Where no short packet marks it, behind whole packets or where the room ends,
// it is there when nothing more comes, unless the answer has told of more: then the device only pauses.
// An answer that tells no length, or has outgrown it, tells nothing of its end, so it gets a second to go on.
// Two answers may so come as one. That to a download is short and never pauses, and there the last one counts.
// Empty when none has begun within `toBegin`.
std::optional<std::vector<Byte>> UsbLink::readTransfer(milliseconds limit, std::optional<milliseconds> toBegin) {
  std::vector<Byte> answer;
  std::size_t count = 0;
  bool full = false;
  auto lastByte = Clock::now();
  for (const auto begin = lastByte; !stopped();) {
    const std::size_t told = rules_.toldLength(std::span(answer).first(count));
    const bool tellsNoEnd = rules_.lengthPlace == 0 || (rules_.outgrowsLength && count > told);
    const bool mayEnd = count >= told && (!tellsNoEnd || Clock::now() >= lastByte + kLongestPause);
    if (count >= limits_.transfer) return fail(kEndless);
    if (count == answer.size()) answer.resize(std::clamp(2 * count, kFirstRoom, count + kLargestRoom));
    const auto slice = mayEnd || (count == 0 && toBegin == kQuiet) ? kQuiet : kSlice;
    const auto got = port_->read(std::span(answer).subspan(count), slice);
    const std::size_t whole = count >= told ? count : 0;  // an answer that came before a pause
    count += got.count;
    if (got.count > 0 && !full && isDownload() && !rules_.numbersAnswers) {  // drops all but the last answer
      const auto last = whole + rules_.lastBegin(std::span(answer).subspan(whole, count - whole));
      answer.erase(answer.begin(), answer.begin() + static_cast<std::ptrdiff_t>(last));
      count -= last;
    }
    if (got.end == Transfer::End::Gone) return fail("the device has left the bus", true);
    if (got.end == Transfer::End::OfTransfer || (mayEnd && got.count == 0)) {
      answer.resize(count);
      return answer;
    }
    if (got.count > 0) lastByte = Clock::now();
    full = got.end == Transfer::End::Full;
    if (count == 0 && toBegin && Clock::now() >= begin + *toBegin) return std::vector<Byte>();
    if (Clock::now() > begin + limit) return fail("no answer came");
  }
  return fail("the command was given up");
}

// Before a download it also waits for those that are still owed, if the unit has shown that it answers at all.
bool UsbLink::dropOldAnswers() {
  std::vector<Byte> dropped(kFirstRoom);
  bool begins = true;  // the next bytes begin an answer
  for (std::size_t all = 0; all < limits_.transfer;) {
    if (stopped()) return fail("the command was given up"), false;
    // One that needs longer for each of its answers may owe the next one for as long again.
    if (heard_ && Clock::now() > *heard_ + std::max<Clock::duration>(limits_.silence, 2 * slowest_)) owed_.clear();
    const bool waits = heard_ && (downloadIsInDoubt() || mayLagBehind());
    const auto got = port_->read(dropped, waits ? kSlice : kQuiet);
    if (got.end == Transfer::End::Gone) return fail("the device has left the bus", true), false;
    if (got.count == 0 && !waits) {
      if (isDownload()) settled_ = openings_;
      return awaited_ = false, true;
    }
    if (got.count > 0 && begins) tickOff(dropped.front());
    begins = got.end != Transfer::End::Full;
    all += got.count;
    if (!begins) dropped.resize(kLargestRoom);
  }
  return fail(kEndless), false;
}

std::nullopt_t UsbLink::fail(std::string why, bool lost) {
  failure_ = std::move(why);
  lost_ = lost_ || lost;
  return std::nullopt;
}
