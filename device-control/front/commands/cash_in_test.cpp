// The cash-in side over the socket, in each world.
#include <gtest/gtest.h>

#include <thread>

#include "device-control/front/testing/terminal.h"
#include "device-control/front/testing/world.h"
#include "device-control/front/types/cash_units.h"

using Json = ServiceClient::Json;
using Words = Terminal::Words;
using Movement = World::Movement;
using Notes = World::Notes;
using std::chrono::milliseconds;

namespace {

enum { kHundred = 1, kFifty = 2 };  // note IDs

struct PayIn {
  const std::unique_ptr<World> world;
  Terminal terminal = Terminal::connected("Test");

  // Bit 0 of `shutter`: 1302 moves it; else the application does, with 1306 and 1307.
  explicit PayIn(World::Kind kind, int shutter = 0, std::vector<Setting> settings = {})
      : world(World::of(kind, with(std::move(settings), shutter))) {
    EXPECT_EQ(terminal.open(), 0);
    EXPECT_EQ(terminal.result(1301, {{"bUseRecycleUnits", true}}), 0);
    EXPECT_EQ(state(), 2);
    terminal.heard();  // a first start tells of all its units
  }
  static std::vector<Setting> with(std::vector<Setting> settings, int shutter) {
    settings.push_back({keys::kCommon, "dwShutterControl4CIM", shutter});
    return settings;
  }

  int state() { return terminal.ask(1307)["wStatus"]; }
  Json unit(int number) { return terminal.ask(1303)[static_cast<std::size_t>(number - 1)]; }
  int shutter() { return terminal.ask(1301)["lppPositions"][0]["fwShutter"]; }

