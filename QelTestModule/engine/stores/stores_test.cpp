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
  EXPECT_EQ(told<CQelSorvel_DataStore>(), " stops");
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
  ASSERT_EQ(receive(marsk, 'V', frameWith(20'000, 36, "V010600")), 1);
  ASSERT_EQ(marsk.GetDenomCount(), 40u);
  ASSERT_EQ(marsk.SaveSendData(), 1);
  EXPECT_EQ(fs::file_size(root / "SaveData/Marsk_W.dat"), 2509u);
  EXPECT_EQ(marsk.LoadSendData(), 1);
  EXPECT_EQ(marsk.GetDenomCount(), 40u);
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
  EXPECT_FALSE(fs::exists(root / "SaveData"));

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
