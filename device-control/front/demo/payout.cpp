// A chapter of the demo: QelVorn serves a simulated recycler, and a program of the terminal gets money for a customer.
// Ends with 1 as soon as a step answers otherwise than told.
#include <fmt/core.h>

#include "device-control/front/demo/stage.h"

using Json = ServiceClient::Json;

namespace {

int notesIn(const Json& unit) { return unit["ulCount"].get<int>(); }

std::string contentsOf(const Json& units) {
  std::string text;
  for (std::size_t i = 0; i < 5; ++i)
    text += fmt::format("{}{} × {}", i ? ", " : "", notesIn(units[i]), units[i]["ulValues"].get<int>());
  return text;
}

std::string noteText(const Json& counts, const Json& units) {
  std::string text;
  for (std::size_t i = 0; i < counts.size(); ++i)
    if (const int count = counts[i].get<int>(); count != 0)
      text += fmt::format("{}{} × {}", text.empty() ? "" : ", ", count, units[i]["ulValues"].get<int>());
  return text;
}

void payOut() {
  Stage stage;
  auto& terminal = stage.terminal;
  const auto& bus = stage.bus;

  fmt::print("An application opens the service\n");
  expect(terminal.open() == 0, "it is open");
  expect(terminal.ask(301).value("fwDevice", 9) == 0, "the recycler is online");
  const Json units = terminal.ask(303)["lppList"];
  expect(units.size() == 7 && notesIn(units[0]) == 1000, "its cassettes hold " + contentsOf(units));

  fmt::print("It asks for 380\n");
  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 380}};
  const int result = terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}});
  expect(result == 0 && terminal.out["ulAmount"] == 380 && terminal.out["lpulValues"] == Json{3, 1, 1, 1, 0, 0, 0},
         "the customer is given " + noteText(terminal.out.value("lpulValues", Json::array()), units));
  expect(terminal.heard().back() == "313", "the application hears that notes have been presented");
  const auto areBoth = [&](const std::string& state) {
    const Json extra = terminal.ask(301)["lpszExtra"];
    return extra.value("VornShutter", "") == state && extra.value("OuterShutter", "") == state;
  };
  expect(areBoth("OPEN"), "the recycler's own shutter and the outer one stand open until they are taken");

  fmt::print("The customer takes the notes\n");
  expect(bus.tell("take-notes") == "6", "six of them");
  expect(terminal.hears("309 0"), "the application hears that they are gone");
  expect(areBoth("CLOSED"), "the outer shutter has closed, and the recycler's own behind it");
  const Json after = terminal.ask(303)["lppList"];
  expect(notesIn(after[0]) == 997 && notesIn(after[1]) == 999, "the cassettes hold " + contentsOf(after));

  fmt::print("The next customer walks away from 380\n");
  expect(terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}}) == 0,
         "the notes lie ready");
  expect(terminal.result(305, {{"fwOutputPosition", 0}, {"usRetractArea", 1}, {"usIndex", 1}}) == 0 &&
             bus.tell("contents").find("retract=6") != std::string::npos && areBoth("CLOSED"),
         "the application has them taken back: six notes lie in the retract unit");

  stage.end();
}

}  // namespace

int main() { return tellChapter(payOut); }
