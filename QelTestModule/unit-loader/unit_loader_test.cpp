#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "QelTestModule/unit-loader/file_names.h"
#include "QelTestModule/unit-loader/model_list.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(FileNames, BoardAndKind) {
  struct Case {
    const char *name, *board, *kind;
  };
  for (const auto& [name, board, kind] :
       std::initializer_list<Case>{{"x.ndb", "MAIN", "EPDB"},
                                   {"EPAP_MAIN_V010203.bin", "MAIN", "EPAP"},
                                   {"Marsk_Gaddow_MAIN_EPAP_V010203.bin", "MAIN", "EPAP"},
                                   {"OBRIX_EP.bin", "", "EPAP"},
                                   {"MAIN_RBU_EPBT.bin", "RBU", "EPBT"},
                                   {"bc_usd.dat", "BC", "EPDB"},
                                   {"CSM_image.fpga", "CSM", "EPFP"},
                                   {"CST_EPDN.bin", "CST", "EPDL"},
                                   {"readme.txt", "", ""}}) {
    EXPECT_EQ(GetBoardTypeFromFileName(name), board) << name;
    EXPECT_EQ(GetEPTypeFromFileName(name), kind) << name;
  }
}

struct ModelList : testing::Test {
  TestRoot root;
  const std::string plain = "[MODEL]\r\nCOUNT=3\r\n1=Trilsa\r\n0=Marsk\r\n2=\r\n3=Pelvo\r\n";

  ModelList() {
    replaceFile(root / "keys/model-list.key", "a password\n", 0600);
    replaceFile(root / "UnitLoader.ini", plain);
  }
};

TEST_F(ModelList, ThereAndBack) {
  EXPECT_TRUE(EncryptModelFile());
  EXPECT_EQ(readFile(root / "UnitLoader.dat")->size(), plain.size());
  EXPECT_EQ(readFile(root / "UnitLoader.dat")->find("Marsk"), std::string::npos);
  std::filesystem::remove(root / "UnitLoader.ini");
  EXPECT_TRUE(DecryptModelFile());
  EXPECT_EQ(readFile(root / "UnitLoader.ini"), plain);
  EXPECT_EQ(std::filesystem::status(root / "UnitLoader.ini").permissions(), std::filesystem::perms(0600));
  EXPECT_THAT(LoadModelList(), ElementsAre("Marsk", "Trilsa"));
  EXPECT_FALSE(std::filesystem::exists(root / "UnitLoader.ini"));
  EXPECT_THAT(LoadModelList(), IsEmpty());
}

TEST_F(ModelList, AHugeCountEndsAtOnce) {
  replaceFile(root / "UnitLoader.ini", "[MODEL]\nCOUNT=2000000000\n7=Marsk\n-1=Pelvo\n");
  EXPECT_THAT(LoadModelList(), ElementsAre("Marsk"));
}

TEST_F(ModelList, AFailureLeavesWhatIsThere) {
  EXPECT_TRUE(EncryptModelFile());
  const auto before = readFile(root / "UnitLoader.dat");
  replaceFile(root / "UnitLoader.ini", plain + std::string(1000, ';'));
  if (fork() == 0) {  // a full disk
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{100, 100};
    ::setrlimit(RLIMIT_FSIZE, &limit);
    ::_exit(EncryptModelFile() ? 1 : 0);
  }
  int status = 1;
  ::wait(&status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(readFile(root / "UnitLoader.dat"), before);

  std::filesystem::remove(root / "keys/model-list.key");
  testing::internal::CaptureStderr();
  EXPECT_FALSE(DecryptModelFile());
  EXPECT_NE(testing::internal::GetCapturedStderr().find("keys/model-list.key: No such file"), std::string::npos);
  EXPECT_TRUE(std::filesystem::exists(root / "UnitLoader.ini"));
}

}  // namespace
