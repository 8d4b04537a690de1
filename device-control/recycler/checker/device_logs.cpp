#include "device-control/recycler/checker/device_logs.h"

#define ZLIB_CONST
#include <zlib.h>

#include "device-control/support/vorn_trace.h"
#include "platform/files.h"

namespace {

std::optional<std::string> gzipOf(std::span<const Byte> bytes) {
  constexpr int kWindowWithGzipHead = 15 + 16, kMemoryLevel = 8;
  z_stream stream{};
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kWindowWithGzipHead, kMemoryLevel, Z_DEFAULT_STRATEGY))
    return std::nullopt;
  std::string packed(deflateBound(&stream, bytes.size()), '\0');
  stream.next_in = bytes.data();
  stream.avail_in = static_cast<uInt>(bytes.size());
  stream.next_out = reinterpret_cast<Byte*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  const bool isWhole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return isWhole ? std::optional(std::move(packed)) : std::nullopt;
}

}  // namespace

bool IsListedDeviceErrorCode(std::string_view code) {
  const auto is = [&](std::size_t place, std::string_view characters) {
    return place < code.size() && characters.find(code[place]) != std::string_view::npos;
  };
  if (!is(0, "5")) return false;
  if (is(2, "B")) return true;
  if (is(2, "A")) return is(1, "W") || (is(3, "E") && is(4, "EF"));
  return is(2, "0") && is(4, "BMNPQ") && (is(3, "0127") || (is(1, "D") && is(3, "L")));
}

DeviceLogs::DeviceLogs(const CQelVornProperty& options, CommandRunner& runner, BillChecker& checker, Retention& files)
    : options_(options),
      runner_(runner),
      checker_(checker),
      files_(files),
      bits_(options.GetSysConfigValue("EPLog", 0)) {}

void DeviceLogs::CollectVornLogs(const LogCause& cause, const std::stop_token& stop) {
  constexpr std::uint32_t kOddActions = 0xA0004810;  // among them a recovery, a corrected count, a number seen twice
  const std::pair<Kind, bool> wanted[] = {
      {kTrace, (isSet(kTraceLogAlways) && cause.wantsTraceLog) || cause.deviceError || cause.action & kOddActions},
      {kSensors, isSet(kSensorLog)},
      {kThird, (isSet(kRecyclingLogAfterItsError) && IsListedDeviceErrorCode(cause.terminalCode)) ||
                   options_.GetRBULog() == 1}};
  for (const auto& [kind, isWanted] : wanted)
    if (isWanted && !stop.stop_requested()) readUnitLog(kind, isSet(kFullLogs), cause);
}

void DeviceLogs::CollectBcLog(const std::stop_token& stop) {
  const std::pair<Kind, bool> wanted[] = {
      {kSensors, isSet(kCheckerSensorLog)}, {kThird, isSet(kCheckerErrorLog)}, {kTrace, true}};
  for (const auto& [kind, isWanted] : wanted)
    if (isWanted && !stop.stop_requested()) readCheckerLog(kind);
}

void DeviceLogs::afterFailedDownload(std::string_view device, const LogCause& cause) {
  if (!isSet(kLogAfterError)) return;
  if (device == CQelDevCommWrapper::kMainUnit && isSet(kTraceLogAlways)) readUnitLog(kTrace, false, cause);
  if (device == CQelDevCommWrapper::kBillChecker && usesChecker()) readCheckerLog(kTrace);
}

void DeviceLogs::readUnitLog(Kind kind, bool full, const LogCause& cause) {
  constexpr std::string_view kTag = "CMarsk::_GetLogRead";
  constexpr std::string_view kWords[2][3] = {{"B0", "D0", "D0"}, {"TR", "SEN", "SEN"}};  // by dwLogNameType
  constexpr std::size_t kAnswerHead = 12;
  const auto answer = runner_.run(commands::kLog, {.kind = kind, .full = full});
  const auto log = answer.from(kAnswerHead);
  if (answer.code != 0 || log.empty() || !isSet(kSavesUnitLogs)) return;

  const auto now = LocalTime::now();
  const auto code = printable(cause.errorCode);
  const auto name = formatted("Marsk_%s_%s_%c_%s.log", kWords[options_.GetLogNameType()][kind],
                              code.empty() || code[0] == '0' ? "" : safeName("5" + code), cause.command,
                              now.text("%04d%02d%02d_%02d%02d%02d"));
  const auto file = unusedName(options_.GetLogDir() / "Vorn/LOG" / now.text("%04d/%02d/%02d") / name);
  TraceInformation(kTag, "file=[%s]", file.string());
  files_.save(kTag, file, textOf(log));
}

// The file is named ".zip" and holds gzip data: the technicians' tools expect both.
void DeviceLogs::readCheckerLog(Kind kind) {
  constexpr std::string_view kTag = "CMarsk::_GetBcLogRead";
  constexpr std::string_view kWords[2][3] = {{"B0", "F0", "EO"}, {"TR", "SS", "EC"}};  // by dwLogNameType
  const auto log = checker_.readLog(kind);
  if (!log || log->bytes().empty()) return;

  const auto now = LocalTime::now();
  const auto name =
      formatted("Ferow_%s_%s.zip", kWords[options_.GetLogNameType()][kind], now.text("%04d%02d%02d%02d%02d%02d"));
  const auto file = unusedName(checkerFolder(options_, "LOG", now) / name);
  TraceInformation(kTag, "file=[%s]", file.string());
  if (const auto packed = gzipOf(log->bytes()))
    files_.save(kTag, file, *packed);
  else
    TraceError(kTag, "Could not pack %s", file.string());
}
