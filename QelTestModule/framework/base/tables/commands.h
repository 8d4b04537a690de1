// What the toolkit knows of each model's commands: names, which of them wait for bulk data, and what follows on what.
// A command is its model and three bytes: control message id, bulk message id, sub-code. Models match exactly.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/tables/screen_strings.h"
#include "platform/bytes.h"

struct TmCommand {
  std::string model;
  Byte controlId = 0;
  Byte bulkId = 0;
  Byte subCode = 0;

  bool operator==(const TmCommand&) const = default;
};

struct CTmCmdInfoItem {
  int number = 0;
  TmCommand command;
  std::string name;
};

class CTmCmdInfo {
 public:
  bool LoadFile(const std::filesystem::path& file, const CTmString& strings);

  // The last one that matches; without such a sub-code any of the same ids. "Unknown" when there is none.
  std::string GetCmdName(const std::string& model, Byte controlId, Byte bulkId, Byte subCode) const;
  int GetCmdKey(const std::string& model, Byte controlId, Byte bulkId, Byte subCode) const;  // its number, or -1
  std::optional<TmCommand> GetCmd(std::string_view model, int number) const;

 private:
  std::vector<CTmCmdInfoItem> items_;
};

class CTmBulkWaitCmdInfo {
 public:
  bool LoadFile(const std::filesystem::path& file);
  bool IsBulkWaitCmd(const std::string& model, Byte controlId, Byte bulkId, Byte subCode) const;

 private:
  std::vector<TmCommand> items_;
};

struct CTmNextCmdInfoItem {
  TmCommand command;  // sub-code 0 stands for all
  TmCommand next;
};

class CTmNextCmdInfo {
 public:
  bool LoadFile(const std::filesystem::path& file);
  std::vector<CTmNextCmdInfoItem> GetNextCmd(const std::string& model, Byte controlId, Byte bulkId, Byte subCode) const;
  // All of a model; the first of those that follow with the same control and bulk ids.
  std::vector<CTmNextCmdInfoItem> GetNextCmdAll(std::string_view model) const;

 private:
  std::vector<CTmNextCmdInfoItem> items_;
};
