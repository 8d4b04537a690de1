#include "device-control/recycler/commands/sensor_log.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_Sensor";

// Names of the bits 0 to 7 of each byte; "-" has none. In the rows of the cassettes '#' is their number.
constexpr std::string_view kNames[] = {
    "GS001 GS002 GS003 GS004 GS006 GS017 - -",          // 0
    "GS701 GS702 GS703 GS005 GS709 GS011 - -",          //
    "GS601 GS616 GS603 GS604 GS605 GS606 GS617 GS607",  //
    "GS610 GS611 GS614 GS618 GS619 GS620 GS621 GS622",  //
    "- - - - - - - -",
    "GS612 GS613 GS615 GS612 GS613 GS625 - -",          // 5
    "GSB01 GSB02 GSB03 GSB04 GSB05 GSB06 GSB07 GSB08",  //
    "GS608 GS609 - GS608 GS609 - - -",
    "GS021 GS022 GS023 GS024 GS025 GS026 - -",
    "GS#01 GS#02 GS#03 GS#04 GS#05 GS#07 GS#08 -",  // 9, 11, 13, 15, 17
    "GS#10 GS#11 GS#12 GS#13 GS#14 GS#15 - -",      // 10, 12, 14, 16, 18
    "GSA01 GSA02 GSA03 GSA04 GSA05 GSA06 - -",      // 19
    "RC1_L RC2_L RC3_L RC4_L RC5_L - - -",          // 20
    "GS031 GS032 GS033 GS034 VornNG - - -",
    "- - - - - RBUD6 - -",
    "- - - - - - - -",
    "GS007 GS008 GS009 GS010 - GS012 GS013 GS014",
    "GS708 GS704 GS705 GS706 GS707 GS650 GS651 GS652",  // 25
    "GS653 GS654 GS655 GS656 GS657 GS658 GS659 GS660",  //
    "GS661 GS662 GS801 GS802 GS803 GS801 GS802 GS804",  //
    "- - - - - - - -",
    "MBSW1 MBSW2 MBSW3 MBSW4 MBSW5 MBSW6 MBSW7 MBSW8",
    "- - - - - - - -",
    "- - - - - - - -",
};

std::string nameOf(std::size_t byte, std::size_t bit) {
  const bool cassette = byte >= 9 && byte <= 18;
  const auto row = cassette ? 9 + (byte - 9) % 2 : byte < 9 ? byte : byte - 8;
  auto name = split(kNames[row], " ")[bit];
  if (name == "-") return formatted("b%d_%02X", bit, byte);
  if (const auto number = name.find('#'); cassette && number != std::string::npos)
    name[number] = static_cast<char>('1' + (byte - 9) / 2);
  return name;
}

struct Watched {
  int byte;
  std::string_view bits;
  std::string_view names = "";  // where they differ from the table, with commas between
};
constexpr Watched kWatched[] = {
    {0, "123"},
    {1, "23"},
    {8, "01453"},
    {27, "25364", "GS801A,GS801B,GS802A,GS802B,GS803"},
    {3, "234"},
    {21, "01234"},
    {26, "6"},
    {24, "563"},
    {9, "01234"},
    {10, "105"},
    {11, "01234"},
    {12, "105"},
    {13, "01234"},
    {14, "105"},
    {15, "01234"},
    {16, "105"},
    {17, "01234"},
    {18, "105"},
    {20, "01234", "RC1_Loop,RC2_Loop,RC3_Loop,RC4_Loop,RC5_Loop"},
    {19, "201"},
    {6, "3012"},
    {29, "01234567",
     "Main Dip SW1,Main Dip SW2,Main Dip SW3,Main Dip SW4,Main Dip SW5,Main Dip SW6,Main Dip SW7,Main Dip SW8"}};

constexpr std::pair<int, int> kSlot[] = {{2, 0}, {2, 1}, {2, 2}, {2, 3}, {2, 4}, {2, 5}, {2, 6}, {2, 7},
                                         {3, 0}, {3, 1}, {7, 0}, {7, 1}, {5, 0}, {5, 1}, {5, 2}};

std::string table(const SensorRecord& sensors) {
  std::string text;
  for (std::size_t byte = 0; byte < sensors.size(); ++byte) {
    text += formatted("%02d:", byte);
    for (std::size_t bit = 0; bit < 8; ++bit) text += formatted(" %s[%d]", nameOf(byte, bit), sensors[byte] >> bit & 1);
    text += "\r\n";
  }
  constexpr std::size_t kRoom = 4095;
  return text.substr(0, kRoom);
}

void traceWatched(const SensorRecord& before, const SensorRecord& now) {
  for (const auto& row : kWatched) {
    const auto names = split(row.names, ",");
    for (std::size_t i = 0; i < row.bits.size(); ++i) {
      const auto bit = static_cast<std::size_t>(row.bits[i] - '0');
      const int old = before[row.byte] >> bit & 1, value = now[row.byte] >> bit & 1;
      if (old == value) continue;
      TraceInformation(kTag, "%s changed(%d -> %d)", row.names.empty() ? nameOf(row.byte, bit) : names[i], old, value);
    }
  }
}

void traceSlot(const SensorRecord& before, const SensorRecord& now) {
  std::string text = "<--- OutputPosition Sensor Status : ";
  for (std::size_t i = 0; i < std::size(kSlot); ++i) {
    const auto [byte, bit] = kSlot[i];
    text += formatted("%s%s%s changed(%d -> %d)", i % 3 == 0 ? "\r\n" : " ", nameOf(byte, bit),
                      byte == 7 || byte == 5 ? "_I" : "", before[byte] >> bit & 1, now[byte] >> bit & 1);
  }
  TraceAlways(kTag, "%s\r\n", text);
}

}  // namespace

void SensorLog::note(const SensorRecord& now) {
  SensorRecord before;
  {
    const std::lock_guard lock(mutex_);
    if (now == last_) return;
    before = last_;
    last_ = now;
  }
  if (GetTraceViewer().level >= 3) traceWatched(before, now);
  traceSlot(before, now);
  TraceInformation(kTag, "<--- Sensor Raw Data : %s", FormatHexDump(now, SIZE_MAX));
  TraceAlways(kTag, "##iCheckLog Start SENSOR_DATA Unit: Marsk, Message:%s iCheckLog End##", upperCase(hexText(now)));
  if (host_.options.GetReportExtraInfo() > 2) host_.extraValues.publish(xfs::kCimStatus, "Sensor", table(now));
}
