#include "QelTestModule/unit-loader/file_names.h"

#include <gtest/gtest.h>

TEST(FileNames, tellBoardAndProgram) {
  const struct {
    std::string_view name, board, program;
  } cases[] = {
      {"x.ndb", "MAIN", "EPDB"},
      {"Marsk_Gaddow_MAIN_EPAP_V010203.bin", "MAIN", "EPAP"},
      {"EPAP_MAIN_V010203.bin", "MAIN", "EPAP"},
      {"OBRIX_EP.bin", "", "EPAP"},
      {"main_of_rbu_epfp.bin", "RBU", "EPFP"},
      {"Ombrel_BC_USD.dat", "BC", "EPDB"},
      {"CSM_EPBT_EPAP.bin", "CSM", "EPAP"},
      {"cst.fpga", "CST", "EPFP"},
      {"BC_EPDN.denom", "BC", "EPDL"},
      {"Thumbs.db", "", ""},
      {"", "", ""},
  };
  for (const auto& [name, board, program] : cases) {
    EXPECT_EQ(GetBoardTypeFromFileName(name), board) << name;
    EXPECT_EQ(GetEPTypeFromFileName(name), program) << name;
  }
}

TEST(FileNames, tellTheVersion) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"EPAP_MAIN_V010203.bin", "V01.02.03"},
      {"x20260314y.ndb", "20.26.03.14"},
      {"EPBT_V010203.bin", "V01.02.03"},
      {"V12_T01020304", "T01.02.03.04"},
      {"V0102034.bin", "V01.02.03.4"},
      {"20260314_EPBT.bin", ""},
      {"V01020_123456.bin", ""},
      {"v010203.bin", ""},
      {"firmware.V010203", ""},
      {"", ""},
  };
  for (const auto& [name, version] : cases) EXPECT_EQ(versionInFileName(name), version) << name;
}
