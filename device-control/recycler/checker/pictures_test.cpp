// What a bank finds: pictures of serial numbers, of whole, suspect and unknown notes, signatures and recognised texts.
#include <gmock/gmock.h>

#include "device-control/recycler/testing/checker_rig.h"
#include "device-control/recycler/testing/fsn_stand_in.h"
#include "platform/testing/picture_files.h"
#include "platform/testing/traces.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

struct Pictures : testing::Test, CheckerRig {
  // The mean difference of its bytes from those wanted, as another program reads it.
  double distance(const std::string& jpeg, const Picture& wanted) {
    const auto read = pictureOfPnm(filtered(bench.root, "djpeg -pnm", jpeg));
    if (std::tie(read.width, read.height, read.channels) != std::tie(wanted.width, wanted.height, wanted.channels))
      return 255;
    double sum = 0;
    for (std::size_t i = 0; i < read.pixels.size(); ++i) sum += std::abs(read.pixels[i] - wanted.pixels[i]);
    return sum / static_cast<double>(read.pixels.size());
  }
  // The simulated checker's first area grows brighter downwards, its second darker.
  static int area(int number, int y) { return number == 1 ? 20 + 4 * y : 235 - 4 * y; }
  static Picture sides(int upper, int lower) {
    return paintedPicture(396, 448, 1, [&](int, int y, int) { return y < 224 ? upper : lower; });
  }
  Paths namedInIni(std::string_view key) const {
    Paths paths;
    const auto file = ini();
    for (const auto& section : file.sections())
      if (const auto path = file.get(section, key)) paths.emplace_back(*path);
    return paths;
  }
  // They lie in the slot, and the customer has gone.
  void leaveInSlot(const std::vector<pay_in::Bundle>& bundles) {
    pay_in::begin(*this);
    pay_in::putIn(*this, bundles);
  }
  P6Signature signature(int level) {
    P6Signature signature;
    EXPECT_EQ(recycler->GetP6Signature(level, 0, signature), 0);
    return signature;
  }
};

