#include "device-control/recycler/serials/serial_numbers.h"

#include <utility>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/checker/job_texts.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/serials/list_files.h"
#include "device-control/recycler/serials/rejected_values.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_GetNoteSerialNumber";
constexpr std::uint32_t kPicturesAfterError = 0x1, kListByWorker = 0x200;  // bits of dwNoteSerialImage

// What goes wrong with one kind of record costs neither the others nor the command.
template <class Write>
void carryOnAfter(Write write) try {
  write();
} catch (const std::exception& error) {
  TraceError(kTag, "Exception!! %s", error.what());
}

}  // namespace

// What the job has found so far. It may outlive the step that waits for it.
struct SerialNumbers::Pictures {
  std::mutex mutex;
  std::vector<PassedNote> notes;
};

SerialNumbers::SerialNumbers(const Context& context, Collector& collector)
    : host_(context.host),
      device_(context.facts),
      units_(context.units),
      runner_(context.runner),
      collector_(collector),
      checkerFitted_(collector.checker().isFitted()),
      records_(host_, device_, context.state),
      rows_(host_.options) {
  runner_.watch(*this);
}

void SerialNumbers::removeOldData() {
  if (clockMayHaveLeapt()) return;
  rows_.removeOld();
  if (host_.options.IsSaveFsnFile()) records_.fsn().DeleteFsnData(host_.options.GetFSNDaysToLeft());
}

void SerialNumbers::before(const CommandRow& row) {
  if (row.movesNotes) finishJobs();
}

void SerialNumbers::finishJobs() {
  if (worker_.waitForJobs(patience())) return;
  TraceError("CMarsk::SerialListThread", "Serial numbers are still being read after %d ms: the rest is given up",
             patience().count());
  worker_.stopJobs(kNoLimit);  // an exchange ends by its own time-out
}

std::chrono::milliseconds SerialNumbers::patience() const {
  return std::chrono::milliseconds(host_.options.GetTimeout4SerialImage());
}

PassedNotes SerialNumbers::passedNotes(Passage passage, const Answer& answer, std::int64_t amount) const {
  const auto reply = answer.reply();
  PassedNotes passed{.passage = passage,
                     .time = answer.sent,
                     .command = static_cast<int>(host_.options.GetCurrentCommand()),
                     .deviceError = answer.response.result == kResultDeviceError,
                     .action = reply.words().action,
                     .amount = amount};
  const auto types = noteTypes();
  for (std::size_t i = 0; i < OperationReply::kNotes; ++i) {
    const auto record = reply.note(i);
    if (record.code == NoteCode()) continue;
    passed.notes.resize(i);  // behind a gap each note still has its place
    passed.notes.push_back({record, noteIdOf(types, record.code)});
  }
  return passed;
}

void SerialNumbers::step(PassedNotes passed, const RecordWishes& wishes) try {
  const auto& row = rowOf(passed.passage);
  records_.keepFsnFile();
  if (!device_.get().readsSerialNumbers || !(host_.options.GetSerialNumber() & row.listBits)) return;
  if (passed.passage == Passage::FromSlot && !checkerFitted_) return;
  auto numbers = askForNumbers(passed);
  if (!wantsPictures(passed)) return;
  const bool forIniFile = row.hasRecords() && wishes.textFiles && host_.options.GetEnableSerial4INIFile() != 0;
  const auto pictures = askForPictures(passed, forIniFile);
  if (row.hasRecords()) makeRecords(std::move(passed), std::move(numbers), *pictures, wishes);
} catch (const std::exception& error) {
  TraceError(kTag, "Exception!! %s", error.what());  // the notes have moved: their command must go on
}

std::future<SerialNumbers::Numbers> SerialNumbers::askForNumbers(const PassedNotes& passed) {
  // Until their own list has come, and if it never does, that of the command before would pass for these notes'.
  if (!passed.notes.empty()) publishList(host_, {}, passed);
  const auto job = std::make_shared<std::packaged_task<Numbers()>>([this, passed] { return readNumbers(passed); });
  auto numbers = job->get_future();
  if (host_.options.GetNoteSerialImage() & kListByWorker)
    worker_.post([job](const std::stop_token&) {
      const JobTrace trace(jobs::kSerialList);
      (*job)();
    });
  else
    (*job)();
  return numbers;
}

