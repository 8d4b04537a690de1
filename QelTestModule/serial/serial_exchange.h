// What one exchange on a serial line needs next, decided from what the device sends and how long it is silent:
//
//   host    frame         ENQ           ACK
//   device          ACK         reply
//
// Frame and ENQ are each sent up to three times while the device says nothing at all; any byte of it starts the wait
// anew. A reply ends where its length says. Its end and check byte are the client's to judge. Some devices send it with
// the ACK, or without one; they need no ENQ.
//
// Replies name no command, but come in the order of the enquiries, and each ACK in that of the frames. So what may
// still come for an earlier command is kept in mind, acknowledged and dropped. Where nobody can tell, a reply counts
// once a whole time-out has shown that no other follows.
//
// A frame that pays notes out goes out once: without an ACK the device may have paid, or never got the frame. It is
// only asked, in case the ACK is late. One that is known to send no ACKs isn't even asked, since behind an ENQ its
// answer may tell only what the sensors see; it has all three time-outs to pay. Where nobody can tell whose an answer
// is, the payout ends as timed out. Only three troubles in a row, mostly with a device that is late by more than a
// time-out, can still give it that to another command.
//
// No port, lock or clock: the owner does each step in turn, tells what came of it, and waits while `isWaiting`.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "QelTestModule/serial/qel_serial.h"
#include "platform/serial_frame.h"

struct SerialStep {
  enum class Do {
    SendFrame,
    SendFrameAgain,
    SendEnq,
    SendAck,
    TakeReply,  // `bytes`; the exchange is over
    Fail,       // with `error`; the exchange is over
    Trace,      // `bytes`, as `text`
    Tell,       // `text`
  };
  Do what;
  std::vector<Byte> bytes = {};
  std::string_view text = {};
  QelSerialError error = {};
};

class SerialExchange {
 public:
  struct Link {
    Byte stx = kStx, enq = kEnq, ack = kAck;
    bool knowsDle = false;  // a frame that begins with it is traced and passed over
    bool unframed = false;  // each burst is a reply, at any time
    bool noisyAck = false;  // what follows an ACK in its burst means nothing
  };
  using Steps = std::vector<SerialStep>;

  Steps begin(bool paysOut);
  Steps hear(const Link& link, std::span<const Byte> burst);
  Steps hearNothing();            // for a whole time-out
  void stir() { silences_ = 0; }  // bytes arrive; `hear` gets them when the burst has ended
  void breakOff() { end(); }      // a frame or ENQ couldn't be written

  bool isWaiting() const { return awaited_ != Awaited::Nothing; }

 private:
  enum class Awaited { Nothing, Ack, Reply };

  bool take(const Link& link, Steps& steps);
  void takeFrame(std::vector<Byte> frame, bool isBeforeAck, Steps& steps);
  bool isLate(bool isRepeat) const;
  void enquire(Steps& steps);
  void succeed(Steps& steps);
  void fail(QelSerialError error, Steps& steps);
  void refuse(Steps& steps);
  void settle();
  void end();

  Awaited awaited_ = Awaited::Nothing;
  std::vector<Byte> incoming_;   // not understood yet: a frame whose end is on its way
  std::vector<Byte> lastFrame_;  // of the device. If its ACK was lost, it comes again
  int silences_ = 0;             // time-outs since the last byte
  bool skipsAcks_ = false;       // the device has last answered without one

  // What may still come for earlier exchanges, or at first for another program's.
  bool owesAck_ = false, owesReply_ = true;

  // Of the present exchange.
  bool paysOut_ = false;
  int frames_ = 0;  // that no ACK has followed
  int enquiries_ = 0;
  bool isAcknowledged_ = false;  // surely: the ACK can't be that of an earlier frame
  bool isDoubtful_ = false;      // `lastFrame_` came, but may be an earlier one's
  bool hasDropped_ = false;      // such a one, which comes again before the ACK of each copy of the frame
};
