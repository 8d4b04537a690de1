#include "QelTestModule/engine/stores/binary_files.h"

#include "QelTestModule/engine/stores/saved_records.h"

namespace {

constexpr std::string_view kCodes = "ABCEGIJKMNPQRSTUVWXYZae";

bool isVerifyResult(RecordSide side, const CommandKey& key) {
  return side == RecordSide::Answer && key.CtrlMI == 'A' && key.BulkMI == 'e';
}

// Null: the key has no file.
StoredRecord* recordOf(const CommandStore& store, RecordSide side, const CommandKey& key) {
  if (key.CtrlMI != 'A' || kCodes.find(static_cast<char>(key.BulkMI)) == kCodes.npos) return nullptr;
  const auto* row = side == RecordSide::Command ? store.findCommand(key.CtrlMI, key.BulkMI, key.SC0)
                                                : store.findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  return row ? row->record.get() : nullptr;
}

}  // namespace

bool saveBinaryFile(CommandStore& store, VerifyResult& result, RecordSide side, const CommandKey& key,
                    const std::filesystem::path& file) {
  if (isVerifyResult(side, key)) {
    CFileSerializer to(file);
    return RecordWriter().Serialize(&to, &result);
  }
  StoredRecord* record = recordOf(store, side, key);
  return !record || saveRecord(*record, key.SC0, file);
}

bool loadBinaryFile(CommandStore& store, VerifyResult& result, RecordSide side, const CommandKey& key,
                    const std::filesystem::path& file) {
  if (isVerifyResult(side, key)) {
    CFileDeSerializer from(file);
    return RecordReader().DeSerialize(&from, &result);
  }
  StoredRecord* record = recordOf(store, side, key);
  return !record || loadRecord(*record, key.SC0, file);
}
