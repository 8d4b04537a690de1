// INI files as technicians know them. Order, comments, line ends and encoding of what isn't changed stay as they are.
//
// Section and key match without regard to case and to blanks around them, the first match wins. Blanks around '=' and
// at both ends of a value go, then one pair of enclosing quotation marks. ';' begins a comment line. A backslash in a
// section name is a plain character.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/files.h"

class IniFile {
 public:
  using Entry = std::pair<std::string, std::string>;  // key and value

  IniFile() = default;
  explicit IniFile(std::string_view text);
  // A missing or unreadable file reads as empty; `why` tells the difference. Old encodings are read too. Which one it
  // is can only be guessed, so a file becomes UTF-8 as late as possible: with the first change that isn't ASCII, and
  // never when the old encoding lacks some of its characters. Then each line is read by itself, some as Western
  // European.
  static IniFile load(const std::filesystem::path& file, std::error_code* why = nullptr);

  std::optional<std::string> get(std::string_view section, std::string_view key) const;
  std::string get(std::string_view section, std::string_view key, std::string_view otherwise) const;
  std::vector<std::string> sections() const;                   // in file order
  std::vector<Entry> entries(std::string_view section) const;  // every line of the section, in file order
  bool hasSection(std::string_view section) const;
  // The numbers of the lines that hold nothing for anybody, and aren't comments: without '=', or before any section.
  std::vector<int> strayLines() const;

  // False, and nothing changed: a name or value that has a line break or isn't UTF-8, a section with ']', a key with
  // '=' or one that would read as a comment or section.
  bool set(std::string_view section, std::string_view key, std::string_view value);
  bool remove(std::string_view section, std::string_view key);  // false: there was none
  bool removeSection(std::string_view section);
  // Moves the lines of a section that stands again to the first of its name, behind its own.
  void joinSections();

  std::string text() const;

  // Locks FILE.lock, reads the file again, lets `change` work on it and replaces the file, so that writers
  // in several processes lose nothing. `change` gives false to leave the file as it is; then the result is
  // an invalid_argument error. A change that changes nothing writes nothing. `change` is called again when somebody
  // without the lock, as an editor, has saved the file meanwhile.
  static std::error_code update(const std::filesystem::path& file, const std::function<bool(IniFile&)>& change,
                                mode_t mode = 0640, Flush flush = Flush::Yes);
  static std::error_code write(const std::filesystem::path& file, std::string_view section, std::string_view key,
                               std::string_view value);

 private:
  struct Line {
    std::string raw;  // as it is stored, with its line end
    std::string key;  // empty: comment, blank or section line
    std::string value;
  };
  struct Section {
    std::string name;
    std::vector<Line> lines;  // the first is the section line itself, but for the lines before any section
  };

  IniFile(std::string_view text, std::string_view stored);  // the same lines in UTF-8 and as they are stored

  const Section* find(std::string_view section) const;
  void index();

  std::vector<Section> sections_;
  std::unordered_map<std::string, std::pair<std::size_t, std::size_t>> places_;  // "section]key" in lower case
  std::string lineEnd_ = "\n";
  std::optional<std::string> oldName_;  // of a file that is wholly in an old encoding: tells which
};
