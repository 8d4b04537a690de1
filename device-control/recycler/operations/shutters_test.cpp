// The two shutters together. Letters of the outer one's commands are small, and 'p' is a look at its sensors.
#include <gmock/gmock.h>

#include <future>

#include "device-control/recycler/testing/marsk_faults.h"
#include "device-control/recycler/testing/shutter_stand_in.h"
#include "device-control/support/xfs_codes.h"

using testing::HasSubstr;
using Trouble = SimulatedShutter::Trouble;

namespace {

class TwoShutters : public testing::Test, public MarskRig {
 protected:
  TwoShutters() : MarskRig(128) {}
  static void set(std::string_view name, int value) { Qel_SetRegIntValue(keys::kShutter, name, value); }
  void startWithNotes() {
    EXPECT_EQ(startReady().Dispense({1}, false, delivered), 0);
    bench.takeCommands();
  }
  std::string takeMoves() {
    auto commands = bench.takeCommands();
    std::erase_if(commands, [](char mi) { return mi == 's' || mi == 'p'; });
    return commands;
  }
  int close() { return recycler->CloseShutter(kPlainMove, true, true); }
  static std::string version() { return Qel_GetRegStringValue("SOFTWARE\\ATM\\EP_Version", "VornSHUTTER", "", false); }
};

// Errors and sensor polls come in the clear: somebody at the cable can say anything in them.
TEST_F(TwoShutters, OverTheSecureChannelAnOpenShutterIsNotDenied) {
  bench.machine.with([](marsk::State& state) { state.versions.main = "V011112", state.capability = 0x11; });
  for (const int judgesFailures : {0, 1})
    for (const bool isToldSealed : {true, false}) {
      SCOPED_TRACE(formatted("%d %d", judgesFailures, isToldSealed));
      set("dwShutterLockCheckInPresent", judgesFailures);
      startWithNotes();
      bench.afterCommand = [&](char mi, DEV_RESP& response) {
        if (mi == 'E' || (mi == 'V' && !isToldSealed)) response.result = kResultDeviceError;
        if (mi == 's') response.data.at(26) = 0;
      };
      EXPECT_EQ(recycler->Present(), !isToldSealed ? xfs::kPresentUnknown : judgesFailures ? 0 : xfs::kHardwareError);
      bench.afterCommand = [](char, DEV_RESP&) {};
      EXPECT_EQ(bench.machine.takeNotes(), 1);
      EXPECT_EQ(reset(), 0);
    }
}

TEST_F(TwoShutters, EachKindGetsItsOwnCommands) {
  set("dwShutterOpenCheck", 1);
  set("dwCloseDuty", 9);
  set("dwLastPosition", 1);
  Qel_SetRegIntValue(keys::kAutoRecovery, "dwStepOperation4OutterShutter", 5);
  const struct {
    OuterKind kind;
    const char* version;
    const char* check;
    std::map<char, std::string> sent;  // class, MI, parameters and data
  } kCases[] = {
      {OuterKind::Usb, "V 01.02.03", "oc", {{'o', "A 4f 00030000 "}, {'c', "A 43 00030500 "}, {'p', "P 00 00000000 "}}},
      {OuterKind::Serial,
       "V 01.01.11",
       "h",
       {{'o', "A 4f 00030000 "},
        {'c', "A 43 00030500 05"},
        {'h', "A 48 00030000 "},
        {'d', "A 44 00000000 070948"},
        {'p', "P 53 00000000 "}}},
      {OuterKind::Tessly,
       "V 01.00.01",
       "h",
       {{'o', "A 4f 00030000 03"},
        {'c', "A 43 00030500 0503"},
        {'h', "A 48 00030000 03"},
        {'v', "A 56 00000000 "},
        {'d', "A 44 00000000 070948"},
        {'p', "P 00 00000000 "}}}};
  for (const auto& each : kCases) {
    SCOPED_TRACE(static_cast<int>(each.kind));
    bench.fit(each.kind);
    startWithNotes();
    EXPECT_EQ(version(), each.version);
    EXPECT_EQ(recycler->OpenOutterShutterCheck(), 0);
    EXPECT_EQ(takeMoves(), each.check);
    EXPECT_EQ(recycler->Present(), 0);
    EXPECT_EQ(recycler->GetShutterStatus(Shutter::Outer), kShutterOpen);
    EXPECT_EQ(bench.machine.takeNotes(), 1);
    EXPECT_EQ(close(), 0);
    EXPECT_EQ(takeMoves(), "EocF");
    EXPECT_EQ(recycler->GetShutterStatus(Shutter::Both), kShutterClosed);
    EXPECT_EQ(bench.lastSent('F').data.at(15), 1) << "the last position";
    for (const auto& [letter, expected] : each.sent) {
      const auto [command, data] = bench.lastSent(letter);
      EXPECT_EQ(
          formatted("%c %02x %s %s", command.commandClass, command.bulkMi, hexText(command.parameter), hexText(data)),
          expected);
      EXPECT_EQ(command.controlAnswerLength, 15);
    }
  }

  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == 'v') response.data.at(9) = 0;  // the other motor
  };
  startReady();
  EXPECT_EQ(hexText(bench.lastSent('d').data), "060948");
}

