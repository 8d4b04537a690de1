#include "device-control/front/host/service_host.h"

#include <gtest/gtest.h>

#include <thread>

#include "device-control/front/testing/service_client.h"
#include "platform/testing/test_root.h"

using Json = ServiceClient::Json;
using std::chrono::milliseconds;

namespace {

// Commands: 1 waits for a cancel or time-out, 2 tells events and fails, 3 throws, 4 answers too much.
// Category 9 waits for `release`.
class Device : public ServedDevice {
 public:
  explicit Device(ServiceHost& host) : host_(host) {}

  int Open() override { return ++opened, 0; }
  int Close() override { return ++closed, 0; }
  ServiceReply GetInfo(std::uint32_t category, const JsonIn* in) override {
    if (category == 9) release.wait();
    return {0, JsonOut{{"category", category}, {"in", in != nullptr}}};
  }
  ServiceReply Execute(std::uint32_t command, const JsonIn*) override {
    started.set();
    if (command == 3) throw std::runtime_error("a fault");
    if (command == 4) return {0, JsonOut(std::string(1 << 20, 'x'))};
    if (command == 2) {
      host_.postEvent(ServiceHost::EventKind::Service, 313, {});
      host_.postEvent(ServiceHost::EventKind::Execute, 308, JsonOut{{"text", "\xFF"}});
      host_.setDeviceState(4);
      return {-302, JsonOut{{"ulAmount", 280}}};
    }
    while (!host_.isTimedOut() && !host_.isCancelRequested()) std::this_thread::sleep_for(milliseconds(1));
    return {host_.isCancelRequested() ? -4 : -48, {}};
  }
  Pace paceOf(std::uint32_t category) const override {
    return category == 9 ? Pace::Slow : category == 1 ? Pace::Instant : Pace::Plain;
  }

  std::atomic<int> opened = 0, closed = 0;
  Event started, release;

