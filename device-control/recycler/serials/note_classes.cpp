#include "device-control/recycler/serials/note_classes.h"

#include "device-control/recycler/rules/note_types.h"
#include "platform/text.h"

namespace {

constexpr Byte kAlsoGenuine = 0x20;  // a level byte
constexpr int kUnknownRelease = 9999;

constexpr NoteClass kGood{kGenuine, false, 0, 80}, kWorn{kGenuine, false, 1, 50}, kForged{kCounterfeit, true, 3, 0};

// By the reason byte of a record. Without a class of the second format, the level byte decides it.
struct ReasonRow {
  NoteLevel first;
  std::optional<NoteClass> second;
};
constexpr ReasonRow kReasons[] = {
    {kGenuine, kGood},                                // good
    {kCounterfeit, std::nullopt},                     // refused
    {kCounterfeit, kForged},                          // counterfeit
    {kCounterfeit, NoteClass{kSuspect, true, 2, 0}},  // suspect
    {kSuspect, kGood},                                // kept for its serial number
};

NoteClass refusedClassOf(const NoteRecord& record) {
  if (isUnreadable(record)) return kForged;
  switch (record.level) {
    case kSuspect: return {kSuspect, true, 2, 50};
    case kGenuine:
    case kAlsoGenuine: return {kGenuine, true, kGood.usLevel, kGood.usQuality};
    case NoteRecord::kUnfit: return {kGenuine, true, kWorn.usLevel, kWorn.usQuality};
    default: return kForged;
  }
}

struct ErrorRow {
  Byte rejectCode;
  std::array<int, 3> words;
};
constexpr ErrorRow kErrors[] = {
    {0xA0, {3, 0, 0}},  {0xA1, {10, 0, 0}}, {0xA2, {5, 0, 0}},  {0xA3, {3, 10, 0}}, {0xA4, {3, 5, 0}},
    {0xA5, {5, 10, 0}}, {0xA6, {3, 5, 10}}, {0xA7, {3, 0, 0}},  {0xA8, {10, 0, 0}}, {0xA9, {5, 0, 0}},
    {0xAE, {11, 0, 0}}, {0xE0, {11, 0, 0}}, {0xE1, {11, 0, 0}}, {0xE2, {11, 0, 0}}, {0xE3, {11, 0, 0}},
};

const ErrorRow* errorOf(Byte rejectCode) {
  const auto* row = std::ranges::find(kErrors, rejectCode, &ErrorRow::rejectCode);
  return row == std::end(kErrors) ? nullptr : row;
}

}  // namespace

std::optional<NoteClass> classOf(const NoteRecord& record, IniFormat format) {
  const auto* row = record.reason() < std::size(kReasons) ? &kReasons[record.reason()] : nullptr;
  if (format == IniFormat::First) return row ? std::optional(NoteClass{row->first}) : std::nullopt;
  if (!row || !row->second) return refusedClassOf(record);
  return isAccepted(record) && !isFit(record) ? kWorn : row->second;
}

bool isUnreadable(const NoteRecord& record) { return record.code[1] == 0xFF && record.code[2] == 0xFF; }

bool isAccepted(const NoteRecord& record) {
  return record.reason() == NoteRecord::kGood || record.reason() == NoteRecord::kBySerialNumber;
}

bool isFit(const NoteRecord& record) { return isAccepted(record) && record.level != NoteRecord::kUnfit; }

int fsnFlagOf(const NoteRecord& record) {
  if (classOf(record, IniFormat::Second)->level != kGenuine) return 0;
  return record.level == NoteRecord::kUnfit ? 2 : 1;
}

int releaseYearOf(const NoteCode& code) {
  constexpr int kYears[] = {kUnknownRelease, 1999, 2005, 2015};  // by series
  return code[1] < std::size(kYears) ? kYears[code[1]] : kUnknownRelease;
}

std::array<int, 3> errorWordsOf(Byte rejectCode) {
  const auto* row = errorOf(rejectCode);
  return row ? row->words : std::array{1, 2, 0};
}

std::string GetReasonTime(Byte rejectCode) {
  const auto* row = errorOf(rejectCode);
  return row ? formatted("%02d%02d%02d", row->words[0], row->words[1], row->words[2]) : "120000";
}

std::string recordedSerialOf(const PassedNote& note, IniFormat format) {
  return format == IniFormat::Second && isUnreadable(note.record) ? "" : note.serialNumber;
}

std::vector<ListedNote> listNotes(const PassedNotes& passed, const Walk& walk, const NoteTypes& types,
                                  IniFormat format) {
  std::vector<ListedNote> listed;
  for (std::size_t step = 0; step < walk.count; ++step) {
    const auto place = walk.backwards ? walk.first - step : walk.first + step;  // below 0 it wraps beyond the end
    if (place >= passed.notes.size() || passed.notes[place].record.code == NoteCode()) break;
    const auto& note = passed.notes[place];
    const auto& code = note.record.code;
    const auto judged = classOf(note.record, format);
    const bool known = note.noteId != 0;
    if (!judged || (!known && !isUnreadable(note.record))) continue;
    listed.push_back({.passed = &note,
                      .place = place,
                      .judged = *judged,
                      .serialNumber = recordedSerialOf(note, format),
                      .value = known ? noteValueOf(types, note.noteId) : 0,
                      .release = known ? GetNoteReleaseByCode(types, code) : kUnknownRelease,
                      .currency = known ? printable(currencyOfNation(types, code[0]).view()) : "UNK"});
  }
  return listed;
}