TEST_F(Pictures, EachSerialNumberHasTwo) {
  switchOn(1);
  set(keys::kCommon, "dwMakeFileGBS", 1);
  startReady();
  ASSERT_EQ(pay({3}), 0);
  const auto pictures = files(R"(/SERIALNUMBERS/\d{4}/\d\d/\d\d/OUT/Ferow_\d{6}_00[1-3]_0[12]\.gsn$)");
  ASSERT_EQ(pictures.size(), 6u);
  for (std::size_t i = 0; i < pictures.size(); ++i) {
    const int number = static_cast<int>(i % 2) + 1;
    const auto wanted = paintedPicture(200, 48, 1, [&](int, int y, int) { return area(number, y); });
    EXPECT_LT(distance(jpegIn(pictures[i]), wanted), 3);
    const auto head = readFile(pictures[i])->substr(0, 256);
    EXPECT_EQ(numberAt(bytesOf(std::string_view(head)), 6, 4), 41'216u);
    EXPECT_TRUE(readFile(fs::path(pictures[i]).replace_extension("gbs")) == head + std::string(textOf(wanted.pixels)));
  }
  EXPECT_THAT(namedInIni("ImageFile"), ElementsAre(pictures[0], pictures[2], pictures[4]));
  handOut();

  removeFiles(R"(\.gsn$)");
  changeChecker([](auto& checker) { checker.colour = true; });
  ASSERT_EQ(pay({1}), 0);
  const auto coloured = files(R"(\.gsn$)");
  ASSERT_EQ(coloured.size(), 1u);
  EXPECT_LT(distance(jpegIn(coloured[0]),
                     paintedPicture(200, 48, 3, [](int, int y, int channel) { return area(channel == 0 ? 2 : 1, y); })),
            3);
}

TEST_F(Pictures, EachBankHasItsNames) {
  const std::pair<int, std::set<std::string>> cases[] = {
      {0,
       {"Tibrant/SERIALNUMBERS/DAY/OUT/Ferow_TIME_001_01.jpg", "Tibrant/SERIALNUMBERS/DAY/OUT/Ferow_TIME_001_02.jpg"}},
      {1, {"Tibrant/SERIALNUMBERS/DAY/OUT/TIME001.jpg"}},
      {2, {"SPSerialNo/Image/DAY/TIME001.jpg"}},
      {8, {"SPSerialNo/Image/DAY/TIME_000.jpg"}}};
  switchOn(1);
  set(keys::kSerialNumber, "dwEnableSerialImageToJPG", 1);
  for (const auto& [bank, wanted] : cases) {
    setBank(bank);
    startReady();
    ASSERT_EQ(pay({1}), 0);
    handOut();
    ASSERT_EQ(names(R"(\.jpg$)"), wanted) << bank;
    EXPECT_THAT(namedInIni("ImageFile"), ElementsAre(files(R"(\.jpg$)").front()));
    removeFiles(R"(\.jpg$)");
  }
}

TEST_F(Pictures, RowsAndFsnRecordsGetThoseOfTheirOwnNote) {
  const FsnStandIn library;
  switchOn(0);
  set(keys::kSerialNumber, "dwSaveFsnFile", 1);
  set(keys::kCommon, "dwUseSnMdb", 1);
  const auto database = CQelVornProperty().GetMdbFilePath();
  fs::create_directories(database.parent_path());
  filtered(bench.root, "sqlite3 '" + database.string() + "'", readFile(Program::folder() / "cash_info.sql").value());
  startReady();
  recycler->SetTransInfo({"J1", ""});
  bench.machine.giveSerials({"FIRST", "SECOND"});
  ASSERT_EQ(pay({2}), 0);

  const auto pictures = files(R"(_01\.gsn$)");
  ASSERT_EQ(pictures.size(), 2u);
  EXPECT_EQ(filtered(bench.root, "sqlite3 '" + database.string() + "'",
                     "SELECT SerialNo, ImageFileName FROM CrmCashInfoDetails ORDER BY rowid;"),
            formatted("FIRST|%s\nSECOND|%s\n", pictures[0].string(), pictures[1].string()));
  constexpr std::size_t kGlyph = 32 + 108, kRecord = 1644;
  const auto fsn = readFile(bench.root / "GZH/CNYGZHM.FSN").value();
  EXPECT_EQ(fsn.substr(kGlyph, 5) + fsn.substr(kGlyph + kRecord, 6), "FIRSTSECOND");
}

TEST_F(Pictures, PayoutsOfOneSecondKeepTheirOwn) {
  switchOn(0);
  startReady();
  for (int i = 0; i < 3; ++i) {
    ASSERT_EQ(pay({1}), 0);
    handOut();
  }
  recycler.reset();
  EXPECT_EQ(files(R"(_01\.gsn$)").size(), 3u);
  EXPECT_EQ(files("SERIALNUMBERLIST").size(), 3u);
}

TEST_F(Pictures, AWholeNoteLiesBesideItsSerialNumber) {
  switchOn(1);
  set(keys::kSerialNumber, "dwSaveSerialNoteImage", 0x20);
  Qel_SetRegStringValue(keys::kCommon, "LogDir", "logs.d");
  startReady();
  for (const auto& [planes, lowerPlane] : {std::pair(1u, -1), {6u, 3}, {2u, 1}}) {
    SCOPED_TRACE(planes);
    changeChecker([planes](auto& checker) { checker.planes = planes; });
    ASSERT_EQ(pay({2}), 0);
    handOut();
    const auto notes = files(R"(/logs\.d/Tibrant/SERIALNUMBERS/.*/OUT/Ferow_\d{6}_00[12]_01_Note\.gsn$)");
    ASSERT_EQ(notes.size(), lowerPlane < 0 ? 0u : 2u);
    for (int position = 1; const auto& note : notes) {
      EXPECT_LT(distance(jpegIn(note), sides(position, 16 * lowerPlane + position)), 0.5);
      ++position;
    }
    removeFiles(R"(\.gsn$)");
  }
  pay_in::begin(*this);
  count({{100, 1}});
  EXPECT_THAT(files("_Note"), IsEmpty()) << "a count has another bit";

  const auto listFile = options->GetConfigDir() / "BCNOTEIMAGELIST.dat";
  recycler.reset();
  const auto list = readFile(listFile).value();
  ASSERT_EQ(list.size(), 46'129'200u);
  EXPECT_TRUE(list.substr(177'420, 5 + 177'408) ==
              std::string("\x8C\x01\xE0\x00\x08", 5) + std::string(textOf(sides(2, 18).pixels)));
  set(keys::kSerialNumber, "dwSaveSerialNoteImage", 0);
  start();
  EXPECT_FALSE(fs::exists(listFile));
}

TEST_F(Pictures, ASuspectNoteIsFiledUnderItsNumber) {
  switchOn(1);
  set(keys::kCommon, "dwP6Control", 3);
  set(keys::kSerialNumber, "dwSaveP6NoteSerialImage", 1);
  startReady();
  pay_in::begin(*this);
  bench.machine.giveSerials({"GOOD", "AB?4?", "../../x"});
  count({{100, 1}, {50, 1, kSuspect}, {20, 1, kCounterfeit}});
  EXPECT_THAT(names("/P6Image/"), ElementsAre("P6Image/DAY/DAY_TIME_AB-4-_002.jpg",
                                              "P6Image/DAY/DAY_TIME_" + safeName("../../x") + "_003.jpg"));
  EXPECT_EQ(contentOf("AB-4-"), jpegIn(files(R"(_002_01\.gsn$)").at(0)));
}

TEST_F(Pictures, ASignatureIsThePictureOrItsPath) {
  set(keys::kCommon, "dwP6Control", 3);
  for (const bool inMemory : {true, false}) {
    set(keys::kCommon, "dwP6Signature", inMemory);
    startReady();
    pay_in::begin(*this);
    count({{100, 1}, {50, 1, kSuspect}});
    const auto [noteId, orientation, data] = signature(kSuspect);
    EXPECT_EQ(std::pair(+noteId, orientation), std::pair(2, 3u));
    const auto picture = inMemory ? std::string(textOf(data)) : readFile(textOf(data)).value_or("");
    ASSERT_EQ(picture.size(), kNoteFile);
    EXPECT_EQ(picture[136'072], 2) << "the second note's";
    EXPECT_EQ(files(R"(/Tibrant/P6/\d{4}/\d\d/\d\d/Ferow_\d{9}\.gbc$)").size(), inMemory ? 0u : 1u);

    bench.afterCheckerCommand = [](auto&, DEV_RESP& response) { response.data.resize(1000); };
    EXPECT_EQ(signature(kSuspect).orientation, 5u) << "too short to tell";
    bench.afterCheckerCommand = [](auto&, auto&) {};
    ASSERT_EQ(store(), 0);
  }
}

TEST_F(Pictures, TheSignaturesOfARetractOutliveTheChecker) {
  set(keys::kCommon, "dwP6Control", 3);
  set(keys::kCommon, "dwP6ControlWhenRetract", 1);
  for (const bool inMemory : {true, false}) {
    set(keys::kCommon, "dwP6Signature", inMemory);
    startReady();
    replaceFile(bench.root / "Oscavel/Exe/Tibrant/P6RETRACT/L2_007.gbc", "of the retract before");
    leaveInSlot({{50, 1, kSuspect}, {100, 1}});
    ASSERT_EQ(retract(), 0);
    bench.checkerEndpoint.leave();
    EXPECT_THAT(names("/P6RETRACT/"), ElementsAre("Tibrant/P6RETRACT/L3_001.gbc"));
    const auto given = signature(kSuspect);
    EXPECT_EQ(given.data.size(), kNoteFile);
    EXPECT_TRUE(textOf(given.data) == contentOf("L3_001"));
    EXPECT_EQ(given.orientation, 3u);
    bench.checkerEndpoint.comeBack();
  }
}

TEST_F(Pictures, AnUnknownNoteLeavesOneForGood) {
  set(keys::kBcConfig, "dwSaveUKNoteImage", 1);
  startReady();
  for (const auto area : {kToRetractUnit, kToRejectUnit}) {  // on its way to the second it passes the checker again
    leaveInSlot({{100, 1}, {0, 1}});
    options->SetCurrentCommand(xfs::kCdmRetract);
    ASSERT_EQ(recycler->Retract({.area = area}), 0);
    const auto pictures = files(R"(/UKImage/\d{8}/\d{14}_002.*\.jpg$)");
    ASSERT_EQ(pictures.size(), 1u) << area;
    EXPECT_LT(distance(readFile(pictures[0]).value(), sides(2, 18)), 0.5);

    ASSERT_EQ(pay({1}), 0);
    ASSERT_EQ(recycler->Reject(), 0);
    EXPECT_EQ(files("/UKImage/"), pictures);
    removeFiles("/UKImage/");
  }

  // The first picture stays when the checker is gone before the second.
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 'B') bench.checkerEndpoint.leave();
  };
  leaveInSlot({{0, 1}});
  options->SetCurrentCommand(xfs::kCdmRetract);
  EXPECT_EQ(recycler->Retract({.area = kToRejectUnit}), 0);
  EXPECT_EQ(files("/UKImage/").size(), 1u);
}

TEST_F(Pictures, AnUnknownNoteStillStopsTheDevice) {
  set(keys::kBcConfig, "dwSaveUKNoteImage", 1);
  set(keys::kCommon, "dwDeviceStopIfUnknownDetected4RT", 1);
  startReady();
  leaveInSlot({{0, 1}});
  EXPECT_EQ(retract(), xfs::kHardwareError);
  EXPECT_EQ(files("/UKImage/").size(), 1u);
  EXPECT_TRUE(recycler->IsCommandBlocked());
}

// A library that is loaded already is found by its name, wherever it lies.
std::shared_ptr<void> standIn(const std::string& name) {
  auto* library = ::dlopen((Program::folder() / "../stand-ins/recognition" / name).c_str(), RTLD_NOW);
  if (!library) throw std::runtime_error(::dlerror());
  return {library, &::dlclose};
}

TEST_F(Pictures, OutsideLibrariesReadTheirNumbers) {
  set(keys::kCommon, "dwA2iARecog", 1);
  set(keys::kBcConfig, "dwImageSaveMode", 1);
  const auto engine = standIn("libZ2aZUDEza.so");
  startWith(0x84000000);
  ASSERT_EQ(pay({2}), 0);
  handOut();
  EXPECT_THAT(tracesOf(bench.root), testing::AllOf(HasSubstr("(001) Failed to ProcessA2iA with error(-1)"),
                                                   HasSubstr("(002) Failed to ProcessA2iA with error(-1)")));
  EXPECT_EQ(files(R"(\.gbc$)").size(), 2u);

  const auto images = standIn("libTarkwin.so");
  startWith(0x84000000);
  ASSERT_EQ(pay({4}), 0);
  handOut();
  const std::string cut(128, 'L');
  EXPECT_EQ(extra("NoteSerialNumList", xfs::kCdmStatus), "SN1," + cut + ",../x,,");
  EXPECT_THAT(names(R"(\.tif$)"), ElementsAre("Tibrant/IMG/" + safeName(cut) + ".tif", "Tibrant/IMG/SN1.tif",
                                              "Tibrant/IMG/" + safeName("../x") + ".tif"));
  EXPECT_THAT(tracesOf(bench.root), HasSubstr("(004) Failed to ProcessA2iA with error(17)=[smudged]"));
  ASSERT_EQ(pay({1}), 0);
  EXPECT_EQ(extra("NoteSerialNumList", xfs::kCdmStatus), "SN1,");
  handOut();

  bench.afterCheckerCommand = [](const DEV_CMD& command, DEV_RESP& response) {
    if (command.parameter[1] == 3 && command.parameter[2] == 1) response.data.resize(600);
  };
  ASSERT_EQ(pay({2}), 0);
  EXPECT_EQ(extra("NoteSerialNumList", xfs::kCdmStatus), "," + cut + ",") << "a note without a picture keeps its place";
  recycler.reset();
}

}  // namespace
