// The serial line of the simulated outer shutter: a pseudo-terminal whose path takes the place of the port's name.
//
// A command is acknowledged, its answer waits for the host's enquiry, and the host acknowledges the answer.
#pragma once

#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/bytes.h"
#include "platform/event.h"
#include "platform/files.h"
#include "simulator/shutter/shutter.h"

class SerialShutter {
 public:
  enum class Trouble {
    None,
    Nak,     // refuses the command frame
    Silent,  // to a command frame
    SilentAfterAck,
    NakToEnquiry,
    WrongChecksum,  // of the answer
    TwoPieces,      // the answer, 50 ms apart
    UnknownStatus,  // a whole answer that is neither good nor a refusal
    Refusal,        // the command isn't run, and a whole answer says "5FF02"
    Noise,          // to a command frame: bytes without a pause, for some seconds
  };
  static constexpr int kAlways = -1;

  explicit SerialShutter(SimulatedShutter& machine);
  ~SerialShutter();

  const std::string& path() const { return path_; }
  void trouble(Trouble trouble, int times = 1);
  std::string commands() const;  // the command bytes that came whole, in order

 private:
  void serve();
  void take(std::vector<Byte>& input);
  void takeCommand(std::span<const Byte> frame);
  std::string answerTo(Byte command, std::span<const Byte> data);
  void answerEnquiry();
  bool strikes(Trouble trouble);
  void send(std::span<const Byte> bytes) const;
  void send(Byte byte) const { send({&byte, 1}); }

  SimulatedShutter& machine_;
  Descriptor device_, line_;  // `line_` keeps the terminal alive while no host has it open
  std::string path_;
  mutable std::mutex mutex_;  // guards what follows
  Trouble trouble_ = Trouble::None;
  int times_ = 0;
  std::string commands_;
  std::vector<Byte> answer_;
  Event ends_;
  std::jthread thread_;  // last: it uses all the others
};
