#include "device-control/front/mix/denomination.h"

#include <algorithm>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCdmDenominate";
constexpr std::string_view kAnyCurrency = "   ";
constexpr std::uint32_t kNoMaximum = 99'999'999;

int refuse(int result, std::string_view why) {
  TraceError(kTag, "%s", std::string(why));
  return result;
}

bool isCassette(const LCUINFO& unit) { return unit.fwType == kCdmCassette || unit.fwType == kCdmRecycling; }

class Choice {
 public:
  Choice(const PayoutRules& rules, std::uint16_t mixNumber, const WFSCDMDENOMINATION& wanted)
      : rules_(rules),
        units_(rules.record.cdmUnits.units),
        mixNumber_(mixNumber),
        wanted_(wanted),
        mixes_(mixNumber != 0 || rules.mix.FindMixTable(0)),
        maximumNotes_(rules.maximumNotes != 0 ? rules.maximumNotes : kNoMaximum) {}

  bool mixes() const { return mixes_; }
  int refusal() const;
  int takeOwnCounts(bool checkCounts);
  int mix();
  int checkTotals() const;

  std::vector<std::uint32_t> counts;
  std::vector<std::size_t> lockedUnits;

 private:
  bool fits(const LCUINFO& unit) const {
    return wanted_.cCurrencyID == kAnyCurrency || unit.szCurrencyID.view() == wanted_.cCurrencyID;
  }
  bool allLow() const;
  std::uint32_t available(const LCUINFO& unit) const;
  void limitByValue(MixRequest& request) const;
  void traceMix(const MixRequest& request) const;

  const PayoutRules& rules_;
  const Table<LCUINFO, kUnits>& units_;
  const std::uint16_t mixNumber_;
  const WFSCDMDENOMINATION& wanted_;
  const bool mixes_;  // a table numbered 0 goes before the application's own counts
  const std::uint32_t maximumNotes_;
};

int Choice::refusal() const {
  TraceInformation(kTag, "usCount=%d, usMixNumber=%d", wanted_.lpulValues.size(), mixNumber_);
  if (wanted_.lpulValues.empty() && !mixes_)
    return refuse(xfs::kInvalidData, "application passed in an invalid usMixNumber(0).");
  if (units_.empty())  // no fault of the request's
    return refuse(xfs::kNotDispensable, "Not dispensable state. The device hasn't told its cash units.");
  if (wanted_.lpulValues.size() > units_.size())
    return refuse(xfs::kInvalidDenomination,
                  formatted("application passed in an invalid usCount(%d).", wanted_.lpulValues.size()));
  const bool any = wanted_.cCurrencyID == kAnyCurrency;
  if (any ? mixNumber_ != 0 : std::none_of(units_.begin(), units_.end(), [&](const auto& unit) { return fits(unit); }))
    return refuse(xfs::kInvalidCurrency,
                  formatted("application passed in an invalid cCurrencyID(%.3s).", printable(wanted_.cCurrencyID)));
  if (!rules_.cashBox && wanted_.ulCashBox != 0)
    return refuse(xfs::kInvalidDenomination,
                  formatted("application passed in an invalid ulCashBox(%d).", wanted_.ulCashBox));
  if (!canWork(rules_.dispenser) || (rules_.options.IsDisLowStatus() && allLow()))
    return refuse(xfs::kNotDispensable, "Not dispensable state.");
  return 0;
}

bool Choice::allLow() const {
  return std::all_of(units_.begin(), units_.end(),
                     [](const LCUINFO& unit) { return !isCassette(unit) || unit.usStatus == kUnitLow; });
}

int Choice::takeOwnCounts(bool checkCounts) {
  counts = wanted_.lpulValues;
  for (std::size_t i = 0; i < counts.size(); ++i) {
    const auto& unit = units_[i];
    if (counts[i] == 0) continue;
    if (!isCassette(unit) || !fits(unit)) return refuse(xfs::kInvalidDenomination, "Not dispensable cash unit.");
    std::int64_t there = 0;
    for (const auto& physical : unit.physicalUnits)
      if (physical.usPStatus < kUnitEmpty) there += counted(physical.ulCount);
    if (checkCounts && !rules_.options.IsEnableDenominate4CountZero() && counts[i] > there) {
      TraceError(kTag, "Not dispensable cash unit. Not enough ulCount.(REQ:%d)>(ulCount:%d)", counts[i], there);
      return xfs::kNotDispensable;
    }
    if (rules_.options.IsUseAppLock() && unit.bAppLock != 0) lockedUnits.push_back(i);
  }
  return TraceFailure(kTag, "Not dispensable cash unit(AppLock). result = %d",
                      lockedUnits.empty() ? 0 : xfs::kCashUnitError);
}

