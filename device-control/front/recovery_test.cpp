// The whole way behind an outer shutter, and back: QelVorn and the program `simulator`.
#include <gmock/gmock.h>

#include <optional>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/front/testing/terminal.h"
#include "device-control/recycler/testing/shutter_stand_in.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "host-identity/testing/made_up_host.h"
#include "installation/testing/installed_root.h"
#include "platform/settings.h"
#include "platform/testing/traces.h"

using Json = ServiceClient::Json;
using testing::HasSubstr;

namespace {

// The root is as it was made; all else is what a test sets.
class Installed : public testing::Test {
 protected:
  Installed() { host.giveIdentity(); }
  ~Installed() override { service.reset(); }  // while its devices are there

  static void set(std::string_view name, int value) { Qel_SetRegIntValue(keys::kCommon, name, value); }
  void plugIn(const std::vector<std::string>& devices) {
    bus.emplace(devices);
    bus->tell("heal");
  }
  void start() {
    service.emplace(Program::folder() / "QelVorn", std::vector<std::string>{"SERVICE:Test"});
    terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
  }
  void startFilled(const std::vector<std::string>& devices) {
    plugIn(devices);
    start();
  }
  int pay(int amount) {
    const Json money{{"cCurrencyID", "USD"}, {"ulAmount", amount}};
    return terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}});
  }
  void payAndTake() {
    terminal.heard();
    EXPECT_EQ(pay(380), 0);
    EXPECT_EQ(bus->tell("take-notes"), "6");
    EXPECT_TRUE(terminal.hears("309 0"));
    EXPECT_THAT(bus->tell("contents"), HasSubstr("shutter=shut"));
  }
  int retract(int command, int area) {
    return terminal.result(command, {{"fwOutputPosition", 0}, {"usRetractArea", area}, {"usIndex", 1}});
  }
  void await(const char* field, int state) {
    while (terminal.ask(301)[field] != state) std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }

  InstalledRoot root;
  MadeUpHost host{root.path()};
  std::optional<SimulatedBus> bus;
  std::optional<Program> service;
  Terminal terminal;
};

TEST_F(Installed, PaysOnItsDefaults) {
  Settings::ofInstallation().remove(keys::kCount, "dwDisableClearAllCount");
  plugIn({"Marsk", "Shutter", "Ferow"});
  start();
  EXPECT_EQ(bus->tell("runs P"), "1");
  service.reset();
  for (const char* cassette : {"A", "B", "C", "D", "E"}) bus->tell(std::string("fill ") + cassette + " 1000");
  start();
  payAndTake();
  EXPECT_EQ(bus->tell("Shutter", "runs O"), "1");
  EXPECT_EQ(bus->tell("Shutter", "contents"), "shutter=shut");
}

TEST_F(Installed, FindsTheShutterThatIsThere) {
  startFilled({"Marsk-secure", "Tessly", "Ferow"});
  payAndTake();
  EXPECT_EQ(Qel_GetRegIntValue(keys::kSysConfig, "dwOutterShutter", 0, false), 3);
}

TEST_F(Installed, PaysBehindAShutterOnASerialLine) {
  Qel_SetRegIntValue(keys::kSysConfig, "dwOutterShutter", 2);
  Qel_SetRegStringValue("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\qel SerialShutter", "PortNumber",
                        (root / "usb/COM1").string());
  Qel_SetRegIntValue(keys::kShutter, "dwShutterLockCheckInPresent", 1);
  startFilled({"Marsk", "SerialShutter", "Ferow"});
  payAndTake();
  bus->tell("SerialShutter", "shutter stays-shut");
  EXPECT_EQ(pay(100), -320);
}

TEST_F(Installed, PaysBehindAShutterWithALibraryAndWithoutThat) {
  const ShutterStandIn library(root);
  startFilled({"Marsk", "Ferow"});
  payAndTake();
  EXPECT_THAT(library.takeCalls(), HasSubstr("O"));
  Qel_SetRegStringValue(keys::kSysConfig, "szShutterDLLName", "Missing.dll");
  start();
  payAndTake();
  EXPECT_THAT(tracesOf(root), HasSubstr("Without its library Missing.dll the outer shutter isn't driven"));
}

