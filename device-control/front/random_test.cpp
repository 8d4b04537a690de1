// Days of a terminal, one customer after the other, with all that can go wrong. After each of them it compares what he
// was credited, charged and handed with what went through the slot, and the counts with the device's.
//
// A failure names its site and seed. By hand, with as many days as one likes:
//
//   QEL_SEED=17 QEL_DAYS=200 QEL_CUSTOMERS=100 front-random-tests --gtest_filter='*EachCustomer/Defaults'
//
// In the first kind of days the application puts away what a crash or a forgotten pay-in has left, before the next
// customer comes. With QEL_CARELESS=1 it doesn't: then some lists of pay-ins still go wrong. In the second kind,
// '*InAnyOrder/*', it does whatever is possible.
#include <gtest/gtest.h>

#include "device-control/front/testing/any_order_day.h"
#include "device-control/support/keys.h"

namespace {

#if defined(__SANITIZE_THREAD__) || defined(__SANITIZE_ADDRESS__)
constexpr int kCustomers = 10;
#else
constexpr int kCustomers = 60;
#endif
constexpr int kCustomersInAnyOrder = 12;

int numberIn(const char* variable, int otherwise) {
  const char* text = std::getenv(variable);
  return text ? leadingNumber(text) : otherwise;
}

const Site kSites[] = {
    {.name = "Defaults"},
    {.name = "ServiceMovesTheShutter",
     .codes = 40,
     .settings = {{keys::kCommon, "dwShutterControl4CIM", 1},
                  {keys::kCommon, "dwP6Control", 3},
                  {keys::kShutter, "dwCloseShutter4ERRCount", 3}}},
    {.name = "RetractsAtOnce",
     .settings = {{keys::kCommon, "dwAutoRetract", 1}, {keys::kShutter, "dwShutterLockCheckInPresent", 1}}},
    {.name = "RetractsIntoTheSlot", .codes = 40, .settings = {{keys::kRetract, "dwRetractToCSM", 1}}},
    {.name = "RetractsIntoTheEscrow", .settings = {{keys::kRetract, "dwRetractToCSM", 2}}},
    {.name = "PaysInBundles",
     .settings = {{keys::kCommon, "dwEnableSubDispense", 1},
                  {keys::kCommon, "dwMaxDispenseCount", 3},
                  {keys::kCommon, "dwSubDispenseItemTakenTime", 20},
                  {keys::kCommon, "dwAutoRetract", 1},
                  {keys::kShutter, "dwShutterLockCheckInPresent", 1}}},
    {.name = "NamesNoNotes", .jamWordNamesNotes = false},
    {.name = "TwoShutters",
     .hasOuterShutter = true,
     .settings = {{keys::kCommon, "dwAutoRetract", 1}, {keys::kShutter, "dwShutterLockCheckInPresent", 1}}},
};

class Days : public testing::TestWithParam<Site> {
 protected:
  template <class Day>
  static void play(int customersOfEach) {
    const int first = numberIn("QEL_SEED", 1), days = numberIn("QEL_DAYS", 1),
              customers = numberIn("QEL_CUSTOMERS", customersOfEach);
    for (int seed = first; seed < first + days && !HasFailure(); ++seed) {
      SCOPED_TRACE(formatted("%s, QEL_SEED=%d", GetParam().name, seed));
      Day(GetParam(), static_cast<unsigned>(seed)).run(customers);
    }
  }
};

TEST_P(Days, TellTheTruthOfEachCustomer) { play<RandomDay>(kCustomers); }
TEST_P(Days, TellTheTruthInAnyOrder) { play<AnyOrderDay>(kCustomersInAnyOrder); }

INSTANTIATE_TEST_SUITE_P(Random, Days, testing::ValuesIn(kSites),
                         [](const auto& each) { return std::string(each.param.name); });

}  // namespace
