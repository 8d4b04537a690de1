#include "platform/message_window.h"

#include <gtest/gtest.h>

#include <atomic>
#include <optional>
#include <string>
#include <thread>
#include <vector>

using std::chrono::milliseconds;

namespace {

TEST(MessageWindow, PostsKeepTheirOrderAndVanishWithTheWindow) {
  std::vector<std::uint64_t> seen;
  std::optional<MessageWindow> window([&](const Message& message) { return seen.push_back(message.first), 0; });
  const int id = window->id();
  std::jthread([&] {
    for (std::uint64_t i = 0; i < 1000; ++i) MessageWindow::post(id, {1, i});
  }).join();
  EXPECT_TRUE(waitForAny({message_loop::descriptor()}, milliseconds(0)) == 0);
  EXPECT_TRUE(message_loop::runUntil([&] { return seen.size() == 1000; }, milliseconds(1000)));
  for (std::uint64_t i = 0; i < 1000; ++i) EXPECT_EQ(seen[i], i);

  MessageWindow::post(id, {1, 7});
  window.reset();
  MessageWindow::post(id, {1, 8});
  EXPECT_EQ(MessageWindow::send(id, {1, 9}), 0);
  EXPECT_FALSE(message_loop::runUntil([&] { return seen.size() > 1000; }, milliseconds(5)));
}

TEST(MessageWindow, SendWaitsForTheOwnerOrTheEnd) {
  std::optional<MessageWindow> window([](const Message& message) { return std::int64_t(message.first + 1); });
  EXPECT_EQ(MessageWindow::send(window->id(), {1, 41}), 42) << "at once on the own thread";
  std::atomic<int> done = 0;
  std::jthread other([&, id = window->id()] {
    EXPECT_EQ(MessageWindow::send(id, {1, 1}), 2);
    ++done;
    EXPECT_EQ(MessageWindow::send(id, {1, 1}), 0) << "nobody handles it before the window goes";
    ++done;
  });
  EXPECT_TRUE(message_loop::runUntil([&] { return done == 1; }, milliseconds(1000)));
  std::this_thread::sleep_for(milliseconds(5));
  window.reset();
  other.join();
  EXPECT_EQ(done, 2);
}

TEST(MessageWindow, MainIsTheOldestWindowOfTheThread) {
  std::string seen;
  const auto noting = [&](char name) { return [&seen, name](const Message&) { return seen += name, 0; }; };
  const auto post = [] {
    message_loop::postToMain({1});
    message_loop::handleWaiting();
  };
  post();
  std::optional<MessageWindow> first(noting('1'));
  const MessageWindow second(noting('2'));
  std::jthread(post).join();
  post();
  first.reset();
  post();
  EXPECT_EQ(seen, "12");
}

}  // namespace
