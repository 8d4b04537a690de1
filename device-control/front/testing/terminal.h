// A client that tells what it heard in few words, so that a test reads like the story it checks.
#pragma once

#include <algorithm>
#include <string>
#include <thread>
#include <vector>

#include "device-control/front/testing/service_client.h"

class Terminal : public ServiceClient {
 public:
  using ServiceClient::ServiceClient;
  using Words = std::vector<std::string>;

  // Waits for a service that has just been started.
  static Terminal connected(const std::string& service) {
    for (int i = 0; i < 2000; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(5)))
      if (Terminal client(service); client) return client;
    return Terminal(service);
  }

  int result(int command, const Json& in = nullptr, int timeout = 0) {
    out = nullptr;
    const Json answer = execute(command, in, timeout);
    if (answer.contains("out")) out = answer["out"];
    return answer.value("result", 1);
  }
  Json ask(int category, const Json& in = nullptr) { return info(category, in).value("out", Json()); }

  // Each different event since the last call once, in order; state lines are left out. "304:2" is about unit 2.
  Words heard() {
    Words words;
    for (const Json& event : events)
      if (const auto word = wordOf(event); word != "state" && std::ranges::find(words, word) == words.end())
        words.push_back(word);
    events.clear();
    return words;
  }
  // Waits for an event that comes by itself; `heard` tells it together with those before it.
  bool hears(const std::string& word, Milliseconds patience = kPatience) {
    const auto said = [&](const Json& event) { return wordOf(event) == word; };
    while (std::ranges::none_of(events, said)) {
      Json line = next(patience);
      if (line.is_null()) return false;
      events.push_back(std::move(line));
    }
    return true;
  }

  static std::string wordOf(const Json& event) {
    if (!event.contains("event")) return "state";  // an answer that nobody waits for
    if (event["event"].is_string()) {
      const auto word = event["event"].get<std::string>();
      return word == "system" ? "system " + event["action"].dump() : word;
    }
    const Json data = event.value("data", Json::object());
    std::string word = event["event"].dump();
    if (data.contains("usNumber")) word += ":" + data["usNumber"].dump();
    if (data.contains("lpCashUnit"))
      word += ":" + data["lpCashUnit"]["usNumber"].dump() + "/" + data["wFailure"].dump();
    for (const char* name : {"ulAmount", "fwPosition", "usReason", "usDispNum"})
      if (data.contains(name)) word += " " + data[name].dump();
    return word;
  }

  Json out;  // of the last command
};
