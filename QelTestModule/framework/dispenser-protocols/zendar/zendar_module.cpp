#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_module.h"

#include <cctype>
#include <memory>
#include <utility>

#include "QelTestModule/framework/dispenser-protocols/zendar/raw_data_file.h"

namespace {

constexpr Byte kRawData = 0x10, kDoubleSensor = 0x30;

constexpr LogKind kKinds[] = {kDispenserKinds[0],
                              kDispenserKinds[1],
                              kDispenserKinds[2],
                              {'D', "", "_DoubleSensor", "DSEN", "D0"},
                              {'N', "", "_NoteInfo", "NI", "E0"}};
constexpr UnitLogAnswer kUnitLogs[] = {
    {'M', kRawData, 'N', 100, kSizeInCommonHead},
    {'M', 0x20, 'S', 100, kSizeInCommonHead, true},
    {'M', kDoubleSensor, 'D', 100, kSizeInCommonHead, true},
    {'M', 0x40, 'T', 100, kSizeInCommonHead},
};
constexpr LogRules kLog{.model = "Zendar", .kinds = kKinds, .unitLogs = kUnitLogs};

// Null: the frame is not this record, or was cut.
template <class Record>
std::unique_ptr<Record> recordIn(const Byte* frame, int count) {
  auto record = std::make_unique<Record>();
  CDeSerializer from(frame, count);
  return RecordReader().DeSerialize(&from, record.get()) ? std::move(record) : nullptr;
}

}  // namespace

CQelZendar_Log::CQelZendar_Log() : SingleFileLog(kLog) { setUnit("0000000000"); }

void CQelZendar_Log::hold(std::vector<Byte>& held, const Byte* frame, int count) const {
  if (followsSerial_ && frame && count > 0) held.assign(frame, frame + count);
}

int CQelZendar_Log::LogSendCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) {
  if (controlId != 'P') hold(held_.request, frame, count);
  return DeviceLog::LogSendCtrl(controlId, bulkId, subCodes, frame, count);
}

int CQelZendar_Log::LogRecvCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) {
  if (controlId != 'P') hold(held_.controlAnswer, frame, count);
  return DeviceLog::LogRecvCtrl(controlId, bulkId, subCodes, frame, count);
}

int CQelZendar_Log::LogSendBulk(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) {
  if (frame && count > 0 && frame[0] == 'V') {
    hold(held_.command, frame, count);
  } else {
    held_.request.clear();
    held_.controlAnswer.clear();
  }
  return DeviceLog::LogSendBulk(controlId, bulkId, subCodes, frame, count);
}

int CQelZendar_Log::received(const AnswerFrame& answer) {
  if (answer.code == 'V') followSerialNumber(answer);
  if (answer.code == 'M' && answer.type == kRawData)
    MakeDispenseLogToCSV(answer.bytes.data(), static_cast<int>(answer.bytes.size()));
  return DeviceLog::received(answer);
}

std::string CQelZendar_Log::nameOf(const UnitLogAnswer& log) const {
  return lastAnswer(log.type == kDoubleSensor ? "_D_" : "_");
}

void CQelZendar_Log::followSerialNumber(const AnswerFrame& answer) {
  const Held held = std::exchange(held_, {});
  if (held.request.empty() || held.controlAnswer.empty() || held.command.empty()) return;
  const auto version = recordIn<Zendar_RECV_READ_VERSION>(answer.bytes.data(), static_cast<int>(answer.bytes.size()));
  const bool tellsNumber = version && version->head.id == 'V' && version->head.status == 'O';
  if (!tellsNumber) return;  // it was cut, enciphered or refused

  std::string serial;
  for (const Byte character : version->serialNumber)
    serial += std::isalnum(character) ? static_cast<char>(character) : '0';
  if (serial == unit()) return;
  SetType(serial);
  const auto sizeOf = [](const std::vector<Byte>& frame) { return static_cast<int>(frame.size()); };
  DeviceLog::LogSendCtrl('A', 'V', nullptr, held.request.data(), sizeOf(held.request));
  DeviceLog::LogRecvCtrl('A', 'V', nullptr, held.controlAnswer.data(), sizeOf(held.controlAnswer));
  DeviceLog::LogSendBulk('A', 'V', nullptr, held.command.data(), sizeOf(held.command));
}

int CQelZendar_Log::MakeDispenseLogToCSV(const Byte* frame, int count) {
  if (singleFile()) return 0;
  const auto answer = recordIn<Zendar_RECV_DISPENSE_LOG_RAWDATA>(frame, count);
  return answer && appendRawData(answer->data, LocalTime::now());
}

int CQelZendar_Log::SendDataToHallSensorViewer(const Byte* frame, int count) {
  const auto answer = recordIn<Zendar_RECV_DISPENSE_LOG_HALL>(frame, count);
  return answer && viewer_.show(*answer);
}

void CQelZendar_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("DOUBLE_SENSOR_LOG", DOUBLE_SENSOR_LOG);
  ini("NOTEINFO_LOG", NOTEINFO_LOG);
  ini("DISPENSE_AUTO_RUN", DISPENSE_AUTO_RUN);
  ini.logFolders("ZENDAR", ZENDAR_LOG_LOG_PATH, ZENDAR_LOG_LOG_DAYS, ZENDAR_LOG_BACKUP_PATH, ZENDAR_LOG_BACKUP_DAYS);
  ini.readOnly("CST_TYPE", CST_TYPE);
}
