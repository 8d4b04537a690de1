// A pay-in in front of the simulated device.
#include <gmock/gmock.h>

#include <future>

#include "device-control/recycler/testing/marsk_faults.h"
#include "device-control/recycler/testing/operator_rig.h"
#include "device-control/recycler/testing/pay_in_rig.h"
#include "platform/testing/replacements.h"
#include "platform/testing/traces.h"

using namespace pay_in;
using testing::HasSubstr;

namespace {

constexpr std::size_t kMode = 6, kCountReply = 20;  // places in '1' and '2', and in the answer of '2'
const std::vector<Bundle> kWithDoubted{{100, 1}, {50, 1, kCounterfeit}, {100, 1, kSuspect}, {100, 1}};

class PayingIn : public testing::TestWithParam<int>, public OperatorRig {
 protected:
  PayingIn() : OperatorRig(GetParam()) {}

  static void setSystem(std::string_view name, int value) { Qel_SetRegIntValue(keys::kSysConfig, name, value); }
  void startPayIn(bool useRecycleUnits = true) {
    startReady();
    begin(*this, useRecycleUnits);
  }
  std::string count(const std::vector<Bundle>& bundles) { return pay_in::count(*this, bundles); }
  std::string listed() { return textOf(record()->cashIn.notes); }
  std::string moves() {
    auto commands = bench.takeCommands();
    std::erase(commands, 's');
    return commands;
  }
  std::string sent(char mi, std::size_t place, std::size_t size) {
    return hexText(std::span<const Byte>(bench.lastSent(mi).data).subspan(place, size));
  }
  int retract(int command = xfs::kCimRetract, std::uint16_t area = kToRetractUnit) {
    options->SetCurrentCommand(command);
    return recycler->Retract({.area = area});
  }
  std::string levels() {
    std::vector<LevelNotes> levels;
    EXPECT_EQ(recycler->GetP6Info(levels), 0);
    std::string text;
    for (const auto& level : levels) text += formatted("L%d %s ", level.level, textOf(level.notes));
    return text;
  }
  std::string errorCode() { return Qel_GetRegStringValue(keys::kErrorCode, options->GetCIM(), "", false); }

