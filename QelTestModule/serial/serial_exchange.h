// What one exchange on a serial line needs next, decided from what the device sends and how long it is silent:
//
//   host    frame         ENQ           ACK
//   device          ACK         reply
//
// Frame and ENQ are each sent up to three times while the device says nothing at all; any byte of it starts the wait
// anew. A reply ends where its length says. Its end and check byte are the client's to judge.
//
// Replies name no command. So what may still come for an earlier one is kept in mind, acknowledged and dropped. A frame
// that pays notes out goes out once: behind a lost ACK the device may have paid already. It is only asked for the
// answer, and that counts when it can be no other's.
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

  void take(const Link& link, Steps& steps);
  void takeAck(const Link& link, Steps& steps);
  void takeFrame(std::vector<Byte> frame, Steps& steps);
  bool isLate(std::span<const Byte> frame);
  bool isUnclear() const;
  void enquire(Steps& steps);
  void fail(QelSerialError error, Steps& steps);
  void refuse(Steps& steps);
  void end();

  Awaited awaited_ = Awaited::Nothing;
  std::vector<Byte> incoming_;     // not understood yet: a frame whose end is on its way
  std::vector<Byte> lastFrame_;    // of the device. If its ACK was lost, it comes again
  int owed_ = 0;                   // enquiries of earlier exchanges whose replies may still come
  bool wasOwedBeforeAck_ = false;  // in this burst

  // Of the present exchange, or the last.
  bool paysOut_ = false;
  bool isAcknowledged_ = true;   // the frame, or its exchange has ended with something else that the device said
  bool wasAcknowledged_ = true;  // the one before
  bool isSmooth_ = false;        // nothing was lost, late or repeated
  bool wasSmooth_ = false;       // the one before: no other answer is due
  bool hasDropped_ = false, hasDroppedARepeat_ = false;
  int written_ = 0;   // how often the frame was
  int asked_ = 0;     // enquiries that no reply has followed
  int silences_ = 0;  // time-outs since the last byte
};
