#include "platform/ini_file.h"

#include <fcntl.h>
#include <sys/file.h>

#include <algorithm>
#include <cerrno>

#include "platform/text.h"

namespace {

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF", kWideMark = "\xFF\xFE";

// One text of another encoding, and the whole file would be read as an old one.
bool fitsOnALine(std::string_view text) {
  return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos && isUtf8(text);
}
bool isAscii(std::string_view text) {
  return std::ranges::none_of(text, [](char c) { return c & 0x80; });
}
bool isQuote(char c) { return c == '"' || c == '\''; }

std::string unquoted(std::string_view value) {
  value = trimmed(value);
  if (value.size() > 1 && isQuote(value.front()) && value.back() == value.front())
    value = value.substr(1, value.size() - 2);
  return std::string(value);
}

// A value that would lose something when it is read back stands in quotation marks.
std::string quotedIfNeeded(std::string_view value) {
  if (value == unquoted(value)) return std::string(value);
  return '"' + std::string(value) + '"';
}

std::string_view takeLine(std::string_view& text) {
  const auto line = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
  text.remove_prefix(line.size());
  return line;
}

// What the encoding lacks has become '?', which no character of an old encoding holds as a byte.
auto lostIn(std::string_view text, std::string_view stored) {
  return std::ranges::count(text, '?') - std::ranges::count(stored, '?');
}
auto lettersBeyondAscii(std::string_view text) {
  return std::ranges::count_if(text, [](char c) { return (c & 0xC0) == 0xC0; });
}

// A line that shows the old encoding, where the lines that aren't UTF-8 are mostly in it. Else none: Western European
// has words that read as old ones, too.
std::string_view oldLine(std::string_view content, std::string_view name) {
  std::string_view found;
  std::ptrdiff_t known = 0;
  while (!content.empty()) {
    const auto line = takeLine(content);
    if (isUtf8(line)) continue;
    const auto text = textOfOldFile(line, name);
    known += lettersBeyondAscii(text) - lostIn(text, line);
    if (lostIn(text, line) == 0) found = line;
  }
  return known > 0 ? found : "";
}

// Each line by itself: several hands have written them, each with its own editor. A few old letters are valid UTF-8,
// too, but only as letters of two bytes.
std::string textOfMixedFile(std::string_view content, std::string_view name) {
  std::string all(content.substr(0, content.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0));
  content.remove_prefix(all.size());
  const std::string old(all.empty() ? oldLine(content, name) : "");
  const auto oldSize = textOfOldFile(old, name).size();
  while (!content.empty()) {
    auto line = takeLine(content);
    const bool ends = line.ends_with('\n');
    line.remove_suffix(ends);
    const auto text = textOfOldFile(old + std::string(line), name).substr(oldSize);
    const bool isWhole = lostIn(text, line) == 0;
    if (isUtf8(line))
      all += isWhole && lettersBeyondAscii(text) == lettersBeyondAscii(line) ? text : line;
    else
      all += isWhole ? text : converted(line, "CP1252", "UTF-8");
    if (ends) all += '\n';
  }
  return all;
}

std::string placeKey(std::string_view section, std::string_view key) {
  std::string place = lowerCase(trimmed(section));
  place += ']';
  return place += lowerCase(trimmed(key));
}

}  // namespace

IniFile::IniFile(std::string_view text) : IniFile(text, text) {}

IniFile::IniFile(std::string_view text, std::string_view stored) {
  if (const auto end = text.find('\n'); end != text.npos && end > 0 && text[end - 1] == '\r') lineEnd_ = "\r\n";
  sections_.emplace_back();
  if (text.starts_with(kUtf8Mark)) {
    sections_.back().lines.push_back({std::string(kUtf8Mark), "", ""});
    text.remove_prefix(kUtf8Mark.size());
    stored.remove_prefix(kUtf8Mark.size());
  }
  while (!text.empty()) {
    Line line{std::string(takeLine(stored)), "", ""};
    const auto content = trimmed(takeLine(text));
    if (content.starts_with('[')) {
      const auto close = content.find(']');
      sections_.push_back({std::string(trimmed(content.substr(1, close == content.npos ? close : close - 1))), {}});
    } else if (const auto equals = content.find('='); !content.starts_with(';') && equals != content.npos) {
      line.key = trimmed(content.substr(0, equals));
      line.value = unquoted(content.substr(equals + 1));
    }
    sections_.back().lines.push_back(std::move(line));
  }
  index();
}

