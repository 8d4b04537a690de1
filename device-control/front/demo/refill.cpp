// A chapter of the demo: an operator puts in a full cassette and tells its count. Ends with 1 as soon as a step answers
// otherwise than told.
#include <fmt/core.h>

#include <thread>

#include "device-control/front/demo/stage.h"

using Json = ServiceClient::Json;

namespace {

void refill() {
  constexpr int kOk = 0, kMissing = 6, kManipulated = 9;
  Stage stage;
  auto& terminal = stage.terminal;
  const auto cassetteA = [&] { return terminal.ask(303)["lppList"][0]; };
  const auto becomes = [&](int status) {
    for (int i = 0; i < 1000 && cassetteA()["usStatus"] != status; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return cassetteA()["usStatus"] == status;
  };
  const auto hands = [&](const char* words) { return stage.bus.tell(words) == "done"; };
  const Json payout{
      {"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", {{"cCurrencyID", "USD"}, {"ulAmount", 380}}}};

  fmt::print("An operator refills\n");
  expect(terminal.open() == 0 && cassetteA()["ulCount"] == 1000,
         "the service is open, and cassette A holds 1000 × 100");
  expect(terminal.result(311, {{"lpusCUNumList", {1}}}) == 0,
         "his application begins an exchange and is told all cash units");
  Json units = terminal.out;
  expect(terminal.result(302, payout) == -317 && terminal.result(1301, Json::object()) == -1317,
         "until it ends, nothing is paid out or taken in");
  expect(hands("undock") && hands("remove-cassette A") && becomes(kMissing),
         "he pulls the recycler out, and cassette A: the service misses it");
  expect(hands("load A 2000") && hands("insert-cassette A") && hands("dock") && becomes(kManipulated),
         "he puts in one with 2000 notes: the service doesn't trust its old count");

  fmt::print("He tells the new count\n");
  units["lppList"][0]["lppPhysical"][0]["ulCount"] = 2000;
  terminal.heard();
  expect(terminal.result(312, units) == 0 && terminal.hears("304:1"),
         "the exchange ends, and the application hears that the cassette has changed");
  expect(terminal.result(321) == 0 && terminal.ask(301)["fwDevice"] == 0, "after a reset the recycler is online");
  expect(becomes(kOk) && cassetteA()["ulCount"] == 2000, "cassette A is in service with 2000 × 100");

  fmt::print("The next customer asks for 380\n");
  expect(terminal.result(302, payout) == 0 && stage.bus.tell("take-notes") == "6" && terminal.hears("309 0"),
         "he gets six notes");
  expect(cassetteA()["ulCount"] == 1997 && stage.bus.tell("contents").starts_with("A=1997 "),
         "the service counts 1997 in cassette A, and so many lie in it");
  stage.end();
}

}  // namespace

int main() { return tellChapter(refill); }
