#include "platform/text.h"

#include <iconv.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <limits>

namespace {

constexpr std::string_view kWhite = " \t\r\n\v\f";

char upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }
char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

template <class Change>
std::string changed(std::string_view text, Change change) {
  std::string result(text);
  std::ranges::transform(result, result.begin(), change);
  return result;
}

}  // namespace

std::string printable(std::string_view text) {
  std::string result(text.substr(0, text.find('\0')));
  for (char& c : result)
    if (c < 0x20 || c > 0x7E) c = '?';
  return result;
}

std::string printable(std::span<const std::uint8_t> bytes) {
  return printable(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
}

bool isUtf8(std::string_view text) {
  for (std::size_t at = 0; at < text.size();) {
    const auto lead = static_cast<unsigned char>(text[at]);
    if (lead < 0x80) {
      ++at;
      continue;
    }
    const std::size_t size = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    if (lead < 0xC2 || lead > 0xF4 || size > text.size() - at) return false;
    char32_t point = lead & (0x7F >> size);
    for (std::size_t i = 1; i < size; ++i) {
      if ((text[at + i] & 0xC0) != 0x80) return false;
      point = point << 6 | (text[at + i] & 0x3F);
    }
    constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    if (point < kSmallest[size] || point > 0x10FFFF || (point >= 0xD800 && point < 0xE000)) return false;
    at += size;
  }
  return true;
}

std::string converted(std::string_view text, const char* from, const std::string& to) {
  const iconv_t way = ::iconv_open((to + "//TRANSLIT").c_str(), from);
  if (way == reinterpret_cast<iconv_t>(-1)) return std::string(text);
  std::string result;
  char buffer[4096];
  char* input = const_cast<char*>(text.data());  // iconv only reads it
  std::size_t left = text.size();
  while (left > 0) {
    char* output = buffer;
    std::size_t room = sizeof buffer;
    const bool good = ::iconv(way, &input, &left, &output, &room) != static_cast<std::size_t>(-1);
    const int why = errno;
    result.append(buffer, output);
    if (good || why == E2BIG) continue;
    result += '?';
    if (left > 0) ++input, --left;  // some it takes before it says that it can't convert them
  }
  ::iconv_close(way);
  return result;
}

std::string textOfOldFile(std::string_view content, std::string_view nameWithoutExtension) {
  if (content.starts_with("\xFF\xFE")) return converted(content.substr(2), "UTF-16LE", "UTF-8");
  if (isUtf8(content)) return std::string(content);
  const char* encoding = content.starts_with("\xEF\xBB\xBF")      ? "UTF-8"  // with damaged characters
                         : nameWithoutExtension.ends_with("_Chn") ? "CP936"
                         : nameWithoutExtension.ends_with("_Rus") ? "CP1251"
                                                                  : "CP949";
  return converted(content, encoding, "UTF-8");
}

std::string_view trimmed(std::string_view text) {
  const auto first = text.find_first_not_of(kWhite);
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(kWhite) - first + 1);
}

std::string upperCase(std::string_view text) { return changed(text, upper); }
std::string lowerCase(std::string_view text) { return changed(text, lower); }

bool sameText(std::string_view left, std::string_view right) {
  return std::ranges::equal(left, right, {}, lower, lower);
}

std::vector<std::string> split(std::string_view text, std::string_view delimiter) {
  if (text.empty()) return {""};
  std::vector<std::string> fields;
  for (std::size_t begin = 0, end = 0; end != text.npos; begin = end + delimiter.size()) {
    end = delimiter.empty() ? text.npos : text.find(delimiter, begin);
    const auto field = text.substr(begin, end == text.npos ? end : end - begin);
    fields.emplace_back(field.empty() ? "null" : field);
  }
  return fields;
}

std::optional<std::uint32_t> numberFrom(std::string_view text) {
  text = trimmed(text);
  const bool negative = text.starts_with('-');
  if (negative) text.remove_prefix(1);
  const bool hex = text.starts_with("0x") || text.starts_with("0X");
  if (hex) text.remove_prefix(2);
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, hex ? 16 : 10);
  if (text.empty() || error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  if (negative && number > 0x80000000u) return std::nullopt;
  return negative ? 0u - number : number;
}

int leadingNumber(std::string_view text) {
  text = trimmed(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error == std::errc::result_out_of_range)
    return text.starts_with('-') ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max();
  return number;
}

double leadingReal(std::string_view text) {
  text = trimmed(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}
