// One command in flight, and one wait for all that can end it.
//
// A command has a number, which the transport gives back with each of its results: only an end with the number of the
// present command counts, so neither a late answer nor a stop from before touches the next one.
#pragma once

#include <array>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

#include "QelTestModule/engine/unit_table.h"
#include "QelTestModule/usb/qel_usb.h"
#include "platform/worker.h"

using TRAN_DATA_EX = QelUSB_DLL_DATA_EX;

enum UnitNumber : int { kMainUnit = 1, kSubUnit = 2 };

struct SendWaits {
  using milliseconds = std::chrono::milliseconds;
  milliseconds answer{10'000}, slowAnswer{30'000};
  milliseconds leaving{30'000}, returning{30'000};
  milliseconds opening{5'000};  // after a restart that doesn't leave the bus
};

class CommandSender {
 public:
  struct Command {
    int unit = kMainUnit;
    TRAN_DATA_EX data;
    std::chrono::milliseconds limit{};  // for the answer, from when the unit has the command
    Restart restart = {};               // to wait for once the answer was good
  };
  struct Hooks {
    std::function<bool(TRAN_DATA_EX&)> write;                      // false: the transport did not take it
    std::function<bool(int unit, const TRAN_DATA_EX&)> succeeded;  // what the unit answered
    std::function<void(int number)> unanswered;                    // no answer came in time, or the exchange failed
  };

  CommandSender(Hooks hooks, const SendWaits& waits) : hooks_(std::move(hooks)), waits_(waits) {}

  bool send(Command command);  // true: answered
  void post(Command command);  // for the queue's thread
  // Forgets the queue and ends the wait for a restart; with `present` also that for an answer. What is sent later
  // isn't touched.
  void stop(bool present = true);
  // After a queued command without an answer the queue stands still until this is called.
  void resume();
  // Refuses all from now on, and returns when nobody sends any more.
  void close();

  bool isLast(int number);  // of all commands that were sent

  // What the transport reported.
  void sent(int number);
  void ended(int number, bool answered);
  void opened(int unit) { count(&Presence::openings, unit); }
  void closed(int unit) { count(&Presence::closings, unit); }

 private:
  enum class State { Idle, Waiting, Answered, Failed, Stopped };
  struct Presence {
    unsigned openings = 0, closings = 0;
  };

  bool transmit(Command& command, bool queued, unsigned stops);
  unsigned stops();
  void giveUp(const Command& command, bool queued);
  void awaitRestart(const Command& command, const std::array<Presence, 3>& before, unsigned stops);
  void count(unsigned Presence::* what, int unit);

  const Hooks hooks_;
  const SendWaits waits_;
  std::mutex sending_;  // one command at a time, to the end of its waits

  std::mutex mutex_;  // guards the rest
  std::condition_variable changed_;
  State state_ = State::Idle;
  int number_ = 0;
  std::chrono::steady_clock::time_point sentAt_;  // or handed over, until it is sent
  unsigned stops_ = 0;                            // a queued command that was there before the last one is not sent
  bool paused_ = false;
  bool closed_ = false;
  std::array<Presence, 3> units_;  // by unit number

  Worker queue_;  // last: it sends
};
