// What the logs and settings of this folder's models have alike, and the files of cheques.
#include <gmock/gmock.h>

#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_module.h"
#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_module.h"
#include "QelTestModule/framework/dispenser-protocols/krellan/krellan_module.h"
#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_module.h"
#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_module.h"
#include "QelTestModule/framework/dispenser-protocols/testing/log_bench.h"
#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_module.h"
#include "QelTestModule/framework/dispenser-protocols/trilsa/trilsa_module.h"
#include "QelTestModule/framework/dispenser-protocols/ventic/ventic_module.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_module.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;

struct DeviceLogCase {
  Byte type;
  Frame frame;
  const char* file;  // null: it is not logged
  const char* heading = "";
};

// After an answer 'V' with the error code 123456.
template <class Log>
void expectDeviceLogs(std::initializer_list<DeviceLogCase> cases) {
  SCOPED_TRACE(typeid(Log).name());
  LogBench<Log> bench;
  bench.declare("SN1");
  EXPECT_EQ(bench.receive('V', 0, zeros(20, {{0, "V"}, {9, "123456"}})), 0);
  for (const auto& [type, frame, file, heading] : cases) {
    EXPECT_EQ(bench.receive('L', type, frame), file ? 0 : -1) << int{type};
    EXPECT_EQ(file ? bench.last(file) : "", heading);
  }
}

TEST(DispenserLogs, SortTheLogsOfTheDevice) {
  const Frame plain = zeros(200);
  expectDeviceLogs<CQelVentic_Log>({{'0', plain, "_Trace.log", "TR BULK RECEIVE 200 bytes, head 24"},
                                    {'1', plain, "_Sensor.log", "SEN BULK RECEIVE 200 bytes, head 24, V_123456"},
                                    {1, plain, nullptr}});
  expectDeviceLogs<CQelKrellan_Log>(
      {{1, plain, "_Sensor.log", "SEN BULK RECEIVE 200 bytes, head 48, V_I123456"}, {2, plain, nullptr}});
  expectDeviceLogs<CQelMelvic_Log>(
      {{0, plain, "_Trace.log", "TR BULK RECEIVE 200 bytes, head 64"},
       {1, zeros(200, {{64, 4, 100}}), "_Sensor.log", "SEN BULK RECEIVE 168 bytes, head 68, V_I123456"},
       {1, zeros(200, {{64, 4, 0xFFFFFF00}}), "_Sensor.log", "SEN BULK RECEIVE 200 bytes, head 68, V_I123456"}});
  expectDeviceLogs<CQelObrix_Log>(
      {{0, plain, "_Trace.log", "TR BULK RECEIVE 200 bytes, head 64"},
       {1, zeros(200, {{16, "3"}}), "_Sensor.log", "SEN BULK RECEIVE 200 bytes, head 128, V_I123456"}});
  expectDeviceLogs<CQelDrosk_Log>(
      {{4, plain, "_UltraWave.log", "WAVE BULK RECEIVE 200 bytes, head 48, V_M123456"}, {2, plain, nullptr}});
  expectDeviceLogs<CQelTolvar_Log>({{0, zeros(200, {{5, 4, 100}}), "_Trace.log", "TR BULK RECEIVE 109 bytes, head 24"},
                                    {1, plain, "_Comm.log", "COM BULK RECEIVE 200 bytes"}});
  expectDeviceLogs<CQelHarlune_Log>({{0, plain, "_Comm.log", "COM BULK RECEIVE 200 bytes"}});
}

template <class Log>
std::string loggedDownload(Byte code) {
  LogBench<Log> bench;
  bench.send(code, zeros(700));
  return bench.last("_Comm.log");
}

TEST(DispenserLogs, ShortenSomeDownloads) {
  EXPECT_EQ(loggedDownload<CQelDrosk_Log>('U'), "COM BULK SEND 512 bytes");
  EXPECT_EQ(loggedDownload<CQelTolvar_Log>('D'), "COM BULK SEND 8 bytes");
  EXPECT_EQ(loggedDownload<CQelObrix_Log>('D'), "COM BULK SEND 700 bytes");
}

TEST(DispenserLogs, SixthArgumentAsksForASingleFile) {
  LogBench<CQelObrix_Log> bench(1);
  bench.receive('V', 0, zeros(20, {{0, "V"}}));
  bench.receive('L', 1, zeros(70));
  EXPECT_THAT(bench.headings("Obrix_SN1.log"),
              ElementsAre("A0 BULK RECEIVE 20 bytes", "D0 BULK RECEIVE 70 bytes, head 64, V_"));
  EXPECT_THAT(readFile(bench.files("log").at(0)).value(), testing::HasSubstr("0000h: 56 00")) << "it is not sealed";
}

template <class Log>
void passAnyFrame(std::string_view codes) {
  LogBench<Log> bench;
  bench.declare("SN1");
  for (const std::size_t size : {0, 1, 20, 64, 511, 512, 600})
    for (const Byte value : {0x00, 0x01, 0x02, 0x7F, 0x80, 0xFF})
      for (const char code : codes)
        for (const Byte type : {0, 1, 2, 3, 0x10, 0x30}) {
          Frame frame(size, value);
          if (size > 10) frame[8] = frame[10] = 'O';
          bench.receive(static_cast<Byte>(code), type, frame);
        }
}

