#include "QelUSBDevCommDLL30/comm_log.h"

#include <gtest/gtest.h>

#include "QelUSBDevCommDLL30/test_device.h"

namespace {

// A command frame: 16 bytes of head, then 01, letter, length, sub-type of the recycler's body.
std::vector<Byte> commandFrame(Byte mi, Byte parameter, std::string_view body) {
  std::vector<Byte> frame(16);
  frame[0] = mi, frame[12] = parameter;
  frame.insert(frame.end(), body.begin(), body.end());
  return frame;
}

std::vector<Byte> answerFrame(std::size_t size, std::string_view code) {
  std::vector<Byte> frame(size);
  std::ranges::copy(code.substr(0, size > 15 ? 6 : 0), frame.begin() + 9);
  return frame;
}

// "S36 5A0123_V" for each record: type, head size, name.
std::string described(const std::vector<CommLogRecord>& records) {
  std::string all;
  for (const auto& record : records) {
    if (!all.empty()) all += ", ";
    all += record.type + std::to_string(record.headSize);
    if (!record.name.empty()) all += " " + record.name;
  }
  return all;
}

TEST(Classify, TypesAnswersByTheirCommands) {
  TestRoot root;
  using namespace std::literals;
  const struct {
    const char* device;
    std::string_view before, body;  // letter and sub-type of the command before and of this one
    const char* records;
  } kCases[] = {
      {"qel GVorn", "V", "V", "C0"},
      {"qel GVorn", "V", "L\x01", "S36 5A0123_V"},
      {"qel GVorn", "V", "L\x02", "R36 5A0123_V"},
      {"qel GVorn", "V", "L\x03", "M36 5A0123_V"},
      {"qel GVorn", "V", "L\x04", "W36 5A0123_V"},
      {"qel GVorn", "V", "L\x05", "T36"},
      {"qel GVorn", "G", "L\x01", "S36"},
      {"qel Drosk", "V", "L\x01", "S48 5A0123_V"},
      {"qel Drosk", "V", "L\x22", "D24"},
      {"qel Drosk", "V", "L\x23", ""},
      {"qel Drosk", "V", "L\x24", ""},
      {"qel Drosk", "V", "L\x25", ""},
      {"Gorvix", "V", "L\x02", "S64 5A0123_V"},
      {"qel Dovrik", "V", "F\x01", "S64 5B0000_F"},
      {"qel Dovrik", "F\x21", "F\x23", "D24"},
      {"qel Drosk", "L\x21", "L\x23", ""},
  };
  for (const auto& [device, before, body, records] : kCases) {
    const LogRules rules = LogRules::of(device);
    CommLogState state;
    const auto note = [&](std::string_view letterAndSubType) {
      const char subType = letterAndSubType.size() > 1 ? letterAndSubType[1] : '\0';
      const std::string recyclerBody{'\x01', letterAndSubType[0], 0, 0, subType};
      noteCommand(rules, commandFrame(static_cast<Byte>(letterAndSubType[0]), static_cast<Byte>(subType), recyclerBody),
                  false, state);
    };
    note(before);
    classify(rules, answerFrame(64, "5A0123"), state);
    note(body);
    EXPECT_EQ(described(classify(rules, answerFrame(64, "5B0000"), state)), records) << device << " " << body;
  }
}

TEST(Classify, SplitsPicturesWhoseSizesFit) {
  const LogRules rules{.log = "Any", .keepsPictures = true};
  auto answer = answerFrame(24 + 700, "000000");
  answer[21] = 7;
  const auto classified = [&](int subType) {
    CommLogState state{.letter = 'L', .subType = subType};
    return described(classify(rules, answer, state));
  };
  putNumber(answer, 37, 4, 100);
  putNumber(answer, 95, 4, 10), putNumber(answer, 99, 4, 20), putNumber(answer, 103, 4, 30);
  EXPECT_EQ(classified(35), "B612");
  EXPECT_EQ(classified(37), "J612 007WhiteFront, J0 007WhiteBack, J0 007IRFront");
  putNumber(answer, 103, 4, 0xFFFF'FFFF);
  EXPECT_EQ(classified(37), "C0");
  putNumber(answer, 37, 4, 0xFFFF'FFFF);
  EXPECT_EQ(classified(35), "C0");
  answer.resize(3);
  EXPECT_EQ(classified(35), "C0");
  EXPECT_EQ(classified(1), "S64");
}

struct Logged : TestDevice {
  Logged() {
    Settings::ofInstallation().setNumber("SOFTWARE\\ATM\\SPConfig\\TXTLOG\\qel GVorn", "TypeLevel", 4080);
    machine.answer('V', {.data = {0xAB, 0xCD}});
    machine.answer('L', {.data = {0xEF}});
  }
  std::string log(const std::string& file) const {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "Oscavel/Trace"))
      if (entry.path().filename() == file) return readFile(entry.path()).value_or("");
    return "";
  }
};

TEST_F(Logged, KeepsCommandsAndLogsApart) {
  EXPECT_EQ(connect(), kDevDone);
  const auto version = *bytesFromHex("01560000"), sensorLog = *bytesFromHex("014C010001");
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 100, .data = version}), kDevDone);
  EXPECT_EQ(run({.bulkMi = 'L', .timeout = 100, .data = sensorLog}), kDevDone);
  EXPECT_EQ(run({.commandClass = kSensorPoll}), kDevDone);
  const std::string commands = log("Marsk_A0.LOG"), sensors = log("Marsk_D0.LOG");
  for (const auto* text : {"A0 CONTROL SEND 8 bytes", "A0 CONTROL RECV 64 bytes", "A0 BULK SEND 20 bytes",
                           "A0 BULK RECV 26 bytes", "AB CD"})
    EXPECT_NE(commands.find(text), commands.npos) << commands;
  EXPECT_EQ(commands.find("C0 50"), commands.npos) << "a poll";
  EXPECT_NE(sensors.find("D0 BULK RECV 25 bytes, head 36, 000000_V"), sensors.npos) << sensors;
}

TEST_F(Logged, TheEndOfAPauseDoesNotLetFirmwareIn) {
  CommLog log(name);
  log.EPCommLogSetPauseBit();
  EXPECT_FALSE(log.isOn());
  log.EPCommLogClearPauseBit();
  EXPECT_TRUE(log.isOn());
  log.suspend(true);
  log.EPCommLogClearPauseBit();
  EXPECT_FALSE(log.isOn());
}

TEST_F(Logged, IsSealedUnlessTheSettingsSayOtherwise) {
  Settings::ofInstallation().setNumber("SOFTWARE\\ATM\\SPConfig\\TXTLOG\\qel GVorn", "TypeLevel", 0);
  EXPECT_EQ(connect(), kDevDone);
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 100}), kDevDone);
  const std::string commands = log("Marsk_A0.LOG");
  EXPECT_NE(commands.find("BULK RECV 26 bytes"), commands.npos);
  EXPECT_EQ(commands.find("AB CD"), commands.npos);
}

}  // namespace