SerialNumbers::Numbers SerialNumbers::readNumbers(const PassedNotes& passed) {
  constexpr std::size_t kListAt = 12;
  const auto answer = runner_.run(commands::kSerialNumbers, {});
  if (answer.code != 0 || answer.from(kListAt).size() < sizeof(U16)) return {};
  TraceDump(kTag, "# NoteSerialNumber:", answer.from(kListAt));
  const auto list = serialListOf(answer.from(kListAt));
  if (numberAt(answer.from(kListAt), 0, sizeof(U16)) == 0) return {};  // no note has passed
  carryOnAfter([&] {
    publishList(host_, list, passed);
    writeListFiles(host_.options, list, passed);
    collector_.files().noteSavedFile();
  });
  Numbers numbers;
  for (const auto& entry : list) numbers.push_back(entry.first);
  return numbers;
}

bool SerialNumbers::wantsPictures(const PassedNotes& passed) const {
  const auto bits = rowOf(passed.passage).pictureBit | (passed.deviceError ? kPicturesAfterError : 0);
  return checkerFitted_ && host_.options.GetNoteSerialImage() & bits;
}

std::shared_ptr<SerialNumbers::Pictures> SerialNumbers::askForPictures(const PassedNotes& passed, bool forIniFile) {
  const auto pictures = std::make_shared<Pictures>();
  pictures->notes = passed.notes;
  collector_.fetchSerialImages(passed, forIniFile, [pictures](std::size_t place, const PassedNote& note) {
    const std::lock_guard lock(pictures->mutex);
    pictures->notes[place] = note;
  });
  return pictures;
}

bool SerialNumbers::recordsNamePictures() const {
  const auto& options = host_.options;
  return options.GetEnableSerial4INIFile() != 0 || options.IsNeedDailyRecord() || options.IsSaveFsnFile() ||
         options.IsUseSnMdb();
}

void SerialNumbers::makeRecords(PassedNotes passed, std::future<Numbers> asked, Pictures& pictures,
                                const RecordWishes& wishes) {
  const Deadline deadline(patience());
  Numbers numbers;
  if (asked.wait_for(deadline.left()) == std::future_status::ready)
    numbers = asked.get();
  else
    TraceError(kTag, "No serial numbers after %d ms: the records are made without them", patience().count());
  if (recordsNamePictures()) {
    if (collector_.awaitSerialImages(deadline.left()))
      TraceAlways(kTag, ">>>>>> Completed %s Serial Image <<<<<<", rowOf(passed.passage).traceWord);
    else
      TraceError(kTag, "Pictures are still being read: the records name those that are there");
  }
  {
    const std::lock_guard lock(pictures.mutex);
    passed.notes = pictures.notes;
  }
  for (std::size_t i = 0; i < std::min(numbers.size(), passed.notes.size()); ++i)
    passed.notes[i].serialNumber = numbers[i];

  if (wishes.any) carryOnAfter([&] { records_.write(passed, noteTypes(), wishes); });
  carryOnAfter([&] { rows_.SaveCashinfo(passed); });
  if (wishes.any && passed.passage == Passage::FromSlot) fromSlot_ = {std::move(passed), units_.table()};
}

void SerialNumbers::ResetSerialInfoFile(SerialReset kind) {
  carryOnAfter([&] { records_.ResetSerialInfoFile(kind); });
}

void SerialNumbers::ReportRejectedNoteValues(const PhysicalUnits& before) {
  const auto now = units_.table();
  const auto fromSlot = std::exchange(fromSlot_, {}).value_or(FromSlot{{}, before});
  if (before.size() != now.size() || std::ranges::equal(bytesOf(before), bytesOf(now)))
    return ResetSerialInfoFile(SerialReset::BeforeRetract);
  const auto types = noteTypes();
  const auto gainedSince = [&](const PhysicalUnits& then) { return notesGained(*units_.record().access(), then); };
  // What the units had gained before came out of the escrow, and says nothing about the notes from the slot.
  const auto arrived = static_cast<std::size_t>(gainedSince(fromSlot.units).total());
  carryOnAfter([&] { records_.replayRetract(fromSlot.passed, arrived, types); });
  for (const auto& [name, notes] : countsByValue(gainedSince(before), types))
    host_.extraValues.publish(xfs::kCdmPresentStatus, name, std::to_string(notes));
}
