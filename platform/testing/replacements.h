// For tests: how often a file of a folder was replaced. Each time costs two flushes.
#pragma once

#include <sys/inotify.h>
#include <unistd.h>

#include <filesystem>
#include <string_view>

#include "platform/files.h"

class Replacements {
 public:
  explicit Replacements(const std::filesystem::path& folder) : events_(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC)) {
    ::inotify_add_watch(events_.get(), folder.c_str(), IN_MOVED_FROM | IN_MOVED_TO);  // equal neighbours would merge
  }
  // Since the last call, which forgets all other files, too.
  int take(std::string_view file) {
    alignas(inotify_event) char buffer[16384];
    int count = 0;
    for (ssize_t size; (size = ::read(events_.get(), buffer, sizeof buffer)) > 0;)
      for (ssize_t at = 0; at < size;) {
        const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
        count += event->mask & IN_MOVED_TO && file == event->name;
        at += sizeof *event + event->len;
      }
    return count;
  }

 private:
  Descriptor events_;
};
