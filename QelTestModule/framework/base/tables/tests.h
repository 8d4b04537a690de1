// Tests that the toolkit offers, and the limits by which it judges their results.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/bytes.h"

struct CTmATMTestItem {
  std::string name;
  std::string text1;
  Byte byte1 = 0;
  Byte byte2 = 0;
  Byte byte3 = 0;
  std::filesystem::path dataFile;  // in ATMTest beside the table
  std::string text2;
};

class CTmATMTestInfo {
 public:
  bool LoadFile(const std::filesystem::path& file);
  int GetATMTestCount() const { return static_cast<int>(items_.size()); }
  std::optional<CTmATMTestItem> GetATMTestInfo(std::string_view name) const;

 private:
  std::vector<CTmATMTestItem> items_;
};

// Limits of the contact image sensors of a unit.
struct CTmCISRefItem {
  std::string unit;
  std::int16_t greenMinimum = 0;
  std::int16_t greenMaximum = 0;
  std::int16_t greenDeviationMinimum = 0;
  std::int16_t greenDeviationMaximum = 0;
  std::int16_t infraredMinimum = 0;
  std::int16_t infraredMaximum = 0;
  std::int16_t infraredDeviationMinimum = 0;
  std::int16_t infraredDeviationMaximum = 0;
  std::int16_t difference = 0;
};

class CTmCISRefData {
 public:
  bool LoadFile(const std::filesystem::path& file);
  CTmCISRefItem GetCISRefItem(std::string_view unit) const;  // the last one whose name contains this text

 private:
  std::vector<CTmCISRefItem> items_;
};

// Module tests are a tree: a module has actuators, they have actions, and these have items.
struct ModuleTest_Action1 {
  std::uint32_t id = 0;
  std::string text;
};
struct ModuleTest_Action {
  std::uint32_t id = 0;
  std::string name;
  int value1 = 0;
  int value2 = 0;
  int value3 = 0;
  int value4 = 0;
  std::vector<ModuleTest_Action1> items;
};
struct ModuleTest_Acturator {
  std::uint32_t id = 0;
  std::string name;
  std::vector<ModuleTest_Action> actions;
};
struct ModuleTest_Module {
  std::uint32_t id = 0;
  std::string name;
  std::vector<ModuleTest_Acturator> actuators;
};

// Lookups take the first one of an id, and are empty when a level has none.
class CTmModuleTestData {
 public:
  bool LoadFile(const std::filesystem::path& file);
  const std::vector<ModuleTest_Module>& GetModuleList() const { return modules_; }
  const std::vector<ModuleTest_Acturator>& GetActuratorList(std::uint32_t module) const;
  const std::vector<ModuleTest_Action>& GetActionList(std::uint32_t module, std::uint32_t actuator) const;
  const std::vector<ModuleTest_Action1>& GetActionList(std::uint32_t module, std::uint32_t actuator,
                                                       std::uint32_t action) const;

 private:
  std::vector<ModuleTest_Module> modules_;
};

// Error codes that production treats as exceptions.
class CTmMESExceptionErrorCodeInfo {
 public:
  bool LoadFile(const std::filesystem::path& file, std::string_view model);
  bool IsExceptionErrorCode(std::string_view code) const;  // exactly this one

 private:
  std::vector<std::string> codes_;
};
