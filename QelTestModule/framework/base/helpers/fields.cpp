#include "QelTestModule/framework/base/helpers/fields.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "platform/text.h"

std::string GetFirstParam(std::string& text, char separator) {
  const auto end = text.find(separator);
  if (end == text.npos) return text;
  std::string first = text.substr(0, end);
  text = trimmed(std::string_view(text).substr(end + 1));
  return first;
}

std::string GetSpecificParam(const std::string& text, int number) {
  std::string rest = text, field;
  for (; number > 0; --number) field = GetFirstParam(rest, ',');
  return field;
}

std::uint32_t hexNumber(std::string_view text) {
  std::uint32_t number = 0;
  if (text.starts_with("0x")) std::from_chars(text.data() + 2, text.data() + text.size(), number, 16);
  return number;
}

int Fields::number() { return leadingNumber(text()); }

StringTokenizer::StringTokenizer(const std::string& text, const std::string& delimiter, bool isSet) {
  std::string rest = text;
  if (isSet)
    for (char& c : rest)
      if (delimiter.find(c) != delimiter.npos) c = delimiter.front();
  for (auto& token : split(rest, isSet ? delimiter.substr(0, 1) : delimiter)) tokens_.push_back(std::move(token));
}

bool StringTokenizer::HasToken(std::string_view text) const {
  return std::ranges::any_of(tokens_, [&](const std::string& token) { return sameText(token, text); });
}

std::string StringTokenizer::NextToken() {
  if (tokens_.empty()) return "";
  std::string token = std::move(tokens_.front());
  tokens_.pop_front();
  return token;
}
