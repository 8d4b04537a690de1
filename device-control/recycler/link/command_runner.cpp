#include "device-control/recycler/link/command_runner.h"

#include <utility>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

struct WordBit {
  int bit;
  std::string_view format;
};

// Old and new value of each bit.
std::string changes(std::uint32_t before, std::uint32_t now, std::span<const WordBit> bits) {
  std::string text;
  for (const auto& [bit, format] : bits) text += formatted(format, before >> bit & 1, now >> bit & 1);
  return text;
}

bool hasAnswered(const DEV_RESP& response) {
  return response.result == kResultSuccess || response.result == kResultNegative ||
         response.result == kResultDeviceError;
}

}  // namespace

CommandRunner::CommandRunner(Host& host, CQelDevCommWrapper& link, const DeviceFacts& device, CashUnits& units)
    : host_(host), link_(link), device_(device), units_(units) {}

Motion CommandRunner::motion() const {
  return {host_.options.IsRecoveryMode(), static_cast<Byte>(host_.options.GetSysConfigValue("CountSpeed", 1))};
}

// Lists and pictures of notes are named by the second of their command. No two commands share one, or the picture of
// one note would pass for another's.
LocalTime CommandRunner::timeOf(const CommandRow& row) {
  using namespace std::chrono;
  const auto now = system_clock::now();
  if (!row.movesNotes) return LocalTime::of(now);
  const bool isTaken =
      lastMovement_ >= floor<seconds>(now) && lastMovement_ < now + 1min;  // else the clock was set back
  lastMovement_ = isTaken ? lastMovement_ + 1s : floor<seconds>(now);
  return LocalTime::of(isTaken ? lastMovement_ : now);
}

int CommandRunner::execute(const DEV_CMD& command, DEV_RESP& response, bool plainSystemInfo) {
  using Clock = std::chrono::steady_clock;
  if (silence_ == Silence::Over) {
    response.result = kResultNone;
    return kDevControlFailed;
  }
  const auto begun = Clock::now();
  const int returned = link_.ExecuteCommand(CQelDevCommWrapper::kMainUnit, command, response, plainSystemInfo);
  if (hasAnswered(response) || Clock::now() - begun < std::chrono::milliseconds(command.timeout)) return returned;
  auto awaited = Silence::Awaited;
  if (silence_.compare_exchange_strong(awaited, Silence::Over))
    TraceError("CMarsk::Initialize", "The device is silent: the rest of its start isn't tried");
  return returned;
}

Answer CommandRunner::send(const CommandRow& row, std::span<const Byte> data, bool plainSystemInfo) {
  DEV_CMD command;
  command.commandClass = 'A';
  command.bulkMi = static_cast<std::uint8_t>(row.mi);
  command.timeout = static_cast<std::int32_t>(host_.options.GetTimeout(row.timeout));
  command.data = data;

  // Each start has an initialise, which says nothing of whose the counts are.
  if (row.movesNotes && row.mi != commands::kInitialise.mi) units_.takeIntoUse();
  for (auto* watcher : watchers_) watcher->before(row);
  Answer answer;
  answer.sent = timeOf(row);
  answer.replyAt = row.reply;
  answer.form = device_.form();
  int returned = execute(command, answer.response, plainSystemInfo);
  answer.arrived = hasAnswered(answer.response);
  if (answer.arrived && row.reply != 0) {
    // Read on as zeros, a short one would empty all units.
    answer.arrived = answer.reply().isWhole();
    if (answer.arrived) {
      take(row, answer);
    } else {
      TraceWarning(std::string("CMarsk::").append(row.name), "The answer tells nothing of the units: %d bytes",
                   answer.response.data.size());
      // The command has run, and nobody knows what it moved. An error has its own code and marks.
      if (answer.response.result == kResultSuccess) returned = link_.takeAsLost(answer.response);
    }
  }
  if (!answer.arrived && row.fillsEscrow) expectNotesInEscrow();
  if (!answer.arrived || answer.response.result == kResultDeviceError) answer.code = fail(row, answer, returned);
  for (auto* watcher : watchers_) watcher->after(row, answer);
  return answer;
}

void CommandRunner::take(const CommandRow& row, const Answer& answer) {
  const auto reply = answer.reply();
  noteWords(reply);
  auto movement = row.movement;
  if (row.kind == CountKind::Store) movement.purpose = Movement::Purpose::Deposit;
  units_.noteReport(reply, row.kind, movement);
  follow(utc_.judge(reply, row.kind));
  const bool error = answer.response.result == kResultDeviceError;
  if (row.booking == Booking::Always || (row.booking == Booking::OnError && error)) units_.book(reply, movement);
  if (error) noteErrorPath(reply);
}

void CommandRunner::follow(LogicalUtc::Verdict verdict) {
  if (verdict == true) addStatusFlags(kUtcError);
  if (verdict == false) clearStatusFlags(kUtcError);
}

