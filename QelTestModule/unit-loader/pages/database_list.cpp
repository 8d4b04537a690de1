#include "QelTestModule/unit-loader/pages/database_list.h"

#include <algorithm>
#include <utility>

std::array<const char*, 3> DatabaseList::titles() const {
  if (form_ == DatabaseForm::NoteTable) return {"ID", "ACC NOTE", "STATUS"};
  return {"Country", "DB Version", "DB Type"};
}

void DatabaseList::put(ListedDatabase database) {
  const int last = form_ == DatabaseForm::NoteTable ? kMostNotes : kMostDatabases;
  if (database.number < 1 || database.number > last) return;
  const auto place = std::ranges::lower_bound(rows_, database.number, {}, &ListedDatabase::number);
  if (place != rows_.end() && place->number == database.number)
    *place = std::move(database);
  else
    rows_.insert(place, std::move(database));
}
