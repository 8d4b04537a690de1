#include "device-control/front/mix/mix.h"

#include <algorithm>
#include <deque>
#include <limits>
#include <numeric>
#include <optional>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

using Number = std::uint32_t;

constexpr Number kNever = std::numeric_limits<Number>::max();
constexpr std::size_t kMostCells = 1 << 24;  // of the table: 64 MiB, far above what any currency needs
constexpr auto kTag = "CSimpleMix::MixCalculate";

// The question that every step of a mix asks: what is the least number of notes that make a rest from a unit on?
// The table answers it for each unit and rest, so no combination is ever tried.
class Mix {
 public:
  Mix(const MixRequest& request, const std::vector<MixRequest::Unit*>& units);

  bool isTooLarge() const { return least_.empty(); }
  Number fewestNotes() const { return least(0, amount_); }
  bool fill() { return fill(0, amount_, limit_); }
  void refine(MixAlgorithm algorithm, const MixOptions& options);

  std::vector<Number> notes;

 private:
  Number least(std::size_t unit, std::uint64_t rest) const { return least_[unit][rest / divisor_]; }
  // Gives `rest` with at most `limit` notes from `from` on, the largest values first.
  bool fill(std::size_t from, std::uint64_t rest, Number limit);
  bool takeFrom(std::size_t unit, std::size_t to, bool secondNote, Number keep);
  bool gives(MixAlgorithm algorithm, std::size_t unit, std::size_t to) const;

  std::vector<std::uint64_t> value_;
  std::vector<Number> available_;
  std::uint64_t amount_, distinctValues_ = 0;
  const Number limit_;
  Number divisor_;  // of the amount and of all values that can be given: the table needs no other rests
  std::vector<std::vector<Number>> least_;
};

// Row of a unit from the row behind it: least[r] = min over k <= available of behind[r - k * value] + k. Along one
// residue class of the value that is the minimum of a window that slides.
std::vector<Number> rowOf(std::uint64_t value, Number available, const std::vector<Number>& behind) {
  std::vector<Number> row(behind.size(), kNever);
  std::deque<std::pair<std::uint64_t, std::int64_t>> window;  // step, and notes behind it less the step
  for (std::uint64_t residue = 0; residue < std::min<std::uint64_t>(value, row.size()); ++residue) {
    window.clear();
    for (std::uint64_t step = 0, rest = residue; rest < row.size(); ++step, rest += value) {
      if (behind[rest] != kNever) {
        const auto weight = std::int64_t{behind[rest]} - static_cast<std::int64_t>(step);
        while (!window.empty() && window.back().second >= weight) window.pop_back();
        window.emplace_back(step, weight);
      }
      while (!window.empty() && window.front().first + available < step) window.pop_front();
      if (!window.empty()) row[rest] = static_cast<Number>(window.front().second + static_cast<std::int64_t>(step));
    }
  }
  return row;
}

Mix::Mix(const MixRequest& request, const std::vector<MixRequest::Unit*>& units)
    : notes(units.size()), amount_(request.amount), limit_(request.maximumNotes), divisor_(request.amount) {
  for (const auto* unit : units) {
    if (std::ranges::find(value_, unit->value) == value_.end()) distinctValues_ += unit->value;
    value_.push_back(unit->value);
    available_.push_back(unit->available);
    if (unit->available != 0) divisor_ = std::gcd(divisor_, unit->value);
  }
  const std::uint64_t columns = amount_ / divisor_ + 1;
  if (columns * (units.size() + 1) > kMostCells) return;
  least_.resize(units.size() + 1);
  least_.back().assign(columns, kNever);
  least_.back()[0] = 0;
  for (std::size_t unit = units.size(); unit-- > 0;)
    least_[unit] =
        available_[unit] == 0 ? least_[unit + 1] : rowOf(value_[unit] / divisor_, available_[unit], least_[unit + 1]);
}

bool Mix::fill(std::size_t from, std::uint64_t rest, Number limit) {
  if (least(from, rest) > limit) return false;
  for (std::size_t unit = from; unit < notes.size(); ++unit) {
    auto count = static_cast<Number>(std::min<std::uint64_t>({available_[unit], rest / value_[unit], limit}));
    while (least(unit + 1, rest - count * value_[unit]) > limit - count) --count;
    notes[unit] = count;
    rest -= count * value_[unit];
    limit -= count;
  }
  return true;
}

