// A terminal as a bank runs it, for the test of a whole day and the benchmark of many: QelVorn with serial numbers,
// their pictures, database and counters, and a released recycler with bill checker and outer shutter.
//
// A step that goes otherwise than it should throws, and says what it was.
#pragma once

#include <optional>
#include <stdexcept>

#include "device-control/front/testing/terminal.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "host-identity/testing/made_up_host.h"
#include "installation/testing/installed_root.h"
#include "platform/text.h"

class BankTerminal {
 public:
  using Json = ServiceClient::Json;

  BankTerminal() {
    host.giveIdentity();
    Qel_SetRegIntValue(keys::kBcConfig, "dwSerialNumber", 0x07);
    Qel_SetRegIntValue(keys::kBcConfig, "dwEnableSerial4INIFile", 1);
    Qel_SetRegIntValue(keys::kCommon, "dwNoteSerialImage", 0x3F);
    Qel_SetRegIntValue(keys::kCommon, "dwUseSnMdb", 1);
    Qel_SetRegIntValue(keys::kCommon, "dwEnableTranInfo", 1);
    hands("heal");
  }

  void launch() {
    service.emplace(Program::folder() / "QelVorn", std::vector<std::string>{"SERVICE:Test"}, root / "output");
    // Under a sanitizer it takes its time, most of it for the list of whole notes.
    while (!(terminal = Terminal::connected("Test"))) check(output().empty(), "its start: " + output());
  }
  void start() {
    launch();
    check(terminal.open() == 0, "open");
  }
  // It prints nothing by itself. A sanitizer does, also in a process that never gets to its exit code.
  void end(int signal) {
    const int code = service->end(signal);
    check(output().empty() && (code == 0 || signal == SIGKILL), formatted("it ends with %d: %s", code, output()));
  }
  std::string output() const { return readFile(root / "output").value_or(""); }
  void beginTransaction(const std::string& journal) { run(351, {{"JournalNo", journal}, {"AccountNo", "4711"}}); }

  static Json payout(int amount) {
    return {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", {{"cCurrencyID", "USD"}, {"ulAmount", amount}}}};
  }
  void payOut(int amount) {
    run(302, payout(amount));
    check(bus.tell("take-notes") != "0" && terminal.hears("309 0"), "the customer takes his notes");
  }
  void payOutAndRetract(int amount) {
    run(302, payout(amount));
    run(305, {{"usRetractArea", 1}, {"usIndex", 1}});
  }
  // Up to the count: the notes wait in the escrow. `notes` as the simulator's "insert-notes" takes them.
  void takeIn(const std::string& notes) {
    run(1301, {{"bUseRecycleUnits", true}});
    run(1306);
    check(bus.tell("insert-notes " + notes) != "0" && terminal.hears("1311"), "the customer puts notes in");
    run(1307);
    run(1302);
  }
  void payIn(const std::string& notes) {
    takeIn(notes);
    run(1303);
  }

  // Each cassette gets so many notes; the other units are emptied.
  void refill(int notes) {
    run(311, {{"lpusCUNumList", {1, 2, 3, 4, 5, 6, 7}}});
    Json units = terminal.out;
    for (int unit = 0; unit < 8; ++unit) hands(formatted("load %d %d", unit, unit < 5 ? notes : 0));
    for (int place = 0; Json & unit : units["lppList"]) {
      unit["ulCount"] = unit["ulInitialCount"] = place++ < 5 ? notes : 0;
      for (Json& physical : unit["lppPhysical"]) physical["ulCount"] = physical["ulInitialCount"] = unit["ulCount"];
    }
    run(312, units);
    run(321);
  }

  // What the two services' tables say against what lies in the device; empty when they agree.
  std::string differences() {
    const Json dispenser = terminal.ask(303)["lppList"], cashIn = terminal.ask(1303);
    const auto contents = split(bus.tell("contents"), " ");
    std::string text;
    const auto inUnit = [&](std::size_t unit) { return leadingNumber(split(contents.at(unit), "=").at(1)); };
    const auto compare = [&](int category, std::size_t unit, int told, int there) {
      if (told != there) text += formatted("%d tells %d for unit %d, not %d; ", category, told, unit + 1, there);
    };
    for (std::size_t unit = 0; unit < 6; ++unit) compare(303, unit, dispenser.at(unit).at("ulCount"), inUnit(unit));
    for (std::size_t unit = 0; unit < 5; ++unit) compare(1303, unit, cashIn.at(unit).at("ulCount"), inUnit(unit));
    int retracted = 0;  // this unit's ulCount counts retracts, and it stands for the forgery box, too
    for (const Json& kind : cashIn.at(5).at("lpNoteNumberList")) retracted += kind.at("ulCount").get<int>();
    compare(1303, 5, retracted, inUnit(6) + inUnit(7));
    return text;
  }

  void run(int command, const Json& in = nullptr) {
    terminal.heard();
    const int result = terminal.result(command, in);
    check(result == 0, formatted("command %d answers %d", command, result));
  }
  void hands(const std::string& words) { check(bus.tell(words) == "done", words); }
  static void check(bool holds, const std::string& what) {
    if (!holds) throw std::runtime_error("went wrong: " + what);
  }

  const InstalledRoot root;
  MadeUpHost host{root.path()};
  const SimulatedBus bus{std::vector<std::string>{"Marsk-secure", "Ferow", "Shutter"}};
  std::optional<Program> service;
  Terminal terminal;
};
