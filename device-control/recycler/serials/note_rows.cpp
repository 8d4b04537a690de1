#include "device-control/recycler/serials/note_rows.h"

#include "device-control/recycler/serials/note_classes.h"
#include "device-control/support/vorn_trace.h"

NoteRows::NoteRows(const CQelVornProperty& options) : options_(options) {
  database_.OpenDB(options.IsUseSnMdb(), options.GetMdbFilePath());
}

void NoteRows::removeOld() {
  if (options_.IsUseSnMdb()) database_.DeleteCashinfo(options_.GetSerialNumberDaysToLeft());
}

void NoteRows::SetTransInfo(const TransactionInfo& transaction) {
  const std::lock_guard lock(mutex_);
  if (options_.IsUseSnMdb()) transaction_ = transaction;
}

void NoteRows::SaveCashinfo(const PassedNotes& passed) {
  std::unique_lock lock(mutex_);
  const auto [journalNo, accountNo] = transaction_;
  lock.unlock();
  if (journalNo.empty() && accountNo.empty()) return;

  const auto format = iniFormatOf(options_.GetEnableSerial4INIFile());
  std::vector<CashInfoNote> notes;
  for (const auto& note : passed.notes) {
    if (note.record.code == NoteCode()) break;
    const auto judged = classOf(note.record, format);
    const bool isRecorded = judged && (note.noteId != 0 || isUnreadable(note.record));
    notes.push_back({.serialNo = recordedSerialOf(note, format),
                     .imageFileName = note.serialImage,
                     .valid = isRecorded && judged->level == kGenuine,
                     .denomination = static_cast<std::uint16_t>(note.noteId)});
  }
  if (notes.empty() ||
      database_.InsertCashinfo(rowOf(passed.passage).rowKind, passed.time, journalNo, accountNo, notes))
    return;
  TraceError("CMarsk::SaveCashinfo", "Could not write %d rows into %s", notes.size(),
             options_.GetMdbFilePath().string());
}
