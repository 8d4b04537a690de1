#include <gtest/gtest.h>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/recycler-protocols/jespar/jespar_data.h"
#include "QelTestModule/framework/recycler-protocols/testing/answers.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/testing/test_root.h"

namespace {

struct Jespar : testing::Test {
  Jespar() { CTmDataModel::ReleaseInstance(); }
  ~Jespar() override { CTmDataModel::ReleaseInstance(); }

  // The first bytes of the results after this answer to a deposit check; "!" when it was refused.
  std::string check(Byte kind, Byte mark, std::size_t size = 26'000) {
    std::string found = taken(store, '5', 0, frameOf(size, {{36, kind}, {37, mark}, {48, mark}})) < 0 ? "!" : "";
    for (const auto& result : record.results) found += static_cast<char>(result[0]);
    return found;
  }

  const TestRoot root;
  CQelJespar_Data store;
  const Jespar_RECV_DEPOSIT_CHECK& record = store.get<Jespar_RECV_DEPOSIT_CHECK>();
};

TEST_F(Jespar, TheAnswersOfADepositCheckGatherUntilTheFinalOne) {
  EXPECT_EQ(check('C', 'a'), "a");
  EXPECT_EQ(check('X', 'x'), "a");
  EXPECT_EQ(check('C', 'x', 500), "!a");
  EXPECT_EQ(check('C', 'b'), "ab");
  EXPECT_EQ(check('E', 'e'), "ab");
  EXPECT_EQ(record.outcome.summary[0], 'e');
  EXPECT_EQ(store.GetBulkRecvDataCommon('A', '5', 0)->operation[0], 'e');
  EXPECT_EQ(check('C', 'c'), "c");
  EXPECT_EQ(record.outcome.summary[0], 0);

  std::string lines;
  for (const char* kind : {"43", "58", "43", "45", "43"})
    lines += std::string("***  입금 체크 DeSerialize : pRecvData 0x") + kind + "\r\n";
  EXPECT_EQ(toolkitLog(), lines) << "none for the cut one";
}

TEST_F(Jespar, AForgottenAnswerTakesNoEarlierOnesWithIt) {
  check('C', 'a');
  check(0, 'x');
  store.forgetAnswer('A', '5', 0);
  EXPECT_EQ(check('C', 'b'), "ab");
  check('E', 'e');
  store.forgetAnswer('A', '5', 0);
  EXPECT_TRUE(record.results.empty());
}

TEST_F(Jespar, ANewDepositBeginsANewCheckEvenWhenItsAnswerFails) {
  for (const Byte code : {'1', '2', '3', '9', 'I', '0'}) {
    check('E', 'e');
    check('C', 'a');
    EXPECT_EQ(taken(store, code, 0, frameOf(24)), -1);
    EXPECT_EQ(check('C', 'b'), code == '0' ? "ab" : "b") << code;
  }
}

TEST_F(Jespar, ALogTakesNoMemoryForWhatDidNotCome) {
  EXPECT_EQ(taken(store, 'L', 0, frameOf(100, {{4, 0xFF}, {5, 0xFF}, {6, 0xFF}})), -1);
  EXPECT_LE(store.get<Jespar_RECV_LOG_READ>().log.capacity(), 100u);
}

TEST_F(Jespar, AStopRequestIsNotReadBack) {
  const std::vector<Byte> saved(8, 1);
  CDeSerializer from(saved.data(), 8);
  EXPECT_EQ(store.Parse_Send(&from, 'S', 0, 0), 1);
  EXPECT_EQ(from.GetDeSerializedBytes(), 0);
}

}  // namespace
