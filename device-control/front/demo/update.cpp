// A chapter of the demo: an operator leaves new firmware on a terminal, and a bank keeps a picture of each note. Ends
// with 1 as soon as a step answers otherwise than told.
#include <fmt/core.h>

#include "device-control/front/demo/stage.h"
#include "device-control/recycler/testing/firmware_images.h"

using Json = ServiceClient::Json;

namespace {

void keepPicturesOfPayouts() {
  Qel_SetRegIntValue(keys::kSysConfig, "dwEPLog", static_cast<int>(0x84000000));
  shortenDownloadWaits();
}

void updateAndPay() {
  Stage stage(keepPicturesOfPayouts);
  auto& terminal = stage.terminal;
  const auto folder = stage.root / "Oscavel/Exe";
  const auto version = [&] { return terminal.ask(302)["lpszExtra"].value("EP", ""); };

  fmt::print("An operator leaves new firmware on the terminal\n");
  expect(terminal.open() == 0 && version() == "D011112" && terminal.close() == 0, "the main board runs D011112");
  const auto file = folder / "EPAP-Marsk-MAINBD-D011113.bin";
  dropImage(file, "main=D011113", 2 << 20);
  expect(true, "he copies " + file.filename().string() + " into the download folder");
  expect(terminal.open() == 0, "the service is opened again");
  expect(stage.bus.tell("image D").starts_with("2097152 bytes") && stage.bus.tell("runs D") == "1",
         "it has sent the 2 MB once, and waited for the recycler's restart");
  expect(version() == "D011113", "the main board runs D011113");

  fmt::print("The bank keeps a picture of each note that is paid out\n");
  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 100}};
  expect(terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}}) == 0 &&
             stage.bus.tell("take-notes") == "1" && terminal.hears("309 0"),
         "a customer takes a note of 100");
  std::filesystem::path picture;
  for (int i = 0; i < 2000 && (picture = fileEndingIn(folder, ".gbc")).empty(); ++i) ::usleep(10'000);
  expect(!picture.empty(), "the bill checker's picture of it is " + picture.lexically_relative(folder).string());
  stage.end();
}

}  // namespace

int main() { return tellChapter(updateAndPay); }
