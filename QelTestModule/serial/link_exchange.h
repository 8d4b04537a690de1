// One exchange at a time with a device on a serial port, and the thread that carries it. `SerialExchange` says what is
// to be done next; this class does it.
//
// A session and the stand-alone object derive from this class, and make records or messages of what it reports. They
// call `listen` when they are whole and `stop` before they end. Reports come with `mutex_` held.
#pragma once

#include <cstdint>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "QelTestModule/serial/com_port.h"
#include "QelTestModule/serial/serial_exchange.h"

class LinkExchange {
 public:
  using TraceCallback = int (*)(const char* line, std::uint32_t user);

  void SetSTX(Byte byte) { set(rules_.link.stx, byte); }
  void SetETX(Byte) {}  // it is neither written nor looked at here
  void SetENQ(Byte byte) { set(rules_.link.enq, byte); }
  void SetACK(Byte byte) { set(rules_.link.ack, byte); }
  void SetLog(IQelSerialLog* log) { set(log_, log); }
  IQelSerialLog* GetLog() const;
  void SetCallbackLog(TraceCallback callback, std::uint32_t user);  // gets each trace line
  int IsOnline() const { return port_.IsOnline(); }

  int SendACK();
  int SendENQ();
  void PrintLog(std::span<const Byte> bytes, std::string_view tag) const;  // "[SEND] : 02 01 00"

  // `count` bytes and twice as many digits, without a closing zero. What is no digit counts as 0.
  static void CONV_H_A(const Byte* bytes, char* text, int count);
  static void CONV_A_H(const char* text, Byte* bytes, int count);

 protected:
  struct Rules {
    SerialExchange::Link link;
    std::uint32_t timeOut;               // ms; it counts from the next wait on
    int framePlace, ackPlace, enqPlace;  // tell in the trace which write has failed
  };
  static constexpr Byte kStatusCommand = 'S';  // comes every few seconds, so no communication log keeps it

  explicit LinkExchange(const Rules& rules) : rules_(rules) {}
  ~LinkExchange() = default;

  void listen();
  void stop();
  void wake() { wake_.set(); }  // the thread calls `idle` soon

  // These need `mutex_`.
  bool fits(std::size_t size);  // else it has reported the failure
  // `command` is the one that the device will carry out, also when `frame` is its sealed form.
  void begin(std::vector<Byte> frame, Byte command);
  bool writeOnce(std::span<const Byte> bytes, QelSerialError failure, int place);
  void trace(const std::string& line) const;
  const std::vector<Byte>& frame() const { return frame_; }

  virtual void idle() {}     // no exchange runs
  virtual void again() = 0;  // the frame is about to be written once more
  virtual void written() = 0;
  virtual void replied(std::vector<Byte> reply) = 0;
  virtual void failed(QelSerialError error, int systemError) = 0;

  template <class Value>
  void set(Value& member, Value value) {
    const std::lock_guard lock(mutex_);
    member = std::move(value);
  }

  mutable std::recursive_mutex mutex_;  // guards all but the port; a trace callback may call back
  Rules rules_;
  IQelSerialLog* log_ = nullptr;
  Byte command_ = 0;  // of the present exchange, or the last
  std::array<Byte, 3> header_{};
  CQelSerial_Thread port_;

 private:
  void run();
  void takeBurst();
  void follow(SerialExchange::Steps steps);
  bool does(SerialStep& step);
  bool writeFrame();

  SerialExchange exchange_;
  std::vector<Byte> frame_;  // as it goes on the line
  TraceCallback callback_ = nullptr;
  std::uint32_t user_ = 0;
  TimerEvent timer_;
  Event wake_, stop_;
  std::jthread thread_;
};
