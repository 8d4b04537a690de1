// A chapter of the demo: a customer pays in, and one of his notes comes back. Ends with 1 as soon as a step answers
// otherwise than told.
#include <fmt/core.h>

#include "device-control/front/demo/stage.h"

using Json = ServiceClient::Json;

namespace {

void payIn() {
  Stage stage;
  auto& terminal = stage.terminal;
  const auto heldInA = [&] { return terminal.ask(1303)[0].value("ulCount", 0); };

  fmt::print("A customer pays in\n");
  expect(terminal.open() == 0 && heldInA() == 1000, "the service is open, and cassette A holds 1000 × 100");
  expect(terminal.result(1301, {{"bUseRecycleUnits", true}}) == 0 && terminal.result(1306) == 0,
         "the application begins a pay-in and has both shutters opened");
  expect(stage.bus.tell("insert-notes 100 2 and 50 1 and 0 1") == "4" && terminal.hears("1311"),
         "he puts in 2 × 100, 1 × 50 and a note from abroad; the application hears of it");

  fmt::print("The notes are counted\n");
  const Json counted = Json::array({{{"usNoteID", 1}, {"ulCount", 2}}, {{"usNoteID", 2}, {"ulCount", 1}}});
  expect(terminal.result(1307) == 0 && terminal.result(1302) == 0 && terminal.out == counted,
         "2 × 100 and 1 × 50 lie in the escrow");
  expect(terminal.heard().back() == "1309 2" && terminal.ask(1307)["usNumOfRefused"] == 1, "one note is refused");
  expect(terminal.result(1306) == 0 && stage.bus.tell("take-notes") == "1" && terminal.hears("1307") &&
             terminal.result(1307) == 0,
         "he takes it back");

  fmt::print("He agrees to 250\n");
  expect(terminal.result(1303) == 0 && terminal.ask(1307)["wStatus"] == 0, "the notes are stored");
  expect(heldInA() == 1002 && stage.bus.tell("contents").starts_with("A=1002 B=1001"),
         "cassette A holds 1002 × 100, and the next payout may give them out again");
  stage.end();
}

}  // namespace

int main() { return tellChapter(payIn); }
