// Whose answer is this? For devices that put no number on their answers, and only give them in the order of the
// commands: one that comes late would pass for the answer to the next command, that one's for the one after, and so on.
//
// The ledger has no input, output or clock. It is told what was sent and heard, and when, and says what to do:
//
//   before a command   drop what comes until `clearAt` has passed and the pipe is empty, and tell `dropped`
//   once it went out   tell `sent`, also when the bus reports a failure: the device may have taken it
//   for each answer    `heard` says whether it is the command's own
//
// Another answer may still come beside the right one. So an answer counts only when no other has followed it for a
// while, and before a grave command, such as a download, there is a wait, too. Their lengths are those of `Waits`:
//
//   it is       why it may come                                     behind an answer           before a grave command
//   stray       nobody asked for it                                 glance; none in a series
//   inherited   the first answer was for an earlier program         inherited to late          late to silence
//   late        a command was given up, or its answer was cut       late                       silence to longest
//   a copy      a late one may come twice                           late; if the command is    late
//                                                                   grave, silence to longest
//
// Where it says "to", a device that is slow with its answers gets longer. Answers that tell their codes aren't
// inherited.
//
// It needs a right answer to follow a late one within `Waits::late`. If it takes longer, nobody can tell the two apart.
// It is also wrong when two commands in a row are given up, and the first one's answer comes twice.
#pragma once

#include <chrono>
#include <optional>
#include <vector>

#include "platform/bytes.h"

class AnswerLedger {
 public:
  using Time = std::chrono::steady_clock::time_point;
  using milliseconds = std::chrono::milliseconds;

  struct Waits {
    milliseconds glance{5};        // an empty pipe stays so for this time
    milliseconds series{50};       // a command that follows an answer so soon belongs to a quick series
    milliseconds inherited{200};   // from an inherited answer to the right one
    milliseconds late{1'000};      // from a late answer to the right one
    milliseconds silence{10'000};  // a device that has answered and then keeps silent so long owes nothing
    milliseconds longest{20'000};  // nor does a slow one; no client waits longer for its command to go out
  };

  struct Command {
    Byte code = 0;
    // A download: it may take long, and another answer in place of its own would hide a refusal. So no silence shows
    // that an answer is its own while one is owed that would look like it.
    bool isGrave = false;
  };

  struct Verdict {
    enum What { DropIt, Yours, WaitUntil /* yours, unless a later one comes by then */ } what;
    Time until = {};  // with `DropIt`: the same for the one before, which is still kept
  };

  // `namesCode`: each answer tells the code of its command.
  AnswerLedger(bool namesCode, const Waits& limits) : namesCode_(namesCode), waits_(limits) {}

  void opened();  // from now on answers may be inherited
  // A stray answer may also lie ready before a command, which therefore has a `glance` at the pipe before it goes out.
  // In a quick series, where answers tell their codes, it is enough to drop what lies ready: an answer that came twice.
  bool isSeries(Time now) const {
    return namesCode_ && decidedAt_ && now >= *decidedAt_ && now < *decidedAt_ + waits_.series;
  }
  Time clearAt(const Command& next) const;
  void dropped(Byte code, Time now) { tickOff(code, now); }
  void sent(const Command& command, Time now);
  // `code`: as the answer tells it; a sealed one doesn't. `isCopy`: it says the same as one before it, which may have
  // come twice.
  Verdict heard(std::optional<Byte> code, Time now, bool isCopy = false);
  // The answer that `heard` took for the present command's own was cut. It may come late, whole.
  void brokeOff(Time now);
  // A command before the present one surely waits for an answer that would look like it.
  bool owesEarlier() const;

 private:
  struct Owed {
    Byte code;
    Time since;
    bool isSure;  // else a later command was answered, and this one's answer is probably lost
  };
  // Which commands still wait for an inherited answer: each until one is answered, a grave one until one has waited.
  enum class Heirs { All, Grave, None };

  bool owesAlike(const Command& command) const;
  milliseconds silence() const;
  milliseconds waitBehindAnswer(bool mayBeLate) const;
  void tickOff(Byte code, Time now);

  const bool namesCode_;
  const Waits waits_;
  Command present_;
  std::vector<Owed> owed_;         // answers that haven't been seen, the oldest first
  milliseconds slowest_{};         // that an answer took
  std::optional<Time> heard_;      // the last answer, unless a command has followed it
  std::optional<Time> decidedAt_;  // whether that one is the present command's own
  bool inSeries_ = false;          // the present command
  bool hasLateOne_ = false;        // a late answer came during this command
  bool hasCopy_ = false;           // perhaps twice: then each that follows may still be late
  Heirs heirs_ = Heirs::All;
};
