#include "platform/message_window.h"

#include <algorithm>
#include <deque>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

using std::chrono::milliseconds;

namespace {

struct Queued {
  int window = 0;
  Message message;
  std::shared_ptr<std::promise<std::int64_t>> answer = {};  // null when the message was posted
};

struct Queue {
  std::mutex mutex;
  std::deque<Queued> messages;
  Event waiting;

  void push(Queued queued) {
    const std::lock_guard lock(mutex);
    messages.push_back(std::move(queued));
    if (messages.size() == 1) waiting.set();
  }
  std::optional<Queued> pop() {
    const std::lock_guard lock(mutex);
    if (messages.empty()) return std::nullopt;
    auto queued = std::move(messages.front());
    messages.pop_front();
    if (messages.empty()) waiting.reset();
    return queued;
  }
};

struct Window {
  std::shared_ptr<Queue> queue;
  std::shared_ptr<const MessageWindow::Handler> handler;
};

struct Windows {
  std::mutex mutex;
  std::map<int, Window> byId;
  int last = 0;

  Window find(int id) {
    const std::lock_guard lock(mutex);
    const auto found = byId.find(id);
    return found == byId.end() ? Window() : found->second;
  }
};

Windows& windows() {
  static auto& all = *new Windows;  // outlives the windows of static objects
  return all;
}

const std::shared_ptr<Queue>& ownQueue() {
  thread_local const auto queue = std::make_shared<Queue>();
  return queue;
}

void handle(const Queued& queued) {
  const auto window = windows().find(queued.window);
  const auto value = window.handler ? (*window.handler)(queued.message) : 0;
  if (queued.answer) queued.answer->set_value(value);
}

}  // namespace

MessageWindow::MessageWindow(Handler handler) {
  auto& all = windows();
  const std::lock_guard lock(all.mutex);
  id_ = ++all.last;
  all.byId[id_] = {ownQueue(), std::make_shared<const Handler>(std::move(handler))};
}

MessageWindow::~MessageWindow() {
  auto& all = windows();
  const auto queue = all.find(id_).queue;
  // Both locks: a message that is sent meanwhile comes before the window is gone, or finds none.
  const std::scoped_lock locks(all.mutex, queue->mutex);
  all.byId.erase(id_);
  std::erase_if(queue->messages, [this](const Queued& queued) {
    if (queued.window == id_ && queued.answer) queued.answer->set_value(0);
    return queued.window == id_;
  });
  if (queue->messages.empty()) queue->waiting.reset();
}

void MessageWindow::post(int window, const Message& message) {
  auto& all = windows();
  const std::lock_guard lock(all.mutex);
  if (const auto found = all.byId.find(window); found != all.byId.end()) found->second.queue->push({window, message});
}

std::int64_t MessageWindow::send(int window, const Message& message) {
  const auto answer = std::make_shared<std::promise<std::int64_t>>();
  {
    auto& all = windows();
    std::unique_lock lock(all.mutex);
    const auto found = all.byId.find(window);
    if (found == all.byId.end()) return 0;
    if (found->second.queue == ownQueue()) {
      const auto handler = found->second.handler;
      lock.unlock();
      return (*handler)(message);
    }
    found->second.queue->push({window, message, answer});
  }
  return answer->get_future().get();
}

namespace message_loop {

int descriptor() { return ownQueue()->waiting.descriptor(); }

void handleWaiting() {
  while (const auto queued = ownQueue()->pop()) handle(*queued);
}

void postToMain(const Message& message) {
  auto& all = windows();
  const std::lock_guard lock(all.mutex);
  const auto oldest = std::ranges::find(all.byId, ownQueue(), [](const auto& entry) { return entry.second.queue; });
  if (oldest != all.byId.end()) ownQueue()->push({oldest->first, message});
}

bool runUntil(const std::function<bool()>& done, milliseconds limit) {
  const Deadline end(limit);
  while (!done()) {
    if (const auto queued = ownQueue()->pop()) {
      handle(*queued);
      continue;
    }
    if (end.passed()) return false;
    waitForAny({descriptor()}, end.left());
  }
  return true;
}

}  // namespace message_loop
