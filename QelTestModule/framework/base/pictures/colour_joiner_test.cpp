#include "QelTestModule/framework/base/pictures/colour_joiner.h"

#include <gtest/gtest.h>

#include <array>

#include "QelTestModule/framework/testing/joiner_stand_in.h"
#include "platform/testing/test_root.h"

namespace {

using Results = std::array<int, 3>;

Results join() {
  CInitDllCtrl joiner;
  return {joiner.Initialize(), joiner.MergeImage("/r", "/g", "/b", "/지폐"), joiner.Finalize()};
}

TEST(ColourJoiner, CallsTheEntriesThatAreThere) {
  EXPECT_EQ(join(), (Results{0, 0, 0}));
  for (const bool whole : {true, false}) {
    const TestRoot root;
    const JoinerStandIn joiner(whole ? "whole" : "without-close");
    EXPECT_EQ(join(), (Results{2, 3, whole}));
    EXPECT_EQ(joiner.calls(), std::string("init\njoin /r /g /b /지폐\n") + (whole ? "close\n" : ""));
  }
}

}  // namespace