TEST_F(TwoShutters, AFailedOpenIsJudgedByBoth) {
  set("dwShutterLockCheckInPresent", 1);
  set("dwShutterCloseIfOutShutterFail", 1);
  const struct {
    OuterKind kind;
    Trouble inner, outer;
    int result;
    const char* moves;
    bool blind = false, forced = false;
  } kCases[] = {{OuterKind::Usb, Trouble::Works, Trouble::StaysShut, xfs::kPresentItemsLeft, "EoF"},
                {OuterKind::Serial, Trouble::Works, Trouble::StaysShut, xfs::kPresentNoItems, "EoF"},
                {OuterKind::Serial, Trouble::Works, Trouble::FallsShut, xfs::kPresentItemsLeft, "EoF"},
                {OuterKind::Tessly, Trouble::StaysShut, Trouble::Works, xfs::kPresentNoItems, "E"},
                {OuterKind::Usb, Trouble::StaysOpen, Trouble::Works, xfs::kPresentNoItems, "E"},
                {OuterKind::Tessly, Trouble::Works, Trouble::StaysOpen, 0, "Eo"},
                {OuterKind::Usb, Trouble::Works, Trouble::StaysOpen, xfs::kPresentUnknown, "EoF", true},
                {OuterKind::Usb, Trouble::StaysShut, Trouble::Works, xfs::kPresentItemsLeft, "E", false, true}};
  for (const auto& each : kCases) {
    SCOPED_TRACE(&each - kCases);
    bench.fit(each.kind);
    startWithNotes();
    bench.machine.setShutter(each.inner);
    bench.outer->machine.setTrouble(each.outer);
    if (each.forced) bench.outer->machine.forceOpen();
    bench.afterCommand = [&](char mi, DEV_RESP& response) {
      if (mi == 'p' && each.blind) response.data.resize(1);
    };
    EXPECT_EQ(recycler->Present(), each.result);
    EXPECT_EQ(takeMoves(), each.moves);
    if (each.result == 0) {
      EXPECT_GT(bench.machine.takeNotes(), 0);
    }
    bench.afterCommand = [](char, DEV_RESP&) {};
    bench.machine.setShutter(Trouble::Works);
    bench.outer->machine.setTrouble(Trouble::Works);
  }
}

TEST_F(TwoShutters, AnOpenThatNeverGetsThroughFails) {
  bench.fit(OuterKind::Usb);
  for (const auto& [retries, moves] : {std::pair(2, "Eooo"), std::pair(-1, "Eo")}) {
    Qel_SetRegIntValue(keys::kCommon, "dwOutterShutterRetryCount", retries);
    startWithNotes();
    bench.outer->endpoint.leave();
    EXPECT_EQ(recycler->Present(), xfs::kHardwareError);
    EXPECT_EQ(takeMoves(), moves);
    EXPECT_EQ(status().device, kDeviceOffline);
    EXPECT_EQ(recycler->GetErrorCode(), "9513500");
    EXPECT_EQ(recycler->GetShutterStatus(Shutter::Both), kShutterUnknown);
    EXPECT_EQ(reset(), xfs::kHardwareError);
    bench.outer->endpoint.comeBack();
    EXPECT_EQ(status().device, kDeviceOnline);
  }
}

TEST_F(TwoShutters, CloseInTheOrderOfTheirSettings) {
  const struct {
    OuterKind kind;
    int sequence, afterError;
    bool hand;
    Trouble outer;
    const char* moves;
  } kCases[] = {
      {OuterKind::Usb, 0, 0, false, Trouble::Works, "cF"},     {OuterKind::Usb, 1, 0, false, Trouble::Works, "Fc"},
      {OuterKind::Usb, 2, 0, false, Trouble::Works, "cF"},     {OuterKind::Usb, 0, 0, false, Trouble::StaysOpen, "c"},
      {OuterKind::Usb, 0, 1, false, Trouble::StaysOpen, "cF"}, {OuterKind::Usb, 0, 0, true, Trouble::Works, "c"},
      {OuterKind::Serial, 0, 0, true, Trouble::Works, "Fc"},   {OuterKind::Tessly, 2, 0, true, Trouble::Works, "c"}};
  for (const auto& each : kCases) {
    SCOPED_TRACE(&each - kCases);
    set("dwShutterCloseSequence", each.sequence);
    Qel_SetRegIntValue(keys::kCommon, "dwCloseShutter4Error", each.afterError);
    bench.fit(each.kind);
    EXPECT_EQ(startReady().OpenShutter(kPlainMove, false), 0);
    takeMoves();
    bench.outer->machine.setTrouble(each.outer);
    bench.machine.with([&](marsk::State& state) { state.handInSlot = each.hand; });
    EXPECT_EQ(close(), each.hand || each.outer != Trouble::Works ? xfs::kHardwareError : 0);
    EXPECT_EQ(takeMoves(), each.moves);
    bench.outer->machine.setTrouble(Trouble::Works);
    bench.machine.with([](marsk::State& state) { state.handInSlot = false; });
  }
}

