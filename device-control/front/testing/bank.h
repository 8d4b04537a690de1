// For stories of the operator and the bank: a world with an application that has opened the service, and its words.
#pragma once

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <thread>

#include "device-control/front/testing/terminal.h"
#include "device-control/front/testing/world.h"
#include "platform/testing/program.h"

// While it lives, a service that starts finds the stand-in for the signature library: in this process, since it is
// loaded already, and in another by its search path.
class SignatureStandIn {
 public:
  SignatureStandIn() { ::setenv("LD_LIBRARY_PATH", folder_.c_str(), 1); }
  ~SignatureStandIn() {
    ::unsetenv("LD_LIBRARY_PATH");
    if (library_) ::dlclose(library_);
  }
  SignatureStandIn(const SignatureStandIn&) = delete;
  SignatureStandIn& operator=(const SignatureStandIn&) = delete;

 private:
  const std::filesystem::path folder_ = Program::folder() / "../stand-ins/signatures";
  void* const library_ = ::dlopen((folder_ / "libgbrs.so").c_str(), RTLD_NOW);
};

inline Setting common(const char* name, int value) { return {keys::kCommon, name, value}; }

inline ServiceClient::Json payoutOf(int amount, const std::string& currency = "CNY", int mix = 1, bool present = true) {
  return {{"usMixNumber", mix},
          {"bPresent", present},
          {"lpDenomination", {{"cCurrencyID", currency}, {"ulAmount", amount}}}};
}
inline ServiceClient::Json allNotesOf(int unit) {
  return {{"usNumberSource", unit}, {"lppReplenishTargets", ServiceClient::Json::array({{{"bRemoveAll", true}}})}};
}
// Of 1319. The references get their orientations in turn.
inline ServiceClient::Json comparisonOf(const std::vector<std::string>& references,
                                        const std::vector<std::string>& candidates) {
  ServiceClient::Json input;
  for (int orientation = 1; const auto& each : references)
    input["lppP6ReferenceSignatures"].push_back({{"dwOrientation", orientation++}, {"lpSignature", each}});
  for (const auto& each : candidates) input["lppP6Signatures"].push_back({{"lpSignature", each}});
  return input;
}

template <class Condition>
bool eventually(const Condition& condition) {
  for (int i = 0; i < 4000; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(5)))
    if (condition()) return true;
  return false;
}

struct Bank : Terminal {
  explicit Bank(World::Kind kind, const std::vector<Setting>& settings = {}, const Fittings& fittings = {})
      : Terminal("nobody"), world(World::of(kind, settings, fittings)) {
    connect();
  }
  void restart() {
    world->restartService();
    connect();
  }

  Json payout(int amount, bool present = true) const { return payoutOf(amount, world->currency(), 1, present); }
  Json unit(int number) { return ask(303)["lppList"][number - 1]; }
  Json presented() { return ask(309, {{"fwPosition", 0}}); }
  int cashInState() { return ask(1307)["wStatus"]; }

  std::int64_t begin(int command, const Json& in = nullptr, int timeout = 0) {
    return request({{"do", "execute"}, {"command", command}, {"in", in}, {"timeout", timeout}});
  }
  int end(std::int64_t id) {
    const auto early = std::ranges::find_if(events, [&](const Json& line) { return line.value("id", Json()) == id; });
    const Json line = early == events.end() ? answer(id) : *early;
    out = line.value("out", Json());
    return line.value("result", 1);
  }
  // Every event since the last call, but those about changed units.
  Words told() {
    Words words;
    for (const Json& event : std::exchange(events, {})) {
      const auto word = wordOf(event);
      if (word != "state" && !word.starts_with("304:") && !word.starts_with("1304:")) words.push_back(word);
    }
    return words;
  }
  // Somebody takes the notes as soon as he can reach them.
  void take() {
    EXPECT_TRUE(eventually([&] { return world->take(); }));
  }
  void payAndTake(const Json& input) {
    EXPECT_EQ(result(302, input), 0);
    take();
    EXPECT_TRUE(hears("309 0"));
    told();
  }

  const std::unique_ptr<World> world;

 private:
  void connect() {
    static_cast<Terminal&>(*this) = Terminal::connected("Test");
    EXPECT_EQ(open(), 0);
    result(301, {{"usMixNumber", 1}, {"lpDenomination", payout(100)["lpDenomination"]}});  // waits for the monitor
    told();
  }
};
