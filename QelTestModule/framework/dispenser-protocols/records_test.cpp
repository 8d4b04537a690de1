// The records of all models of this folder but the Zendar.
#include <gtest/gtest.h>

#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_data.h"
#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_data.h"
#include "QelTestModule/framework/dispenser-protocols/krellan/krellan_data.h"
#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_data.h"
#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_data.h"
#include "QelTestModule/framework/dispenser-protocols/plonix/plonix_data.h"
#include "QelTestModule/framework/dispenser-protocols/testing/made_frames.h"
#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_data.h"
#include "QelTestModule/framework/dispenser-protocols/trilsa/trilsa_data.h"
#include "QelTestModule/framework/dispenser-protocols/ventic/ventic_data.h"
#include "QelTestModule/framework/testing/uploads.h"

namespace {

using namespace std::literals;

constexpr int kFails = -1;

struct Records : testing::Test {
  CQelVentic_Data ventic;
  CQelKrellan_Data krellan;
  CQelTolvar_Data tolvar;
  CQelMelvic_Data melvic;
  CQelObrix_Data obrix;
  CQelDrosk_Data drosk;
  CQelTrilsa_Data trilsa;
  CQelHarlune_Data harlune;
  CQelPlonix_Data plonix;
};

TEST_F(Records, HaveTheirSizes) {
  const auto expect = [](const Sizes& sizes, int total) { EXPECT_EQ(sizes.total, total) << sizes.each; };
  expect(commandSizes(ventic, {{"DEHIJKLMNPTUVW"}}), 278);
  expect(answerSizes(ventic, {{"DEHIJKLMNPTUVW"}}), 1403);
  expect(commandSizes(krellan, {{"0123468ABDKLMSTV"}}), 311);
  expect(answerSizes(krellan, {{"0123468ABDKMSTV", 0x10}}), 1838);
  expect(commandSizes(tolvar, {{"JDLOUW"}}), 144);
  expect(answerSizes(tolvar, {{"JDLOUW"}}), 2120);
  expect(commandSizes(melvic, {{"023456789ABDIJKLMSTV", 0}, {"1", 'O'}, {"1", 'C'}}), 21'722);
  expect(answerSizes(melvic, {{"023456789ABDIJKLMSTV", 0}, {"1", 'O'}, {"1", 'C'}}), 5477);
  expect(commandSizes(obrix, {{"023456789ABDIJKLMSTV", 0}, {"1", 'O'}, {"1", 'C'}}), 21'571);
  expect(answerSizes(obrix, {{"023456789ABDIJKMSTV", 0}, {"1", 'O'}, {"1", 'C'}}), 7718);
  expect(commandSizes(drosk, {{"13568ABCFJLMSTUV", 0}, {"2", 'O'}, {"2", 'C'}}), 23'624);
  expect(answerSizes(drosk, {{"13568ABCFJLMSTUV", 0}, {"2", 'O'}, {"2", 'C'}}), 26'541);
}

TEST_F(Records, ComeBackAndBearAnyFrame) {
  const struct {
    CommandStore& store;
    std::size_t status, absent;
  } models[] = {{ventic, 8, 0}, {krellan, 8, 0}, {tolvar, 10, 0}, {melvic, 8, 32}, {obrix, 8, 96},
                {drosk, 8, 0},  {trilsa, 8, 0},  {harlune, 9, 0}, {plonix, 8, 0}};
  for (const auto& [store, status, absent] : models) {
    SCOPED_TRACE(typeid(store).name());
    expectCommandsComeBack(store);
    expectAnyFrame(store, status, {0, 1, 20, 64, 511, 512, 600, 50'000}, absent);
  }
}

TEST_F(Records, TakeWhatTheirFramesTell) {
  constexpr std::size_t kAmple = 20'000;
  const struct {
    const char* what;
    CommandStore& store;
    Byte group, code, type;
    Frame frame;
    int taken;
  } cases[] = {
      {"the code before the class", ventic, 'D', 'H', 0, zeros(kAmple), 25},
      {"the class of an unknown code", ventic, 'D', 0, 0, zeros(kAmple), 15},
      {"an unknown code", krellan, 'A', '5', 0, zeros(kAmple), 48},
      {"any other class", krellan, 'S', 0, 0, zeros(kAmple), 3},
      {"an empty log", krellan, 'A', 'L', 0, zeros(kAmple, {{4, 3, 41}}), 48},
      {"a log shorter than its heads", krellan, 'A', 'L', 0, zeros(kAmple, {{4, 3, 40}}), kFails},
      {"a small length is the log's", tolvar, 'A', 'L', 0, zeros(kAmple, {{5, 4, 10}, {10, "O"}}), 34},
      {"a failed check", melvic, 'A', '5', 0, zeros(kAmple, {{8, "E"}}), 65},
      {"a cheque", melvic, 'A', '5', 0, zeros(kAmple, {{8, "D"}, {65 + 67, 2, 7}}), 65 + 69 + 7},
      {"its record is missing", melvic, 'A', '5', 0, zeros(65, {{8, "O"}}), kFails},
      {"the end with two notes", melvic, 'A', '5', 0, zeros(kAmple, {{8, "N"}, {64, "E"}, {65 + 650, 1, 2}}), 1385},
      {"200 results", melvic, 'A', '8', 0, zeros(kAmple, {{64, 1, 200}}), 65 + 200 * 5},
      {"two cassettes", obrix, 'A', '2', 0, zeros(kAmple), 64},
      {"three", obrix, 'A', '2', 0, zeros(kAmple, {{16, "3"}}), 128},
      {"the end, whatever the status", obrix, 'A', '5', 0, zeros(kAmple, {{8, "E"}, {64, "E"}}), 65 + 1300},
      {"the end of three", obrix, 'A', '5', 0, zeros(kAmple, {{16, "3"}, {128, "E"}}), 65 + 1300 + 64 + 640},
      {"initialising has moved notes", obrix, 'A', 'A', 0, zeros(kAmple, {{16, "3"}, {20, "T"}, {128 + 970, 1, 1}}),
       2078},
      {"the index of three", obrix, 'A', 'I', 0, zeros(kAmple, {{16, "3"}}), 3204},
      {"an empty log", obrix, 'A', 'L', 0, zeros(kAmple, {{64, 4, 4}}), 68},
      {"a log shorter than its length", obrix, 'A', 'L', 0, zeros(kAmple, {{64, 4, 2}}), kFails},
      {"a deposit start without a picture", drosk, 'A', '3', 0, zeros(kAmple, {{23, 1, 1}}), 56},
      {"planes of no known scan", drosk, 'A', '5', 0, zeros(kAmple, {{20, "C\1"}, {53 + 93, 4, 10}, {53 + 97, 4, 10}}),
       511},
      {"700 notes", drosk, 'A', 'V', 0, zeros(kAmple, {{248, 2, 700}}), 266 + 600 * 12},
      {"a version as far as it came", harlune, 'A', 'J', 'M', zeros(600), 600},
      {"a cut head", harlune, 'A', 'J', 'M', zeros(53), kFails},
      {"a control answer of its head alone", plonix, 'D', 0, 0, zeros(8), 8},
  };
  for (const auto& row : cases)
    EXPECT_EQ(taken(row.store, row.code, row.type, row.frame, row.group), row.taken) << row.code << ": " << row.what;
}

TEST_F(Records, VenticLogEndsBeforeItsFoot) {
  EXPECT_EQ(taken(ventic, 'L', '0', zeros(200, {{4, 3, 118}, {24, "L"}, {124, "F"}})), 125);
  const auto& log = ventic.get<Ventic_RECV_LOG_READ>();
  EXPECT_EQ(log.data, zeros(100, {{0, "L"}}));
  EXPECT_EQ(log.foot, 'F');
}

TEST_F(Records, VersionsKeepTheirPlacesBehindLists) {
  EXPECT_EQ(taken(melvic, 'V', 0, zeros(401, {{347, 1, 12}, {360, 2, 1}, {390, "Y"}})), 401);
  const auto& version = melvic.get<Melvic_RECV_VERSIONREAD>();
  EXPECT_EQ(version.algorithms.size(), 10u);
  EXPECT_EQ(version.cashKinds.size(), 1u);
  EXPECT_EQ(version.fastMicr, 'Y');
  EXPECT_EQ(melvic.findAnswer('A', 'V', 0)->at(398), 'Y');
}

TEST_F(Records, ObrixIndexCommandFollowsItsInterface) {
  EXPECT_EQ(commandSizes(obrix, {{"I"}}).total, 1986);
  obrix.findCommand('A', 'I', 0)->bytes()[6] = '3';
  EXPECT_EQ(commandSizes(obrix, {{"I"}}).total, 1986 + 964);
}

TEST_F(Records, SensorAnswersLeaveTheOneBefore) {
  for (const auto first : {"1"sv, "2"sv}) {
    taken(obrix, 'S', 2, zeros(400, {{64, first}}));
    taken(drosk, 'S', 2, zeros(400, {{44, first}}));
  }
  taken(obrix, 'S', 3, zeros(3000));
  EXPECT_EQ(obrix.previous.daValue.body[0], '1');
  EXPECT_EQ(obrix.get<Obrix_RECV_SENSORADJUST_DAVALUE>().body[0], '2');
  EXPECT_EQ(drosk.previous.daValue.body[0], '1');
}

TEST_F(Records, NoControlAnswerIsCompletedByTheOneBefore) {
  taken(tolvar, 0, 0, Frame(64, 7), 'B');
  EXPECT_EQ(taken(tolvar, 0, 0, Frame(5, 1), 'B'), kFails);
  EXPECT_EQ(tolvar.get<Tolvar_CTRL_RECV_RETRY>().data.back(), 0);
}

TEST_F(Records, DroskShadingFollowsTheVersion) {
  const auto shadingAfter = [&](std::size_t size, std::string_view version, std::string_view status = "O") {
    taken(drosk, 'V', 0, zeros(size, {{8, status}, {85, version}}));
    return commandSizes(drosk, {{"C"}}).total;
  };
  EXPECT_EQ(shadingAfter(265, "05"), 17'378) << "a cut answer";
  EXPECT_EQ(shadingAfter(266, "05"), 26'018);
  EXPECT_EQ(answerSizes(drosk, {{"C"}}).total, 26'048);
  EXPECT_EQ(shadingAfter(266, "", "N"), 26'018) << "a refusal";
  EXPECT_EQ(shadingAfter(266, "04"), 17'378);
}

TEST_F(Records, DroskTakesNoMemoryForPlanesThatDidNotCome) {
  const Frame frame = zeros(600, {{20, "C"}, {23, 1, 2}, {55 + 93, 4, 0xFFFFFFFF}, {55 + 97, 4, 0xFFFFFFFF}});
  EXPECT_EQ(taken(drosk, '3', 0, frame), kFails);
  EXPECT_LT(drosk.get<Drosk_RECV_DEPOSITSTART>().pictures.image_data_200.capacity(), frame.size());
}

TEST_F(Records, TrilsaVariantHoldsForOneCall) {
  const Frame version = zeros(348, {{184, "W"}});
  CDeSerializer from(version.data(), static_cast<int>(version.size()));
  EXPECT_TRUE(trilsa.Parse_Recv(&from, 'A', 'V', 0, kWembleRecords));
  EXPECT_EQ(trilsa.get<Wemble_RECV_READ_VERSION>().fixed.body[0], 'W');
  EXPECT_TRUE(trilsa.findAnswer('A', 'V', 0)->bytes().empty());
  EXPECT_EQ(trilsa.findCommand('A', 'E', 0x57), nullptr);
  EXPECT_NE(trilsa.findCommand('A', 'E', 0x58), nullptr);
}

}  // namespace
