#include "device-control/recycler/serials/serial_records.h"

#include <utility>

#include "device-control/recycler/serials/list_files.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"

namespace fs = std::filesystem;

namespace {

fs::path iniFileOf(const CQelVornProperty& options) {
  constexpr std::string_view kName = "SNRInfo.ini";
  const auto setting = options.GetEnableSerial4INIFile();
  if (setting == 0) return {};
  if (iniFormatOf(setting) == IniFormat::First || options.GetBankCode() == 4 || options.GetNoteSNRInfo().empty())
    return options.GetIniFile4SNDir() / kName;
  auto file = installationRoot() / options.GetNoteSNRInfo();
  return file.has_extension() ? file : file.replace_filename(kName);
}

// Some banks want each note of a pay-in once, from its count or from its store.
bool leavesFsnFile(Passage passage, std::uint32_t bankCode) {
  if (passage == Passage::Count) return bankCode != 4 && bankCode != 5;
  return passage != Passage::Store || bankCode != 6;
}

}  // namespace

SerialRecords::SerialRecords(Host& host, const DeviceFacts& device, OperationState& state)
    : options_(host.options),
      extraValues_(host.extraValues),
      device_(device),
      state_(state),
      format_(iniFormatOf(options_.GetEnableSerial4INIFile())),
      tag_(format_ == IniFormat::First ? "CMarsk::UpdateSerialInfo" : "CMarsk::UpdateSerialInfoEx"),
      iniFile_(iniFileOf(options_)),
      fsn_(options_),
      fsnFile_(options_.GetFsnFilePath()) {
  if (iniFile_.empty()) return;
  std::error_code later;
  fs::create_directories(iniFile_.parent_path(), later);
  removeLeftovers(iniFile_);
  ResetSerialInfoFile(SerialReset::Always);
}

SerialReport SerialRecords::beginReport(LocalTime time, int command) const {
  TraceAlways(tag_, format_ == IniFormat::First ? "## UPDATE GET SERIALNUMBER INFO ##"
                                                : "## UPDATE GET SERIALNUMBER INFO EX##");
  return {time, command};
}

void SerialRecords::write(const PassedNotes& passed, const NoteTypes& types, const RecordWishes& wishes) {
  auto report = beginReport(passed.time, passed.command);
  report.operationMode = rowOf(passed.passage).operationMode;
  report.notes = listNotes(passed, {}, types, format_);
  report.imageFolder = serialFolderOf(passed, options_.GetLogDir());

  fsnFile_ = wishes.fsn ? options_.GetFsnFilePath() : fs::path();
  if (wishes.fsn && options_.IsSaveFsnFile()) writeFsnFile(report, passed.passage);  // first: the INI file names it
  if (wishes.textFiles) writeIniFile(report);
  publish(report);
  if (passed.passage == Passage::FromSlot) return;  // the rest comes with the replay
  if (wishes.textFiles) appendDailyRecord(report);
  setItems(report);
}

bool SerialRecords::hasIniFile() const {
  std::error_code none;
  return !iniFile_.empty() && fs::exists(iniFile_, none);
}

void SerialRecords::ResetSerialInfoFile(SerialReset kind) {
  if (kind == SerialReset::BeforeRetract && !state_.recordsSerials) return;
  if (kind == SerialReset::BeforeStore && !(options_.GetSaveSerialInfo4INIFile() & 0x1)) return;
  if (!hasIniFile()) return;
  const auto report = beginReport(LocalTime::now(), static_cast<int>(options_.GetCurrentCommand()));
  fsnFile_ = options_.GetFsnFilePath();
  begunFsnFile_ = false;
  writeIniFile(report);
  publish(report);
}

void SerialRecords::replayRetract(const PassedNotes& fromSlot, std::size_t arrived, const NoteTypes& types) {
  if (!state_.recordsSerials || !hasIniFile()) return;
  auto report = beginReport(LocalTime::now(), static_cast<int>(options_.GetCurrentCommand()));
  const Walk walk{.first = fromSlot.notes.size() - 1, .count = arrived, .backwards = true};
  report.notes = listNotes(fromSlot, walk, types, format_);
  report.imageFolder = serialFolderOf(fromSlot, options_.GetLogDir());
  TraceAlways(tag_, "# Retract %d/%d", arrived, fromSlot.notes.size());

  writeIniFile(report);
  publish(report);
  appendDailyRecord(report);
  if (!report.notes.empty()) setItems(report);
}

