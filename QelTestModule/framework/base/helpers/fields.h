// Lines of fields, as settings and data files have them.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <utility>

// Takes the first field off the text and trims the rest. The last field stays: it comes again with each call.
std::string GetFirstParam(std::string& text, char separator);
// The nth field between commas, from 1 on; behind the last one the last.
std::string GetSpecificParam(const std::string& text, int number);

// "0x1F" as number; 0 for a text that doesn't begin with "0x", a small x it must be.
std::uint32_t hexNumber(std::string_view text);

// Field by field of one line. Behind the last one it gives the last again: files rely on that.
class Fields {
 public:
  explicit Fields(std::string line, char separator = ',') : rest_(std::move(line)), separator_(separator) {}

  std::string text() { return GetFirstParam(rest_, separator_); }
  int number();
  std::uint8_t hexByte() { return static_cast<std::uint8_t>(hexNumber(text())); }

 private:
  std::string rest_;
  char separator_;
};

// For clients of the library; nothing here uses it. All fields at once. An empty one is the text "null", and so is the
// one behind a delimiter at the end.
class StringTokenizer {
 public:
  // The delimiter is a set of single characters, or one text.
  StringTokenizer(const std::string& text, const std::string& delimiter, bool isSet);

  int CountTokens() const { return static_cast<int>(tokens_.size()); }
  bool HasToken() const { return !tokens_.empty(); }
  bool HasToken(std::string_view text) const;  // without regard to case
  std::string NextToken();                     // takes it; empty when there is none

 private:
  std::deque<std::string> tokens_;
};