  void putIn(const Notes& notes) {  // by way of the application's shutter
    EXPECT_EQ(terminal.result(1306), 0);
    EXPECT_TRUE(world->putIn(notes));
    EXPECT_TRUE(terminal.hears("1311"));
    EXPECT_EQ(terminal.result(1307), 0);
    EXPECT_EQ(terminal.heard(), (Words{"1311"}));
  }
  // 1302 with our shutter: the customer comes when it is open.
  std::int64_t beginCashIn(const Notes& notes, int timeout = 0) {
    const auto id = terminal.request({{"do", "execute"}, {"command", 1302}, {"timeout", timeout}});
    while (notes.empty() ? !world->places().shutterOpen : !world->putIn(notes))
      std::this_thread::sleep_for(milliseconds(1));
    return id;
  }
  // Waits for what the customer reacts to, and lets him.
  void takeAfter(const std::string& event) {
    EXPECT_TRUE(terminal.hears(event));
    EXPECT_TRUE(world->take());
  }
  void cancel(std::int64_t id) {
    EXPECT_EQ(terminal.ServiceClient::ask({{"do", "cancel"}, {"request", id}})["result"], 0);
  }
};

Json notes(const Notes& list) {
  Json json = Json::array();
  for (const auto& [id, count] : list) json.push_back({{"usNoteID", id}, {"ulCount", count}});
  return json;
}
const Notes kGiven{{kHundred, 2}, {kFifty, 1}};

class CashInStory : public testing::TestWithParam<World::Kind> {};
INSTANTIATE_TEST_SUITE_P(, CashInStory,
                         testing::Values(World::kWithoutDevice, World::kMarskOnBus, World::kMarskBehindShutter),
                         testing::PrintToStringParamName());

TEST_P(CashInStory, CountsAndStores) {
  PayIn payIn(GetParam());
  payIn.putIn(kGiven);
  EXPECT_EQ(payIn.terminal.result(1302), 0);
  EXPECT_EQ(payIn.terminal.out, notes(kGiven));
  EXPECT_EQ(payIn.terminal.ask(1307)["lpNoteNumberList"], notes(kGiven));
  EXPECT_EQ(payIn.terminal.heard(), Words());
  EXPECT_EQ(payIn.terminal.result(1303), 0);
  ASSERT_EQ(payIn.terminal.out.size(), 2u);
  EXPECT_EQ(payIn.terminal.out[0]["ulCount"], 2);  // what came in, not what lies there
  EXPECT_EQ(payIn.terminal.out[1]["ulCount"], 1);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1304:1", "1304:2", "304:1", "304:2"}));
  EXPECT_EQ(payIn.state(), 0);
  EXPECT_EQ(payIn.unit(1)["ulCount"], 1002);
  EXPECT_EQ(payIn.terminal.result(1303), -1326);
}

TEST_P(CashInStory, OpensTheShutterItself) {
  PayIn payIn(GetParam(), 1);
  const auto counting = payIn.beginCashIn(kGiven);
  const Json answer = payIn.terminal.answer(counting);
  EXPECT_EQ(answer["result"], 0);
  EXPECT_EQ(answer["out"], notes(kGiven));
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1311"}));
  EXPECT_EQ(payIn.shutter(), 0);
  EXPECT_EQ(payIn.terminal.result(1303), 0);
  EXPECT_EQ(payIn.unit(1)["ulCount"], 1002);
}

TEST_P(CashInStory, HandsBackWhatItRefuses) {
  PayIn payIn(GetParam());
  payIn.world->refuse({{kFifty, 1}});
  payIn.putIn(kGiven);
  EXPECT_EQ(payIn.terminal.result(1302), 0);
  EXPECT_EQ(payIn.terminal.out, notes({{kHundred, 2}}));
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1309 2"}));
  EXPECT_EQ(payIn.terminal.result(1303), -1328);  // the refused note must go first
  EXPECT_EQ(payIn.state(), 2);
  EXPECT_EQ(payIn.terminal.ask(1307)["lpNoteNumberList"], notes({{kHundred, 2}}));
  EXPECT_EQ(payIn.terminal.result(1306), 0);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1310"}));
  payIn.world->take();
  EXPECT_TRUE(payIn.terminal.hears("1307"));
  EXPECT_EQ(payIn.terminal.result(1307), 0);
  EXPECT_EQ(payIn.terminal.result(1303), 0);
}

TEST_P(CashInStory, HandsBackThroughItsOwnShutter) {
  PayIn payIn(GetParam(), 1);
  payIn.world->refuse({{kFifty, 1}});
  const auto counting = payIn.beginCashIn(kGiven);
  payIn.takeAfter("1310");
  const Json answer = payIn.terminal.answer(counting);
  EXPECT_EQ(answer["result"], 0);
  EXPECT_EQ(answer["out"], notes({{kHundred, 2}}));
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1311", "1309 2", "1310", "1307"}));
}

TEST_P(CashInStory, HandsBackWhatIsTooMuch) {
  PayIn payIn(GetParam(), 1, {{keys::kCommon, "dwMaxAcceptCount", 2}, {keys::kCommon, "dwCashInTooManyItems", 1}});
  const auto tooMany = payIn.beginCashIn(kGiven);
  payIn.takeAfter("1310");
  EXPECT_EQ(payIn.terminal.answer(tooMany)["result"], -1307);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1311", "1309 6", "1310", "1307"}));
}

TEST_P(CashInStory, GivesBack) {
  PayIn payIn(GetParam());
  payIn.putIn(kGiven);
  EXPECT_EQ(payIn.terminal.result(1302), 0);
  EXPECT_EQ(payIn.terminal.result(1304), 0);
  EXPECT_EQ(payIn.terminal.out, nullptr);
  EXPECT_EQ(payIn.state(), 1);
  EXPECT_EQ(payIn.terminal.result(1306), 0);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1310"}));
  payIn.world->take();
  EXPECT_TRUE(payIn.terminal.hears("1307"));
  EXPECT_EQ(payIn.terminal.result(1307), 0);
  EXPECT_EQ(payIn.unit(1)["ulCount"], 1000);
}

TEST_P(CashInStory, AShutterThatStaysClosedGivesNothingBack) {
  PayIn payIn(GetParam(), 1);
  EXPECT_EQ(payIn.terminal.answer(payIn.beginCashIn(kGiven))["result"], 0);
  payIn.terminal.heard();
  payIn.world->fail(Movement::OpenShutter);
  EXPECT_EQ(payIn.terminal.result(1304), -14);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"system 1"}));  // nothing within reach yet
}