  void changeCountAnswer(std::function<void(std::vector<Byte>&)> change) {
    bench.afterCommand = [change](char mi, DEV_RESP& response) {
      if (mi == '2') change(response.data);
    };
  }
  std::size_t escrowAt(std::size_t row) const { return (GetParam() == 40 ? 6879 : 15855) + 2 * row * GetParam(); }
};
INSTANTIATE_TEST_SUITE_P(Codes, PayingIn, testing::Values(40, 128));

TEST_P(PayingIn, CountsAndStores) {
  startPayIn();
  std::vector<Byte> answer;
  changeCountAnswer([&](const auto& data) { answer = data; });
  EXPECT_EQ(count({{100, 3}}), "1:3");
  EXPECT_EQ(moves(), "1EF2");
  EXPECT_EQ(bench.sent('1', kMode), 0u);
  EXPECT_EQ(sent('2', 0, 17), "0132c701010100c800ffffffff00000000");
  EXPECT_EQ(status().cashInStacker, kStackerNotEmpty);

  Replacements replacements(options->GetConfigDir());
  EXPECT_EQ(count({{100, 2}, {50, 1}, {0, 1}}), "1:2 2:1");
  EXPECT_EQ(replacements.take("VornOPERATIONINFO.dat"), 2) << "one before, then list and refused count together";
  EXPECT_EQ(bench.sent('1', kMode), 129u);
  EXPECT_EQ(bench.sent('2', kMode), 129u);
  EXPECT_EQ(listed(), "1:5 2:1");
  EXPECT_EQ(record()->cashIn.refused, 1);
  moves();

  EXPECT_EQ(takeOut(*this), 1);
  EXPECT_EQ(moves(), "EF") << "nothing gets ready under a note";
  EXPECT_EQ(takeOut(*this), 0);
  EXPECT_EQ(moves(), "1EF") << "an empty slot opens for the next bundle";

  EXPECT_EQ(store(*this), 0);
  EXPECT_EQ(moves(), "39");
  const auto copy = GetParam() == 40 ? hexText(std::span(answer).subspan(escrowAt(0), 486)) : std::string(972, '0');
  EXPECT_EQ(sent('3', 0, 502), "0133f201" + sent('1', 4, 2) + copy + "03000000000000000000");
  EXPECT_EQ(record()->physicalUnits[0].ulCount, 1005);
  EXPECT_EQ(record()->physicalUnits[0].ulCashInCount, 5);
  EXPECT_EQ(differences(), "");
  EXPECT_EQ(status().cashInStacker, kStackerEmpty);
}

TEST_P(PayingIn, TheEscrowBlockIsTheWholeEscrow) {
  startPayIn();
  changeCountAnswer([&](auto& data) {  // the reject unit's list begins with the same code
    putNumber(data, escrowAt(0), 2, 1);
    putNumber(data, escrowAt(kRejectUnit), 2, 2);
  });
  EXPECT_EQ(count({{100, 3}}), "1:3");
  changeCountAnswer([&](auto& data) {
    for (const auto place : {std::size_t{12}, escrowAt(0)}) putNumber(data, place, 2, 2);
  });
  EXPECT_EQ(count({{100, 1}}), "");
  EXPECT_EQ(listed(), "1:2");

  bench.afterCommand = [](char, DEV_RESP&) {};
  bench.machine.jamAfter(1, "123456");
  EXPECT_EQ(count({{100, 2}}), "(-14)1:3") << "a failed count tells what it took, too";
  EXPECT_EQ(listed(), "1:5");
}

TEST_P(PayingIn, RefusesWhatNoUnitCanTake) {
  std::string rejectNotes;
  for (int i = 1; i <= 41; ++i) rejectNotes += formatted("1/%d/1/7,", i);
  Qel_SetRegStringValue(keys::kBcConfig, "RejectNotes", rejectNotes);
  Qel_SetRegIntValue(keys::kCassette, "dwMaxCassetteB", 1000);
  startReady();
  auto types = record()->noteTypes;
  types[0].configured = 0;
  recycler->SetAllNoteType(types);
  bench.machine.removeCassette(2);
  auto locked = cim();
  locked.unitOf("D").bAppLock = 1;
  recycler->UpdateCashUnitChangeMask(Service::Cim, locked);

  begin(*this);
  EXPECT_EQ(count({{100, 1}, {50, 1}, {20, 1}, {10, 1}, {5, 1}}), "5:1") << "off, full, missing, locked";
  EXPECT_EQ(record()->cashIn.refused, 4);
  EXPECT_EQ(sent('2', 13, 14), "0401010101020101030101040100");
  EXPECT_EQ(bench.sent('2', 136), 40u);
  EXPECT_EQ(sent('2', 293, 5), "0128010700");
}

TEST_P(PayingIn, TotalsThatDisagreeAreNotBelieved) {
  set("dwCheckTEStatusWhenCount", 1);
  for (const auto& [miscount, code] : {std::pair(1, "9590800"), {198, "9590900"}, {0, "9591000"}}) {
    startPayIn();
    EXPECT_EQ(count({{100, 1}}), "1:1");
    bench.machine.miscount(miscount);
    changeCountAnswer([](auto& data) {  // neither the jam word nor the sensors show the escrow
      data.at(kCountReply + 2) = data.at(kCountReply + 219 + 1) = 0;
    });
    EXPECT_EQ(count({{100, 2}}), "(-14)");
    bench.afterCommand = [](char, DEV_RESP&) {};
    EXPECT_EQ(errorCode(), code);
    EXPECT_EQ(listed(), "1:1");
    recycler->SetCashInStatus(kCashInUnknown, xfs::kCimCashIn);
    EXPECT_EQ(status().device, kDeviceError);
    EXPECT_EQ(status().cashInStacker, kStackerNotEmpty);
    EXPECT_EQ(reset(), 0);
  }
}

TEST_P(PayingIn, ARecoveryThatLeavesNotesInTheEscrowHasFailed) {
  constexpr std::size_t kInitialiseReply = 268;
  startPayIn();
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == 'I') response.data.at(kInitialiseReply + 2) |= ReplyWords::kInEscrow;
  };
  EXPECT_EQ(recycler->ExecuteAutoRecovery4CashIn(), xfs::kHardwareError);
}

