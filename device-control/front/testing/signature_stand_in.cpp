// In place of the outside signature library: a file matches when it has the bytes of a reference, with the score 950.
// References that begin with a zero byte followed by 0xFF are refused.
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

namespace {

std::vector<std::string> references, matches;

}  // namespace

extern "C" {

int clearResults() {
  matches.clear();
  return 0;
}

int setReferenceBanknoteSignatures(const char* first, std::uint32_t firstSize, const char* second,
                                   std::uint32_t secondSize, const char* third, std::uint32_t thirdSize,
                                   const char* fourth, std::uint32_t fourthSize) {
  references = {{first, firstSize}, {second, secondSize}, {third, thirdSize}, {fourth, fourthSize}};
  return references[0].starts_with(std::string_view("\0\xFF", 2));
}

int findMatchingSignatures(const char* folder) {
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    std::ostringstream content;
    content << std::ifstream(entry.path(), std::ios::binary).rdbuf();
    if (std::ranges::count(references, content.str()) != 0) matches.push_back(entry.path().filename());
  }
  std::ranges::sort(matches);
  return static_cast<int>(matches.size());
}

// It fills its room, without a zero at the end.
int getMatchingElement(char* name, std::uint32_t room, int index) {
  const auto& match = matches.at(static_cast<std::size_t>(index));
  std::memset(name, ' ', room);
  match.copy(name, room);
  return 950;
}
}
