// A Fandor or Ruskel dispenser on its line. It answers each command with a frame of the right size that says 'O' and
// "00000", or 'E' and "12345" for a refusal, and holds no notes. It shakes hands with whoever asks.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "simulator/peer_session.h"
#include "simulator/serial/serial_line.h"

class SimulatedDevice;

class SerialDispenser {
 public:
  enum class Model { Fandor, Ruskel };

  explicit SerialDispenser(Model model, Byte start = 0x02, Byte end = 0x03);

  SerialLine& line() { return line_; }
  void set(const PeerSession::Switches& switches);
  std::string hostIdentity() const;  // of the last handshake

 private:
  SerialLine::Payload answerTo(std::span<const Byte> command, SerialLine::Trouble trouble);
  SerialLine::Payload plainAnswerTo(std::span<const Byte> command, bool refuses) const;
  SerialLine::Payload sealed(Byte code, const SerialLine::Payload& answer);

  const Model model_;
  mutable std::mutex mutex_;  // guards these two
  PeerSession session_;
  PeerSession::Switches switches_;
  SerialLine line_;  // last: its thread uses all the others
};

// "Fandor" or "Ruskel" for the program `simulator`; null for any other word.
std::unique_ptr<SimulatedDevice> dispenserNamed(const std::string& word);
