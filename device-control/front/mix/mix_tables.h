// The bank's own mixes: for each amount of a table, so many notes of each value. A table survives in a file of its own,
// NUMBER_NAME.mix: the letters "MX", then the table as JSON.
//
// A table never changes; it is replaced as a whole, and who has found the old one may go on reading it. Any thread may
// ask, while one at a time sets.
#pragma once

#include <filesystem>
#include <memory>
#include <mutex>
#include <vector>

#include "device-control/front/types/cdm_types.h"

class MixTables {
 public:
  using Table = std::shared_ptr<const WFSCDMMIXTABLE>;

  // Loads the files in the order of their names. The numbers 1 to `algorithms` aren't free for tables.
  MixTables(std::filesystem::path folder, std::size_t algorithms);

  std::vector<Table> all() const;
  Table find(std::uint16_t number) const;  // null: none

  // 0, or: -304 the number isn't free, -327 the table is wrong, -15 it can't be saved. Then the old one still holds.
  int set(WFSCDMMIXTABLE table);

 private:
  struct Entry {
    Table table;
    std::filesystem::path file;
  };

  void load(const std::filesystem::path& file);
  bool isReserved(std::uint16_t number) const { return number != 0 && number <= algorithms_; }
  bool removeHidden(std::uint16_t number);

  const std::filesystem::path folder_;
  const std::size_t algorithms_;
  mutable std::mutex mutex_;  // never held over a file: who sets reads the list without it
  std::vector<Entry> entries_;
};