TEST_F(Installed, WithoutItsKeyNothingCountsAsPresented) {
  std::filesystem::remove(root / "keys/secure-channel.ini");
  startFilled({"Marsk", "Shutter", "Ferow"});
  EXPECT_NE(pay(380), 0);
  EXPECT_NE(terminal.ask(309, {{"fwPosition", 0}})["wPresentState"], 1);
  EXPECT_EQ(Qel_GetRegStringValue(keys::kErrorCode, CQelVornProperty().GetCDM(), "", false), "9513500");
  EXPECT_EQ(bus->tell("take-notes"), "0");
}

TEST_F(Installed, BlamesNoRequestWhileItKnowsNoCashUnits) {
  plugIn({"Marsk", "Shutter", "Ferow"});
  bus->tell("fail-next V 123456");
  start();
  const Json ownCounts{{"cCurrencyID", "USD"}, {"lpulValues", {1}}};
  EXPECT_EQ(pay(380), -306);
  EXPECT_EQ(terminal.result(301, {{"usMixNumber", 0}, {"lpDenomination", ownCounts}}), -306);
}

TEST_F(Installed, TellsAShutterThatResetsItselfOfItsEnd) {
  Qel_SetRegIntValue("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\qel Shutter", "dwShutterEPReset", 1);
  startFilled({"Marsk", "Shutter", "Ferow"});
  payAndTake();
  EXPECT_EQ(service->end(SIGTERM), 0);
  EXPECT_EQ(bus->tell("Shutter", "runs T"), "1");
}

TEST_F(Installed, RetractsWhatACustomerLeaves) {
  set("dwDeviceStopIfUnknownDetected4RT", 1);
  startFilled({"Marsk", "Shutter", "Ferow"});
  EXPECT_EQ(pay(1000), 0);
  EXPECT_EQ(retract(305, 1), 0);
  EXPECT_THAT(bus->tell("contents"), HasSubstr("retract=10 forgery=0 escrow=0 path=0 slot=0 shutter=shut"));
  EXPECT_EQ(terminal.ask(303)["lppList"][6]["ulCount"], 1);

  EXPECT_EQ(pay(1000), 0);
  EXPECT_EQ(bus->tell("insert-notes 0 1"), "1");
  EXPECT_EQ(retract(305, 1), -14);
  start();
  EXPECT_EQ(pay(100), -14);
  EXPECT_EQ(bus->tell("clear-escrow"), "11");
  await("fwIntermediateStacker", 0);
  payAndTake();
}

TEST_F(Installed, RetractsIntoTheStackerByEitherWay) {
  Qel_SetRegIntValue(keys::kRetract, "dwRetractToCSM", 1);
  startFilled({"Marsk", "Shutter", "Ferow"});
  EXPECT_EQ(pay(1000), 0);
  EXPECT_EQ(retract(1305, 4), 0);
  EXPECT_THAT(bus->tell("contents"), HasSubstr("escrow=0 path=0 slot=10 shutter=shut"));
  Qel_SetRegIntValue(keys::kRetract, "dwRetractToCSM", 2);
  start();
  EXPECT_EQ(retract(1305, 4), 0);
  EXPECT_THAT(bus->tell("contents"), HasSubstr("escrow=10 path=0 slot=0"));
}

TEST_F(Installed, TellsNoMoneyThatLiesInTheRejectUnit) {
  startFilled({"Marsk", "Shutter", "Ferow"});
  bus->tell("jam-after 4 123456");
  EXPECT_EQ(pay(1000), -14);
  EXPECT_EQ(terminal.out["ulAmount"], 0);
  EXPECT_TRUE(terminal.hears("315 0"));
  EXPECT_THAT(bus->tell("contents"), HasSubstr("reject=5"));
}

TEST_F(Installed, DoesNotCallAStuckNoteTaken) {
  set("dwAutoRejectIfDispenseErr", 0);
  startFilled({"Marsk", "Shutter", "Ferow"});
  EXPECT_EQ(terminal.result(1301, Json::object()), 0);
  bus->tell("jam-after 0 123456");
  EXPECT_EQ(pay(1000), -14);
  EXPECT_THAT(bus->tell("contents"), HasSubstr("path=1 slot=0"));
  EXPECT_EQ(terminal.result(304), -14);
  EXPECT_EQ(retract(305, 1), -14);
  EXPECT_EQ(terminal.ask(1307)["wStatus"], 4) << "it may be a customer's: nobody has retracted it";
  EXPECT_EQ(retract(1305, 1), -14);
  EXPECT_EQ(terminal.result(321), 0);
  EXPECT_EQ(terminal.result(304), -316);
}

}  // namespace
