// The sensors of a model: those that the sensor views show, from an INI file, and codes with names from the database.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/tables/value_codes.h"

struct CTmSensorInfoItem {
  int number1 = 0;
  int number2 = 0;
  int number3 = 0;
  std::string name;
  int number4 = 0;
  int number5 = 0;
  std::string text;
};

// Items stay where they are until the next LoadIni; null when there is none.
class CTmSensorInfo {
 public:
  using Item = CTmSensorInfoItem;

  bool LoadIni(const std::filesystem::path& file);
  bool LoadDb(const std::filesystem::path& database, std::string_view model) { return codes.LoadFile(database, model); }
  const std::string& GetLastErrorString() const { return codes.GetLastErrorString(); }

  ValueCodes codes{"센서", "SENSORINFO"};

  const Item* GetItem(int number1, int number2, int number3) const;
  const Item* GetItem(std::string_view name) const;  // the last one; "GSDoor" also finds "Door"
  const Item* GetItem(int number1, int number2, std::string_view name) const;
  const Item* GetItem(int number1, std::string_view name) const;
  std::vector<const Item*> GetSortedItem(int number1) const;  // by name, the last of each

 private:
  std::vector<Item> items_;
  std::map<std::string, std::size_t, std::less<>> byName_;  // places in `items_`
};
