// Every note leaves its serial number: the step that follows each command which has moved notes, and the one class of
// this room that commands and operations call. docs/serial-numbers.md tells which setting gives which file.
//
//   serials.step(serials.passedNotes(Passage::Store, answer, amount));
//
// Nothing here changes the result of a command: what can't be read or written leaves an error line. Callers hold the
// operation gate, except for `rows()`.
#pragma once

#include <future>

#include "device-control/recycler/checker/collector.h"
#include "device-control/recycler/link/context.h"
#include "device-control/recycler/serials/note_rows.h"
#include "device-control/recycler/serials/serial_records.h"
#include "platform/worker.h"

class SerialNumbers final : private CommandWatcher {
 public:
  SerialNumbers(const Context& context, Collector& collector);

  void removeOldData();  // rows and FSN data
  void finishJobs();     // waits for them as long as the settings allow, and stops what still runs then

  PassedNotes passedNotes(Passage passage, const Answer& answer, std::int64_t amount) const;  // one that has arrived
  void step(PassedNotes passed, const RecordWishes& wishes = {});

  void ResetSerialInfoFile(SerialReset kind);
  void SetContinuation(bool cashInActive) { records_.fsn().SetContinuation(cashInActive); }
  void withdrawFsnFile() { records_.withdrawFsnFile(); }
  void ReportRejectedNoteValues(const PhysicalUnits& before);  // at the end of a reject or retract

  NoteRows& rows() { return rows_; }

 private:
  using Numbers = std::vector<std::string>;  // one for each record of the device's list
  struct Pictures;
  struct FromSlot {
    PassedNotes passed;
    PhysicalUnits units;  // while those notes lay in the escrow
  };

  void before(const CommandRow& row) override;
  std::future<Numbers> askForNumbers(const PassedNotes& passed);
  Numbers readNumbers(const PassedNotes& passed);
  bool wantsPictures(const PassedNotes& passed) const;
  std::shared_ptr<Pictures> askForPictures(const PassedNotes& passed, bool forIniFile);
  bool recordsNamePictures() const;
  void makeRecords(PassedNotes passed, std::future<Numbers> asked, Pictures& pictures, const RecordWishes& wishes);
  std::chrono::milliseconds patience() const;
  NoteTypes noteTypes() const { return units_.record().access()->noteTypes; }

  Host& host_;
  const DeviceFacts& device_;
  CashUnits& units_;
  CommandRunner& runner_;
  Collector& collector_;
  const bool checkerFitted_;
  SerialRecords records_;
  NoteRows rows_;
  std::optional<FromSlot> fromSlot_;  // of the reject or retract that is running
  // The device knows only the notes of its last command, so these jobs end before the next one moves any. They own
  // copies and take neither the gate nor the record's lock. Last: they use the other members.
  Worker worker_;
};