TEST_P(PayingIn, OnlyTheFirstCountRecoversByItself) {
  setSystem("dwAutoRecoveryCashInbySP", 1);
  startPayIn();
  options->SetCurrentCommand(xfs::kCimCashIn);
  bench.machine.jamAfter(2, "123456");
  EXPECT_EQ(count({{100, 3}}), "(-14)");
  ASSERT_TRUE(recycler->GetRecoveryState());
  EXPECT_EQ(recycler->ExecuteAutoRecovery4CashIn(), 0);
  EXPECT_EQ(bench.sent('I', kMode), 2u);
  EXPECT_EQ(listed(), "");
  EXPECT_EQ(status().device, kDeviceOnline);
  EXPECT_EQ(extraValues.of(xfs::kCimStatus).at("ErrorCode"), "5123456");
  EXPECT_EQ(takeOut(*this), 3);

  EXPECT_EQ(count({{100, 1}}), "1:1");
  bench.failNext('2');
  EXPECT_EQ(count({{100, 1}}), "(-14)");
  EXPECT_FALSE(recycler->GetRecoveryState());
  EXPECT_EQ(status().device, kDeviceError);
  EXPECT_EQ(listed(), "1:1");
}

TEST_P(PayingIn, NotesInTheEscrowAreNeverForgotten) {
  startPayIn();
  bench.loseAnswer('2');
  EXPECT_EQ(count({{100, 3}}), "(-14)");
  bench.heal();
  EXPECT_EQ(status().cashInStacker, kStackerNotEmpty);
  EXPECT_EQ(count({{50, 1}}), "1:3 2:1");

  start();
  EXPECT_EQ(record()->cashIn.status, kCashInUnknown);
  EXPECT_EQ(listed(), "1:3 2:1");
  EXPECT_EQ(status().cashInStacker, kStackerNotEmpty) << "before any operation has answered";

  startReady();
  bench.machine.jamAfter(1);  // and it reports no error
  EXPECT_EQ(recycler->CashInEnd(), xfs::kHardwareError);
  bench.machine.jamAfter(1);
  EXPECT_EQ(recycler->CashInRollBack(), xfs::kHardwareError);
  EXPECT_EQ(status().cashInStacker, kStackerNotEmpty);
  EXPECT_EQ(differences(), "");
}

TEST_P(PayingIn, DoesNotBeginWithoutItsRecord) {
  startPayIn();
  count({{100, 1}});
  store(*this);
  std::filesystem::remove(file());
  std::filesystem::create_directory(file());
  EXPECT_EQ(recycler->CashInStart(true), xfs::kInternalError);
  EXPECT_FALSE(recycler->SetCashInStatus(kCashInActive, xfs::kCimCashInStart));
  EXPECT_EQ(record()->cashIn.status, kCashInOk);
  EXPECT_EQ(listed(), "1:1");
}

TEST_P(PayingIn, AKillAsItBeginsLeavesNotTheStateOfTheOneBefore) {
  startPayIn();
  count({{100, 1}});
  store(*this);
  EXPECT_EQ(recycler->CashInStart(true), 0);
  start();  // before the state was set
  EXPECT_EQ(listed(), "");
  EXPECT_EQ(record()->cashIn.status, kCashInUnknown);
}

TEST_P(PayingIn, ARetractListsWhatEnteredTheUnits) {
  set("dwUpdateUnknownNoteToRefused", 1);
  startPayIn();
  bench.machine.refuseNext(50, 1);
  EXPECT_EQ(count({{100, 2}, {50, 1}, {0, 3}}), "1:2");
  bench.failNext('B');
  EXPECT_EQ(retract(), xfs::kHardwareError);
  EXPECT_EQ(listed(), "1:2");
  EXPECT_EQ(record()->cashIn.refused, 4);
  EXPECT_EQ(retract(), 0);
  EXPECT_EQ(listed(), "1:2 2:1");
  EXPECT_EQ(record()->cashIn.refused, 3);
}

TEST_P(PayingIn, ARetractIntoTheEscrowListsWhatItSaw) {
  Qel_SetRegIntValue(keys::kRetract, "dwRetractToCSM", 2);
  startPayIn();
  EXPECT_EQ(count({{100, 2}, {0, 1}}), "1:2");
  EXPECT_EQ(retract(xfs::kCimRetract, kToEscrow), 0);
  EXPECT_EQ(listed(), "1:2 0:1");
  EXPECT_EQ(record()->cashIn.status, kCashInRetracted);
}

