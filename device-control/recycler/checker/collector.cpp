#include "device-control/recycler/checker/collector.h"

#include <mutex>
#include <utility>

#include "device-control/recycler/checker/waits.h"
#include "device-control/support/xfs_codes.h"

using std::chrono::milliseconds;

// A command with a row waits for the unit log, and brings one after an error. The others do neither, and leave no
// pictures.
struct Collector::Row {
  enum Habit : unsigned {
    kStopsChecker = 1,    // the bill checker is about to see other notes
    kCheckerLog = 2,      // comes along with the unit's
    kQuietSuccess = 4,    // its own log bit brings no trace log by itself
    kAnyErrorLogs = 8,    // whatever dwEPLog says
    kUnknownNotes = 16,   // get a picture
    kEarlierRejects = 32  // it puts away what the command before has rejected
  };
  static constexpr unsigned kPassesChecker = kStopsChecker | kCheckerLog;

  const CommandRow& command;
  std::uint32_t logBit = 0;
  unsigned habits = 0;
  std::uint32_t pictureBit = 0, rejectBits = 0;
  int recognisedIn = 0;  // the category that shows the recognised numbers

  bool has(Habit habit) const { return habits & habit; }
};

const Collector::Row* Collector::rowOf(const CommandRow& command) {
  using namespace commands;
  constexpr std::uint32_t kRejects = kRejectPictures;
  static constexpr Row kRows[] = {
      {kSystemInfo},
      {kSetInitialInfo},
      {kSetCounts},
      {kSetByNoteId},
      {kStopReady},
      {kRegisterSerials, 0, Row::kPassesChecker | Row::kAnyErrorLogs},
      {kInitialise, 0x80},
      {kReadyCashIn, 0x100},
      {kReadyDispense, 0x200},
      {kOpenShutter, 0x400},
      {kCloseShutter, 0x800},
      {kPresent, 0x2000},
      {kReady, 0x4000},
      {kRollBack, 0x4},
      {kCount, 0x10, Row::kPassesChecker, 0x8000000, kRejects},
      {kStore, 0x2, Row::kPassesChecker, 0x1000000, kRejects, xfs::kCimStatus},
      {kDispense, 0x20, Row::kPassesChecker, 0x4000000, kRejects, xfs::kCdmStatus},
      {kTestCash, 0x20, Row::kPassesChecker | Row::kQuietSuccess, 0x4000000, kRejects, xfs::kCdmStatus},
      {kTakeUp, 0x20, Row::kPassesChecker | Row::kQuietSuccess, 0, kRejects},
      {kAccountDispense, 0, Row::kPassesChecker},  // and the account that stores, which has the same name
      {kDispenseReject, 0x800000, Row::kPassesChecker | Row::kEarlierRejects, 0, kRejects | 0x80000},
      {kRetractFromSlot, 0x40, Row::kPassesChecker | Row::kUnknownNotes, 0x400000, kRejects},
      {kRetract, 0x8, Row::kPassesChecker | Row::kUnknownNotes, 0x2000000, kRejects},
  };
  const auto row = std::ranges::find(kRows, command.name, [](const Row& each) { return each.command.name; });
  return row == std::end(kRows) ? nullptr : row;
}

Collector::Collector(const Context& context, CQelDevCommWrapper& link)
    : host_(context.host),
      device_(context.facts),
      runner_(context.runner),
      link_(link),
      files_(host_.options),
      checker_(host_, link),
      logs_(host_.options, runner_, checker_, files_),
      noteImages_(host_.options, checker_, files_),
      unknownNotes_(host_.options, checker_, files_),
      signatures_(host_.options, checker_, files_),
      serialImages_(host_.options, checker_, files_) {
  runner_.watch(*this);
}

// Workers send only commands without a row, so all that follows here happens behind the gate.
void Collector::before(const CommandRow& command) {
  const auto* row = rowOf(command);
  if (!row) return;
  finishUnitLog();
  if (row->has(Row::kStopsChecker) && !command.bypassesChecker) stopChecker();
  if (command.movesNotes) finishSerialImages();
}

