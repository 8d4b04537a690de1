// QelVorn: the device-control process of a banknote recycler.
#include "device-control/front/run_service.h"
#include "device-control/recycler/marsk.h"

int main(int count, char** arguments) {
  std::string commandLine;
  for (int i = 1; i < count; ++i) (commandLine += i > 1 ? " " : "") += arguments[i];
  return runService(commandLine, [](Host& host) { return std::make_unique<CMarsk>(host.options, host.extraValues); });
}
