// Names of a model's parts and values with their codes: gates, modules, motors, nations, note indexes, sensors. They
// lie in one table; a row belongs to a group and has a cell for each model, "[G01]Front gate".
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

struct CTmValueCodeItem {
  int order = 0;
  std::string name;
  std::string code;

  int number() const;  // the code of nations and note indexes; 0 when it is none
};

class ValueCodes {
 public:
  // `title` begins the error text.
  ValueCodes(std::string_view group, std::string_view title) : group_(group), title_(title) {}

  bool LoadFile(const std::filesystem::path& database, std::string_view model);
  const std::vector<CTmValueCodeItem>& items() const { return items_; }  // by order
  const std::string& GetLastErrorString() const { return lastError_; }

 private:
  std::string_view group_, title_;
  std::vector<CTmValueCodeItem> items_;
  std::string lastError_;
};

struct CTmGateInfo : ValueCodes {
  CTmGateInfo() : ValueCodes("Gate", "GATEINFO") {}
};
struct CTmMotorInfo : ValueCodes {
  CTmMotorInfo() : ValueCodes("모터", "MOTORINFO") {}
};
struct CTmNationInfo : ValueCodes {
  CTmNationInfo() : ValueCodes("국가", "NATIONINFO") {}
};
struct CTmNoteIndexInfo : ValueCodes {
  CTmNoteIndexInfo() : ValueCodes("NoteIdx", "NOTEINDEX") {}
};
struct CTmModuleInfo : ValueCodes {
  CTmModuleInfo() : ValueCodes("모듈", "MODULEINFO") {}
  // The last one that matches; empty when there is none.
  std::string GetModuleName(std::string_view code) const;
  std::string GetModuleID(std::string_view name) const;
};

struct CTmBankInfoItem {
  int id = 0;
  std::string value;
};

class CTmBankInfo {
 public:
  bool LoadFile(const std::filesystem::path& database);
  const std::vector<CTmBankInfoItem>& items() const { return items_; }
  const std::string& GetLastErrorString() const { return lastError_; }

 private:
  std::vector<CTmBankInfoItem> items_;
  std::string lastError_;
};
