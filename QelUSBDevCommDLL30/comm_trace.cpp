#include "QelUSBDevCommDLL30/comm_trace.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "platform/trace.h"

namespace {

constexpr std::size_t kDumpCapacity = 2048;
std::atomic<unsigned> traceLevel = 0;

}  // namespace

void DevCommSetTraceLevel(unsigned level) { traceLevel = level; }

bool CommTraceWriter::isOn() const { return traceLevel >= threshold; }

void CommTraceWriter::write(std::string_view component, std::string_view tag, std::string_view text) const {
  if (isOn()) traceLine(component, "SP", levelWord, tag, text);
}

void DeviceTrace::data(std::string_view operation, std::string_view caption, std::span<const Byte> bytes,
                       std::span<const Byte> more) const {
  if (!DevCommTraceData.isOn()) return;
  const auto isShown = [](std::span<const Byte> part) { return part.first(std::min(part.size(), kDumpCapacity)); };
  std::vector<Byte> shown(isShown(bytes).begin(), isShown(bytes).end());
  shown.insert(shown.end(), isShown(more).begin(), isShown(more).end());
  (*this)(DevCommTraceData, operation, "%s [%d] %s", caption, bytes.size() + more.size(),
          hexRows(shown, kDumpCapacity));
}
