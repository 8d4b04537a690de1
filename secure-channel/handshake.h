// A secure session with one device: the handshake, sealed commands, and the way back after a restart or a lost answer.
//
// How to use it: a device object owns one SecureSession. For each command it calls `execute` with a SecureCarrier,
// which stands on its own frames and tries, and holds the device's lock meanwhile. The session calls back:
//
//   exchange(0xC1), exchange(0xC2)   the handshake, when there is no session or the port was reopened
//   exchange(0xEE)                   the command, sealed
//   previousAnswer                   when the answer was lost or damaged
//
// The session never sends a command twice: only when nothing of it was written does it shake hands and seal again.
#pragma once

#include <array>
#include <bitset>
#include <chrono>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host-identity/ce_info_reader.h"
#include "platform/bytes.h"
#include "platform/deadline.h"
#include "secure-channel/context.h"

// As the exports of the device communication library return them.
enum SecureCode : int {
  kSecureNoVerdict = -1,  // the command ran, and the answer that tells how it ended was none; there is no frame
  kSecureDone = 0,
  kSecureNotSent = 13,     // the device never had the command
  kSecureAnswerLost = 14,  // it may have run
  kSecureNoChannel = 30,
  kSecureNotAuthenticated = 31,
  kSecureNotEncrypted = 32,
  kSecureNotDecrypted = 100,
};

// The end of one exchange. With code 0 `frame` is the device's whole answer, its 24-byte head first; otherwise
// `result` and `errorCode` are those of DEV_RESP.
struct SecureReply {
  int code = kSecureNotSent;
  int result = 6;
  std::string errorCode = {};
  std::vector<Byte> frame = {};
  Byte messageId = 0;  // of the exchange that decided: 0xC1, 0xC2 or 0xEE
};

// What a bulk frame carries behind its 16-byte head. The parameter bytes of the head are zero.
struct SecureMessage {
  Byte id = 0;
  bool hostIdentity = false;  // byte 5 of the head is 1
  std::size_t size = 0;
  // The bytes for a frame whose head has this sequence id. Ask for them last, when only the write follows, and anew
  // for each write. Empty: the port was reopened since the handshake. Then write nothing and return kSecureNotSent.
  std::function<std::span<const Byte>(Byte sequenceId)> bytes;
};

enum class PreviousAnswer {
  Same,        // the last command's answer once more
  Ask,         // only whether there is one; the reply needs no frame
  NewSession,  // the last command's answer, sealed anew after a handshake; its sequence id is an old one
};

class SecureCarrier {
 public:
  enum class Trace { Error, Always, Step };

  virtual ~SecureCarrier() = default;

  // Grows with each opening of the device's port. A session lives no longer than its connection.
  virtual unsigned openings() const = 0;
  // Control phase, bulk frame and its answer, with the tries of any command. 0xC1 and 0xC2 are written once.
  virtual SecureReply exchange(const SecureMessage& message) = 0;
  virtual SecureReply previousAnswer(PreviousAnswer which) = 0;
  virtual void waitForRestart() {}                  // a device that refused a proof may restart itself
  virtual bool isGivenUp() const { return false; }  // by the client: nothing more is tried

  virtual void trace(Trace, const std::string&) {}
  // For the communication log: whole plain frames of what travels sealed.
  virtual void sentPlain(std::span<const Byte>) {}
  virtual void receivedPlain(std::span<const Byte>) {}
};

struct SecureCommand {
  Byte id = 0;
  std::array<Byte, 4> parameters{};
  std::span<const Byte> data = {};
  bool checkAnswer = true;                       // the CRC of the answer, when the device has one; not for firmware
  std::chrono::milliseconds timeout = kNoLimit;  // once it has passed in a handshake, the device isn't asked again
};

// What differs between devices and between the two kinds of exports.
struct SecureOptions {
  std::string deviceName;     // host id of the handshake, at most 16 characters
  bool hostIdentity = false;  // the handshake offers adapter addresses and disk serial number
  bool useCrc = false;
  std::string_view successes = "DO";    // device statuses; 'N' is a refusal, all others are device errors
  bool namesId = true;                  // an answer tells the sequence id of its command
  bool namesCode = true;                // and its message id
  bool alwaysRandom = false;            // "Fenwald": the device's random number runs on without host identity, too
  bool refusalIsCommunication = false;  // "qel GVorn": a refused identity is result 3, not 7
};

class SecureSession {
 public:
  // Code 0: `frame` is the device's answer as a plain exchange would have brought it.
  SecureReply execute(const SecureCommand& command, const SecureOptions& options, SecureCarrier& carrier);
  void reset();  // the next command shakes hands anew
  bool established() const { return context_.state == AUTH_SUCCESS; }

  // Random bytes and time of each handshake; tests fix them.
  std::function<std::optional<QelDevCrypto_Fresh>()> fresh = QelDevCrypto_fresh;

 private:
  class Run;  // one call of `execute`

  QelDevCrypto_Context context_;
  CCEInfoReader identity_;
  Bytes<4> deviceRandom_;  // the device's last one; the next command brings it back
  unsigned opening_ = 0;   // the connection that the handshake went over
  // Of the commands sealed since the handshake, whose answers somebody may have recorded. None is used twice.
  std::bitset<256> usedIds_;
  Byte lastId_ = 0;
};
