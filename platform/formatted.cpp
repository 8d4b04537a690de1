// A file of its own: programs that format nothing, and start often, do without the formatting library.
#include "platform/text.h"

std::string formattedWith(std::string_view format, fmt::printf_args arguments) noexcept {
  try {
    return fmt::vsprintf(format, arguments);
  } catch (...) {
    return std::string(format);
  }
}
