#include "simulator/units/note_databases.h"

#include <algorithm>

void listDatabases(const DatabaseSheet& sheet, const HeldDatabases& databases, std::span<Byte> data, std::size_t from) {
  if (sheet.count != 0) putNumber(data, sheet.count - from, 1, static_cast<std::uint32_t>(sheet.rows));
  for (std::size_t row = 0; row < sheet.rows; ++row) {
    const auto put = [&](const DatabaseSheet::Column& column, std::size_t value, std::size_t offset = 0) {
      if (column.place == 0) return;
      putNumber(data, column.place - from + column.step * row + offset, 1, static_cast<Byte>(value));
    };
    const HeldDatabase& database = databases.at(row);
    put(sheet.number, database.number.value_or(static_cast<Byte>(row + 1)));
    if (!database.present) continue;
    put(sheet.present, 0x80);
    for (std::size_t i = 0; i < std::min<std::size_t>(6, database.version.size()); ++i)
      put(sheet.version, static_cast<Byte>(database.version[i]), i);
    put(sheet.real, database.real);
    put(sheet.country, database.country);
  }
}

MachineAnswer deleteDatabase(HeldDatabases& databases, Byte number) {
  if (number < 1 || number > databases.size()) return {'N', "D02"};
  databases[number - 1u] = {};
  return {};
}
