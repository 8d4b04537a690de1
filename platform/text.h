// Texts: documented formats, device bytes made readable, and the comparisons and numbers of settings files.
// All texts are UTF-8.
#pragma once

#include <fmt/printf.h>

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

std::string formattedWith(std::string_view format, fmt::printf_args arguments) noexcept;

// Fields of records ("LittleEndian") go in as the numbers that they hold.
template <class Argument>
decltype(auto) printfArgument(const Argument& argument) {
  if constexpr (requires { typename Argument::Value; })
    return static_cast<typename Argument::Value>(argument);
  else
    return (argument);
}

// printf formats such as "%04d%02d%02d", as documented. Never throws: a format that doesn't fit its
// arguments comes back as it stands. Write %c and %s; %C and %S are unknown here.
template <class... Arguments>
std::string formatted(std::string_view format, const Arguments&... arguments) noexcept {
  return formattedWith(format, fmt::make_format_args<fmt::printf_context>(printfArgument(arguments)...));
}

// Device bytes as text: a zero byte ends it, others outside 0x20 to 0x7E become '?'.
std::string printable(std::span<const std::uint8_t> bytes);
std::string printable(std::string_view text);

bool isUtf8(std::string_view text);
// Between encodings as iconv names them: "UTF-8", "CP949". What has no counterpart becomes '?'.
std::string converted(std::string_view text, const char* from, const std::string& to);
// A text file that may be older than UTF-8. A mark decides, then whether it reads as UTF-8, then the language in its
// name: "_Chn" is code page 936, "_Rus" 1251, any other 949.
std::string textOfOldFile(std::string_view content, std::string_view nameWithoutExtension);

std::string_view trimmed(std::string_view text);  // without white space at both ends
std::string upperCase(std::string_view text);     // ASCII letters only, like all comparisons here
std::string lowerCase(std::string_view text);
bool sameText(std::string_view left, std::string_view right);  // without regard to case

// Fields between the delimiters; the delimiter is matched as a whole. An empty field is the text "null",
// and so is the one behind a delimiter at the end. An empty text has one empty field.
std::vector<std::string> split(std::string_view text, std::string_view delimiter);

// The whole text is one number: decimal, negative or 0x, read as 32 bits.
std::optional<std::uint32_t> numberFrom(std::string_view text);
// The number at the start of a text, "250ms" is 250; 0 when there is none.
int leadingNumber(std::string_view text);
double leadingReal(std::string_view text);