TEST(DispenserLogs, BearAnyFrame) {
  passAnyFrame<CQelZendar_Log>("MV");
  passAnyFrame<CQelVentic_Log>("LV");
  passAnyFrame<CQelKrellan_Log>("LV");
  passAnyFrame<CQelMelvic_Log>("5LV");
  passAnyFrame<CQelObrix_Log>("5LV");
  passAnyFrame<CQelDrosk_Log>("35ACFLV");
  passAnyFrame<CQelTolvar_Log>("LO");
  passAnyFrame<CQelTrilsa_Log>("M");
  passAnyFrame<CQelHarlune_Log>("L");
}

// Cheque 3, side 3.
Frame cheque(std::string_view error = "", std::string_view kind = "C") {
  return zeros(65 + 69 + 5, {{9, error}, {64, kind}, {65, 1, 3}, {67, 1, 3}, {65 + 67, 2, 4}, {65 + 69, "MICR!"}});
}

TEST(MicrFiles, HoldTheCodeLineOfACheque) {
  {
    LogBench<CQelMelvic_Log> melvic;
    melvic.declare("OTHER");
    melvic.log.SetMicrSaveTime(localTime(2024, 3, 5, 6, 7, 8));
    melvic.receive('V', 0, zeros(377, {{8, "O"}, {366, "Y"}}));
    EXPECT_EQ(melvic.receive('5', 0, cheque()), 0);
    const std::string file =
        melvic.root /
        "EP/Melvic/2024/03/05/OTHER_MICR/060708/Melvic_MICR_000000000000_20240305_060708_5__E13B__4x_3_BL_.log";
    EXPECT_THAT(melvic.log.GetMicrSaveFile(), ElementsAre(file));
    EXPECT_EQ(readFile(file), "MICR");
    EXPECT_EQ(melvic.last("OTHER_Comm.log"), "COM BULK RECEIVE 139 bytes");
  }
  LogBench<CQelObrix_Log> obrix;
  obrix.receive('V', 0, zeros(395, {{8, "O"}, {364, "Y"}}));
  obrix.receive('V', 0, zeros(395, {{8, "N"}}));
  obrix.receive('5', 0, cheque("", "E"));
  obrix.receive('5', 0, marked(cheque(), {{65 + 67, 2, 6}}));
  EXPECT_THAT(obrix.files(), IsEmpty()) << "the end of a check, and a cut line";
  obrix.receive('5', 0, cheque());
  EXPECT_THAT(obrix.files(), ElementsAre(EndsWith("_5__E13B__4x_3_BR_.log")));
  EXPECT_THAT(obrix.files().at(0), testing::Not(testing::HasSubstr("/Obrix/19"))) << "without a time it is today's";
}

TEST(MicrFiles, StayInTheirFolderAndAreListedOnlyWhenWritten) {
  LogBench<CQelObrix_Log> bench;
  bench.log.SetMicrSaveTime(localTime(2024, 3, 5, 6, 7, 8));
  bench.receive('5', 0, cheque("../../"));
  EXPECT_THAT(bench.files(),
              ElementsAre(EndsWith("/060708/Obrix_MICR_000000000000_20240305_060708_5_I.._..__E13B___3_BR_.log")));

  bench.log.InitMicrSaveFile();
  bench.log.SetMicrSaveTime(localTime(2025, 3, 5, 6, 7, 8));
  replaceFile(bench.root / "EP/Obrix/2025", "in the folder's place");
  EXPECT_EQ(bench.receive('5', 0, cheque()), 0);
  EXPECT_THAT(bench.log.GetMicrSaveFile(), IsEmpty());
  EXPECT_THAT(toolkitLog(), testing::HasSubstr("was not written"));
}

template <class Config>
void expectKeys(std::size_t keys) {
  Config config;
  expectSettingsComeBack(config, keys);
}

TEST(DispenserSettings, ComeBack) {
  expectKeys<CQelZendar_Config>(9);
  expectKeys<CQelVentic_Config>(6);
  expectKeys<CQelDrosk_Config>(10);
  expectKeys<CQelMelvic_Config>(20);
  expectKeys<CQelObrix_Config>(20);
  expectKeys<CQelKrellan_Config>(17);

  TestRoot root;
  replaceFile(root / "a.ini", "[CONFIG]\nCST_TYPE=Wide\nENABLE_3CST_IF=256\n");
  CQelObrix_Config obrix;
  obrix.LoadIni(root / "a.ini");
  EXPECT_EQ(obrix.ENABLE_3CST_IF, 256);
  CQelZendar_Config zendar;
  EXPECT_EQ(zendar.SaveIni(root / "a.ini"), 1);
  zendar.LoadIni(root / "a.ini");
  EXPECT_EQ(zendar.CST_TYPE, "Wide");
}

}  // namespace
