// For tests: the log of the unit "SN1" in an installation of its own, and what it has written.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>
#include <string>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/dispenser-protocols/testing/made_frames.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

template <class Log>
struct LogBench {
  using Texts = std::vector<std::string>;

  explicit LogBench(int sixthArgument = 0) {
    CTmDataModel::ReleaseInstance();  // its log belongs to this root
    EXPECT_EQ(log.Initialize("SN1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF, sixthArgument), 0);
  }
  ~LogBench() { CTmDataModel::ReleaseInstance(); }

  void declare(const char* unit) {
    for (const char* kind : {"COM", "TRACE", "SENSOR"}) EXPECT_EQ(log.SetLogType(unit, kind, 0), 0);
  }
  int send(Byte code, const Frame& frame, Byte group = 'A') {
    return log.LogSendBulk(group, code, nullptr, frame.data(), static_cast<int>(frame.size()));
  }
  int receive(Byte code, Byte type, const Frame& frame, Byte group = 'A') {
    const Byte subCodes[3] = {type};
    return log.LogRecvBulk(group, code, subCodes, frame.data(), static_cast<int>(frame.size()));
  }

  // Whole paths, sorted.
  Texts files(const char* below = "EP") const {
    Texts found;
    std::error_code none;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / below, none))
      if (entry.is_regular_file()) found.push_back(entry.path());
    std::ranges::sort(found);
    return found;
  }
  // What the records of a file of frames say after their time.
  Texts headings(std::string_view file) const {
    Texts found;
    for (const std::string& path : files("log")) {
      if (!path.ends_with(file)) continue;
      std::istringstream text(readFile(path).value_or(""));
      for (std::string line; std::getline(text, line);)
        if (line.starts_with('[')) found.emplace_back(trimmed(line.substr(line.find("] ") + 2)));
    }
    return found;
  }
  std::string last(std::string_view file) const {
    const Texts all = headings(file);
    return all.empty() ? "" : all.back();
  }

  TestRoot root;
  Log log;
};