TEST_P(CashInStory, NothingPaidInIsNothingToStore) {
  PayIn payIn(GetParam());
  EXPECT_EQ(payIn.terminal.result(1302), -1316);
  EXPECT_EQ(payIn.terminal.result(1303), -1316);
  EXPECT_EQ(payIn.state(), 0);
}

TEST_P(CashInStory, EndsWithTimeOutOrCancel) {
  PayIn payIn(GetParam(), 1);
  const auto waiting = payIn.beginCashIn({});
  payIn.cancel(waiting);
  EXPECT_EQ(payIn.terminal.answer(waiting)["result"], -4);
  EXPECT_EQ(payIn.shutter(), 0);
  EXPECT_EQ(payIn.state(), 2);
  const auto begun = std::chrono::steady_clock::now();
  EXPECT_EQ(payIn.terminal.result(1302, nullptr, 300), -48);
  EXPECT_GE(std::chrono::steady_clock::now() - begun, milliseconds(300));
  EXPECT_EQ(payIn.shutter(), 0);
  EXPECT_EQ(payIn.terminal.result(1303), -1316);
}

TEST_P(CashInStory, ACancelGivesBackWhatLiesInTheSlot) {
  // Told to give the notes back: they are not counted, and the customer has time to take them.
  PayIn payIn(GetParam(), 1, {{keys::kCommon, "dwCashInCancel", 1}, {keys::kCommon, "dwSkewDetectionTime", 10'000}});
  payIn.world->skew();
  const auto skewed = payIn.beginCashIn(kGiven);
  EXPECT_TRUE(payIn.terminal.hears("1311"));
  payIn.cancel(skewed);
  while (!payIn.world->take()) std::this_thread::sleep_for(milliseconds(1));
  EXPECT_EQ(payIn.terminal.answer(skewed)["result"], -4);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1311", "1307"}));
}

TEST_P(CashInStory, LeavesASkewedNoteToTheCustomer) {
  PayIn payIn(GetParam(), 1, {{keys::kCommon, "dwSkewDetectionTime", 20}});
  payIn.world->skew();
  const auto counting = payIn.beginCashIn(kGiven);
  const Json answer = payIn.terminal.answer(counting);
  EXPECT_EQ(answer["result"], 0);
  EXPECT_FALSE(answer.contains("out"));
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1311", "1312 3", "1309 4"}));
  payIn.world->take();
  EXPECT_TRUE(payIn.terminal.hears("1307"));
  EXPECT_EQ(payIn.shutter(), 0);
}

TEST_P(CashInStory, RetractsWhatNobodyTakes) {
  PayIn payIn(GetParam());
  payIn.putIn(kGiven);
  EXPECT_EQ(payIn.terminal.result(1302), 0);
  EXPECT_EQ(payIn.terminal.result(1305, {{"usRetractArea", 1}}), 0);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1304:6", "304:7"}));
  ASSERT_EQ(payIn.terminal.out.size(), 1u);
  EXPECT_EQ(payIn.terminal.out[0]["usNumber"], 6);
  EXPECT_EQ(payIn.terminal.out[0]["ulCount"], 1);  // one retract
  EXPECT_EQ(payIn.terminal.out[0]["lpNoteNumberList"][0]["ulCount"], 2);
  EXPECT_EQ(payIn.state(), 3);
  EXPECT_EQ(payIn.terminal.result(1305, {{"usRetractArea", 1}}), -1316);
  EXPECT_EQ(payIn.terminal.result(1305, {{"usRetractArea", 4}}), -1335);
}

// While notes lie in the escrow the transaction is never told to be over.
TEST_P(CashInStory, AFailedEndIsNoEnd) {
  const Json area{{"usRetractArea", 1}};
  for (const auto& [command, movement, in] :
       {std::tuple(1303, Movement::CashInEnd, Json()), std::tuple(1304, Movement::RollBack, Json()),
        std::tuple(1305, Movement::Retract, area)}) {
    PayIn payIn(GetParam());
    payIn.putIn(kGiven);
    EXPECT_EQ(payIn.terminal.result(1302), 0);
    EXPECT_EQ(payIn.terminal.result(1305, {{"usRetractArea", "1"}}), -52);
    EXPECT_EQ(payIn.state(), 2);  // a malformed request changes nothing
    payIn.world->fail(movement);
    EXPECT_EQ(payIn.terminal.result(command, in), -14);
    EXPECT_EQ(payIn.terminal.heard().back(), "system 1");
    EXPECT_EQ(payIn.state(), 4) << command;
    EXPECT_EQ(payIn.terminal.result(1301, Json::object()), -14);  // else the next customer would pay in on top
    EXPECT_EQ(payIn.terminal.result(1305, area), 0);
  }

  PayIn refused(GetParam());  // the dispenser's retract takes the refused note, and the escrow with it
  refused.world->refuse({{kFifty, 1}});
  refused.putIn(kGiven);
  EXPECT_EQ(refused.terminal.result(1302), 0);
  refused.world->fail(Movement::Retract);
  EXPECT_EQ(refused.terminal.result(305, area), -14);
  EXPECT_EQ(refused.state(), 4);
}

TEST_P(CashInStory, AShutterThatNeverClosesIsAnError) {
  PayIn payIn(GetParam(), 1, {{keys::kShutter, "dwCloseShutter4ERRCount", 2}});
  payIn.world->stickShutter(3);
  const auto counting = payIn.beginCashIn(kGiven);
  EXPECT_EQ(payIn.terminal.answer(counting)["result"], -14);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1311", "system 1"}));
  const bool device = GetParam() != World::kWithoutDevice;  // its own code goes first
  EXPECT_EQ(payIn.terminal.ask(device ? 301 : 1301)["lpszExtra"]["ErrorCode"], device ? "55F0101" : "95D1319");
  EXPECT_EQ(Settings::ofInstallation().text(keys::kErrorCode, "Vorn"), device ? "55F0101" : "95D0014");
}

TEST_P(CashInStory, EndsInTimeAtAShutterThatNeverCloses) {
  PayIn payIn(GetParam(), 1);
  payIn.world->stickShutter(1'000'000);
  const auto counting = payIn.beginCashIn(kGiven, 300);
  EXPECT_TRUE(payIn.terminal.hears("1311"));
  while (!payIn.world->take()) std::this_thread::sleep_for(milliseconds(1));
  EXPECT_EQ(payIn.terminal.answer(counting)["result"], -48);
}

TEST_P(CashInStory, TellsWhatItIs) {
  const auto world = World::of(GetParam(), {});
  auto terminal = Terminal::connected("Test");
  terminal.open();
  const Json status = terminal.ask(1301);
  for (const auto& [name, value] :
       {std::pair("fwAcceptor", 0), std::pair("fwIntermediateStacker", 0), std::pair("fwStackerItems", 4)})
    EXPECT_EQ(status[name], value) << name;
  EXPECT_EQ(status["lppPositions"][0]["fwPosition"], 4);
  EXPECT_EQ(status["lppPositions"][1]["fwPosition"], 512);
  const Json caps = terminal.ask(1302);
  EXPECT_EQ(caps["wClass"], 13);
  EXPECT_EQ(caps["wMaxCashInItems"], 200);
  EXPECT_EQ(caps["fwRetractAreas"], 9);
  EXPECT_EQ(caps["lpszExtra"], (Json{{"P6", ""}, {"SP_TYPE_NAME", "Marsk_Kavo40"}, {"UNIT_TYPE_NAME", "Marsk"}}));
  const Json units = terminal.ask(1303);
  ASSERT_EQ(units.size(), 6u);
  EXPECT_EQ(units[0]["fwType"], 1);
  EXPECT_EQ(units[5]["fwType"], 4);
  EXPECT_EQ(terminal.ask(1306).size(), 6u);  // five kinds, and notes of no known one
  EXPECT_EQ(terminal.info(1308)["result"], -50);
  EXPECT_EQ(terminal.info(1310)["result"], -52);
  EXPECT_EQ(terminal.ask(1311)[1]["fwPosition"], 512);
}

TEST_P(CashInStory, LaterVersionsHearMore) {
  PayIn payIn(GetParam(), 1, {{keys::kCommon, "dwServiceVersion", 0x310}});
  payIn.world->refuse({{kFifty, 1}});
  const auto counting = payIn.beginCashIn(kGiven);
  payIn.takeAfter("1310 516");
  EXPECT_EQ(payIn.terminal.answer(counting)["result"], 0);
  EXPECT_EQ(payIn.terminal.heard(), (Words{"1317", "1311 516", "1309 2", "1310 516", "1307 516"}));
  const Json units = payIn.terminal.ask(1303);
  ASSERT_EQ(units.size(), 7u);
  EXPECT_EQ(units[5]["fwType"], 5);
  EXPECT_EQ(units[6]["fwType"], 4);
}

TEST_P(CashInStory, Refuses) {
  const auto world = World::of(GetParam(), {});
  auto terminal = Terminal::connected("Test");
  terminal.open();
  EXPECT_EQ(terminal.result(1302), -1326);
  EXPECT_EQ(terminal.result(1301), -52);
  EXPECT_EQ(terminal.result(1301, Json::object()), 0);
  EXPECT_EQ(terminal.result(1301, Json::object()), -1325);
  EXPECT_EQ(terminal.result(1306), 0);
  terminal.heard();
  EXPECT_EQ(terminal.result(1302), -1319);
  EXPECT_EQ(terminal.heard(), (Words{"system 1"}));
}

double processorSeconds() {
  timespec time{};
  ::clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// The customer may take his time: the process sleeps. The monitor, which looks with or without him, isn't measured.
TEST(CashIn, WaitingCostsNothing) {
  HostedRecycler service({{keys::kCommon, "dwShutterControl4CIM", 1}, {keys::kCommon, "dwStatusPollingTime", 600'000}},
                         {}, FrontWaits());
  Terminal terminal;
  terminal.open();
  terminal.result(1301, Json::object());
  const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}, {"timeout", 1000}});
  const double before = processorSeconds();
  EXPECT_EQ(terminal.answer(counting)["result"], -48);
  EXPECT_LT(processorSeconds() - before, 0.1);
}

TEST(CashIn, QuestionsWaitForNoCustomer) {
  const milliseconds reading(500);
  HostedRecycler service({{keys::kCommon, "dwShutterControl4CIM", 1}}, {.signature = reading});
  Terminal terminal;
  terminal.open();
  terminal.result(1301, Json::object());
  const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}});
  const auto signature =
      terminal.request({{"do", "info"}, {"category", 1309}, {"in", {{"usLevel", 2}, {"usIndex", 0}}}});
  std::vector<std::chrono::nanoseconds> delays;
  for (int i = 0; i < 21; ++i) {
    const auto begun = std::chrono::steady_clock::now();
    EXPECT_EQ(terminal.info(1301)["result"], 0);
    delays.push_back(std::chrono::steady_clock::now() - begun);
  }
  std::ranges::sort(delays);
  EXPECT_LT(delays[10], milliseconds(50));
  EXPECT_EQ(terminal.answer(signature)["result"], 0);
  const auto begun = std::chrono::steady_clock::now();
  EXPECT_EQ(terminal.ServiceClient::ask({{"do", "cancel"}, {"request", counting}})["result"], 0);
  EXPECT_EQ(terminal.answer(counting)["result"], -4);
  EXPECT_LT(std::chrono::steady_clock::now() - begun, milliseconds(600));
}

