#include "QelTestModule/unit-loader/model_list.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "QelTestModule/engine/unit_table.h"
#include "QelTestModule/unit-loader/arguments.h"
#include "installation/testing/installed_root.h"
#include "platform/bytes.h"
#include "platform/files.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace fs = std::filesystem;

namespace {

constexpr char kPlain[] = "[MODEL]\r\nCOUNT=1\r\n0=Marsk\r\n";

class ModelList : public testing::Test {
 protected:
  ModelList() { fs::remove(root / "UnitLoader.dat"); }

  void writePlain(std::string_view text) { ASSERT_FALSE(replaceFile(root / "UnitLoader.ini", text)); }
  bool has(const char* name) const { return fs::exists(root / name); }

  const InstalledRoot root;
};

}  // namespace

TEST_F(ModelList, isEncipheredAsOtherSitesReadIt) {
  writePlain(kPlain);
  ASSERT_TRUE(EncryptModelFile());
  EXPECT_EQ(hexText(bytesOf(*readFile(root / "UnitLoader.dat"))),
            "3252ce4f72c292ba8e9d8a8d1bb4c7dc0641e65e864f39697075e0");
  EXPECT_TRUE(has("UnitLoader.ini"));

  writePlain("what another one left");
  ASSERT_TRUE(DecryptModelFile());
  EXPECT_EQ(readFile(root / "UnitLoader.ini"), kPlain);
  EXPECT_THAT(LoadModelList(), ElementsAre("Marsk"));
  EXPECT_FALSE(has("UnitLoader.ini"));
  EXPECT_TRUE(has("UnitLoader.dat"));
}

TEST_F(ModelList, givesTheNamesBelowItsCount) {
  const struct {
    const char* text;
    std::vector<std::string> names;
  } cases[] = {
      {"[MODEL]\nCOUNT=2000000000\n10=Trilsa\n2=Marsk\n1=\n-1=Sorvel\n02=Kintra\n", {"Marsk", "Trilsa"}},
      {"[MODEL]\nCOUNT=1\n0=Marsk\n1=Trilsa\n", {"Marsk"}},
      {"[MODEL]\nCOUNT=-1\n0=Marsk\n", {}},
      {"[MODEL]\nCOUNT=many\n0=Marsk\n", {}},
      {"[MODEL]\n0=Marsk\n", {}},
  };
  for (const auto& [text, names] : cases) {
    writePlain(text);
    EXPECT_EQ(LoadModelList(), names) << text;
  }
  EXPECT_THAT(LoadModelList(), IsEmpty()) << "there is no file any more";
}

TEST_F(ModelList, staysWhenTheNewOneCantBeWritten) {
  writePlain(kPlain);
  ASSERT_TRUE(EncryptModelFile());
  writePlain(std::string(5000, ';'));
  std::signal(SIGXFSZ, SIG_IGN);
  const rlimit full{1000, RLIM_INFINITY}, free{RLIM_INFINITY, RLIM_INFINITY};
  ::setrlimit(RLIMIT_FSIZE, &full);
  const bool written = EncryptModelFile();
  ::setrlimit(RLIMIT_FSIZE, &free);
  EXPECT_FALSE(written);
  ASSERT_TRUE(DecryptModelFile());
  EXPECT_THAT(LoadModelList(), ElementsAre("Marsk"));
}

TEST_F(ModelList, isNeitherWrittenNorReadWithoutItsKey) {
  writePlain(kPlain);
  fs::remove(root / "keys/model-list.key");
  std::string why;
  EXPECT_FALSE(EncryptModelFile(&why));
  EXPECT_THAT(why, testing::HasSubstr("keys/model-list.key"));
  EXPECT_FALSE(has("UnitLoader.dat"));
}

TEST(ModelListOfANewRoot, namesEveryUnitThatIsServed) {
  const InstalledRoot root;
  std::vector<std::string> served;
  for (const UnitRow& unit : unitRows())
    if (IsSupportedUnit(unit.word)) served.emplace_back(unit.word);
  ASSERT_TRUE(DecryptModelFile());
  EXPECT_THAT(LoadModelList(), testing::UnorderedElementsAreArray(served));
}
