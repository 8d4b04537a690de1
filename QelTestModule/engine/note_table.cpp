// The table of the notes that a dispenser knows. It comes enciphered, in the answers to its download and to an inquiry.
#include <mutex>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/helpers/crypto_helper.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_records.h"
#include "platform/text.h"

namespace {

constexpr Byte kNoteTableCode = 'D';

// Null: the bytes are not those of a whole table under our key.
std::shared_ptr<const Zendar_NOTE_INFO_TABLE> tableIn(std::span<const Byte> enciphered) {
  const auto plain = CTmCryptoHelper().DecryptData(enciphered);
  if (!plain) return nullptr;
  auto table = std::make_shared<Zendar_NOTE_INFO_TABLE>();
  CDeSerializer from(plain->data(), static_cast<int>(plain->size()));
  return RecordReader().DeSerialize(&from, table.get()) ? table : nullptr;
}

}  // namespace

int CQelTestModule_BL::InquiryDatabase(Byte unit) {
  constexpr std::size_t kTypePlace = 12;
  const std::shared_lock inUse(life_);
  const Byte type = unit == kMainUnit && main_.connected && main_.store ? main_.row->noteTable[1] : 0;
  const auto* command = type != 0 ? main_.store->findCommand('A', kNoteTableCode, type) : nullptr;
  if (!command) return 0;
  std::unique_lock filling(filling_);
  command->record->clear();
  putNumber(command->bytes(), kTypePlace, 1, type);
  if (!send(kMainUnit, {'A', kNoteTableCode, type}, std::move(filling))) return 0;
  sendTraceLog();
  return 1;
}

int CQelTestModule_BL::ParseNoteTableForCDU(Byte SC0) {
  const std::shared_lock inUse(life_);
  const bool holdsTable = main_.store && isReplyOf(*main_.row, kNoteTableReply, kNoteTableCode, SC0, 0);
  const auto table = holdsTable ? tableIn(*main_.store->findAnswer('A', kNoteTableCode, SC0)->record->data) : nullptr;
  if (holdsTable && !table)
    CTmDataModel::GetInstance()->log.Log("%s: its note table can't be opened with line \"0=\" of secure-channel.ini",
                                         main_.row->word);
  const std::lock_guard lock(textMutex_);
  noteTable_ = table;
  return table != nullptr;
}

int CQelTestModule_BL::GetStatusDBonCDU(int entry, std::string& text, std::uint16_t&, Byte&) const {
  if (entry < 0 || entry >= int{Zendar_NOTE_INFO_TABLE::kNotes}) return 0;
  const std::lock_guard lock(textMutex_);
  const auto note = noteTable_ ? noteTable_->notes[static_cast<std::size_t>(entry)] : TABLE_DBNOTE_INFO();
  text = printable(note.name);
  if (text.size() == note.name.size()) text += std::to_string(static_cast<std::int32_t>(note.value));
  return 1;
}