// A cancelled pay-in whose notes nobody takes: the end of the service ends it, and says so.
TEST_P(CashInStory, TheServiceEndsOverNotesThatNobodyTakes) {
  PayIn payIn(GetParam(), 1, {{keys::kCommon, "dwCashInCancel", 1}, {keys::kCommon, "dwSkewDetectionTime", 10'000}});
  payIn.world->skew();
  const auto counting = payIn.beginCashIn(kGiven);
  EXPECT_TRUE(payIn.terminal.hears("1311"));
  payIn.cancel(counting);
  const auto begun = std::chrono::steady_clock::now();
  payIn.world->endService();
  EXPECT_LT(std::chrono::steady_clock::now() - begun, std::chrono::seconds(2));
  EXPECT_EQ(payIn.terminal.answer(counting)["result"], -4);
}

// 1303 would credit the customer with notes that are no longer there.
TEST(CashIn, DoesNotGoOnWhenGivingBackHasEndedIt) {
  struct ClearsAll : CMarskSimulator {
    using CMarskSimulator::CMarskSimulator;
    int OpenShutter(std::uint16_t position, bool adjustError) override {
      if (position == kHandBack) SetCashInStatus(kCashInReset, xfs::kCimReset);
      return CMarskSimulator::OpenShutter(position, adjustError);
    }
  };
  const TestRoot root;
  HostedRecycler::set({keys::kCommon, "dwShutterControl4CIM", 1});
  ClearsAll* recycler = nullptr;
  const HostedService service([&](Host& host) {
    auto made = std::make_unique<ClearsAll>(host);
    recycler = made.get();
    return made;
  });
  Terminal terminal;
  terminal.open();
  terminal.result(1301, Json::object());
  recycler->refuseNext({{kFifty, 1}});
  const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}});
  while (!recycler->places().shutterOpen) std::this_thread::sleep_for(milliseconds(1));
  recycler->insertNotes(kGiven);
  EXPECT_TRUE(terminal.hears("1310"));
  recycler->takeNotes();
  EXPECT_EQ(terminal.answer(counting)["result"], 0);
  EXPECT_EQ(terminal.ask(1307)["wStatus"], kCashInReset);
  EXPECT_EQ(terminal.result(1303), -1326);
}

