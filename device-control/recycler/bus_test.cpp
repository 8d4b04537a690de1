// The recycler through the built communication library, with the program `simulator` at the other end of the bus.
#include <gtest/gtest.h>

#include <atomic>

#include "device-control/recycler/marsk.h"
#include "device-control/recycler/testing/firmware_images.h"
#include "device-control/recycler/testing/marsk_settings.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/xfs_codes.h"
#include "host-identity/testing/made_up_host.h"
#include "platform/files.h"
#include "platform/ini_file.h"
#include "platform/picture.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/marsk/marsk.h"
#include "simulator/plug.h"
#include "simulator/secure_peer.h"

namespace {

class Bus : public testing::TestWithParam<const char*> {};
INSTANTIATE_TEST_SUITE_P(Codes, Bus, testing::Values("Marsk-40", "Marsk"));

TEST_P(Bus, PaysPresentsAndRejects) {
  TestRoot root;
  const SimulatedBus simulator(GetParam());
  simulator.tell("heal");  // it is there
  writeMarskSettings(std::string_view(GetParam()) == "Marsk" ? 128 : 40);
  Qel_SetRegIntValue(keys::kShutter, "dwShutterLockCheckInPresent", 1);
  CQelVornProperty options;
  ExtraValues extraValues;
  CMarsk recycler(options, extraValues);
  Delivered delivered;
  const auto count = [&](std::size_t unit) {
    const auto record = std::make_unique<OPERATIONINFO>();
    recycler.GetOperationInfo(*record);
    return record->physicalUnits[unit].ulCount;
  };
  ASSERT_EQ(recycler.ConnectDevice(), 0);
  ASSERT_EQ(recycler.Initialize(true, false), 0);

  EXPECT_EQ(recycler.Dispense({10}, false, delivered), 0);
  EXPECT_EQ(delivered.amount, 1000u);
  EXPECT_EQ(recycler.Present(), 0);
  EXPECT_EQ(simulator.tell("take-notes"), "10");
  EXPECT_EQ(recycler.CloseShutter(0, false, false), 0);
  EXPECT_EQ(recycler.Ready(), 0);
  EXPECT_EQ(count(0), 990);

  simulator.tell("reject-next 1");
  EXPECT_EQ(recycler.Dispense({10}, false, delivered), 0);
  simulator.tell("shutter falls-shut");
  EXPECT_EQ(recycler.Present(), xfs::kPresentItemsLeft);
  simulator.tell("shutter works");
  EXPECT_EQ(recycler.Reject(), 0);
  EXPECT_EQ(simulator.tell("contents"),
            "A=979 B=1000 C=1000 D=1000 E=1000 reject=11 retract=0 forgery=0 escrow=0 path=0 slot=0 shutter=shut");
  EXPECT_EQ(count(0), 979);
  EXPECT_EQ(count(kRejectUnit), 11);
  EXPECT_EQ(simulator.tell("runs 7"), "2");
}

TEST(CheckerOnTheBus, GivesItsPicturesAndMayLeaveMeanwhile) {
  TestRoot root;
  const SimulatedBus simulator(std::vector<std::string>{"Marsk", "Ferow"});
  for (const auto* hand : {"image-size 100 40", "colour on"}) EXPECT_EQ(simulator.tell("Ferow", hand), "done");
  writeMarskSettings(128);
  Qel_SetRegIntValue(keys::kSysConfig, "dwBillChecker", 1);
  Qel_SetRegIntValue(keys::kCommon, "dwNoteSerialImage", 0x20);
  Qel_SetRegIntValue(keys::kBcConfig, "dwSerialNumber", 0x02);
  Qel_SetRegIntValue(keys::kBcConfig, "dwEnableSerial4INIFile", 1);
  Qel_SetRegIntValue(keys::kSerialNumber, "dwEnableSerialImageToJPG", 1);
  for (const bool leaves : {false, true}) {
    if (leaves) Qel_SetRegIntValue(keys::kBcConfig, "dwTimeout4SerialImage", 200);
    CQelVornProperty options;
    ExtraValues extraValues;
    CMarsk recycler(options, extraValues);
    ASSERT_EQ(recycler.ConnectDevice(), 0);
    ASSERT_EQ(recycler.Initialize(true, false), 0);
    if (leaves) simulator.tell("Ferow", "leave-meanwhile 0 mi=F");

    Delivered delivered;
    EXPECT_EQ(recycler.Dispense({2}, false, delivered), 0);
    EXPECT_EQ(delivered.amount, 200u);
    EXPECT_EQ(recycler.GetErrorCode(), "0000000");
    const auto file = IniFile::load(options.GetIniFile4SNDir() / "SNRInfo.ini").get("LEVEL4_002", "ImageFile", "none");
    EXPECT_EQ(file.empty(), leaves);
    const auto jpeg = readFile(file).value_or("");
    const auto picture = pictureOf(bytesOf(std::string_view(jpeg))).value_or(Picture());
    EXPECT_EQ(formatted("%d x %d x %d", picture.width, picture.height, picture.channels),
              leaves ? "0 x 0 x 1" : "100 x 40 x 3");
    simulator.tell("Ferow", "return");
    EXPECT_EQ(recycler.Reject(), 0);
  }
}

class FirmwareOnTheBus : public testing::TestWithParam<const char*> {};
INSTANTIATE_TEST_SUITE_P(Channels, FirmwareOnTheBus, testing::Values("Marsk", "Marsk-secure"));

TEST_P(FirmwareOnTheBus, ArrivesByteForByteAndOnce) {
  TestRoot root;
  known::writeKeys(root.path());
  MadeUpHost host(root.path());
  host.giveIdentity();
  const SimulatedBus simulator(std::vector<std::string>{GetParam(), "Ferow", "Shutter"});
  simulator.tell("heal");
  writeMarskSettings(128);
  Qel_SetRegIntValue(keys::kSysConfig, "dwBillChecker", 1);
  Qel_SetRegIntValue(keys::kSysConfig, "dwOutterShutter", 1);
  shortenDownloadWaits();
  CQelVornProperty options;
  const auto drop = [&](const std::string& name, const std::string& label, std::size_t size) {
    const auto image = dropImage(options.GetEPDownloadDir() / name, label, size);
    return formatted("%d bytes, CRC %04X", size, crc16(bytesOf(std::string_view(image))));
  };
  const std::string version = std::string_view(GetParam()) == "Marsk" ? "D011113" : "V011113";
  const auto main = drop("EPAP-Marsk-MAINBD-" + version + ".bin", "main=" + version, 2 << 20);
  const auto application = drop("EPAP-Tibrant02-V010400.bin", "application=V010400", 30'001);
  const auto database = drop("EPDB-Tibrant02-USD-REAL-V010204.dat", "USD=V010204", 7000);
  drop("EPAP-Marsk-Quess-V010204.bin", "shutter=V010204", 8193);

  ExtraValues extraValues;
  CMarsk recycler(options, extraValues);
  ASSERT_EQ(recycler.ConnectDevice(), 0);
  ASSERT_EQ(recycler.Initialize(true, false), 0);
  EXPECT_EQ(simulator.tell("image D"), main);
  EXPECT_EQ(simulator.tell("runs D"), "1");
  EXPECT_EQ(simulator.tell("Ferow", "image 0"), application);
  EXPECT_EQ(simulator.tell("Ferow", "image 128"), database);
  EXPECT_EQ(simulator.tell("Ferow", "runs D"), "2");
  const auto requests = simulator.tell("Ferow", "requests");
  EXPECT_NE(requests.find(" Cc051", requests.rfind(" O44")), requests.npos) << "'Q' follows the last 'D'";
  EXPECT_EQ(simulator.tell("Shutter", "runs D"), "5");
  EXPECT_TRUE(recycler.IsFirmwareVersionAtLeast("011113"));

  Delivered delivered;
  EXPECT_EQ(recycler.Dispense({10}, false, delivered), 0);
  EXPECT_EQ(recycler.Present(), 0);
  EXPECT_EQ(simulator.tell("take-notes"), "10");
}

struct Keys {
  TestRoot root;
  MadeUpHost host{root.path()};
  explicit Keys(int codes) {
    known::writeKeys(root.path());
    host.giveIdentity();
    writeMarskSettings(codes);
    Qel_SetRegIntValue(keys::kCommon, "dwUseSystemInfo", 0);
  }
};

struct LyingMarsk : SimulatedMarsk {
  using SimulatedMarsk::SimulatedMarsk;
  std::atomic<bool> deniesSlot = false;  // in the polls, as somebody at the cable can have it
  std::vector<Byte> sensors() override {
    auto sensors = SimulatedMarsk::sensors();
    if (deniesSlot) sensors[5] = sensors[7] = 0;
    return sensors;
  }
};

// A device of the field takes orders only over its secure channel, the old or the new one.
class SecureBus : public Keys, public testing::TestWithParam<std::tuple<int, int>> {
 protected:
  SecureBus() : Keys(codes()), machine(codes()) {
    machine.with([](marsk::State& state) {
      state.versions.main = "V011112";
      state.capability = static_cast<Byte>(channel());
    });
    EXPECT_EQ(recycler.ConnectDevice(), 0);
  }
  static int channel() { return std::get<0>(GetParam()); }
  static int codes() { return std::get<1>(GetParam()); }
  int notesIn(std::size_t unit) {
    return machine.with([&](marsk::State& state) { return countOf(state.units[unit].notes); });
  }

  LyingMarsk machine;
  SecurePeer peer;
  UsbEndpoint endpoint{machine, kCommonFraming, &peer};
  const Plug plug{endpoint, root / "usb", {"qel GVorn"}};
  CQelVornProperty options;
  ExtraValues extraValues;
  CMarsk recycler{options, extraValues};
  Delivered delivered;
};
INSTANTIATE_TEST_SUITE_P(Channels, SecureBus, testing::Combine(testing::Values(0x10, 0x12), testing::Values(40, 128)));

TEST_P(SecureBus, PaysAndComesBackAfterAPowerCut) {
  ASSERT_EQ(recycler.Initialize(true, false), 0);
  EXPECT_EQ(recycler.Dispense({10}, false, delivered), 0);
  EXPECT_EQ(delivered.amount, 1000u);
  const auto requests = endpoint.requests();
  const auto opening = std::ranges::find_if(
      requests, [](const auto& request) { return request.pipe == 'O' && request.bytes.at(0) == 0xC1; });
  ASSERT_NE(opening, requests.end());
  EXPECT_EQ(opening->bytes.size() > 100, channel() == 0x12) << "the new channel also tells which host this is";

  endpoint.restart(std::chrono::milliseconds(100));
  EXPECT_EQ(recycler.Reject(), 0);
  EXPECT_EQ(notesIn(marsk::kRejectUnit), 10);
}

// Only a payout that breaks off on its way wants a reset.
TEST_P(SecureBus, ACutWriteCostsAMoment) {
  const auto cut = [&](std::string_view commands) {
    for (const char mi : commands) endpoint.fault({FaultKind::PartialWrite, 10, 1, mi});
  };
  cut("RWI9");
  ASSERT_EQ(recycler.Initialize(true, false), 0);
  cut("6EF9");
  EXPECT_EQ(recycler.Dispense({10}, false, delivered), 0);
  EXPECT_EQ(recycler.Present(), 0);
  EXPECT_EQ(machine.takeNotes(), 10);
  EXPECT_EQ(recycler.CloseShutter(0, false, false), 0);
  EXPECT_EQ(recycler.Ready(), 0);

  cut("1EF23");
  EXPECT_EQ(recycler.CashInStart(true), 0);
  EXPECT_TRUE(recycler.SetCashInStatus(kCashInActive, xfs::kCimCashInStart));
  EXPECT_EQ(recycler.OpenShutter(kForInsertion, false), 0);
  EXPECT_EQ(machine.insertNotes(100, 3), 3);
  EXPECT_EQ(recycler.CloseShutter(kPlainMove, true, false), 0);
  NOTENUMBERLIST notes;
  EXPECT_EQ(recycler.CashIn(notes, false), 0);
  EXPECT_EQ(notes.total(), 3);
  EXPECT_EQ(recycler.CashInEnd(), 0);
  EXPECT_EQ(notesIn(0), 993);

  cut("7");
  EXPECT_NE(recycler.Dispense({10}, false, delivered), 0);
  EXPECT_EQ(notesIn(0), 993);
  cut("IAB");
  EXPECT_EQ(recycler.Reset(kResetDispenserDefault, 1, {.area = kToRetractUnit}), 0);
  EXPECT_EQ(recycler.Dispense({10}, false, delivered), 0);
}

// The next customer would get it on top of his own.
TEST_P(SecureBus, APayoutThatThePollsDenyIsNotForgotten) {
  machine.with([](marsk::State& state) { state.namesNotes = false; });  // in its answers
  ASSERT_EQ(recycler.Initialize(true, false), 0);
  const auto reset = [&] { return recycler.Reset(kResetDispenserDefault, 1, {.area = kToRetractUnit}); };
  const auto pays = [&] { return recycler.Dispense({2}, false, delivered); };
  ASSERT_EQ(pays(), 0);
  machine.deniesSlot = true;
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(pays(), xfs::kHardwareError);
    EXPECT_EQ(recycler.OpenShutter(kForInsertion, false), xfs::kHardwareError);
    EXPECT_FALSE(machine.with([](marsk::State& state) { return state.shutterOpen; }));
    EXPECT_EQ(reset(), 0) << "it finds nothing";
  }
  EXPECT_EQ(notesIn(0), 998);
  machine.deniesSlot = false;
  EXPECT_EQ(reset(), 0);
  ASSERT_EQ(pays(), 0);

  // Somebody has emptied the slot by hand.
  machine.with([](marsk::State& state) { state.shutterOpen = true; });
  EXPECT_EQ(machine.takeNotes(), 2);
  machine.with([](marsk::State& state) { state.shutterOpen = false; });
  EXPECT_EQ(recycler.OpenShutter(kForInsertion, false), 0);
  EXPECT_EQ(recycler.CloseShutter(kPlainMove, true, false), 0);
  EXPECT_EQ(pays(), 0);
}

}  // namespace
