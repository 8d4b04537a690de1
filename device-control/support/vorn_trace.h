// The trace of the device-control process: lines of component "Vorn". A tag is the caller's class and method,
// "CMarsk::Dispense"; formats are printf's.
//
// The setting dwTraceLevel is read once, by the first GetTraceViewer: 1 adds warnings, 2 normal lines and dumps,
// 3 information. Errors and the lines of TraceAlways are written at any level.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"
#include "platform/text.h"

struct TraceViewer {
  std::atomic<unsigned> level = 0;
};
TraceViewer& GetTraceViewer();

void traceVorn(std::string_view levelWord, std::string_view tag, std::string_view text);

template <class... Arguments>
void TraceAlways(std::string_view tag, std::string_view format, const Arguments&... arguments) {
  traceVorn("NORMAL", tag, formatted(format, arguments...));
}
template <class... Arguments>
void TraceError(std::string_view tag, std::string_view format, const Arguments&... arguments) {
  traceVorn("ERROR", tag, formatted(format, arguments...));
}
// A step that gives 0 or a code; "%d" in the format stands for the code. Without a failure there is no line.
inline int TraceFailure(std::string_view tag, std::string_view format, int result) {
  if (result != 0) TraceError(tag, format, result);
  return result;
}
template <class... Arguments>
void TraceWarning(std::string_view tag, std::string_view format, const Arguments&... arguments) {
  if (GetTraceViewer().level >= 1) traceVorn("WARNING", tag, formatted(format, arguments...));
}
template <class... Arguments>
void TraceNormal(std::string_view tag, std::string_view format, const Arguments&... arguments) {
  if (GetTraceViewer().level >= 2) traceVorn("NORMAL", tag, formatted(format, arguments...));
}
template <class... Arguments>
void TraceInformation(std::string_view tag, std::string_view format, const Arguments&... arguments) {
  if (GetTraceViewer().level >= 3) traceVorn("INFORMATION", tag, formatted(format, arguments...));
}

// Level 2: the message, the length and hex rows of at most 4096 characters.
void TraceDump(std::string_view tag, std::string_view message, std::span<const Byte> data);
inline std::string FormatHexDump(std::span<const Byte> data, std::size_t room) { return hexRows(data, room); }
std::string FormatHexString(std::span<const Byte> data, std::size_t room);  // "0A0B"

// Level 2: the message and "[1][2][3]", a line break after every 40th value.
void TraceULongArray(std::string_view tag, std::string_view message, std::span<const std::uint32_t> values);
void TraceUShortArray(std::string_view tag, std::string_view message, std::span<const std::uint16_t> values);
void TraceShortArray(std::string_view tag, std::string_view message, std::span<const std::int16_t> values);
// Level 2: "1/2/3,4/5/6,"; bytes behind the last whole triple are left out.
void TraceByteTriples(std::string_view tag, std::string_view message, std::span<const Byte> bytes);

// There is no outside trace library: its event texts are formed by the caller, its error records are a line here.
constexpr int IsSpComLoaded() { return 0; }
template <class... Arguments>
constexpr int GetEventDescription(const Arguments&...) {
  return 0;
}
int TraceErrorLog(std::string_view service, std::int32_t result, std::string_view code, std::string_view description);
