// Logs, settings and file names of the recyclers.
#include <gtest/gtest.h>

#include "QelTestModule/framework/recycler-protocols/dranic/dranic_module.h"
#include "QelTestModule/framework/recycler-protocols/jespar/jespar_module.h"
#include "QelTestModule/framework/recycler-protocols/kintra/kintra_module.h"
#include "QelTestModule/framework/recycler-protocols/lumeth/lumeth_module.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_module.h"
#include "QelTestModule/framework/recycler-protocols/pelvo/pelvo_module.h"
#include "QelTestModule/framework/recycler-protocols/quillo/quillo_module.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_module.h"
#include "QelTestModule/framework/recycler-protocols/tazel/tazel_module.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/testing/test_root.h"

namespace {

template <class Log>
struct RecyclerLog {
  TestRoot root;
  Log log;

  explicit RecyclerLog(bool needsKinds = true) {
    EXPECT_EQ(log.Initialize("U1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF), 0);
    if (!needsKinds) return;
    for (const char* kind : {"COM", "TRACE", "SENSOR", "RBU", "com"}) EXPECT_EQ(log.SetLogType("U1", kind, 1), 0);
  }
  int receive(Byte code, Byte type, std::vector<Byte> frame, Byte group = 'A') {
    const Byte subCodes[3] = {type};
    return log.LogRecvBulk(group, code, subCodes, frame.data(), static_cast<int>(frame.size()));
  }
  // What the last record of a file says after the time.
  std::string last(const std::string& file) {
    const auto folder = root / "log" / LocalTime::now().text("%04d%02d%02d");
    const std::string text = readFile(folder / file).value_or("");
    const auto start = text.rfind("] ");
    return start == text.npos ? "" : text.substr(start + 2, text.find("\r", start) - start - 2);
  }
};

std::vector<Byte> answer(Byte first, std::string_view error, std::size_t size, Byte announced = 0) {
  std::vector<Byte> frame(size);
  frame[0] = first;
  frame[4] = announced;
  std::ranges::copy(error, frame.begin() + 9);
  return frame;
}

TEST(RecyclerLog, DeviceLogsFollowTheLastAnswer) {
  RecyclerLog<CQelMarsk_Log> marsk;
  EXPECT_EQ(marsk.receive('V', 0, answer('V', "123456", 40)), 0);
  EXPECT_EQ(marsk.last("Marsk_U1_Comm.log"), "COM BULK RECEIVE 40 bytes");
  EXPECT_EQ(marsk.receive('G', 0, answer('G', "", 40)), 0);
  EXPECT_EQ(marsk.receive('1', 0, std::vector<Byte>(10)), 0) << "too short to have an error code";
  EXPECT_EQ(marsk.receive('L', 1, answer('L', "", 100, 255)), 0);
  EXPECT_EQ(marsk.last("Marsk_U1_Sensor.log"), "SEN BULK RECEIVE 100 bytes, head 36, V_5123456");
  EXPECT_EQ(marsk.receive('L', 0, answer('L', "", 100, 50)), 0);
  EXPECT_EQ(marsk.last("Marsk_U1_Trace.log"), "TR BULK RECEIVE 57 bytes, head 36");
  EXPECT_EQ(marsk.receive('L', 3, answer('L', "", 100)), -1);
  EXPECT_EQ(marsk.receive('V', 0, answer('V', "", 40), 'B'), -1);

  RecyclerLog<CQelDranic_Log> dranic;
  EXPECT_EQ(dranic.receive('V', 0, answer('V', "123456", 40)), 0);
  EXPECT_EQ(dranic.receive('G', 0, answer('G', "", 40)), 0);
  EXPECT_EQ(dranic.receive('L', 1, answer('L', "", 100, 255)), 0);
  EXPECT_EQ(dranic.last("Dranic_U1_Sensor.log"), "SEN BULK RECEIVE 100 bytes, head 36, G_");
}

TEST(RecyclerLog, AQuilloAlsoHasTheLogOfItsChecker) {
  RecyclerLog<CQelQuillo_Log> quillo(false);
  EXPECT_EQ(quillo.receive('G', 0, answer('G', "", 40)), 0);
  EXPECT_EQ(quillo.receive('L', 1, answer('L', "", 100, 255)), 0);
  EXPECT_EQ(quillo.last("Quillo_U1_Sensor.log"), "SEN BULK RECEIVE 100 bytes, head 36, G_");
  EXPECT_EQ(quillo.receive('L', 3, answer('L', "", 100, 50)), 0);
  EXPECT_EQ(quillo.last("Quillo_U1_TIBRANT.log"), "TIBRANT BULK RECEIVE 57 bytes, head 36");
  EXPECT_EQ(quillo.receive('L', 4, answer('L', "", 100)), -1);
}

TEST(RecyclerLog, ATazelTellsItsLogsByTheirCode) {
  RecyclerLog<CQelTazel_Log> tazel(false);
  EXPECT_EQ(tazel.receive('0', 0, std::vector<Byte>(20)), -1);
  EXPECT_EQ(tazel.receive('Y', 0, std::vector<Byte>(8)), -1);
  EXPECT_EQ(tazel.receive('0', 0, answer('O', "......ABCDEFG", 24)), 0);
  EXPECT_EQ(tazel.receive('Y', 5, std::vector<Byte>(9)), 0);
  EXPECT_EQ(tazel.last("Tazel_U1_Trace.log"), "TR BULK RECEIVE 9 bytes, head 9");
  EXPECT_EQ(tazel.receive('K', 7, std::vector<Byte>(30)), 0);
  EXPECT_EQ(tazel.last("Tazel_U1_Sensor.log"), "SEN BULK RECEIVE 30 bytes, head 9, O_5ABCDEFG");
}

TEST(RecyclerLog, PollingIsLeftOut) {
  RecyclerLog<CQelSorvel_Log> sorvel;
  const Byte frame[8] = {0xC0, 'P'};
  EXPECT_EQ(sorvel.log.LogSendCtrl('P', 0, nullptr, frame, 8), 0);
  EXPECT_EQ(sorvel.last("Sorvel_U1_Comm.log"), "");
  EXPECT_EQ(sorvel.log.LogSendCtrl('B', 0, nullptr, frame, 8), 0);
  EXPECT_EQ(sorvel.last("Sorvel_U1_Comm.log"), "COM CONTROL SEND 8 bytes");
}

TEST(RecyclerLog, OneFileForAllKinds) {
  TestRoot root;
  CQelSorvel_Log log;
  log.Initialize("U1", root.path().native(), 0xFFFFFFFF, "", 0xFFFFFFFF, 0, 1);
  log.SetLogType("U1", "TRACE", 0);
  const Byte subCodes[3] = {}, frame[40] = {};
  EXPECT_EQ(log.LogRecvBulk('A', 'L', subCodes, frame, 40), 0);
  const auto text = readFile(root / LocalTime::now().text("%04d%02d%02d") / "Sorvel_U1.log").value_or("");
  EXPECT_NE(text.find("] B0 BULK RECEIVE"), text.npos) << text;
}

TEST(RecyclerSettings, ComeBack) {
  CQelSorvel_Config sorvel;
  const auto comeBack = [](ModelSettings&& settings, std::size_t keys) { expectSettingsComeBack(settings, keys); };
  comeBack(CQelSorvel_Config(), 25);
  comeBack(CQelMarsk_Config(), 22);
  comeBack(CQelDranic_Config(), 19);
  comeBack(CQelKintra_Config(), 25);
  comeBack(CQelLumeth_Config(), 25);
  comeBack(CQelQuillo_Config(), 14);
  comeBack(CQelPelvo_Config(), 20);
  comeBack(CQelJespar_Config(), 24);
  comeBack(CQelTazel_Config(), 14);

  TestRoot root;
  const std::string file = root / "a.ini";
  replaceFile(file, "[CONFIG]\nTRACE_LOG=300\nSENSOR_LOG=on\nIMAGE_UPLOAD_DELAY_TIME=70000\n");
  sorvel.LoadIni(file);
  EXPECT_EQ(sorvel.TRACE_LOG, 44);
  EXPECT_EQ(sorvel.SENSOR_LOG, 0);
  EXPECT_EQ(sorvel.IMAGE_UPLOAD_DELAY_TIME, 4464);
  EXPECT_EQ(sorvel.Ferow_LOG_LOG_PATH, "");
}

TEST(RecyclerFileNames, StayInTheirFolder) {
  TestRoot root;
  const std::time_t time = localTime(2021, 3, 5, 7, 8, 9);
  EXPECT_EQ(CQelSorvel_Util::GetSensorCalibrationResultFile(time, "A"), "Sorvel_SR_A_20210305_070809.csv");
  EXPECT_EQ(CQelMarsk_Util::GetSensorCalibrationResultFile(time, "A/../B").find('/'), std::string::npos);
  EXPECT_EQ(CQelMarsk_Util::GetSensorCalibrationResultPath(time), root / "TMLog/2021/03/05/SensorResult");
}

}  // namespace
