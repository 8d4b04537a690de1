// The serial line of a simulated device: a pseudo-terminal whose path takes the place of the port's name. The device
// behind it only says what a command is answered with.
//
// A command is acknowledged, its answer waits for the host's enquiry, and the host acknowledges the answer.
#pragma once

#include <chrono>
#include <functional>
#include <mutex>
#include <random>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "platform/bytes.h"
#include "platform/event.h"
#include "platform/files.h"

class SerialLine {
 public:
  enum class Trouble {
    None,
    // To a command frame.
    Nak,
    Silent,
    Noise,      // bytes without a pause, for some seconds
    BehindAck,  // a byte follows the ACK
    Bare,       // the answer at once, without ACK or frame
    AtOnce,     // the answer follows the ACK at once, without an enquiry
    Unasked,    // the answer without an ACK. Enquiries mean nothing to such a device
    // To an enquiry.
    SilentAfterAck,
    Late,  // 0x15; the answer comes only behind the next command, before its ACK, and again until it is acknowledged
    NakToEnquiry,
    Busy,  // 0xFE before the answer, each time that it strikes
    WrongChecksum,
    TwoPieces,  // 100 ms apart
    HalfFrame,
    TwoBytes,
    ByteTooMany,
    DleFirst,  // a frame that begins with DLE comes before the answer
    // Of the device, which plays those that it knows.
    Refusal,
    UnknownStatus,
    Garbled,    // a sealed answer
    NotOpened,  // 0xEF: it could not open the command
  };
  static constexpr int kAlways = -1;

  // From the command byte of a frame to the end of its data, and the same of the answer.
  using Payload = std::vector<Byte>;
  using Device = std::function<Payload(std::span<const Byte> command, Trouble trouble)>;

  explicit SerialLine(Device device, Byte start = 0x02, Byte end = 0x03);
  ~SerialLine();

  const std::string& path() const { return path_; }
  void trouble(Trouble trouble, int times = 1);
  // From now on about one byte of `every`, in either direction, gets lost, comes twice, or holds up its message for up
  // to `delay`. After two such troubles the next waits until the host has acknowledged two answers. An answer that
  // isn't acknowledged comes again with the next command. Each enquiry is answered, with what the sensors see just
  // then: the last byte of the data. When no command waits, the device gets an empty one for it.
  void disturb(int every, std::chrono::milliseconds delay, unsigned seed);
  std::string commands() const;        // the command bytes that came whole, in order
  std::vector<Byte> received() const;  // every byte
  void forget();                       // both

  static std::vector<Byte> framed(std::span<const Byte> payload, Byte start = 0x02, Byte end = 0x03);

 private:
  void serve();
  void take(std::vector<Byte>& input);
  void takeCommand(std::span<const Byte> frame);
  void answerEnquiry();
  void readSensors();
  bool strikes(Trouble trouble);
  void send(std::span<const Byte> bytes);
  void send(Byte byte) { send({&byte, 1}); }
  std::vector<Byte> disturbed(std::span<const Byte> bytes);
  void write(std::span<const Byte> bytes) const;

  const Device answerTo_;
  const Byte start_, end_;
  Descriptor device_, line_;  // `line_` keeps the terminal alive while no host has it open
  std::string path_;
  mutable std::mutex mutex_;  // guards what follows
  Trouble trouble_ = Trouble::None;
  int times_ = 0;
  std::string commands_;
  std::vector<Byte> received_, answer_, late_;
  bool busy_ = false;         // an enquiry waits for its answer
  bool isAnswerOut_ = false;  // and not acknowledged yet
  Byte sensors_ = 0;
  int disturbedEvery_ = 0;  // 0: never
  int troublesInARow_ = 0, undisturbedAnswers_ = 0;
  std::chrono::milliseconds longestDelay_{};
  std::minstd_rand random_;
  Event ends_;
  std::jthread thread_;  // last: it uses all the others
};
