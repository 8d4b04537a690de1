// The built program, as scripts call it: with its real waits, so calls run side by side.
#include <gtest/gtest.h>

#include <deque>

#include "QelTestModule/unit-loader/testing/installation.h"

namespace fs = std::filesystem;
using std::chrono::milliseconds;

namespace {

// What a device saw, without the time in its version command.
std::string seen(const UsbEndpoint& device) {
  std::string all;
  for (const auto& request : device.requests()) {
    auto text = hexText(request.bytes);
    if (text.starts_with("4a")) text.resize(36);
    all += text + '\n';
  }
  return all;
}

std::string zeros(int bytes) { return std::string(2 * static_cast<std::size_t>(bytes), '0'); }

TEST(UnitLoader, DoesWhatAScriptAsksFor) {
  const std::string read = "c041002400004000\n5620000001" + zeros(11) + "01561000" + zeros(16) +
                           "\nc041001e00004000\n4c1a000002" + zeros(11) + "014c0a00" + zeros(10) + '\n';
  const struct {
    std::vector<std::string> arguments;
    int code;
    std::string main, checker;
  } stories[] = {
      {{"-U:Marsk", "-C:D", "-S:MAIN:EPAP:R", "-V:THIS\\" + std::string(Installation::kFirmware)},
       0,
       read + "c041001800004000\n44140000030000000000000000540000"
              "4649524d57415245\n",
       ""},
      {{"-U:Marsk -C:X -S:USD:REAL:R"},
       0,
       "",
       "c041002000004000\n4a000018000000005630312e30302e30302e\nc041000800004000\n4408030000000000\nc051000000004000"
       "\n"},
      {{"-V:ABCDE12345", "-U:Marsk", "-C:E", "-S:SERIAL:RC1"},
       0,
       read + "c041006f01004000\n556b010003000000000000000000000001555b01570202" + zeros(5) + "41424344453132333435" +
           zeros(329) + '\n',
       ""},
      {{"-U:Marsk", "-C:V", "-S:MAIN:EPAP:0:2"}, 101, read, ""},
  };
  std::deque<Installation> sites;
  for (const auto& story : stories) sites.emplace_back().start(story.arguments);
  for (std::size_t i = 0; i < sites.size(); ++i) {
    const auto& [arguments, code, main, checker] = stories[i];
    EXPECT_EQ(sites[i].program->exitCode(), code) << arguments[0];
    EXPECT_EQ(sites[i].output(), code == 101 ? "101\n" : "");
    EXPECT_EQ(seen(sites[i].unit.main), main) << arguments[0];
    EXPECT_EQ(seen(sites[i].unit.checker), checker) << arguments[0];
  }
  EXPECT_EQ(textOf(sites[0].unit.marsk.image('D')), "FIRMWARE");
}

// Their answers fill the last packet, and no empty one follows. An older answer that comes first hides no refusal.
TEST(UnitLoader, LoadsEachBillChecker) {
  const std::pair<std::string, bool> stories[] = {
      {"Marsk", false}, {"Sorvel", false}, {"Kintra", false}, {"Jespar", false}, {"Quillo", false},
      {"Obrix", false}, {"Melvic", false}, {"Marsk", true},   {"Sorvel", true},  {"Jespar", true}};
  std::deque<Installation> sites;
  for (const auto& [word, isRefused] : stories) {
    auto& site = sites.emplace_back(word);
    site.unit.checker.fault({.kind = FaultKind::NoEmptyPacket, .times = Fault::kAlways});
    if (isRefused) {
      site.unit.checker.fault({.kind = FaultKind::OldAnswerFirst, .mi = 'D'});
      site.unit.checker.fault({.kind = FaultKind::Refuse, .mi = 'D', .text = "NUS3123"});
    }
    site.start({"-U:" + word + " -C:D -S:BC:EPAP -V:THIS/" + Installation::kFirmware});
  }
  for (std::size_t i = 0; i < sites.size(); ++i) {
    const auto& [word, isRefused] = stories[i];
    EXPECT_EQ(sites[i].program->exitCode(), isRefused ? 11 : 0) << word << ": " << sites[i].output();
    EXPECT_EQ(sites[i].unit.checker.runs('D'), isRefused ? 0 : 1) << word;
  }
}

TEST(UnitLoader, ServesTheCheckersOfJesparAndQuillo) {
  const std::string file = " -V:THIS/" + std::string(Installation::kFirmware), image = "4649524d57415245\n";
  const std::string restart = "c051000000004000\n";
  const struct {
    std::string word, line;
    bool refused;
    int code;
    std::string last;  // that the checker saw
  } stories[] = {
      {"Jespar", "-C:D -S:BC:EPDB:R" + file, false, 0, "4414000002" + zeros(7) + "80000000" + image + restart},
      {"Jespar", "-C:D -S:BC:EPDB:R" + file, true, 11, image},
      {"Jespar", "-C:X -S:USD:REAL", false, 0, "08030000\n"},
      {"Quillo", "-C:D -S:BC:EPAP:R" + file, false, 0, "4400000800000000" + image + restart},
      {"Quillo", "-C:V -S:BC", false, 102, ""},
      {"Quillo", "-C:X -S:ALL", false, 4, ""},
  };
  std::deque<Installation> sites;
  for (const auto& story : stories) {
    auto& site = sites.emplace_back(story.word);
    if (story.refused) site.unit.checker.fault({.kind = FaultKind::Refuse, .mi = 'D', .text = "NUS3123"});
    site.start({"-U:" + story.word + " " + story.line});
  }
  for (std::size_t i = 0; i < sites.size(); ++i) {
    EXPECT_EQ(sites[i].program->exitCode(), stories[i].code) << i << ": " << sites[i].output();
    EXPECT_TRUE(seen(sites[i].unit.checker).ends_with(stories[i].last)) << i << ": " << seen(sites[i].unit.checker);
  }
  EXPECT_FALSE(sites[2].unit.checkerMachine->with([](auto& state) { return state.databases[2].present; }));
}

TEST(UnitLoader, NeverEndsWithZeroForWhatTheUnitDidNotDo) {
  const auto raw = [](char mi, const std::string& hex) {
    return Fault{.kind = FaultKind::RawAnswer, .times = Fault::kAlways, .mi = mi, .text = hex};
  };
  const Fault refuseD{.kind = FaultKind::Refuse, .mi = 'D', .text = "NUS3123"};
  const Fault refuseU{.kind = FaultKind::Refuse, .mi = 'U', .text = "NUS3123"};
  const auto oldFirst = [](char mi) { return Fault{.kind = FaultKind::OldAnswerFirst, .mi = mi}; };
  const std::string firmware = "-C:D -S:MAIN:EPAP -V:THIS/" + std::string(Installation::kFirmware);
  const struct {
    std::string line;
    std::vector<Fault> main, checker;
    int code;
    const char* words;
  } stories[] = {
      {firmware, {refuseD, oldFirst('D')}, {}, 11, "5US3123"},
      {"-C:E -S:VERSION:RC1 -V:07", {refuseU, oldFirst('U')}, {}, 11, "5US3123"},
      {firmware, {refuseD, raw('D', "44070000000000")}, {}, 10, "ends before the status"},
      {firmware, {refuseD, raw('D', "ee18000011000003" + zeros(16))}, {}, 11, "enciphered"},
      {"-C:D -S:BC:EPDB -V:THIS/fw/BC_EPAP", {}, {raw('D', "440000060000")}, 10, "ends before the status"},
      {"-C:X -S:ALL", {}, {raw('J', "4a0000060000")}, 11, "ends before the status"},
      {"-C:X -S:ALL", {}, {raw('J', "4a0000280000" + zeros(34))}, 11, "can't be read"},
      // The checker is of the variant that takes only its own files.
      {"-C:D -S:MAIN:FOLDER -V:THIS/fw", {}, {raw('J', "4a0000000200" + zeros(19) + "3234" + zeros(485))}, 4, "VOSTIN"},
  };
  std::deque<Installation> sites;
  for (const auto& story : stories) {
    auto& site = sites.emplace_back();
    fs::create_directory(site.root / "fw");
    replaceFile(site.root / "fw/BC_EPAP", "FIRMWARE");
    for (const auto& fault : story.main) site.unit.main.fault(fault);
    for (const auto& fault : story.checker) site.unit.checker.fault(fault);
    site.start({"-U:Marsk " + story.line});
  }
  for (std::size_t i = 0; i < sites.size(); ++i) {
    EXPECT_EQ(sites[i].program->exitCode(), stories[i].code) << i << ": " << stories[i].line;
    EXPECT_NE(sites[i].output().find(stories[i].words), std::string::npos) << i << ": " << sites[i].output();
  }
}

TEST(UnitLoader, EndsWithItsCodeWhenItCantBegin) {
  Installation site;
  replaceFile(site.root / "UnitLoader.ini", "[MODEL]\nCOUNT=2\n0=Marsk\n1=Tazel\n");
  EXPECT_EQ(site.run({"MAKE_MODEL_FILE"}), 0);
  EXPECT_EQ(site.run({}), 5);
  EXPECT_EQ(site.run({"-U:Marsk", "-C:D"}), 5);
  for (const char* unit : {"-U:Sorvel", "-U:marsk", "-U:Tazel"})
    EXPECT_EQ(site.run({unit, "-C:V", "-S:BC"}), 2) << unit;
  EXPECT_FALSE(fs::exists(site.root / "UnitLoader.ini"));

  site.start({"-U:Marsk", "-C:V", "-S:BC"}, site.programsWithout("libQelUsb.so"));
  EXPECT_EQ(site.program->exitCode(), 1);
  EXPECT_NE(site.output().find("Unable to load QELUSB.DLL"), std::string::npos) << site.output();

  fs::remove(site.root / "UnitLoader.dat");
  EXPECT_EQ(site.run({"-U:Marsk", "-C:V", "-S:BC"}), 5);
  EXPECT_EQ(site.run({}), 5);
  EXPECT_NE(site.output().find("usage: "), std::string::npos) << site.output();

  fs::remove_all(site.root / "lock");
  replaceFile(site.root / "lock", "");
  EXPECT_EQ(site.run({}), 5);
  EXPECT_NE(site.output().find("lock/UnitLoader.lock: Not a directory"), std::string::npos) << site.output();
}

TEST(UnitLoader, TellsWhyItShowsNoWindow) {
  Installation site;
  const auto expectNoWindow = [&](const fs::path& programs, const char* words) {
    site.start({"SHOW_USER_INTERFACE"}, programs);
    EXPECT_EQ(site.program->exitCode(), 5);
    EXPECT_NE(site.output().find(words), std::string::npos) << site.output();
    EXPECT_EQ(std::ranges::count(site.output(), '\n'), 1) << site.output();
  };
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM", "XDG_SESSION_TYPE"}) ::unsetenv(name);
  if (fs::exists(Program::folder() / "libUserInterface.so")) {
    expectNoWindow(Program::folder(), "no window can be opened");
    ::setenv("DISPLAY", "unix:54321", 1);
    expectNoWindow(Program::folder(), "no window can be opened");
  }
  expectNoWindow(site.programsWithout("libUserInterface.so"), "libUserInterface.so");
  fs::remove(site.root / "UnitLoader.dat");
  EXPECT_EQ(site.run({"SHOW_USER_INTERFACE"}), 5);
  EXPECT_NE(site.output().find("no model list"), std::string::npos) << site.output();
}

TEST(UnitLoader, IsAloneAndLeavesNothingBehindWhenItIsKilled) {
  Installation site;
  auto& device = site.unit.main;
  device.fault({.kind = FaultKind::Slow, .argument = 300, .mi = 'D'});
  const std::vector<std::string> download{"-U:Marsk", "-C:D", "-S:MAIN:EPAP",
                                          "-V:THIS/" + std::string(Installation::kFirmware)};
  site.start(download);
  for (int i = 0; i < 1000 && device.runs('D') == 0; ++i) std::this_thread::sleep_for(milliseconds(10));
  ASSERT_EQ(device.runs('D'), 1);
  replaceFile(site.root / "UnitLoader.ini", "");
  Program second(Program::folder() / "UnitLoader", download, site.root / "second");
  EXPECT_EQ(second.exitCode(), 5);
  EXPECT_NE(readFile(site.root / "second").value_or("").find("another UnitLoader runs"), std::string::npos);
  EXPECT_TRUE(fs::exists(site.root / "UnitLoader.ini")) << "a second one touches nothing";
  site.program->end(SIGKILL);

  EXPECT_EQ(site.run(download), 0) << site.output();
  EXPECT_EQ(device.runs('D'), 2);
}

}  // namespace
