// Collects what the devices have to tell after a command: logs and pictures, as dwEPLog asks for them. It owns all of
// this room, and is the one class of it that commands call. docs/pictures-and-logs.md tells bits, folders and formats.
//
// Most commands need no call: the runner tells of them. One that moves notes calls `collect` once its answer has
// arrived and its serial numbers are asked for.
//
// Nothing here changes the result of a command. Jobs own copies, and take neither the gate nor the record's lock.
// Callers hold the gate.
#pragma once

#include <atomic>

#include "device-control/recycler/checker/checker_worker.h"
#include "device-control/recycler/checker/device_logs.h"
#include "device-control/recycler/checker/job_texts.h"
#include "device-control/recycler/checker/note_images.h"
#include "device-control/recycler/checker/serial_images.h"
#include "device-control/recycler/checker/signatures.h"
#include "device-control/recycler/checker/unknown_note_images.h"
#include "device-control/recycler/link/context.h"

class Collector final : private CommandWatcher {
 public:
  Collector(const Context& context, CQelDevCommWrapper& link);

  // `pass`: the notes that the bill checker has seen; null when no picture is to be made of them.
  void collect(const CommandRow& row, const Answer& answer, const NotePass* pass);
  void collectOddAccount(const CommandRow& row, const Answer& answer);  // one that has rejected notes
  void afterFailedDownload(std::string_view device, const LogCause& cause) { logs_.afterFailedDownload(device, cause); }

  // The next command that moves notes waits for them too, as long as dwTimeout4SerialImage allows.
  void fetchSerialImages(const PassedNotes& passed, bool forIniFile, SerialImages::Progress progress);
  bool awaitSerialImages(std::chrono::milliseconds limit);

  void finishUnitLog();  // waits for it: it tells of a command that is over, and the next would push that out
  void stop();           // the same, and no job talks to the bill checker any more

  BillChecker& checker() { return checker_; }
  Retention& files() { return files_; }
  Signatures& signatures() { return signatures_; }
  UnknownNoteImages& unknownNotes() { return unknownNotes_; }

 private:
  struct Row;
  static const Row* rowOf(const CommandRow& command);

  void before(const CommandRow& command) override;
  void after(const CommandRow& command, const Answer& answer) override;
  bool wantsLogs(const Row& row, const Answer& answer) const;
  void postUnitLog(const CommandRow& command, const Answer& answer, bool wantsTraceLog);
  void fetchUnknownNotes(const Answer& answer, const std::vector<int>& positions);
  void postPictures(const Row& row, const Answer& answer, const NotePass& pass);
  void fetchAndRecognise(const ImageOrder& order, int category);
  void postToChecker(const JobTexts& texts, Worker::Job job);
  void stopChecker();
  void finishSerialImages();

  Host& host_;
  const DeviceFacts& device_;
  CommandRunner& runner_;
  CQelDevCommWrapper& link_;

  Retention files_;
  BillChecker checker_;
  DeviceLogs logs_;
  NoteImages noteImages_;
  UnknownNoteImages unknownNotes_;
  Signatures signatures_;
  SerialImages serialImages_;

  bool unitLogPosted_ = false;
  bool serialImagesOverdue_ = false;              // they have had their time: nobody waits for them again
  std::vector<int> rejected_;                     // positions, of the last command whose notes were read
  std::atomic<const JobTexts*> checkerJob_ = {};  // that began last

  // Last: their jobs use all the others.
  Worker unitLogWorker_;
  CheckerWorker checkerWorker_, serialWorker_;
};
