#include "QelTestModule/engine/stores/saved_records.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <vector>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/helpers/files.h"
#include "platform/files.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

bool writeRecord(StoredRecord& record, Byte type, ISerializer& to) {
  Wire wire(to, type);
  record.fields(wire);
  return wire.ok();
}

// Whole or not at all: a download reaches to the end of its file, so a cut one would load as a shorter image.
bool replaceRecord(StoredRecord& record, Byte type, const fs::path& file) {
  if (::access(file.c_str(), W_OK) != 0 && errno != ENOENT) return false;
  CCountingSerializer counter;
  if (!writeRecord(record, type, counter)) return false;
  std::vector<Byte> bytes(static_cast<std::size_t>(counter.GetSerializedBytes()));
  CSerializer to(bytes.data(), counter.GetSerializedBytes());
  return writeRecord(record, type, to) && !replaceFile(file, textOf(bytes), 0640, Flush::No);
}

struct Direction {
  bool (*move)(StoredRecord& record, Byte type, const fs::path& file);
  std::string_view failure;
  bool loads;
};
constexpr Direction kSaving{replaceRecord, "송신 데이터 저장 실패:", false};
constexpr Direction kLoading{loadRecord, "송신 데이터 읽기 실패:", true};

StoredRecord* recordOf(const CommandStore& store, const SavedRecord& saved) {
  if (saved.record) {
    for (const auto& row : store.commands())
      if (*row.record->type == *saved.record) return row.record.get();
    return nullptr;
  }
  const auto* row = store.findCommand(saved.key.CtrlMI, saved.key.BulkMI, saved.key.SC0);
  return row ? row->record.get() : nullptr;
}

bool moveAll(const Direction& direction, CommandStore& store, const SavedSet& set, const fs::path& folder) {
  bool good = true;
  for (const SavedRecord& saved : set.records) {
    StoredRecord* record = recordOf(store, saved);
    const auto file = folder / formatted("%s_%s.dat", set.prefix, saved.file);
    if (record && direction.move(*record, saved.key.SC0, file)) continue;
    if (set.stopsSilently) return false;
    good = false;
    const auto text = direction.loads && !saved.loadText.empty() ? saved.loadText : saved.text;
    CTmDataModel::GetInstance()->log.Log("%s%s%s", direction.failure, saved.blank ? " " : "", text);
  }
  return good;
}

}  // namespace

bool saveRecord(StoredRecord& record, Byte type, const fs::path& file) {
  CFileSerializer to(file);
  return writeRecord(record, type, to);
}

bool loadRecord(StoredRecord& record, Byte type, const fs::path& file) {
  CFileDeSerializer from(file);
  Wire wire(from, type);
  if (wire.left() <= 0) return false;
  record.clear();
  record.fields(wire);
  record.size = std::max(record.size, wire.image());
  return wire.ok();
}

bool saveRecords(CommandStore& store, const SavedSet& set, const fs::path& folder) {
  CxFile::MakeDirectory(folder);  // without it each record fails, and says so
  return moveAll(kSaving, store, set, folder);
}

bool loadRecords(CommandStore& store, const SavedSet& set, const fs::path& folder) {
  return CxFile::IsDirectoryExist(folder) && moveAll(kLoading, store, set, folder);
}

fs::path saveFolder() { return CTmDataModel::GetInstance()->GetAppPath() / "SaveData"; }
