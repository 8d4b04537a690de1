// For tests of what units upload: frames made by hand, and a log in an installation of its own, with unit SN1, the
// image time 2024-03-05 06:07:08 and the log time 09:10:11 of that day.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

using Frame = std::vector<Byte>;

// A frame full of a running pattern, so that each byte in a file tells where it came from.
// Numbers are place, width and value.
inline Frame pattern(std::size_t size, std::initializer_list<std::array<std::uint32_t, 3>> numbers) {
  Frame frame(size);
  for (std::size_t i = 0; i < size; ++i) frame[i] = static_cast<Byte>(i * 31 + i / 256);
  for (const auto& [place, width, number] : numbers) putNumber(frame, place, width, number);
  return frame;
}

inline std::string part(const Frame& frame, std::size_t from, std::size_t size) {
  return std::string(textOf(frame).substr(from, size));
}

template <class Log>
struct Uploads : testing::Test {
  TestRoot root;
  Log log;

  Uploads() {
    CTmDataModel::ReleaseInstance();  // its log belongs to this root
    start("SN1");
    log.SetImageUploadTime(localTime(2024, 3, 5, 6, 7, 8));
    log.SetLogUploadTime(localTime(2024, 3, 5, 9, 10, 11));
  }
  ~Uploads() override { CTmDataModel::ReleaseInstance(); }

  void start(const char* unit) {
    EXPECT_EQ(log.DeviceLog::Initialize(unit, (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF), 0);
  }
  int receive(Byte code, Byte type, const Frame& frame, Byte secondSubCode = 0) {
    const Byte subCodes[3] = {type, secondSubCode};
    return log.LogRecvBulk('A', code, subCodes, frame.data(), static_cast<int>(frame.size()));
  }
  std::vector<std::string> files() {
    std::vector<std::string> found;
    std::error_code none;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "EP", none))
      if (entry.is_regular_file()) found.push_back(std::filesystem::relative(entry.path(), root / "EP"));
    std::ranges::sort(found);
    return found;
  }
  std::string content(const std::string& file) { return readFile(root / "EP" / file).value_or("missing"); }
  std::string frameLog() {  // the unit's logs of all kinds
    std::string text;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "log"))
      text += readFile(entry).value_or("");
    return text;
  }
  int logged() {  // size of the last frame there, when it has no head
    const auto text = frameLog();
    const auto place = text.rfind(" bytes\r\n");
    return leadingNumber(std::string_view(text).substr(text.rfind(' ', place - 1) + 1));
  }

  // The answer gives this one file, and is logged without its data.
  struct Case {
    Byte code, type;
    Frame frame;
    std::string file, bytes;
  };
  void expectFiles(std::initializer_list<Case> cases) {
    for (const auto& [code, type, frame, file, bytes] : cases) {
      SCOPED_TRACE(testing::Message() << code << ' ' << int{type});
      std::filesystem::remove_all(root / "EP");
      EXPECT_EQ(receive(code, type, frame), 0);
      EXPECT_EQ(logged(), std::min<int>(std::ssize(frame), 512));
      EXPECT_EQ(files(), std::vector{file});
      EXPECT_TRUE(content(file) == bytes);
    }
  }
};

// Nothing but a result, whatever comes.
template <class Log>
void anyFrame(Uploads<Log>& uploads, std::string_view codes, std::size_t statusPlace,
              std::initializer_list<Byte> types = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 19, 23}) {
  for (const std::size_t size : {0, 1, 20, 511, 512, 513, 600, 50'000}) {
    for (const Byte value : {0x00, 0x01, 0x7F, 0x80, 0xFF}) {
      Frame frame(size, value);
      if (size > 30) frame[statusPlace] = 'O', frame[25] = 'Y';
      for (const char code : codes)
        for (const Byte type : types)
          EXPECT_EQ(uploads.receive(static_cast<Byte>(code), type, frame), 0) << code << int{type};
    }
  }
}
