// How a site has tailored the toolkit's screens: which rows, columns, views, buttons, tabs and menu items of an element
// are disabled or hidden, and default values of grid cells.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct tag_SCREEN_DEAULT_VALUE {
  enum Kind { kWhole = 0, kRow = 1, kColumn = 2 };
  enum Mode { kDisabled = 0, kNormal = 1, kHidden = 2 };

  int column = 0;
  int row = 0;
  int kind = kWhole;
  int value = 0;
  int mode = kNormal;
};

class CTmDefaultValueData {
 public:
  using Lines = std::vector<tag_SCREEN_DEAULT_VALUE>;

  // The lines of an element stand together: a later block replaces an earlier one. False: unreadable, nothing changed.
  bool LoadFile(const std::filesystem::path& file);

  const Lines* GetGridInfo(std::string_view element) const;  // null for an unknown one; stays until the next LoadFile
  // Columns and rows count from 1. -1: there is no such cell, or it isn't normal although only those are wanted.
  int GetValue_GridCell(std::string_view element, int column, int row, bool onlyNormal) const;

 private:
  std::map<std::string, Lines, std::less<>> elements_;
};
