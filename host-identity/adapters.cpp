#include "host-identity/adapters.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <string>

#include "platform/files.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

constexpr int kEthernet = 1, kRandom = 1;  // "type" and "addr_assign_type"

int numberIn(const fs::path& file) { return leadingNumber(readFile(file).value_or("")); }

// "02:00:00:00:00:01"; zeros when it is no such address.
MacAddress addressIn(const fs::path& file) {
  auto text = readFile(file).value_or("");
  std::ranges::replace(text, ':', ' ');
  MacAddress address;
  const auto bytes = bytesFromHex(trimmed(text));
  if (bytes && bytes->size() == address.size()) std::ranges::copy(*bytes, address.begin());
  return address;
}

}  // namespace

fs::path sysfsRoot() {
  const char* root = std::getenv("QEL_SYSFS");
  return root && *root ? root : "/sys";
}

std::vector<MacAddress> adapterAddresses(const fs::path& sysfs) {
  std::multimap<std::pair<bool, int>, MacAddress> inOrder;
  std::error_code ignored;
  for (fs::directory_iterator entry(sysfs / "class/net", ignored), end; !ignored && entry != end;
       entry.increment(ignored)) {
    const fs::path& adapter = entry->path();
    const auto address = addressIn(adapter / "address");
    std::error_code none;
    if (numberIn(adapter / "type") == kEthernet && !fs::exists(adapter / "wireless", none) && address != MacAddress())
      inOrder.emplace(std::pair(numberIn(adapter / "addr_assign_type") == kRandom, numberIn(adapter / "ifindex")),
                      address);
  }
  std::vector<MacAddress> addresses;
  for (const auto& [place, address] : inOrder)
    if (addresses.size() < kMostAdapters) addresses.push_back(address);
  return addresses;
}
