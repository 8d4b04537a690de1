// The inside of SecureSession: what one call of `execute` knows, and its two halves.
//
// handshake.cpp: how a session begins. sealed_exchange.cpp: a command and its answer within it.
#pragma once

#include "secure-channel/handshake.h"

struct SecureSession::Call {
  using Trace = SecureCarrier::Trace;

  SecureSession& session;
  const SecureCommand& command;
  const SecureOptions& options;
  SecureCarrier& carrier;

  // The device's random number runs on then, and a lost answer comes back only under a new session.
  bool keepsRandom() const { return options.hostIdentity || options.alwaysRandom; }
  // A head without a status tells nothing.
  bool isDeviceError(char status) const {
    return status != 0 && options.statuses.resultOf(status) == kResultDeviceError;
  }
  bool mayUse(Byte id) const { return !options.namesId || !session.usedIds_[id]; }
  bool sameConnection() const { return session.opening_ == carrier.openings(); }
  void trace(Trace kind, const std::string& text) const { carrier.trace(kind, text); }

  // Makes sure that there is a session for the next command. Why there is none, or nothing.
  std::optional<SecureReply> shakeHands() const;
};

class SecureSession::Handshake {
 public:
  explicit Handshake(const Call& call) : call_(call), context_(call.session.context_) {}

  std::optional<SecureReply> run();

 private:
  using Trace = Call::Trace;

  bool openContext();
  bool introduceHost();
  bool verifyDevice(const SecureReply& reply);
  bool confirm();
  SecureReply exchange(Byte id, std::span<const Byte> data);
  bool fail(std::string_view step, SecureReply why);
  bool mayTryAgain() const { return !end_.passed() && !call_.carrier.isGivenUp(); }

  const Call& call_;
  QelDevCrypto_Context& context_;
  std::vector<Byte> spOut1_, spOut2_;
  std::string_view failedStep_;
  SecureReply failure_;
  Deadline end_{kNoLimit};  // of a round
};

class SecureSession::SealedExchange {
 public:
  explicit SealedExchange(const Call& call) : call_(call) {}

  // Nothing: the session was over before anything was written, so the command may go out under a new one.
  std::optional<SecureReply> run();

 private:
  using Trace = Call::Trace;
  enum class Sealing { NotAsked, Good, Failed, Outlived };
  enum class Opened { Good, Damaged, Refused };

  std::span<const Byte> seal(Byte sequenceId);
  SecureReply openAnswer(SecureReply reply);
  SecureReply fetchAnswer();
  Opened open(const SecureReply& reply, std::vector<Byte>& plain);
  bool isOfThisCommand(const AnswerHead& head) const;
  void takeRandom(std::vector<Byte>& answer);

  // What ends the data of the command.
  std::span<const Byte> random() const;

  const Call& call_;
  std::vector<Byte> sealed_;
  Sealing sealing_ = Sealing::NotAsked;
};
