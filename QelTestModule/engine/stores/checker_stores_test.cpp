#include "QelTestModule/engine/stores/checker_stores.h"

#include <gtest/gtest.h>

#include "QelTestModule/engine/unit_table.h"
#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/usb/qel_usb.h"
#include "platform/message_window.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"

namespace fs = std::filesystem;

namespace {

struct CheckerStores : testing::Test {
  CheckerStores() { CTmDataModel::ReleaseInstance(); }
  ~CheckerStores() override { CTmDataModel::ReleaseInstance(); }

  const TestRoot root;
  const fs::path file = root / "record.bin";
};

Frame frameWith(std::size_t size, std::size_t place, std::string_view text) {
  Frame frame(size);
  std::ranges::copy(text, frame.begin() + static_cast<std::ptrdiff_t>(place));
  return frame;
}

TEST_F(CheckerStores, TellTheStatusAndErrorOfAnAnswer) {
  const struct {
    const StoreRow& row;
    CommandKey key;
    Frame frame;
    Byte status;
    std::string_view error;
  } cases[] = {
      {kHestleStore, {'A', 'O', 8}, frameWith(512, 10, "N123456"), 'N', "I123"},
      {kCobrinStore, {'A', 'O'}, frameWith(512, 12, "N123"), 'N', "I123"},
      {kCobrinStore, {'A', 'Z'}, frameWith(16, 12, "N123"), 'N', "I123"},
      {kCobrinStore, {'Q'}, frameWith(3, 1, "F"), 'F', ""},
      {kYandroStore, {'A', 'D'}, frameWith(21, 10, "N123456"), 'N', "I1234"},
      {kYandroStore, {'A', 'D'}, frameWith(21, 10, "O000012"), 'O', ""},
      {kYandroStore, {0x40}, frameWith(3, 1, "O"), 'O', ""},
      {kOstrelStore, {'A', 'D'}, {}, 'F', ""},
      {kOstrelStore, {'A', 'D'}, frameWith(10, 9, "P"), 'O', ""},
      {kOstrelStore, {'A', 'D'}, frameWith(10, 9, "Q"), 'N', ""},
      {kOstrelStore, {'A', 'D'}, frameWith(10, 9, "X"), 'F', ""},
      {kOstrelStore, {'A', 'F', 0x24}, {}, 'O', ""},
      {kOstrelStore, {'A', 'V'}, frameWith(133, 9, "EP91020"), 'O', ""},
      {kOstrelStore, {'A', 'C', 0x83}, frameWith(512, 9, "E123456"), 'E', "123456"},
      {kOstrelStore, {'A', 'C', 0x85}, frameWith(512, 9, "E123456"), 0, ""},
      {kOstrelStore, {'C'}, frameWith(15, 1, "P"), 'O', ""},
      {kOstrelStore, {0x40}, frameWith(15, 1, "O"), 'F', ""},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    const auto [CtrlMI, BulkMI, SC0, SC1] = each.key;
    CommandStore& store = each.row.create();
    taken(store, BulkMI, SC0, each.frame, CtrlMI);
    EXPECT_EQ(statusOf(each.row.reply, store, CtrlMI, BulkMI, SC0), each.status);
    EXPECT_EQ(errorCodeOf(each.row.reply, store, CtrlMI, BulkMI, SC0), each.error);
    each.row.release();
  }
}

TEST_F(CheckerStores, DataHeadsLieInTheirAnswers) {
  CQelHestle_DataStore hestle;
  CQelCobrin_DataStore cobrin;
  CQelOstrel_DataStore ostrel;
  EXPECT_EQ(hestle.GetBulkRecvDataHead('A', 'L', 0, 0), &hestle.get<Hestle_BULK_RECV_LOG_UPLOAD>().dataHead);
  EXPECT_EQ(cobrin.GetBulkRecvDataHead('A', 'V', 0, 0), &cobrin.get<Cobrin_BULK_RECV_VERIFY_TEST>().dataHead);
  EXPECT_EQ(ostrel.GetBulkRecvDataHead('A', 'U', 0), &ostrel.get<Ostrel_BULK_RECV_UNIT_SERIAL_NUMBER>().dataHead);
  EXPECT_EQ(ostrel.GetBulkRecvDataHead('A', 'V', 0), nullptr);
}

// `statusPlace` and `countsPlace` are those of the model's answers.
template <class Store, class Channels>
void expectBinaryFiles(const StoreRow& row, const fs::path& file, std::uint32_t statusPlace,
                       std::uint32_t countsPlace) {
  const auto store = std::make_unique<Store>(), fresh = std::make_unique<Store>();
  const auto version = [&] { return std::string(textOf(fresh->findAnswer('A', 'J', 0)->bytes())); };
  EXPECT_EQ(store->SaveBinaryData(file, 0, 'A', 'D', 0) + store->SaveBinaryData(file, 1, 'B', 'e', 0), 2);
  EXPECT_FALSE(fs::exists(file));

  const auto frame = pattern(300, {{statusPlace, 1, 'O'}, {countsPlace, 4, 2}, {countsPlace + 4, 4, 5}});
  const int size = taken(*store, 'J', 0, frame);
  EXPECT_EQ(store->SaveBinaryData(file / "no folder", 1, 'A', 'J', 0), 0);
  EXPECT_EQ(store->SaveBinaryData(file, 2, 'A', 'J', 0) + fresh->LoadBinaryData(file, 1, 'A', 'J', 0), 2);
  EXPECT_EQ(fresh->LoadBinaryData(file.native() + ".missing", 1, 'A', 'J', 0), 0);
  EXPECT_EQ(version(), part(frame, 0, static_cast<std::size_t>(size)));
  EXPECT_EQ(statusOf(row.reply, *fresh, 'A', 'J', 0), 'O');

  taken(*store, 'V', 0, frame);
  store->SaveBinaryData(file, 1, 'A', 'V', 0);
  EXPECT_EQ(fresh->LoadBinaryData(file, 1, 'A', 'V', 0) + fresh->LoadBinaryData(file, 1, 'A', 'V', 0), 2);
  EXPECT_EQ(fresh->template get<Channels>().channels.size(), 2u);

  store->verifyResult().data3[29] = 7;
  EXPECT_EQ(store->SaveBinaryData(file, 1, 'A', 'e', 0) + fresh->LoadBinaryData(file, 1, 'A', 'e', 0), 2);
  EXPECT_EQ(fs::file_size(file), 64u);
  EXPECT_EQ(fresh->verifyResult().data3[29], 7);
  store->SaveBinaryData(file, 0, 'A', 'e', 0);
  EXPECT_EQ(fs::file_size(file), store->findCommand('A', 'e', 0)->bytes().size());
  fs::remove(file);
}

TEST_F(CheckerStores, KeepMeasurementsInFiles) {
  expectBinaryFiles<CQelGorvix_DataStore, Gorvix_BULK_RECV_VERIFY_TEST>(kGorvixStore, file, 10, 24);
  expectBinaryFiles<CQelCobrin_DataStore, Cobrin_BULK_RECV_VERIFY_TEST>(kCobrinStore, file, 12, 17);
}

TEST_F(CheckerStores, YandroStopsSilentlyAtAMissingFile) {
  CQelYandro_DataStore store;
  auto& image = store.get<Yandro_SEND_DOWNLOAD>().data;
  image = {1, 2, 3};
  ASSERT_EQ(store.SaveSendData(), 1);
  image.clear();
  fs::rename(root / "SaveData/Yandro_F.dat", file);
  EXPECT_EQ(store.LoadSendData(), 0);
  EXPECT_TRUE(image.empty());
  EXPECT_EQ(toolkitLog(), "");
  fs::rename(file, root / "SaveData/Yandro_F.dat");
  EXPECT_EQ(store.LoadSendData(), 1);
  EXPECT_EQ(image, (Frame{1, 2, 3}));
}

TEST_F(CheckerStores, ParserNeedsItsStoreAndItsStream) {
  const auto saved = pattern(16, {{10, 1, 'N'}});
  Frame written(16);
  CDeSerializer from(saved.data(), 16), answer(saved.data(), 16);
  CSerializer to(written.data(), 16);
  CQelYandro_Parser parser;
  parser.SetDeSerializer(&from);
  EXPECT_EQ(parser.DeSerializeSend('A', 'W', 0), 0);
  const auto* store = CQelYandro_DataStore::CreateInstance();
  EXPECT_EQ(parser.SerializeSend('B', 0, 0), 0);
  parser.SetSerializer(&to);
  EXPECT_EQ(parser.DeSerializeSend('A', 'W', 0) + parser.SerializeSend('A', 'W', 0), 2);
  EXPECT_EQ(written, saved);
  parser.SetDeSerializer(&answer);
  EXPECT_EQ(parser.DeSerializeRecv('A', 'W', 0), 0) << "cut";
  EXPECT_EQ(store->GetTibrantStatusCode('A', 'W', 0), 'N');
  CQelYandro_DataStore::ReleaseInstance();
}

// The engine has no operation that asks for a picture; a client does so through the transport, with the unit's log.
TEST_F(CheckerStores, PicturesThatComeOverUsbLieOnTheDisk) {
  const struct {
    const char* word;
    const Framing& framing;
    std::array<Byte, 3> subCodes;
    std::size_t commandSize;
    Frame answer;
    std::string_view end;
  } cases[] = {
      {"Bazlet", kCheckerFraming, {3}, 8, pattern(612, {{22, 4, 100}}), "_000.bcd"},
      {"Yandro",
       kLongCheckerFraming,
       {0x23},
       512,
       pattern(517, {{21, 1, 7}, {24, 1, 1}, {37, 4, 3}, {41, 4, 2}}),
       "_7.cbc"},
      {"Ostrel", kOstrelFraming, {0x23, 7}, 6, pattern(515, {{9, 1, 1}, {18, 4, 3}, {30, 1, 0}}), "_007.sjd"},
  };
  const MessageWindow window([](const Message&) { return 0; });
  for (const auto& each : cases) {
    SCOPED_TRACE(each.word);
    ScriptedMachine machine;
    machine.on('F', [&](auto, auto) -> MachineAnswer {
      return {.data = {each.answer.begin() + static_cast<std::ptrdiff_t>(each.framing.head), each.answer.end()}};
    });
    UsbEndpoint device(machine, each.framing);
    const Plug plug(device, root / "usb", {each.word});
    const auto log = unitRowOf(each.word)->store->makeLog();
    log->Initialize("SN1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF);
    const auto until = [](QelUsbNotify kind) {
      return message_loop::runUntil(
          [kind] {
            for (QelUSB_DLL_DATA_EX result; QelUSB_Read_Ex(&result) == 0;)
              if (result.notifyType == kind) return true;
            return false;
          },
          std::chrono::seconds(20));
    };

    QelUSB_DLL_DATA_EX command{.CtrlMI = 'A', .BulkMI = 'F', .SC = each.subCodes, .bulkData = Frame(each.commandSize)};
    QelUSB_Init();
    EXPECT_EQ(QelUSB_Attach(&command.handle, each.word, "SN1", window.id(), dynamic_cast<IQelUsbLog*>(log.get())), 0);
    EXPECT_TRUE(until(kUsbOpened) && QelUSB_Write_Bulk_Ex(&command) == 0 && until(kUsbReply));
    QelUSB_Final();
    EXPECT_TRUE(std::ranges::any_of(fs::recursive_directory_iterator(root / "EP" / each.word),
                                    [&](const auto& entry) { return entry.path().native().ends_with(each.end); }));
  }
}

}  // namespace
