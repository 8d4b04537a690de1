// A script may call UnitLoader for each unit that a site might have. A call for one that isn't listed may cost at most
// twice as much as a program that does nothing.
#include "QelTestModule/unit-loader/testing/installation.h"
#include "platform/testing/ratio.h"

int main() {
  const Installation site;
  bool good = true;
  const auto call = [&](const std::filesystem::path& program, int code) {
    return [&good, program, code] { good &= Program(program, {"-U:Sorvel", "-C:V", "-S:BC"}).exitCode() == code; };
  };
  good &= ratioHolds("UnitLoader for a unit that isn't listed, /bin/true", 2, 500, 1,
                     call(Program::folder() / "UnitLoader", 2), call("/bin/true", 0));
  return good ? 0 : 1;
}
