#include "QelUSBDevCommDLL30/comm_log.h"

#include <algorithm>
#include <utility>

#include "QelUSBDevCommDLL30/comm_trace.h"
#include "device-control/support/qel_registry.h"
#include "platform/settings.h"
#include "platform/text.h"

namespace {

constexpr std::size_t kLongestRecord = 1'600'000;
constexpr std::size_t kMiPlace = 0, kBodyLetter = 17, kParameter = 12, kBodySubType = 20, kErrorCodePlace = 9;
constexpr int kUnsealedTypeLevel = 4080;

enum SubType { kSensors = 1, kRecyclingUnit, kMicr, kWave, kIndex = 33, kData, kBitmap, kUnused, kPictures };

constexpr std::string_view kCommonTypes =
    "C/COMM/C/COM/LOG,T/TRACE/T/TR/LOG,S/SENSOR/S/SEN/LOG,M/MICR/S/MICR/LOG,W/WAVE/S/WAVE/LOG";
constexpr std::string_view kPictureTypes = ",D/SPBCD/S/SPBCD/SPBCD,B/BCBMP/S/BMP/BMP,J/BCJPG/S/JPG/JPG";
constexpr std::string_view kMarskTypes = "C/A0/C/A0/LOG,T/B0/T/B0/LOG,S/D0/S/D0/LOG";

Byte byteAt(std::span<const Byte> bytes, std::size_t place) { return place < bytes.size() ? bytes[place] : 0; }

std::string typesOf(std::string_view log) {
  if (log == "Marsk") return std::string(kMarskTypes);
  const bool hasPictures = log != "Obrix" && log != "Drosk";
  return std::string(kCommonTypes) + std::string(hasPictures ? kPictureTypes : "");
}

std::vector<Byte> joined(std::span<const Byte> head, std::span<const Byte> data) {
  std::vector<Byte> bytes;
  bytes.reserve(head.size() + data.size());
  bytes.insert(bytes.end(), head.begin(), head.end());
  bytes.insert(bytes.end(), data.begin(), data.end());
  return bytes;
}

// A bill checker's picture block: its head, then up to three pictures. The sizes come from the device.
std::vector<CommLogRecord> pictures(std::span<const Byte> answer, bool isSplit) {
  constexpr std::size_t kFixedHead = 512, kHeadPlace = 37, kNumberPlace = 21;
  const std::size_t head = std::size_t{numberAt(answer, kHeadPlace, 4)} + kFixedHead;
  const std::size_t front = numberAt(answer, 95, 4), back = numberAt(answer, 99, 4),
                    infrared = numberAt(answer, 103, 4);
  if (head + (isSplit ? front + back + infrared : 0) > answer.size()) return {{.bytes = answer}};
  if (!isSplit) return {{.type = 'B', .headSize = head, .bytes = answer}};
  const auto name = [&](const char* part) { return formatted("%03d%s", int(answer[kNumberPlace]), part); };
  return {{.type = 'J', .headSize = head, .name = name("WhiteFront"), .bytes = answer.first(head + front)},
          {.type = 'J', .name = name("WhiteBack"), .bytes = answer.subspan(head + front, back)},
          {.type = 'J', .name = name("IRFront"), .bytes = answer.subspan(head + front + back, infrared)}};
}

std::vector<CommLogRecord> typed(const LogRules& rules, std::span<const Byte> answer, CommLogState& state) {
  const bool isData = state.subType == kData || (state.subType == kBitmap && std::exchange(state.afterIndex, false));
  if (isData) return {{.type = 'D', .headSize = 24, .bytes = answer}};
  const auto size = static_cast<std::size_t>(std::max(0, rules.headSize));
  std::string name;
  if (!state.lastError.empty() && state.lastLetter) name = state.lastError + "_" + state.lastLetter;
  switch (state.subType) {
    case kSensors: return {{.type = 'S', .headSize = size, .name = name, .bytes = answer}};
    case kRecyclingUnit: return {{.type = 'R', .headSize = size, .name = name, .bytes = answer}};
    case kMicr: return {{.type = 'M', .headSize = size, .name = name, .bytes = answer}};
    case kWave: return {{.type = 'W', .headSize = size, .name = name, .bytes = answer}};
    case kBitmap:
    case kPictures:
      return rules.keepsPictures ? pictures(answer, state.subType == kPictures) : std::vector<CommLogRecord>();
    case kUnused: return {};
    case kIndex: state.afterIndex = rules.log == "Yandro"; [[fallthrough]];
    default: return {{.type = 'T', .headSize = size, .bytes = answer}};
  }
}

}  // namespace