void SerialRecords::writeFsnFile(const SerialReport& report, Passage passage) {
  const auto bankCode = options_.GetBankCode();
  if (format_ == IniFormat::Second) TraceAlways(tag_, "UpdateSerialInfoEx Mode(%X)", rowOf(passage).tracedMode);
  if (!leavesFsnFile(passage, bankCode)) return;

  const bool paysOut = passage == Passage::Dispense;
  const bool onlyAccepted = paysOut && (bankCode == 4 || bankCode == 7);
  const auto origin = FsnOrigin::of(options_, report.time, device_.get().checkerBoard, paysOut);
  std::vector<FsnRecord> records;
  for (const auto& note : report.notes) {
    const auto& record = note.passed->record;
    if (onlyAccepted && !isAccepted(record)) {
      TraceAlways("CMarsk::BuildFSNRecord", "# Reject Code[%X] Reject Reason[%X]", record.rejectCode, record.reason());
      continue;
    }
    fsn_.GetDotMatrixEx(note.passed->fieldData, records.emplace_back(BuildFSNRecord(note, origin)).glyph);
  }
  if (onlyAccepted && records.empty()) return;

  FsnTarget target{fsnFile_};
  const int result = fsn_.MakeFSNFile(report.time, records, target);
  if (result != 0) TraceError(tag_, "Could not write the FSN file %s: return=%d", target.file.string(), result);
  // After a failure the file may still hold the transaction before.
  if (fsn_.isBound()) fsnFile_ = result == 0 ? target.file : fs::path();
  begunFsnFile_ = result == 0 && !target.appends;
}

void SerialRecords::withdrawFsnFile() {
  std::error_code error;
  if (std::exchange(begunFsnFile_, false)) fs::remove(fsnFile_, error);
  if (error) TraceError(tag_, "Could not delete %s: %s", fsnFile_.string(), error.message());
}

void SerialRecords::writeIniFile(const SerialReport& report) const {
  if (iniFile_.empty()) return;
  auto error = replaceFile(iniFile_, format_ == IniFormat::Second ? secondIniFormat(report, options_, fsn_)
                                                                  : firstIniFormat(report, options_, fsnFile_));
  if (!error) return;
  TraceError(tag_, "Could not write %s: %s", iniFile_.string(), error.message());
  // The old one would pass for this operation's.
  if (fs::is_regular_file(iniFile_, error)) fs::remove(iniFile_, error);
}

void SerialRecords::appendDailyRecord(const SerialReport& report) const {
  const int command = report.command;
  const bool isRecorded = command == xfs::kCdmDispense || command == xfs::kCimCashIn || xfs::isRetractOrReset(command);
  if (format_ != IniFormat::First || !options_.IsNeedDailyRecord() || !isRecorded) return;
  std::string line;
  for (const auto& note : report.notes)
    line += formatted("%d,%s,%s,%d,%d,%s;", int{note.judged.level}, note.serialNumber,
                      note.passed->serialImage.native(), note.value, note.release, note.currency);
  line += formatted("|%02d%02d%02d;%d\r\n", report.time.hour, report.time.minute, report.time.second, command);
  const auto file = options_.GetSPSerialNoDir() / report.time.text("Data/%04d%02d%02d.txt");
  if (!appendToFile(file, line)) TraceError(tag_, "Could not append to %s", file.string());
}

void SerialRecords::setItems(const SerialReport& report) {
  ItemInformation::Items items;
  for (const auto& note : report.notes) items.add(note.judged.level, {note.passed->noteId, note.serialNumber});
  state_.items.set(std::move(items));
}

void SerialRecords::publish(const SerialReport& report) const {
  constexpr std::pair<NoteLevel, const char*> kEndings[] = {
      {kGenuine, ""}, {kSuspect, "Doubt"}, {kCounterfeit, "Fake"}};
  if (options_.GetReportExtraInfo() == 0 || options_.GetEnableGetItemInfo() == 0) return;
  for (const auto& [level, ending] : kEndings) {
    std::string numbers, images;
    for (const auto& note : report.notes) {
      if (note.judged.level != level) continue;
      numbers += note.serialNumber + ',';
      images += note.passed->serialImage.filename().string() + ',';
    }
    extraValues_.publish(xfs::kCimStatus, formatted("BillSn%s", ending), numbers);
    if (format_ != IniFormat::First) continue;
    extraValues_.publish(xfs::kCimStatus, formatted("ImageName%s", ending), images);
    extraValues_.publish(xfs::kCimStatus, formatted("ImageDir%s", ending),
                         report.notes.empty() ? "" : report.imageFolder.string());
  }
}