 private:
  ServiceHost& host_;
};

struct Hosted {
  TestRoot root;
  ServiceHost host{"Test", 1 << 20};
  Device device{host};
  std::string why;
  Hosted() { EXPECT_TRUE(host.start(device, why)) << why; }
  ~Hosted() { host.stop(); }
};

TEST(ServiceHost, AnswersFollowTheirEvents) {
  Hosted hosted;
  ServiceClient client, other;
  EXPECT_TRUE(client.info(1).contains("error"));  // not open
  EXPECT_EQ(client.open() + other.open(), 0);
  EXPECT_EQ(client.info(1, {{"x", 1}}), (Json{{"id", 3}, {"result", 0}, {"out", {{"category", 1}, {"in", true}}}}));
  EXPECT_EQ(client.execute(2), (Json{{"id", 4}, {"result", -302}, {"out", {{"ulAmount", 280}}}}));
  EXPECT_EQ(client.events,
            (std::vector<Json>{{{"event", 313}, {"kind", "service"}},
                               {{"event", 308}, {"kind", "execute"}, {"request", 4}, {"data", {{"text", "\uFFFD"}}}},
                               {{"event", "state"}, {"state", 4}}}));
  EXPECT_EQ(other.next(), client.events[0]);  // execute events are for the one who asked
  EXPECT_EQ(other.next(), client.events[2]);
  EXPECT_EQ(client.execute(3)["result"], -15);
  EXPECT_EQ(client.execute(4)["result"], -15);
  EXPECT_EQ(client.close() + other.close(), 0);
  EXPECT_EQ(hosted.device.opened, 1);
  EXPECT_EQ(hosted.device.closed, 1);
}

TEST(ServiceHost, CancelsWhatRunsAndWhatWaits) {
  Hosted hosted;
  ServiceClient client;
  client.open();
  const auto runs = client.request({{"do", "execute"}, {"command", 1}});
  const auto waits = client.request({{"do", "execute"}, {"command", 2}});
  hosted.device.started.wait();
  const auto slow = client.request({{"do", "info"}, {"category", 9}});
  EXPECT_EQ(client.info(1)["result"], 0);  // stands behind neither
  EXPECT_TRUE(client.ask({{"do", "cancel"}, {"request", 99}}).contains("error"));
  EXPECT_EQ(client.ask({{"do", "cancel"}, {"request", waits}})["result"], 0);
  EXPECT_EQ(client.answer(waits)["result"], -4);
  EXPECT_EQ(client.ask({{"do", "cancel"}, {"request", runs}})["result"], 0);
  EXPECT_EQ(client.answer(runs)["result"], -4);
  EXPECT_EQ(client.execute(1, nullptr, 30)["result"], -48);
  hosted.device.release.set();
  EXPECT_EQ(client.answer(slow)["result"], 0);
}

TEST(ServiceHost, AQuestionWaitsForItsOpenAndForNoCommand) {
  Hosted hosted;
  ServiceClient first, client;
  first.open();
  const auto runs = first.request({{"do", "execute"}, {"command", 1}});
  hosted.device.started.wait();
  const auto open = client.request({{"do", "open"}});
  client.request({{"do", "execute"}, {"command", 1}});
  const auto question = client.request({{"do", "info"}, {"category", 1}});
  EXPECT_TRUE(client.ask({{"do", "dance"}}).contains("error"));  // so all three have arrived
  first.request({{"do", "cancel"}, {"request", runs}});
  EXPECT_EQ(client.next()["id"], open);
  EXPECT_EQ(client.answer(question)["result"], 0);
}

TEST(ServiceHost, ARefusedCloseCancelsNothing) {
  Hosted hosted;
  ServiceClient client;
  client.open();
  const auto runs = client.request({{"do", "execute"}, {"command", 1}});
  hosted.device.started.wait();
  client.send(Json{{"id", runs}, {"do", "close"}}.dump() + '\n');
  EXPECT_TRUE(client.next().contains("error"));
  EXPECT_EQ(client.info(1)["result"], 0);
  EXPECT_FALSE(hosted.host.isCancelRequested());
  EXPECT_TRUE(client.events.empty());
}

TEST(ServiceHost, AClientHasOnlySoMuchRoomForRequests) {
  Hosted hosted;
  for (const auto& [bytes, room] : {std::pair(0, 64), std::pair(400'000, 2)}) {
    ServiceClient client, other;
    client.open(), other.open();
    const Json command{{"do", "execute"}, {"command", 1}, {"in", std::string(bytes, 'x')}};
    std::int64_t last = 0;
    for (int i = 0; i < room; ++i) last = client.request(command);
    EXPECT_TRUE(client.ask(command).contains("error"));
    EXPECT_TRUE(client.events.empty()) << "none before it was refused";
    EXPECT_EQ(other.info(1)["result"], 0);
    EXPECT_EQ(client.ask({{"do", "cancel"}, {"request", last}})["result"], 0);
    EXPECT_EQ(client.info(1)["result"], 0);
    client.request(command);
    EXPECT_EQ(client.close(), 0);
  }
}

TEST(ServiceHost, AClientThatVanishesHasClosed) {
  Hosted hosted;
  ServiceClient client, other;
  client.open(), other.open();
  client.request({{"do", "execute"}, {"command", 1}});
  client.request({{"do", "execute"}, {"command", 1}});  // must not run when nobody waits for it
  hosted.device.started.wait();
  client.leave();
  EXPECT_EQ(other.execute(2)["result"], -302);
  other.request({{"do", "execute"}, {"command", 1}});
  other.request({{"do", "open"}});
  other.leave();
  while (hosted.device.closed == 0) std::this_thread::sleep_for(milliseconds(1));
  ServiceClient last;
  EXPECT_EQ(last.open(), 0);
  EXPECT_EQ(hosted.device.closed, 1);
  EXPECT_EQ(hosted.device.opened, 2);
  hosted.device.started.reset();
  const auto runs = last.request({{"do", "execute"}, {"command", 1}});
  hosted.device.started.wait();
  hosted.host.stop();
  EXPECT_EQ(last.answer(runs)["result"], -4);
  EXPECT_EQ(hosted.device.closed, 2);
  EXPECT_TRUE(std::filesystem::is_empty(hosted.root / "run"));
}

TEST(ServiceHost, BadLinesGetAnErrorOrTheDoor) {
  Hosted hosted;
  for (const std::string& line : std::vector<std::string>{
           "{\"id\":1,", "nothing", "[1]", "\xFF\xFE", "{}", R"({"id":"1","do":"open"})", R"({"id":1.5,"do":"open"})",
           R"({"id":1,"do":"dance"})", R"({"id":1,"do":"info"})", R"({"id":1,"do":"info","category":-1})",
           R"({"id":1,"do":"info","category":4294967296})", R"({"id":1,"do":"open","extra":1})", "]]]",
           std::string(2 << 20, ' ')}) {
    ServiceClient client;
    client.send(line + '\n');
    const Json answer = client.next();
    EXPECT_TRUE(answer.is_null() || answer.contains("error")) << line.substr(0, 60) << answer;
    EXPECT_EQ(ServiceClient().open(), 0);
  }
  ServiceClient client;
  client.send("{\"id\":9223372036854775808,\"do\":\"open\"}\n");
  EXPECT_EQ(client.next()["id"], nullptr) << "no other request has failed";
  EXPECT_EQ(client.ask({{"do", "execute"}})["error"], "execute needs command");
  EXPECT_EQ(client.ask({{"do", "exceute"}})["error"], "do must be open, info, execute, cancel or close");
}

TEST(ServiceHost, ARequestIsMeasuredBeforeItIsParsed) {
  Hosted hosted;
  ServiceClient client;
  client.open();
  const auto nested = [](std::size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); };
  const std::string brackets(100, '[');
  for (const auto& [in, error] : std::vector<std::pair<std::string, std::string>>{
           {"[" + nested(14) + "," + nested(14) + "]", ""},
           {nested(16), "nested too deeply"},
           {std::string(100, ']') + brackets, "nested too deeply"},
           {R"("\")" + brackets + '"', ""},
           {R"(["\\",)" + nested(15) + "]", "nested too deeply"},
           {Json(std::vector(ServiceHost::kMostValues, 0)).dump(), "too many values"}}) {
    client.send(R"({"id":7,"do":"info","category":1,"in":)" + in + "}\n");
    EXPECT_EQ(client.next().value("error", ""), error) << in.substr(0, 60);
  }
}

TEST(ServiceHost, NobodyWaitsForAClientThatNeverReads) {
  Hosted hosted;
  ServiceClient lazy, client;
  client.open();
  for (int i = 0; i < 200; ++i) {  // far more than its socket holds: who waited for it would never go on
    hosted.host.postSystemEvent(2, 1, std::string(10'000, 'x'));
    ASSERT_EQ(client.info(1)["result"], 0);
  }
  std::size_t lines = 0;
  while (!lazy.next().is_null()) ++lines;
  EXPECT_LT(lines, 150u);  // it was dropped when 1 MiB had piled up
}

TEST(ServiceHost, Names) {
  TestRoot root;
  for (const char* name : {"Vorn", "Bill recycler_2.a-B"}) EXPECT_TRUE(ServiceHost::isName(name)) << name;
  for (const char* name : {"", "../x", "a/b", ".a", "a.", " a", "a ", "\xC3\xA4", "a\nb"})
    EXPECT_FALSE(ServiceHost::isName(name)) << name;
  EXPECT_FALSE(ServiceHost::isName(std::string(65, 'a')));
}

}  // namespace