TEST_P(PayingIn, ARejectThatTakesTheEscrowAlongEndsIt) {
  startPayIn();
  count({{100, 2}, {0, 1}});
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(record()->cashIn.status, kCashInUnknown);
  EXPECT_EQ(listed(), "1:2");
  EXPECT_EQ(status().cashInStacker, kStackerEmpty);

  begin(*this);
  bench.loseAnswer('2');
  count({{100, 2}});
  bench.heal();
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(record()->cashIn.status, kCashInUnknown) << "no answer has told of them";
}

TEST_P(PayingIn, APayoutEndsItOnlyIfTheEscrowIsEmptyThen) {
  set("dwP6Control", 3);
  startPayIn();
  count({{100, 1, kSuspect}});  // the list doesn't show it
  for (const bool takesEscrow : {false, true}) {
    bench.afterCommand = [&](char mi, DEV_RESP&) {
      if (mi == '7' && takesEscrow) bench.machine.clearEscrow();
    };
    EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
    EXPECT_EQ(record()->cashIn.status, takesEscrow ? kCashInUnknown : kCashInActive);
  }
}

TEST_P(PayingIn, HasNoPartInNotesThatAFailedRejectHasLeft) {
  startPayIn();
  EXPECT_EQ(recycler->Dispense({3}, false, delivered), 0);
  bench.machine.failNext('B', "123456");
  EXPECT_EQ(recycler->Reject(), xfs::kHardwareError);
  EXPECT_EQ(bench.notesInEscrow(), 3);
  EXPECT_EQ(recycler->CashInRollBack(), xfs::kHardwareError);
  EXPECT_EQ(recycler->CashInEnd(), xfs::kHardwareError);
  EXPECT_EQ(count({{50, 1}}), "(-14)");
  EXPECT_EQ(retract(), 0);
  EXPECT_EQ(listed(), "");
}

TEST_P(PayingIn, AStoreListsTheNotesOfALostCount) {
  set("dwP6Control", 3);
  startPayIn();
  count({{20, 1}, {0, 1}});
  takeOut(*this);
  bench.loseAnswer('2');
  EXPECT_EQ(count(kWithDoubted), "(-14)");
  bench.heal();
  EXPECT_EQ(store(*this), 0);
  EXPECT_EQ(listed(), "1:2 3:1");
  EXPECT_EQ(record()->cashIn.refused, 1);
}

// A device error comes in the clear even over the secure channel: anybody can name notes in one.
TEST_P(PayingIn, AStoreListsWhatItHasStoredBehindACountThatFailed) {
  startPayIn();
  bench.afterCommand = [&](char mi, DEV_RESP& response) {
    if (mi != '2') return;
    response.result = kResultDeviceError;
    response.errorCode = "123456";
    for (const auto place : {std::size_t{12}, escrowAt(0)}) putNumber(response.data, place, 2, 10);
    putNumber(response.data, escrowAt(4), 2, 0);
  };
  EXPECT_EQ(count({{5, 1}}), "(-14)1:10");
  EXPECT_EQ(store(*this), 0);
  EXPECT_EQ(listed(), "5:1");
}

TEST_P(PayingIn, AnEndThatFindsNoneOfTheNotesHasFailed) {
  startPayIn();
  count({{100, 2}});
  bench.machine.clearEscrow();
  EXPECT_EQ(recycler->CashInRollBack(), xfs::kHardwareError);
  retract();
  EXPECT_EQ(listed(), "1:2") << "the proof of what was given";
  EXPECT_EQ(store(*this), xfs::kHardwareError);
}

