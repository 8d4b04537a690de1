#include "device-control/support/vorn_trace.h"

#include <algorithm>

#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/trace.h"

namespace {

constexpr std::size_t kDumpRoom = 4096;

template <class Number>
void traceNumbers(std::string_view tag, std::string_view message, std::span<const Number> values) {
  constexpr std::size_t kInLine = 40;
  if (GetTraceViewer().level < 2) return;
  std::string text;
  for (std::size_t i = 0; i < values.size(); ++i)
    text += formatted(i % kInLine == kInLine - 1 ? "[%d]\r\n" : "[%d]", values[i]);
  TraceNormal(tag, "%s %s", message, text);
}

}  // namespace

TraceViewer& GetTraceViewer() {
  static TraceViewer& viewer = *[] {  // never destroyed: static objects trace in their destructors
    int level = 0;
    Qel_GetRegIntValueEx(keys::kCommon, "dwTraceLevel", level);
    auto* created = new TraceViewer;
    created->level = static_cast<unsigned>(level);
    return created;
  }();
  return viewer;
}

void traceVorn(std::string_view levelWord, std::string_view tag, std::string_view text) {
  traceLine("Vorn", "SP", levelWord, tag, text);
}

void TraceDump(std::string_view tag, std::string_view message, std::span<const Byte> data) {
  if (GetTraceViewer().level >= 2)
    traceVorn("INFORMATION", tag, formatted("%s [%d]\r\n%s", message, data.size(), hexRows(data, kDumpRoom)));
}

std::string FormatHexString(std::span<const Byte> data, std::size_t room) {
  return upperCase(hexText(data.first(std::min(data.size(), room == 0 ? 0 : (room - 1) / 2))));
}

void TraceULongArray(std::string_view tag, std::string_view message, std::span<const std::uint32_t> values) {
  traceNumbers(tag, message, values);
}
void TraceUShortArray(std::string_view tag, std::string_view message, std::span<const std::uint16_t> values) {
  traceNumbers(tag, message, values);
}
void TraceShortArray(std::string_view tag, std::string_view message, std::span<const std::int16_t> values) {
  traceNumbers(tag, message, values.first(std::min<std::size_t>(values.size(), 4096)));
}

void TraceByteTriples(std::string_view tag, std::string_view message, std::span<const Byte> bytes) {
  if (GetTraceViewer().level < 2) return;
  std::string text;
  for (; bytes.size() >= 3; bytes = bytes.subspan(3)) text += formatted("%d/%d/%d,", bytes[0], bytes[1], bytes[2]);
  TraceNormal(tag, "%s %s", message, text);
}

int TraceErrorLog(std::string_view service, std::int32_t result, std::string_view code, std::string_view description) {
  TraceError("TraceErrorLog", "%s result[%d] code[%s] %s", service, result, code, description);
  return 1;
}
