// Messages between threads: a number and two integers for a window, which is nothing but a number and a handler.
//
// Each thread has one loop; the windows it makes are handled there, in the order in which messages were posted. A
// message to a window that is gone vanishes. A program with another event loop watches `descriptor`.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/event.h"

struct Message {
  std::uint32_t number = 0;
  std::uint64_t first = 0;
  std::uint64_t second = 0;
};

class MessageWindow {
 public:
  using Handler = std::function<std::int64_t(const Message&)>;

  explicit MessageWindow(Handler handler);
  ~MessageWindow();  // on the thread that made it
  MessageWindow(const MessageWindow&) = delete;
  MessageWindow& operator=(const MessageWindow&) = delete;

  int id() const { return id_; }  // never 0, and never given again

  // From any thread. `post` never waits. `send` runs the handler at once on the window's own thread; from another one
  // it waits until the message was handled or the window is gone, and then gives 0.
  static void post(int window, const Message& message);
  static std::int64_t send(int window, const Message& message);

 private:
  int id_;
};

// The loop of the calling thread.
namespace message_loop {

int descriptor();      // can be read while messages wait
void handleWaiting();  // without waiting for more
// To the oldest window that this thread still has; without one, to nobody.
void postToMain(const Message& message);
// Handles messages until `done` is true; it is asked after each. False: the time is over.
bool runUntil(const std::function<bool()>& done, std::chrono::milliseconds limit = kNoLimit);

}  // namespace message_loop
