#include "device-control/recycler/serials/list_files.h"

#include <numeric>

#include "device-control/support/des_cipher.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kTag = "CMarsk::_GetNoteSerialNumber";
constexpr std::uint32_t kPlainFiles = 0x1000;  // of dwNoteSerialImage

// A length and so many characters. False: they reach beyond the bytes.
bool takeText(std::span<const Byte>& bytes, std::size_t longest, std::string& text) {
  if (bytes.empty() || bytes.size() <= bytes[0]) return false;
  text = printable(bytes.subspan(1, std::min<std::size_t>(bytes[0], longest)));
  bytes = bytes.subspan(1 + bytes[0]);
  return true;
}

const PassedNote& noteAt(const PassedNotes& passed, std::size_t place) {
  static const PassedNote kNone{};
  return place < passed.notes.size() ? passed.notes[place] : kNone;
}

std::string clockOf(const LocalTime& time) { return formatted("%02d%02d%02d", time.hour, time.minute, time.second); }

std::string listText(const SerialList& list, const PassedNotes& passed) {
  std::string text;
  for (std::size_t i = 0; i < list.size(); ++i) {
    const auto& record = noteAt(passed, i).record;
    for (const auto& serial : {list[i].first, list[i].second})
      text += formatted("%03d,%s,%02X,%02X\r\n", list[i].position, serial, record.rejectCode, record.reason());
  }
  return text;
}

std::string transactionLine(const PassedNotes& passed) {
  constexpr std::uint32_t kAbnormalOrDuplicate = 1u << 10 | 1u << 11;
  const auto field = [](std::string_view name) { return Qel_GetRegStringValue(keys::kCommon, name, "_", false); };
  const auto notes = std::ranges::count_if(passed.notes, [](const auto& note) { return note.record.code[0] != 0; });
  return formatted("%s_%s_%03d_%c_%010d_%s_%s_%s\r\n", clockOf(passed.time), rowOf(passed.passage).listWord, notes,
                   passed.action & kAbnormalOrDuplicate ? 'N' : 'O', passed.amount, field("Field1"), field("Field2"),
                   field("Field3"));
}

// Empty when the system refuses the cipher.
std::string enciphered(std::string text, std::string_view keyText) {
  constexpr std::size_t kBlock = 8;
  Bytes<kBlock> key;
  std::copy_n(keyText.begin(), std::min(keyText.size(), key.size()), key.begin());
  CDesCipher cipher;
  cipher.SetKey(key);
  text.resize((text.size() + kBlock - 1) / kBlock * kBlock);
  return std::string(textOf(cipher.Process(CDesCipher::kEncrypt, bytesOf(text))));
}

}  // namespace

SerialList serialListOf(std::span<const Byte> bytes) {
  constexpr std::size_t kLongestFirst = 21, kLongestSecond = 20;
  const std::size_t told = numberAt(bytes, 0, 2);
  SerialList list;
  if (told != 0) bytes = bytes.subspan(2);
  while (list.size() < std::min(told, OperationReply::kNotes)) {
    SerialEntry entry{static_cast<int>(numberAt(bytes, 0, 2)), {}, {}};
    if (entry.position == 0) break;
    bytes = bytes.subspan(2);
    if (!takeText(bytes, kLongestFirst, entry.first) || !takeText(bytes, kLongestSecond, entry.second)) break;
    list.push_back(std::move(entry));
  }
  if (list.size() != told) TraceWarning(kTag, "The list holds %d of the %d notes that it announces", list.size(), told);
  return list;
}

void publishList(Host& host, const SerialList& list, const PassedNotes& passed) {
  if (host.options.GetReportExtraInfo() == 0 || host.options.GetReportExtraInfoEx() & 0x1) return;
  std::string noteIds;
  for (std::size_t i = 0; i < list.size(); ++i)
    noteIds += formatted(i == 0 ? "%03d" : ",%03d", noteAt(passed, i).noteId);
  host.extraValues.publish(xfs::kCimStatus, "SerialNumberLists", listText(list, passed));
  host.extraValues.publish(xfs::kCimStatus, "NoteIDs", noteIds);
}

void writeListFiles(const CQelVornProperty& options, const SerialList& list, const PassedNotes& passed) {
  const auto folder = serialFolderOf(passed, options.GetLogDir());
  const auto listFile = folder / formatted("Ferow_SERIALNUMBERLIST_%s.list", clockOf(passed.time));
  const auto transactions = folder.parent_path() / formatted("TransactionInfo_%02d.txt", passed.time.day);
  const bool plain = options.GetNoteSerialImage() & kPlainFiles;
  const auto& key = options.GetKeyManagement();
  if (!plain && key.empty())
    return TraceError(kTag, "KeyManagement is empty: %s and %s aren't written", listFile.string(),
                      transactions.string());
  auto text = listText(list, passed), line = transactionLine(passed);
  text += textOf(bytesOf(U16(signedSum(text))));
  if (!plain) text = enciphered(text, key), line = enciphered(line, key);
  if (text.empty() || line.empty())
    return TraceError(kTag, "DES isn't available: %s and %s aren't written", listFile.string(), transactions.string());

  TraceInformation(kTag, "file=[%s]", listFile.string());
  if (const auto error = replaceFile(listFile, text))
    TraceError(kTag, "Could not write %s: %s", listFile.string(), error.message());

  TraceInformation(kTag, "Transaction file=[%s]", transactions.string());
  if (!appendToFile(transactions, line)) TraceError(kTag, "Could not append to %s", transactions.string());
}

std::uint16_t signedSum(std::string_view text) {
  return static_cast<std::uint16_t>(
      std::accumulate(text.begin(), text.end(), 0, [](int sum, char c) { return sum + static_cast<signed char>(c); }));
}
