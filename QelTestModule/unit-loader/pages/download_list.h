// The first page: the files that the operator has loaded, each with what it is for and how its download ended.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/unit-loader/pages/check_list.h"
#include "QelTestModule/unit-loader/pages/download_choices.h"
#include "platform/files.h"

struct ListedFile {
  static constexpr char kTaken[] = "OK", kFailed[] = "Fail";

  std::string path;  // no two rows have the same
  std::string name;
  std::string board, type;
  std::string fileVersion, unitVersion = {};
  std::string result = {};  // empty until the unit has answered; one of the two above, or its error code
  bool checked = true;
  FileState state = FileState::of(path);
};

class DownloadList : public CheckList<ListedFile> {
 public:
  static constexpr int kMostFiles = 20;
  using VersionOf = std::function<std::string(const ListedFile&)>;  // what the unit has in the place of this file

  DownloadList(const DownloadChoices& choices, VersionOf versionOf)
      : choices_(&choices), versionOf_(std::move(versionOf)) {}

  const DownloadChoices& choices() const { return *choices_; }

  // Behind the last row; into a full list from row 1 on, over what is there. Gives the names of the files that were
  // listed before, or found no room.
  std::vector<std::string> add(std::span<const std::string> paths);
  void setBoard(int row, const std::string& board);  // empties type and unit version
  void setType(int row, const std::string& type);
  void readUnitVersions();
  void removeChecked();

  // The first row, checked or not, that is for the same program as one above it; 0: none. Databases may be many.
  int firstDuplicate() const;
  void clearResults();
  void setResult(const std::string& path, std::string result);
  void removeTaken();
  // Whether it has not changed since it was listed, or since this was asked before. Else it may be half a copy.
  bool rests(const std::string& path);

  std::string versionText;  // all versions of the main unit

 private:
  ListedFile fileAt(const std::string& path) const;

  const DownloadChoices* choices_;
  VersionOf versionOf_;
};