TEST_P(PayingIn, AnEndIsJudgedByTheEscrowAndNotByWordsOrRefusedNotes) {
  const struct {
    bool tellsJamsOnly, isEmptied;
    int jamAfter, result;
    bool losesLooks = false;
  } kCases[] = {{true, false, 9, 0},
                {true, false, 9, 0, true},
                {true, false, 1, xfs::kHardwareError},
                {false, true, 9, xfs::kHardwareError},
                {true, true, 9, xfs::kHardwareError}};
  constexpr std::size_t kReply = 12;
  const std::size_t pickedFromEscrow = kReply + 2701 + 6 * (1 + 3 * static_cast<std::size_t>(GetParam()));
  for (const auto& each : kCases) {
    for (const char mi : {'4', '3'}) {
      SCOPED_TRACE(formatted("%d %c", &each - kCases, mi));
      startPayIn();
      EXPECT_EQ(count({{100, 2}, {0, 1}}), "1:2");
      bench.afterCommand = [&](char sent, DEV_RESP& response) {
        if (sent == 's' && each.losesLooks) response.data.clear();
        if (sent != mi || !each.tellsJamsOnly) return;
        putNumber(response.data, kReply + 2, 2, 0);
        putNumber(response.data, pickedFromEscrow, 2, 0);
      };
      if (each.isEmptied) bench.machine.clearEscrow();
      bench.machine.jamAfter(each.jamAfter);
      EXPECT_EQ(mi == '4' ? recycler->CashInRollBack() : store(*this), each.result);
      bench.afterCommand = [](char, DEV_RESP&) {};
      bench.machine.mend();
      reset();
    }
  }
}

TEST_P(PayingIn, ANoteMarkedForItsSerialNumberIsGenuineWhereItIsKept) {
  constexpr std::size_t kFirstReason = kCountReply + 299 + 5;
  set("dwP6Control", 3);
  changeCountAnswer([](auto& data) { data.at(kFirstReason) = NoteRecord::kBySerialNumber; });
  const struct {
    int reading, registered, overlap, noteId;
  } cases[] = {{0x00, 1, 0x111111, 0},
               {0x10, 0, 0x111111, 2},
               {0x01, 0, 0x111111, 0},
               {0x01, 1, 0x111111, 2},
               {0x01, 0, 0x111222, 2}};
  for (const auto& [reading, registered, overlap, noteId] : cases) {
    Qel_SetRegIntValue(keys::kBcConfig, "dwSerialNumber", reading);
    Qel_SetRegIntValue(keys::kBcConfig, "dwRegister4SerialNumber", registered);
    Qel_SetRegIntValue(keys::kBcConfig, "dwControlOverlapSerialNumber", overlap);
    startPayIn();
    count({{50, 1}});
    P6Signature signature;
    recycler->GetP6Signature(kGenuine, 0, signature);
    EXPECT_EQ(signature.noteId, noteId) << formatted("%x %d %x", reading, registered, overlap);
    store(*this);
  }
}

// Somebody at the cable lets a count through, denies that it came, and so has it run twice.
TEST_P(PayingIn, CreditsNoNotesThatHaveNotPassedWhereCounterfeitsAreKept) {
  set("dwP6Control", 3);
  startPayIn();
  EXPECT_EQ(count({{100, 1}}), "1:1");
  changeCountAnswer(
      [&](auto& data) { std::fill_n(data.begin() + kCountReply + 299, 300 * sizeof(NoteRecord), Byte{0}); });
  EXPECT_EQ(count(kWithDoubted), "(-14)");
  EXPECT_EQ(listed(), "1:1");
  bench.afterCommand = [](char, DEV_RESP&) {};
  EXPECT_EQ(count({{20, 1}}), "(-14)") << "nor later";
  EXPECT_EQ(listed(), "1:1");
}

TEST_P(PayingIn, KeepsCounterfeitAndSuspectNotesApart) {
  startPayIn();
  EXPECT_EQ(count(kWithDoubted), "1:2") << "outside P6 mode they come back";
  EXPECT_FALSE(recycler->GetP6EventState());
  reset();

  set("dwP6Control", 3);
  for (const bool shown : {false, true}) {
    set("dwCashInStatusWithP6", shown);
    startPayIn();
    EXPECT_EQ(count(kWithDoubted), "1:3 2:1");
    EXPECT_TRUE(recycler->GetP6EventState());
    EXPECT_EQ(levels(), "L2 2:1 L3 1:1 ");
    EXPECT_EQ(count({{20, 1}}), "3:1");
    EXPECT_EQ(levels(), "");
    EXPECT_EQ(listed(), shown ? "1:3 2:1 3:1" : "1:2 3:1");
    EXPECT_EQ(recycler->CashInRollBack(), 0);
    EXPECT_EQ(takeOut(*this), 3);
    EXPECT_EQ(differences(), "");
  }
}

