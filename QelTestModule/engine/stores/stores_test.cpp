// What the stores offer their clients. That each one saves and loads its list is part of the test over all units.
#include <gtest/gtest.h>

#include <algorithm>

#include "QelTestModule/engine/stores/checker_stores.h"
#include "QelTestModule/engine/stores/recycler_stores.h"
#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/testing/test_root.h"

namespace fs = std::filesystem;

namespace {

int receive(CommandStore& store, Byte code, std::span<const Byte> frame, Byte group = 'A') {
  CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
  return store.Parse_Recv(&from, group, code, 0);
}

std::vector<Byte> frameWith(std::size_t size, std::size_t place, std::string_view text) {
  std::vector<Byte> frame(size);
  std::ranges::copy(text, frame.begin() + static_cast<std::ptrdiff_t>(place));
  return frame;
}

TEST(Stores, ClientAndLibraryShareOneInstance) {
  EXPECT_EQ(CQelMarsk_DataStore::GetInstance(), nullptr);
  CommandStore& ofEngine = kMarskStore.create();
  EXPECT_EQ(CQelMarsk_DataStore::GetInstance(), &ofEngine);
  EXPECT_EQ(CQelMarsk_DataStore::CreateInstance(), &ofEngine);
  CQelMarsk_DataStore::ReleaseInstance();
  CQelMarsk_DataStore::ReleaseInstance();
  EXPECT_EQ(CQelMarsk_DataStore::GetInstance(), nullptr);
}

TEST(Stores, HeadsLieInTheRecordOfTheirKey) {
  CQelMarsk_DataStore marsk;
  CTmDataStore& store = marsk;
  EXPECT_EQ(store.GetBulkSendHead('A', 'D', 0), &marsk.get<Marsk_SEND_DOWNLOAD_MAIN>().head);
  EXPECT_EQ(store.GetBulkRecvHead('A', 'J', 2), &marsk.get<Marsk_RECV_SENSOR_AUTO_DIMMING_DAVALUE>().head);
  EXPECT_EQ(store.GetCtrlRecvHead('P', 0, 0), &marsk.get<Marsk_CTRL_RECV_SENSOR_POLLING>().head);
  EXPECT_FALSE(marsk.GetBulkSendDataHead('A', 'D', 0) || store.GetBulkRecvHead('A', 'J', 4) ||
               store.GetBulkSendHead('B', 0, 0) || store.GetCtrlSendHead('A', '0', 0) ||
               store.GetCtrlSendHead('S', 0, 0));

  CQelGorvix_DataStore gorvix;
  EXPECT_EQ(gorvix.GetBulkRecvDataHead('A', 'J', 0), &gorvix.get<Gorvix_BULK_RECV_VERSION_READ>().dataHead);
  EXPECT_EQ(gorvix.GetBulkRecvHead('A', 'F', 2), nullptr);
}

// An error code in an answer that says 'O', and the status of a stop request.
template <class Store>
std::string told() {
  const auto store = std::make_unique<Store>();
  receive(*store, 'D', frameWith(24, 8, "OUS3123"));
  receive(*store, 0, frameWith(3, 1, "F"), 'S');
  return store->GetErrorCode('A', 'D', 0) + (store->GetStatusCode('S', 0, 0) == 'F' ? " stops" : "");
}

TEST(Stores, SomeTellAnErrorCodeAlsoWhenAllWasWell) {
  EXPECT_EQ(told<CQelMarsk_DataStore>(), "5US3123");
  EXPECT_EQ(told<CQelPelvo_DataStore>(), "5US3123 stops");
  EXPECT_EQ(told<CQelJespar_DataStore>(), "5US3123 stops");
  EXPECT_EQ(told<CQelQuillo_DataStore>(), "5US3123 stops");
  EXPECT_EQ(told<CQelSorvel_DataStore>(), " stops");
  EXPECT_EQ(told<CQelKintra_DataStore>(), " stops");
}

TEST(Stores, ATazelHasFeetAndAnswersWithoutAStatus) {
  CQelTazel_DataStore tazel;
  EXPECT_EQ(tazel.GetBulkSendHead('A', '7', 0), &tazel.m_pSendWithdrawal->head);
  EXPECT_EQ(tazel.GetBulkSendDataFoot('A', 'd', 0), &tazel.m_pSendDownloadRbu->foot);
  EXPECT_EQ(tazel.GetBulkRecvDataFoot('A', 'J', 2), &tazel.m_pRecvSensorAutoDimmingDavalue->foot);
  EXPECT_FALSE(tazel.GetBulkSendHead('A', 'D', 0) || tazel.GetBulkRecvDataHead('A', 'K', 0) ||
               tazel.GetBulkRecvDataFoot('A', 'Y', 0) || tazel.GetSensorData('A', 'V', 0));

  ASSERT_EQ(receive(tazel, '0', frameWith(2052, 14, "NABCDEFG..m")), 1);
  EXPECT_EQ(tazel.GetStatusCode('A', '0', 0), 'N');
  EXPECT_EQ(tazel.GetErrorCode('A', '0', 0), "5ABCDEFG");
  EXPECT_EQ(tazel.GetBulkRecvDataCommon('A', '0', 0)->notes[0], 'm');
  EXPECT_EQ(tazel.GetSensorData('A', '0', 0), &tazel.m_pRecvReadyStop->common.sensor);

  auto log = frameWith(30, 9, "a log with NABCDEFG");
  log[6] = 21;
  ASSERT_EQ(receive(tazel, 'K', log), 1);
  EXPECT_EQ(tazel.GetStatusCode('A', 'K', 0), 0x10);
  EXPECT_EQ(tazel.GetErrorCode('A', 'K', 0), "");
}

TEST(Stores, ATazelTellsTheDenominationsOfACassette) {
  // The count, then two bytes of each denomination and its cassettes. The last one is not counted.
  const auto entries = bytesFromHex("04 0101 0600 0102 0204 0101 0208 0103 f1f3 0104 0200").value();
  CQelTazel_DataStore tazel;
  auto answer = frameWith(171, 24 + 49, textOf(entries));
  answer[14] = 'O';
  ASSERT_EQ(receive(tazel, 'W', answer), 1);
  const std::pair<int, std::string> cases[] = {{1, "000101 000102 "}, {2, "000101 "},  {4, "000103 "}, {5, ""},
                                               {9, "000102 "},        {10, "000101 "}, {0, ""}};
  for (const auto& [cassette, denoms] : cases) {
    std::string found;
    for (const auto& denom : tazel.GetCstSetDenom(cassette)) found += hexText(denom.code) + " ";
    EXPECT_EQ(found, denoms) << cassette;
  }
}

struct SavedCommands : testing::Test {
  SavedCommands() { CTmDataModel::ReleaseInstance(); }
  ~SavedCommands() override { CTmDataModel::ReleaseInstance(); }

