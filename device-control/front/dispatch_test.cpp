// The whole of what the service answers, and what only the recycler without a device can show of it.
#include <gmock/gmock.h>

#include <set>

#include "device-control/front/testing/bank.h"

using Json = ServiceClient::Json;
using Words = Terminal::Words;

namespace {

const std::set<int> kUnsupported{309, 324, 325, 326, 1308, 1317, 1318, 1320};

// With an input that passes the dispatcher.
std::map<int, Json> everyCommand() {
  std::map<int, Json> commands;
  for (const int command : {301,  303,  304,  305,  307,  308,  310,  311,  313,  315,  320,  321,  322,  323,  351,
                            1301, 1302, 1303, 1304, 1305, 1306, 1307, 1310, 1312, 1313, 1316, 1319, 1321, 1322, 1351})
    commands[command] = Json::object();
  for (const int command : {1309, 1314, 1315}) commands[command] = Json::array();
  for (const int command : kUnsupported) commands[command] = nullptr;
  commands[302] = payoutOf(100);
  commands[312] = commands[1311] = nullptr;
  return commands;
}

struct Dispatch : testing::Test {
  const SignatureStandIn library;
  HostedRecycler service{{common("dwUseSnMdb", 1), common("dwP6Control", 1)}, {.safeDoor = true, .cashInLimit = true}};
  Terminal terminal;
  Dispatch() { EXPECT_EQ(terminal.open(), 0); }

