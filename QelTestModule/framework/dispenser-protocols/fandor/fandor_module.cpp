#include "QelTestModule/framework/dispenser-protocols/fandor/fandor_module.h"

#include <algorithm>
#include <vector>

#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"
#include "platform/text.h"

namespace {

constexpr LogRules kLog{.model = "FandorSerial", .kinds = kDispenserKinds};

constexpr Byte kTestMode = 'T', kSensorLog = 'L';
constexpr std::size_t kStatusPlace = 3, kDataPlace = 4, kErrorSize = 5, kTail = 2;
constexpr std::size_t kValuePlace = 16, kSamplesPlace = 20, kSample = 8, kLoggedSample = 28;

}  // namespace

CQelFandor_Log::CQelFandor_Log() : ModelLog(kLog) {}

int CQelFandor_Log::LogSend(Byte, const Byte*, const Byte* frame, int count) {
  return write("BULK", "SEND", frame, count, 0, 'C');
}

int CQelFandor_Log::LogRecv(Byte command, const Byte* head, Byte* frame, int count) {
  const std::span bytes(frame, static_cast<std::size_t>(frame ? std::max(count, 0) : 0));
  if (command != kTestMode) {
    const auto error = bytes.subspan(std::min(kDataPlace, bytes.size()));
    lastAnswer_ = printable({&command, 1});
    if (numberAt(bytes, kStatusPlace, 1) != 'O')
      lastAnswer_ += "_" + printable(error.first(std::min(kErrorSize, error.size())));
  } else if (head && head[0] == kSensorLog && bytes.size() >= kSamplesPlace + kTail) {
    return logSensors(bytes);
  }
  return logReceived(bytes);
}

// The tool that reads these logs wants each sample filled up with zeros.
int CQelFandor_Log::logSensors(std::span<Byte> frame) {
  const std::int64_t value = static_cast<std::int32_t>(numberAt(frame, kValuePlace, 4));
  putNumber(frame, kValuePlace, 4, static_cast<std::uint32_t>(value / 2 * 7));

  const auto end = std::min<std::size_t>(kStatusPlace + numberAt(frame, 1, 2), frame.size() - kTail);
  std::vector<Byte> entry(frame.begin() + kDataPlace, frame.begin() + kSamplesPlace);
  for (std::size_t place = kSamplesPlace; place + kSample <= end; place += kSample) {
    entry.resize(entry.size() + kLoggedSample);
    std::ranges::copy(frame.subspan(place, kSample), entry.end() - kLoggedSample);
  }
  return logReceived(entry, 'S', 0, lastAnswer_);
}

void CQelFandor_Config::keys(IniKeys& ini) {
  ini("PORT_NUMBER", PORT_NUMBER, kPort);
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("DOUBLE_SENSOR_LOG", DOUBLE_SENSOR_LOG);
  ini("NOTEINFO_LOG", NOTEINFO_LOG);
  ini("LOG_ENCRYPT", LOG_ENCRYPT);
  ini("GET_DATA_AUTO_RUN", GET_DATA_AUTO_RUN);
  ini("GET_DATA_AUTO_RUN_TEST_DISPENSE", GET_DATA_AUTO_RUN_TEST_DISPENSE);
  ini.readOnly("DOWNLOAD_DELAY_TIME", DOWNLOAD_DELAY_TIME, kDelay);
  ini.readOnly("DOWNLOAD_DIALOG_CLOSE", DOWNLOAD_DIALOG_CLOSE, kClosesDialog);
  ini.logFolders("FANDOR", FANDOR_LOG_LOG_PATH, FANDOR_LOG_LOG_DAYS, FANDOR_LOG_BACKUP_PATH, FANDOR_LOG_BACKUP_DAYS);
}