TEST_P(PayingIn, ARetractedNoteCountsOnceForItsLevel) {
  set("dwP6Control", 3);
  for (const auto area : {kToRetractUnit, kToRejectUnit}) {  // only into the second they pass the checker twice
    startPayIn();
    putIn(*this, kWithDoubted);
    EXPECT_EQ(retract(xfs::kCimRetract, area), 0);
    EXPECT_EQ(levels(), "L2 2:1 L3 1:1 ");
    EXPECT_EQ(listed(), "1:2");

    startPayIn();
    count(kWithDoubted);
    EXPECT_EQ(retract(xfs::kCimRetract, area), 0);
    EXPECT_EQ(listed(), "1:2");
  }
}

TEST_P(PayingIn, EachSignatureHasTheNoteOfItsPosition) {
  set("dwP6Control", 3);
  startPayIn();
  count({{100, 1, kSuspect}, {50, 1, kSuspect}, {100, 1, kSuspect}});
  P6Signature signature;
  for (int index = 0; const int noteId : {1, 2, 1, 0}) {
    EXPECT_EQ(recycler->GetP6Signature(kSuspect, index++, signature), 0);
    EXPECT_EQ(signature.noteId, noteId);
  }
  EXPECT_EQ(signature.orientation, 5u);
  store(*this);

  for (const int notes : {1, 2}) {
    putIn(*this, {{50, notes, kCounterfeit}});
    EXPECT_EQ(recycler->CreateP6Signature(signature), notes == 1 ? 0 : xfs::kCimTooManyItems);
    EXPECT_EQ(signature.noteId, 2);
    EXPECT_EQ(takeOut(*this), notes);
  }
  for (const char mi : {'1', '2', '4'}) {
    putIn(*this, {{50, 1}});
    bench.failNext(mi);
    EXPECT_EQ(recycler->CreateP6Signature(signature), xfs::kHardwareError) << mi;
  }
}

TEST_P(PayingIn, TheCassettesMayBeSpared) {
  set("dwUseRecycleUnitWhenCashIn", 1);
  for (const int ending : {xfs::kCimCashInEnd, xfs::kCimRetract, xfs::kCimRollBack}) {
    startPayIn(false);
    EXPECT_EQ(inhibited(), 0x155);
    EXPECT_EQ(count({{100, 1}}), "1:1");
    EXPECT_EQ(ending == xfs::kCimCashInEnd ? store(*this)
              : ending == xfs::kCimRetract ? retract()
                                           : recycler->CashInRollBack(),
              0);
    EXPECT_EQ(inhibited(), 0) << ending;
    EXPECT_EQ(bench.notesIn(0), 1000);
  }
  set("dwUseCstAccounts", 1);
  startPayIn();
  EXPECT_EQ(inhibited(), 0x001);
}

TEST_P(PayingIn, ALimitTakesOneNoteIntoTheRetractUnit) {
  startPayIn();
  EXPECT_FALSE(recycler->SetCashInLimit(1, Currency("EUR"), 50));
  EXPECT_TRUE(recycler->SetCashInLimit(1, Currency("USD"), 50));
  EXPECT_EQ(count({{100, 1}, {50, 2}}), "2:1");
  EXPECT_EQ(sent('2', 297, 5), "0101010201");
  EXPECT_EQ(takeOut(*this), 2);
  EXPECT_EQ(store(*this), 0);
  EXPECT_EQ(bench.notesIn(kRetractUnit), 1);
  begin(*this);
  EXPECT_EQ(count({{100, 2}}), "1:2") << "the next pay-in has none";
}

TEST_P(PayingIn, ACashInCassetteTakesTheNotesThatItIsGiven) {
  set("dwUseRecycleUnitWhenCashIn", 1);
  fitCassetteForAllNotes(4);
  startReady();
  const std::uint16_t two[] = {1, 2, 0}, unknown[] = {77};
  EXPECT_EQ(recycler->ConfigureCashInUnit(8, kOwnNotes, two), xfs::kInvalidData);
  EXPECT_EQ(recycler->ConfigureCashInUnit(4, kOwnNotes, unknown), xfs::kInvalidData);
  EXPECT_EQ(recycler->ConfigureCashInUnit(4, kOwnNotes, two), 0);
  for (const auto* notes : {"1:2 2:1", "1:4 2:2"}) {
    begin(*this, false);
    count({{100, 2}, {50, 1}});
    EXPECT_EQ(store(*this), 0);
    EXPECT_EQ(textOf(cim().unitOf("E").noteNumbers), notes);
    EXPECT_EQ(cim().unitOf("E").fwItemType, kOwnNotes);
    EXPECT_EQ(cim().unitOf("E").usStatus, kUnitOk);
    startReady();
  }
  EXPECT_EQ(recycler->ConfigureCashInUnit(4, kAllNotes, {}), 0);
  startReady();
  EXPECT_EQ(textOf(cim().unitOf("E").noteNumbers), "1:4 2:2 3:0 4:0 5:0 0:0");
  EXPECT_EQ(cim().unitOf("E").usStatus, kUnitOk);
}

