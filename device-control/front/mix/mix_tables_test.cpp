#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>

#include "device-control/front/mix/mix.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

using Names = std::set<std::string>;

struct Tables : testing::Test {
  static WFSCDMMIXTABLE table(int number, const std::string& name) {
    return {static_cast<std::uint16_t>(number), name, {50, 20}, {{140, {2, 2}}}};
  }
  Names files() const {
    Names names;
    for (std::error_code missing; const auto& entry : std::filesystem::directory_iterator(options.folder, missing))
      if (entry.path().extension() == ".mix") names.insert(entry.path().filename());
    return names;
  }

  const TestRoot root;
  const MixOptions options{.folder = root / "mixes"};
};

TEST_F(Tables, AWrongOneLeavesNoFile) {
  CSimpleMix mix(options);
  EXPECT_EQ(mix.SetMixTable(table(1, "Mine")), -304);
  for (const WFSCDMMIXTABLE& wrong : {table(7, "0x"),
                                      table(7, ""),
                                      {7, "Sum", {50}, {{140, {2}}}},
                                      {7, "Width", {50, 20}, {{100, {2}}}},
                                      {7, "Rows", {50}, {}},
                                      {7, "Wraps", {0x8000'0000}, {{0, {2}}}}})
    EXPECT_EQ(mix.SetMixTable(wrong), -327) << wrong.lpszName;
  EXPECT_EQ(files(), Names());

  replaceFile(options.folder, "no folder");
  EXPECT_EQ(mix.SetMixTable(table(7, "Good")), -15);
  EXPECT_EQ(mix.FindMixTable(7), nullptr);
}

TEST_F(Tables, ANumberHasOneFile) {
  CSimpleMix(options).SetMixTable(table(7, "../x"));
  EXPECT_EQ(files(), Names{"7____x.mix"});
  const auto content = *readFile(options.folder / "7____x.mix");
  replaceFile(options.folder / "copy.mix", content);
  replaceFile(options.folder / "8_cut.mix", content.substr(0, content.size() / 2));
  replaceFile(options.folder / "9_foreign.mix", std::string("MX\x06\0\x01", 5));
  replaceFile(options.folder / "10_short.mix", "M");

  CSimpleMix mix(options);
  EXPECT_EQ(mix.mixTables().size(), 2u);
  EXPECT_EQ(mix.SetMixTable(table(7, "New")), 0);
  EXPECT_EQ(files(), (Names{"7_New.mix", "8_cut.mix", "9_foreign.mix", "10_short.mix"}));
  EXPECT_EQ(CSimpleMix(options).FindMixTable(7)->lpszName, "New");
}

TEST_F(Tables, AKillLeavesTheOldOrTheNewOne) {
  CSimpleMix(options).SetMixTable(table(7, "A"));
  for (unsigned kill = 0; kill < 200; ++kill) {
    CSimpleMix mix(options);
    ASSERT_EQ(mix.mixTables().size(), 1u);
    ASSERT_EQ(files().size(), 1u);
    const pid_t child = ::fork();
    for (int i = 0; child == 0; ++i) mix.SetMixTable(table(7, i % 2 ? "A" : "B"));
    ::usleep(kill * 20);  // only to spread the moments
    ::kill(child, SIGKILL);
    ::waitpid(child, nullptr, 0);
  }
}

TEST_F(Tables, ARowTakesFromTheUnitsInTurn) {
  CSimpleMix mix(options);
  ASSERT_EQ(mix.SetMixTable({7, "Twice", {100, 100}, {{300, {3, 0}}, {600, {3, 3}}, {800, {4, 4}}}}), 0);
  ASSERT_EQ(mix.SetMixTable({8, "Other", {100, 20}, {{100, {1, 0}}}}), 0);
  const struct {
    std::uint16_t number;
    std::uint32_t amount, maximum;
    int result;
    std::uint32_t first = 0, second = 0;
  } cases[] = {{7, 300, 200, 0, 2, 1}, {7, 600, 200, 0, 2, 4}, {7, 800, 200, -306}, {7, 600, 5, -306},
               {7, 400, 200, -334},    {8, 100, 200, -334},    {9, 100, 200, -304}};
  for (const auto& test : cases) {
    MixRequest request{test.number, test.amount, test.maximum, {{2, 100, 9}, {5, 100, 9}}};
    ASSERT_EQ(mix.MixCalculate(request), test.result) << test.amount;
    if (test.result != 0) continue;
    EXPECT_EQ(std::pair(request.units[0].notes, request.units[1].notes), std::pair(test.first, test.second));
  }
}

}  // namespace
