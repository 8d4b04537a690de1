// The device's side of the secure channel. Behind it a machine sees plain commands only, and none of a host that
// hasn't proved itself.
//
// An answer is sealed each time it is given: after a new handshake the last command's answer comes under the new keys.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "simulator/envelope.h"
#include "simulator/peer_session.h"

class SecurePeer final : public Envelope {
 public:
  struct Switches {
    bool wrongBaseKey = false;
    bool wrongProof = false;
    bool garbledConfirmation = false;           // of the second step
    std::size_t ownHeads = 0;                   // so many bytes of the device's own precede a message of the handshake
    std::optional<Bytes<6>> knownAdapter = {};  // any other host is refused
    std::optional<std::string> knownDiskSerial = {};
  };

  using Random = PeerSession::Random;

  explicit SecurePeer(Random random = PeerSession::systemRandom) : random_(std::move(random)) {}  // tests fix it

  void set(const Switches& switches);

  Command open(const Command& outer, const Framing& framing) override;
  MachineAnswer handle(const Command& own) override;
  std::vector<Byte> seal(const Command& command, const MachineAnswer& answer, const Framing& framing) override;
  void restart() override;

 private:
  MachineAnswer proveToHost(std::span<const Byte> opening);
  MachineAnswer verifyHost(std::span<const Byte> closing);
  bool established() const { return session_.context.state == AUTH_SUCCESS; }

  const Random random_;
  std::mutex mutex_;
  Switches switches_;
  PeerSession session_;
  bool hostIdentity_ = false;  // the host told it: then the random number runs on, and errors come in the clear
  Bytes<4> hostReturns_;       // the random number that the next command must bring
  Byte answered_ = 0;          // sequence id of the command whose answer brought it
};
