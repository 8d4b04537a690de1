// The pages as plain data, without a unit.
#include <gmock/gmock.h>

#include "QelTestModule/engine/unit_table.h"
#include "QelTestModule/unit-loader/arguments.h"
#include "QelTestModule/unit-loader/pages/download_list.h"
#include "QelTestModule/unit-loader/pages/module_table.h"
#include "platform/text.h"

using testing::ElementsAre;
using Texts = std::vector<std::string>;

namespace {

DownloadList listFor(std::string_view word, const Texts& paths = {}) {
  DownloadList list(downloadChoicesOf(word), [](const ListedFile& file) { return file.board + '/' + file.type; });
  list.add(paths);
  return list;
}

TEST(DownloadChoices, OfferOnlyWhatTheEngineTakes) {
  for (const UnitRow& unit : unitRows())
    EXPECT_TRUE(!IsSupportedUnit(unit.word) || downloadChoicesOf(unit.word).word == unit.word) << unit.word;
  for (const DownloadChoices& choices : allDownloadChoices()) {
    const UnitRow& main = *unitRowOf(choices.word);
    EXPECT_EQ(choices.databases == DatabaseForm::NoteTable, main.noteTable[0] != 0) << main.word;
    const UnitRow* checker = unitRowOf(main.checker);
    EXPECT_TRUE(!checker || checker->databases.deletion || choices.databases != DatabaseForm::Deletable) << main.word;
    for (const std::string& board : choices.boardNames()) {
      const UnitRow* unit = board == "BC" ? unitRowOf(main.checker) : &main;
      ASSERT_TRUE(unit) << main.word;
      const Texts types = choices.typesOf(board);
      for (const std::string& type : types.empty() ? Texts{""} : types)
        EXPECT_TRUE(downloadRowOf(*unit, board, type)) << main.word << ' ' << board << ' ' << type;
    }
  }
}

TEST(DownloadList, ListsAFileAsItsUnitTakesIt) {
  const struct {
    const char *word, *name, *board, *type;
    Texts offered;
  } cases[] = {
      {"Kintra", "Hurlen_MAIN_EPAP.bin", "MAIN", "EPAP", {"EPAP", "EPBT", "EPFP"}},
      {"Marsk", "Marsk_RBU_EPFP.bin", "RBU", "EPFP", {}},
      {"Marsk", "Marsk_EPAP.bin", "", "Unknown", {"Unknown"}},
      {"Marsk", "Marsk_CSM_EPAP.bin", "CSM", "Unknown", {"Unknown"}},
      {"Drosk", "Yorvish_EPAP.bin", "", "", {}},
  };
  for (const auto& [word, name, board, type, offered] : cases) {
    const DownloadList list = listFor(word, {std::string("/MAIN/") + name});
    const ListedFile& file = list.rows().at(0);
    EXPECT_THAT((Texts{file.name, file.board, file.type}), ElementsAre(name, board, type));
    EXPECT_EQ(list.choices().typesOf(file.board), offered) << name;
  }

  DownloadList list = listFor("Marsk", {"MAIN_EPAP.bin"});
  const ListedFile& file = list.rows().at(0);
  list.setBoard(1, "BC");
  EXPECT_EQ(file.type + file.unitVersion, "");
  list.setType(1, "EPBT");
  EXPECT_EQ(file.unitVersion, "BC/EPBT");
}

TEST(DownloadList, HoldsTwentyFiles) {
  Texts paths;
  for (int i = 1; i <= 25; ++i) paths.push_back(formatted("/fw/%d", i));
  DownloadList list = listFor("Marsk");
  EXPECT_THAT(list.add(paths), ElementsAre("21", "22", "23", "24", "25"));
  EXPECT_THAT(list.add(Texts{"/fw/7", "/other/7"}), ElementsAre("7"));
  EXPECT_EQ(list.rows().size(), 20u);
  EXPECT_EQ(list.rows()[0].path + ' ' + list.rows()[1].path, "/other/7 /fw/2");
}

TEST(DownloadList, HasAHeaderForAllBoxes) {
  DownloadList list = listFor("Marsk", {"a", "b", "c"});
  EXPECT_TRUE(list.allChecked());
  list.toggle(2);
  EXPECT_TRUE(list.anyChecked() && !list.allChecked());
  list.toggle(0);
  EXPECT_TRUE(list.allChecked());
  list.toggle(0);
  EXPECT_FALSE(list.anyChecked());
  for (const int row : {1, 3, 4}) list.toggle(row);
  list.removeChecked();
  EXPECT_THAT(list.rows(), ElementsAre(testing::Field(&ListedFile::name, "b")));
}

TEST(ModuleTable, GivesWhatIsChosenByRowAndColumn) {
  ModuleTable table(&kQuilloEeprom);
  const auto read = [](int column, int row) { return row == 3 ? "" : formatted("%d.%d", column, row); };
  const auto chosen = [&] {
    Texts texts;
    for (const auto& value : table.chosenValues()) texts.push_back(value.text);
    return texts;
  };
  table.reload(read);
  for (const int row : {2, 3, 7, 8}) table.toggle(1, row);
  table.toggle(kEepromSerial, 2);
  EXPECT_THAT(chosen(), ElementsAre());
  table.toggle(kEepromSerial, 0);
  table.setText(kEepromSerial, 7, "typed");
  table.setText(kEepromSerial, 1, "not chosen");
  EXPECT_THAT(chosen(), ElementsAre("3.2", "typed"));

  table.toggle(1, 0);
  EXPECT_TRUE(table.isChecked(1));
  EXPECT_EQ(table.text(kEepromSerial, 1) + '|' + table.text(kEepromVersion, 1), "3.1|");
  table.toggle(1, 0);
  EXPECT_EQ(table.text(kEepromSerial, 1), "");

  table.toggle(1, 0);
  table.reload(read);
  EXPECT_THAT(chosen(), ElementsAre());
  EXPECT_TRUE(table.isSelected(kEepromSerial) && !table.isSelected(1));
}

}  // namespace
