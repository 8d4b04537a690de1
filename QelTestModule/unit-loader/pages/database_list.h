// The second page: the note databases of a bill checker, or the notes that a dispenser knows. In the order of their
// numbers, without gaps.
#pragma once

#include <array>
#include <string>

#include "QelTestModule/unit-loader/pages/check_list.h"
#include "QelTestModule/unit-loader/pages/download_choices.h"

struct ListedDatabase {
  int number = 0;                    // by which it is deleted
  std::array<std::string, 3> texts;  // below the list's `titles`
  bool checked = false;
};

class DatabaseList : public CheckList<ListedDatabase> {
 public:
  static constexpr int kMostDatabases = 10, kMostNotes = 2'500;

  explicit DatabaseList(DatabaseForm form) : form_(form) {}

  DatabaseForm form() const { return form_; }
  bool hasBoxes() const { return form_ == DatabaseForm::Deletable; }
  std::array<const char*, 3> titles() const;

  void clear() { rows_.clear(); }
  // In the place of one with the same number. Numbers come from the device: one that no row has is passed over.
  void put(ListedDatabase database);

  std::string versionText;  // of the bill checker, or of the dispenser's table

 private:
  DatabaseForm form_;
};
