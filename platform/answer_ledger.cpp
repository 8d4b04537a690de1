#include "platform/answer_ledger.h"

#include <algorithm>

void AnswerLedger::opened() {
  owed_.clear();
  slowest_ = {};
  heard_.reset();
  decidedAt_.reset();
  inherited_ = Inherited::Perhaps;
}

// The first answer since the opening named no command, so it may have been one for an earlier program. Then the right
// one is still on its way. A usual command can't be held up for long by that; a grave one can.
AnswerLedger::Time AnswerLedger::clearAt(const Command& next) const {
  Time end;
  if (!next.isGrave || !heard_) return end;
  if (!decidedAt_) end = *heard_ + waits_.late;  // that was for a command that was given up, and may come twice
  if (owesAlike(next)) end = *heard_ + settling();
  if (!namesCode_ && inherited_ != Inherited::Nothing)
    end = std::max(end, *heard_ + std::min(waits_.silence, std::max(waits_.late, 2 * slowest_)));
  return end;
}

// A device that needs longer for each of its answers may owe the next one for as long again.
AnswerLedger::milliseconds AnswerLedger::settling() const {
  return std::max(waits_.silence, std::min(waits_.longest, 2 * slowest_));
}

void AnswerLedger::sent(const Command& command, Time now) {
  if (heard_ && now >= *heard_ + settling()) owed_.clear();
  if (decidedAt_ && now >= *decidedAt_) {
    for (Owed& answer : owed_) answer.isSure = false;
    inherited_ = std::max(inherited_, command.isGrave ? Inherited::Nothing : Inherited::Hardly);
  }
  inSeries_ = isSeries(now);
  heard_.reset();
  decidedAt_.reset();
  hasLateOne_ = hasCopy_ = false;
  present_ = command;
  owed_.push_back({command.code, now, true});
}

AnswerLedger::Verdict AnswerLedger::heard(std::optional<Byte> code, Time now, bool isCopy) {
  const bool overtook = owesEarlier();
  hasCopy_ |= isCopy && hasLateOne_;
  const bool isForeign = namesCode_ && code && *code != present_.code;
  tickOff(isForeign ? *code : present_.code, now);
  const bool isEarlier = !isForeign && present_.isGrave && owesAlike(present_);
  hasLateOne_ |= overtook || isEarlier;
  if (isForeign || isEarlier) {
    if (decidedAt_ && owesAlike(present_)) decidedAt_ = now + waits_.late;  // the device was busy with this one
    return {Verdict::DropIt, decidedAt_.value_or(now)};
  }
  const auto wait = hasCopy_ && present_.isGrave ? settling() : overtook || hasCopy_ ? waits_.late : patience();
  decidedAt_ = now + wait;
  return {wait == milliseconds(0) ? Verdict::Yours : Verdict::WaitUntil, *decidedAt_};
}

void AnswerLedger::brokeOff(Time now) {
  decidedAt_.reset();
  owed_.push_back({present_.code, now, true});
}

// How long another answer may take, though no earlier command is known to wait for one.
AnswerLedger::milliseconds AnswerLedger::patience() const {
  const bool mayInherit = inherited_ == Inherited::Perhaps;
  if (mayInherit && !namesCode_) return std::clamp(slowest_, waits_.inherited, waits_.late);
  const bool isOwn = inSeries_ && !owesAlike(present_) && !mayInherit && !present_.isGrave;
  return isOwn ? milliseconds(0) : waits_.glance;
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
