// The trace of this library. A line has the logical device name as its component ("DevCoMM" when it belongs to no
// device) and class and operation as its tag ("CQelUsb6::SendBulkData").
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"
#include "platform/text.h"

void DevCommSetTraceLevel(unsigned level);

// One writer of lines: its level word, and the trace level from which on it writes.
struct CommTraceWriter {
  std::string_view levelWord;
  unsigned threshold;

  bool isOn() const;
  void write(std::string_view component, std::string_view tag, std::string_view text) const;

  template <class... Arguments>
  void operator()(std::string_view component, std::string_view tag, std::string_view format,
                  const Arguments&... arguments) const {
    if (isOn()) write(component, tag, formatted(format, arguments...));
  }
};

inline constexpr CommTraceWriter DevCommTraceError{"ERROR", 0};
inline constexpr CommTraceWriter DevCommTraceAlways{"NORMAL", 0};
inline constexpr CommTraceWriter DevCommTraceWarning{"WARNING", 1};
inline constexpr CommTraceWriter DevCommTraceNormal{"NORMAL", 2};
inline constexpr CommTraceWriter DevCommTraceData{"DATA", 2};
inline constexpr CommTraceWriter DevCommTraceInfo{"INFORMATION", 3};
inline constexpr CommTraceWriter DevCommTraceDetail{"DETAIL", 4};

// The lines of one device.
class DeviceTrace {
 public:
  DeviceTrace(std::string_view device, std::string_view className) : device_(device), prefix_(className) {
    prefix_ += "::";
  }

  template <class... Arguments>
  void operator()(const CommTraceWriter& writer, std::string_view operation, std::string_view format,
                  const Arguments&... arguments) const {
    if (writer.isOn()) writer.write(device_, prefix_ + std::string(operation), formatted(format, arguments...));
  }

  // Failures that are tried again and recoveries can be counted in the trace by their frame of words.
  template <class... Arguments>
  void retried(std::string_view operation, std::string_view format, const Arguments&... arguments) const {
    const std::string text = formatted(format, arguments...);
    (*this)(DevCommTraceError, operation, "##iCheckLog Start CommError Retry. %s iCheckLog End##", text);
    (*this)(DevCommTraceError, operation, "%s", text);
  }
  template <class... Arguments>
  void recovered(std::string_view operation, std::string_view format, const Arguments&... arguments) const {
    const std::string text = formatted(format, arguments...);
    (*this)(DevCommTraceAlways, operation, "##iCheckLog Start CommError Recovery. %siCheckLog End##", text);
  }

  // Bytes in hex rows; `more` follows on them.
  void data(std::string_view operation, std::string_view caption, std::span<const Byte> bytes,
            std::span<const Byte> more = {}) const;

 private:
  const std::string device_;
  std::string prefix_;
};
