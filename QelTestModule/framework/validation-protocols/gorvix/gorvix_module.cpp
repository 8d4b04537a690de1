#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_module.h"

#include "QelTestModule/framework/base/helpers/functions.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_records.h"
#include "platform/text.h"

namespace {

using namespace upload_titles;
using Util = CQelGorvix_Util;

constexpr LogKind kKinds[] = {
    {'C', "COM", "_Comm", "COM", "A0"},
    {'T', "TRACE", "_Trace", "TR", "B0"},
    {'S', "SENSOR", "_Sensor", "SEN", "C0"},
};
constexpr UnitLogAnswer kUnitLogs[] = {
    {'L', 1, 'T', 24, {.place = 5, .width = 4, .more = 9}},
    {'L', 2, 'S', 28, {.place = 24, .width = 4, .more = 28}},
};
constexpr LogRules kLog{.model = "Gorvix",
                        .kinds = kKinds,
                        .unitLogs = kUnitLogs,
                        .otherReceived = true,
                        .otherUnitLogs = true,
                        .shortened = "D"};

constexpr UploadKind kAnnounced{.folder = Shelf::Notes};
constexpr UploadKind kAsNote{.alsoFolder = Shelf::Notes};
constexpr UploadKind kAsSerial{.alsoFolder = Shelf::Serials};

using Operating = Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD1;
using OperatingSerial = Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD2;
using Both = Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL;

constexpr UploadRow kRows[] = {
    {.code = 'F', .types = {1}, .run = announcesImages, .folder = Util::GetEachPath, .kind = kAnnounced},
    {'F', types(3, 0x13), saves<Gorvix_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile, kNote, kAsNote},
    {'F', types(4), saves<Gorvix_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials, kAsSerial},
    {'F', types(5), saves<Gorvix_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetSnCogFile, kRecognition},
    {'F', types(6), saves<Gorvix_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kCheques, kAsSerial},
    {'F', types(0x0A), saves<Gorvix_BULK_RECV_IMAGEUPLOAD_MICR_ALL_200DPI>, Util::GetGetSnPath,
     Util::GetGetSnFile200dpi, kCheques, kAsSerial},
    {.code = 'O', .types = {1}, .run = announcesImages, .folder = Util::GetEachPath, .kind = kAnnounced},
    {'O', types(3, 0x13), saves<Operating>, Util::GetEachPath, Util::GetEachFile, kNote, kAsNote, Keep::NoteImages},
    {'O', types(4), saves<OperatingSerial>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials, kAsSerial,
     Keep::SerialImages},
    {'O', types(5), saves<Operating>, Util::GetEachPath, Util::GetSnCogFile, kRecognition, kPictureUpload,
     Keep::NoteImages},
    {'O', types(6), saves<OperatingSerial>, Util::GetGetSnPath, Util::GetGetSnFile, kCheques, kAsSerial},
    {'O', types(7, 0x17), saves<Both>, Util::GetEachPath, Util::GetEachFile, kNoteAndSerial, kAsNote, Keep::Always,
     kOfNote},
    {'O', types(7, 0x17), saves<Both, &Both::uploadSerial>, Util::GetGetSnPath, Util::GetGetSnFile, kNoteAndSerial,
     kAsSerial, Keep::Always, kOfSerial},
    {.code = 'Z',
     .types = {},
     .run = savesDump<Gorvix_BULK_RECV_MEMORY_DUMP, Util::GetMemoryDumpFile>,
     .folder = Util::GetMemoryDumpPath,
     .kind = kDumpUpload},
};
constexpr UploadRules kUploads{
    .rows = kRows, .listsFiles = true, .imageTimeEndsCallersFolder = true, .emptyDumps = true};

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
  return UploadLog::received(answer);
}

void CQelGorvix_Log::saveSensorTable(const AnswerFrame& answer) {
  Gorvix_BULK_RECV_VERIFY_TEST record{};
  if (!readAnswer(answer, record) || record.status() != 'O') return;
  const std::time_t time = answer.arrival;
  write(Util::GetVerifySensorPath(time, unit()) + "/" + Util::GetVerifySensorRawFile(time, answer.type),
        bytesOf(sensorTable(record.channels)));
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
