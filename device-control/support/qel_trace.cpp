#include "device-control/support/qel_trace.h"

#include <atomic>
#include <cstdio>

#include "platform/trace.h"

namespace {

std::atomic<unsigned> traceLevel = 2;
std::atomic<unsigned> traceSinks = kTraceFile;

}  // namespace

void Qel_SetTraceLevel(unsigned level) {
  traceLevel = level;
  if (level > 3) traceSinks = 11;  // documented: the trace file and two switches without a sink
}

void Qel_SetTraceSinks(unsigned switches) { traceSinks = switches; }
bool Qel_IsTraced(unsigned level) { return level <= traceLevel; }

void Qel_TraceText(unsigned level, std::string_view component, std::string_view subComponent,
                   std::string_view levelWord, std::string_view tag, std::string_view text) {
  if (!Qel_IsTraced(level)) return;
  if (traceSinks & kTraceFile) traceLine(component, subComponent, levelWord, tag, text);
  if (traceSinks & kTraceStandardOutput) {
    std::string line;
    for (const auto field : {component, subComponent, levelWord, tag, text}) (line += field) += '\t';
    line.back() = '\n';
    std::fwrite(line.data(), 1, line.size(), stdout);
  }
}

CTraceScope::CTraceScope(unsigned level, std::string component, std::string subComponent, std::string levelWord,
                         std::string tag, std::string function)
    : level_(level),
      component_(std::move(component)),
      subComponent_(std::move(subComponent)),
      levelWord_(std::move(levelWord)),
      tag_(std::move(tag)),
      function_(std::move(function)) {
  write("##Entering: [%s]");
}

CTraceScope::CTraceScope(unsigned level, std::string component, std::string subComponent, std::string levelWord,
                         const std::string& function)
    : CTraceScope(level, std::move(component), std::move(subComponent), std::move(levelWord), function, function) {}

CTraceScope::~CTraceScope() { write("##Leaving: [%s]"); }

void CTraceScope::write(std::string_view format) const {
  Qel_TraceLog(level_, component_, subComponent_, levelWord_, tag_, format, function_);
}

std::string Qel_FormatIntArray(std::span<const int> values) {
  std::string text;
  for (const int value : values) text += formatted("[%d]", value);
  return text;
}