  // The commands that answer one of these.
  std::set<int> answering(const std::set<int>& results, const std::function<void()>& before) {
    std::set<int> commands;
    for (const auto& [command, in] : everyCommand()) {
      before();
      if (results.contains(terminal.result(command, in, 20))) commands.insert(command);
    }
    return commands;
  }
  static std::set<int> allBut(std::set<int> others) {
    others.insert(kUnsupported.begin(), kUnsupported.end());
    std::set<int> commands;
    for (const auto& [command, in] : everyCommand())
      if (!others.contains(command)) commands.insert(command);
    return commands;
  }
};

TEST_F(Dispatch, EveryRowHasItsHandler) {
  auto unsupported = kUnsupported;
  unsupported.insert({313, 323, 1312});
  EXPECT_EQ(answering({-50}, [&] { terminal.result(312); }), unsupported);
  terminal.result(311, Json::object());
  for (const int category : {301,  302,  303,  304,  306,  307,  308,  309,  351,  352,  1301, 1302,
                             1303, 1304, 1305, 1306, 1307, 1308, 1309, 1310, 1311, 1351, 1352})
    EXPECT_EQ(terminal.info(category, Json::object())["result"], category % 1000 == 304 ? -49
                                                                 : category == 308      ? -304
                                                                                        : 0)
        << category;
  EXPECT_EQ(terminal.ask(1302)["dwGuidLights"], Json(std::vector(32, 0)));
}

TEST_F(Dispatch, AnExchangeStopsWhatMoves) {
  EXPECT_EQ(answering({-317, -1317}, [&] { terminal.result(311, Json::object()); }), allBut({312, 351, 1311, 1351}));
  EXPECT_EQ(terminal.result(1311, "no list"), -52);
  EXPECT_EQ(terminal.result(1311), -1318) << "it has ended all the same";
}

TEST_F(Dispatch, AModeForTechniciansStopsWhatMovesCash) {
  service.recycler().setAbnormalMode(true);
  ASSERT_TRUE(eventually([&] { return terminal.ask(301)["fwDevice"] == 4; }));
  EXPECT_EQ(answering({-14}, [] {}),
            allBut({301, 307, 308, 313, 315, 323, 351, 1306, 1307, 1312, 1319, 1321, 1322, 1351}));
}

TEST_F(Dispatch, TellsOfTheSafeDoor) {
  service.recycler().moveSafeDoor(true);
  EXPECT_TRUE(terminal.hears("1301"));
  service.recycler().moveSafeDoor(false);
  EXPECT_TRUE(terminal.hears("1302"));
  EXPECT_EQ(terminal.heard(), (Words{"301", "1301", "302", "1302"}));
}

TEST_F(Dispatch, ComparesOnlyTheCandidatesThatItIsGiven) {
  const auto large = [](char digit) { return std::string(1'000'000, digit); };
  EXPECT_EQ(
      terminal.result(1319, comparisonOf({large('1'), large('2'), large('3'), large('4')}, {"00", "00", large('3')})),
      0);
  EXPECT_EQ(terminal.out, Json::array({{{"usIndex", 2}, {"usConfidenceLevel", 95}}}));
  for (const Json& input :
       {comparisonOf({"01", "02", large('3'), "04"}, {"00"}), comparisonOf({"00ff", "02", "03", "04"}, {"02"})}) {
    EXPECT_EQ(terminal.result(1319, input), 0);
    EXPECT_EQ(terminal.out, Json::array());
  }
  EXPECT_EQ(terminal.result(1319, comparisonOf({"01", "02", "03", "04"}, {"no digits"})), -52);

  const auto folder = installationRoot() / "Oscavel/Exe/Tibrant/P6COMPARE";
  std::filesystem::remove_all(folder);
  replaceFile(folder, "in the way");
  EXPECT_EQ(terminal.result(1319, comparisonOf({"01", "02", "03", "04"}, {"01"})), -15);
}

TEST_F(Dispatch, FindsRows) {
  EXPECT_EQ(terminal.result(351, {{"JournalNo", std::string(31, 'J')}, {"AccountNo", std::string(47, 'A')}}), 0);
  for (const Json& wrong :
       {Json(), Json{{"JournalNo", std::string(32, 'J')}}, Json{{"AccountNo", std::string(48, 'A')}}})
    EXPECT_EQ(terminal.result(1351, wrong), -52);

  CashInfoRow row{{2026, 3, 14, 8, 15, 0, 7}, 6, "J1", "O'Brien", 0, 1, "", "AB1"};
  service.recycler().addRows({row});
  row.AccountNo = "other";
  row.SerialNo = "CD2";
  service.recycler().addRows(std::vector(50'000, row));
  const Json found = terminal.ask(1352, {{"acSerialNo", "AB1"}});
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0]["AccountNo"], "O'Brien");
  EXPECT_EQ(found[0]["SNDate"], (Json{{"wYear", 2026},
                                      {"wMonth", 3},
                                      {"wDayOfWeek", 6},
                                      {"wDay", 14},
                                      {"wHour", 8},
                                      {"wMinute", 15},
                                      {"wSecond", 0},
                                      {"wMilliseconds", 7}}));
  EXPECT_EQ(terminal.ask(351, {{"AccountNo", "nobody"}}), Json::array());

  terminal.request({{"do", "info"}, {"category", 351}, {"in", {{"AccountNo", "other"}}}});
  const auto status = terminal.request({{"do", "info"}, {"category", 301}});
  EXPECT_EQ(terminal.next()["id"], status);
  EXPECT_EQ(terminal.next(std::chrono::seconds(100))["out"].size(), 50'000u);
}

TEST(Options, WhatIsAbsentIsRefused) {
  Bank bank(World::kWithoutDevice, {common("dwP6Control", 1)});
  EXPECT_EQ(bank.result(351, Json::object()), -50);
  EXPECT_EQ(bank.info(352, Json::object())["result"], -19);
  EXPECT_EQ(bank.result(1319, Json::object()), -50);
  EXPECT_EQ(bank.ask(1302)["bCompareSignatures"], false);
}

TEST(Options, SettingsNameTheSimulatedCassettes) {
  Bank bank(World::kWithoutDevice);
  auto&& settings = Settings::ofInstallation();
  settings.setText(std::string(keys::kVorn) + "\\SIMULATOR\\CassetteA", "UnitID", "10100");
  settings.setText(std::string(keys::kCassette) + "\\DIPSWITCH\\CNY", "0100", "1/2/1");
  bank.restart();
  EXPECT_EQ(bank.unit(1)["lppPhysical"][0]["cUnitID"], "10100");
  EXPECT_EQ(bank.unit(1)["ulValues"], 50);
}

}  // namespace
