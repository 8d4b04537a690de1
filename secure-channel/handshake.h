// A secure session with one device: the handshake, sealed commands, and the way back after a restart or a lost answer.
//
// How to use it: a device object owns one SecureSession. For each command it calls `execute` with a SecureCarrier,
// which stands on its own frames and tries, and holds the device's lock meanwhile. The session calls back:
//
//   exchange(0xC1), exchange(0xC2)   the handshake: when there is no session, the port was reopened, or ids come again
//   exchange(0xEE)                   the command, sealed
//   holdsAnswer, previousAnswer      when the answer was lost or damaged
//
// The session never sends a command twice by itself: only when the carrier asks for its bytes anew, since the device
// never had them, does it shake hands and seal again.
//
// A success counts only when it is sealed, new, and meant for this command. With the host identity device errors come
// in the clear.
#pragma once

#include <array>
#include <bitset>
#include <chrono>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "host-identity/ce_info_reader.h"
#include "platform/bytes.h"
#include "platform/deadline.h"
#include "platform/device_frames.h"
#include "secure-channel/context.h"

// The end of one exchange: the device's whole answer, its head first, or why there is none.
class SecureReply {
 public:
  SecureReply() = default;  // the device never had the command
  // Without an answer `kDevDone` means that the command ran, and nobody knows how it ended.
  explicit SecureReply(DevReturn code, DevResult result = kResultCommunication, std::string errorCode = {})
      : code_(code), result_(code == kDevDone ? kResultCommunication : result), errorCode_(std::move(errorCode)) {}
  explicit SecureReply(std::vector<Byte> answer) : SecureReply(kDevAnswerLost) {  // it may end within its head
    if (answer.size() >= sizeof(AnswerHead)) code_ = kDevDone, answer_ = std::move(answer);
  }

  bool hasAnswer() const { return !answer_.empty(); }
  const std::vector<Byte>& answer() const { return answer_; }
  std::vector<Byte> takeAnswer() { return std::exchange(answer_, {}); }
  AnswerHead head() const { return AnswerHead::of(answer_); }

  DevReturn code() const { return code_; }
  DevResult result() const { return result_; }  // without an answer
  const std::string& errorCode() const { return errorCode_; }

  Byte messageId = 0;  // of the exchange that decided: 0xC1, 0xC2 or 0xEE

 private:
  DevReturn code_ = kDevControlFailed;
  DevResult result_ = kResultNone;
  std::string errorCode_;
  std::vector<Byte> answer_;
};

// What a bulk frame carries behind its 16-byte head. The parameter bytes of the head are zero.
struct SecureMessage {
  Byte id = 0;
  bool hostIdentity = false;  // byte 5 of the head is 1
  std::size_t size = 0;
  // The bytes for a frame whose head has this sequence id. Ask for them last, when only the write follows, and anew
  // for each write. Empty: there is no session for them any more. Then write nothing and return kDevControlFailed.
  std::function<std::span<const Byte>(Byte sequenceId)> bytes;
  Byte command = 0;  // that lies sealed in it
};

class SecureCarrier {
 public:
  enum class Trace { Error, Always, Step };

  virtual ~SecureCarrier() = default;

  // Grows with each opening of the device's port. A session lives no longer than its connection.
  virtual unsigned openings() const = 0;
  // Control phase, bulk frame and its answer, with the tries of any command. 0xC1 and 0xC2 are written once.
  virtual SecureReply exchange(const SecureMessage& message) = 0;
  virtual bool holdsAnswer() = 0;  // whether the device still has that to the last command
  virtual SecureReply previousAnswer(PreviousAnswer which) = 0;  // `Same` or `NewSession`
  virtual void waitForRestart() {}                               // a device that refused a proof may restart itself
  virtual bool isGivenUp() const { return false; }               // by the client: nothing more is tried

  virtual void trace(Trace, const std::string&) {}
  // For the communication log: whole plain frames of what travels sealed.
  virtual void sentPlain(std::span<const Byte>) {}
  virtual void receivedPlain(std::span<const Byte>) {}
};

struct SecureCommand {
  Byte id = 0;
  Bytes<4> parameters{};
  std::span<const Byte> data = {};
  bool checkAnswer = true;                       // the CRC of the answer, when the device has one; not for firmware
  std::chrono::milliseconds timeout = kNoLimit;  // once it has passed in a handshake, the device isn't asked again
};

// What differs between devices and between the two kinds of exports.
struct SecureOptions {
  std::string deviceName;     // host id of the handshake, at most 16 characters
  bool hostIdentity = false;  // the handshake offers adapter addresses and disk serial number
  bool useCrc = false;
  StatusRules statuses = {};
  bool namesId = true;                  // an answer tells the sequence id of its command
  bool namesCode = true;                // and its message id
  bool alwaysRandom = false;            // "Fenwald": the device's random number runs on without host identity, too
  bool refusalIsCommunication = false;  // "qel GVorn": a refused identity is result 3, not 7
};

class SecureSession {
 public:
  // The answer is the device's as a plain exchange would have brought it.
  SecureReply execute(const SecureCommand& command, const SecureOptions& options, SecureCarrier& carrier);
  void reset();  // the next command shakes hands anew
  bool established() const { return context_.state == AUTH_SUCCESS; }

  // Random bytes and time of each handshake; tests fix them.
  std::function<std::optional<QelDevCrypto_Fresh>()> fresh = QelDevCrypto_fresh;

 private:
  struct Call;  // one `execute`
  class Handshake;
  class SealedExchange;

  QelDevCrypto_Context context_;
  CCEInfoReader identity_;
  Bytes<4> deviceRandom_;   // the device's last one; the next command brings it back
  bool toldHost_ = false;   // the handshake had the host identity
  unsigned opening_ = 0;    // the connection that the handshake went over
  bool isWritten_ = false;  // the present command, at least once
  using Ids = std::bitset<kLastSequenceId + 1>;
  Ids usedIds_;  // in this session; somebody may have recorded the answers. None is used twice
  Ids heldIds_;  // of commands whose answer the device may still hold: it seals it anew, for whatever session comes
  Byte lastId_ = 0;
};