TEST_P(PayingIn, ACashInCassetteStaysAsItIsWithoutTheRecord) {
  fitCassetteForAllNotes(4);
  startReady();
  const auto held = [&] {
    const auto sent = bench.lastSent('W').data;
    return std::pair(textOf(cim().unitOf("E").noteNumbers),
                     InitialInfo::decode(std::span(sent).subspan(5), GetParam()).accepted[4].size());
  };
  const auto before = held();
  std::filesystem::remove(file());
  std::filesystem::create_directory(file());
  const std::uint16_t two[] = {1, 2};
  EXPECT_EQ(recycler->ConfigureCashInUnit(4, kOwnNotes, two), xfs::kInternalError);
  EXPECT_EQ(held(), before);
}

TEST_P(PayingIn, AReadyThatIsLeftToTheTickerGoesBeforeTheNextPayIn) {
  setSystem("dwThread4Ready", 1);
  startReady();
  recycler->RequestReady();
  begin(*this);
  count({{100, 1}});
  EXPECT_EQ(moves(), "91EF2");
}

TEST_P(PayingIn, TheReadyMayBeLeftToTheTicker) {
  setSystem("dwThread4Ready", 1);
  std::promise<void> ready;
  std::atomic<bool> requested = false;
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == '9' && requested) ready.set_value();
  };
  startPayIn();
  count({{100, 1}});
  EXPECT_EQ(store(*this), 0);
  EXPECT_EQ(moves(), "1EF23");
  requested = true;
  recycler->RequestReady();
  ready.get_future().wait();
  recycler.reset();
  EXPECT_EQ(moves(), "9");
}

void openPayIn(MarskRig& rig) {
  rig.startReady();
  begin(rig);
}
void countThree(MarskRig& rig) {
  openPayIn(rig);
  count(rig, {{100, 3}});
}
// Whatever has gone wrong: while the escrow holds notes, a device that answers says so.
int checked(MarskRig& rig, int result) {
  rig.bench.afterCommand = [](char, DEV_RESP&) {};
  EXPECT_TRUE(rig.bench.notesInEscrow() == 0 || !isEmpty(rig.status().cashInStacker));
  return result;
}

const FaultedOperation kOperations[] = {
    {.name = "Open",
     .exchanges = "1E",
     .prepare = openPayIn,
     .run = [](MarskRig& rig) { return rig.recycler->OpenShutter(kForInsertion, false); },
     .isDone = [](MarskRig& rig) { return rig.bench.isShutterOpen(); }},
    {.name = "Count",
     .exchanges = "2",
     .prepare = [](MarskRig& rig) { openPayIn(rig), putIn(rig, {{100, 3}}); },
     .run =
         [](MarskRig& rig) {
           NOTENUMBERLIST notes;
           return checked(rig, rig.recycler->CashIn(notes, false));
         },
     .isDone = [](MarskRig& rig) { return rig.record()->cashIn.notes.total() == rig.bench.notesInEscrow(); }},
    {.name = "Store",
     .exchanges = "39",
     .prepare = countThree,
     .run = [](MarskRig& rig) { return checked(rig, store(rig)); },
     .isDone = [](MarskRig& rig) { return rig.bench.notesOnTheirWay() == 0 && rig.differences().empty(); }},
    {.name = "RollBack",
     .exchanges = "4",
     .prepare = countThree,
     .run = [](MarskRig& rig) { return checked(rig, rig.recycler->CashInRollBack()); },
     .isDone = [](MarskRig& rig) { return rig.bench.notesInSlot() == 3; }}};
INSTANTIATE_TEST_SUITE_P(CashIn, MarskFaults, MarskFaults::over(kOperations), MarskFaults::nameOf);

}  // namespace
