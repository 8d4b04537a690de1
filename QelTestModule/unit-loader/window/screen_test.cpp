// The built program on a screen of its own, with real clicks.
#include <gmock/gmock.h>

#include <fstream>
#include <regex>
#include <thread>

#include "QelTestModule/unit-loader/testing/installation.h"
#include "platform/deadline.h"
#include "platform/text.h"

namespace {

struct Point {
  int x, y;
};

// Without a window manager the window lies in the screen's corner.
constexpr Point kMarsk{50, 42}, kMainCell{113, 42}, kCheckerCell{153, 42};
constexpr Point kDatabaseTab{350, 22}, kModuleTab{440, 22}, kArguments{400, 577}, kArgTest{855, 577};
constexpr Point kLoad{620, 120}, kDownload{840, 120}, kFirstFileLine{800, 185};
constexpr Point kFirstDatabase{230, 138}, kFirstDatabaseLine{800, 147}, kDelete{840, 82};
constexpr Point kFirstModule{217, 106}, kSerialHeader{470, 86}, kFirstSerial{470, 106}, kWrite{840, 50};
constexpr std::uint32_t kGreen = 0x00FF00, kRed = 0xFF0000, kWhite = 0xFFFFFF;

bool eventually(const std::function<bool()>& holds) {
  for (const Deadline end(std::chrono::seconds(60)); !end.passed();) {
    if (holds()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return false;
}

class Screen : public testing::Test {
 protected:
  void SetUp() override {
    // The server takes a free number, and tells it when it is ready.
    std::smatch number;
    std::string said;
    ASSERT_TRUE(eventually([&] {
      said = readFile(site.root / "server").value_or("");
      return std::regex_search(said, number, std::regex("(^|\n)([0-9]+)\n"));
    })) << said;
    ::setenv("DISPLAY", (':' + number.str(2)).c_str(), 1);
    ::setenv("QT_QPA_PLATFORM", "xcb", 1);
    ::setenv("LC_ALL", "C.UTF-8", 1);
    ::setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    ::setenv("XDG_CONFIG_HOME", site.root.path().c_str(), 1);
    ::setenv("XDG_RUNTIME_DIR", site.root.path().c_str(), 1);
    ::setenv("TSAN_OPTIONS", "ignore_noninstrumented_modules=1", 1);
  }

  static bool xdotool(std::vector<std::string> arguments) {
    return Program("/usr/bin/xdotool", std::move(arguments)).exitCode() == 0;
  }
  // Waits for the window. Not with --sync: a search ends with an error when it meets a box that is just closing.
  static bool focus(const std::string& title) {
    return eventually([&] { return xdotool({"search", "--onlyvisible", "--name", title, "windowfocus"}); });
  }
  static void click(Point place) {
    EXPECT_TRUE(xdotool({"mousemove", std::to_string(place.x), std::to_string(place.y), "click", "1"}));
  }
  int leaveWithEscape() {
    EXPECT_TRUE(focus("^UnitLoader V"));
    click(kArguments);
    EXPECT_TRUE(xdotool({"key", "Escape"}));
    return site.program->exitCode();
  }

  // The server keeps its screen in a file, four bytes for each pixel, at its end.
  std::uint32_t pixel(Point place) const {
    std::ifstream screen(site.root / "Xvfb_screen0", std::ios::binary);
    std::uint32_t colour = 0;
    screen.seekg(4 * ((place.y - kHeight) * kWidth + place.x), std::ios::end);
    screen.read(reinterpret_cast<char*>(&colour), 3);
    return colour;
  }
  bool turns(Point place, std::uint32_t colour) const {
    return eventually([&] { return pixel(place) == colour; });
  }
  // Below a row of a grid there is a line, and white where there is no row.
  bool showsRow(Point line) const {
    return eventually([&] { return pixel(line) != kWhite && pixel({line.x, line.y + 1}) == kWhite; });
  }

  static constexpr int kWidth = 1024, kHeight = 768;
  Installation site;
  Program server{"/usr/bin/Xvfb",
                 {"-displayfd", "1", "-nolisten", "tcp", "-noreset", "-nocursor", "-fbdir", site.root.path(), "-screen",
                  "0", formatted("%dx%dx24", kWidth, kHeight)},
                 site.root / "server"};
};

TEST_F(Screen, AnOperatorUsesAllThreePages) {
  SimulatedUnit& unit = site.unit;
  site.start({"SHOW_USER_INTERFACE"});
  ASSERT_TRUE(focus("^UnitLoader V01.00.00.10$")) << site.output();
  click(kMarsk);
  ASSERT_TRUE(turns(kMainCell, kGreen) && turns(kCheckerCell, kGreen));
  EXPECT_EQ(Program(Program::folder() / "UnitLoader", {"-U:Marsk -C:V -S:BC"}).exitCode(), 5);

  click(kLoad);
  // In quotes, so that no list of completions opens and takes the key.
  const std::string path = '"' + (site.root / Installation::kFirmware).string() + '"';
  ASSERT_TRUE(focus("^Load$") && xdotool({"type", path}) && xdotool({"key", "Return"}));
  ASSERT_TRUE(showsRow(kFirstFileLine));
  unit.main.fault({.kind = FaultKind::StayAway, .mi = 'D'});
  click(kDownload);
  ASSERT_TRUE(turns(kMainCell, kRed));
  EXPECT_EQ(textOf(unit.marsk.image('D')), "FIRMWARE");
  unit.main.forgetRequests();
  unit.main.comeBack();
  ASSERT_TRUE(turns(kMainCell, kGreen) && turns(kFirstFileLine, kWhite));
  ASSERT_TRUE(eventually([&] { return unit.main.runs('L') >= 2; })) << "behind version and modules";

  click(kDatabaseTab);
  ASSERT_TRUE(showsRow(kFirstDatabaseLine));
  click(kFirstDatabase), click(kDelete);
  ASSERT_TRUE(turns(kFirstDatabaseLine, kWhite));
  EXPECT_FALSE(unit.ferow.with([](auto& state) { return state.databases[2].present; }));

  ASSERT_TRUE(focus("^UnitLoader V"));
  click(kModuleTab), click(kFirstModule), click(kSerialHeader), click(kFirstSerial);
  ASSERT_TRUE(xdotool({"type", "ABCDE12345"}));
  click(kWrite);
  ASSERT_TRUE(focus("^EEPROM Write$") && xdotool({"key", "Return"}));
  EXPECT_THAT(textOf(unit.main.requests().back().bytes), testing::HasSubstr("ABCDE12345"));
  EXPECT_EQ(leaveWithEscape(), 0) << site.output();
}

TEST_F(Screen, EndsWithItsCodeWhenTheDisplayGoes) {
  site.start({"SHOW_USER_INTERFACE"});
  ASSERT_TRUE(focus("^UnitLoader V")) << site.output();
  click(kMarsk);
  ASSERT_TRUE(turns(kMainCell, kGreen));
  server.end(SIGKILL);
  EXPECT_EQ(site.program->exitCode(), 5) << site.output();
}

TEST_F(Screen, EndsWithTheResultOfTheLastTest) {
  site.start({"SHOW_USER_INTERFACE"}, site.programsWithout("libQelUsb.so"));
  ASSERT_TRUE(focus("^UnitLoader V")) << site.output();
  click(kMarsk);
  ASSERT_TRUE(focus("^ERROR$") && xdotool({"key", "Return"}));
  ASSERT_TRUE(turns(kMainCell, kRed) && focus("^UnitLoader V"));
  click(kArguments);
  ASSERT_TRUE(xdotool({"type", "--", "-U:Marsk -C:V -S:BC"}));
  click(kArgTest);
  ASSERT_TRUE(focus("^UnitLoader$") && xdotool({"key", "Tab", "space"})) << "from No to Yes";
  for (const char* box : {"^ERROR$", "^UnitLoader$"}) ASSERT_TRUE(focus(box) && xdotool({"key", "Return"})) << box;
  EXPECT_EQ(leaveWithEscape(), 1) << site.output();
}

}  // namespace
