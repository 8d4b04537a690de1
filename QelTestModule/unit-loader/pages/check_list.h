// Rows with a box each, below a header whose box stands for them all. Rows count from 1; row 0 is the header.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

template <class Row>  // with a member `checked`
class CheckList {
 public:
  const std::vector<Row>& rows() const { return rows_; }
  bool anyChecked() const { return std::ranges::any_of(rows_, &Row::checked); }
  bool allChecked() const { return !rows_.empty() && std::ranges::all_of(rows_, &Row::checked); }

  void toggle(int row) {
    if (row == 0) {
      const bool checked = !allChecked();
      for (Row& each : rows_) each.checked = checked;
    } else if (Row* found = find(row)) {
      found->checked = !found->checked;
    }
  }

 protected:
  Row* find(int row) {
    return row >= 1 && row <= std::ssize(rows_) ? &rows_[static_cast<std::size_t>(row - 1)] : nullptr;
  }

  std::vector<Row> rows_;
};
