// What host and device send each other on the bulk pipes, under the heads that most models have, and what it means.
// All numbers are little-endian.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"

// How a command ended: DEV_RESP::result.
enum DevResult : std::int32_t {
  kResultSuccess = 0,
  kResultNegative = 1,       // status 'N'
  kResultDeviceError = 2,    // the error code holds the device's code
  kResultCommunication = 3,  // the command may have run; its answer is unknown
  kResultTimeOut = 5,
  kResultNone = 6,  // nothing was exchanged
  kResultAuthentication = 7,
  kResultSecureRenewed = 8,  // a secure exchange failed and the session is renewed
  kResultSendAgain = 9,
  kResultStatusW = 10,
  kResultStatusR = 11,
};

// How far an exchange came: what the exports of the device communication library return.
enum DevReturn : std::int32_t {
  kDevDone = 0,  // the exchange took place; the result says how the device answered
  kDevNotOpened = 11,
  kDevNotConnected = 12,
  kDevControlFailed = 13,  // the device never had the command
  kDevAnswerLost = 14,     // it may have run
  kDevNotSupported = 16,
  kDevException = 17,
  kDevBadArgument = 18,
  kDevDataTooLong = 19,
  kDevNoSecureChannel = 30,
  kDevNotAuthenticated = 31,
  kDevNotEncrypted = 32,
  kDevNotDecrypted = 100,
};

// What a device's status means. Some models have letters of their own.
struct StatusRules {
  std::string_view successes = "DO";
  bool reportsWR = false;  // 'W' and 'R' have results of their own

  DevResult resultOf(char status) const;
};

// Message ids of the secure channel. The answer to a command has the command's id.
constexpr Byte kHandshake1 = 0xC1, kHandshake2 = 0xC2, kSecureMessage = 0xEE;
constexpr bool isHandshake(Byte mi) { return mi == kHandshake1 || mi == kHandshake2; }

// Sequence ids of commands run from 1 to 127 and begin again; 0 is never sent.
constexpr Byte kLastSequenceId = 127;
constexpr Byte sequenceIdAfter(Byte id) { return id % kLastSequenceId + 1; }

// What a control request of class 'B' asks for, in its byte 3.
enum class PreviousAnswer : Byte {
  Same = 0,        // the last command's answer once more
  Ask = 1,         // only whether there is one
  NewSession = 2,  // the last command's answer, sealed anew after a handshake; its sequence id is an old one
};

// Before the data of a command.
struct CommandHead {
  Byte mi = 0;
  U24 length = {};  // data + 12
  Byte sequenceId = 0;
  Byte secureFlag = 0;  // 1: the handshake has told who the host is
  Byte expand = 0;
  Bytes<3> unused = {};
  U16 crc = {};  // of the data, 0: none
  Bytes<4> parameter = {};
};
static_assert(sizeof(CommandHead) == 16);

// Before the data of an answer.
struct AnswerHead {
  Byte mi = 0;
  U24 total = {};  // bytes of the whole answer, this head included
  U24 count = {};  // the data and 17 bytes more
  Byte sequenceId = 0;
  char status = 0;
  Bytes<6> errorCode = {};
  Bytes<3> unused = {};
  U16 crc = {};  // of the data, 0: none
  Bytes<4> rest = {};

  static AnswerHead of(std::span<const Byte> frame);  // zeros when it ends within its head
};
static_assert(sizeof(AnswerHead) == 24);

// What follows the head: the data, and for some devices the 17 bytes more. Others count 17 bytes of the head.
std::span<const Byte> behindHead(std::span<const Byte> answer);
std::span<const Byte> dataOfAnswer(std::span<const Byte> answer);

// Why what the head tells can't be true of a whole answer; empty when it can.
std::string whyDamaged(const AnswerHead& head, std::span<const Byte> behindHead, bool checksCrc);
