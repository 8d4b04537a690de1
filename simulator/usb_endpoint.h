// The USB side of a simulated device: control requests, command frames, answers, and the faults on their way. The
// machine behind it does the commands.
//
// Control requests are answered while a command runs. The last answer is kept and given again when the host asks for
// it. What the host hasn't read stays in the device, also when it left the bus; only a restart forgets it.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/event.h"
#include "simulator/envelope.h"
#include "simulator/faults.h"
#include "simulator/framing.h"
#include "simulator/machine.h"

// What reached the device.
struct UsbRequest {
  char pipe = 'C';  // 'C' control, 'O' out, 'R' recovery step
  std::vector<Byte> bytes;
  std::string fault = {};  // why a frame wasn't executed
};

class UsbEndpoint {
 public:
  struct Reply {
    Byte state = 0;  // as on the simulated bus
    std::vector<Byte> bytes = {};
    std::function<void()> then = {};  // what the device does once the host has its reply: run the command, leave
  };

  explicit UsbEndpoint(Machine& machine, const Framing& framing = kCommonFraming, Envelope* envelope = nullptr)
      : machine_(machine), framing_(framing), envelope_(envelope) {}

  // The host's requests. Nothing: the device is not on the bus.
  std::optional<Reply> control(std::span<const Byte, 8> frame);
  std::optional<Reply> write(std::vector<Byte> frame);
  std::optional<Reply> recover(Byte step);
  // A piece of the transfer that lies ready, at most `room` bytes. Nothing: none does; `answers` tells when.
  std::optional<Reply> read(std::size_t room);
  const Event& answers() const { return answers_; }

  // Hands on the device. A time away of 0 lasts until `comeBack`.
  void leave(std::chrono::milliseconds away = {});
  void comeBack();
  void restart(std::chrono::milliseconds away);
  bool present() const;
  // A device that has its power from this one: it restarts and comes back with it. Set before a host comes.
  void powers(UsbEndpoint& inside) { inside_ = &inside; }
  // For the bus: what cuts the connections when the device leaves, an event for leaving and returning, and the time
  // until it returns by itself.
  void whenLeaving(std::function<void()> cut);
  Event& moved() { return moved_; }
  std::chrono::milliseconds away() const;

  void fault(Fault fault);
  void clearFaults();
  std::vector<UsbRequest> requests() const;
  int runs(Byte mi) const;  // how often this command was executed
  void forgetRequests();    // and the runs

  // How long the device is away when it restarts by itself.
  std::chrono::milliseconds restartTime{200};

 private:
  using Clock = std::chrono::steady_clock;

  void run(const Command& command, unsigned life);
  MachineAnswer execute(const Command& command);
  void setStatus(std::span<const Byte, 8> frame, std::span<Byte> answer);
  void give(const Command& command, const MachineAnswer& answer);
  std::vector<Byte> framed(const Command& command, const MachineAnswer& answer);
  void record(char pipe, std::span<const Byte> bytes, const char* fault = "");
  void moveAway(std::chrono::milliseconds away);
  std::function<void()> departure();
  std::function<void()> restarting(int mi);
  bool presentNow() const { return !away_ || (returns_ && Clock::now() >= *returns_); }

  Machine& machine_;
  const Framing& framing_;
  Envelope* const envelope_;
  UsbEndpoint* inside_ = nullptr;

  mutable std::mutex mutex_;  // guards all below; never held while the machine works
  std::mutex turn_;           // one command at a time
  std::condition_variable restarted_;
  Event answers_, moved_;
  Faults faults_;
  std::deque<UsbRequest> requests_;
  std::size_t recorded_ = 0;  // their bytes
  std::map<Byte, int> runs_;

  std::size_t announced_ = 0;  // length of the next frame
  int running_ = 0;            // commands taken and not yet answered
  unsigned life_ = 0;          // counts restarts: an answer of an earlier life is dropped
  Command last_;               // the last command executed; its id is 0 after a restart
  MachineAnswer lastAnswer_;
  std::deque<std::vector<Byte>> transfers_;
  std::deque<std::vector<Byte>> overheard_;  // what the last sealed answers carried, the newest first
  std::size_t given_ = 0;                    // bytes of the first transfer
  bool hesitates_ = false;                   // the last read got nothing of it
  Clock::time_point goesOn_;

  std::function<void()> cut_;
  bool away_ = false;
  std::optional<Clock::time_point> returns_;
};
