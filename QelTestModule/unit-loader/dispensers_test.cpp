// The built program against dispensers, sorting and deposit modules. It has its real waits, so calls run side by side.
#include <gmock/gmock.h>

#include <deque>

#include "QelTestModule/framework/dispenser-protocols/testing/made_frames.h"
#include "QelTestModule/unit-loader/testing/installation.h"
#include "platform/text.h"

namespace {

const std::string kFile = " -V:THIS/" + std::string(Installation::kFirmware);

std::vector<std::string> commandsOf(const UsbEndpoint& device) {
  std::vector<std::string> all;
  for (const auto& request : device.requests())
    if (request.pipe == 'O') all.push_back(hexText(request.bytes));
  return all;
}

// The code, the length less 4, the number, seven zeros and the four parameters.
std::string head(const char* start, int number, const char* type) {
  return formatted("%s0000%02d00000000000000%s000000", start, number, type);
}

TEST(UnitLoader, LoadsDispensersAndDepositUnits) {
  const std::string firmware = hexText(bytesOf(std::string_view("FIRMWARE")));
  const struct {
    std::string word, what, frame;
  } stories[] = {
      {"Zendar", "MAIN:EPAP:R", head("5514", 3, "00")}, {"Zendar", "MAIN:EPDB", head("4414", 3, "30")},
      {"Trilsa", "MAIN:EPAP:R", head("5514", 3, "00")}, {"Wemble", "CST:EPFP", head("5514", 3, "21")},
      {"Drosk", "MAIN:EPAP", head("5514", 3, "00")},    {"Melvic", "MAIN:EPBT", head("4414", 3, "00")},
      {"Krellan", "MAIN:EPAP", head("4414", 3, "00")},  {"Obrix", "MAIN:EPAP", head("4414", 3, "00")},
  };
  std::deque<Installation> sites;
  for (const auto& [word, what, frame] : stories)
    sites.emplace_back(word).start({"-U:" + word + " -C:D -S:" + what + kFile});
  for (std::size_t i = 0; i < sites.size(); ++i) {
    EXPECT_EQ(sites[i].program->exitCode(), 0) << stories[i].word << ": " << sites[i].output();
    EXPECT_THAT(commandsOf(sites[i].unit.main), testing::Contains(stories[i].frame + firmware)) << stories[i].word;
  }
  EXPECT_THAT(commandsOf(sites[0].unit.main),
              testing::ElementsAre(testing::MatchesRegex(head("561a", 1, "10") + "(3[0-9]){14}"), head("4d0c", 2, "40"),
                                   stories[0].frame + firmware));
}

TEST(UnitLoader, TellsWhatDispensersAndDepositUnitsSay) {
  const auto refusal = [](char code) { return Fault{.kind = FaultKind::Refuse, .mi = code, .text = "NUS3123"}; };
  // With three cassettes, two algorithms and one kind of cash.
  const Frame version = zeros(473, {{0, "V"}, {4, 3, 466}, {8, "O"}, {16, "3"}, {409, 1, 2}, {412, 2, 1}, {453, "T"}});
  const Fault longVersion{.kind = FaultKind::RawAnswer, .times = Fault::kAlways, .mi = 'V', .text = hexText(version)};
  const struct {
    std::string word, line;
    std::vector<Fault> main, checker;
    int code;
    const char* words = "";
  } stories[] = {
      {"Krellan", "-C:X -S:ALL:R", {}, {}, 0},
      {"Zendar", "-C:X -S:ALL", {}, {}, 4},
      {"Zendar", "-C:D -S:BC:EPAP" + kFile, {}, {}, 10, "it has no bill checker"},
      {"Wemble", "-C:D -S:MAIN:EPAP" + kFile, {refusal('U')}, {}, 11, "4US3123"},
      {"Obrix", "-C:D -S:BC:EPAP" + kFile, {}, {refusal('D')}, 11, "IUS31"},
      {"Obrix", "-C:V -S:MAIN:BD", {}, {}, 51},
      {"Obrix", "-C:V -S:MAIN:BD", {longVersion}, {}, 51},
      {"Harlune", "-C:D -S:MAIN:EPAP" + kFile, {}, {}, 2},
  };
  std::deque<Installation> sites;
  for (const auto& story : stories) {
    auto& site = sites.emplace_back(story.word);
    for (const auto& fault : story.main) site.unit.main.fault(fault);
    for (const auto& fault : story.checker) site.unit.checker.fault(fault);
    site.start({"-U:" + story.word + " " + story.line});
  }
  for (std::size_t i = 0; i < sites.size(); ++i) {
    EXPECT_EQ(sites[i].program->exitCode(), stories[i].code) << i << ": " << sites[i].output();
    EXPECT_THAT(sites[i].output(), testing::HasSubstr(stories[i].words)) << i;
  }
  const auto held = sites[0].unit.checkerMachine->with([](auto& state) { return state.databases; });
  EXPECT_TRUE(std::ranges::none_of(held, &HeldDatabase::present));
}

}  // namespace