void noteCommand(const LogRules& rules, std::span<const Byte> frame, bool wasSealed, CommLogState& state) {
  state.letter = static_cast<char>(byteAt(frame, rules.isRecycler || wasSealed ? kBodyLetter : kMiPlace));
  state.subType = byteAt(frame, rules.isRecycler || wasSealed ? kBodySubType : kParameter) - rules.firstSubType;
  if (wasSealed) state.subType &= 3;
  if (state.letter != 'L' && !(rules.isRecycler && state.letter == 'G')) state.lastLetter = state.letter;
}

std::vector<CommLogRecord> classify(const LogRules& rules, std::span<const Byte> answer, CommLogState& state) {
  constexpr std::string_view kReadings = "GJM";  // of the recycler: what they bring belongs to an earlier command
  const bool isLog = state.letter == rules.logCommand;
  const bool isReading = rules.isRecycler && kReadings.find(state.letter) != kReadings.npos;
  if (!isReading && (!isLog || rules.logHasOwnError))
    state.lastError = answer.size() < kErrorCodePlace + 6 ? "" : textOf(answer.subspan(kErrorCodePlace, 6));
  return isLog ? typed(rules, answer, state) : std::vector<CommLogRecord>{{.bytes = answer}};
}

CommLog::CommLog(std::string_view device) : rules_(LogRules::of(device)) {
  if (rules_.log.empty() || !rules_.isRecorded) return;
  const bool isMarsk = rules_.log == "Marsk";
  const std::string common = "SOFTWARE\\ATM\\SPConfig\\TXTLOG", own = common + "\\" + rules_.key;
  const std::string& key = isMarsk ? common : own;
  const std::string prefix = isMarsk ? "Vorn" : "";
  const auto number = [](const std::string& from, const std::string& name, int value) {
    Qel_GetRegIntValueEx(from, name, value);
    return value;
  };
  const auto text = [](const std::string& from, const std::string& name, std::string value) {
    Qel_GetRegStringValueEx(from, name, value);
    return value;
  };
  const auto folder = [&](const std::string& from, const std::string& name, const char* otherwise) {
    return pathFromSetting(text(from, name, otherwise)).value_or(installationRoot() / otherwise);
  };

  rules_.headSize = number(key, prefix + "LogHeaderSize", rules_.headSize);
  rules_.keepsPictures = !isMarsk && number(own, "ImageBackup", 0) != 0;
  log_.emplace(RecordLog::Rules{
      .set = rules_.log,
      .folder = folder(key, prefix + "LogFilePath", "Oscavel/Trace"),
      .daysKept = number(key, prefix + "DaysToLeft", 30),
      .fullSize = number(key, prefix + "MaxLogSize", 10),
      .fullFiles = number(key, prefix + "NoOfBackup", 3),
      .sealed = isMarsk ? number(own, "TypeLevel", 0) != kUnsealedTypeLevel : number(own, "LogEncrypt", 0) != 0,
      .backupFolder = folder(own, "BackUpPath", "Oscavel/BACKUPQLV"),
      .backupDays = number(own, "DaysToBackUp", RecordLog::kWithoutLimit)});
  for (const auto& entry : split(text(own, "LogType", typesOf(rules_.log)), ",")) {
    const auto fields = split(entry, "/");
    if (fields.size() == 5) log_->define({fields[0][0], fields[1], fields[3], fields[4]});
  }
}

void CommLog::record(std::string_view transfer, std::string_view direction, std::span<const Byte> bytes) {
  write(transfer, direction, {.bytes = bytes});
}

void CommLog::sent(std::span<const Byte> head, std::span<const Byte> data, bool wasSealed) {
  if (!isOn()) return;
  const auto frame = joined(head, data);
  noteCommand(rules_, frame, wasSealed, state_);
  record("BULK", "SEND", frame);
}

void CommLog::received(std::span<const Byte> head, std::span<const Byte> data) {
  if (!isOn()) return;
  const auto answer = joined(head, data);
  for (const auto& entry : classify(rules_, answer, state_)) write("BULK", "RECV", entry);
}

void CommLog::write(std::string_view transfer, std::string_view direction, const CommLogRecord& entry) {
  if (!isOn()) return;
  const bool isWritten = log_->write({.type = log_->defines(entry.type) ? entry.type : 'C',
                                      .transfer = transfer,
                                      .direction = direction,
                                      .bytes = entry.bytes.first(std::min(entry.bytes.size(), kLongestRecord)),
                                      .headSize = entry.headSize,
                                      .name = entry.name});
  if (!std::exchange(isRefused_, !isWritten) && !isWritten)
    DevCommTraceError("DevCoMM", "EPCommLogRecord", "The log %s can't be written: is the disk full?", rules_.log);
}
