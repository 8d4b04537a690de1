// What the bank's programs read after an operation: SNRInfo.ini, the FSN file, the daily record, the item information
// and the extra values. All are made anew from the notes of one command.
#pragma once

#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/data/host.h"
#include "device-control/recycler/data/operation_state.h"
#include "device-control/recycler/serials/serial_ini.h"

// What only the sender of a command knows.
struct RecordWishes {
  bool any = true;
  bool textFiles = true;  // INI file and daily record
  bool fsn = true;
};

// When the INI file is emptied; the numbers are those of IBillRecycler::ResetSerialInfoFile.
enum class SerialReset {
  Always = 0,
  BeforeRetract = 1,  // not while a failed operation clears its own notes away
  BeforeStore = 2,    // only when a store writes the file
};

class SerialRecords {
 public:
  SerialRecords(Host& host, const DeviceFacts& device, OperationState& state);  // empties the INI file

  void write(const PassedNotes& passed, const NoteTypes& types, const RecordWishes& wishes);
  void ResetSerialInfoFile(SerialReset kind);  // one that is there tells no notes afterwards

  // Notes from the slot lie in the escrow, and the last one goes on first. When it is known how many have arrived in
  // the units, the records are made again, of those.
  void replayRetract(const PassedNotes& fromSlot, std::size_t arrived, const NoteTypes& types);

  // The last `write` has begun an FSN file, and its command has failed after all: the file goes. One that was appended
  // to holds other transactions, and stays.
  void withdrawFsnFile();
  void keepFsnFile() { begunFsnFile_ = false; }
  CQelFsnWrapper& fsn() { return fsn_; }

 private:
  SerialReport beginReport(LocalTime time, int command) const;
  bool hasIniFile() const;
  void writeFsnFile(const SerialReport& report, Passage passage);
  void writeIniFile(const SerialReport& report) const;
  void appendDailyRecord(const SerialReport& report) const;
  void setItems(const SerialReport& report);
  void publish(const SerialReport& report) const;

  const CQelVornProperty& options_;
  ExtraValues& extraValues_;
  const DeviceFacts& device_;
  OperationState& state_;
  const IniFormat format_;
  const std::string_view tag_;
  const std::filesystem::path iniFile_;  // empty: none is kept

  CQelFsnWrapper fsn_;
  // The file of this operation's notes; szFsnFilePath while none is due; empty when it is held back or has failed.
  std::filesystem::path fsnFile_;
  bool begunFsnFile_ = false;
};