std::uint32_t Choice::available(const LCUINFO& unit) const {
  const auto& options = rules_.options;
  const bool locked = options.IsUseAppLock() && unit.bAppLock != 0;
  const bool ofCurrency = wanted_.cCurrencyID != kAnyCurrency && fits(unit);
  if (!ofCurrency || locked || unit.usStatus >= (options.IsDisLowStatus() ? kUnitLow : kUnitEmpty)) return 0;
  if (!options.IsDisLowStatus() && options.IsEnableDenominate4CountZero()) return 15000;
  return static_cast<std::uint32_t>(std::max(counted(unit.ulCount), 0));
}

int Choice::mix() {
  MixRequest request{mixNumber_, wanted_.ulAmount, maximumNotes_, {}};
  for (const auto& unit : units_) {
    auto& row = request.units.emplace_back();
    if (isCassette(unit)) row = {available(unit), static_cast<std::uint32_t>(unit.ulValues), 0};
  }
  traceMix(request);
  if (mixNumber_ == 1) limitByValue(request);
  if (const int result = rules_.mix.MixCalculate(request); result != 0) {
    TraceError(kTag, "Failed to MixCalculate with return %d.", result);
    return result;
  }
  for (const auto& unit : request.units) counts.push_back(unit.notes);
  return 0;
}

void Choice::traceMix(const MixRequest& request) const {
  std::string line = "MIXINFO ";
  for (const auto& unit : request.units) line += std::to_string(unit.available) + ' ';
  TraceNormal(kTag, "%s", line);
}

// MaxDispenseCountPerValue: at most so many notes of one value, whichever unit they come from.
void Choice::limitByValue(MixRequest& request) const {
  std::vector<bool> matched(request.units.size());
  bool any = false;
  for (const auto& entry : rules_.options.dispenseLimits()) {
    auto left = static_cast<std::uint32_t>(std::max(entry.limit, 0));
    for (std::size_t i = 0; i < request.units.size(); ++i) {
      auto& unit = request.units[i];
      if (matched[i] || unit.value == 0 || static_cast<int>(unit.value) != entry.value ||
          units_[i].szCurrencyID.view() != entry.currency)
        continue;
      matched[i] = any = true;
      unit.available = std::min(unit.available, left);
      left -= unit.available;
    }
  }
  if (!any) return;
  TraceNormal(kTag, "Adjusted for Mixinfo by MaxDispenseCountPerValue");
  traceMix(request);
}

int Choice::checkTotals() const {
  std::uint64_t notes = 0, amount = 0;
  for (std::size_t i = 0; i < counts.size(); ++i) {
    notes += counts[i];
    amount += std::uint64_t{counts[i]} * static_cast<std::uint32_t>(units_[i].ulValues);
  }
  if (amount == 0) return refuse(xfs::kNotDispensable, "Mixed Amount is zero.");
  if (wanted_.ulAmount != 0 && wanted_.ulAmount != amount) return refuse(xfs::kInvalidDenomination, "Invalid Amount.");
  if (notes <= maximumNotes_) return 0;
  TraceError(kTag, "Max over(#DispenseItems=%d).", notes);
  return xfs::kTooManyItems;
}

}  // namespace

Denomination denominate(const PayoutRules& rules, std::uint16_t mixNumber,
                        const std::optional<WFSCDMDENOMINATION>& wanted, bool checkCounts) {
  if (!wanted) return {refuse(xfs::kInvalidData, "lpDenomination is missing.")};
  Choice choice(rules, mixNumber, *wanted);
  int result = choice.refusal();
  if (result == 0) result = choice.mixes() ? choice.mix() : choice.takeOwnCounts(checkCounts);
  if (result == 0) result = choice.checkTotals();
  if (result != 0) return {result, {}, std::move(choice.lockedUnits)};
  return {0, {wanted->cCurrencyID, wanted->ulAmount, std::move(choice.counts), wanted->ulCashBox}, {}};
}
