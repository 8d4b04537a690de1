// What is said of each recycler in the same words: the sizes of its frames, and where its blocks lie.
#include <gtest/gtest.h>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/recycler-protocols/jespar/jespar_data.h"
#include "QelTestModule/framework/recycler-protocols/kintra/kintra_data.h"
#include "QelTestModule/framework/recycler-protocols/lumeth/lumeth_data.h"
#include "QelTestModule/framework/recycler-protocols/pelvo/pelvo_data.h"
#include "QelTestModule/framework/recycler-protocols/quillo/quillo_data.h"
#include "QelTestModule/framework/recycler-protocols/tazel/tazel_data.h"
#include "QelTestModule/framework/recycler-protocols/testing/answers.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/testing/test_root.h"

namespace {

template <class Store>
std::unique_ptr<CommandStore> make() {
  return std::make_unique<Store>();
}

struct Model {
  const char* name;
  std::unique_ptr<CommandStore> (*make)();
  std::string_view codes;
  int commands, answers;      // bytes of all of them, with empty lists
  std::string_view controls;  // classes whose request is written
  std::size_t statusPlace = 8, absent = 0;
};
void PrintTo(const Model& model, std::ostream* to) { *to << model.name; }

constexpr Model kModels[] = {
    {"Kintra", make<CQelKintra_Data>, "012345679ABDEFGHIJKLMNPQRTUVWXYZdjt", 4682, 778'291, "BPS"},
    {"Lumeth", make<CQelLumeth_Data>, "01234679ABDEFGHIJKLMNPRTUVWXYZdjt", 4263, 719'805, "BPS\x60"},
    {"Quillo", make<CQelQuillo_Data>, "012346789ABDEFGHIJLMNPRTUVWZdj\xC1\xC2", 3687, 291'021, "BPS"},
    {"Pelvo", make<CQelPelvo_Data>, "0123456789ABDEFGHIJKLMNPQRTUVWXYZd", 3138, 386'731, ""},
    {"Jespar", make<CQelJespar_Data>, "0123456789ABDEFGHIJKLMNPRTUVWXYZdj", 3511, 637'997, "S"},
    {"Tazel", make<CQelTazel_Data>, "0123456789ABCDEFGHIJKNORSTUVWYZd", 1344, 47'536, "", 14, 7},
    {"TazelInFull",
     [] {
       auto store = make<CQelTazel_Data>();
       store->setLayout(kTazelFull);
       return store;
     },
     "0123456789ABCDEFGHIJKNORSTUVWYZd", 1596, 57'053, "", 14, 7},
};

struct Recyclers : testing::TestWithParam<Model> {
  ~Recyclers() override { CTmDataModel::ReleaseInstance(); }

  const TestRoot root;  // a Jespar writes to the toolkit log
  const Model& model = GetParam();
  const std::unique_ptr<CommandStore> store = model.make();
};

TEST_P(Recyclers, SizesOfAllFrames) {
  const auto commands = commandSizes(*store, {{model.codes}});
  EXPECT_EQ(commands.total, model.commands) << commands.each;
  const auto answers = answerSizes(*store, {{model.codes}, {"J", 2}, {"J", 3}, {"J", 4}});
  EXPECT_EQ(answers.total, model.answers) << answers.each;
  for (const char group : std::string_view("BPSQ\x60")) {
    CCountingSerializer counter;
    EXPECT_TRUE(store->Parse_Send(&counter, static_cast<Byte>(group), 0, 0));
    EXPECT_EQ(counter.GetSerializedBytes(), model.controls.find(group) != model.controls.npos ? 8 : 0) << group;
  }
}

TEST_P(Recyclers, CommandsComeBackAndAnyFrameIsHarmless) {
  expectCommandsComeBack(*store);
  expectAnyFrame(*store, model.statusPlace, {0, 1, 20, 36, 511, 3800, 50'000}, model.absent);
}

INSTANTIATE_TEST_SUITE_P(All, Recyclers, testing::ValuesIn(kModels), testing::PrintToStringParamName());

// The first byte of a block, after an answer that has a mark at this place and zeros elsewhere.
template <class Store>
void expectBlocksAt(bool sensors, std::initializer_list<std::pair<Byte, std::size_t>> places) {
  Store store;
  for (const auto& [code, place] : places) {
    ASSERT_GT(taken(store, code, 0, frameOf(40'000, {{place, 0xA5}})), 0);
    const void* block =
        sensors ? static_cast<void*>(store.GetSensorData('A', code, 0)) : store.GetBulkRecvDataCommon('A', code, 0);
    ASSERT_NE(block, nullptr) << code;
    EXPECT_EQ(*static_cast<const Byte*>(block), 0xA5) << code << " at " << place;
  }
}

TEST(RecyclerBlocks, LieWhereClientsLookForThem) {
  expectBlocksAt<CQelKintra_Data>(false, {{'2', 46}, {'7', 60}, {'I', 420}, {'9', 436}});
  expectBlocksAt<CQelLumeth_Data>(false, {{'2', 46}, {'Y', 60}});
  expectBlocksAt<CQelQuillo_Data>(false, {{'2', 50}, {'I', 420}, {'9', 436}});
  expectBlocksAt<CQelJespar_Data>(false, {{'2', 38}, {'Y', 52}, {'I', 548}, {'9', 564}});
  expectBlocksAt<CQelPelvo_Data>(true, {{'0', 326}, {'2', 334}, {'7', 350}, {'9', 854}, {'V', 9276}});
  expectBlocksAt<CQelJespar_Data>(true, {{'V', 18'670}});
}

// The codes, of those given, after which the store's copies begin with the byte that the answer had at `place`.
template <class Store>
std::string kept(std::string_view codes, std::size_t place) {
  std::string found;
  for (const char code : codes) {
    Store store;
    taken(store, static_cast<Byte>(code), 0, frameOf(40'000, {{8, 'O'}, {place, 0xA5}}));
    const auto isMarked = [](const auto& block) { return *reinterpret_cast<const Byte*>(&block) == 0xA5; };
    bool keeps = false;
    if constexpr (requires { store.commonResponse(); }) keeps = isMarked(store.commonResponse());
    if constexpr (requires { store.initialSettings(); }) keeps = keeps || isMarked(store.initialSettings());
    if (keeps) found += code;
  }
  return found;
}

TEST(RecyclerBlocks, AreKeptOfSomeAnswers) {
  EXPECT_EQ(kept<CQelKintra_Data>("0KtRW", 36) + kept<CQelKintra_Data>("R", 52), "0WR");
  EXPECT_EQ(kept<CQelLumeth_Data>("0KtRW", 36) + kept<CQelLumeth_Data>("R", 52), "0WR");
  EXPECT_EQ(kept<CQelQuillo_Data>("0ENRW", 36), "0E");
  EXPECT_EQ(kept<CQelPelvo_Data>("0KVRW", 36), "0KRW");
  EXPECT_EQ(kept<CQelJespar_Data>("0KRW", 36) + kept<CQelJespar_Data>("R", 52), "WR");
}

}  // namespace
