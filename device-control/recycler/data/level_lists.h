// Notes by the level that the bill checker gave them. Operations book; queries come on other threads and get copies.
#pragma once

#include <array>
#include <mutex>
#include <vector>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/bill_recycler.h"

// For each level its notes, in the order in which they came. A `Note` has a `noteId`. Any level but 3 and 4 means 2.
template <class Note>
class ByLevel {
 public:
  static constexpr std::size_t kRoom = 300;  // of each level

  bool add(int level, const Note& note) {  // false: that level is full
    auto& notes = notes_[placeOf(level)];
    if (notes.size() == kRoom) return false;
    notes.push_back(note);
    return true;
  }
  const std::vector<Note>& of(int level) const { return notes_[placeOf(level)]; }
  const Note* at(int level, std::size_t index) const { return index < of(level).size() ? &of(level)[index] : nullptr; }

  // Those of these levels that have notes, each summed by note ID.
  std::vector<LevelNotes> summed(std::initializer_list<NoteLevel> levels) const {
    std::vector<LevelNotes> sums;
    for (const auto level : levels) {
      if (of(level).empty()) continue;
      auto& sum = sums.emplace_back();
      sum.level = level;
      for (const auto& note : of(level)) sum.notes.add(note.noteId, 1, level);
    }
    return sums;
  }

 private:
  static std::size_t placeOf(int level) { return level == kSuspect ? 1 : level == kGenuine ? 2 : 0; }

  std::array<std::vector<Note>, 3> notes_;
};

class LevelLists {
 public:
  struct Note {
    int noteId;
    int position;  // in its command, from 1: the bill checker knows its signature by that
  };
  struct Lists {
    ByLevel<Note> lastOperation;
    bool p6Event = false;    // it has found counterfeit or suspect notes
    NOTENUMBERLIST doubted;  // such notes of the whole transaction
  };

  explicit LevelLists(const CQelVornProperty& options) : options_(options) {}

  void beginOperation();
  void beginTransaction();
  // Nothing is booked outside P6 mode, nor for a dispense that clears its own notes away.
  void AddLevelNoteCount(NoteLevel level, const Note& note);
  void setP6Event(bool found);

  bool hasP6Event() const;
  Lists copy() const;
  void restore(const Lists& lists);  // the notes that were booked since will pass again

 private:
  const CQelVornProperty& options_;
  mutable std::mutex mutex_;
  Lists lists_;
};
