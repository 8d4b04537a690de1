// For those who work beside the commands of the main unit, and have to know when one goes out or has come back.
#pragma once

struct Answer;
struct CommandRow;

// Both calls come on the thread that sends the command, which may be a watcher's own worker.
class CommandWatcher {
 public:
  virtual void before(const CommandRow&) {}
  virtual void after(const CommandRow&, const Answer&) {}  // the runner has done all that the row says

 protected:
  ~CommandWatcher() = default;
};
