#include "QelTestModule/framework/base/pictures/image_checker.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <array>

#include "platform/testing/program.h"

// For the stand-in, each record is a text into which it writes what it was given.
struct BCIMAGECHECKER_STATEREF {
  char text[64] = "";
};
struct BCIMAGECHECKER_STATRESULT {
  char text[64] = "";
};

namespace {

TEST(ImageChecker, ForwardsItsCallsWhereTheLibraryIsThere) {
  BCIMAGECHECKER_STATEREF reference;
  BCIMAGECHECKER_STATRESULT result;
  const auto check = [&](CBCImageChecker& checker) {
    return std::array{checker.Initialize(7, &reference, "/기준"), checker.Process("/note.gbc", &result),
                      checker.Decision(&result)};
  };
  CBCImageChecker without;
  EXPECT_EQ(check(without), (std::array{0, 0, 0}));

  // A library that is loaded already is found by its name, wherever it lies.
  void* standIn = ::dlopen((Program::folder() / "../stand-ins/image-checker/libTarkwin.so").c_str(), RTLD_NOW);
  ASSERT_TRUE(standIn) << ::dlerror();
  CBCImageChecker with;
  ::dlclose(standIn);
  EXPECT_EQ(check(with), (std::array{2, 3, 1}));
  EXPECT_STREQ(reference.text, "7 /기준");
  EXPECT_STREQ(result.text, "/note.gbc decided");
}

}  // namespace