IniFile IniFile::load(const std::filesystem::path& file, std::error_code* why) {
  const auto content = readFile(file, why);
  if (!content) return IniFile("");
  const std::string name = file.stem();
  const auto text = textOfOldFile(*content, name);
  if (text == *content || content->starts_with(kWideMark)) return IniFile(text);
  if (lostIn(text, *content) != 0) return {textOfMixedFile(*content, name), *content};
  IniFile ini(text, *content);
  ini.oldName_ = name;
  return ini;
}

// Only the first section of a name counts, and in it the first line of a key.
void IniFile::index() {
  places_.clear();
  for (std::size_t s = 0; s < sections_.size(); ++s) {
    if (s > 0 && !places_.try_emplace(placeKey(sections_[s].name, ""), s, 0).second) continue;
    for (std::size_t i = 0; i < sections_[s].lines.size(); ++i)
      if (const auto& key = sections_[s].lines[i].key; s > 0 && !key.empty())
        places_.try_emplace(placeKey(sections_[s].name, key), s, i);
  }
}

const IniFile::Section* IniFile::find(std::string_view section) const {
  const auto place = places_.find(placeKey(section, ""));
  return place == places_.end() ? nullptr : &sections_[place->second.first];
}

std::optional<std::string> IniFile::get(std::string_view section, std::string_view key) const {
  const auto place = trimmed(key).empty() ? places_.end() : places_.find(placeKey(section, key));
  if (place == places_.end()) return std::nullopt;
  return sections_[place->second.first].lines[place->second.second].value;
}

std::string IniFile::get(std::string_view section, std::string_view key, std::string_view otherwise) const {
  return get(section, key).value_or(std::string(otherwise));
}

std::vector<std::string> IniFile::sections() const {
  std::vector<std::string> names;
  for (std::size_t s = 1; s < sections_.size(); ++s)
    if (find(sections_[s].name) == &sections_[s]) names.push_back(sections_[s].name);
  return names;
}

std::vector<IniFile::Entry> IniFile::entries(std::string_view section) const {
  std::vector<Entry> entries;
  if (const Section* found = find(section))
    for (const Line& line : found->lines)
      if (!line.key.empty()) entries.emplace_back(line.key, line.value);
  return entries;
}

bool IniFile::hasSection(std::string_view section) const { return find(section) != nullptr; }

std::vector<int> IniFile::strayLines() const {
  std::vector<int> numbers;
  int number = 1;
  for (const Section& section : sections_)
    for (const Line& line : section.lines) {
      const auto content = trimmed(line.raw);
      const bool isPlain =
          content.empty() || content == kUtf8Mark || std::string_view(";#[").find(content.front()) != content.npos;
      if (!isPlain && (line.key.empty() || &section == sections_.data())) numbers.push_back(number);
      number += line.raw.ends_with('\n');
    }
  return numbers;
}

