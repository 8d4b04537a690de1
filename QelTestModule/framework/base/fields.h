// Lines of fields, as settings and data files have them.
#pragma once

#include <deque>
#include <string>
#include <string_view>

// Takes the first field off the text and trims the rest. The last field stays: it comes again with each call.
std::string GetFirstParam(std::string& text, char separator);
// The nth field between commas, from 1 on; behind the last one the last.
std::string GetSpecificParam(const std::string& text, int number);

// All fields at once. An empty one is the text "null", and so is the one behind a delimiter at the end.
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
