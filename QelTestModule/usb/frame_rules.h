// What the transport writes into the head of a command frame, and what it may rely on in an answer. Bytes that are
// not named here stay as the command has them: some models carry codes of their own there.
#pragma once

#include <algorithm>
#include <chrono>
#include <span>
#include <string_view>

#include "platform/bytes.h"
#include "platform/usb_port.h"

constexpr std::chrono::milliseconds kEmptyPipe(5);  // an empty one stays so for this time

struct FrameHead {
  Byte code = 0;  // bulk message id
  Byte sequenceId = 0;
  bool useCrc = false;
};

struct FrameRules {
  std::string_view device;  // empty: all that aren't named
  void (*fill)(std::span<Byte> frame, const FrameHead& head);

  // The common head: commands are numbered, the control answer repeats its class, and the exchange may be secured.
  bool common = false;

  bool numbersAnswers = false;       // an answer brings the number of its command back, in byte 7
  bool namesCode = false;            // an answer begins with the code of its command
  Byte sealedAlsoWith = 0xEE;        // an enciphered one with 0xEE, or with this
  std::size_t ownHeads = 0;          // where its own heads end: a message of the secure channel may follow them
  std::string_view downloads = "D";  // codes; without numbers their answers get the most care

  // Where an answer tells its own length, in how many bytes, and how many bytes that leaves out. Place 0: nowhere.
  std::size_t lengthPlace = 0;
  std::size_t lengthWidth = 3;
  std::size_t lengthLess = 0;
  std::size_t head = 1;         // where it tells none: the least that it has, also as a refusal
  bool outgrowsLength = false;  // an answer with pictures may be longer than that field can tell
  // A log ('L') tells its own length there, in 4 bytes right before it. A refusal has no such field.
  std::size_t logLengthPlace = 0;

  // The least that a whole answer to the command with this code has. One that ends before its length is cut, whatever
  // it begins with.
  std::size_t toldLength(std::span<const Byte> answer, Byte code = 0) const {
    constexpr std::size_t kStatusPlace = 10, kWidth = 4;
    if (logLengthPlace > 0 && code == 'L' && numberAt(answer, kStatusPlace, 1) == 'O')
      return logLengthPlace + kWidth + numberAt(answer, logLengthPlace, kWidth);
    if (lengthPlace == 0) return head;
    return std::max(numberAt(answer, lengthPlace, lengthWidth) + lengthLess, lengthPlace + lengthWidth);
  }
  // Whether an answer is there, by its bytes so far, what the last read returned, and how long it has been quiet since
  // the last byte. It may be cut: then it has less than it told.
  bool isWhole(std::span<const Byte> answer, Transfer::End last, std::chrono::milliseconds quiet, Byte code = 0) const;
  // Where the second answer begins of several that came as one. 0: there is none, or they don't tell their lengths.
  std::size_t secondBegin(std::span<const Byte> answers) const;
};

const FrameRules& frameRulesOf(std::string_view device);