TEST_F(TwoShutters, TheStatusShowsOneThatWasBrokenOpen) {
  Qel_SetRegIntValue(keys::kCommon, "dwHWErrorIfShutterOpen", 1);
  bench.fit(OuterKind::Usb);
  for (const int both : {0, 1}) {
    set("dwDualShutterStatusOpen", both);
    startReady();
    bench.outer->machine.forceOpen();
    EXPECT_EQ(status().output.shutter, both ? kShutterClosed : kShutterOpen);
    EXPECT_EQ(status().device, kDeviceOnline);
    EXPECT_EQ(status().device, kDeviceError);
    EXPECT_EQ(extraValues.of(xfs::kCdmStatus).at("ErrorCode"), "9513700");
    EXPECT_EQ(extraValues.of(xfs::kCdmStatus).at("OuterShutter"), "OPEN");
    EXPECT_EQ(reset(), 0);
    EXPECT_EQ(status().device, kDeviceOnline);
  }
  bench.outer->machine.forceOpen();
  EXPECT_EQ(reset(), 0);
  EXPECT_FALSE(bench.outer->machine.isOpen()) << "also without an initialise";
}

TEST_F(TwoShutters, OneThatResetsItselfIsPolledUntilTheEnd) {
  bench.fit(OuterKind::Usb);
  Qel_SetRegIntValue(CQelDevCommWrapper::keyOf("qel Shutter"), "dwShutterEPReset", 1);
  std::promise<void> polled;
  std::once_flag once;
  bench.afterCommand = [&](char, DEV_RESP&) { std::call_once(once, [&] { polled.set_value(); }); };
  start();
  polled.get_future().wait();
  EXPECT_EQ(bench.takeCommands().front(), 'p');

  EXPECT_EQ(recycler->OpenShutter(kPlainMove, false), 0);
  EXPECT_EQ(recycler->ResetOutterShutter(), 0);
  EXPECT_EQ(takeMoves(), "EocF");
  recycler->DisconnectDevice();
  recycler.reset();
  EXPECT_EQ(takeMoves(), "t");
  EXPECT_EQ(hexText(bench.lastSent('t').command.parameter), "01000000");
}

TEST_F(TwoShutters, OneWithALibraryIsConnectedAgainAndNeverTakenForOpen) {
  const ShutterStandIn library(bench.root);
  startWithNotes();
  EXPECT_EQ(library.takeCalls(), "C)(sICsV");
  EXPECT_EQ(version(), "1.2");
  library.play("hiccup");
  EXPECT_EQ(recycler->OpenShutter(kHandBack, false), 0);
  EXPECT_EQ(library.takeCalls(), "O)(sIOss");
  EXPECT_EQ(close(), 0);

  const struct {
    const char* trouble;
    int plain, judged;
  } kCases[] = {{"stays-shut", xfs::kHardwareError, xfs::kPresentItemsLeft},
                {"unplugged", xfs::kHardwareError, xfs::kPresentUnknown},
                {"", 0, 0}};
  for (const auto& [trouble, plain, judged] : kCases) {
    library.play(trouble);
    EXPECT_EQ(recycler->OpenShutter(kHandBack, false), plain) << trouble;
    EXPECT_EQ(recycler->OpenShutter(kHandBack, true), judged) << trouble;
  }
}

void startPaid(MarskRig& rig) {
  Qel_SetRegIntValue(keys::kShutter, "dwShutterLockCheckInPresent", 1);
  rig.bench.fit(OuterKind::Usb);
  rig.startReady().Dispense({10}, false, rig.delivered);
}

const FaultedOperation kOperations[] = {
    {.name = "Present",
     .exchanges = "spEo",
     .prepare = startPaid,
     .run = [](MarskRig& rig) { return rig.recycler->Present(); },
     .isDone = [](MarskRig& rig) { return rig.bench.isShutterOpen() && rig.bench.outer->machine.isOpen(); }},
    {.name = "Close",
     .exchanges = "cF",
     .prepare = [](MarskRig& rig) { startPaid(rig), rig.recycler->Present(); },
     .run = [](MarskRig& rig) { return rig.recycler->CloseShutter(kPlainMove, true, true); },
     .isDone = [](MarskRig& rig) { return !rig.bench.isShutterOpen() && !rig.bench.outer->machine.isOpen(); }}};
INSTANTIATE_TEST_SUITE_P(OuterShutter, MarskFaults, MarskFaults::over(kOperations), MarskFaults::nameOf);

}  // namespace