bool Mix::gives(MixAlgorithm algorithm, std::size_t unit, std::size_t to) const {
  if (notes[unit] == 0) return false;
  switch (algorithm) {
    case MixAlgorithm::MinimumNotes: return available_[unit] < available_[to] && value_[unit] == value_[to];
    case MixAlgorithm::EqualEmptying:
      return available_[unit] < available_[to] || (available_[unit] == available_[to] && amount_ > distinctValues_ &&
                                                   notes[unit] > amount_ / distinctValues_);
    case MixAlgorithm::EqualNotes: return notes[unit] > 1 && notes[unit] > notes[to];
  }
  return false;
}

// One note less from `unit`; what is missing then comes from `to` and the units behind it.
bool Mix::takeFrom(std::size_t unit, std::size_t to, bool secondNote, Number keep) {
  const auto before = notes;
  --notes[unit];
  const auto rest = [&] {
    std::uint64_t given = 0;
    for (std::size_t i = 0; i < to; ++i) given += notes[i] * value_[i];
    return amount_ - given;
  };
  if (secondNote && notes[unit] > keep && rest() % value_[to] != 0) --notes[unit];
  const Number taken = std::accumulate(notes.begin(), notes.begin() + static_cast<std::ptrdiff_t>(to), Number{0});
  if (fill(to, rest(), limit_ - taken)) return true;
  notes = before;
  return false;
}

void Mix::refine(MixAlgorithm algorithm, const MixOptions& options) {
  const bool minimum = algorithm == MixAlgorithm::MinimumNotes;
  if (minimum && !options.spareSmallUnits) return;
  TraceInformation(kTag, minimum ? "!!" : "!");
  if (!minimum) TraceULongArray(kTag, "#Input:", notes);
  const Number keep = algorithm == MixAlgorithm::EqualNotes ? 1 : 0;
  for (std::size_t unit = 0; unit + 1 < notes.size(); ++unit)
    for (std::size_t to = unit + 1; to < notes.size(); ++to)
      while (gives(algorithm, unit, to) && takeFrom(unit, to, options.secondNote && !minimum, keep)) {
      }
}

bool isDispensable(const MixRequest& request) {
  std::uint64_t total = 0, largest = 0;
  bool any = false;
  for (const auto& unit : request.units) {
    if (unit.available == 0) continue;
    any = any || (unit.value != 0 && unit.value <= request.amount);
    total += std::uint64_t{unit.available} * unit.value;
    largest = std::max<std::uint64_t>(largest, unit.value);
  }
  const char* why = !any                                              ? "Too small amount to dispense"
                    : total < request.amount                          ? "Total amount smaller than requested amount"
                    : largest * request.maximumNotes < request.amount ? "#Max over!"
                                                                      : nullptr;
  if (why) TraceWarning(kTag, "%s", why);
  return !why;
}

// Units that can take part, the largest value first; equal values keep their order.
std::vector<MixRequest::Unit*> unitsByValue(MixRequest& request) {
  std::vector<MixRequest::Unit*> units;
  for (auto& unit : request.units) {
    unit.notes = 0;
    if (static_cast<std::int16_t>(unit.available) < 0) unit.available = 0;
    if (unit.value != 0) units.push_back(&unit);
  }
  std::ranges::stable_sort(units, std::greater(), [](const auto* unit) { return unit->value; });
  return units;
}

int notDispensable() {
  TraceWarning(kTag, "Not Dispensable.");
  return xfs::kNotDispensable;
}

// The notes as the search has found them, by falling value, and then in the order of the units.
void traceResults(const MixRequest& request, const std::vector<MixRequest::Unit*>& byValue) {
  std::vector<Number> found, places, available, results;
  for (const auto* unit : byValue) {
    found.push_back(unit->notes);
    places.push_back(static_cast<Number>(unit - request.units.data()));
    available.push_back(unit->available);
  }
  for (const auto& unit : request.units) results.push_back(unit.notes);
  TraceULongArray(kTag, "#input MixResults:", found);
  TraceULongArray(kTag, "#input usIndexs:", places);
  TraceULongArray(kTag, "#input MixCount:", available);
  TraceNormal(kTag, " ------------------------------------------");
  TraceULongArray(kTag, "#MixResults:", results);
}

