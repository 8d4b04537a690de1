// Faults that a test or an operator switches on, and when they strike.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class FaultKind {
  // Of a control request; `mi` names its class.
  RefuseControl,  // as if the device were gone
  FailControl,    // stall
  EmptyControl,   // an answer without a byte
  ShortControl,   // one byte is missing
  WrongEcho,
  DriverError,
  Uncollected,  // the device holds an answer that nobody fetched
  Busy,         // the question for the last answer gets "busy"
  Disown,       // the same one is told that the last command never came. At the cable anybody can say so

  // Of a command frame.
  PartialWrite,  // `argument` bytes are taken, the frame is lost
  FailedWrite,   // taken whole, but the acknowledgement is lost: nothing seems taken
  LostWrite,     // the device leaves for `argument` ms, the frame is lost

  // Of a command.
  Refuse,    // not run: status and six characters stand in `text`
  Slow,      // the answer comes `argument` ms later
  BreakOff,  // half of it comes, and the whole one `argument` ms later
  Leave,     // runs, but the device leaves the bus for `argument` ms before its answer
  Restart,   // the same, and the device forgets the command

  // Of an answer, each time it is given.
  Silent,         // not given; the next question for it brings it
  CutAnswer,      // ends after `argument` bytes
  CountTooLarge,  // announces more than comes
  FlipBit,        // bit `argument` of the data
  RawAnswer,      // the bytes of `text`, in hex digits, come in its place
  CountsBehind,   // 17 more bytes follow the data, and the length of the data counts them
  OldAnswerFirst,
  ForeignAnswerFirst,  // a long one, of another command
  AnswerTwice,
  AnswerAnew,  // it comes once more as soon as it is read
  // Behind a secure channel: what somebody at the cable can do, who has no key.
  InTheClear,     // it comes unsealed, and says the status in `text`
  StatusOver,     // sealed as it is, but the head around it says the status in `text`
  Replay,         // in its place comes the sealed answer of `argument` answers before, as if it were this one
  NoEmptyPacket,  // fills its last packet, and no empty one says that it has ended
  LeaveAfter,     // the device leaves for `argument` ms once the answer is read

  Babble,    // a read is filled with zeros, and the answer that lies ready stays
  Hesitate,  // a read in the midst of an answer ends without a byte, and so do those of the next `argument` ms
  StayAway,  // after its next restart the device doesn't come back by itself
};

struct Fault {
  static constexpr int kAlways = -1, kAny = -1;

  FaultKind kind;
  int argument = 0;  // for times away 0 means: until it is told to return
  int times = 1;
  int mi = kAny;
  std::string text = {};
};

class Faults {
 public:
  void add(Fault fault) { faults_.push_back(std::move(fault)); }
  void clear() { faults_.clear(); }
  // The fault that strikes now; it is used up once more.
  std::optional<Fault> take(FaultKind kind, int mi);

 private:
  std::vector<Fault> faults_;
};

// "cut-answer 30 times=2 mi=7": a word, its argument, how often (or "always"), and for which command. "refuse" has
// its text in place of the argument: "refuse NUS3123".
std::optional<Fault> faultFrom(std::string_view line);

int miFrom(std::string_view text);  // "7" or "0xC1"
