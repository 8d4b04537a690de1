// Another process in tests: "dev-comm-peer NAME EXPORT COUNT" sends so many commands to a device, through the built
// library. Ends with 1 as soon as one of them fails.
#include <cstdlib>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "platform/dynamic_library.h"

int main(int, char** arguments) {
  const char* name = arguments[1];
  DynamicLibrary library("QelUSBDevCommDLL30");
  const auto connect = library.symbol<decltype(ConnectDevice)>("ConnectDevice");
  const auto execute = library.symbol<decltype(ExecuteCommand)>(arguments[2]);
  if (!connect || !execute || connect(name, nullptr) != kDevDone) return 1;
  const DEV_CMD command{.bulkMi = 'V', .timeout = 5'000};
  for (int left = std::atoi(arguments[3]); left > 0; --left)
    if (DEV_RESP response; execute(name, &command, command.timeout, &response) != kDevDone || response.result != 0)
      return 1;
}
