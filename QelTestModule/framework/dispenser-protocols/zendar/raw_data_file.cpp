#include "QelTestModule/framework/dispenser-protocols/zendar/raw_data_file.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/helpers/files.h"
#include "platform/disk_room.h"
#include "platform/files.h"
#include "platform/text.h"

namespace {

using RawData = Zendar_DISPENSE_RAW_DATA;

constexpr std::uintmax_t kFull = 0xA00000;  // a larger file is put aside
constexpr char kLineEnd[] = "\r\n";

std::string headerLines() {
  const auto commas = [](std::size_t count) { return std::string(count, ','); };
  const std::string sensors = "PS501,PS401,PS301,PS201,PS101,PS009P,PS009A,PS009B,PS002A,PS002B,PS003,PS001,PS004,";
  std::string slits;
  for (std::size_t slit = 1; slit <= RawData::kSlits; ++slit) slits += formatted("Num %d,", slit);

  const std::string first = ",지폐번호,카세트번호,지폐판정결과,센서에서 인식한 지폐 길이" + commas(RawData::kSensors) +
                            "센서에서 인식한 지폐 간격" + commas(RawData::kSensors) +
                            "SKEW,HOLE,Double 평가값,,Double Skew량,,Double A Slit Count (Raw Data)" +
                            commas(RawData::kSlits + 1) + "Double B Slit Count (Raw Data)" + commas(RawData::kSlits);
  const std::string second = ",,,," + sensors + sensors + ",,PS002A,PS002B,,," + slits + "," + slits;
  return first + kLineEnd + second + kLineEnd;
}

// What the double detection made of a note doesn't count.
bool isEmpty(const RawData& data, std::size_t note) {
  const auto zeros = [](const auto& values) {
    return std::ranges::all_of(values, [](int value) { return value == 0; });
  };
  return data.cassette[note] == 0 && data.judgement[note] == 0 && data.skew[note] == 0 && data.hole[note] == 0 &&
         zeros(data.lengths[note]) && zeros(data.gaps[note]) && zeros(data.slitsA[note]) && zeros(data.slitsB[note]);
}

void appendRow(std::string& text, const RawData& data, std::size_t note) {
  const auto append = [&text](const auto& values) {
    for (const int value : values) (text += std::to_string(value)) += ',';
  };
  const auto withSign = [](int value) { return formatted("%+d,", int{static_cast<std::int16_t>(value)}); };
  text += formatted(",%u,%u,%u,", note + 1, int{data.cassette[note]}, int{data.judgement[note]});
  append(data.lengths[note]);
  append(data.gaps[note]);
  text += withSign(data.skew[note]) + formatted("%u,", data.hole[note]);
  append(data.doubleEvaluation[note]);
  text += withSign(data.doubleSkew[note]) + ',';
  append(data.slitsA[note]);
  text += ',';
  append(data.slitsB[note]);
  text += kLineEnd;
}

}  // namespace

bool appendRawData(const RawData& data, const LocalTime& time) {
  const auto folder = installationRoot() / "TMLog/DispenseLog" / time.text("%04d%02d%02d");
  const auto file = folder / time.text("RAW_DATA_%04d%02d%02d.csv");
  // One that can't be put aside grows on.
  if (CxFile::GetFileSize(file) > kFull)
    std::ignore = moveFile(file, folder / time.text("RAW_DATA_%04d%02d%02d_%02d%02d%02d.csv"));

  std::string text = CxFile::GetFileSize(file) == 0 ? headerLines() : "";
  for (std::size_t note = 0; note < RawData::kNotes && !isEmpty(data, note); ++note) {
    if (note == 0) text += time.text("%04d-%02d-%02d %02d:%02d:%02d");
    appendRow(text, data, note);
  }
  if (leavesFree(kKeptFromLogs, folder, text.size()) && appendToFile(file, text)) return true;
  CTmDataModel::GetInstance()->log.Log("UPLOAD: %s did not take the raw data of a payout", file.native());
  return false;
}
