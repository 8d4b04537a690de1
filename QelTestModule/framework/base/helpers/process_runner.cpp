#include "QelTestModule/framework/base/helpers/process_runner.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <string_view>
#include <system_error>
#include <vector>

#include "platform/message_window.h"

namespace fs = std::filesystem;

namespace {

void appendWords(std::string_view text, std::vector<std::string>& words) {
  bool inWord = false, inQuotes = false;
  for (const char c : text) {
    if (!inQuotes && (c == ' ' || c == '\t')) {
      inWord = false;
      continue;
    }
    if (!std::exchange(inWord, true)) words.emplace_back();
    if (c == '"')
      inQuotes = !inQuotes;
    else
      words.back() += c;
  }
}

// A first word without a separator is looked for on PATH.
std::optional<pid_t> start(std::vector<std::string> words, const fs::path& folder) {
  std::vector<char*> pointers;
  for (auto& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  if (::posix_spawn_file_actions_init(&actions) != 0) return std::nullopt;
  pid_t process = 0;
  const bool started = ::posix_spawn_file_actions_addchdir_np(&actions, folder.c_str()) == 0 &&
                       ::posix_spawnp(&process, pointers[0], &actions, nullptr, pointers.data(), environ) == 0;
  ::posix_spawn_file_actions_destroy(&actions);
  return started ? std::optional(process) : std::nullopt;
}

bool runToItsEnd(const PROCESSOR_INFO& job) {
  std::error_code error;
  const auto program = fs::absolute(job.program, error);
  if (error || !fs::is_regular_file(program, error)) return false;

  std::vector<std::string> words;
  if (job.asAdministrator) words = {"pkexec", "--keep-cwd"};
  words.push_back(program);
  appendWords(job.parameters, words);
  const auto process = start(std::move(words), program.parent_path());
  if (!process) return false;

  int status = 0;
  while (::waitpid(*process, &status, 0) < 0 && errno == EINTR) continue;
  // With these two pkexec tells that the program never ran.
  constexpr int kDismissed = 126, kNotAuthorized = 127;
  const int exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 0;
  return !job.asAdministrator || (exitCode != kDismissed && exitCode != kNotAuthorized);
}

void tellWindow(const PROCESSOR_INFO& job) {
  if (job.window != 0) MessageWindow::post(job.window, {job.message});
}

}  // namespace

CProcessor::~CProcessor() {
  if (worker_) worker_->waitForJobs(kNoLimit);  // its own destructor would forget those that wait
}

bool CProcessor::RunAsync() {
  const std::lock_guard lock(mutex_);
  try {
    if (!stopped_ && !worker_) worker_.emplace();
  } catch (const std::system_error&) {  // no thread is to be had; the next call tries again
  }
  if (stopped_ || !worker_) {
    tellWindow(next_);
    return false;
  }
  worker_->post([this, job = next_](const std::stop_token&) { RunProcess(job); });
  return true;
}

bool CProcessor::StopThread() {
  const std::lock_guard lock(mutex_);
  stopped_ = true;
  return true;
}

bool CProcessor::RunProcess(const PROCESSOR_INFO& job) {
  ++running_;
  const bool ran = runToItsEnd(job);
  --running_;  // first: whoever gets the message may ask at once
  tellWindow(job);
  return ran;
}
