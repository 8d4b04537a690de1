#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_module.h"

#include "QelTestModule/framework/base/helpers/functions.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_records.h"
#include "platform/text.h"

namespace {

using Util = CQelGorvix_Util;

constexpr LogKind kKinds[] = {
    {'C', "COM", "_Comm", "COM", "A0"},
    {'T', "TRACE", "_Trace", "TR", "B0"},
    {'S', "SENSOR", "_Sensor", "SEN", "C0"},
};
constexpr DeviceLogAnswer kDeviceLogs[] = {
    {'L', 1, 'T', 24, 5, 4, 9},
    {'L', 2, 'S', 28, 24, 4, 28},
};
constexpr LogRules kLog{
    .model = "Gorvix", .kinds = kKinds, .deviceLogs = kDeviceLogs, .otherReceived = true, .shortened = "D"};

constexpr char kNote[] = "IMAGE UPLOAD: Image 개별 Upload";
constexpr char kSerials[] = "IMAGE UPLOAD: 발취된 지폐번호 Image 전체 Upload";
constexpr char kRecognition[] = "IMAGE UPLOAD: 지폐번호 인식용 Image 개별 Upload";
constexpr char kCheques[] = "IMAGE UPLOAD: 발취된 수표 MICR 번호 Image 전체 Upload";
constexpr char kNoteAndSerial[] = "IMAGE UPLOAD: 이미지 개별 + 지폐번호 이미지 개별 Upload";

using Operating = Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD1;
using OperatingSerial = Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD2;
using Both = Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL;

constexpr UploadRow kUploads[] = {
    {'F', "\1", announcesImages, Util::GetEachPath},
    {'F', "\3\x13", saves<Gorvix_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile, kNote},
    {'F', "\4", saves<Gorvix_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials},
    {'F', "\5", saves<Gorvix_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetSnCogFile, kRecognition},
    {'F', "\6", saves<Gorvix_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kCheques},
    {'F', "\x0A", saves<Gorvix_BULK_RECV_IMAGEUPLOAD_MICR_ALL_200DPI>, Util::GetGetSnPath, Util::GetGetSnFile200dpi,
     kCheques},
    {'O', "\1", announcesImages, Util::GetEachPath},
    {'O', "\3\x13", saves<Operating>, Util::GetEachPath, Util::GetEachFile, kNote, Keep::NoteImages},
    {'O', "\4", saves<OperatingSerial>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials, Keep::SerialImages},
    {'O', "\5", saves<Operating>, Util::GetEachPath, Util::GetSnCogFile, kRecognition, Keep::NoteImages},
    {'O', "\6", saves<OperatingSerial>, Util::GetGetSnPath, Util::GetGetSnFile, kCheques},
    {'O', "\7\x17", saves<Both>, Util::GetEachPath, Util::GetEachFile, kNoteAndSerial, Keep::Always, "지폐 이미지: "},
    {'O', "\7\x17", saves<Both, &Both::uploadSerial>, Util::GetGetSnPath, Util::GetGetSnFile, kNoteAndSerial,
     Keep::Always, "지폐번호 이미지: "},
};

// One line for each channel, then their statistics.
std::string sensorTable(const std::vector<Gorvix_VERIFY_DATA>& channels) {
  std::string rows, statistics;
  std::size_t sampleCount = 0;
  for (std::size_t channel = 0; channel < channels.size(); ++channel) {
    const auto& data = channels[channel];
    const std::vector<std::uint32_t> samples(data.begin() + Gorvix_BULK_RECV_VERIFY_TEST::kValues, data.end());
    sampleCount = samples.size();
    const std::string name = formatted("CH. %u,", channel + 1);
    rows += name;
    for (const auto sample : samples) rows += formatted("%02u,", sample);
    rows += "\r\n";
    statistics += name + formatted("%.1f,%.1f,%u\r\n", CxFunc::GetAverage(samples),
                                   CxFunc::GetStandardDeviation(samples), CxFunc::GetMaximumDeviation(samples));
  }
  std::string head = ",";
  for (std::size_t i = 1; i <= sampleCount; ++i) head += formatted("DATA %u,", i);
  return head + "\r\n" + rows + "\r\n,AVG,STD_DIFF,MAX_DIFF\r\n" + statistics;
}

}  // namespace

CQelGorvix_Log::CQelGorvix_Log() : UploadLog(kLog, kUploads) {}

int CQelGorvix_Log::received(const AnswerFrame& answer) {
  if (answer.code == 'V') saveSensorTable(answer);
  if (answer.code != 'Z') return UploadLog::received(answer);
  Gorvix_BULK_RECV_MEMORY_DUMP record{};
  if (readAnswer(answer, record)) saveDump(record.dump, Util::GetMemoryDumpPath, Util::GetMemoryDumpFile);
  return logUpload(answer);
}

void CQelGorvix_Log::saveSensorTable(const AnswerFrame& answer) {
  Gorvix_BULK_RECV_VERIFY_TEST record{};
  if (!readAnswer(answer, record)) return;
  const std::time_t now = std::time(nullptr);
  const std::string table = sensorTable(record.channels);
  const std::span<const Byte> parts[] = {bytesOf(table)};
  write(Util::GetVerifySensorPath(now, unit()) + "/" + Util::GetVerifySensorRawFile(now, answer.type), parts);
}

std::string CQelGorvix_Util::file(std::string_view kind, std::time_t time, int number, std::string_view end) {
  std::string name = "Gorvix_";
  name.append(kind).append(stamp(time, "_000000000000_%04d%02d%02d_%02d%02d%02d"));
  if (number != -1) name += formatted("_%03d", number);
  return name.append(end);
}

std::string CQelGorvix_Util::GetVerifySensorRawFile(std::time_t time, Byte type) {
  constexpr std::string_view kEnds[] = {"_MR.csv", "_UV.csv", "_DD.csv", "_.csv"};
  return file("VS", time, -1, kEnds[std::min<std::size_t>(type, 3)]);
}

std::string CQelGorvix_Util::GetMemoryDumpFile(std::time_t time, Byte type, int number) {
  constexpr std::string_view kEnds[] = {".log", ".txt", ".csv", "."};
  return file("MD", time, number, kEnds[std::min<std::size_t>(type, 3)]);
}
