// Reading a generic answer into its record against copying its bytes: at most 25 times as long. A guard against
// accidents in the description of records.
#include <cstring>
#include <memory>

#include "QelTestModule/framework/recycler-protocols/kintra/kintra_data.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_data.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_data.h"
#include "platform/testing/ratio.h"

template <class Store>
bool measure(const char* what, int size) {
  const auto store = std::make_unique<Store>();
  const std::vector<Byte> frame(static_cast<std::size_t>(size));
  std::vector<Byte> copy(frame.size());
  int read = 1;
  const auto reading = [&] {
    CDeSerializer from(frame.data(), size);
    read &= store->Parse_Recv(&from, 'A', '1', 0);
  };
  const auto copying = [&] {
    std::memcpy(copy.data(), frame.data(), frame.size());
    asm volatile("" : : "r"(copy.data()) : "memory");
  };
  return ratioHolds(what, 25, 30, 1000, reading, copying) && read;
}

int main() {
  const bool sorvel = measure<CQelSorvel_Data>("answer of a Sorvel", 28'271);
  const bool kintra = measure<CQelKintra_Data>("answer of a Kintra", 28'265);
  return measure<CQelMarsk_Data>("answer of a Marsk", 34'501) && sorvel && kintra ? 0 : 1;
}
