// A program of the terminal, as tests and the demo play it: asks the service and keeps what it is told meanwhile.
#pragma once

#include <sys/socket.h>

#include <chrono>
#include <deque>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/files.h"
#include "platform/local_socket.h"

class ServiceClient {
 public:
  using Json = nlohmann::json;
  using Milliseconds = std::chrono::milliseconds;
  static constexpr Milliseconds kPatience{20'000};

  explicit ServiceClient(const std::string& service = "Test")
      : socket_(LocalSocket::connect(installationRoot() / "run" / (service + ".sock"))) {}
  explicit operator bool() const { return static_cast<bool>(socket_); }

  // The id of the request; `send` also takes lines that are none.
  std::int64_t request(Json json) {
    json["id"] = ++lastId_;
    send(json.dump() + '\n');
    return lastId_;
  }
  bool send(std::string_view line) const { return socket_.write(bytesOf(line)); }
  void leave() { socket_.close(); }

  // The answer to a request; events that come before it are kept in `events`. Null: none in time, or dropped.
  Json answer(std::int64_t id, Milliseconds patience = kPatience) {
    while (true) {
      Json line = next(patience);
      if (line.is_null() || (line.contains("id") && line["id"] == id)) return line;
      events.push_back(std::move(line));
    }
  }
  Json ask(const Json& json) { return answer(request(json)); }
  // -1: no answer, because the service has just died.
  int open() { return resultOf(ask({{"do", "open"}})); }
  int close() { return resultOf(ask({{"do", "close"}})); }
  Json info(int category, const Json& in = nullptr) {
    return ask({{"do", "info"}, {"category", category}, {"in", in}});
  }
  Json execute(int command, const Json& in = nullptr, int timeout = 0) {
    return ask({{"do", "execute"}, {"command", command}, {"in", in}, {"timeout", timeout}});
  }

  // The next line, whatever it is.
  Json next(Milliseconds patience = kPatience) {
    const auto end = std::chrono::steady_clock::now() + patience;
    for (std::size_t searched = 0; input_.find('\n', searched) == input_.npos;) {
      searched = input_.size();
      const auto left = std::chrono::ceil<Milliseconds>(end - std::chrono::steady_clock::now());
      char bytes[4096];
      if (!socket_ || waitForAny({socket_.descriptor()}, std::max(left, Milliseconds(0))) < 0) return nullptr;
      const ssize_t got = ::recv(socket_.descriptor(), bytes, sizeof bytes, 0);
      if (got <= 0) return nullptr;
      input_.append(bytes, static_cast<std::size_t>(got));
    }
    const auto end1 = input_.find('\n');
    Json json = Json::parse(input_.substr(0, end1));
    input_.erase(0, end1 + 1);
    return json;
  }

  std::vector<Json> events;

 private:
  static int resultOf(const Json& answer) { return answer.is_null() ? -1 : answer.value("result", -1); }

  LocalSocket socket_;
  std::string input_;
  std::int64_t lastId_ = 0;
};
