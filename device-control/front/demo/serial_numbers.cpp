// A chapter of the demo: a bank wants to know which notes a customer was given. Ends with 1 as soon as a step answers
// otherwise than told.
#include <fmt/core.h>

#include "device-control/front/demo/stage.h"
#include "platform/files.h"
#include "platform/text.h"

using Json = ServiceClient::Json;

namespace {

void readSerialNumbersOfPayouts() {
  Qel_SetRegIntValue(keys::kBcConfig, "dwSerialNumber", 0x02);
  Qel_SetRegIntValue(keys::kCommon, "dwNoteSerialImage", 0x1000);  // the files stay plain text
}

// Each note has two lines; the sum stands behind the last one.
std::string numbersIn(const std::string& list) {
  const auto lines = split(list, "\r\n");
  std::string numbers;
  for (std::size_t i = 0; i + 2 < lines.size(); i += 2) numbers += (i ? " " : "") + split(lines[i], ",").at(1);
  return numbers;
}

void payOut() {
  Stage stage(readSerialNumbersOfPayouts);
  auto& terminal = stage.terminal;

  fmt::print("A bank has switched serial numbers on\n");
  expect(terminal.open() == 0, "the service is open");
  const auto own = terminal.ask(301)["lpszExtra"].value("SerialNo", "");
  expect(own == "SIMMARSK01", "the recycler itself has the number " + own);

  fmt::print("A customer is given 250\n");
  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 250}};
  expect(terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}}) == 0 &&
             stage.bus.tell("take-notes") == "3" && terminal.hears("309 0"),
         "he takes three notes");

  fmt::print("Later he says that one of them was forged\n");
  const auto folder = stage.root / "Oscavel/Exe/Tibrant/SERIALNUMBERS";
  const std::string line(trimmed(readFile(fileEndingIn(folder, ".txt")).value_or("")));
  expect(line.find("_OUT_003_O_0000000250_") == 6, "the day's transaction file has the line " + line);
  const auto list = fileEndingIn(folder, ".list");
  const auto numbers = numbersIn(readFile(list).value_or(""));
  expect(numbers == "AB00000001 AB00000002 AB00000003", list.filename().string() + " names his notes: " + numbers);
  stage.end();
}

}  // namespace

int main() { return tellChapter(payOut); }
