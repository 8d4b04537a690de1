// Texts that the toolkit shows, by id and in the language of the installation, and the commands of the mechanism
// simulator, which are named by such ids.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class CTmString {
 public:
  bool LoadFile(const std::filesystem::path& database, int language);   // 1 Korean, 3 Chinese, 4 Russian, else English
  std::string GetString(const std::string& id) const;                   // empty for an unknown id
  const std::string& GetLastErrorString() const { return lastError_; }  // a load without a row changes only this

 private:
  std::unordered_map<std::string, std::string> texts_;
  std::string lastError_;
};

struct CTmMechaSimCmdItem {
  std::uint32_t code = 0;
  std::string name;
};

// Where a name or a code stands twice, the last one counts.
class CTmMechaSimCmdInfo {
 public:
  bool LoadFile(const std::filesystem::path& database, const CTmString& strings);
  std::uint32_t GetMechaSimCmd(std::string_view name) const;  // 0 when there is none
  std::string GetMechaSimCmdName(std::uint32_t code) const;   // empty when there is none
  const std::string& GetLastErrorString() const { return lastError_; }

 private:
  std::vector<CTmMechaSimCmdItem> items_;
  std::string lastError_;
};
