#include "device-control/recycler/record/info_files.h"

#include <gtest/gtest.h>

#include "platform/ini_file.h"
#include "platform/testing/test_root.h"

namespace {

TEST(InfoFiles, TotalsGrowForDispensingUnits) {
  const TestRoot root;
  const CQelVornProperty options;
  const InfoFiles files(options);
  PhysicalUnits units;
  units.count = kUnits;
  units[0].fwType = kTakesCashIn | kDispenses;
  units[1].fwType = kTakesCashIn;
  const InfoFiles::Counts notes{11, 5};
  files.addPicked(units, notes);
  files.addPicked(units, notes);
  files.addPresented(units, notes);
  files.awaitWritten();
  const auto file = IniFile::load(options.GetDispInfoDir() / "Dispinfo_Marsk.ini");
  EXPECT_EQ(file.entries("DISPENSED_NOTES"), (std::vector<IniFile::Entry>{{"CstCount1", "22"}, {"UserCount1", "11"}}));
}

TEST(InfoFiles, TheRejectLineOfADayKeepsItsLength) {
  const TestRoot root;
  const CQelVornProperty options;
  const InfoFiles files(options);
  Bytes<32> statistics;
  statistics[0] = 200, statistics[1] = 1, statistics[2] = 7, statistics[31] = 9;
  const auto path = options.GetRejectInfoDir() / "RejInfo_Marsk.ini";
  const auto line = [&] {
    files.awaitWritten();
    const auto file = IniFile::load(path);
    return file.entries(file.sections().back()).front().second;
  };
  files.addRejects(120, statistics);
  const auto first = line();
  EXPECT_EQ(first.substr(0, 14), "120,456,07,00,");
  EXPECT_EQ(std::count(first.begin(), first.end(), ','), 32);

  ASSERT_FALSE(IniFile::update(path, [](IniFile& file) {
    const auto year = file.sections().back();
    return file.set(year, file.entries(year).front().first, "1,null,2,3,");
  }));
  files.addRejects(120, statistics);
  EXPECT_EQ(line(), "121,458,10,");
}

}  // namespace
