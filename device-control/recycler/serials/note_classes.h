// What the records say about a note, by what the bill checker has said of it. All is pure.
#pragma once

#include <array>
#include <optional>

#include "device-control/recycler/data/passed_notes.h"

// The format of the INI file also decides the levels of item information, daily record, extra values and rows. The
// two don't agree, and banks' programs rely on each.
enum class IniFormat { First, Second };
constexpr IniFormat iniFormatOf(std::uint32_t dwEnableSerial4INIFile) {
  return dwEnableSerial4INIFile == 2 ? IniFormat::Second : IniFormat::First;
}

struct NoteClass {
  NoteLevel level;
  // Only of the second format.
  bool refused = false;
  int usLevel = 0, usQuality = 0;
};
std::optional<NoteClass> classOf(const NoteRecord& record, IniFormat format);  // nothing: it isn't recorded

bool isUnreadable(const NoteRecord& record);  // no database knows it
bool isAccepted(const NoteRecord& record);
bool isFit(const NoteRecord& record);     // accepted, and good enough to be paid out again
int fsnFlagOf(const NoteRecord& record);  // 0 not genuine, 1 genuine, 2 genuine but unfit
int releaseYearOf(const NoteCode& code);  // 9999: unknown
std::array<int, 3> errorWordsOf(Byte rejectCode);
std::string GetReasonTime(Byte rejectCode);  // the same as six digits

// The second format keeps no number of a note that nobody knows.
std::string recordedSerialOf(const PassedNote& note, IniFormat format);

// A note that the records name.
struct ListedNote {
  const PassedNote* passed;
  std::size_t place;  // in its command, from 0
  NoteClass judged;
  std::string serialNumber;
  std::int64_t value;
  int release;
  std::string currency;
};
// The notes at `count` places from `first` on, up or down; an empty place ends the walk. They point into `passed`.
struct Walk {
  std::size_t first = 0, count = OperationReply::kNotes;
  bool backwards = false;
};
std::vector<ListedNote> listNotes(const PassedNotes& passed, const Walk& walk, const NoteTypes& types,
                                  IniFormat format);