// A sender of notes gives up on an answer that hasn't arrived whole. If that was an error, its logs matter all the
// more.
void Collector::after(const CommandRow& command, const Answer& answer) {
  const auto* row = rowOf(command);
  if (!row) return;
  const bool senderCollects = command.movesNotes && row->has(Row::kStopsChecker) && answer.arrived;
  if (!senderCollects) collect(command, answer, nullptr);
}

void Collector::collect(const CommandRow& command, const Answer& answer, const NotePass* pass) {
  const auto* row = rowOf(command);
  if (!row) return;
  const bool logs = wantsLogs(*row, answer);
  if (logs) postUnitLog(command, answer, !row->has(Row::kQuietSuccess));
  if (pass && row->has(Row::kUnknownNotes)) fetchUnknownNotes(answer, pass->unknown);
  if (!logs_.usesChecker()) return;
  if (logs && row->has(Row::kCheckerLog))
    postToChecker(jobs::kCheckerLog, [this](const std::stop_token& stop) { logs_.CollectBcLog(stop); });
  if (pass) postPictures(*row, answer, *pass);
}

void Collector::collectOddAccount(const CommandRow& command, const Answer& answer) {
  if (!checker_.isFitted()) return;
  TraceAlways("CMarsk::_Account", "## It is occured reject note");
  postUnitLog(command, answer, false);
}

bool Collector::wantsLogs(const Row& row, const Answer& answer) const {
  const bool deviceError = answer.response.result == kResultDeviceError;
  if (deviceError && (row.has(Row::kAnyErrorLogs) || logs_.isSet(kLogAfterError))) return true;
  return (answer.arrived || deviceError) && logs_.isSet(row.logBit);
}

void Collector::postUnitLog(const CommandRow& command, const Answer& answer, bool wantsTraceLog) {
  const LogCause cause{.command = command.mi,
                       .errorCode = answer.response.errorCode,
                       .deviceError = answer.response.result == kResultDeviceError,
                       .wantsTraceLog = wantsTraceLog,
                       .action = runner_.lastWords().action,
                       .terminalCode = link_.GetErrorCode()};
  unitLogPosted_ = true;
  unitLogWorker_.post([this, cause](const std::stop_token& stop) {
    const JobTrace trace(jobs::kUnitLog);
    logs_.CollectVornLogs(cause, stop);
  });
}

// Waited for at once: the next command of the retract would take these notes from the bill checker.
void Collector::fetchUnknownNotes(const Answer& answer, const std::vector<int>& positions) {
  constexpr std::string_view kTag = "CMarsk::WaitUnknownImageThread";
  if (positions.empty() || !checker_.isFitted() || host_.options.GetSaveUKNoteImage() != 1 ||
      !xfs::isRetractOrReset(host_.options.GetCurrentCommand()))
    return;
  TraceAlways(kTag, "## It is occured Unknown note");
  postToChecker(jobs::kUnknownNotes, [this, time = answer.sent, positions](const std::stop_token& stop) {
    unknownNotes_.fetch(time, positions, stop);
  });
  TraceAlways(kTag, "## Wait Unknown note Image!!");
  if (!checkerWorker_.waitForJobs(checkerWaits.forUnknownNotes)) stopChecker();
  TraceAlways(kTag, "## Complete Unknown note Image!!");
}

void Collector::postPictures(const Row& row, const Answer& answer, const NotePass& pass) {
  const bool deviceError = answer.response.result == kResultDeviceError, isEarlier = row.has(Row::kEarlierRejects);
  const auto facts = device_.get();
  const ImageOrder order{answer.sent, {facts.checkerBoard, facts.checkerVersion}};

  if (logs_.isSet(row.pictureBit | (deviceError && !isEarlier ? kNotePicturesAfterError : 0u))) {
    if (row.recognisedIn != 0 && noteImages_.recognises())
      fetchAndRecognise(order, row.recognisedIn);
    else
      postToChecker(jobs::kNoteImages,
                    [this, order](const std::stop_token& stop) { noteImages_.fetchAll(order, nullptr, stop); });
  }

  if (!isEarlier) rejected_ = pass.rejected;
  if (deviceError || rejected_.empty() || !logs_.isSet(row.rejectBits)) return;
  TraceAlways(jobs::kRejectImages.tag, "## It is occured reject note");
  postToChecker(jobs::kRejectImages, [this, order, positions = rejected_](const std::stop_token& stop) {
    noteImages_.fetchRejected(order, positions, stop);
  });
}

