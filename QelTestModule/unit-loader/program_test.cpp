// The built program, as scripts call it: with its real waits, so calls run side by side.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include <csignal>
#include <deque>

#include "QelTestModule/engine/testing/simulated_unit.h"
#include "QelTestModule/unit-loader/model_list.h"
#include "platform/files.h"

namespace fs = std::filesystem;
using std::chrono::milliseconds;

namespace {

class Program {
 public:
  // Takes the installation that was made last.
  explicit Program(std::vector<std::string> arguments, const fs::path& folder = SampleRoot::programs())
      : output_(installationRoot() / "output") {
    arguments.insert(arguments.begin(), folder / "UnitLoader");
    std::vector<char*> pointers;
    for (auto& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init(&actions);
    ::posix_spawn_file_actions_addopen(&actions, 1, output_.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    ::posix_spawn_file_actions_adddup2(&actions, 1, 2);
    EXPECT_EQ(::posix_spawn(&child_, pointers[0], &actions, nullptr, pointers.data(), environ), 0);
    ::posix_spawn_file_actions_destroy(&actions);
  }
  ~Program() { kill(); }

  int exitCode() {
    int status = 0;
    ::waitpid(std::exchange(child_, 0), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  void kill() {
    if (child_ == 0) return;
    ::kill(child_, SIGKILL);
    exitCode();
  }
  std::string output() const { return readFile(output_).value_or(""); }

 private:
  const fs::path output_;
  pid_t child_ = 0;
};

struct Installation {
  Installation() {
    fs::create_directory(root / "keys");
    fs::copy(SampleRoot::programs() / "model-list.key", root / "keys");
    replaceFile(root / "UnitLoader.ini", "[MODEL]\nCOUNT=1\n0=Marsk\n");
    EncryptModelFile();
    replaceFile(root / "Marsk_Gaddow_MAIN_EPAP_V010203.bin", "FIRMWARE");
    unit.marsk.with([](auto& state) { state.versions.main = "V011112"; });
  }

  const SampleRoot root;
  SimulatedUnit unit{root / "usb"};
};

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
      {{"-U:Marsk", "-C:D", "-S:MAIN:EPAP:R", "-V:THIS\\Marsk_Gaddow_MAIN_EPAP_V010203.bin"},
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
  std::deque<Installation> installations;
  std::deque<Program> programs;
  for (const auto& story : stories) {
    installations.emplace_back();
    programs.emplace_back(story.arguments);
  }
  for (std::size_t i = 0; i < programs.size(); ++i) {
    const auto& [arguments, code, main, checker] = stories[i];
    EXPECT_EQ(programs[i].exitCode(), code) << programs[i].output();
    EXPECT_EQ(seen(installations[i].unit.main), main) << arguments[0];
    EXPECT_EQ(seen(installations[i].unit.checker), checker) << arguments[0];
    EXPECT_EQ(programs[i].output(), code == 101 ? "101\n" : "");
  }
  EXPECT_EQ(textOf(installations[0].unit.marsk.image('D')), "FIRMWARE");
}

TEST(UnitLoader, EndsWithItsCodeWhenItCantBegin) {
  const Installation installation;
  const auto code = [](std::vector<std::string> arguments) { return Program(std::move(arguments)).exitCode(); };
  EXPECT_EQ(code({"MAKE_MODEL_FILE"}), 0);
  EXPECT_EQ(code({}), 5);
  EXPECT_EQ(code({"SHOW_USER_INTERFACE"}), 5);
  EXPECT_EQ(code({"-U:Marsk", "-C:D"}), 5);
  EXPECT_EQ(code({"-U:Sorvel", "-C:V", "-S:BC"}), 2);
  EXPECT_FALSE(fs::exists(installation.root / "UnitLoader.ini"));

  // All libraries but the transport.
  const fs::path programs = installation.root / "programs";
  fs::create_directory(programs);
  fs::copy(SampleRoot::programs() / "UnitLoader", programs);
  for (const auto& file : fs::directory_iterator(SampleRoot::programs()))
    if (file.path().extension() == ".so" && file.path().stem() != "libQelUsb")
      fs::create_symlink(file, programs / file.path().filename());
  Program lame({"-U:Marsk", "-C:V", "-S:BC"}, programs);
  EXPECT_EQ(lame.exitCode(), 1);
  EXPECT_NE(lame.output().find("Unable to load QELUSB.DLL"), std::string::npos) << lame.output();

  fs::remove(installation.root / "UnitLoader.dat");
  EXPECT_EQ(code({"-U:Marsk", "-C:V", "-S:BC"}), 5);
}

TEST(UnitLoader, IsAloneAndLeavesNothingBehindWhenItIsKilled) {
  Installation installation;
  auto& device = installation.unit.main;
  device.fault({.kind = FaultKind::Slow, .argument = 300, .mi = 'D'});
  const std::vector<std::string> download{"-U:Marsk", "-C:D", "-S:MAIN:EPAP",
                                          "-V:THIS/Marsk_Gaddow_MAIN_EPAP_V010203.bin"};
  Program first(download);
  for (int i = 0; i < 1000 && device.runs('D') == 0; ++i) std::this_thread::sleep_for(milliseconds(10));
  ASSERT_EQ(device.runs('D'), 1);
  replaceFile(installation.root / "UnitLoader.ini", "");
  EXPECT_EQ(Program(download).exitCode(), 5);
  EXPECT_TRUE(fs::exists(installation.root / "UnitLoader.ini")) << "a second one touches nothing";
  first.kill();

  Program next(download);
  EXPECT_EQ(next.exitCode(), 0) << next.output();
  EXPECT_EQ(device.runs('D'), 2);
}

}  // namespace