int CommandRunner::fail(const CommandRow& row, const Answer& answer, int returned) {
  const auto result = answer.response.result;
  const auto wording = row.wording.value_or(CommandRow::Wording{row.name, row.name, row.name});
  const auto tag = std::string("CMarsk::").append(wording.tag);
  if (result == kResultDeviceError) {
    TraceError(tag, "Failed to %s with error=[%s]", wording.failure, printable(answer.response.errorCode));
    if (row.marks & kErrorMarks) addStatusFlags(kCommandFailed);
    return xfs::kHardwareError;
  }
  const bool authentication =
      row.marks & kAuthentication && (result == kResultAuthentication || result == kResultSecureRenewed);
  if (authentication)
    TraceError(tag, "AuthFailure %s with return=[%d]", wording.authentication, returned);
  else if (row.marks & kQuietLink)
    TraceInformation(tag, "Failed to %s with return=[%d]", wording.failure, returned);
  else
    TraceError(tag, "Failed to %s with return=[%d]", wording.failure, returned);
  const bool broken = returned == kDevAnswerLost || returned == kDevNotAuthenticated || returned == kDevNotDecrypted;
  if (row.marks & kLinkMarks && (authentication || broken)) addStatusFlags(kCommandFailed);
  if (row.marks & kLinkLost && result != kResultAuthentication) linkLost_ = true;
  return xfs::kHardwareError;
}

void CommandRunner::noteWords(const OperationReply& reply) {
  constexpr std::string_view kTag = "CMarsk::UpdateCommonInfo";
  constexpr WordBit kJam[] = {{0, "CSM[%d->%d] "}, {2, "TE[%d->%d] "}, {7, "TRANSPORT[%d->%d]"}};
  constexpr WordBit kMedia[] = {{1, "Customer{Remain[%d->%d] "}, {2, "Jam[%d->%d]}, "}, {4, "Device{Remain[%d->%d] "},
                                {5, "Jam[%d->%d]}, "},           {7, "Etc[%d->%d], "},  {15, "Test Notes[%d->%d]"}};
  constexpr WordBit kAction[] = {{0, "CSM PickUpError[%d->%d] "},
                                 {1, "Continous RJ Error[%d->%d] "},
                                 {14, "AutoRecovery execute[%d->%d]\r\n"},
                                 {27, "Level3Note[%d->%d] "},
                                 {26, "Level2Note[%d->%d] "},
                                 {28, "BCResult[%d->%d] "},
                                 {29, "AdjustNoteCount[%d->%d]\r\n"},
                                 {10, "Abnormal S/N[%d->%d] "},
                                 {11, "Duplicate S/N[%d->%d] "},
                                 {12, "Different IN to STORE[%d->%d] "},
                                 {8, "FoldedNote[%d->%d] "},
                                 {9, "DoubleNote&LengthLong[%d->%d] \r\n"},
                                 {22, "Shutter Opened[%d->%d]\r\n"}};
  const auto now = reply.words();
  ReplyWords before;
  {
    const std::lock_guard lock(mutex_);
    before = std::exchange(signs_, {.words = now, .sensors = reply.sensors()}).words;
    ++replies_;
  }
  TraceAlways(kTag, "# JamInfo : %s", changes(before.jam, now.jam, kJam));
  TraceAlways(kTag, "# MediaInfo : %s", changes(before.media, now.media, kMedia));
  TraceAlways(kTag, "# ActionResult : %s", changes(before.action, now.action, kAction));
  TraceAlways(kTag, "# BCMode : [%s]", reply.testNotes() ? "BC TEST-NOTE" : "BC REAL-NOTE");
  TraceDump(kTag, "# RCStatus : ", reply.unitStatus());
}

ReplyWords CommandRunner::lastWords() const {
  const std::lock_guard lock(mutex_);
  return signs_.words;
}

SensorRecord CommandRunner::lastSensors() const {
  const std::lock_guard lock(mutex_);
  return signs_.sensors;
}

NotePlaces CommandRunner::notePlaces() const {
  NoteSigns signs;
  {
    const std::lock_guard lock(mutex_);
    signs = signs_;
  }
  signs.statusFlags = statusFlags_;
  return notePlacesOf(signs, device_.get());
}

void CommandRunner::expectNotesInEscrow() {
  const std::lock_guard lock(mutex_);
  signs_.expectedInEscrow = true;
}

bool CommandRunner::hasLeftNotes() const { return notePlaces().any() || lastWords().wantsReject(); }

unsigned CommandRunner::replies() const {
  const std::lock_guard lock(mutex_);
  return replies_;
}

// Another thread may have looked before a command, and come here only behind its reply.
void CommandRunner::noteSensors(const SensorRecord& sensors, unsigned since) {
  const std::lock_guard lock(mutex_);
  if (since == replies_) signs_.sensors = sensors;
}

void CommandRunner::noteErrorPath(const OperationReply& reply) {
  const std::pair now(reply.failingPart(), reply.errorPath());
  std::pair<int, int> before;
  {
    const std::lock_guard lock(mutex_);
    before = std::exchange(errorPath_, now);
  }
  if (now != before)
    TraceInformation("CMarsk::UpdateErrorPathInfo", "# ErrorPathInfo : NO[%d->%d] Path[%d->%d] ", before.first,
                     now.first, before.second, now.second);
  if (host_.options.GetReportExtraInfo() == 0) return;
  host_.extraValues.publish(xfs::kCdmStatus, "NumberOfErrorPart", std::to_string(now.first));
  host_.extraValues.publish(xfs::kCdmStatus, "PathOfError", std::to_string(now.second));
}

bool CommandRunner::poll(SensorRecord& sensors) {
  DEV_CMD command;
  command.commandClass = 'P';
  DEV_RESP response;
  const auto since = replies();
  link_.ExecuteCommand(CQelDevCommWrapper::kMainUnit, command, response);
  if (!hasAnswered(response) || response.data.size() < sensors.size()) return false;  // zeros would say: all is empty
  std::copy_n(response.data.begin(), sensors.size(), sensors.begin());
  noteSensors(sensors, since);
  follow(utc_.judge(sensors, statusFlags() & kUtcError));
  return true;
}
