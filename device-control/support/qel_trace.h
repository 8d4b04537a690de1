// The trace of the support library's own lines, component "COMMON". Programs have front ends of their own beside it;
// QelVorn's is `vorn_trace.h`.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "platform/text.h"

enum TraceSinks : unsigned { kTraceFile = 1, kTraceStandardOutput = 16 };

// Lines above the level are dropped. At the start the level is 2 and the trace file the only sink.
void Qel_SetTraceLevel(unsigned level);
void Qel_SetTraceSinks(unsigned switches);

void Qel_TraceText(unsigned level, std::string_view component, std::string_view subComponent,
                   std::string_view levelWord, std::string_view tag, std::string_view text);
bool Qel_IsTraced(unsigned level);

template <class... Arguments>
void Qel_TraceLog(unsigned level, std::string_view component, std::string_view subComponent, std::string_view levelWord,
                  std::string_view tag, std::string_view format, const Arguments&... arguments) {
  if (Qel_IsTraced(level))
    Qel_TraceText(level, component, subComponent, levelWord, tag, formatted(format, arguments...));
}

// Writes "##Entering: [NAME]" now and "##Leaving: [NAME]" at the end of the scope.
class CTraceScope {
 public:
  CTraceScope(unsigned level, std::string component, std::string subComponent, std::string levelWord, std::string tag,
              std::string function);
  CTraceScope(unsigned level, std::string component, std::string subComponent, std::string levelWord,
              const std::string& function);
  ~CTraceScope();
  CTraceScope(const CTraceScope&) = delete;
  CTraceScope& operator=(const CTraceScope&) = delete;

 private:
  void write(std::string_view format) const;

  const unsigned level_;
  const std::string component_, subComponent_, levelWord_, tag_, function_;
};

std::string Qel_FormatIntArray(std::span<const int> values);  // "[1][2][3]"