bool IniFile::set(std::string_view section, std::string_view key, std::string_view value) {
  section = trimmed(section), key = trimmed(key);
  if (!fitsOnALine(section) || !fitsOnALine(key) || !fitsOnALine(value)) return false;
  if (section.find(']') != section.npos || key.empty() || key.find('=') != key.npos) return false;
  if (key.starts_with(';') || key.starts_with('[')) return false;
  if (oldName_ && !(isAscii(section) && isAscii(key) && isAscii(value)))
    *this = IniFile(textOfOldFile(text(), *oldName_));

  Line line{"", std::string(key), std::string(value)};
  if (const auto place = places_.find(placeKey(section, key)); place != places_.end()) {
    Line& old = sections_[place->second.first].lines[place->second.second];
    const auto name = old.raw.substr(0, old.raw.find('='));
    const auto lineEnd = old.raw.find_last_not_of("\r\n") + 1;
    // One line has one encoding.
    line.raw = (trimmed(name) == old.key ? name : old.key) + "=" + quotedIfNeeded(value) + old.raw.substr(lineEnd);
    line.key = old.key;
    old = std::move(line);
    return true;
  }

  line.raw = line.key + "=" + quotedIfNeeded(value) + lineEnd_;
  if (sections_.empty()) sections_.emplace_back();
  if (Section& last = sections_.back(); !last.lines.empty() && !last.lines.back().raw.ends_with('\n'))
    last.lines.back().raw += lineEnd_;
  const auto known = places_.find(placeKey(section, ""));
  std::size_t number = known == places_.end() ? sections_.size() : known->second.first;
  if (known == places_.end()) {
    sections_.push_back({std::string(section), {{"[" + std::string(section) + "]" + lineEnd_, "", ""}}});
    places_.emplace(placeKey(section, ""), std::pair(number, 0));
  }
  // Before the blank lines that part this section from the next one.
  auto& lines = sections_[number].lines;
  auto behind = lines.size();
  while (behind > 1 && trimmed(lines[behind - 1].raw).empty()) --behind;
  places_.emplace(placeKey(section, key), std::pair(number, behind));
  lines.insert(lines.begin() + static_cast<std::ptrdiff_t>(behind), std::move(line));
  return true;
}

bool IniFile::remove(std::string_view section, std::string_view key) {
  const auto place = trimmed(key).empty() ? places_.end() : places_.find(placeKey(section, key));
  if (place == places_.end()) return false;
  auto& lines = sections_[place->second.first].lines;
  lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(place->second.second));
  index();
  return true;
}

bool IniFile::removeSection(std::string_view section) {
  const Section* found = find(section);
  if (!found) return false;
  sections_.erase(sections_.begin() + (found - sections_.data()));
  index();
  return true;
}

void IniFile::joinSections() {
  for (std::size_t s = 1; s < sections_.size(); ++s) {
    Section &first = sections_[places_.at(placeKey(sections_[s].name, "")).first], &again = sections_[s];
    if (&first == &again) continue;
    if (!again.lines.back().raw.ends_with('\n')) again.lines.back().raw += lineEnd_;
    first.lines.insert(first.lines.end(), std::next(again.lines.begin()), again.lines.end());
    again.lines.clear();
  }
  const auto isEmptied = [&](const Section& section) { return &section != sections_.data() && section.lines.empty(); };
  if (std::erase_if(sections_, isEmptied) > 0) index();
}

std::string IniFile::text() const {
  std::string text;
  for (const Section& section : sections_)
    for (const Line& line : section.lines) text += line.raw;
  return text;
}

std::error_code IniFile::update(const std::filesystem::path& file, const std::function<bool(IniFile&)>& change,
                                mode_t mode, Flush flush) {
  const auto folder = file.has_parent_path() ? file.parent_path() : std::filesystem::path(".");
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  if (error) return error;
  // The file itself is replaced, so the lock lies beside it. Whoever can open a file can lock it, and could then stop
  // all writers: only its owner may. It is freed when its holder dies.
  Descriptor lock(::open((file.string() + ".lock").c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
  while (lock && ::flock(lock.get(), LOCK_EX) != 0)
    if (errno != EINTR) return {errno, std::generic_category()};
  if (!lock) return {errno, std::generic_category()};

  // An editor knows no lock. What it saves while the change is on its way to the disk must not be lost.
  do {
    const auto state = FileState::of(file);
    IniFile ini = load(file, &error);
    if (error && error != std::errc::no_such_file_or_directory) return error;  // never replace what can't be read
    const bool isNew = static_cast<bool>(error);
    const std::string before = ini.text();
    if (!change(ini)) return std::make_error_code(std::errc::invalid_argument);
    const std::string after = ini.text();
    if (after == before && !isNew) return {};
    removeLeftovers(file);
    error = replaceFile(file, after, mode, flush, &state);
  } while (error == std::errc::operation_canceled);
  return error;
}

std::error_code IniFile::write(const std::filesystem::path& file, std::string_view section, std::string_view key,
                               std::string_view value) {
  return update(file, [&](IniFile& ini) { return ini.set(section, key, value); });
}