// Columns of one value share the notes of its units.
int takeRow(MixRequest& request, const WFSCDMMIXTABLE& table, const WFSCDMMIXROW& row) {
  constexpr auto kRowTag = "CSimpleMix::IsDispensable";
  const auto units = unitsByValue(request);
  std::uint64_t amount = 0, notes = 0;
  for (std::size_t column = 0; column < row.lpusMixture.size(); ++column) {
    Number wanted = row.lpusMixture[column];
    notes += wanted;
    for (auto* unit : units) {
      if (unit->value != table.lpulMixHeader[column]) continue;
      const Number given = std::min(wanted, unit->available - unit->notes);
      unit->notes += given;
      wanted -= given;
      amount += std::uint64_t{given} * unit->value;
    }
  }
  if (amount != request.amount) {
    TraceError(kRowTag, "Invalid amount: req=%d, mix result=%d", request.amount, amount);
    return xfs::kNotDispensable;
  }
  if (notes <= request.maximumNotes) return 0;
  TraceWarning(kRowTag, "Max over: Max=%d, mix result=%d", request.maximumNotes, notes);
  return xfs::kNotDispensable;
}

int MixCalculateByTable(MixRequest& request, const WFSCDMMIXTABLE& table) {
  constexpr auto kTableTag = "CSimpleMix::MixCalculateByTable";
  const auto& header = table.lpulMixHeader;
  TraceNormal(kTableTag, "MixNumber=%d, Amount=%d", request.mixNumber, request.amount);
  TraceNormal(kTableTag, "#MixTable{Name=%s,Rows=%d,Cols=%d}", printable(table.lpszName), table.lppMixRows.size(),
              header.size());
  TraceULongArray(kTableTag, "#MixHeader:", header);
  const auto isThere = [&](Number value) {
    for (std::size_t i = 0; i < request.units.size(); ++i) {
      TraceInformation("CSimpleMix::IsValidMixHeader", "CashUnit[%d]{%d} Mix{%d}", i, request.units[i].value, value);
      if (request.units[i].value == value) return true;
    }
    return false;
  };
  if (!std::ranges::all_of(header, isThere)) {
    TraceError(kTableTag, "Invalid Mix header");
    return xfs::kInvalidMix;
  }
  const auto row = std::ranges::find(table.lppMixRows, request.amount, &WFSCDMMIXROW::ulAmount);
  if (row == table.lppMixRows.end()) {
    TraceWarning(kTableTag, "No denomination in the mix table");
    return xfs::kInvalidMix;
  }
  TraceUShortArray(kTableTag, "Mixture:", row->lpusMixture);
  return takeRow(request, table, *row);
}

std::vector<CSimpleMix::MixType> algorithmsBy(const MixOptions& options) {
  std::vector<CSimpleMix::MixType> types;
  const auto add = [&](MixAlgorithm algorithm) {
    constexpr const char* kNames[] = {"", "Minimum Notes", "Equal Emptying", "Equal Notes(Maximum)"};
    types.push_back({static_cast<std::uint16_t>(types.size() + 1), algorithm, kNames[static_cast<int>(algorithm)]});
  };
  if (options.defaultAlgorithm >= 1 && options.defaultAlgorithm <= 3)
    add(static_cast<MixAlgorithm>(options.defaultAlgorithm));
  for (const auto algorithm : {MixAlgorithm::MinimumNotes, MixAlgorithm::EqualEmptying, MixAlgorithm::EqualNotes})
    add(algorithm);
  return types;
}

}  // namespace

CSimpleMix::CSimpleMix(const MixOptions& options)
    : options_(options), types_(algorithmsBy(options)), tables_(options.folder, types_.size()) {}

int CSimpleMix::MixCalculate(MixRequest& request) const {
  const auto type = std::ranges::find(types_, request.mixNumber, &MixType::number);
  if (type == types_.end()) {
    if (const auto table = FindMixTable(request.mixNumber)) {
      TraceInformation(kTag, "Calculate with Mix table");
      return MixCalculateByTable(request, *table);
    }
    TraceError(kTag, "Unknown mix number(usMixNumber=%d)", request.mixNumber);
    return xfs::kInvalidMixNumber;
  }
  TraceInformation(kTag, "Calculate with Mix algorithm");
  TraceInformation(kTag, "Amount=%d", request.amount);
  if (!isDispensable(request)) return notDispensable();

  const auto units = unitsByValue(request);
  Mix mix(request, units);
  if (mix.isTooLarge()) {
    TraceError(kTag, "An amount of %d is too large for note values that have no common divisor", request.amount);
    return xfs::kNotDispensable;
  }
  if (mix.fewestNotes() == kNever) return notDispensable();
  if (!mix.fill()) return xfs::kTooManyItems;
  mix.refine(type->algorithm, options_);
  for (std::size_t i = 0; i < units.size(); ++i) units[i]->notes = mix.notes[i];
  traceResults(request, units);
  return 0;
}
