#include "device-control/recycler/serials/serial_ini.h"

#include <map>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/ini_file.h"

namespace {

class MappedSection {
 public:
  MappedSection(IniFile& ini, const CQelVornProperty& options, const std::string& name)
      : ini_(ini), options_(options), name_(options.FindSNRMapping(name)) {}

  void set(const std::string& key, std::string_view text) {
    const auto mapped = options_.FindSNRMapping(key);
    if (!ini_.set(name_, mapped, text))
      TraceError("CMarsk::UpdateSerialInfo", "An INI file can't hold the key %s of the section %s", mapped, name_);
  }
  void set(const std::string& key, std::int64_t number) { set(key, std::to_string(number)); }

 private:
  IniFile& ini_;
  const CQelVornProperty& options_;
  const std::string name_;
};

std::string_view operationTypeOf(int command) {
  switch (command) {
    case xfs::kCdmDispense: return "01";
    case xfs::kCimCashIn: return "02";
    case xfs::kCimRetract: return "03";
    case xfs::kCdmReject: return "04";
    case xfs::kCdmRetract: return "05";
    case xfs::kCdmReset: return "06";
    case xfs::kCimReset: return "07";
    case xfs::kCimCashInEnd: return "08";
    default: return "";
  }
}

// "SNRInfo-1" and on: the numbers of the genuine notes by their places, 50 in each. The last key may be empty.
void setNumberKeys(MappedSection& section, const std::vector<ListedNote>& notes) {
  constexpr int kInKey = 50;
  std::map<std::size_t, std::string_view> numbers;
  for (const auto& note : notes)
    if (note.judged.level == kGenuine) numbers[note.place] = note.serialNumber;

  std::string text;
  int keys = 0, taken = 0;
  const auto endKey = [&] {
    if (text.size() > 1) text.pop_back();
    section.set(formatted("SNRInfo-%d", ++keys), text);
    text.clear();
  };
  for (const auto& [place, number] : numbers) {
    text.append(number) += '|';
    if (++taken % kInKey == 0) endKey();
  }
  endKey();
}

}  // namespace

std::string firstIniFormat(const SerialReport& report, const CQelVornProperty& options,
                           const std::filesystem::path& fsnFile) {
  IniFile ini;
  MappedSection summary(ini, options, "Cash_Info");
  summary.set("OperationTime", report.time.text("%04d-%02d-%02d %02d:%02d:%02d"));

  std::map<int, int> counts;  // by level
  for (const auto& note : report.notes) {
    const int level = note.judged.level;
    MappedSection section(ini, options, formatted("LEVEL%d_%03d", level, ++counts[level]));
    section.set("Index", static_cast<std::int64_t>(note.place));
    section.set("Value", note.value);
    if (options.GetAddSerialInfo4INIFile()) {
      section.set("Release", options.GetBankCode() == 8 ? releaseYearOf(note.passed->record.code) : note.release);
      section.set("NoteID", note.passed->noteId);
    }
    section.set("NoteVersion", note.release);
    section.set("SerialNumber", note.serialNumber);
    section.set("ImageFile", note.passed->serialImage.native());
    section.set("Currency", note.currency);
  }

  if (const auto type = operationTypeOf(report.command); !type.empty()) summary.set("OperationType", type);
  for (const int level : {kGenuine, kSuspect, kCounterfeit})
    summary.set(formatted("LEVEL%d_COUNT", level), counts[level]);
  if (!fsnFile.empty()) summary.set("FSNDirectory", fsnFile.native());
  return ini.text();
}

std::string secondIniFormat(const SerialReport& report, const CQelVornProperty& options, const CQelFsnWrapper& fsn) {
  constexpr std::string_view kModeWords[] = {"", "Dispense", "Store Money", "Retract_TS", "Cash In"};
  const bool bank4 = options.GetBankCode() == 4;  // it has no refused records, and levels and modes of its own
  IniFile ini;
  int accepted = 0, refused = 0, numbered = 0;
  for (const auto& note : report.notes) {
    const auto& passed = *note.passed;
    const bool isRefused = note.judged.refused && !bank4;
    MappedSection section(ini, options,
                          isRefused ? formatted("REFUSED_%03d", ++refused) : formatted("ID_%03d", ++accepted));
    if (bank4) section.set("usIndex", accepted - 1);
    section.set("usLevel", !bank4 ? note.judged.usLevel : isFit(passed.record) ? 4 : 1);
    section.set("usNoteValue", note.value);
    section.set("usCurrency", note.currency);
    section.set("usVersion", releaseYearOf(passed.record.code));
    section.set("usQuality", note.judged.usQuality);
    section.set("SNR-Number", note.serialNumber);
    section.set("SNR-BitmapFile", passed.serialImage.native());
    section.set("Full-BitmapFile", passed.fullImage.native());
    std::string dots;
    fsn.GetDotMatrix(passed.fieldData, dots);
    section.set("Dot-Matrix", dots);
    section.set("usErrCode", GetReasonTime(passed.record.rejectCode));
    if (options.GetAddSerialInfo4INIFile()) section.set("usNoteID", passed.noteId);
    if (!note.serialNumber.empty()) ++numbered;
  }

  MappedSection summary(ini, options, "General-Info");
  setNumberKeys(summary, report.notes);
  summary.set("Total-Records", accepted);
  summary.set("Refused-Records", refused);
  summary.set("NoteSN-Records", numbered);
  if (bank4)
    summary.set("Operation-Mode", kModeWords[report.operationMode]);
  else
    summary.set("Operation-Mode", report.operationMode);
  summary.set("Operation-Time", report.time.text("%04d/%02d/%02d %02d:%02d:%02d"));
  return ini.text();
}
