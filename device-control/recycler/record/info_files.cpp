#include "device-control/recycler/record/info_files.h"

#include <algorithm>
#include <vector>

#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kSection = "DISPENSED_NOTES";

std::string keyOf(std::string_view name, std::size_t place) { return formatted("%s%d", name, place + 1); }

std::uint32_t totalIn(const IniFile& file, std::string_view name, std::size_t place) {
  return static_cast<std::uint32_t>(leadingNumber(file.get(kSection, keyOf(name, place), "0")));
}

}  // namespace

InfoFiles::InfoFiles(const CQelVornProperty& options)
    : dispenses_(options.GetDispInfoDir() / "Dispinfo_Marsk.ini"),
      rejects_(options.GetRejectInfoDir() / "RejInfo_Marsk.ini") {}

void InfoFiles::update(const std::filesystem::path& file, std::function<bool(IniFile&)> change) const {
  writer_.post([file, change = std::move(change)](const std::stop_token&) {
    if (const auto error = IniFile::update(file, change, 0640, Flush::Content))
      TraceError("CMarsk::InfoFiles", "Could not write %s: %s", file.string(), error.message());
  });
}

void InfoFiles::add(std::string_view key, const PhysicalUnits& units, const Counts& notes) const {
  std::vector<std::size_t> places;
  for (std::size_t i = 0; i < units.size(); ++i)
    if (units[i].fwType & kDispenses) places.push_back(i);
  update(dispenses_, [=](IniFile& file) {
    for (const auto i : places) file.set(kSection, keyOf(key, i), std::to_string(totalIn(file, key, i) + notes[i]));
    return true;
  });
}

void InfoFiles::rearrange(const std::array<std::size_t, kCassettes>& origins) const {
  update(dispenses_, [=](IniFile& file) {
    for (const auto& [key, label] : {std::pair{"CstCount", "## OutCount:"}, {"UserCount", "## UserCount:"}}) {
      Counts before{};
      for (std::size_t place = 0; place < kCassettes; ++place) before[place] = totalIn(file, key, place);
      TraceULongArray("CMarsk::UpdateBackUpFileINI", label, before);
      for (std::size_t place = 0; place < kCassettes; ++place)
        if (origins[place] != place) file.set(kSection, keyOf(key, place), std::to_string(before[origins[place]]));
    }
    return true;
  });
}

void InfoFiles::addRejects(int notes, std::span<const Byte, 32> statistics) const {
  const auto today = SystemTime::now();
  const auto section = formatted("%04d", today.year);
  const auto key = formatted("%02d/%02d", today.month, today.day);
  std::array<int, 32> news;
  std::ranges::copy(statistics, news.begin());
  news[0] = notes;
  news[1] = static_cast<int>(numberAt(statistics, 0, 2));
  update(rejects_, [=](IniFile& file) {
    std::string line;
    std::size_t place = 0;
    const auto append = [&](int total) { line += formatted("%02d,", total); };
    if (const auto known = file.get(section, key)) {
      // A line keeps its number of elements.
      for (const auto& element : split(*known, ","))
        if (!sameText(element, "null") && place < news.size()) append(leadingNumber(element) + news[place++]);
    } else {
      while (place < news.size()) append(news[place++]);
    }
    return file.set(section, key, line);
  });
}
