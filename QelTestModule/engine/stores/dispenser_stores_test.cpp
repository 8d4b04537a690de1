// What the stores of dispensers, sorting and deposit modules offer their clients.
#include "QelTestModule/engine/stores/dispenser_stores.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "QelTestModule/engine/stores/deposit_stores.h"
#include "QelTestModule/framework/dispenser-protocols/testing/made_frames.h"
#include "QelTestModule/framework/testing/uploads.h"

namespace {

TEST(DispenserStores, TellStatusAndErrorCode) {
  CQelZendar_DataStore zendar;
  CQelTrilsa_DataStore trilsa;
  CQelKrellan_DataStore krellan;
  CQelMelvic_DataStore melvic;
  CDroskDataStore drosk;
  CQelObrix_DataStore obrix;
  CQelHarlune_DataStore harlune;
  CQelPlonix_DataStore plonix;
  const Frame good = zeros(600, {{8, "O123456"}}), control = zeros(120, {{1, "F"}, {6, "654321"}});
  const Frame secondError = zeros(39, {{3, "40000"}, {34, "41100"}});
  const auto read = [](auto& store, const CommandKey& key, const Frame& frame) {
    taken(store, key.BulkMI, key.SC0, frame, key.CtrlMI);
    CTmDataStore& base = store;
    return formatted("%02X %s", int{base.GetStatusCode(key.CtrlMI, key.BulkMI, key.SC0)},
                     base.GetErrorCode(key.CtrlMI, key.BulkMI, key.SC0));
  };
  const std::pair<std::string, const char*> cases[] = {
      {read(zendar, {'A', 'Z'}, good), "4F 4123456"},
      {read(zendar, {'F'}, control), "46 "},
      {read(zendar, {'B'}, control), "00 "},
      {read(trilsa, {'q'}, control), "46 "},
      {read(krellan, {'A', '5'}, good), "4F "},
      {read(krellan, {'Q'}, control), "46 "},
      {read(melvic, {'P'}, control), "46 m654321"},
      {read(melvic, {'P'}, marked(control, {{1, "O"}})), "4F "},
      {read(melvic, {'B'}, control), "46 "},
      {read(drosk, {'A', 'F'}, good), "4F M123456"},
      {read(drosk, {'Y'}, control), "46 M654321"},
      {read(obrix, {'A', '2'}, good), "4F I1234"},
      {read(obrix, {'P'}, control), "46 I6543"},
      {read(obrix, {'P'}, marked(control, {{6, "0000"}})), "46 "},
      {read(harlune, {'A', 'c'}, zeros(54, {{9, "N"}, {14, "12345"}})), "4E 1234"},
      {read(plonix, {'E'}, {}), "4F "},
      {read(plonix, {'E'}, marked(secondError, {{3, "41203"}})), "46 41203"},
      {read(plonix, {'B', 0, 'O'}, secondError), "4F 41100"},
      {read(plonix, {'B', 0, 'V'}, secondError), "4F "},
      {read(plonix, {'G', 0, 0x70}, secondError), "4F "},
      {read(plonix, {'A', 'E'}, marked(secondError, {{9, "40000"}})), "4F "},
      {read(plonix, {'A', 'E'}, zeros(14, {{9, "41203"}})), "46 41203"},
  };
  for (std::size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(cases[i].first, cases[i].second) << i;

  taken(plonix, 0, 0, secondError, 'C');
  EXPECT_EQ(plonix.GetErrorCode('D', 0, 0) + plonix.GetErrorCode('G', 0, 0x23), "4110041100");
}

TEST(DispenserStores, OfferNoBlockThatAnAnswerLacks) {
  CQelZendar_DataStore zendar;
  CQelKrellan_DataStore krellan;
  CQelMelvic_DataStore melvic;
  CDroskDataStore drosk;
  CQelObrix_DataStore obrix;
  CQelTolvar_DataStore tolvar;
  EXPECT_EQ(zendar.GetBulkSendHead('A', 'P', 0), &zendar.get<Zendar_SEND_DISPENSE>().head);
  EXPECT_EQ(zendar.GetRecvBulkSendData('A', 'P', 0), &zendar.get<Zendar_RECV_DISPENSE>().sendData);
  EXPECT_EQ(krellan.GetBulkRecvSendData('A', 'Z', 0), &krellan.get<Krellan_RECV_UNKNOWN>().sendData);
  EXPECT_EQ(drosk.GetRecvBulkSendData('A', '5', 0), &drosk.get<Drosk_RECV_SCANSTART>().fixed.sendData);
  EXPECT_EQ(obrix.GetRecvBulkSendData2('A', 'V', 0), &obrix.get<Obrix_RECV_VERSIONREAD>().fixed.sendData2);
  const void* none[] = {zendar.GetRecvBulkSendData('A', 'Z', 0), zendar.GetRecvBulkSendData('P', 0, 0),
                        melvic.GetBulkRecvSendData('A', 'D', 0), melvic.GetBulkRecvSendData('A', 'M', 0),
                        drosk.GetRecvBulkSendData('A', 'U', 0),  obrix.GetRecvBulkSendData2('A', 'D', 0),
                        zendar.GetBulkSendHead('A', 'Z', 0),     zendar.GetBulkSendHead('A', 'W', 0x10),
                        tolvar.GetBulkRecvHead('A', 0, 0)};
  for (std::size_t i = 0; i < std::size(none); ++i) EXPECT_EQ(none[i], nullptr) << i;
}

TEST(DispenserStores, TrilsaHeadsFollowCduTypeAndTest) {
  CQelTrilsa_DataStore store;
  auto& trilsa = store.get<Trilsa_RECV_READ_VERSION>().fixed;
  EXPECT_EQ(store.GetBulkRecvHead('A', 'V', 0), &trilsa.head);
  store.SetCDUType(2);
  EXPECT_EQ(store.GetBulkRecvHead('A', 'V', 0), &store.get<Wemble_RECV_READ_VERSION>().fixed.head);
  EXPECT_EQ(store.GetRecvBulkSendData('A', 'V', 0), &trilsa.sendData);
  store.SetCDUType(3);
  EXPECT_EQ(store.GetBulkRecvHead('A', 'V', 0), nullptr);

  taken(store, 'T', 0, zeros(186, {{20, "\x20\x08\x01"}, {184, "ab"}}));
  EXPECT_EQ(store.GetBulkRecvHead('A', 'T', 0), &store.testCrg.fixed.head);
  taken(store, 'T', 0, zeros(24, {{8, "N"}, {20, "\x20\x08\x01"}}));
  EXPECT_EQ(store.GetBulkRecvHead('A', 'T', 0)->status, 'N') << "a short refusal of the same test";
  taken(store, 'T', 0, zeros(184, {{20, "\x20\x08\x02"}}));
  EXPECT_EQ(store.GetBulkRecvHead('A', 'T', 0), &store.get<Trilsa_RECV_TEST_COMMAND>().fixed.head);
  EXPECT_EQ(textOf(store.testCrg.data), "ab");
}

TEST(DispenserStores, HarluneDepositFollowsItsVersion) {
  CQelHarlune_DataStore store;
  EXPECT_EQ(store.GetBulkRecvHeadEx('A', 'M', 0), &store.get<HarluneSingleCurrencyDeposit>().fixed);
  taken(store, 'J', 0, zeros(54, {{1, "M"}, {9, "O"}}));
  taken(store, 'J', 0, zeros(54, {{9, "N"}}));
  EXPECT_EQ(store.GetBulkRecvHeadEx('A', 'M', 0), &store.get<HarluneMultiCurrencyDeposit>().fixed);
  taken(store, 'J', 0, zeros(54, {{1, "X"}, {9, "O"}}));
  EXPECT_EQ(store.GetBulkRecvHeadEx('A', 'M', 0), nullptr);
}

struct SavedDispensers : testing::Test {
  SavedDispensers() { CTmDataModel::ReleaseInstance(); }
  ~SavedDispensers() override { CTmDataModel::ReleaseInstance(); }
  const TestRoot root;
};

TEST_F(SavedDispensers, KeepBothLayoutsAndTheImage) {
  CDroskDataStore saved, loaded;
  saved.setLayout(kDrosk300Dpi);
  saved.get<Drosk_SEND_SHADING>().code = 2;
  saved.get<Drosk_SEND_SHADING_300_DPI>().code = 3;
  saved.get<Drosk_SEND_BINDOWNLOAD>().data = {1, 2, 3};
  EXPECT_EQ(saved.SaveSendData() + loaded.LoadSendData(), 2);
  EXPECT_EQ(loaded.get<Drosk_SEND_SHADING>().code, 2);
  EXPECT_EQ(loaded.get<Drosk_SEND_SHADING_300_DPI>().code, 3);
  EXPECT_EQ(loaded.get<Drosk_SEND_BINDOWNLOAD>().data, Frame({1, 2, 3}));

  CQelTrilsa_DataStore wemble;
  wemble.SetCDUType(kWembleRecords);
  wemble.get<Trilsa_SEND_READ_VERSION>().code = 'T';
  EXPECT_EQ(wemble.SaveSendData(), 1);
  EXPECT_EQ(readFile(root / "SaveData/Trilsa_V.dat")->at(12), 'T');
  std::filesystem::remove(root / "SaveData/Trilsa_6.dat");
  EXPECT_EQ(wemble.LoadSendData(), 0);
  EXPECT_EQ(toolkitLog(), "송신 데이터 읽기 실패:'6' : Retract\r\n");
}

TEST_F(SavedDispensers, FullDiskLeavesNoCutImage) {
  CDroskDataStore saved, loaded;
  auto& image = saved.get<Drosk_SEND_BINDOWNLOAD>().data;
  image = {1, 2, 3};
  ASSERT_EQ(saved.SaveSendData(), 1);

  image.resize(200'000);
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit before{};
  ::getrlimit(RLIMIT_FSIZE, &before);
  const rlimit full{100'000, before.rlim_max};
  ::setrlimit(RLIMIT_FSIZE, &full);
  const int result = saved.SaveSendData();
  ::setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(result, 0);
  EXPECT_EQ(loaded.LoadSendData(), 1);
  EXPECT_EQ(loaded.get<Drosk_SEND_BINDOWNLOAD>().data.size(), 3u);
}

TEST_F(SavedDispensers, PlonixKeepsTwelveRequests) {
  CQelPlonix_DataStore saved, loaded;
  expectCommandsComeBack(saved);  // which fills them
  EXPECT_EQ(saved.SaveSendData() + loaded.LoadSendData(), 2);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root / "SaveData"), {}), 12);
  for (const SavedRecord& record : kPlonixStore.saved.records) {
    const auto request = [&](CommandStore& store) {
      return hexText(store.findCommand(record.key.CtrlMI, 0, record.key.SC0)->bytes());
    };
    EXPECT_EQ(request(loaded), request(saved)) << record.file;
  }
}

TEST(DispenserStores, ParsersWorkOnTheOneStore) {
  CCountingSerializer counter;
  CDroskParser parser;
  parser.SetSerializer(&counter);
  EXPECT_EQ(parser.SerializeSend('Y', 0, 0), 0);
  CDroskDataStore::CreateInstance();
  EXPECT_EQ(parser.SerializeSend('Y', 0, 0) + parser.SerializeSend('P', 0, 0), 2);
  EXPECT_EQ(counter.GetSerializedBytes(), 8);
  CDroskDataStore::ReleaseInstance();
}

}  // namespace