// An empty list replaces that of an earlier command, which would pass for this one's.
void Collector::fetchAndRecognise(const ImageOrder& order, int category) {
  constexpr std::string_view kName = "NoteSerialNumList";
  const auto tag = jobs::kNoteImages.tag;
  struct Texts {
    std::mutex mutex;
    std::string list;  // a comma behind each
  };
  const auto texts = std::make_shared<Texts>();  // the job may outlive this wait
  postToChecker(jobs::kNoteImages, [this, order, texts](const std::stop_token& stop) {
    const auto add = [&](const std::string& text) {
      const std::lock_guard lock(texts->mutex);
      texts->list += text + ',';
    };
    noteImages_.fetchAll(order, add, stop);
    TraceNormal(jobs::kNoteImages.tag, "------------SET EVENT------------");
  });
  TraceAlways(tag, "The sp is waiting to execute the A2ia Recognition.");
  if (checkerWorker_.waitForJobs(milliseconds(host_.options.GetTimeoutForA2iARecog())))
    TraceAlways(tag, ">>>>>> A2iA Recognition Completed <<<<<<");
  const std::lock_guard lock(texts->mutex);
  if (host_.options.GetReportExtraInfo() != 0 &&
      (!texts->list.empty() || host_.extraValues.of(category).contains(kName)))
    host_.extraValues.publish(category, kName, texts->list);
}

void Collector::postToChecker(const JobTexts& texts, Worker::Job job) {
  checkerWorker_.post([this, &texts, job = std::move(job)](const std::stop_token& stop) {
    checkerJob_ = &texts;
    const JobTrace trace(texts);
    job(stop);
  });
}

void Collector::stopChecker() {
  if (checkerWorker_.stopJobs(milliseconds(host_.options.GetTerminateThreadTimeOut()))) return;
  checker_.disownImages();
  if (const auto* job = checkerJob_.load()) TraceError(job->tag, job->kill);
}

void Collector::fetchSerialImages(const PassedNotes& passed, bool forIniFile, SerialImages::Progress progress) {
  serialWorker_.post([this, passed, forIniFile, progress = std::move(progress)](const std::stop_token& stop) {
    serialImages_.ReadSerialImages(passed, forIniFile, progress, stop);
  });
}

bool Collector::awaitSerialImages(milliseconds limit) {
  serialImagesOverdue_ = !serialWorker_.waitForJobs(limit);
  return !serialImagesOverdue_;
}

void Collector::finishSerialImages() {
  const milliseconds limit(std::exchange(serialImagesOverdue_, false) ? 0 : host_.options.GetTimeout4SerialImage());
  if (serialWorker_.waitForJobs(limit)) return;
  TraceError(jobs::kSerialImages.tag, "Pictures of serial numbers are still being read: the rest is given up");
  serialWorker_.stopJobs(milliseconds(0));  // stopped, that job saves nothing more
}

void Collector::finishUnitLog() {
  if (!std::exchange(unitLogPosted_, false)) return;
  TraceNormal(jobs::kUnitLog.tag, "## Stop Vorn Log for next transaction and command ##");
  if (unitLogWorker_.waitForJobs(milliseconds(host_.options.GetTerminateVornLogThreadTimeOut()))) return;
  TraceError(jobs::kUnitLog.tag, jobs::kUnitLog.kill);
  unitLogWorker_.stopJobs(kNoLimit);  // an exchange ends by its own time-out
}

void Collector::stop() {
  finishUnitLog();
  stopChecker();
  finishSerialImages();
  checkerWorker_.endJobs();
  serialWorker_.endJobs();
}
