// What an operator and a bank do with the service, in each world.
#include <gmock/gmock.h>

#include "device-control/front/testing/bank.h"
#include "platform/files.h"
#include "platform/ini_file.h"

using Json = ServiceClient::Json;
using Words = Terminal::Words;
using Movement = World::Movement;
using testing::Contains;
using testing::IsSupersetOf;

namespace {

const Setting kLaterVersion = common("dwServiceVersion", 0x310), kSplits = common("dwEnableSubDispense", 1);

class Upkeep : public testing::TestWithParam<World::Kind> {};
INSTANTIATE_TEST_SUITE_P(, Upkeep, testing::Values(World::kWithoutDevice, World::kMarskBehindShutter),
                         testing::PrintToStringParamName());

void putIntoEscrow(Bank& bank) {
  EXPECT_EQ(bank.result(1301, {{"bUseRecycleUnits", true}}), 0);
  const bool ours = bank.ask(1302)["bShutterControl"];
  const auto id = bank.begin(ours ? 1302 : 1306);
  EXPECT_TRUE(eventually([&] { return bank.world->putIn({{1, 2}}); }));
  EXPECT_EQ(bank.end(id) + (ours ? 0 : bank.result(1307)), 0);
  EXPECT_EQ(ours ? 0 : bank.result(1302), 0);
  EXPECT_EQ(bank.world->places().escrow, 2);
  bank.told();
}

void setCount(Bank& bank, int number, int notes) {
  Json units = bank.ask(303);
  units["lppList"][number - 1]["lppPhysical"][0]["ulCount"] = notes;
  EXPECT_EQ(bank.result(310, units), 0);
  bank.told();
}

TEST_P(Upkeep, Refill) {
  Bank bank(GetParam(), {common("dwEnableTranInfo", 1)});
  EXPECT_EQ(bank.result(311, {{"lpusCUNumList", {9}}}), -52);
  ASSERT_EQ(bank.result(311, {{"lpusCUNumList", {1}}}), 0);
  Json units = bank.out;
  EXPECT_EQ(units, bank.ask(303));
  EXPECT_EQ(bank.result(302, bank.payout(380)), -317);
  EXPECT_EQ(bank.result(1301, Json::object()), -1317);
  bank.world->pull(0);
  EXPECT_TRUE(eventually([&] { return bank.unit(1)["usStatus"] == 6; }));
  bank.world->putBack(0, 2000);
  EXPECT_TRUE(eventually([&] { return bank.unit(1)["usStatus"] == 9; }));
  bank.told();

  units["lppList"][0]["lppPhysical"][0]["ulCount"] = 2000;
  EXPECT_EQ(bank.result(312, units), 0);
  EXPECT_THAT(bank.heard(), IsSupersetOf({"1304:1", "304:1"}));
  EXPECT_EQ(bank.result(321), 0);
  EXPECT_EQ(bank.ask(301)["fwDevice"], 0);
  EXPECT_EQ(bank.unit(1)["usStatus"], 0);
  EXPECT_EQ(bank.unit(1)["ulCount"], 2000);
  bank.payAndTake(bank.payout(380));
  const auto counters = CQelVornProperty().GetDispInfoDir() / "transInfo_Marsk.ini";
  EXPECT_FALSE(replaceFile(counters, "who has retracted what"));
  EXPECT_EQ(bank.result(312, units), -318);
  EXPECT_EQ(readFile(counters), "who has retracted what");
  bank.restart();
  EXPECT_EQ(bank.unit(1)["ulCount"], 1997);
}

TEST_P(Upkeep, SettingUnits) {
  Bank bank(GetParam());
  Json units = bank.ask(303);
  units["lppList"][1]["bAppLock"] = true;
  units["lppList"][2]["ulMinimum"] = 10;
  units["lppList"][3]["ulCount"] = 7;  // only a physical count is one
  EXPECT_EQ(bank.result(310, units), 0);
  EXPECT_EQ(bank.ask(1303)[1]["bAppLock"], true);
  EXPECT_EQ(bank.unit(3)["ulMinimum"], 10);
  EXPECT_EQ(bank.unit(4)["ulCount"], 1000);
  bank.told();
  EXPECT_EQ(bank.result(302, {{"lpDenomination", {{"lpulValues", {0, 1}}}}}), -302);
  EXPECT_EQ(bank.told(), (Words{"308:2/5", "315"}));

  const Json before = bank.ask(1303);
  units["lppList"].erase(6);
  EXPECT_EQ(bank.result(310, units), -52);
  Json cashIn = before;
  cashIn[1]["lppPhysical"][0]["ulCount"] = 40'000;
  EXPECT_EQ(bank.result(1309, cashIn), -52);
  EXPECT_EQ(bank.ask(1303), before);
  cashIn[0]["bAppLock"] = true;
  EXPECT_EQ(bank.result(1309, cashIn), -52);
  EXPECT_EQ(bank.unit(1)["bAppLock"], true) << "a lock holds also when the counts are refused";
}

TEST_P(Upkeep, Reset) {
  Bank bank(GetParam());
  EXPECT_EQ(bank.result(302, bank.payout(380, false)), 0);
  bank.told();
  EXPECT_EQ(bank.result(321), 0);
  EXPECT_THAT(bank.heard(), IsSupersetOf({"304:7", "317"}));
  EXPECT_EQ(bank.ask(301)["fwIntermediateStacker"], 0);

  bank.world->fail(Movement::Dispense);
  EXPECT_EQ(bank.result(302, bank.payout(380)), -14);
  for (const char* event : {"system 1", "system 16"}) {
    bank.told();
    bank.world->fail(Movement::Reset);
    EXPECT_EQ(bank.result(321), -14);
    EXPECT_EQ(bank.told(), Words{event});
  }
  EXPECT_EQ(bank.result(321), 0);
  EXPECT_EQ(bank.told(), Words()) << "it has found no notes";
  EXPECT_EQ(bank.ask(301)["fwDevice"], 0);
  EXPECT_EQ(bank.ask(301)["lpszExtra"]["ErrorCode"], "0000000");
}

TEST_P(Upkeep, AResetEndsAPayInOnlyWhenItHasRun) {
  for (const int ignores : {0, 1}) {
    Bank bank(GetParam(), {common("dwIgnoreTransaction4Reset", ignores)});
    putIntoEscrow(bank);
    EXPECT_EQ(bank.result(1313), ignores ? 0 : -1325);
    EXPECT_EQ(bank.cashInState(), ignores ? 4 : 2);
  }
  Bank bank(GetParam(), {kLaterVersion});
  putIntoEscrow(bank);
  EXPECT_EQ(bank.result(1313, {{"usNumber", "one"}}), -52);
  EXPECT_EQ(bank.cashInState(), 2);
  bank.world->fail(Movement::Reset);
  EXPECT_EQ(bank.result(1313), -14);
  EXPECT_EQ(bank.cashInState(), 4);
  bank.told();
  EXPECT_EQ(bank.result(1313), 0);
  EXPECT_THAT(bank.told(), Contains("1314"));
  EXPECT_EQ(bank.cashInState(), 5);
  EXPECT_EQ(bank.world->places().escrow, 0);

  putIntoEscrow(bank);
  EXPECT_EQ(bank.result(1303), 0);
  EXPECT_EQ(bank.result(1313) + bank.result(321), 0);
  EXPECT_EQ(bank.cashInState(), 0) << "it was over before";
}

TEST_P(Upkeep, AResetPutsNotesWhereItIsTold) {
  Bank bank(GetParam(), {kLaterVersion, common("dwShutterControl4CIM", 1), common("dwEnableTranInfo", 1)});
  putIntoEscrow(bank);
  EXPECT_EQ(bank.result(1313, {{"usNumber", 98}}), 0);
  EXPECT_EQ(bank.unit(1)["ulCount"], 1002);
  EXPECT_EQ(IniFile::load(installationRoot() / "Oscavel/Exe/transInfo_Marsk.ini").get("CIM", "100_RCretractcount"),
            "2");

  putIntoEscrow(bank);
  EXPECT_EQ(bank.result(1313, {{"usNumber", 99}}), 0);
  EXPECT_EQ(bank.world->places().slot, 2);
  EXPECT_FALSE(bank.world->places().shutterOpen);
  bank.told();
  EXPECT_EQ(bank.result(1313, {{"usNumber", 0}}), 0);
  EXPECT_THAT(bank.told(), Contains("1314:0"));
  EXPECT_TRUE(bank.world->take());
  EXPECT_TRUE(bank.hears("1307 516"));
}

TEST_P(Upkeep, AStartClearsTheSlot) {
  Bank bank(GetParam(), {common("dwResetControl", 1)});
  EXPECT_EQ(bank.result(302, bank.payout(380, false)), 0);
  EXPECT_EQ(bank.close() + bank.open(), 0);
  EXPECT_EQ(bank.world->places().slot, 0);
  EXPECT_EQ(bank.ask(301)["fwDevice"], 0);
}

TEST_P(Upkeep, TestOfTheCassettes) {
  Bank bank(GetParam());
  setCount(bank, 2, 0);
  EXPECT_EQ(bank.result(322), 0);
  EXPECT_EQ(bank.told(), Words{"308:2/1"});
  for (const int place : {0, 2, 3, 4}) EXPECT_EQ(bank.out["lppList"][place]["ulCount"], 999);
  EXPECT_EQ(bank.world->places().slot, 0);

  setCount(bank, 2, 1000);
  EXPECT_EQ(bank.result(322, {{"usNumber", 0}}), -308);
  bank.world->pull(6);
  EXPECT_TRUE(eventually([&] { return bank.unit(7)["usStatus"] == 6; }));
  EXPECT_EQ(bank.result(322), -302);
  EXPECT_EQ(bank.unit(1)["ulCount"], 999);
}

TEST_P(Upkeep, ATestOfTheCassettesIsNoPayout) {
  Bank bank(GetParam());
  bank.payAndTake(bank.payout(380));
  const Json last = bank.presented()["lpDenomination"];
  EXPECT_EQ(bank.result(322), 0);
  EXPECT_EQ(bank.presented()["wPresentState"], 1);
  EXPECT_EQ(bank.presented()["lpDenomination"], last);
}

TEST_P(Upkeep, MixTable) {
  Bank bank(GetParam());
  Json table{{"usMixNumber", 7},
             {"lpszName", "Small"},
             {"lpulMixHeader", {50, 20}},
             {"lppMixRows", Json::array({{{"ulAmount", 140}, {"lpusMixture", {2, 2}}}})}};
  EXPECT_EQ(bank.result(320, table), 0);
  EXPECT_EQ(bank.ask(307)[3],
            (Json{{"usMixNumber", 7}, {"usMixType", 2}, {"usSubType", 0x9003}, {"lpszName", "Small"}}));
  bank.payAndTake(payoutOf(140, bank.world->currency(), 7));
  EXPECT_EQ(bank.out["lpulValues"], (Json{0, 2, 2, 0, 0, 0, 0}));
  const auto denominate = [&](int mix, int amount, const std::string& currency) {
    return bank.result(301,
                       {{"usMixNumber", mix}, {"lpDenomination", {{"cCurrencyID", currency}, {"ulAmount", amount}}}});
  };
  EXPECT_EQ(denominate(7, 150, bank.world->currency()), -334);
  bank.restart();
  EXPECT_EQ(bank.ask(308, {{"usMixNumber", 7}}), table);

  EXPECT_EQ(denominate(0, 140, bank.world->currency()), -52);
  table["usMixNumber"] = 0;
  EXPECT_EQ(bank.result(320, table), 0);
  EXPECT_EQ(denominate(0, 140, bank.world->currency()), 0);
  EXPECT_EQ(denominate(0, 140, "   "), -306);
}

TEST_P(Upkeep, SplitPayout) {
  Bank bank(GetParam(), {kSplits});
  EXPECT_EQ(bank.ask(302)["wMaxDispenseItems"], 0);
  EXPECT_EQ(bank.result(302, bank.payout(45'000, false)), -307);
  const auto id = bank.begin(302, bank.payout(45'000));
  bank.take();
  bank.take();
  EXPECT_EQ(bank.end(id), 0);
  EXPECT_EQ(bank.told(), (Words{"310 3", "313", "311 20000", "309 0", "313", "311 20000", "309 0", "313", "311 5000"}));
  EXPECT_EQ(bank.out["ulAmount"], 45'000);
  EXPECT_EQ(bank.presented()["lpDenomination"], bank.out);
  bank.take();
  EXPECT_TRUE(bank.hears("309 0"));
  EXPECT_EQ(bank.world->places().customer, 450);

  bank.told();
  EXPECT_EQ(bank.result(302, bank.payout(15'000)), 0);
  EXPECT_EQ(bank.told(), Words{"313"});
}

// The second bundle empties A, and the device helps out from B.
TEST(SplitPayout, TellsEachBundleAsItCameOut) {
  static const auto cassetteB = std::string(keys::kCassette) + "\\CassetteB";
  const auto world = MarskWorld::of(
      World::kMarskInProcess,
      {kSplits, common("dwMaxDispenseCount", 3), common("dwDispenseType", 1), {cassetteB, "ulValues", 100}});
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  world->tell("fill B 1000");
  world->tell("load A 4");
  const auto id = terminal.request({{"do", "execute"}, {"command", 302}, {"in", payoutOf(600, world->currency())}});
  EXPECT_TRUE(eventually([&] { return world->take(); }));
  EXPECT_EQ(terminal.answer(id)["result"], 0);
  Json bundles;
  for (const Json& event : terminal.events)
    if (event.value("event", Json()) == 311) bundles.push_back(event["data"]["lpulValues"]);
  EXPECT_EQ(bundles, (Json{{3, 0, 0, 0, 0, 0, 0}, {1, 2, 0, 0, 0, 0, 0}}));
}

TEST_P(Upkeep, ABundleThatIsLeftEndsThePayout) {
  Bank bank(GetParam(), {kSplits, common("dwSubDispenseItemTakenTime", 100)});
  EXPECT_EQ(bank.result(302, bank.payout(45'000)), -335);
  EXPECT_EQ(bank.out["ulAmount"], 20'000);
  bank.take();
  EXPECT_TRUE(bank.hears("309 0"));
}

TEST_P(Upkeep, AShortBundleIsNotCalledPresented) {
  Bank bank(GetParam(), {kSplits});
  const auto id = bank.begin(302, bank.payout(45'000));
  EXPECT_TRUE(bank.hears("311 20000"));
  bank.world->shorten(150);
  bank.take();
  EXPECT_EQ(bank.end(id), -302);
  EXPECT_THAT(bank.told(), Contains("315 35000"));
  EXPECT_EQ(bank.out["ulAmount"], 35'000);
  EXPECT_EQ(bank.presented()["wPresentState"], 1);
  EXPECT_EQ(bank.presented()["lpDenomination"]["ulAmount"], 20'000);
  EXPECT_EQ(bank.ask(301)["fwIntermediateStacker"], 1);

  // The application may still give it.
  EXPECT_EQ(bank.result(303, {{"fwPosition", 0}}), 0);
  EXPECT_EQ(bank.presented()["lpDenomination"]["ulAmount"], 35'000);
}

TEST_P(Upkeep, ABundleBehindAShutterThatFailsIsNotCalledPresented) {
  Bank bank(GetParam(), {kSplits});
  const auto id = bank.begin(302, bank.payout(45'000));
  EXPECT_TRUE(bank.hears("311 20000"));
  bank.world->fail(GetParam() == World::kWithoutDevice ? Movement::Present : Movement::OpenShutter);
  bank.take();
  EXPECT_NE(bank.end(id), 0);
  EXPECT_EQ(bank.out["ulAmount"], 40'000);
  EXPECT_EQ(bank.presented()["wPresentState"], 1);
  EXPECT_EQ(bank.presented()["lpDenomination"]["ulAmount"], 20'000);
}

TEST_P(Upkeep, Replenish) {
  Bank bank(GetParam(), {}, {.cashInNotes = 450});
  EXPECT_EQ(bank.result(1321, allNotesOf(1)), -56);
  const auto id = bank.begin(1321, allNotesOf(5));
  for (int i = 0; i < 3; ++i) bank.take();
  EXPECT_EQ(bank.end(id), 0);
  EXPECT_EQ(bank.told(), (Words{"1398 3", "1399 0", "1307", "1399 0", "1307", "1307"}));
  EXPECT_EQ(bank.out["ulNumberOfItemsRemoved"], 450);
  EXPECT_EQ(bank.out["lppReplenishTargetResults"],
            Json::array({{{"usNumberTarget", 0}, {"usNoteID", 5}, {"ulNumberOfItemsReceived", 450}}}));
  EXPECT_EQ(bank.ask(1303)[4]["ulCount"], 0);
  EXPECT_EQ(bank.world->places().customer, 450);
}

TEST_P(Upkeep, AReplenishmentNeedsAFreeSlotAndItsSource) {
  Bank bank(GetParam(), {}, {.cashInNotes = 450});
  EXPECT_EQ(bank.result(302, bank.payout(380)), 0);
  EXPECT_EQ(bank.result(1321, allNotesOf(5), 100), -1328);
  bank.take();
  EXPECT_TRUE(bank.hears("309 0"));
  EXPECT_EQ(bank.world->places().customer, 6);

  bank.world->pull(4);
  EXPECT_TRUE(eventually([&] { return bank.ask(1303)[4]["usStatus"] == 6; }));
  EXPECT_EQ(bank.result(1321, allNotesOf(5), 100), -1302);
  EXPECT_EQ(bank.out["ulNumberOfItemsRemoved"], 0);
}

// It may hold a payout.
TEST(Replenishment, LaysNothingIntoASlotThatIsntKnown) {
  Bank bank(World::kWithoutDevice, {}, {.cashInNotes = 450});
  EXPECT_EQ(bank.result(302, bank.payout(380)), 0);
  HostedRecycler::setSimulator("DEVICE_STATUS", "dwOffline", 1);
  EXPECT_TRUE(eventually([&] { return bank.ask(301)["fwDevice"] == 1; }));
  EXPECT_EQ(bank.result(1321, allNotesOf(5), 100), -1328);
  bank.take();
  EXPECT_EQ(bank.world->places().customer, 6);
}

TEST_P(Upkeep, Signature) {
  const SignatureStandIn library;
  Bank bank(GetParam(), {common("dwP6Control", 1)}, {.billChecker = true});
  EXPECT_EQ(bank.ask(1302)["bCompareSignatures"], true);
  const auto id = bank.begin(1316);
  EXPECT_TRUE(eventually([&] { return bank.world->putIn({{2, 1}}); }));
  EXPECT_TRUE(bank.hears("1310"));
  bank.take();
  EXPECT_EQ(bank.end(id), 0);
  EXPECT_EQ(bank.told(), (Words{"1311", "1310", "1307"}));
  EXPECT_EQ(bank.out["usNoteId"], 2);
  const std::string signature = bank.out["lpSignature"];
  EXPECT_GT(signature.size(), 2 * 121'646u);

  EXPECT_EQ(bank.result(1319, comparisonOf({"01", "02", signature, "04"}, {"05", signature})), 0);
  EXPECT_EQ(bank.out, Json::array({{{"usIndex", 1}, {"usConfidenceLevel", 95}}}));
  EXPECT_EQ(bank.result(1319, comparisonOf({"01", "02", signature}, {signature})), -52);
}

TEST_P(Upkeep, ASignatureIsOfOneStraightNote) {
  Bank bank(GetParam());
  auto id = bank.begin(1316);
  EXPECT_TRUE(eventually([&] { return bank.world->putIn({{1, 2}}); }));
  EXPECT_TRUE(bank.hears("1310"));
  bank.take();
  EXPECT_EQ(bank.end(id), -1307);
  bank.told();

  bank.world->skew();
  id = bank.begin(1316, nullptr, 1000);
  EXPECT_TRUE(eventually([&] { return bank.world->putIn({{1, 1}}); }));
  EXPECT_EQ(bank.end(id), -48);
  EXPECT_EQ(bank.out, Json());
  bank.take();
  EXPECT_TRUE(bank.hears("1307"));
  EXPECT_EQ(bank.told(), (Words{"1311", "1309 4", "1307"}));
  EXPECT_EQ(bank.result(1316, nullptr, 50), -48);
  EXPECT_FALSE(bank.world->places().shutterOpen);
}

TEST(BillChecker, IsShownWithItsLoadersAndItsNumber) {
  Bank bank(World::kMarskBehindShutter, {}, {.billChecker = true});
  const Json capabilities = bank.ask(302)["lpszExtra"];
  EXPECT_EQ(capabilities["BCBoot"], "D010101");
  EXPECT_EQ(capabilities["BCPreLoad"], "D010100");
  EXPECT_EQ(bank.ask(301)["lpszExtra"]["BCSerialNo"], "FEROW00001");
}

// Only a Marsk writes rows.
TEST(Rows, TellTheNotesOfATransaction) {
  Bank bank(World::kMarskBehindShutter,
            {common("dwUseSnMdb", 1),
             common("dwNoteSerialImage", 0x36),
             {keys::kBcConfig, "dwSerialNumber", 0x07},
             common("dwTraceLevel", 3)},
            {.billChecker = true});
  const auto file = installationRoot() / "Oscavel/Exe/VornCashInfoDetails.mdb",
             sql = Program::folder() / "cash_info.sql";
  ASSERT_EQ(std::system(formatted("sqlite3 '%s' < '%s' > /dev/null", file.string(), sql.string()).c_str()), 0);
  bank.restart();
  EXPECT_EQ(bank.result(351, {{"JournalNo", "J1"}, {"AccountNo", "O'Brien"}}), 0);
  bank.payAndTake(bank.payout(380));
  const Json rows = bank.ask(351, {{"AccountNo", "O'Brien"}});
  ASSERT_EQ(rows.size(), 6u);
  EXPECT_EQ(rows[2]["JournalNo"], "J1");
  EXPECT_EQ(bank.ask(352, {{"acSerialNo", rows[2]["SerialNo"]}}), Json::array({rows[2]}));
  const auto isTraced = [](const char* text) {
    return std::system(
               formatted("grep -rqF '%s' '%s'", text, (installationRoot() / "Oscavel/Trace").string()).c_str()) == 0;
  };
  EXPECT_TRUE(isTraced("AccountNo len [7]"));
  EXPECT_FALSE(isTraced("Brien"));
}

TEST_P(Upkeep, NoteTypes) {
  Bank bank(GetParam());
  EXPECT_EQ(bank.result(1315, {2, 3, 4, 5}), 0);
  EXPECT_EQ(bank.result(1315, Json::array({999})), -52);
  EXPECT_EQ(bank.ask(1306)[0]["bConfigured"], false);
  EXPECT_EQ(bank.ask(1306)[1]["bConfigured"], true);
  EXPECT_EQ(bank.result(1301, {{"bUseRecycleUnits", true}}), 0);
  EXPECT_EQ(bank.result(1315, Json::array({1})), -1325);
  EXPECT_EQ(bank.result(1322, {{"ulTotalItemsLimit", 202}}), -50);
  EXPECT_EQ(bank.result(1306), 0);
  EXPECT_TRUE(bank.world->putIn({{1, 1}, {2, 1}}));
  EXPECT_EQ(bank.result(1307), 0);
  EXPECT_EQ(bank.result(1302), 0);
  EXPECT_EQ(bank.out, Json::array({{{"usNoteID", 2}, {"ulCount", 1}}}));
}

TEST_P(Upkeep, CashInUnit) {
  Bank bank(GetParam(), {}, {.cashInNotes = 10});
  const auto configure = [&](int number) {
    return bank.result(1314, Json::array({{{"usNumber", number}, {"dwType", 4}, {"lpusNoteIDs", {1, 2}}}}));
  };
  EXPECT_EQ(configure(5), -1339);
  EXPECT_EQ(configure(1), -1315);
  const auto id = bank.begin(1321, allNotesOf(5));
  bank.take();
  EXPECT_EQ(bank.end(id), 0);
  const Json before = bank.ask(1303);
  EXPECT_EQ(configure(5), 0);
  const Json after = bank.ask(1303);
  EXPECT_EQ(after[4]["lpusNoteIDs"], (Json{1, 2}));
  EXPECT_EQ(after[3], before[3]);
  EXPECT_EQ(after[5], before[5]);
}

TEST_P(Upkeep, CashInLimit) {
  Bank bank(GetParam(), {}, {.cashInLimit = true});
  const auto limit = [&](int total, int value) {
    return bank.result(1322, {{"ulTotalItemsLimit", total},
                              {"lpAmountLimit", {{"cCurrencyID", bank.world->currency()}, {"ulAmount", value}}}});
  };
  EXPECT_EQ(limit(201, 100), -1326);
  EXPECT_EQ(bank.result(1301, Json::object()), 0);
  for (const auto& [total, value, result] :
       {std::array{201, 100, 0}, {201, 99, -56}, {200, 100, -56}, {203, 0, 0}, {204, 0, -56}})
    EXPECT_EQ(limit(total, value), result) << total << " " << value;
}

TEST_P(Upkeep, Counters) {
  Bank bank(GetParam(), {common("dwEnableTranInfo", 1)});
  EXPECT_EQ(bank.result(302, bank.payout(500)), 0);
  EXPECT_EQ(bank.result(305, {{"usRetractArea", 1}, {"usIndex", 1}}), 0);
  const auto file = IniFile::load(installationRoot() / "Oscavel/Exe/transInfo_Marsk.ini");
  EXPECT_EQ(file.get("CDM", "100_retract"), "5");
  EXPECT_EQ(file.get("CIM", "100_retract"), "0");
  EXPECT_EQ(file.get("CDM", "100_remain"), "995");
}

}  // namespace
