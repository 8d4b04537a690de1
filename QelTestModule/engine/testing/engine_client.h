// For tests: an engine and the client that drives it. The thread that makes it handles the messages.
#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "QelTestModule/engine/test_module.h"

struct EngineClient {
  using milliseconds = std::chrono::milliseconds;
  static constexpr milliseconds kLong{20'000};

  EngineClient() {
    engine.showMessage = [this](const std::string& text) { shown += text + '\n'; };
  }
  ~EngineClient() { engine.Finalize(); }

  bool initialize(int queue = 0, const std::string& model = "Marsk") {
    engine.SetNotifyWnd(client.id());
    return engine.Initialize(model, "0000000000", queue, 1, 9600) == 1;
  }
  // And waits for the unit, and for its checker if it has one.
  bool connect(int queue = 0, const std::string& model = "Marsk") {
    const UnitRow* checker = unitRowOf(unitRowOf(model)->checker);
    return initialize(queue, model) && until(WM_TM_MAIN_OPEN) && (!checker || until(WM_TM_SUB_OPEN));
  }

  // Handles messages until this one has come, since the last time it was asked for.
  bool until(std::uint32_t message, milliseconds limit = kLong) {
    if (!message_loop::runUntil([&] { return count(message) > 0; }, limit)) return false;
    seen.erase(std::ranges::find(seen, message, &Message::number));
    return true;
  }
  std::ptrdiff_t count(std::uint32_t message) const { return std::ranges::count(seen, message, &Message::number); }

  // Something that no message tells.
  static bool becomes(const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + kLong;
    while (std::chrono::steady_clock::now() < end)
      if (message_loop::runUntil(condition, milliseconds(2))) return true;
    return false;
  }
  // Runs an operation as a client does: the thread of the window handles messages meanwhile.
  template <class Operation>
  auto run(Operation operation) {
    decltype(operation()) result{};
    std::atomic<bool> done = false;
    std::jthread other([&] {
      result = operation();
      done = true;
      MessageWindow::post(client.id(), {});
    });
    message_loop::runUntil([&] { return done.load(); });
    return result;
  }
  // The command of the main unit's store, as it is.
  bool send(const CommandKey& key) {
    return run([&] { return engine.send(kMainUnit, key, std::unique_lock(engine.filling_)); });
  }

  std::vector<Message> seen;
  MessageWindow client{[this](const Message& message) { return seen.push_back(message), 0; }};
  std::string shown;  // to the operator
  CQelTestModule_BL engine;
};
