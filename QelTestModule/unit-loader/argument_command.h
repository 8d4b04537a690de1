// One command for one unit: downloads files, deletes note databases, writes what modules remember, or reads a version.
//
//   ArgumentCommand command(*ParseArguments(line));
//   command.start();
//   message_loop::runUntil([&] { return command.ended(); });
//
// The thread that makes the object owns the engine, and handles messages until the command has ended. The command runs
// on a thread of its own, which only calls the engine and waits.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <system_error>
#include <thread>
#include <vector>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/unit-loader/arguments.h"
#include "platform/message_window.h"

constexpr std::uint32_t WM_ARG_COMMAND_END = 5025;  // with the result

struct ArgumentWaits {
  using milliseconds = std::chrono::milliseconds;
  milliseconds appearing{15'000}, returning{30'000};
  milliseconds settling{3'000};       // units need it after they have appeared
  milliseconds beforeWriting{1'000};  // the same, before modules are written
  milliseconds loss{200};             // a unit that is pulled out fails its command a moment before the loss is told
};

class ArgumentCommand {
 public:
  explicit ArgumentCommand(Arguments arguments, const ArgumentWaits& waits = {});
  ~ArgumentCommand();

  // The unit is a supported one. The window `owner` gets WM_ARG_COMMAND_END, also when the command ends at once.
  void start(int owner = 0);
  bool ended() const { return result_.has_value(); }
  int result() const { return *result_; }                // ArgErrorCode
  const std::string& reason() const { return reason_; }  // of a failure, for people

 private:
  struct File {
    std::string path, board, program;
  };

  std::int64_t handle(const Message& message);
  void closed(UnitNumber unit);
  void end(int result, std::string reason);

  // All below runs on the command's thread.
  int run();
  int download();
  int deleteDatabases();
  int writeModules();
  int checkVersion();

  std::vector<File> filesFor(const std::string& board, const std::string& kind, std::error_code& unread) const;
  int send(const File& file, UnitNumber unit, bool restarts);
  int restartChecker();

  bool appears(UnitNumber unit);
  bool staysBack(UnitNumber unit);
  bool opens(UnitNumber unit, std::chrono::milliseconds limit);
  void forgetOpening(UnitNumber unit) { opens(unit, {}); }
  bool readsVersion(UnitNumber unit);
  bool isGone(UnitNumber unit) const;
  bool accepted() const;  // what the last answer says

  // Reasons of a failure, for people.
  std::string refusal(const std::string& what) const;  // with the code of the last answer
  std::string noVersion(UnitNumber unit) const;
  std::string notConnected(UnitNumber unit) const;
  std::string because(UnitNumber unit) const;  // what the transport knows, in brackets
  int failCurrency(const std::string& currency);
  int fail(int code, const std::string& reason);

  const Arguments arguments_;
  const ArgumentWaits waits_;
  CQelTestModule_BL& engine_ = *CQelTestModule_BL::GetInstance();
  MessageWindow window_{[this](const Message& message) { return handle(message); }};
  int owner_ = 0;
  std::optional<int> result_;
  std::string reason_;

  std::atomic<int> watched_ = 0;  // the unit whose loss ends the command, once it has told its version
  std::atomic<bool> restartExpected_ = false;
  std::atomic<bool> hasChecker_ = false;  // one was connected since the start
  std::mutex mutex_;
  std::condition_variable_any changed_;
  std::array<bool, 3> opened_{};  // by unit number; the wait that sees it takes it back
  // Of the command's thread; the other one reads the text when it has ended.
  std::optional<UnitNumber> target_;
  bool checkerRestarts_ = false;  // with the main unit, and may return later than that
  bool versionAnswered_ = false;  // the last try, well or with a refusal
  std::string doing_;             // what the unit was asked for last, as in "the unit left during ..."
  std::string failure_;

  std::stop_source stop_;
  std::jthread thread_;  // last: it uses all the others
};
