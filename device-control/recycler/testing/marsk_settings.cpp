#include "device-control/recycler/testing/marsk_settings.h"

#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/text.h"

void writeMarskSettings(int codes) {
  constexpr int kValues[] = {100, 50, 20, 10, 5};
  using namespace keys;
  Qel_SetRegIntValue(kSysConfig, "dwOutterShutter", 0);
  Qel_SetRegIntValue(kSysConfig, "dwBillChecker", 0);
  Qel_SetRegIntValue(kCount, "dwDisableClearAllCount", 1);
  if (codes == 128) Qel_SetRegIntValue(kCommon, "dwCreateCSTFromEP", 0);
  for (int i = 0; i < 5; ++i) {
    const auto cassette = formatted("%s\\Cassette%c", kCassette, static_cast<char>('A' + i));
    Qel_SetRegIntValue(cassette, "fwType", 3);
    Qel_SetRegIntValue(cassette, "ulValues", kValues[i]);
  }
  // The note sets of the switches 1 to 5, the lowest one first.
  for (int set = 1; set <= 5; ++set)
    Qel_SetRegStringValue(std::string(keys::kCassette) + "\\DIPSWITCH\\USD",
                          formatted("%d%d%d0", set & 1, set >> 1 & 1, set >> 2 & 1), formatted("1/%d/1", set));
}