  const TestRoot root;
  CQelMarsk_DataStore marsk;
  CQelSorvel_DataStore sorvel;
};

TEST_F(SavedCommands, AMissingFileLeavesItsRecordAlone) {
  EXPECT_EQ(marsk.LoadSendData(), 0) << "no folder";
  auto& test = marsk.get<Marsk_SEND_MODULE_TEST>().body[0];
  auto& stop = marsk.get<Marsk_SEND_READY_STOP>().body[0];
  test = stop = 1;
  ASSERT_EQ(marsk.SaveSendData(), 1);
  test = stop = 2;
  fs::remove(root / "SaveData/Marsk_Z.dat");
  EXPECT_EQ(marsk.LoadSendData(), 0);
  EXPECT_EQ(toolkitLog(), "송신 데이터 읽기 실패: 'Z' : 단품 테스트\r\n");
  EXPECT_EQ(test, 2);
  EXPECT_EQ(stop, 1);
}

TEST_F(SavedCommands, FilesHaveTheFullLayoutWhateverTheDeviceHas) {
  auto version = frameWith(20'000, 36, "V010600");
  version[8] = 'O';
  ASSERT_EQ(receive(marsk, 'V', version), 1);
  ASSERT_EQ(marsk.GetDenomCount(), 40u);
  ASSERT_EQ(marsk.SaveSendData(), 1);
  EXPECT_EQ(fs::file_size(root / "SaveData/Marsk_W.dat"), 2509u);
  EXPECT_EQ(marsk.LoadSendData(), 1);
  EXPECT_EQ(marsk.GetDenomCount(), 40u);

  ASSERT_EQ(CQelTazel_DataStore().SaveSendData(), 1);
  EXPECT_EQ(fs::file_size(root / "SaveData/Tazel_W.dat"), 272u);
  EXPECT_EQ(fs::file_size(root / "SaveData/Tazel_P.dat"), 24u) << "the command 'O'";
}

TEST_F(SavedCommands, AFolderThatTakesNoFilesGivesALineForEach) {
  replaceFile(root / "SaveData", "");
  const SavedSet silent{"Marsk", kMarskStore.saved.records, true};
  EXPECT_FALSE(saveRecords(marsk, silent, saveFolder()));
  EXPECT_EQ(toolkitLog(), "");
  EXPECT_EQ(sorvel.SaveSendData("Hamrel"), 0);
  const auto log = toolkitLog();
  EXPECT_EQ(std::ranges::count(log, '\n'), 36);
  EXPECT_NE(log.find("송신 데이터 저장 실패: 'A' : 수표보충"), log.npos) << log;
}

TEST_F(SavedCommands, EachSubModelHasItsSetAndItsDefaults) {
  EXPECT_EQ(sorvel.SaveSendData("hamrel") + sorvel.LoadSendData("Hamrel"), 0);
  CQelKintra_DataStore kintra;
  EXPECT_EQ(kintra.SaveSendData("hurlen") + kintra.SaveSendData("Hurlen/../x"), 0);
  EXPECT_FALSE(fs::exists(root / "SaveData"));
  EXPECT_EQ(kintra.SaveSendData("Hurlen 2") + kintra.LoadSendData("Hurlen 2"), 2);

  auto& mark = sorvel.get<Sorvel_SEND_MULTI_CST_INQUIRE>().body[0];
  mark = 1;
  ASSERT_EQ(sorvel.SaveSendData("Hamrel"), 1);
  const auto defaults = root / "Config/Sorvel/TranData/Default";
  fs::create_directories(defaults);
  fs::rename(root / "SaveData/Hamrel", defaults / "Hamrel");
  EXPECT_TRUE(fs::exists(defaults / "Hamrel/Sorvel_gg.dat"));
  mark = 2;
  EXPECT_EQ(sorvel.LoadSendData("../Config/Sorvel/TranData/Default/Hamrel"), 0);
  EXPECT_EQ(sorvel.LoadSendData("Hamrel"), 1);
  EXPECT_EQ(mark, 1);
  EXPECT_EQ(toolkitLog(), "");

  ASSERT_EQ(sorvel.SaveSendData("Hamrel"), 1);
  fs::remove(root / "SaveData/Hamrel/Sorvel_A.dat");
  EXPECT_EQ(sorvel.LoadSendData("Hamrel"), 0) << "a saved set is not completed from the defaults";
  EXPECT_EQ(toolkitLog(), "송신 데이터 읽기 실패: 'A' : 수표 보충\r\n");
}

}  // namespace
