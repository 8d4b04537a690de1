#include "QelTestModule/framework/base/protocol/device_log.h"

#include <algorithm>

#include "platform/text.h"

ModelLog::~ModelLog() = default;

int ModelLog::Initialize(std::string_view unit, std::string_view folder, std::uint32_t days,
                         std::string_view backupFolder, std::uint32_t backupDays, int sealed, int singleFile) {
  loggedModel_ = model_;
  unit_ = unit;
  singleFile_ = singleFile != 0;
  const int result = log_.StartUp(loggedModel_, folder, days, backupFolder, backupDays, sealed);
  // Also when the disk refuses the folder: it may take the frames that come later.
  return rules_.declaresKinds && declareKinds(unit, sealed) != 0 ? -1 : result;
}

int ModelLog::declareKinds(std::string_view unit, int on) {
  unit_ = unit;
  for (const LogKind& kind : rules_.kinds)
    if (const int result = declare(kind, on); result != 0) return result;
  return 0;
}

int ModelLog::SetLogType(std::string_view unit, std::string_view kind, int on) {
  unit_ = unit;
  const auto found = std::ranges::find(rules_.kinds, kind, &LogKind::name);
  return found == rules_.kinds.end() ? 0 : declare(*found, on);
}

int ModelLog::declare(const LogKind& kind, int on) {
  std::string file = unit_;
  if (!singleFile_) file += kind.file;
  const auto tag = singleFile_ ? kind.sharedTag : kind.tag;
  return log_.SetType(loggedModel_, kind.letter, file, kind.letter, tag, "log", singleFile_ || on);
}

int ModelLog::logReceived(std::span<const Byte> bytes, char kind, int head, std::string_view name) {
  return write("BULK", "RECEIVE", bytes.data(), static_cast<int>(bytes.size()), head, kind, name);
}

int DeviceLog::control(Byte controlId, std::string_view direction, const Byte* frame, int count) {
  if (controlId == 'P' && !rules_.polls) return 0;
  return write("CONTROL", direction, frame, count, rules_.controlHead, 'C');
}

int DeviceLog::LogSendCtrl(Byte controlId, Byte, const Byte*, const Byte* frame, int count) {
  return control(controlId, "SEND", frame, count);
}

int DeviceLog::LogRecvCtrl(Byte controlId, Byte, const Byte*, const Byte* frame, int count) {
  return control(controlId, "RECEIVE", frame, count);
}

int DeviceLog::LogSendBulk(Byte controlId, Byte bulkId, const Byte*, const Byte* frame, int count) {
  if (controlId != 'A' && !rules_.otherSent) return -1;
  const bool shortened = controlId == 'A' && rules_.shortened.find(static_cast<char>(bulkId)) != std::string_view::npos;
  return write("BULK", "SEND", frame, shortened ? std::min(count, rules_.shortenedSize) : count, rules_.bulkHead, 'C');
}

int DeviceLog::LogRecvBulk(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) {
  const std::span bytes(frame, static_cast<std::size_t>(frame ? std::max(count, 0) : 0));
  if (controlId != 'A') return rules_.otherReceived ? logReceived(bytes, 'C', rules_.bulkHead) : -1;
  const auto subCode = [subCodes](int place) { return subCodes ? subCodes[place] : Byte{0}; };
  return received({bulkId, subCode(0), bytes, subCode(1), std::time(nullptr)});
}

int DeviceLog::received(const AnswerFrame& answer) {
  bool isUnitLog = false;
  for (const UnitLogAnswer& log : rules_.unitLogs) {
    if (log.code != answer.code) continue;
    if (log.type == answer.type) return logUnitLog(log, answer);
    isUnitLog = true;
  }
  if (isUnitLog && !rules_.otherUnitLogs) return -1;

  const std::size_t errorEnd = rules_.errorPlace + rules_.errorSize;
  const bool passes = rules_.passing.find(static_cast<char>(answer.code)) != std::string_view::npos;
  if (!isUnitLog && !passes && answer.bytes.size() >= errorEnd) {
    lastCode_ = printable(answer.bytes.first(1));
    lastError_ = printable(answer.bytes.subspan(rules_.errorPlace, rules_.errorSize));
    if (!lastError_.empty()) lastError_.insert(0, rules_.unit);
  }
  return logReceived(answer.bytes, 'C', rules_.bulkHead);
}

int DeviceLog::logUnitLog(const UnitLogAnswer& log, const AnswerFrame& answer) {
  std::int64_t size = std::ssize(answer.bytes);
  if (log.size.width > 0) {
    const std::int64_t told = numberAt(answer.bytes, log.size.place, log.size.width);
    size = std::min(size, told + log.size.more);
  }
  return logReceived(answer.bytes.first(static_cast<std::size_t>(size)), log.kind, headOf(log, answer),
                     log.named ? nameOf(log) : "");
}
