#include "platform/answer_ledger.h"

#include <algorithm>

void AnswerLedger::opened() {
  owed_.clear();
  slowest_ = {};
  heard_.reset();
  decidedAt_.reset();
  heirs_ = Heirs::All;
}

// Before a grave command, by the rows of the table.
AnswerLedger::Time AnswerLedger::clearAt(const Command& next) const {
  if (!next.isGrave || !heard_) return {};
  milliseconds wait{};
  if (!namesCode_ && heirs_ != Heirs::None) wait = std::min(waits_.silence, std::max(waits_.late, 2 * slowest_));
  const bool wasGivenUp = !decidedAt_;  // the command of the last answer, which may have a copy
  if (wasGivenUp) wait = std::max(wait, waits_.late);
  const bool owesLateOne = owesAlike(next);
  if (owesLateOne) wait = silence();
  return wait == milliseconds(0) ? Time() : *heard_ + wait;
}

// A device that needs longer for each of its answers may owe the next one for as long again.
AnswerLedger::milliseconds AnswerLedger::silence() const {
  return std::max(waits_.silence, std::min(waits_.longest, 2 * slowest_));
}

void AnswerLedger::sent(const Command& command, Time now) {
  if (heard_ && now >= *heard_ + silence()) owed_.clear();
  if (decidedAt_ && now >= *decidedAt_) {
    for (Owed& answer : owed_) answer.isSure = false;
    heirs_ = std::max(heirs_, command.isGrave ? Heirs::None : Heirs::Grave);
  }
  inSeries_ = isSeries(now);
  heard_.reset();
  decidedAt_.reset();
  hasLateOne_ = hasCopy_ = false;
  present_ = command;
  owed_.push_back({command.code, now, true});
}

AnswerLedger::Verdict AnswerLedger::heard(std::optional<Byte> code, Time now, bool isCopy) {
  const bool mayBeLate = owesEarlier();
  hasCopy_ |= isCopy && hasLateOne_;
  const bool isForeign = namesCode_ && code && *code != present_.code;
  tickOff(isForeign ? *code : present_.code, now);
  const bool isLate = !isForeign && present_.isGrave && owesAlike(present_);  // a grave command takes no chance
  hasLateOne_ |= mayBeLate || isLate;
  if (isForeign || isLate) {
    if (decidedAt_ && owesAlike(present_)) decidedAt_ = now + waits_.late;  // the device was busy with this one
    return {Verdict::DropIt, decidedAt_.value_or(now)};
  }
  const auto wait = waitBehindAnswer(mayBeLate);
  decidedAt_ = now + wait;
  return {wait == milliseconds(0) ? Verdict::Yours : Verdict::WaitUntil, *decidedAt_};
}

void AnswerLedger::brokeOff(Time now) {
  decidedAt_.reset();
  owed_.push_back({present_.code, now, true});
}

// By the rows of the table, from the last to the first.
AnswerLedger::milliseconds AnswerLedger::waitBehindAnswer(bool mayBeLate) const {
  if (hasCopy_) return present_.isGrave ? silence() : waits_.late;
  if (mayBeLate) return waits_.late;
  const bool mayBeInherited = heirs_ == Heirs::All;
  if (mayBeInherited && !namesCode_) return std::clamp(slowest_, waits_.inherited, waits_.late);
  const bool needsNoGlance = inSeries_ && !owesAlike(present_) && !mayBeInherited && !present_.isGrave;
  return needsNoGlance ? milliseconds(0) : waits_.glance;
}

bool AnswerLedger::owesEarlier() const {
  return std::any_of(owed_.begin(), owed_.end() - !owed_.empty(), [this](const Owed& answer) {
    return answer.isSure && (!namesCode_ || answer.code == present_.code);
  });
}

bool AnswerLedger::owesAlike(const Command& command) const {
  return namesCode_ ? std::ranges::count(owed_, command.code, &Owed::code) > 0 : !owed_.empty();
}

// What was owed before the answer that came will not come any more.
void AnswerLedger::tickOff(Byte code, Time now) {
  heard_ = now;
  const auto own = namesCode_ ? std::ranges::find(owed_, code, &Owed::code) : owed_.begin();
  if (own == owed_.end()) return;
  slowest_ = std::max(slowest_, std::chrono::ceil<milliseconds>(now - own->since));
  owed_.erase(owed_.begin(), own + 1);
}