TEST(CashIn, Conversions) {
  NOTENUMBERLIST list;
  for (const auto& [id, count] : {std::pair(7, 1), std::pair(7, 2), std::pair(8, 3)}) list.append({id, count, 4});
  EXPECT_EQ(Json::parse(toJson(noteNumbersOf(list)).dump()), notes({{7, 3}, {8, 3}}));

  const auto before = std::make_unique<OPERATIONINFO>(), now = std::make_unique<OPERATIONINFO>();
  for (const int count : {10, 20, 30}) {
    LCUINFO unit;
    unit.usNumber = count / 10;
    unit.fwItemType = 4;
    unit.ulCount = count;
    before->cimUnits.units.append(unit);
  }
  *now = *before;
  EXPECT_FALSE(changedCimUnits(*before, *now));
  now->cimUnits.units[0].ulCount = 25;
  now->cimUnits.units[1].ulCount = 5;
  before->cimUnits.units[2].ulCount = -2;  // it gave more than it was known to hold
  now->cimUnits.units[2].ulCount = 3;
  const auto changed = changedCimUnits(*before, *now);
  ASSERT_TRUE(changed && changed->size() == 3);
  EXPECT_EQ(changed->at(0).ulCount, 15u);
  EXPECT_EQ(changed->at(1).ulCount, 0u);
  EXPECT_EQ(changed->at(2).ulCount, 5u);
  EXPECT_FALSE(changed->at(0).lpusNoteIDs);  // individual notes, but none listed
}

}  // namespace
