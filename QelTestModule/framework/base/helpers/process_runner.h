// Starts other programs, each in its own folder, and tells a window when one is over.
//
//   CProcessor viewer("/opt/tools/viewer", R"(--open "day 1.log")", window.id(), kViewerEnded);
//   viewer.RunAsync();
//
// No shell is involved: the parameters are split at blanks, and double quotes keep a word together. The message is
// posted once for each `Run` and `RunAsync`, also when nothing was started, and carries no result.
#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "platform/worker.h"

struct PROCESSOR_INFO {
  std::filesystem::path program;
  std::string parameters;
  int window = 0;  // the id of a `MessageWindow`, 0 for none
  std::uint32_t message = 0;
  bool asAdministrator = false;
};

class CProcessor {
 public:
  CProcessor() = default;
  CProcessor(std::filesystem::path program, std::string parameters, int window, std::uint32_t message)
      : next_{std::move(program), std::move(parameters), window, message} {}
  ~CProcessor();  // waits until all queued programs have run

  // For the runs that follow; not while another thread calls `Run` or `RunAsync`.
  void SetCmd(std::filesystem::path program) { next_.program = std::move(program); }
  void SetParam(std::string parameters) { next_.parameters = std::move(parameters); }
  void SetNotifyWnd(int window) { next_.window = window; }
  void SetNotifyMsg(std::uint32_t message) { next_.message = message; }
  void SetAdministratorMode(bool on) { next_.asAdministrator = on; }  // through pkexec, which must be on PATH

  bool Run() { return RunProcess(next_); }  // waits; true: the program ran, whatever its exit code
  bool RunAsync();                          // true: queued; queued programs run one after the other
  bool StopThread();                        // nothing more is queued; what is queued already still runs
  bool IsRunning() const { return running_ > 0; }

 protected:
  bool RunProcess(const PROCESSOR_INFO& job);

 private:
  PROCESSOR_INFO next_;
  std::atomic<int> running_ = 0;  // `Run` and the worker may overlap

  std::mutex mutex_;  // for these two
  bool stopped_ = false;
  std::optional<Worker> worker_;
};
