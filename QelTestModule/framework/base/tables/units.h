// The units of the installation and what their switches and reject codes mean.
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct DipSwitch_DipSwitchRecord {
  std::array<std::string, 13> fields;  // the fourth names the board
};

struct DipSwitch_NationRecord {
  std::string section;
  std::string name;
  std::string text;
  std::vector<DipSwitch_DipSwitchRecord> switches;
};

class CTmDipSwitchData {
 public:
  using Switches = std::vector<DipSwitch_DipSwitchRecord>;

  bool LoadFile(const std::filesystem::path& file);
  std::vector<std::string> GetNationNames() const;
  const std::vector<DipSwitch_NationRecord>& GetNationRecords() const { return nations_; }
  const Switches& GetDipSwitchRecords(std::string_view section) const;  // empty for an unknown nation
  Switches FindDipSwitchRecord(std::string_view section, std::string_view board) const;

 private:
  std::vector<DipSwitch_NationRecord> nations_;
};

class CTmRejectCodeData {
 public:
  bool LoadFile(const std::filesystem::path& file);
  std::string GetRejectCode(std::uint32_t code) const;  // empty for an unknown one

 private:
  std::map<std::uint32_t, std::string> texts_;
};

struct TM_UNIT_ITEM {
  std::string unit;
  std::string billChecker;
};

class CTmUnitInfo {
 public:
  bool LoadFile(const std::filesystem::path& file);
  const std::vector<TM_UNIT_ITEM>& items() const { return items_; }
  TM_UNIT_ITEM GetUnitInfo(std::string_view unit) const;  // both texts empty for an unknown one
  std::string GetBcUnit(std::string_view unit) const { return GetUnitInfo(unit).billChecker; }
  bool IsUnitNameExist(std::string_view unit) const;

 private:
  std::vector<TM_UNIT_ITEM> items_;
};
